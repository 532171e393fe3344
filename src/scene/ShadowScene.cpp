#include "scene/ShadowScene.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/Dictionary.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Scopes.h"
#include "kits/world/SimTerrain.h"
#include "renderanim/light/LightManager.h"
#include "scene/GameView.h"
#include "scene/weather/Atmosphere.h"
#include "viz/Ground.h"
#include "viz/Manager.h"

using Math::Vector3f;

namespace
{
constexpr float FarRange = 180; // units from the eye
constexpr float TallestCaster = 25;
constexpr float TallestShaded = 8; // up to where objects show shadows while their foot is out of sight
constexpr float Margin = 1;        // around what is in sight, for soft edges

/// While it lives the device gives no draw its lights: depth alone has no use for them.
class LightsUnbound
{
public:
    LightsUnbound() { SetBinding(false); }
    ~LightsUnbound() { SetBinding(mWasBinding); }

private:
    void SetBinding(bool isOn)
    {
        if (mLights)
        {
            mLights->SetBindingEnabled(isOn);
        }
    }

    LightManager* const mLights = LightManager::Instance();
    const bool mWasBinding = mLights && mLights->IsBindingEnabled();
};

uint32_t GetTextureSide()
{
    static constexpr uint32_t sides[] = {0, 1024, 2048, 4096};
    const uint32_t wanted = ShadowSettings::Get().resolution;
    return wanted > 0 ? wanted : sides[ShadowScene::GetQuality()];
}

/// Makes room for all from `min` to `max` in a row of texels, and answers where its middle lies. The edges of
/// shadows stand still while the camera moves: rows lie whole texels apart, and their length seldom changes.
float FitRow(float min, float max, float& length)
{
    const float needed = max - min;
    if (needed > length || needed < 0.75f * length)
    {
        length = 1.1f * needed;
    }
    const float texel = length / float(std::max(GetTextureSide(), 1u));
    return std::round((min + max) / 2 / texel) * texel;
}
}

int ShadowScene::GetQuality()
{
    const uint32_t value = SystemConfig::GetSetting("Shadows");
    return value == SystemConfig::NoValue ? 1 : int(std::min(value, 3u));
}

ShadowScene::ShadowScene(GameView& owner) : Scene("ShadowScene"), mOwner(owner)
{
    mNear.view.SetActive(false);
}

ShadowScene::~ShadowScene()
{
    if (sp::Device* device = sp::Device::Instance())
    {
        device->ClearOption(KeyOf("shadow"));
        device->SetGlobalTexture(KeyOf("ShadowTexture"), nullptr);
        device->SetGlobalTexture(KeyOf("NearShadowTexture"), nullptr);
    }
}

bool ShadowScene::MakeTexture(Map& map)
{
    const uint32_t side = GetTextureSide();
    if (!map.texture || uint32_t(map.texture->GetWidth()) != side)
    {
        map.texture.reset(sp::Device::Instance()->CreateTexture());
        map.texture->SetName("Shadows of the sun");
        if (!map.texture->Create(
                {.width = side, .height = side, .format = sp::Texture::FormatDepth, .renderTarget = true}))
        {
            map.texture.reset();
        }
    }
    return map.texture != nullptr;
}

bool ShadowScene::FindSight(const Math::Matrix3f& axes, float start, float end,
                            MathPrim::BoundingBox& sight) const
{
    MathPrim::Camera camera = *mOwner.currentCamera;
    camera.SetFarPlane(std::min(std::max(end, camera.nearDistance + 1), camera.farDistance));
    const float cut = std::clamp(start / camera.farDistance, 0.0f, 1.0f);
    Vector3f corners[8]; // of the far end, then of the near one
    for (int i = 0; i < 4; ++i)
    {
        const Vector3f& eye = camera.frustum.world[4];
        corners[i] = camera.frustum.world[i];
        corners[i + 4] = eye + (corners[i] - eye) * cut;
    }

    SimTerrainBounds land{};
    if (const SimTerrain* terrain = mOwner.GetTerrain())
    {
        terrain->GetBounds(land);
    }
    const auto* ground = dynamic_cast<const Viz::Ground*>(mOwner.GetTerrain());
    const float lowest = ground ? ground->GetLowestVisibleHeight(camera.frustum) : land.minY;
    const float highest = land.maxY + TallestShaded;
    const float steepness = std::max(-axes.row[2].y, 0.1f); // of the sun's rays

    // What is left of a pyramid between two heights has all its corners on the pyramid's edges.
    sight = MathPrim::BoundingBox::Empty();
    static constexpr int edges[][2] = {{4, 0}, {5, 1}, {6, 2}, {7, 3}, {0, 1}, {1, 2},
                                       {2, 3}, {3, 0}, {4, 5}, {5, 6}, {6, 7}, {7, 4}};
    for (const auto& edge : edges)
    {
        Vector3f low = corners[edge[0]], high = corners[edge[1]];
        if (low.y > high.y)
        {
            std::swap(low, high);
        }
        if (high.y < lowest || low.y > highest)
        {
            continue;
        }
        const Vector3f way = high - low;
        const float first = low.y < lowest ? (lowest - low.y) / way.y : 0;
        const float last = high.y > highest ? (highest - low.y) / way.y : 1;
        for (const Vector3f& place : {low + way * first, low + way * last})
        {
            const Vector3f seen{Math::Dot(place, axes.row[0]), Math::Dot(place, axes.row[1]),
                                Math::Dot(place, axes.row[2])};
            const float toCaster = (land.maxY + TallestCaster - place.y) / steepness;
            sight.Merge({{seen.x, seen.y, seen.z - toCaster}, seen});
        }
    }
    return sight.min.x <= sight.max.x;
}

