#include "terrain/paint/RenderTargets.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaRead.h"
#include "renderanim/texture/TextureBuilder.h"

namespace Dirt::TT
{
namespace
{
void ReadSize(LuaConfig& config, const char* table, int& width, int& height)
{
    float size[2] = {};
    LuaReadFloatList(table, config, size, 2);
    const auto limit = [](float side) { return int(std::clamp(side, 0.0f, float(sp::Texture::MaxSide))); };
    width = limit(size[0]);
    height = limit(size[1]);
}
}

std::vector<CompositorSizeEntry> LoadCompositorSizes()
{
    LuaConfig config("terrain");
    if (!LuaConfigSave::LoadLua(config, "data:terrain.lua"))
    {
        return {{{2048, 1024}, {2048, 1024}},
                {{2048, 1024}, {2048, 1024}},
                {{1024, 1024}, {1024, 1024}},
                {{1024, 1024}, {1024, 1024}},
                {{128, 128}, {128, 128}}};
    }
    std::vector<CompositorSizeEntry> sizes;
    if (config.TableExists("Compositor") && config.PushTable("Compositor"))
    {
        for (int i = 1; config.TableExists(std::to_string(i)) && config.PushTable(std::to_string(i)); ++i)
        {
            CompositorSizeEntry& entry = sizes.emplace_back();
            ReadSize(config, "primary", entry.width[0], entry.height[0]);
            ReadSize(config, "secondary", entry.width[1], entry.height[1]);
            config.PopTable();
        }
        config.PopTable();
    }
    return sizes;
}

bool RenderTargetPair::Create(int width, int height, const CompositeSettings& settings)
{
    static constexpr const char* names[] = {"Terrain diffuse render target",
                                            "Terrain specular render target"};
    for (int pass = 0; pass < (settings.specular ? 2 : 1); ++pass)
    {
        const auto scale = [&](int side) {
            return uint32_t(std::max(int(float(side) * settings.passScale[pass]), side > 0 ? 1 : 0));
        };
        mTextures[pass].reset(
            TextureBuilder::CreateTexture(sp::Texture::MakeFormat("target", scale(width), scale(height))));
        if (!mTextures[pass] || mTextures[pass]->GetWidth() == 0)
        {
            mTextures[0].reset();
            mTextures[1].reset();
            return false;
        }
        mTextures[pass]->SetName(names[pass]);
    }
    return true;
}

bool RenderTargetPair::ContentsLost() const
{
    bool lost = false;
    for (const auto& texture : mTextures)
    {
        lost |= texture && texture->ContentsLost();
    }
    return lost;
}

bool CreateTargets(RenderTargetPair (&targets)[2], const std::vector<CompositorSizeEntry>& sizes,
                   const CompositeSettings& settings)
{
    size_t size =
        std::min(size_t(std::max(settings.quality, 0)), sizes.size() - std::min<size_t>(1, sizes.size()));
    for (int i = 0; i < 2; ++i)
    {
        for (; size < sizes.size(); ++size) // the secondary one is never better than the primary one
        {
            const int width = sizes[size].width[i], height = sizes[size].height[i];
            if (targets[i].Create(width, height, settings))
            {
                dbTracef("TERRAINTEXTURE -- compositor added RenderTarget [%d] of size %d x %d", i, width,
                         height);
                break;
            }
            dbTracef("TERRAINTEXTURE -- RenderTarget [%d] of size %d x %d could not be created...", i, width,
                     height);
        }
    }
    return targets[0].GetTexture(0) != nullptr;
}
}
