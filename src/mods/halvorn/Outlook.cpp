#include "mods/halvorn/Outlook.h"

#include <algorithm>

#include "kits/world/Extensions.h"
#include "kits/world/PathMap.h"

namespace Halvorn
{
namespace
{
/// Its share of the squad's price.
float GetWorth(const Entity& entity)
{
    const Squad* squad = entity.CanFight() ? entity.GetSquad() : nullptr;
    const SquadBag* bag =
        squad && squad->GetBlueprint() ? squad->GetBlueprint()->FindBag<SquadBag>() : nullptr;
    if (!bag)
    {
        return 0;
    }
    int members = 0;
    for (const auto& [blueprint, count] : bag->members)
    {
        members += count;
    }
    return float(bag->cost) / float(std::max(members, 1)) * entity.GetHealth() / entity.GetMaxHealth();
}

/// Within the radius of the line between two places.
float SumWorth(const std::vector<Entity*>& entities, Flat::Vec from, Flat::Vec to, float radius)
{
    const Flat::Vec way = Flat::Sub(to, from);
    float worth = 0;
    for (const Entity* entity : entities)
    {
        const float along =
            Flat::Dot(Flat::Sub(PlaceOf(entity), from), way) / std::max(Flat::LengthSq(way), 1.0f);
        const Flat::Vec nearest = Flat::Add(from, Flat::Scale(way, std::clamp(along, 0.0f, 1.0f)));
        if (Flat::LengthSq(Flat::Sub(PlaceOf(entity), nearest)) < radius * radius)
        {
            worth += GetWorth(*entity);
        }
    }
    return worth;
}
}

Flat::Vec PlaceOf(const Entity* entity)
{
    return Flat::Of(entity->GetPosition());
}

Flat::Vec PlaceOf(const Squad* squad)
{
    return PlaceOf(squad->GetEntities().front());
}

Outlook::Outlook(World& world, Player& player) : me(player), mPaths(world.GetPathMap())
{
    for (Squad* squad : player.GetSquads())
    {
        if (!squad->Empty() && squad->GetController())
        {
            squads.push_back(squad);
        }
    }
    std::vector<Entity*> others;
    for (Entity* entity : world.GetEntities())
    {
        if (!entity->IsAlive())
        {
            continue;
        }
        const Player* owner = entity->GetOwner();
        const bool isFriend = owner && owner->GetTeam() == me.GetTeam();
        if (CaptureExt::Find(*entity))
        {
            points.push_back(entity);
            if (!isFriend)
            {
                targets.push_back(entity);
            }
        }
        if (isFriend)
        {
            friends.push_back(entity);
            if (owner == &me && IsHeadquarters(*entity))
            {
                headquarters.push_back(entity);
            }
            const Squad* squad = entity->GetSquad();
            if (!squad || squad->GetEntities().front() == entity) // men of a squad see the same
            {
                mEyes.push_back({PlaceOf(entity), entity->GetBlueprint()->QueryBag<EntityExtInfo>().sight});
            }
        }
        else if (entity->GetMaxHealth() > 0 && world.AreEnemies(owner, &me))
        {
            others.push_back(entity);
        }
    }
    std::ranges::copy_if(others, std::back_inserter(enemies),
                         [this](const Entity* entity) { return Sees(PlaceOf(entity)); });
}

bool Outlook::IsHeadquarters(const Entity& entity) const
{
    return entity.GetController() && entity.GetController()->Get<ProducerExt>();
}

bool Outlook::Sees(Flat::Vec place) const
{
    return std::ranges::any_of(mEyes, [=](const Eye& eye) {
        return Flat::LengthSq(Flat::Sub(eye.place, place)) <= eye.sight * eye.sight;
    });
}

float Outlook::GetWorth(const std::vector<Squad*>& counted) const
{
    float worth = 0;
    for (const Squad* squad : counted)
    {
        for (const Entity* entity : squad->GetEntities())
        {
            worth += Halvorn::GetWorth(*entity);
        }
    }
    return worth;
}

Flat::Vec Outlook::FindReachable(Flat::Vec place, Flat::Vec from) const
{
    return mPaths.FindReachable(place, from, false);
}

float Outlook::GetAlliedWorth(Flat::Vec place, float radius) const
{
    std::vector<Entity*> allies;
    std::ranges::copy_if(friends, std::back_inserter(allies),
                         [this](const Entity* entity) { return entity->GetOwner() != &me; });
    return SumWorth(allies, place, place, radius);
}

float Outlook::GetEnemyWorth(Flat::Vec place, float radius) const
{
    return GetEnemyWorth(place, place, radius);
}

float Outlook::GetEnemyWorth(Flat::Vec from, Flat::Vec to, float radius) const
{
    return SumWorth(enemies, from, to, radius);
}

std::vector<const Entity*> Outlook::FindEnemyLeaders(Flat::Vec place) const
{
    std::vector<const Entity*> leaders;
    for (const Entity* enemy : enemies)
    {
        const bool isFirst = std::ranges::none_of(leaders, [=](const Entity* leader) {
            return enemy->GetSquad() && leader->GetSquad() == enemy->GetSquad();
        });
        if (enemy->CanFight() && isFirst)
        {
            leaders.push_back(enemy);
        }
    }
    std::ranges::stable_sort(leaders, {},
                             [=](const Entity* leader) { return Flat::Distance(PlaceOf(leader), place); });
    return leaders;
}

bool Outlook::HasAllies() const
{
    return std::ranges::any_of(friends, [this](const Entity* entity) { return entity->GetOwner() != &me; });
}

const Entity* Outlook::FindHome() const
{
    if (!headquarters.empty())
    {
        return headquarters.front();
    }
    const auto ally =
        std::ranges::find_if(friends, [this](const Entity* entity) { return IsHeadquarters(*entity); });
    return ally == friends.end() ? nullptr : *ally;
}
}
