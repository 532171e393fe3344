#include "scene/ShadowScene.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/Dictionary.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Technique.h"
#include "kits/world/SimTerrain.h"
#include "renderanim/light/LightManager.h"
#include "scene/GameView.h"
#include "scene/weather/Atmosphere.h"
#include "viz/Ground.h"
#include "viz/Manager.h"

using Math::Vector3f;

namespace
{
constexpr float NearRange = 100, FarRange = 180; // units from the eye
constexpr float TallestCaster = 25;
constexpr float TallestShaded = 8; // of what should show shadows while its foot is out of sight
constexpr float Margin = 1;        // around what is in sight, for soft edges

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

ShadowSettings& ShadowSettings::Get()
{
    static ShadowSettings settings;
    return settings;
}

int ShadowScene::GetQuality()
{
    const uint32_t value = SystemConfig::GetSetting("Shadows");
    return value == SystemConfig::NoValue ? 1 : int(std::min(value, 3u));
}

ShadowScene::ShadowScene(GameView& owner)
    : Scene("ShadowScene"), shadowRange{NearRange, FarRange}, mOwner(owner), mView(Viz::View::Shadow)
{}

ShadowScene::~ShadowScene()
{
    if (sp::Device* device = sp::Device::Instance())
    {
        device->ClearOption(KeyOf("shadow"));
        device->SetGlobalTexture(KeyOf("ShadowTexture"), nullptr);
    }
}

bool ShadowScene::MakeTexture()
{
    sp::Device* device = sp::Device::Instance();
    const uint32_t side = GetTextureSide();
    if (device && (!mTexture || uint32_t(mTexture->GetWidth()) != side))
    {
        mTexture.reset(device->CreateTexture());
        mTexture->SetName("Shadows of the sun");
        if (!mTexture->Create(
                {.width = side, .height = side, .format = sp::Texture::FormatDepth, .renderTarget = true}))
        {
            mTexture.reset();
        }
    }
    return mTexture != nullptr;
}

bool ShadowScene::FindSight(const Math::Matrix3f& axes, MathPrim::BoundingBox& sight) const
{
    const ShadowSettings::Range& wanted = ShadowSettings::Get().farMap;
    const float range = wanted.override ? wanted.end : shadowRange[1];
    MathPrim::Camera camera = *mOwner.currentCamera;
    camera.SetFarPlane(std::min(std::max(range, camera.nearDistance + 1), camera.farDistance));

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
    static constexpr int edges[][2] = {{4, 0}, {4, 1}, {4, 2}, {4, 3}, {0, 1}, {1, 2}, {2, 3}, {3, 0}};
    for (const auto& edge : edges)
    {
        Vector3f low = camera.frustum.world[edge[0]], high = camera.frustum.world[edge[1]];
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

void ShadowScene::Prepare(float)
{
    const ra::Atmosphere* atmosphere = mOwner.GetAtmosphere();
    mView.SetActive(false);
    if (!atmosphere || !mOwner.currentCamera || GetQuality() == 0 || ShadowSettings::Get().isOff)
    {
        return;
    }
    const Math::Matrix3f axes = Matrix3::FromDirection(-atmosphere->GetDirectionToSun());
    MathPrim::BoundingBox sight;
    if (!FindSight(axes, sight))
    {
        return;
    }
    const float right = FitRow(sight.min.x - Margin, sight.max.x + Margin, mSize.x);
    const float up = FitRow(sight.min.y - Margin, sight.max.y + Margin, mSize.y);
    const float depth = sight.max.z - sight.min.z + 2 * Margin;

    MathPrim::Camera camera;
    camera.SetOrthographic(true);
    camera.SetOrthoSize(mSize);
    camera.SetClipPlanes(1, depth);
    camera.SetWorldTransform(
        Matrix4::Make(axes, axes.row[0] * right + axes.row[1] * up + axes.row[2] * (sight.min.z - Margin)));
    mView.SetCamera(camera);
    mView.SetActive(true);
    mProjection = {{{2 / mSize.x, 0, 0, 0}, {0, 2 / mSize.y, 0, 0}, {0, 0, 1 / depth, 0}, {0, 0, 0, 1}}};
}

void ShadowScene::Render()
{
    sp::Device* device = sp::Device::Instance();
    if (!device || !mView.IsActive() || !MakeTexture())
    {
        if (device)
        {
            device->SetOption(KeyOf("shadow"), KeyOf("off"));
        }
        return;
    }
    sp::RenderTarget target;
    target.depth = mTexture.get();
    target.clearFlags = 1;
    const sp::Device::TargetState before = device->SaveTargets();
    device->SetOption(KeyOf("shadow"), KeyOf("off"));
    if (device->BeginTarget(target))
    {
        SetProjectionMode(0);
        SetViewMatrix(mView.GetCamera().view);
        SetProjection(mProjection);
        Begin();
        const sp::TechniqueScope depthAlone(*device, KeyOf("shadowcaster"));
        const Viz::Manager* manager = Viz::Manager::Get();
        for (Viz::Object* object : mView.GetVisibleObjects())
        {
            if (!manager->GetRecord(object->index).removed)
            {
                object->RenderCaster(mView);
            }
        }
        End();
        device->RestoreTargets(before);
    }

    // from clip space to texture and depth; a little towards the sun, or surfaces would shade themselves
    const float texel = std::max(mSize.x, mSize.y) / float(mTexture->GetWidth());
    const float bias = (0.1f + 1.5f * texel) * mProjection.row[2].z;
    const Math::Matrix4f toTexture{{{0.5f, 0, 0, 0}, {0, -0.5f, 0, 0}, {0, 0, 1, 0}, {0.5f, 0.5f, -bias, 1}}};
    const Math::Matrix4f matrix = mView.GetCamera().view * mProjection * toTexture;
    device->SetGlobalVariable(KeyOf("ShadowMatrix"), sp::ParamMatrix4f, &matrix);
    device->SetGlobalTexture(KeyOf("ShadowTexture"), mTexture.get());
    device->SetOption(KeyOf("shadow"), KeyOf("single"));

    if (LightManager* lights = LightManager::Instance())
    {
        const ra::LightHandle sun = mOwner.GetAtmosphere()->GetSunLight();
        if (const ra::LightInfo* light = lights->GetLight(sun);
            light && light->shadowTextures[0] != mTexture->GetHandle())
        {
            ra::LightInfo shadowed = *light;
            shadowed.shadowTextures[0] = shadowed.shadowTextures[1] = mTexture->GetHandle();
            lights->UpdateLight(sun, shadowed);
        }
    }
}
