#pragma once

#include <memory>

#include "scene/Scene.h"
#include "viz/View.h"

class GameView;

namespace sp
{
class Texture;
}

/// What cinematics and developers change about the shadows.
struct ShadowSettings
{
    struct Range
    {
        bool override = false;
        float start = 0, end = 0; // distance from the eye
    };

    static ShadowSettings& Get();

    Range nearMap, farMap;
    float cubeDepthBias = -1, cubeNormalBias = -1; // of shadows around point lights; -1: as usual

    // For developers.
    bool isOff = false;
    uint32_t resolution = 0; // side of the picture; 0: as the player's choice has it
};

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

    float shadowRange[2]; // how far from the eye there are shadows, near and far ones

private:
    /// What the player sees of the land, along the axes of the sun's view: right, up and away from the sun.
    /// It reaches towards the sun as far as something may throw a shadow on it. False: only sky.
    bool FindSight(const Math::Matrix3f& axes, MathPrim::BoundingBox& sight) const;
    bool MakeTexture();

    GameView& mOwner;
    Viz::View mView;            // from the sun
    Math::Vector2f mSize{0, 0}; // of what the texture covers
    std::unique_ptr<sp::Texture> mTexture;
    Math::Matrix4f mProjection = Math::Identity4;
};
