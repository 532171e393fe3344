#include "renderanim/model/ModelCommands.h"

#include <algorithm>
#include <span>

#include "dca/CommandGroup.h"
#include "dca/KeyText.h"
#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "renderanim/model/PlayerColourOverride.h"
#include "renderanim/model/TextureSelectorOverride.h"
#include "renderanim/texture/DataRoot.h"
#include "renderanim/texture/TextureSet.h"

namespace ra
{
namespace
{
using ParameterNames = std::span<const char* const>;

/// A function of the instance that runs the action.
class InstanceCommand : public dca::CommandFunction
{
public:
    using Run = void (*)(RenderModelInstance& instance, const dca::CommandParameters& parameters);

    InstanceCommand(Run run, ParameterNames parameters = {}) : mRun(run), mParameters(parameters) {}

    unsigned GetParameterCount() const override { return unsigned(mParameters.size()); }
    const char* GetParameterName(unsigned index) const override { return mParameters[index]; }

    void Execute(const dca::CommandParameters& parameters, float, dca::Context* context, dca::Data*) override
    {
        if (RenderModelInstance* instance = DCAContext::FindInstance(context))
        {
            mRun(*instance, parameters);
        }
    }

private:
    const Run mRun;
    const ParameterNames mParameters;
};

dca::CommandGroup textureSelectorCommands, teamColourCommands;

// Textures --------------------------------------------------------------------------------------------------

bool LoadSelectedTexture(dca::Key name, Inv::ResourceRef& out)
{
    std::string path;
    if (ResolveTexturePath(dca::GetString(name), path) && LoadTextureSet(path.c_str(), out))
    {
        return true;
    }
    dbWarningfAux(ArtChannel, "texture_selector -- Unable to load texture [%s].", dca::GetText(name));
    return false;
}

TextureSelectorOverride* FindTextureSelector(const RenderModelInstance& instance)
{
    return dynamic_cast<TextureSelectorOverride*>(instance.GetDisplayOverride(TextureSelectorOverride::Id));
}

void SelectTextures(RenderModelInstance& instance, const dca::CommandParameters& parameters)
{
    if (!FindTextureSelector(instance))
    {
        instance.AddDisplayOverride(TextureSelectorOverride::Id,
                                    std::make_unique<TextureSelectorOverride>(instance));
    }
    for (unsigned slot = 0; slot < TextureSelectorOverride::SlotChannels.size(); ++slot)
    {
        const dca::Key name = parameters.GetKey(slot);
        if (Inv::ResourceRef texture; !dca::GetText(name).empty() && LoadSelectedTexture(name, texture))
        {
            FindTextureSelector(instance)->SetTexture(slot, texture);
        }
    }
}

class TextureSelectorCommand : public InstanceCommand
{
public:
    TextureSelectorCommand() : InstanceCommand(SelectTextures, TextureSelectorOverride::SlotChannels) {}

    bool Precache(const dca::Command& command, const char*) override
    {
        bool hasAll = true;
        for (const dca::Command::Value& value : command.values)
        {
            if (Inv::ResourceRef texture;
                value.reference == dca::Key::INVALID && !dca::GetText(value.literal).empty())
            {
                hasAll = LoadSelectedTexture(value.literal, texture) && hasAll;
            }
        }
        return hasAll;
    }
};

void RestoreTextures(RenderModelInstance& instance, const dca::CommandParameters&)
{
    instance.RemoveDisplayOverride(TextureSelectorOverride::Id);
}

constexpr const char* RestoreTextureParameters[] = {"slot"};

void RestoreTexture(RenderModelInstance& instance, const dca::CommandParameters& parameters)
{
    TextureSelectorOverride* selector = FindTextureSelector(instance);
    for (size_t slot = 0; selector && slot < TextureSelectorOverride::SlotChannels.size(); ++slot)
    {
        if (StrEqualNoCase(TextureSelectorOverride::SlotChannels[slot], dca::GetText(parameters.GetKey(0))))
        {
            selector->SetTexture(slot, {});
        }
    }
}

// Team colour -----------------------------------------------------------------------------------------------

constexpr const char* TeamColourParameters[] = {"player id", "red", "green", "blue", "alpha"};

void SetTeamColour(RenderModelInstance& instance, const dca::CommandParameters& parameters)
{
    const auto getByte = [&](unsigned index) {
        return uint32_t(MathPrim::ClampMinMax(parameters.GetNumber(index), 255, 0));
    };
    const auto player = int32_t(std::strtol(dca::GetText(parameters.GetKey(0)).data(), nullptr, 10));
    AddPlayerColourOverride(&instance, player,
                            getByte(4) << 24 | getByte(1) << 16 | getByte(2) << 8 | getByte(3));
}

void RestoreTeamColour(RenderModelInstance& instance, const dca::CommandParameters&)
{
    RemovePlayerColourOverride(&instance);
}
}

bool TextureSelectorCommands_Register()
{
    if (!dca::CommandBPDatabase::Instance())
    {
        return false;
    }
    textureSelectorCommands.Add("texture_selector", std::make_unique<TextureSelectorCommand>());
    textureSelectorCommands.Add("restore_texture_selector",
                                std::make_unique<InstanceCommand>(RestoreTextures));
    textureSelectorCommands.Add("restore_specific_texture_selector",
                                std::make_unique<InstanceCommand>(RestoreTexture, RestoreTextureParameters));
    return true;
}

void TextureSelectorCommands_Unregister()
{
    textureSelectorCommands.Unregister();
}

bool TeamColourCommands_Register()
{
    if (!dca::CommandBPDatabase::Instance())
    {
        return false;
    }
    teamColourCommands.Add("set_team_colour",
                           std::make_unique<InstanceCommand>(SetTeamColour, TeamColourParameters));
    teamColourCommands.Add("restore_team_colour", std::make_unique<InstanceCommand>(RestoreTeamColour));
    return true;
}

void TeamColourCommands_Unregister()
{
    teamColourCommands.Unregister();
}
}
