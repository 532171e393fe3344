#pragma once

#include <vector>

#include "kits/world/Flat.h"
#include "kits/world/World.h"

namespace Halvorn
{
/// The battle as one player can know it at this moment. His side's men, buildings and supply points look as
/// far for him as they do for a human; an enemy whom none of them sees isn't in here.
class Outlook
{
public:
    Outlook(World&, Player& me);

    /// Buildings that make squads.
    bool IsHeadquarters(const Entity&) const;
    bool Sees(Flat::Vec place) const;

    /// In supplies, what stands within the radius and can fight: a wounded man counts for less.
    float GetAlliedWorth(Flat::Vec place, float radius) const;
    float GetEnemyWorth(Flat::Vec place, float radius) const;
    float GetEnemyWorth(Flat::Vec from, Flat::Vec to, float radius) const; // on the way

    float GetWorth(const std::vector<Squad*>&) const;

    /// The nearest place to it that can be reached from the other one.
    Flat::Vec FindReachable(Flat::Vec place, Flat::Vec from) const;

    /// One of each squad in sight, the nearest first.
    std::vector<const Entity*> FindEnemyLeaders(Flat::Vec place) const;

    bool HasAllies() const;

    /// The own one; without it, that of an ally. Null when his side has none left.
    const Entity* FindHome() const;

    Player& me;
    std::vector<Squad*> squads;           // his own
    std::vector<Entity*> headquarters;    // his own
    std::vector<Entity*> friends;         // of his side, himself included
    std::vector<Entity*> enemies;         // in sight
    std::vector<Entity*> points, targets; // all supply points; those that his side lacks

private:
    struct Eye
    {
        Flat::Vec place;
        float sight;
    };
    std::vector<Eye> mEyes;
    PathMap& mPaths;
};

Flat::Vec PlaceOf(const Entity*);
Flat::Vec PlaceOf(const Squad*); // of its leader
}
