#include "renderanim/light/LightBank.h"

#include <algorithm>

namespace ra
{
LightValidator::~LightValidator() = default;

const LightBank::Slot* LightBank::Find(LightHandle light) const
{
    const auto place = std::find_if(slots.begin(), slots.end(),
                                    [light](const Slot& slot) { return slot.used && slot.light == light; });
    return place != slots.end() ? &*place : nullptr;
}

bool LightBank::Offer(LightHandle light)
{
    const bool wasLeaving = !mLeaving.empty() && std::erase(mLeaving, light) > 0;
    if (Find(light))
    {
        for (Slot& slot : slots)
        {
            slot.weight = slot.light == light ? 1 : slot.weight;
        }
        return wasLeaving;
    }
    if (std::find(mWaiting.begin(), mWaiting.end(), light) != mWaiting.end())
    {
        return false;
    }
    mWaiting.push_back(light);
    LetIn();
    return true;
}

/// Gives free slots to the lights that wait.
void LightBank::LetIn()
{
    if (mWaiting.empty())
    {
        return;
    }
    for (Slot& slot : slots)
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
    for (Slot& slot : slots)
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
    const auto isGone = [&validator](LightHandle light) { return !validator.IsValid(light.serial); };
    bool changed = !mWaiting.empty() && std::erase_if(mWaiting, isGone) > 0;
    if (!mLeaving.empty())
    {
        std::erase_if(mLeaving, isGone);
    }
    for (Slot& slot : slots)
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
    std::fill(slots.begin(), slots.end(), Slot());
    mWaiting.clear();
    mLeaving.clear();
}
}
