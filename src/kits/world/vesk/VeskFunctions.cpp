#include <algorithm>

#include "kits/script/LuaSandbox.h"
#include "kits/world/Flat.h"
#include "kits/world/GroupOrders.h"
#include "kits/world/World.h"
#include "kits/world/vesk/LuaTraits.h"
#include "kits/world/vesk/Vesk.h"
#include "kits/world/vesk/VeskInternal.h"

namespace
{
// What scripts may bring into the world, so that it stays quick enough to play.
constexpr size_t MaxSquads = 500, MaxEntities = 10000, MaxGroups = 10000;

// What calls cost, see luax_spend.
constexpr int64_t StepsForOrder = 1000, StepsForEntity = 5000, StepsForSquad = 4 * StepsForEntity;

void GiveOrder(const VeskSquads& list, const Order& order, bool append)
{
    for (Squad* squad : list.squads)
    {
        luax_spend(StepsForOrder);
        if (squad->GetController())
        {
            squad->GetController()->GetOrders().Give(order, append);
        }
    }
}

void Send(World& world, const VeskSquads& list, Order::Kind kind, Math::Vector3f place)
{
    std::vector<OrderedGroup> groups;
    for (const Squad* squad : list.squads)
    {
        luax_spend(StepsForOrder);
        if (const std::optional<OrderedGroup> group = OrderedGroup::Of(*squad))
        {
            groups.push_back(*group);
        }
    }
    SendTogether(world, groups, kind, Flat::Of(place), false);
}

void AttackAll(const VeskSquads& list, const EGroup* targets)
{
    EntityGroupTemp entities;
    if (targets)
    {
        targets->GetAllEntities(entities);
    }
    bool append = false;
    for (const Entity* entity : entities)
    {
        GiveOrder(list, {Order::Attack, Flat::Of(entity->GetPosition()), entity->GetID()}, append);
        append = true;
    }
}

bool IsPlayerNear(const Player* player, const MarkerObj* marker)
{
    if (!player || !marker)
    {
        return false;
    }
    const std::vector<Entity*>& entities = player->GetEntities();
    luax_spend(int64_t(entities.size()));
    return std::any_of(entities.begin(), entities.end(),
                       [&](const Entity* entity) { return marker->IsNear(entity->GetPosition()); });
}

int CountEntities(const EGroup* group)
{
    EntityGroupTemp entities;
    if (group)
    {
        group->GetAllEntities(entities);
    }
    return int(entities.size());
}

template<class Manager> auto CreateGroup(Manager& manager, const char* name, const char* function)
{
    if (manager.GetCount() >= MaxGroups && !manager.FindGroup(name))
    {
        LuaBinding::RaiseError("%s: there are too many groups", function);
    }
    return manager.CreateGroup(name);
}

Squad* SpawnSquad(World& world, PropertyBagGroup* blueprint, Player* owner, Math::Vector3f place)
{
    if (world.GetSquads().size() >= MaxSquads || world.GetEntities().size() >= MaxEntities)
    {
        LuaBinding::RaiseError("Squad_Spawn: there are too many squads");
    }
    luax_spend(StepsForSquad);
    return world.SpawnSquad(blueprint, owner, Flat::Of(place));
}

Entity* SpawnEntity(World& world, PropertyBagGroup* blueprint, Player* owner, Math::Vector3f place)
{
    if (world.GetEntities().size() >= MaxEntities)
    {
        LuaBinding::RaiseError("Entity_Spawn: there are too many entities");
    }
    luax_spend(StepsForEntity);
    return world.SpawnEntity(blueprint, owner, Flat::Of(place));
}

PropertyBagGroup* FindBlueprint(const char* name, int kind, const char* function)
{
    PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(name);
    if (!group || group->GetKind() != kind || !group->IsUsable())
    {
        LuaBinding::RaiseError("%s: there is no blueprint '%s'", function, name);
    }
    return group;
}
}

