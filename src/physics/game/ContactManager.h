#pragma once

#include <cstdint>

#include "physics/world/AnimatorData.h"
#include "physics/world/GlobalDataStore.h"

class MaterialInterface;

namespace GamePhy
{
class PhysicsVisual;

/// Turns the contacts of one visual's bodies into events, named after the two materials:
/// "collision\ObjCol_metal_wood", "collision\TerCol_wood_grass". Their actions can read "impact_velocity" and
/// "contact_mass", and are stopped after a moment. A body has one such impact at a time.
class ContactManager final : public Phy::AnimatorData::ColCBContextBase
{
public:
    /// The materials may be null: no contact has a name then.
    ContactManager(PhysicsVisual& visual, MaterialInterface* materials, const Phy::ImpactLimits& limits);

    Phy::AnimatorData::Listener GetListener() { return {this, &OnCollision}; }
    static void OnCollision(Phy::Contact& contact, ColCBContextBase* a, ColCBContextBase* b);

    /// With each update of the visual.
    void Update(float seconds);

private:
    struct ImpactEntry
    {
        float age;
        int action;
        Phy::SlotHandle slot;
        uint32_t parameters;
    };

    void HandleContact(const Phy::Contact& contact, const PhysicsVisual* other);
    dca::Key FindEvent(const Phy::Contact& contact, const PhysicsVisual* other) const;
    void StartImpact(const Phy::Contact& contact, dca::Key event);

    PhysicsVisual& mVisual;
    MaterialInterface* const mMaterials;
    int mObjectTable = -1, mTerrainTable = -1;
    std::vector<ImpactEntry> mImpacts;
    const Phy::ImpactLimits mLimits;
};
}
