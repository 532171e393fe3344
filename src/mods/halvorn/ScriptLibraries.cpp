#include "mods/halvorn/ScriptLibraries.h"

#include <algorithm>
#include <optional>

#include "kits/script/LuaSandbox.h"
#include "kits/vault/Chunky.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/World.h"
#include "kits/world/vesk/LuaTraits.h"
#include "kits/world/vesk/Vesk.h"
#include "mods/halvorn/ComputerPlayer.h"
#include "mods/halvorn/Hud.h"
#include "mods/halvorn/MatchPlayer.h"
#include "mods/halvorn/Simulation.h"
#include "mods/halvorn/VictoryRules.h"

namespace Halvorn
{
namespace
{
constexpr uint32_t FirstVersionWithCount = 3, FirstVersionWithReplacing = 4, FirstVersionWithPlace = 5;

/// From where men, buildings and supply points of his side stand.
bool SeesPlace(Player* player, Math::Vector3f place)
{
    const World* world = World::Current();
    if (!world || !player)
    {
        return false;
    }
    luax_spend(int64_t(world->GetEntities().size()));
    return std::ranges::any_of(world->GetEntities(), [&](const Entity* entity) {
        return entity->GetOwner() && entity->GetOwner()->GetTeam() == player->GetTeam() &&
               Flat::Distance(Flat::Of(entity->GetPosition()), Flat::Of(place)) <=
                   entity->GetBlueprint()->QueryBag<EntityExtInfo>().sight;
    });
}

int CountPoints(Player* player)
{
    const World* world = World::Current();
    if (!world || !player)
    {
        return 0;
    }
    luax_spend(int64_t(world->GetEntities().size()));
    return CountSupplyPoints(*world, player->GetTeam());
}

Player* FindPointOwner(const MarkerObj* marker)
{
    const World* world = World::Current();
    if (!world || !marker)
    {
        return nullptr;
    }
    const std::vector<Entity*>& entities = world->GetEntities();
    luax_spend(int64_t(entities.size()));
    const auto point = std::ranges::find_if(entities, [marker](const Entity* entity) {
        return CaptureExt::Find(*entity) && marker->IsNear(entity->GetPosition());
    });
    return point == entities.end() ? nullptr : (*point)->GetOwner();
}
}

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
    const Math::Vector3f place = goal.place.value_or(Math::Vector3f{});
    out.WriteBool(goal.place.has_value());
    out.WriteF32(place.x);
    out.WriteF32(place.z);
}

void Direction::Load(Chunky& in, uint32_t version)
{
    goal.text = in.ReadI32();
    goal.number = in.ReadI32();
    goal.count = version >= FirstVersionWithCount ? in.ReadI32() : 0;
    hidesSupplies = in.ReadBool();
    restingComputers.clear();
    for (uint32_t left = in.ReadCount(4); left > 0; --left)
    {
        restingComputers.insert(in.ReadU32());
    }
    replacesLosses = version >= FirstVersionWithReplacing && in.ReadBool();
    if (version >= FirstVersionWithPlace)
    {
        const bool hasPlace = in.ReadBool();
        const float x = in.ReadF32(), z = in.ReadF32();
        goal.place = hasPlace ? std::optional(Math::Vector3f{x, 0, z}) : std::nullopt;
    }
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
    BindShared(state, "Player_CountSupplyPoints", CountPoints);
    BindShared(state, "Player_HasHeadquarters",
               [](Player* player) { return player && HasHeadquarters(*player); });
    BindShared(state, "Player_Sees", SeesPlace);
    BindShared(state, "Player_GetRace", [](Player* player) { return player ? player->GetRace() : 0; });
    BindShared(state, "Player_IsHuman", [this](Player* player) {
        const ModSetup::Player* setup = player ? mSimulation.FindSetup(player->GetID()) : nullptr;
        return setup && setup->isHuman;
    });
    BindShared(state, "Marker_GetOwner", FindPointOwner);
    Bind(state, "Mission_SetGoal",
         [this](int text, float number, std::optional<int> count, std::optional<Math::Vector3f> place) {
             const int shown = number > 0 ? int(std::ceil(std::min(number, 1e6f))) : 0;
             mDirection.goal = {text, shown, count.value_or(0), place};
         });
    Bind(state, "Mission_SetReason", [this](int won, int lost) { mDirection.reason = {won, lost}; });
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
