#include "terrain/paint/pages/RenderTargets.h"

#include <algorithm>

#include "kits/core/DataFile.h"
#include "kits/draw/Device.h"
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
    DataFile config("data:terrain.lua");
    if (!config.IsLoaded())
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
    config.TellUnread();
    return sizes;
}

RenderTargetList::RenderTargetPair RenderTargetList::CreatePair(int width, int height) const
{
    static constexpr const char* names[] = {"Terrain diffuse render target",
                                            "Terrain specular render target"};
    RenderTargetPair pair;
    for (size_t pass = 0; pass < (secondPass ? 2u : 1u); ++pass)
    {
        const auto scale = [&](int side) {
            const float scaled = std::min(float(side) * passScale[pass], 2.0f * sp::Texture::MaxSide);
            return uint32_t(std::max(int(scaled), int(pass))); // gloss has a texel at least
        };
        pair[pass].reset(
            TextureBuilder::CreateTexture(sp::Texture::MakeFormat("target", scale(width), scale(height))));
        if (!pair[pass] || pair[pass]->GetWidth() == 0 || pair[pass]->GetHeight() == 0)
        {
            pair[pass].reset();
            continue;
        }
        pair[pass]->SetName(names[pass]);
    }
    return pair;
}

int RenderTargetList::AddTargetPair(int width, int height)
{
    RenderTargetPair pair = CreatePair(width, height);
    if (!pair[0] || (secondPass && !pair[1]))
    {
        return -1;
    }
    mPairs.push_back(std::move(pair));
    return GetPairCount() - 1;
}

void RenderTargetList::RecreateTargetPair(int index, int width, int height)
{
    if (size_t(index) < mPairs.size())
    {
        mPairs[size_t(index)] = {}; // first, so that the card need not hold both
        mPairs[size_t(index)] = CreatePair(width, height);
    }
}

sp::Texture* RenderTargetList::GetTargetTexture(int index, int pass) const
{
    const bool isThere = size_t(index) < mPairs.size() && (pass == 0 || (pass == 1 && secondPass));
    return isThere ? mPairs[size_t(index)][size_t(pass)].get() : nullptr;
}

int RenderTargetList::GetWidth(int index) const
{
    const sp::Texture* texture = GetTargetTexture(index, 0);
    return texture ? texture->GetWidth() : 0;
}

int RenderTargetList::GetHeight(int index) const
{
    const sp::Texture* texture = GetTargetTexture(index, 0);
    return texture ? texture->GetHeight() : 0;
}

bool RenderTargetList::Bind(int index, int pass) const
{
    sp::Texture* texture = GetTargetTexture(index, pass);
    if (!texture)
    {
        return false;
    }
    sp::RenderTarget target;
    target.AddTarget(texture);
    if (pass == 0)
    {
        target.SetClearColour(0, 0, 0, 1);
    }
    else
    {
        target.SetClearColour(0.5f, 0.5f, 1, 0); // flat and dull
    }
    return sp::Device::Instance()->BeginTarget(target);
}

bool RenderTargetList::ContentsLost() const
{
    bool isLost = false;
    for (const RenderTargetPair& pair : mPairs)
    {
        for (const auto& texture : pair)
        {
            isLost |= texture && texture->ContentsLost(); // each must be asked, as that clears its answer
        }
    }
    return isLost;
}

bool CreateTargets(RenderTargetList& targets, const std::vector<CompositorSizeEntry>& sizes,
                   const CompositeSettings& settings)
{
    if (sizes.empty())
    {
        return false;
    }
    std::ranges::copy(settings.passScale, targets.passScale);
    size_t size = std::min(size_t(std::max(settings.quality, 0)), sizes.size() - 1);
    for (int i = 0; i < 2; ++i)
    {
        for (; size < sizes.size(); ++size) // the secondary one is never better than the primary one
        {
            const int width = sizes[size].width[i], height = sizes[size].height[i];
            if (targets.AddTargetPair(width, height) >= 0)
            {
                dbTimeStampedTracefAux("TERRAINTEXTURE -- compositor added RenderTarget [%d] of size %d x %d",
                                       i, width, height);
                break;
            }
            dbTimeStampedTracefAux(
                "TERRAINTEXTURE -- RenderTarget [%d] of size %d x %d could not be created...\n", i, width,
                height);
        }
    }
    return targets.GetPairCount() > 0;
}
}