bool VeskLibrary::RegisterFunctions(LuaConfig& state)
{
    World& world = mWorld;
    BindShared(state, "World_GetGameTime",
               [&world]() { return float(world.GetCurrentFrame()) * World::FrameSeconds; });
    BindShared(state, "World_GetRand", [&world](int low, int high) {
        const uint32_t count = high > low ? uint32_t(high) - uint32_t(low) + 1 : 1;
        SimRandom& random = world.GetSimManager().GetRandom();
        return int(uint32_t(low) + (count ? random.Range(count) : random.Next()));
    });
    BindShared(state, "World_GetPlayerCount",
               [&world]() { return int(world.GetPlayerManager().GetPlayerCount()); });
    BindShared(state, "World_GetPlayerAt", [&world](int place) {
        return place > 0 ? world.GetPlayerManager().GetPlayerAt(uint32_t(place - 1)) : nullptr;
    });
    Bind(state, "World_SetGameOver", [&world]() { world.GetSimManager().SetGameOver(); });

    BindShared(state, "Player_GetTeam", [](Player* player) { return player ? player->GetTeam() : -1; });
    BindShared(state, "Player_IsAlive", [](Player* player) { return player && !player->IsPlayerDead(); });
    BindShared(state, "Player_GetSquads", [](Player* player) {
        return VeskSquads{player ? player->GetSquads() : std::vector<Squad*>()};
    });
    Bind(state, "Player_AddResource", [](Player* player, int resource, float amount) {
        if (player)
        {
            player->AddResource(resource, amount);
        }
    });
    Bind(state, "Player_Kill", [](Player* player) {
        if (player)
        {
            player->Kill(uint32_t(PlayerResult::Killed));
        }
    });
    Bind(state, "Player_SetWon", [](Player* player) {
        if (player)
        {
            player->SetResult(PlayerResult::Won);
        }
    });

    EGroupManager* entityGroups = mVesk.GetEGroupManager();
    BindShared(state, "EGroup_Create",
               [=](const char* name) { return CreateGroup(*entityGroups, name, "EGroup_Create"); });
    BindShared(state, "EGroup_Find", [=](const char* name) { return entityGroups->FindGroup(name); });
    Bind(state, "EGroup_Add", [](EGroup* group, Entity* entity) {
        if (group)
        {
            group->AddEntity(entity);
        }
    });
    BindShared(state, "EGroup_Count", [](EGroup* group) { return CountEntities(group); });
    BindShared(state, "EGroup_IsEmpty", [](EGroup* group) { return !group || group->Empty(); });

    SGroupManager* squadGroups = mVesk.GetSGroupManager();
    BindShared(state, "SGroup_Create",
               [=](const char* name) { return CreateGroup(*squadGroups, name, "SGroup_Create"); });
    BindShared(state, "SGroup_Find", [=](const char* name) { return squadGroups->FindGroup(name); });
    Bind(state, "SGroup_Add", [](SGroup* group, Squad* squad) {
        if (group)
        {
            group->AddSquad(squad);
        }
    });
    BindShared(state, "SGroup_Count",
               [](SGroup* group) { return group ? int(group->GetSquads().size()) : 0; });
    BindShared(state, "SGroup_IsEmpty", [](SGroup* group) { return !group || group->Empty(); });

    BindShared(state, "Squad_Spawn", [&world](const char* name, Player* owner, Math::Vector3f place) {
        return SpawnSquad(world, FindBlueprint(name, SquadGroupKind, "Squad_Spawn"), owner, place);
    });
    BindShared(state, "Entity_Spawn", [&world](const char* name, Player* owner, Math::Vector3f place) {
        return SpawnEntity(world, FindBlueprint(name, EntityGroupKind, "Entity_Spawn"), owner, place);
    });
    BindShared(state, "Squad_GetPosition", [](Squad* squad) {
        return squad && !squad->Empty() ? squad->GetEntities().front()->GetPosition() : Math::Vector3f{};
    });
    BindShared(state, "Entity_GetPosition",
               [](Entity* entity) { return entity ? entity->GetPosition() : Math::Vector3f{}; });
    BindShared(state, "Entity_GetHealth", [](Entity* entity) { return entity ? entity->GetHealth() : 0.0f; });
    Bind(state, "Entity_SetHealth", [](Entity* entity, float health) {
        if (entity)
        {
            entity->SetHealth(health);
        }
    });
    Bind(state, "Entity_Kill", [](Entity* entity) {
        if (entity)
        {
            entity->Kill();
        }
    });

    Bind(state, "Cmd_Move",
         [&world](VeskSquads squads, Math::Vector3f place) { Send(world, squads, Order::Move, place); });
    Bind(state, "Cmd_AttackMove", [&world](VeskSquads squads, Math::Vector3f place) {
        Send(world, squads, Order::AttackMove, place);
    });
    Bind(state, "Cmd_Attack", [](VeskSquads squads, EGroup* targets) { AttackAll(squads, targets); });
    Bind(state, "Cmd_Stop", [](VeskSquads squads) {
        for (Squad* squad : squads.squads)
        {
            if (squad->GetController())
            {
                squad->GetController()->GetOrders().Stop();
            }
        }
    });

    MarkerManager* markers = mVesk.GetMarkerManager();
    BindShared(state, "Marker_Find",
               [=](const char* name) { return static_cast<const MarkerObj*>(markers->FindMarker(name)); });
    BindShared(state, "Marker_GetPosition",
               [](const MarkerObj* marker) { return marker ? marker->GetPosition() : Math::Vector3f{}; });
    BindShared(state, "Prox_ArePlayerNearMarker",
               [](Player* player, const MarkerObj* marker) { return IsPlayerNear(player, marker); });
    return true;
}
