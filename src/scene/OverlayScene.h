#pragma once

#include "scene/Scene.h"

class GameView;

/// A texture that developers want to see on the screen. Places and sizes are shares of the screen.
struct DebugPicture
{
    const char* name; // of the texture
    float x, y = 0.03f, size = 0.3f;
    bool isShown = false;
};

/// Lays fades, cards and movies over the finished picture of the world.
class OverlayScene : public Scene
{
public:
    static DebugPicture shadows, reflections;

    explicit OverlayScene(GameView& owner) : Scene("OverlayScene"), mOwner(owner) {}
    void Render() override;

private:
    GameView& mOwner;
};
