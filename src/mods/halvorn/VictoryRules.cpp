#include "mods/halvorn/VictoryRules.h"

#include <algorithm>

#include "kits/world/Extensions.h"
#include "mods/halvorn/MatchPlayer.h"

namespace Halvorn
{
namespace
{
constexpr uint32_t PointPeriod = 3 * World::FramesPerSecond; // frames
constexpr uint32_t IncomePeriod = 5 * World::FramesPerSecond;

template<class F> void ForEachPlayer(World& world, F&& function)
{
    PlayerManager& players = world.GetPlayerManager();
    for (uint32_t i = 0; i < players.GetPlayerCount(); ++i)
    {
        function(*players.GetPlayerAt(i));
    }
}

std::vector<int> GetTeams(World& world, bool alive)
{
    std::vector<int> teams;
    ForEachPlayer(world, [&](const Player& player) {
        if ((!alive || !player.IsPlayerDead()) &&
            std::find(teams.begin(), teams.end(), player.GetTeam()) == teams.end())
        {
            teams.push_back(player.GetTeam());
        }
    });
    return teams;
}

void TakeVictoryPoints(World& world)
{
    const std::vector<int> teams = GetTeams(world, true);
    int most = 0;
    for (const int team : teams)
    {
        most = std::max(most, CountSupplyPoints(world, team));
    }
    for (const int team : teams)
    {
        if (CountSupplyPoints(world, team) == most)
        {
            continue;
        }
        ForEachPlayer(world, [&](Player& player) {
            if (player.GetTeam() != team)
            {
                return;
            }
            player.AddResource(VictoryPoints, -1);
            if (player.GetResource(VictoryPoints) <= 0)
            {
                player.Kill(uint32_t(PlayerResult::Killed));
            }
        });
    }
}
}

bool IsEverybodyBeaten(World& world)
{
    return GetTeams(world, true).empty();
}

bool HasHeadquarters(const Player& player)
{
    return std::ranges::any_of(player.GetEntities(), [](const Entity* entity) {
        return entity->IsAlive() && entity->GetBlueprint()->FindBag<ProducerBag>();
    });
}

float GetBaseIncome(const Player& player)
{
    constexpr float income = 5; // half a supply point's
    return HasHeadquarters(player) ? income : 0;
}

void PayBaseIncome(World& world)
{
    if (world.GetCurrentFrame() % IncomePeriod == IncomePeriod - 1)
    {
        ForEachPlayer(world, [](Player& player) { player.AddResource(Supplies, GetBaseIncome(player)); });
    }
}

int CountSupplyPoints(const World& world, int team)
{
    const std::vector<Entity*>& entities = world.GetEntities();
    return int(std::count_if(entities.begin(), entities.end(), [team](const Entity* entity) {
        return entity->GetOwner() && entity->GetOwner()->GetTeam() == team && CaptureExt::Find(*entity);
    }));
}

void ApplyVictoryRules(World& world, const ModSetup& setup)
{
    if (setup.GetGameMode() == ModSetup::Campaign || GetTeams(world, false).size() < 2)
    {
        return;
    }
    if (setup.IsWinConditionEnabled("victory_points") && world.GetCurrentFrame() % PointPeriod == 0)
    {
        TakeVictoryPoints(world);
    }

    const std::vector<int> alive = GetTeams(world, true);
    if (alive.size() > 1)
    {
        return;
    }
    ForEachPlayer(world, [&](Player& player) {
        if (!player.IsPlayerDead())
        {
            player.SetResult(PlayerResult::Won);
        }
    });
    world.GetSimManager().SetGameOver();
}
}
