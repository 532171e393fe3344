#include "fx/render/FXLensFlareRenderer.h"

#include "fx/render/FXRender.h"
#include "kits/calc/Camera.h"
#include "kits/calc/Vector.h"
#include "kits/draw/OcclusionQuery.h"
#include "kits/fault/Assert.h"

void FXLensFlareRenderer::Create()
{
    if (!sInstance)
    {
        sInstance = new FXLensFlareRenderer;
    }
}

void FXLensFlareRenderer::Destroy()
{
    delete std::exchange(sInstance, nullptr);
}

FXLensFlareRenderer::FXLensFlareRenderer()
{
    constexpr int sectors = 8, bands = 4;
    constexpr float step = Math::TwoPi / sectors;
    const auto add = [this](int sector, int ring) {
        const float down = step * float(ring), around = step * float(sector % sectors);
        const float out = std::sin(down);
        mSphere.push_back({out * std::cos(around), std::cos(down), out * std::sin(around), 0xFFFFFFFF, 0, 0});
    };
    for (int sector = 0; sector < sectors; ++sector)
    {
        // each ring between the poles bears a triangle upwards and one downwards
        for (int ring = 1; ring < bands; ++ring)
        {
            add(sector, ring - 1);
            add(sector, ring);
            add(sector + 1, ring);
            add(sector, ring);
            add(sector + 1, ring + 1);
            add(sector + 1, ring);
        }
    }
}

FXLensFlareRenderer::~FXLensFlareRenderer() = default;

void FXLensFlareRenderer::ReleaseLater(std::unique_ptr<sp::OcclusionQuery> query)
{
    mReleased.Push(std::move(query));
}

void FXLensFlareRenderer::Render(const MathPrim::Camera& camera)
{
    AssertMainThread();
    for (std::unique_ptr<sp::OcclusionQuery> query; mReleased.Pop(query);)
    {
        query.reset();
    }

    FXRender* renderer = FXRender::Instance();
    if (renderer && !mQueue.empty() && camera.viewport.xmax > camera.viewport.xmin)
    {
        renderer->SetTechnique(FXRender::NoDepth, false);
        renderer->BeginScreenSpace(FXRender::ScreenFog::None);
        for (const Request& flare : mQueue)
        {
            for (const FXPtr<FXLensFlareComponent>& spot : flare.components)
            {
                if (spot && spot->IsEnabled() && spot->shader)
                {
                    DrawSpot(*renderer, flare, *spot, camera);
                }
            }
        }
        renderer->EndScreenSpace();
        renderer->EndBatch();
    }
    mQueue.clear();
}

void FXLensFlareRenderer::DrawSpot(FXRender& renderer, const Request& flare, const FXLensFlareComponent& spot,
                                   const MathPrim::Camera& camera)
{
    const float range = flare.mostOffset - flare.leastOffset;
    const float along = range > 0 ? std::clamp((spot.offset - flare.leastOffset) / range, 0.0f, 1.0f) : 1;
    const float fade = MathPrim::Lerpf(flare.firstFade, flare.secondFade, along);
    const MathPrim::Colour colour = MathPrim::Colour::FromPackedARGB(flare.colour);

    renderer.SetShader(spot.shader.Get());
    const FXFragment& fragment = spot.shader->GetFragment();
    FXBatchVertex vertex{};
    vertex.colour = MathPrim::Colour::FromFloats(colour.r * fade, colour.g * fade, colour.b * fade, colour.a);
    vertex.blend = {spot.blendVarsX, spot.blendVarsY};
    vertex.tiles = {1, 1};
    vertex.rect = fragment.rect;
    vertex.page = fragment.page;
    vertex.filter = 1;

    const Math::Vector2f centre = flare.position * spot.offset;
    const float half = spot.scale * flare.scale / (camera.viewport.xmax - camera.viewport.xmin);
    const float angle = std::atan2(0 - flare.position.y, 0 - flare.position.x) * spot.rotation;
    const float c = half * std::cos(angle), s = half * std::sin(angle);
    const Math::Vector2f reach[4] = {{-c, -s}, {-s, c}, {s, -c}, {c, s}};
    FXBatchVertex corners[4];
    for (int i = 0; i < 4; ++i)
    {
        corners[i] = vertex;
        corners[i].position = {centre.x + reach[i].x, centre.y + reach[i].y / camera.aspect, 0};
        corners[i].uv = {float(i / 2), float(i % 2)};
    }
    renderer.AddQuadIndices(corners);
}