void ShadowScene::Aim(Map& map, const Math::Matrix3f& axes, float start, float end) const
{
    MathPrim::BoundingBox sight;
    if (!FindSight(axes, start, end, sight))
    {
        return;
    }
    Math::Vector2f& size = map.size;
    const float right = FitRow(sight.min.x - Margin, sight.max.x + Margin, size.x);
    const float up = FitRow(sight.min.y - Margin, sight.max.y + Margin, size.y);
    const float depth = sight.max.z - sight.min.z + 2 * Margin;

    MathPrim::Camera camera;
    camera.SetOrthographic(true);
    camera.SetOrthoSize(size);
    camera.SetClipPlanes(1, depth);
    camera.SetWorldTransform(
        Matrix4::Make(axes, axes.row[0] * right + axes.row[1] * up + axes.row[2] * (sight.min.z - Margin)));
    map.view.SetCamera(camera);
    map.view.SetActive(true);
    map.projection = {{{2 / size.x, 0, 0, 0}, {0, 2 / size.y, 0, 0}, {0, 0, 1 / depth, 0}, {0, 0, 0, 1}}};
}

void ShadowScene::Prepare(float)
{
    const ra::Atmosphere* atmosphere = mOwner.GetAtmosphere();
    const ShadowSettings& settings = ShadowSettings::Get();
    mNear.view.SetActive(false);
    mFar.view.SetActive(false);
    if (!atmosphere || !mOwner.currentCamera || GetQuality() == 0 || settings.isOff)
    {
        return;
    }
    const Math::Matrix3f axes = Matrix3::FromDirection(-atmosphere->GetDirectionToSun());
    if (const ShadowSettings::Range& range = settings.nearMap; range.override && range.end > range.start)
    {
        Aim(mNear, axes, range.start, std::min(range.end, shadowRange[0]));
    }
    const ShadowSettings::Range& range = settings.farMap;
    Aim(mFar, axes, range.override ? range.start : 0,
        std::min(range.override ? range.end : FarRange, shadowRange[1]));
}

bool ShadowScene::Draw(Map& map, const char* matrixName, const char* textureName)
{
    if (!map.view.IsActive() || !MakeTexture(map))
    {
        return false;
    }
    sp::Device& device = *sp::Device::Instance();
    sp::RenderTarget target;
    target.depth = map.texture.get();
    target.clearFlags = sp::ClearDepth;
    const sp::Device::TargetState before = device.SaveTargets();
    if (device.BeginTarget(target))
    {
        SetProjectionMode(0);
        SetViewMatrix(map.view.GetCamera().view);
        SetProjection(map.projection);
        Begin();
        const sp::TechniqueScope depthAlone(device, KeyOf("shadowcaster"));
        const LightsUnbound unlit;
        const Viz::Manager* manager = Viz::Manager::Get();
        const std::vector<Viz::Object*>& objects = map.view.GetVisibleObjects();
        for (size_t i = 0; i < objects.size(); ++i)
        {
            Viz::View::FetchAhead(objects, i);
            if (!manager->GetRecord(objects[i]->index).removed)
            {
                objects[i]->RenderCaster(map.view);
            }
        }
        End();
        device.RestoreTargets(before);
    }

    // from clip space to texture and depth; a little towards the sun, or surfaces would shade themselves
    const float texel = std::max(map.size.x, map.size.y) / float(map.texture->GetWidth());
    const float bias = (0.1f + 1.5f * texel) * map.projection.row[2].z;
    const Math::Matrix4f toTexture{{{0.5f, 0, 0, 0}, {0, -0.5f, 0, 0}, {0, 0, 1, 0}, {0.5f, 0.5f, -bias, 1}}};
    const Math::Matrix4f matrix = map.view.GetCamera().view * map.projection * toTexture;
    device.SetGlobalVariable(KeyOf(matrixName), sp::ParamMatrix4f, &matrix);
    device.SetGlobalTexture(KeyOf(textureName), map.texture.get());
    return true;
}

void ShadowScene::Render()
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    device->SetOption(KeyOf("shadow"), KeyOf("off"));
    if (!Draw(mFar, "ShadowMatrix", "ShadowTexture"))
    {
        return;
    }
    const bool hasNear = Draw(mNear, "NearShadowMatrix", "NearShadowTexture");
    device->SetOption(KeyOf("shadow"), KeyOf(hasNear ? "dual" : "single"));

    if (LightManager* lights = LightManager::Instance())
    {
        const ra::LightHandle sun = mOwner.GetAtmosphere()->GetSunLight();
        const uint64_t nearest = (hasNear ? mNear : mFar).texture->GetHandle(),
                       farthest = mFar.texture->GetHandle();
        if (const ra::LightInfo* light = lights->GetLight(sun);
            light && (light->shadowTextures[0] != nearest || light->shadowTextures[1] != farthest))
        {
            ra::LightInfo shadowed = *light;
            shadowed.shadowTextures[0] = nearest;
            shadowed.shadowTextures[1] = farthest;
            lights->UpdateLight(sun, shadowed);
        }
    }
}
