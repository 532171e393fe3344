#include "renderanim/model/OverrideStack.h"

#include <algorithm>
#include <ranges>

#include "kits/calc/Prefetch.h"

namespace ra
{
/// That of the override, or the one that it would have.
size_t OverrideStack::FindPlace(int32_t id) const
{
    const auto getId = [](const auto& entry) { return entry.first; };
    return size_t(std::ranges::lower_bound(mOverrides, id, {}, getId) - mOverrides.begin());
}

void OverrideStack::Add(int32_t id, std::unique_ptr<DisplayOverride> override)
{
    Remove(id);
    mOverrides.emplace(mOverrides.begin() + ptrdiff_t(FindPlace(id)), id, std::move(override));
    mIsCopyDue = true;
}

void OverrideStack::Remove(int32_t id)
{
    if (Find(id))
    {
        mOverrides.erase(mOverrides.begin() + ptrdiff_t(FindPlace(id)));
        mIsCopyDue = true;
    }
}

DisplayOverride* OverrideStack::Find(int32_t id) const
{
    const size_t place = FindPlace(id);
    return place < mOverrides.size() && mOverrides[place].first == id ? mOverrides[place].second.get()
                                                                      : nullptr;
}

bool OverrideStack::Apply()
{
    for (const auto& [id, override] : mOverrides)
    {
        mIsCopyDue = mIsCopyDue || override->HasNewValues();
    }
    const bool wasCopyDue = mIsCopyDue;
    Apply(wasCopyDue);
    if (mIsCopyDue && !wasCopyDue)
    {
        Restore(); // one of them wants a copy, which must not miss the others
        Apply(true);
    }
    return mIsCopyDue;
}

void OverrideStack::Apply(bool isCopyDue)
{
    mHasAppliedAll = isCopyDue;
    for (const auto& [id, override] : mOverrides)
    {
        if (isCopyDue || !override->IsForMeshesAlone())
        {
            mIsCopyDue = override->Apply() || mIsCopyDue;
        }
    }
}

void OverrideStack::Restore()
{
    for (const auto& [id, override] : std::views::reverse(mOverrides))
    {
        if (mHasAppliedAll || !override->IsForMeshesAlone())
        {
            override->Restore();
        }
    }
    mHasAppliedAll = false;
}

bool OverrideStack::BeginFilling()
{
    return std::exchange(mIsCopyDue, mIsCopyDue && !mHasAppliedAll);
}

void OverrideStack::OnModelReplaced()
{
    for (const auto& [id, override] : mOverrides)
    {
        override->OnModelReplaced();
    }
}

void OverrideStack::FetchForDraw(int drawsBefore) const
{
    if (drawsBefore == 4)
    {
        Prefetch(mOverrides.data(), 1);
    }
    for (size_t i = 0; drawsBefore == 3 && i < mOverrides.size(); ++i)
    {
        Prefetch(mOverrides[i].second.get(), 1);
    }
}
}
