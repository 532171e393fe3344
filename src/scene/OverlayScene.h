#pragma once

#include "kits/draw/Shader.h"
#include "scene/Scene.h"

class GameView;

/// Lays fades, cards and movies over the finished view of the world, and what developers want to see.
class OverlayScene : public Scene
{
public:
    explicit OverlayScene(GameView& owner) : Scene("OverlayScene"), mOwner(owner), mShadows("shadow_display")
    {}
    void Render() override;

private:
    GameView& mOwner;
    sp::SimpleShader mShadows;
};
