#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "renderanim/light/LightInfo.h"

namespace ra
{
/// Says which lights still exist.
class LightValidator
{
public:
    virtual ~LightValidator();
    virtual bool IsValid(LightHandle light) const = 0;
};

/// The places of a shader for lights of one type, as one lit object has filled them. A light that leaves
/// fades before the next one gets its place.
class LightBank
{
public:
    struct Slot
    {
        bool used = false;
        LightHandle light;
        float weight = 0;
    };

    /// Up to MaxLightSlots.
    explicit LightBank(uint32_t slotCount) : mSlotCount(slotCount) {}

    /// The light gets a free place at once; without one it waits. True when that changed anything.
    bool Offer(LightHandle light);

    /// The light fades, a step each Update, and then leaves. True when that changed anything.
    bool Leave(LightHandle light);

    /// One step of fading. False when nothing fades.
    bool Update();

    /// Drops lights that no longer exist. True when there was one.
    bool Validate(const LightValidator& validator);
    void Clear();

    /// Null when the light has no place.
    const Slot* Find(LightHandle light) const;

private:
    std::span<Slot> GetSlots() { return {mSlots.data(), mSlotCount}; }
    void LetIn();

    std::vector<LightHandle> mWaiting; // longest first
    std::vector<LightHandle> mLeaving;
    uint32_t mSlotCount;
    std::array<Slot, MaxLightSlots> mSlots;
};
}
