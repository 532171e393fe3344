#include "mods/halvorn/ScriptLibraries.h"

#include <algorithm>
#include <optional>

#include "kits/vault/Chunky.h"
#include "kits/world/World.h"
#include "kits/world/vesk/LuaTraits.h"
#include "mods/halvorn/ComputerPlayer.h"
#include "mods/halvorn/Hud.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/Simulation.h"
#include "mods/halvorn/VictoryRules.h"

namespace Halvorn
{
void Direction::Save(Chunky& out) const
{
    out.WriteI32(goal.text);
    out.WriteI32(goal.number);
    out.WriteI32(goal.count);
    out.WriteBool(hidesSupplies);
    out.WriteU32(uint32_t(restingComputers.size()));
    for (const uint32_t player : restingComputers)
    {
        out.WriteU32(player);
    }
    out.WriteBool(replacesLosses);
}

void Direction::Load(Chunky& in, bool hasCount, bool hasReplacing)
{
    goal.text = in.ReadI32();
    goal.number = in.ReadI32();
    goal.count = hasCount ? in.ReadI32() : 0;
    hidesSupplies = in.ReadBool();
    restingComputers.clear();
    for (uint32_t left = in.ReadCount(4); left > 0; --left)
    {
        restingComputers.insert(in.ReadU32());
    }
    replacesLosses = hasReplacing && in.ReadBool();
}

bool MissionLibrary::RegisterFunctions(LuaConfig& state)
{
    if (state.GetType("World_GetPlayerAt") == LuaConfig::Nil)
    {
        BindShared(state, "World_GetPlayerAt", [](int number) {
            World* world = World::Current();
            return world && number > 0 ? world->GetPlayerManager().GetPlayerAt(uint32_t(number - 1))
                                       : nullptr;
        });
    }
    BindShared(state, "Player_GetSupplies",
               [](Player* player) { return player ? player->GetResource(Supplies) : 0.0f; });
    BindShared(state, "Player_GetVictoryPoints",
               [](Player* player) { return player ? player->GetResource(VictoryPoints) : 0.0f; });
    BindShared(state, "Player_CountSupplyPoints", [](Player* player) {
        return player && World::Current() ? CountSupplyPoints(*World::Current(), player->GetTeam()) : 0;
    });
    BindShared(state, "Player_HasHeadquarters",
               [](Player* player) { return player && HasHeadquarters(*player); });
    BindShared(state, "Player_GetRace", [](Player* player) { return player ? player->GetRace() : 0; });
    BindShared(state, "Player_IsHuman", [this](Player* player) {
        const ModSetup::Player* setup = player ? mSimulation.FindSetup(player->GetID()) : nullptr;
        return setup && setup->isHuman;
    });
    Bind(state, "Mission_SetGoal", [this](int text, float number, std::optional<int> count) {
        mDirection.goal = {text, number > 0 ? int(std::ceil(std::min(number, 1e6f))) : 0, count.value_or(0)};
    });
    Bind(state, "Mission_HideSupplies", [this](bool on) { mDirection.hidesSupplies = on; });
    Bind(state, "Mission_ReplaceLosses", [this](bool on) { mDirection.replacesLosses = on; });
    Bind(state, "Mission_RestComputer", [this](Player* player, bool on) {
        if (player && on)
        {
            mDirection.restingComputers.insert(player->GetID());
        }
        else if (player)
        {
            mDirection.restingComputers.erase(player->GetID());
        }
    });
    Bind(state, "Mission_SetLevel", [this](Player* player, float level) {
        if (player)
        {
            mDirection.levels[player->GetID()] = uint32_t(std::clamp(level, 0.0f, 3.0f));
        }
    });
    BindShared(state, "Entity_GetOwner",
               [](Entity* entity) { return entity ? entity->GetOwner() : nullptr; });
    return true;
}

bool AILibrary::RegisterFunctions(LuaConfig& state)
{
    Bind(state, "AI_SetEnabled", [all = mAll](Player* player, bool on) {
        for (ComputerPlayer* computer : *all)
        {
            if (player && computer->GetPlayerId() == player->GetID())
            {
                computer->SetEnabled(on);
            }
        }
    });
    return true;
}

bool HudLibrary::RegisterFunctions(LuaConfig& state)
{
    Bind(state, "Hud_SetVisible", [this](bool on) { mHud.ShowWorldAlone(!on); });
    return true;
}
}
