#include "simvis/DisplayOverrides.h"

#include <cstdlib>

#include "kits/draw/Device.h"
#include "renderanim/model/RenderModelInstance.h"
#include "simvis/AnimatorDCAContext.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/VisualCommands.h"
#include "viz/View.h"

namespace
{
/// Holds an option of the shaders while the instance is drawn, which needs a device.
class OptionOverride : public ra::RenderModelInstance::DisplayOverride
{
public:
    OptionOverride(const char* option, const char* value) : mOption(KeyOf(option)), mValue(KeyOf(value)) {}

    bool Apply() override
    {
        sp::Device::Instance()->PushOption(mOption, mValue);
        return false;
    }
    void Restore() override { sp::Device::Instance()->PopOption(mOption); }

private:
    Dictionary::Key mOption, mValue;
};

struct CamouflageOverride final : OptionOverride
{
    CamouflageOverride() : OptionOverride("camouflage", "on") {}
};

struct FOW_Reveal_Override final : OptionOverride
{
    FOW_Reveal_Override() : OptionOverride("FOW", "off") {}
};

struct AnimatorHighlightDisplayOverride final : OptionOverride
{
    AnimatorHighlightDisplayOverride() : OptionOverride("highlight", "on") {}

    bool Apply() override
    {
        static const Dictionary::Key diffuseName = KeyOf("HighlightColour_Diffuse"),
                                     specularName = KeyOf("HighlightColour_Specular");
        OptionOverride::Apply();
        sp::Device::Instance()->SetShaderConstant(diffuseName, diffuse);
        sp::Device::Instance()->SetShaderConstant(specularName, specular);
        return true;
    }

    float diffuse[4] = {0, 0, 0, 1}, specular[4] = {0, 0, 0, 1};
};

/// Units leave their side in the stencil; the environment, drawn later, shows it where it covers them.
class UnitOcclusionOverride final : public OptionOverride
{
public:
    enum Type : uint32_t
    {
        Self = 1,
        Ally = 2,
        Enemy = 3,
        Environment = 4
    };

    explicit UnitOcclusionOverride(Type type)
        : OptionOverride("unit_occlusion", type == Environment ? "occludable" : "occludes"),
          mStencil(type == Environment ? 0 : 8 * type)
    {}

    bool Apply() override
    {
        sp::Device::Instance()->SetRenderState(sp::UnitStencilMask, ~0u);
        sp::Device::Instance()->SetRenderState(sp::UnitStencilValue, mStencil);
        return OptionOverride::Apply();
    }

    void Restore() override
    {
        sp::Device::Instance()->SetRenderState(sp::UnitStencilValue, 0);
        OptionOverride::Restore();
    }

private:
    uint32_t mStencil;
};

void ApplyUnitOcclusionSetting(AnimatorVisual& visual, const dca::CommandParameters& parameters)
{
    using Override = UnitOcclusionOverride;
    constexpr int unitLayer = 2, environmentLayer = 3;
    constexpr std::pair<const char*, Override::Type> modes[] = {{"self", Override::Self},
                                                                {"ally", Override::Ally},
                                                                {"enemy", Override::Enemy},
                                                                {"environment", Override::Environment}};
    for (const auto& [name, type] : modes)
    {
        if (VisualCommand::Is(parameters, 0, name))
        {
            visual.SetLayer(Viz::View::World, type == Override::Environment ? environmentLayer : unitLayer);
            visual.GetInstance().AddDisplayOverride(UnitOcclusionOverrideId,
                                                    std::make_unique<Override>(type));
        }
    }
}

void RemoveUnitOcclusionSetting(AnimatorVisual& visual, const dca::CommandParameters&)
{
    visual.GetInstance().RemoveDisplayOverride(UnitOcclusionOverrideId);
    visual.SetLayer(Viz::View::World, 0);
}

/// Shows the visual in the fog of war for as long as its action runs.
class FOW_Reveal_Update final : public dca::Context::UpdateBinding
{
public:
    explicit FOW_Reveal_Update(AnimatorVisual& visual) : mVisual(visual)
    {
        visual.GetInstance().AddDisplayOverride(FogRevealOverrideId, std::make_unique<FOW_Reveal_Override>());
    }
    ~FOW_Reveal_Update() override { Stop(); } // an action that is killed doesn't say so

    bool Update(dca::Context&, float) override { return mIsActive; }
    void Notify(uint8_t) override {}
    void Stop() override
    {
        if (std::exchange(mIsActive, false))
        {
            mVisual.GetInstance().RemoveDisplayOverride(FogRevealOverrideId);
        }
    }

private:
    AnimatorVisual& mVisual;
    bool mIsActive = true;
};

class FOW_Reveal final : public dca::CommandFunction
{
public:
    unsigned GetParameterCount() const override { return 0; }
    const char* GetParameterName(unsigned) const override
    {
        dbFatalfAux("FOW_Reveal has no parameters to query.");
    }

    void Execute(const dca::CommandParameters&, float, dca::Context* context, dca::Data*) override
    {
        AnimatorVisual* visual = AnimatorDCAContext::FindVisual(context);
        if (!visual)
        {
            dbWarningfAux(ArtChannel, "FOW_Reveal applied to non animator");
            return;
        }
        context->AddUpdateBinding(std::make_unique<FOW_Reveal_Update>(*visual), false);
    }
};

class UnitOcclusionCommand final : public VisualCommand
{
public:
    UnitOcclusionCommand() : VisualCommand("set_unit_occlusion", {"mode"}, &ApplyUnitOcclusionSetting) {}

    const char* GetParameterName(unsigned index) const override
    {
        if (index < GetParameterCount())
        {
            return VisualCommand::GetParameterName(index);
        }
        dbTracef("UNIT OCCLUSION -- Invalid parameter index [%d] for 'set_unit_occlusion'", index);
        return "";
    }
};
}

void ExecuteHighlight(AnimatorVisual& visual, const dca::CommandParameters& parameters)
{
    auto highlight = std::make_unique<AnimatorHighlightDisplayOverride>();
    for (unsigned i = 0; i < 6; ++i)
    {
        const char* text = dca::GetString(parameters.GetKey(1 + i));
        if (!text)
        {
            return;
        }
        (i < 3 ? highlight->diffuse : highlight->specular)[i % 3] =
            float(uint8_t(std::strtol(text, nullptr, 10))) / 255;
    }
    if (VisualCommand::Is(parameters, 0, "on"))
    {
        visual.GetInstance().AddDisplayOverride(HighlightOverrideId, std::move(highlight));
    }
    else
    {
        visual.GetInstance().RemoveDisplayOverride(HighlightOverrideId);
    }
}

void ExecuteCamouflage(AnimatorVisual& visual, const dca::CommandParameters& parameters)
{
    if (VisualCommand::Is(parameters, 0, "true"))
    {
        visual.GetInstance().AddDisplayOverride(CamouflageOverrideId, std::make_unique<CamouflageOverride>());
    }
    else
    {
        visual.GetInstance().RemoveDisplayOverride(CamouflageOverrideId);
    }
}

void AddRevealingCommands(dca::CommandGroup& commands)
{
    commands.Add("set_unit_occlusion", std::make_unique<UnitOcclusionCommand>());
    commands.Add("remove_unit_occlusion", std::make_unique<BareVisualCommand>(&RemoveUnitOcclusionSetting));
    commands.Add("HVN_FOW_Reveal", std::make_unique<FOW_Reveal>());
}
