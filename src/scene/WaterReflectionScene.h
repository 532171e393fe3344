#pragma once

#include <memory>

#include "scene/Scene.h"
#include "viz/View.h"

class GameView;

namespace sp
{
class Texture;
}

/// What level water mirrors of sky, ground and objects, drawn for the world scene after it. RenderConfig says
/// whether and how. Costs nothing while no water is in sight.
class WaterReflectionScene : public Scene
{
public:
    explicit WaterReflectionScene(GameView& owner);
    ~WaterReflectionScene() override;

    void Prepare(float seconds) override;
    void Render() override;

private:
    bool MakeTextures(int width, int height);
    void DrawMirrored();
    void DrawObjects();

    GameView& mOwner;
    Viz::View mView;          // from below the water
    MathPrim::Camera mCamera; // the player's
    float mLevel = 0;
    MathPrim::Rect2f mOnScreen;
    std::vector<uint8_t> mCells;         // of the ground: which are wet
    std::vector<Viz::Object*> mMirrored; // of this frame; kept for its memory
    int mCellAge = 0;                    // frames
    std::unique_ptr<sp::Texture> mReflection, mDepth;
};
