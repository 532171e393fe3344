#include "renderanim/light/LightBank.h"

#include <algorithm>

namespace ra
{
LightValidator::~LightValidator() = default;

const LightBank::Slot* LightBank::Find(LightHandle light) const
{
    const Slot* end = mSlots.data() + mSlotCount;
    const Slot* place = std::find_if(mSlots.data(), end,
                                     [light](const Slot& slot) { return slot.used && slot.light == light; });
    return place != end ? place : nullptr;
}

bool LightBank::Offer(LightHandle light)
{
    const bool wasLeaving = !mLeaving.empty() && std::erase(mLeaving, light) > 0;
    Slot* free = nullptr;
    for (Slot& slot : GetSlots())
    {
        if (slot.used && slot.light == light)
        {
            slot.weight = 1;
            return wasLeaving;
        }
        free = free || slot.used ? free : &slot;
    }
    if (free) // then nobody waits
    {
        *free = {true, light, 1};
        return true;
    }
    if (std::ranges::find(mWaiting, light) != mWaiting.end())
    {
        return false;
    }
    mWaiting.push_back(light);
    return true;
}

/// Gives free slots to the lights that wait.
void LightBank::LetIn()
{
    if (mWaiting.empty())
    {
        return;
    }
    for (Slot& slot : GetSlots())
    {
        if (!slot.used && !mWaiting.empty())
        {
            slot = {true, mWaiting.front(), 1};
            mWaiting.erase(mWaiting.begin());
        }
    }
}

bool LightBank::Leave(LightHandle light)
{
    if (!mWaiting.empty() && std::erase(mWaiting, light) > 0)
    {
        return true;
    }
    if (!Find(light) || std::find(mLeaving.begin(), mLeaving.end(), light) != mLeaving.end())
    {
        return false;
    }
    mLeaving.push_back(light);
    return true;
}

bool LightBank::Update()
{
    constexpr float step = 0.05f;
    if (mLeaving.empty())
    {
        return false;
    }
    for (Slot& slot : GetSlots())
    {
        if (slot.used && std::find(mLeaving.begin(), mLeaving.end(), slot.light) != mLeaving.end())
        {
            slot.weight -= step;
            if (slot.weight <= 0)
            {
                std::erase(mLeaving, slot.light);
                slot = Slot();
            }
        }
    }
    LetIn();
    return true;
}

bool LightBank::Validate(const LightValidator& validator)
{
    const auto isGone = [&validator](LightHandle light) { return !validator.IsValid(light); };
    bool changed = !mWaiting.empty() && std::erase_if(mWaiting, isGone) > 0;
    if (!mLeaving.empty())
    {
        std::erase_if(mLeaving, isGone);
    }
    for (Slot& slot : GetSlots())
    {
        if (slot.used && isGone(slot.light))
        {
            slot = Slot();
            changed = true;
        }
    }
    LetIn();
    return changed;
}

void LightBank::Clear()
{
    mSlots.fill({});
    mWaiting.clear();
    mLeaving.clear();
}
}
