#include "script/LuaGameNIS.h"

#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "match/GameObj.h"
#include "nis/GameNIS.h"

namespace
{
/// A function of the other arguments that does nothing where there are no cinematics.
template<class... A> auto WithCinematics(void (*function)(GameNIS&, A...))
{
    return [function](A... arguments) {
        if (GameNIS* cinematics = GameNIS::Get())
        {
            function(*cinematics, arguments...);
        }
    };
}

void LoadCinematic(GameNIS& cinematics, const char* name)
{
    if (!cinematics.LoadNIS(name))
    {
        dbTimeStampedTracefAux("NIS file '%s' could not be loaded\n", name);
    }
}

void EnableHudSelection(bool isEnabled)
{
    DLLGuiInterface* hud = ModInterface::i() ? ModInterface::i()->GuiInterface() : nullptr;
    if (HudSelection* selection = hud ? hud->GetSelection() : nullptr)
    {
        selection->SetEnabled(isEnabled);
    }
}
}

bool LuaGameNISLib::RegisterFunctions(LuaConfig& state)
{
    const auto bindPlain = [&](const char* name, auto function) {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, name, function));
    };
    const auto bind = [&](const char* name, auto function) { bindPlain(name, WithCinematics(+function)); };

    bind("nis_load", LoadCinematic);
    bind("nis_play", [](GameNIS& nis, const char* name) { nis.PlayNIS(name, true); });
    bind("nis_playambient", [](GameNIS& nis, const char* name) { nis.PlayAmbient(name); });
    bind("nis_play2",
         [](GameNIS& nis, const char* first, const char* second) { nis.PlayTwo(first, second); });
    bind("nis_pause", [](GameNIS& nis) { nis.Pause(); });
    bind("nis_stop", [](GameNIS& nis) { nis.StopNIS(); });
    bind("nis_skip", [](GameNIS& nis) { nis.Skip(); });
    bind("nis_settime", [](GameNIS& nis, float seconds) { nis.SetTime(seconds); });
    bindPlain("nis_enableselection", [] { EnableHudSelection(true); });
    bindPlain("nis_disableselection", [] { EnableHudSelection(false); });
    bind("nis_usegamecamera", [](GameNIS& nis, bool isOn) { nis.useGameCamera = isOn; });
    bind("nis_debugdisplay", [](GameNIS& nis, bool isOn) { nis.GetPlayer().debugDisplay = isOn; });
    bind("nis_setintransitiontime",
         [](GameNIS& nis, float seconds) { nis.GetTransitionTimes().in = seconds; });
    bind("nis_setouttransitiontime",
         [](GameNIS& nis, float seconds) { nis.GetTransitionTimes().out = seconds; });
    bind("nis_setouttransitionnis", [](GameNIS& nis, const char* name) { nis.SetOutTransition(name); });

    // Without cinematics nothing would switch it on again.
    bind("nis_enablesimulation", [](GameNIS&, bool isOn) { GameObj::Get()->SetSimulationEnabled(isOn); });
    return true;
}
