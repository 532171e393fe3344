#include "terrain/cover/DecalRenderer.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "renderanim/texture/TextureBuilder.h"
#include "renderanim/texture/TextureSet.h"
#include "terrain/cover/DecalManager.h"
#include "terrain/mesh/ChunkRenderRecord.h"

namespace Dirt
{
namespace
{
/// White, and clear in its outermost texels at every level: beyond a decal there is nothing.
std::unique_ptr<sp::Texture> CreateDecalBorder()
{
    std::unique_ptr<sp::Texture> texture;
    for (uint32_t side = 256, level = 0; side > 0 && (level == 0 || texture); side /= 2, ++level)
    {
        ColourImage image(side, side);
        image.SetName("Terrain alpha border texture");
        for (uint32_t i = 0; i < image.count; ++i)
        {
            const uint32_t x = i % side, y = i / side;
            image.data[i] = x == 0 || y == 0 || x == side - 1 || y == side - 1 ? 0x00FFFFFF : 0xFFFFFFFF;
        }
        if (level == 0)
        {
            texture.reset(TextureBuilder::CreateFromImage(image));
        }
        else if (!TextureBuilder::WriteMipLevel(image, level, texture.get()))
        {
            break;
        }
    }
    return texture;
}

/// The part of the present scissor in which a box can be seen. False when there is none.
bool NarrowScissor(const sp::Device& device, const MathPrim::BoundingBox& box, MathPrim::Rect2f& scissor)
{
    const Math::Matrix4f toClip =
        device.GetTransform(sp::ViewTransform) * device.GetTransform(sp::ProjectionTransform);
    const MathPrim::Rect2f view = device.GetViewport();
    MathPrim::Rect2f seen = MathPrim::Rect2f::Empty();
    for (int i = 0; i < 8; ++i)
    {
        const Math::Vector4f at = Math::Vector4f{i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y,
                                                 i & 4 ? box.max.z : box.min.z, 1} *
                                  toClip;
        if (!(at.w > 0))
        {
            return true; // it reaches behind the eye
        }
        const float x = MathPrim::Lerpf(view.xmin, view.xmax, 0.5f + 0.5f * at.x / at.w);
        const float y = MathPrim::Lerpf(view.ymin, view.ymax, 0.5f - 0.5f * at.y / at.w);
        seen = {std::min(seen.xmin, x), std::max(seen.xmax, x), std::min(seen.ymin, y),
                std::max(seen.ymax, y)};
    }
    constexpr float margin = 0.005f; // more than the rounding to pixels
    scissor.xmin = std::max(scissor.xmin, seen.xmin - margin);
    scissor.xmax = std::min(scissor.xmax, seen.xmax + margin);
    scissor.ymin = std::max(scissor.ymin, seen.ymin - margin);
    scissor.ymax = std::min(scissor.ymax, seen.ymax + margin);
    return scissor.xmin < scissor.xmax && scissor.ymin < scissor.ymax;
}
}

DecalRenderer::DecalRenderer() : mShader("terraindecal"), mBorder(CreateDecalBorder())
{
    mShader.SetTexture("borderMaskTexture", mBorder.get());
}

DecalRenderer::~DecalRenderer() = default;

void DecalRenderer::Draw(const DecalRecord& decal, ChunkRenderRecord& ground)
{
    MathPrim::BoundingBox box = ground.mesh->GetBounds();
    box.min.x = std::max(box.min.x, decal.position.x - Math::Length(decal.size) / 2);
    box.max.x = std::min(box.max.x, decal.position.x + Math::Length(decal.size) / 2);
    box.min.z = std::max(box.min.z, decal.position.y - Math::Length(decal.size) / 2);
    box.max.z = std::min(box.max.z, decal.position.y + Math::Length(decal.size) / 2);

    // Without a graphics card each pixel of the piece would cost, also where the decal is clear.
    sp::Device& device = *sp::Device::Instance();
    const MathPrim::Rect2f whole = device.GetScissor();
    if (MathPrim::Rect2f part = whole;
        box.min.x < box.max.x && box.min.z < box.max.z && NarrowScissor(device, box, part))
    {
        device.SetScissor(part);
        mShader.DrawSurface(ground);
        device.SetScissor(whole);
    }
}

void DecalRenderer::Render(const DecalManager& decals, const MathPrim::Frustum& frustum,
                           std::span<ChunkRenderRecord* const> ground)
{
    decals.CollectVisible(frustum, mVisible);
    for (const DecalRecord* decal : mVisible)
    {
        const auto* set = decal->texture.Data<ra::TextureSet>();
        if (!set || decal->size.x == 0 || decal->size.y == 0)
        {
            continue;
        }
        const MathPrim::Colour colour = MathPrim::Colour::FromPackedARGB(decal->colour);
        mShader.SetTexture("diffuseTexture", set->GetTexture());
        mShader.Set("diffuseColour", Math::Vector4f{colour.r, colour.g, colour.b, colour.a});
        mShader.Set("centerPos", decal->position);
        mShader.Set("xy2uv", decal->xy2uv);
        for (ChunkRenderRecord* piece : ground)
        {
            Draw(*decal, *piece);
        }
    }
}
}
