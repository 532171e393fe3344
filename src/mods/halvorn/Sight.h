#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "kits/pack/GameMapInterface.h"
#include "kits/world/World.h"

namespace Halvorn
{
/// What the local player's side sees of the battle, cell by cell. It is only for the eyes: the simulation
/// knows nothing of it, and computer players look for themselves.
class Sight
{
public:
    enum : uint32_t
    {
        Seen = 1,
        Explored = 2,
        Anywhere = 4 // every cell has it
    };
    static constexpr float CellSize = 2; // units

    /// An enemy's building as the viewer saw it last. It may have fallen since.
    struct Building
    {
        uint32_t entity, owner; // ids
        const PropertyBagGroup* kind;
        Math::Matrix43f place;
        bool isSeen;              // now
        EntityAnimator* animator; // of one that has fallen unseen; else null

        const Player* FindOwner() const;
    };

    /// The owner of a supply point as the viewer knows him; null: nobody.
    const Player* FindPointOwner(const Entity& point) const;

    /// Before everything else. isLandKnown: nothing need be explored. Called again when a counterattack goes
    /// on in the same world: what was explored stays so.
    void Start(const World&, bool isLandKnown);

    /// Looks anew when the simulation went on. Without a player (in a replay, say) everything is seen.
    void Update(World&, const Player* viewer);

    /// Enemies out of sight are not drawn until this is called.
    void ShowAll(const World&);

    bool SeesPlace(Math::Vector2f place) const;
    bool KnowsPlace(Math::Vector2f place) const; // beyond the map: as at its border
    bool Sees(const Entity&) const;              // what is no enemy is always seen

    /// Also true for buildings and for the dead that were seen before: a wreck burns out where it was seen.
    bool Knows(const Entity&) const;
    const std::vector<Building>& GetBuildings() const { return mBuildings; }

    FogGrid GetCells() const { return {mCells.data(), mWidth, mHeight}; } // rows run north
    MapGrid GetShades() const { return {mShades.data(), mWidth}; }        // what a map lays over its image
    uint32_t GetVersion() const { return mVersion; }                      // changes with the cells

    /// What was explored and found, in one chunk of its own.
    void Save(Chunky&) const;
    void Load(Chunky&);

private:
    void LookAround(const World&, const Player& viewer);
    template<class Function> void ForEachRow(Math::Vector2f place, float radius, Function) const;
    void Explore(Math::Vector2f place, float radius);
    void RememberBuildings(World&, const Player* viewer);
    void RememberDead(const World&);
    void RememberPoints(const World&, const Player* viewer);
    void ForgetAll();
    void LoadBuildings(Chunky&);
    void ShowEntities(const World&, const Player* viewer) const;
    void Shade();

    std::vector<uint32_t> mCells, mShades;
    std::vector<int32_t> mEdges; // of what units see: how many begin at a cell, less those that end
    std::vector<Building> mBuildings;
    std::vector<uint32_t> mDead;                             // ids of those that were seen dead, ascending
    std::vector<std::pair<uint32_t, uint32_t>> mPointOwners; // ids of supply points and of their owners
    int mWidth = 0, mHeight = 0;
    uint32_t mVersion = 0;
    uint32_t mFrame = ~0u;  // of the simulation, when it last looked
    uint32_t mViewerId = 0; // 0: no player
};
}
