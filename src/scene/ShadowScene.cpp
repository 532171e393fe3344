#include "scene/ShadowScene.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/Dictionary.h"
#include "kits/core/SystemConfig.h"
#include "kits/draw/Device.h"
#include "kits/world/SimTerrain.h"
#include "renderanim/LightManager.h"
#include "scene/Atmosphere.h"
#include "scene/GameView.h"
#include "viz/Ground.h"
#include "viz/Manager.h"

using Math::Vector3f;

namespace
{
constexpr float NearRange = 100, FarRange = 180; // units from the eye
constexpr float Depth = 500;                     // of the space that the sun's view holds
constexpr float TallestCaster = 25;

Dictionary::Key Key(const char* text)
{
    return Dictionary::Instance().GetKey(text);
}

uint32_t GetTextureSide()
{
    static constexpr uint32_t sides[] = {0, 1024, 2048, 4096};
    const uint32_t wanted = ShadowSettings::Get().resolution;
    return wanted > 0 ? wanted : sides[ShadowScene::GetQuality()];
}

Vector3f Xyz(const Math::Vector4f& v)
{
    return {v.x, v.y, v.z};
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
        device->ClearOption(Key("shadow"));
        device->SetGlobalTexture(Key("ShadowTexture"), nullptr);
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

void ShadowScene::FindSeenGround(Vector3f& centre, float& radius) const
{
    const MathPrim::Camera& camera = *mOwner.currentCamera;
    const auto* ground = dynamic_cast<const Viz::Ground*>(mOwner.GetTerrain());
    const float level = ground                ? ground->GetLowestVisibleHeight(camera.frustum)
                        : mOwner.GetTerrain() ? mOwner.GetTerrain()->GetCentreHeight()
                                              : 0;
    const ShadowSettings::Range& wanted = ShadowSettings::Get().farMap;
    const float range = wanted.override ? wanted.end : shadowRange[1];

    const Vector3f eye = Xyz(camera.transform.row[3]);
    MathPrim::BoundingBox seen{{FLT_MAX, FLT_MAX, FLT_MAX}, {-FLT_MAX, -FLT_MAX, -FLT_MAX}};
    for (const Math::Vector2f corner : {Math::Vector2f{0, 0}, {1, 0}, {0, 1}, {1, 1}})
    {
        Vector3f direction;
        camera.ScreenDirection(corner, direction);
        const float toGround = direction.y < -0.01f ? (eye.y - level) / -direction.y : range;
        const Vector3f place = eye + direction * std::clamp(toGround, 0.0f, range);
        seen.min = {std::min(seen.min.x, place.x), std::min(seen.min.y, place.y),
                    std::min(seen.min.z, place.z)};
        seen.max = {std::max(seen.max.x, place.x), std::max(seen.max.y, place.y),
                    std::max(seen.max.z, place.z)};
    }
    centre = (seen.min + seen.max) * 0.5f;
    centre.y = level;
    radius = std::hypot(seen.max.x - seen.min.x, seen.max.z - seen.min.z) / 2 + TallestCaster;
}

void ShadowScene::Prepare(float)
{
    const ra::Atmosphere* atmosphere = mOwner.GetAtmosphere();
    mView.SetActive(atmosphere && mOwner.currentCamera && GetQuality() > 0 && !ShadowSettings::Get().isOff);
    if (!mView.IsActive())
    {
        return;
    }
    Vector3f centre;
    float radius = 0;
    FindSeenGround(centre, radius);

    // Sizes and places in steps, so that the edges of shadows stand still while the camera moves.
    constexpr float sizeStep = 16;
    radius = std::ceil(radius / sizeStep) * sizeStep;
    const Math::Matrix3f axes = Matrix3::FromDirection(-atmosphere->GetDirectionToSun());
    const float texel = 2 * radius / float(std::max(GetTextureSide(), 1u));
    const float right = std::round(Math::Dot(centre, axes.row[0]) / texel) * texel;
    const float up = std::round(Math::Dot(centre, axes.row[1]) / texel) * texel;
    const Vector3f middle =
        axes.row[0] * right + axes.row[1] * up + axes.row[2] * Math::Dot(centre, axes.row[2]);

    MathPrim::Camera camera;
    camera.SetOrthographic(true);
    camera.SetOrthoSize({2 * radius, 2 * radius});
    camera.SetClipPlanes(1, Depth);
    camera.SetWorldTransform(Matrix4::Make(axes, middle - axes.row[2] * (Depth / 2)));
    mView.SetCamera(camera);
    mProjection = {{{1 / radius, 0, 0, 0}, {0, 1 / radius, 0, 0}, {0, 0, 1 / Depth, 0}, {0, 0, 0, 1}}};
}

void ShadowScene::Render()
{
    sp::Device* device = sp::Device::Instance();
    if (!device || !mView.IsActive() || !MakeTexture())
    {
        if (device)
        {
            device->SetOption(Key("shadow"), Key("off"));
        }
        return;
    }
    sp::RenderTarget target;
    target.depth = mTexture.get();
    target.clearFlags = 1;
    const sp::Device::TargetState before = device->SaveTargets();
    device->SetOption(Key("shadow"), Key("off"));
    if (device->BeginTarget(target))
    {
        SetProjectionMode(0);
        SetViewMatrix(mView.GetCamera().view);
        SetProjection(mProjection);
        Begin();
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
    const float bias = (0.1f + 3 / mProjection.row[0].x / float(mTexture->GetWidth())) / Depth;
    const Math::Matrix4f toTexture{{{0.5f, 0, 0, 0}, {0, -0.5f, 0, 0}, {0, 0, 1, 0}, {0.5f, 0.5f, -bias, 1}}};
    const Math::Matrix4f matrix = mView.GetCamera().view * mProjection * toTexture;
    device->SetGlobalVariable(Key("ShadowMatrix"), sp::ParamMatrix4f, &matrix);
    device->SetGlobalTexture(Key("ShadowTexture"), mTexture.get());
    device->SetOption(Key("shadow"), Key("single"));

    if (LightManager* lights = LightManager::Instance())
    {
        const ra::LightHandle sun = mOwner.GetAtmosphere()->GetSunLight();
        if (const ra::LightInfo* light = lights->GetLight(sun); light && light->shadowTextures[0] != mTexture->GetHandle())
        {
            ra::LightInfo shadowed = *light;
            shadowed.shadowTextures[0] = shadowed.shadowTextures[1] = mTexture->GetHandle();
            lights->UpdateLight(sun, shadowed);
        }
    }
}
