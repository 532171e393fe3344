#pragma once

#include "kits/draw/Shader.h"
#include "scene/Scene.h"

class GameView;

/// A texture that developers want to see on the screen. Places and sizes are shares of the screen.
struct DebugOverlay
{
    float x, y = 0.03f, size = 0.3f;
    bool isShown = false;
};

/// Lays fades, cards and movies over the finished view of the world.
class OverlayScene : public Scene
{
public:
    static DebugOverlay shadows, reflections;

    explicit OverlayScene(GameView& owner) : Scene("OverlayScene"), mOwner(owner), mShadows("shadow_display")
    {}
    void Render() override;

private:
    GameView& mOwner;
    sp::SimpleShader mShadows;
};
