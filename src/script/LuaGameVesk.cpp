#include "script/LuaGameVesk.h"

#include <cstdlib>

#include "app/console/Console.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/panel/Widgets.h"
#include "kits/phrase/LateText.h"
#include "kits/script/LuaSandbox.h"
#include "kits/world/World.h"
#include "kits/world/vesk/LuaTraits.h"
#include "kits/world/vesk/Vesk.h"
#include "match/GameObj.h"
#include "match/GameVis.h"
#include "match/MatchUI.h"
#include "match/campaign/CampaignState.h"

namespace
{
constexpr uint32_t WarningChannel = dbChannel("VESK");
constexpr int TutorialSections = 6;

// Cinematics ----------------------------------------------------------------------------------------------

class NISWaitObj final : public VeskEventSystem::WaitObject
{
public:
    bool IsDone() override { return !GetVis() || !GetVis()->IsCinematicPlaying(); }
    void Skip() override
    {
        if (GetVis())
        {
            GetVis()->SkipCinematic();
        }
    }

private:
    static GameVis* GetVis() { return GameObj::Get() ? GameObj::Get()->GetVis() : nullptr; }
};

GameVis::CinematicStart Play(GameObj& match, World& world, const char* name, const char* next, bool flag)
{
    const GameVis::CinematicStart start =
        match.GetVis() ? match.GetVis()->PlayCinematic(name, next, flag) : GameVis::CinematicStart::NoVisuals;
    if (start == GameVis::CinematicStart::Playing)
    {
        world.GetSimManager().GetVesk()->GetEventSystem()->AddWaitObject(new NISWaitObj);
    }
    return start;
}

/// True also without visuals.
bool PlayNIS(GameObj& match, World& world, const char* name, bool flag)
{
    return Play(match, world, name, "", flag) != GameVis::CinematicStart::NotLoaded;
}

// Medals --------------------------------------------------------------------------------------------------

/// As the script wrote it, also when there is no such medal.
const char* GetMedalArgument()
{
    const char* name = "";
    LuaBinding::ParmTraits<const char*>::Pop(name, LuaBinding::GetContext(), 1);
    return name;
}

void AwardMedal(CampaignState& campaign, VeskMedalPBG medal)
{
    switch (campaign.AwardMedal(medal.group, true))
    {
    case CampaignState::Award::NotOfThisMission:
        LuaBinding::RaiseError(
            "Vesk_AwardMedal: medal '%s' could not be awarded. The campaign doesn't think it "
            "can be awarded in this mission!",
            GetMedalArgument());
    case CampaignState::Award::NoMedal:
        LuaBinding::RaiseError("Vesk_AwardMedal: medal '%s' could not be awarded.", GetMedalArgument());
    default:
        dbWarningfAux(WarningChannel, "Medal awarded: %s", GetMedalArgument());
    }
}

const MedalBag* FindBag(VeskMedalPBG medal)
{
    return medal.group && medal.group->IsUsable() ? medal.group->FindBag<MedalBag>() : nullptr;
}

// Others --------------------------------------------------------------------------------------------------

void SetTutorialButton(GameObj& match, int section, bool isEnabled, LocString text, LocString help,
                       const char* tick, LuaConfig::RefFunction onPressed)
{
    if (match.GetUI() && section >= 1 && section <= TutorialSections)
    {
        match.GetUI()->SetTutorialButton(section - 1, isEnabled, text, help, tick, onPressed);
    }
}

/// Replays that are only checked run as fast as the option says.
void SetValidationRate(GameObj& match, float)
{
    const std::string text = Plat::Options::Get("replayvalidation");
    if (!text.empty())
    {
        match.SetSimRate(std::strtof(text.c_str(), nullptr));
    }
}
}

bool LuaGameVesk::RegisterFunctions(LuaConfig& state)
{
    Bind(state, "Vesk_DebugConsoleExecute", [](const char* command) {
        if (IsDeveloperMode() && Console::Get())
        {
            Console::Get()->ExecuteForMap(command);
        }
    });
    const auto playNis = [](GameObj& match, World& world, const char* name, bool flag) {
        luax_spend(StepsForEffect);
        if (!PlayNIS(match, world, name, flag))
        {
            FailHere("Vesk_PlayNIS: could not play NIS '%s'", name);
        }
    };
    Bind(state, "Vesk_PlayNISEx", playNis);
    Bind(state, "Vesk_PlayNIS",
         [=](GameObj& match, World& world, const char* name) { playNis(match, world, name, true); });
    Bind(state, "Vesk_PlayNIS2", [](GameObj& match, World& world, const char* name, const char* next) {
        if (*name && *next)
        {
            Play(match, world, name, next, true);
        }
    });
    Bind(state, "TutorialMenu_SetButtonInfo", SetTutorialButton);
    Bind(state, "TutorialMenu_EnableResumeButton",
         [](bool on) { UI::Button("Tutorial_Menu", "tutorial_Continue_btn").SetEnabled(on); });
    BindMedals(state);
    Bind(state, "Vesk_Autosave", [](LocString) {});
    Bind(state, "Vesk_SetSimRate", SetValidationRate);
    return true;
}

void LuaGameVesk::BindMedals(LuaConfig& state)
{
    Bind(state, "Vesk_AwardMedal", [](VeskMedalPBG medal) {
        CampaignState* campaign = IsCallerShared() ? nullptr : CampaignState::Get();
        if (campaign && campaign->HasCampaign())
        {
            AwardMedal(*campaign, medal);
        }
        else
        {
            Say("Vesk_AwardMedal", "no campaign is played");
        }
    });
    BindLocal(state, "Vesk_PlayerHasMedal", false, [](VeskMedalPBG medal) {
        const CampaignState* campaign = CampaignState::Get();
        return campaign && medal.group && campaign->IsMedalAwarded(medal.group, campaign->GetScenarioIndex());
    });
    BindShared(state, "Vesk_GetMedalImage", [](VeskMedalPBG medal, bool isAwarded) {
        const MedalBag* bag = FindBag(medal);
        if (!bag)
        {
            return "";
        }
        if (isAwarded)
        {
            return bag->image.c_str();
        }
        return bag->unawardedImage.c_str();
    });
    BindShared(state, "Vesk_GetMedalName", [](VeskMedalPBG medal) {
        const MedalBag* bag = FindBag(medal);
        if (!bag)
        {
            return LocString();
        }
        if (IsCallerShared())
        {
            return LateText::Make(bag->name);
        }
        return bag->name;
    });
}
