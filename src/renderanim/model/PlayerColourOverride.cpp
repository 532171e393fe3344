#include "renderanim/model/PlayerColourOverride.h"

#include "kits/fault/Fault.h"
#include "renderanim/Material.h"
#include "renderanim/PlayerColours.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/model/RenderModelInstance.h"

namespace ra
{
namespace
{
Math::Vector4f* FindChannelVector4(uint32_t channel, Material& material)
{
    const bool isVector = material.GetChannelSize(channel) == sizeof(Math::Vector4f) &&
                          material.GetChannelParameter(channel).type == sp::ParamVector4f;
    return isVector ? static_cast<Math::Vector4f*>(material.GetChannelValue(channel)) : nullptr;
}

class PlayerColourOverride : public RenderModelInstance::DisplayOverride
{
public:
    PlayerColourOverride(RenderModelInstance& instance, uint32_t playerId, MathPrim::PackedColour colour)
        : mInstance(instance), mPlayerId(playerId), mCamouflage(MathPrim::Colour::FromPackedARGB(colour))
    {}

    bool IsForMeshesAlone() const override { return true; }

    bool HasNewValues() const override
    {
        return mWasShown != ViewSwitches::Get().teamColours ||
               (ViewSwitches::Get().teamColours && mPreparedFor != GetPlayerColoursRevision());
    }

    bool Apply() override
    {
        mWasShown = ViewSwitches::Get().teamColours;
        if (!ViewSwitches::Get().teamColours)
        {
            return true; // the meshes still hold the colours
        }
        if (mPreparedFor != GetPlayerColoursRevision())
        {
            Prepare();
        }
        for (TextureRecord& record : mTextures)
        {
            Inv::ResourceRef current;
            record.material->GetChannelTexture(record.channel, current);
            if (current != record.saved) // another override may have changed it
            {
                record.tinted = MakeTeamTexture(mPlayerId, current);
                record.saved = std::move(current);
            }
            record.material->SetChannelTexture(record.channel, record.tinted);
        }
        for (ColourRecord& record : mColours)
        {
            GetChannelVector4(record.channel, *record.material, record.saved);
            SetChannelVector4(record.channel, *record.material, record.value);
        }
        return !mTextures.empty() || !mColours.empty();
    }

    void Restore() override
    {
        if (!ViewSwitches::Get().teamColours)
        {
            return;
        }
        for (const TextureRecord& record : mTextures)
        {
            record.material->SetChannelTexture(record.channel, record.saved);
        }
        for (const ColourRecord& record : mColours)
        {
            SetChannelVector4(record.channel, *record.material, record.saved);
        }
    }

    void OnModelReplaced() override { mPreparedFor.reset(); }

    void CopyTo(RenderModelInstance& target) const
    {
        AddPlayerColourOverride(&target, int32_t(mPlayerId), mCamouflage.ToPacked());
    }

private:
    struct TextureRecord
    {
        Material* material;
        uint32_t channel;
        Inv::ResourceRef saved{}, tinted{};
    };

    struct ColourRecord
    {
        Material* material;
        uint32_t channel;
        Math::Vector4f value, saved{};
    };

    void Prepare()
    {
        mPreparedFor = GetPlayerColoursRevision();
        mTextures.clear();
        mColours.clear();
        const Mesh* root = mInstance.GetModel().GetRootMesh();
        for (uint32_t i = 0; root && i < root->GetMaterialCount(); ++i)
        {
            if (Material* material = root->GetMaterial(i))
            {
                PrepareTexture(*material);
                PrepareColour(*material, "camouflageColour", mCamouflage);
                PrepareColour(*material, "teamColour", GetPlayerColour(mPlayerId));
            }
        }
    }

    void PrepareTexture(Material& material)
    {
        uint32_t channel;
        if (!material.FindTextureChannel(KeyOf("teamTex"), channel))
        {
            return;
        }
        if (Inv::ResourceRef texture; material.GetChannelTexture(channel, texture))
        {
            mTextures.push_back({&material, channel});
            return;
        }
        dbTimeStampedTracefAux(
            "TEAM COLOUR --- [%s] does not have a valid Team Colour Texture on material [%s][%s].",
            mInstance.GetModel().GetName(), material.GetName(), material.GetShader().GetName());
    }

    void PrepareColour(Material& material, const char* parameter, const MathPrim::Colour& colour)
    {
        uint32_t channel;
        if (material.FindTextureChannel(KeyOf(parameter), channel) && FindChannelVector4(channel, material))
        {
            mColours.push_back({&material, channel, {colour.r, colour.g, colour.b, colour.a}});
        }
    }

    RenderModelInstance& mInstance;
    const uint32_t mPlayerId;
    const MathPrim::Colour mCamouflage;
    std::optional<uint32_t> mPreparedFor; // a revision of the players' colours
    bool mWasShown = true;
    std::vector<TextureRecord> mTextures;
    std::vector<ColourRecord> mColours;
};
}

void AddPlayerColourOverride(RenderModelInstance* instance, int32_t playerId, MathPrim::PackedColour colour)
{
    if (instance)
    {
        instance->AddDisplayOverride(PlayerColourOverrideId, std::make_unique<PlayerColourOverride>(
                                                                 *instance, uint32_t(playerId), colour));
    }
}

void CopyPlayerColourOverride(const RenderModelInstance& source, RenderModelInstance& target)
{
    if (const auto* colour =
            dynamic_cast<PlayerColourOverride*>(source.GetDisplayOverride(PlayerColourOverrideId)))
    {
        colour->CopyTo(target);
    }
}

void RemovePlayerColourOverride(RenderModelInstance* instance)
{
    if (instance)
    {
        instance->RemoveDisplayOverride(PlayerColourOverrideId);
    }
}

bool GetChannelVector4(uint32_t channel, Material& material, Math::Vector4f& out)
{
    const Math::Vector4f* value = FindChannelVector4(channel, material);
    out = value ? *value : out;
    return value != nullptr;
}

bool SetChannelVector4(uint32_t channel, Material& material, const Math::Vector4f& value)
{
    Math::Vector4f* place = FindChannelVector4(channel, material);
    if (place)
    {
        *place = value;
    }
    return place != nullptr;
}
}
