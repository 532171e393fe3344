#include "terrain/paint/pages/MaterialPackSet.h"

#include <algorithm>

#include "kits/draw/Device.h"
#include "kits/fault/Format.h"
#include "kits/vault/Path.h"
#include "renderanim/texture/PackCell.h"
#include "terrain/paint/pages/CompositeSettings.h"
#include "terrain/paint/pages/TextureMaterial.h"

namespace Dirt::TT
{
void MaterialPackSet::CreateChannel(Channel channel, ra::TexturePack::Desc description)
{
    description.name = Fault::Format("Dirt Material Pack [%i]", int(channel));
    mPacks[channel] = std::make_unique<ra::TexturePack>(description);
}

void MaterialPackSet::CreateChannels(const char* owner, const char* folder,
                                     const PageSizeList* sizesByChannel, const CompositeSettings& settings)
{
    static constexpr const char* names[ChannelCount] = {"Diffuse Pack", "Specular Pack", "Bump Pack"};
    mPacks = {};
    if (!sp::Device::Instance())
    {
        return;
    }
    SetTransform(Specular, SpecularName);
    SetTransform(Bump, NormalName);
    const auto reduce = [&](int32_t side) {
        return std::max(uint32_t(side) >> settings.detailShift, ra::PackCell::Unit) / ra::PackCell::Unit *
               ra::PackCell::Unit;
    };
    for (size_t channel = 0; channel < (settings.specular ? size_t(ChannelCount) : 1); ++channel)
    {
        ra::TexturePack::Desc description;
        description.folder = Fault::Format("%s:%s", "data", folder);
        fs::Canonicalize(description.folder);
        description.options[0] = channel == Diffuse;
        const std::string name = Fault::Format("%s %s", owner, names[channel]);
        for (const PageSize& size : sizesByChannel[channel])
        {
            description.pages.push_back(
                {Fault::Format("%s[%d]", name, description.pages.size()), reduce(size.width),
                 reduce(size.height),
                 uint32_t(channel == Diffuse ? sp::Texture::FormatDxt5 : sp::Texture::FormatDxt1)});
        }
        CreateChannel(Channel(channel), std::move(description));
    }
}

std::string MaterialPackSet::GetPath(size_t channel, const std::string& path) const
{
    return mTransforms[channel] ? mTransforms[channel](path) : path;
}

void MaterialPackSet::Clear()
{
    for (const auto& pack : mPacks)
    {
        if (pack)
        {
            pack->Clear();
        }
    }
}

void MaterialPackSet::AddTexture(const std::string& path, uint32_t priority)
{
    for (size_t channel = 0; channel < ChannelCount; ++channel)
    {
        if (mPacks[channel])
        {
            mPacks[channel]->AddTexture(GetPath(channel, path).c_str(), priority);
        }
    }
}

void MaterialPackSet::Flush()
{
    for (const auto& pack : mPacks)
    {
        if (pack)
        {
            pack->Flush();
        }
    }
}

bool MaterialPackSet::LookupOrAdd(const std::string& path, Fragments& out)
{
    bool isThere = false;
    out = NoFragments;
    for (size_t channel = 0; channel < ChannelCount; ++channel)
    {
        ra::TexturePack* pack = mPacks[channel].get();
        if (!pack)
        {
            continue;
        }
        const std::string file = GetPath(channel, path);
        out[channel] = pack->Find(file.c_str());
        isThere |= out[channel] >= 0;
        if (out[channel] < 0 && (out[channel] = pack->AddTexture(file.c_str(), 0)) >= 0)
        {
            pack->Flush();
            isThere |= channel == Diffuse;
        }
    }
    return isThere;
}

uint32_t MaterialPackSet::GetLayoutVersion() const
{
    uint32_t sum = 0;
    for (const auto& pack : mPacks)
    {
        sum += pack ? pack->GetLayoutVersion() : 0;
    }
    return sum;
}

void MaterialPackSet::GetPages(std::vector<sp::Texture*>& out) const
{
    for (const auto& pack : mPacks)
    {
        if (pack)
        {
            out.insert(out.end(), pack->GetPages().begin(), pack->GetPages().end());
        }
    }
}

sp::Texture* MaterialPackSet::GetPage(Channel channel, const Fragments& fragments,
                                      ra::TextureRect& rect) const
{
    const ra::TexturePack* pack = mPacks[channel].get();
    return pack && pack->GetFragmentInfo(fragments[channel], rect) ? pack->GetTexture(fragments[channel])
                                                                   : nullptr;
}

bool MaterialPackSet::GetFragmentSize(const Fragments& fragments, uint32_t& width, uint32_t& height) const
{
    return mPacks[Diffuse] && mPacks[Diffuse]->GetFragmentSize(fragments[Diffuse], width, height);
}

MaterialPackSet::Placement MaterialPackSet::GetPlacement(const Fragments& fragments,
                                                         const Fragments& fallback) const
{
    Placement result;
    for (const Fragments* source : {&fragments, &fallback})
    {
        if ((result.pages[Diffuse] = GetPage(Diffuse, *source, result.first)))
        {
            uint32_t width = 0, height = 0;
            GetFragmentSize(*source, width, height);
            result.aspect = width > 0 ? float(height) / float(width) : 1;
            break;
        }
    }
    for (const Fragments* source : {&fragments, &fallback})
    {
        ra::TextureRect bump{};
        const ra::TextureRect& gloss = result.second;
        result.pages[Specular] = GetPage(Specular, *source, result.second);
        result.pages[Bump] = GetPage(Bump, *source, bump);
        if (result.pages[Specular] && result.pages[Bump] && bump.left == gloss.left &&
            bump.top == gloss.top && bump.width == gloss.width && bump.height == gloss.height)
        {
            break;
        }
    }
    return result;
}
}
