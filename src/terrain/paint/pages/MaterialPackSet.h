#pragma once

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "renderanim/texture/TexturePack.h"

namespace Dirt::TT
{
struct CompositeSettings;

struct PageSize
{
    int32_t width, height; // texels
    bool operator==(const PageSize&) const = default;
};
using PageSizeList = std::vector<PageSize>;

/// Colours, gloss and bumps of many small textures in three packs side by side: one name gives a fragment in
/// each, and what shares its pages is drawn together. Channels without a pack are passed over.
class MaterialPackSet
{
public:
    enum Channel : size_t
    {
        Diffuse,
        Specular,
        Bump,
        ChannelCount
    };

    /// For each channel an index in its pack, -1 for none.
    using Fragments = std::array<int, ChannelCount>;
    static constexpr Fragments NoFragments{-1, -1, -1};

    /// Gives the path of the channel's file for that of the colours.
    using Transform = std::string (*)(std::string_view path);
    void SetTransform(Channel channel, Transform transform) { mTransforms[channel] = transform; }

    void CreateChannel(Channel channel, ra::TexturePack::Desc description);

    /// The channels that the settings ask for, with pages named "<owner> Diffuse Pack[0]" and so on. Without
    /// a device there are none.
    void CreateChannels(const char* owner, const char* folder, const PageSizeList* sizesByChannel,
                        const CompositeSettings& settings);
    bool HasChannel(Channel channel) const { return mPacks[channel] != nullptr; }

    void Clear();
    void AddTexture(const std::string& path, uint32_t priority);
    void Flush();

    /// Adds what is missing and places it at once. False when no channel held the texture and its colours
    /// can't be added.
    bool LookupOrAdd(const std::string& path, Fragments& out);

    /// Changes when full pages have made fragments move: their rectangles and pages must be asked for again.
    uint32_t GetLayoutVersion() const;

    /// Appends, colours first.
    void GetPages(std::vector<sp::Texture*>& out) const;

    /// Null, and the rectangle stays as it is, when the channel doesn't hold the fragment.
    sp::Texture* GetPage(Channel channel, const Fragments& fragments, ra::TextureRect& rect) const;

    /// Of the colours, in pixels of their file.
    bool GetFragmentSize(const Fragments& fragments, uint32_t& width, uint32_t& height) const;

    /// Where a piece takes its texels from. Gloss and bumps share their coordinates.
    struct Placement
    {
        std::array<sp::Texture*, ChannelCount> pages{};
        ra::TextureRect first{0, 0, 1, 1}, second{0, 0, 1, 1};
        float aspect = 1; // height by width of the colours
    };

    /// The fallback serves for what is missing, and for gloss and bumps that don't lie alike.
    Placement GetPlacement(const Fragments& fragments, const Fragments& fallback) const;

private:
    std::string GetPath(size_t channel, const std::string& path) const;

    std::array<Transform, ChannelCount> mTransforms{};
    std::array<std::unique_ptr<ra::TexturePack>, ChannelCount> mPacks;
};
}
