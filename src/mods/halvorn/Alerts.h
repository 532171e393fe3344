#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "kits/world/World.h"

namespace Halvorn
{
class Banners;

/// What the local player should hear of wherever he looks: his forces are hit, supply points change hands,
/// new squads arrive. Each has a line of text, a sound and a mark on the maps.
class Alerts
{
public:
    static constexpr float MarkSeconds = 4;

    struct Mark
    {
        Math::Vector3f place;
        MathPrim::PackedColour colour;
        float age; // seconds
    };

    /// Loads the sounds: reading one from the disk would hold up a frame of the battle.
    static void LoadSounds();

    /// seconds: since the last frame of the program.
    void Update(World&, const Player&, Banners&, float seconds);
    void Clear();

    const std::vector<Mark>& GetMarks() const { return mMarks; }

    /// Where the last one happened.
    std::optional<Math::Vector3f> GetLatest() const { return mLatest; }

private:
    enum Kind : int;
    using Healths = std::vector<std::pair<uint32_t, float>>; // by id

    void WatchForces(const Player&, Banners&);
    void WatchPoints(World&, const Player&, Banners&);
    void WatchSquads(const Player&, Banners&);
    void HearFight(float seconds);
    void Report(Kind, const Math::Vector3f& place, Banners&);

    std::vector<Mark> mMarks;
    std::optional<Math::Vector3f> mLatest;
    float mSecondsOfPeace = 1000; // since an attack was reported
    uint32_t mFrame = 0;          // of the simulation
    float mHeat = 0;              // of the fight, 0 to 1
    bool mHasLooked = false;      // nothing is news at first
    Healths mHealths, mOldHealths;
    std::vector<std::pair<uint32_t, uint32_t>> mOwners; // of the supply points
    uint32_t mNewestSquad = 0;
};
}
