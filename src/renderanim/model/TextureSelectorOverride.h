#pragma once

#include <array>

#include "renderanim/model/RenderModelInstance.h"

namespace ra
{
/// Draws one instance with other textures: in all its materials, wherever they have the channel of a slot.
class TextureSelectorOverride : public RenderModelInstance::DisplayOverride
{
public:
    /// TSEL. Before the player's colour, so that a chosen "teamTex" is tinted too.
    static constexpr int32_t Id = 0x5453454C;

    static constexpr std::array SlotChannels = {"diffuseTex",   "normalMap", "teamTex",
                                                "occlusionTex", "glossTex",  "specularTex"};

    explicit TextureSelectorOverride(const RenderModelInstance& instance) : mInstance(instance) {}

    /// An empty reference gives the slot back to the materials.
    void SetTexture(size_t slot, const Inv::ResourceRef& texture)
    {
        mTextures.at(slot) = texture;
        mHasNewValues = true;
    }

    bool IsForMeshesAlone() const override { return true; }
    bool HasNewValues() const override { return mHasNewValues; }

    bool Apply() override;
    void Restore() override;

private:
    struct Saved
    {
        Material* material;
        uint32_t channel;
        Inv::ResourceRef texture{};
    };

    const RenderModelInstance& mInstance;
    std::array<Inv::ResourceRef, SlotChannels.size()> mTextures;
    bool mHasNewValues = true;
    std::vector<Saved> mSaved; // between Apply and Restore
};
}
