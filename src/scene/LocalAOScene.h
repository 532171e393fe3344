#pragma once

#include "scene/Scene.h"

class GameView;

/// Draws the shades of the LocalAOManager into the picture of the world scene.
class LocalAOScene : public Scene
{
public:
    explicit LocalAOScene(GameView& owner) : Scene("LocalAOScene"), mOwner(owner) {}
    void Render() override;

private:
    GameView& mOwner;
};
