#pragma once

#include <cstdint>
#include <vector>

#include "kits/core/Dictionary.h"
#include "kits/core/Random.h"

namespace Phy
{
class BluePrint;
}

namespace GamePhy
{
class Animator;
class PhysicsVisual;

/// Keeps the parts that have broken off models. Each is a frozen clone of its model that shows only the
/// meshes of one rig, and has that rig's bodies. There may be somewhat more than the maximum for up to three
/// seconds; then the unseen, the small and the old go.
class OrphanManager
{
public:
    static constexpr uint32_t MostOrphans = 1000;

    static OrphanManager& GetGeneral();
    static OrphanManager& GetAlternate(); // its orphans last 12 to 20 seconds
    static OrphanManager& GetFor(const Phy::BluePrint& blueprint);

    /// The first two are shares of the maximum. A lifetime that is not above 0 is none.
    OrphanManager(float overshoot, float perFrame, float lifetime);
    virtual ~OrphanManager() = default;

    void SetMaxOrphans(uint32_t count);
    uint32_t GetMaxOrphans() const { return mMax; }
    size_t GetCount() const { return mOrphans.size(); }

    /// Switching it off clears it.
    void SetEnabled(bool isEnabled);
    bool IsEnabled() const { return mIsEnabled; }

    /// Has the view manager destroy them.
    void Clear();

    /// Forgets a visual that is going anyway, one of its own or one that these have broken off.
    void Remove(const PhysicsVisual& visual);

    /// Breaks a rig off. addsRig: with those of its bodies too that the source does not have in play. The
    /// event, unless it is invalid, is triggered on the part. When there is no room for another, the part
    /// just vanishes, and that is no failure.
    bool Orphan(PhysicsVisual& source, Animator& animator, const char* rigName, bool addsRig, dca::Key event);

    /// Those of a visual that is going sink into the ground beside it, and are gone after so many seconds.
    void Sink(const PhysicsVisual& source, float seconds);

    /// Once a frame, after the step.
    void Update(float seconds);

private:
    struct Record
    {
        PhysicsVisual* visual;
        float score, age, lifetime;
        const PhysicsVisual* source; // null when that has gone
        float sinkingSpeed = 0;      // 0 until it goes
    };

    bool HasRoom() const;
    PhysicsVisual* CloneWithoutBodies(PhysicsVisual& source, Animator& animator, const char* rigName);
    void Cull();
    void Age(float seconds);

    uint32_t mMax = 100;
    std::vector<Record> mOrphans;
    float mSecondsSinceCull = 0;
    const float mOvershoot, mPerFrame, mLifetime;
    bool mIsEnabled = true;
    uint32_t mMadeThisFrame = 0;
    Random mRandom{4};
};
}
