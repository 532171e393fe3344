#pragma once

#include <cfloat>
#include <memory>

#include "renderanim/ViewSwitches.h"
#include "scene/Scene.h"
#include "viz/View.h"

class GameView;

namespace sp
{
class Texture;
}

/// The shadows that the sun throws on what the world scene will draw after it. Shaders take them in with the
/// group "shadows".
class ShadowScene : public Scene
{
public:
    /// The player's choice: 0 no shadows to 3 the finest.
    static int GetQuality();

    explicit ShadowScene(GameView& owner);
    ~ShadowScene() override;

    void Prepare(float seconds) override;
    void Render() override;

    float shadowRange[2] = {FLT_MAX, FLT_MAX}; // the near and the far map reach no farther from the eye

private:
    /// The depths of one stretch of the sight, as the sun sees them.
    struct Map
    {
        Viz::View view{Viz::View::Shadow};
        Math::Vector2f size{0, 0}; // of what the texture covers
        std::unique_ptr<sp::Texture> texture;
        Math::Matrix4f projection = Math::Identity4;
    };

    /// What the player sees of the land between two distances, along the axes of the sun's view: right, up
    /// and away from the sun. It reaches towards the sun as far as something may throw a shadow on it.
    /// False: only sky.
    bool FindSight(const Math::Matrix3f& axes, float start, float end, MathPrim::BoundingBox& sight) const;
    void Aim(Map& map, const Math::Matrix3f& axes, float start, float end) const;
    static bool MakeTexture(Map& map);

    /// Gives the shaders the map under these names. False when there is none.
    bool Draw(Map& map, const char* matrixName, const char* textureName);

    GameView& mOwner;
    Map mNear, mFar;
};
