#pragma once

#include <memory>

#include "kits/draw/Shader.h"
#include "scene/Scene.h"

class GameView;

namespace sp
{
class Texture;
}

/// What a camera would make of the frame: exposure, a glow around what is bright, faded
/// colours. The atmosphere says how much of each; while it asks for nothing, nothing is drawn.
class PostProcessScene : public Scene
{
public:
    explicit PostProcessScene(GameView& owner);
    ~PostProcessScene() override;

    void Render() override;

private:
    bool MakeTextures(int width, int height);
    void DrawGlow();

    GameView& mOwner;
    sp::SimpleShader mBright, mBlur, mFinish;
    std::unique_ptr<sp::Texture> mFrame, mGlow[2]; // as large as the screen; much smaller
};
