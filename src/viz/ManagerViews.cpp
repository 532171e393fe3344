#include <algorithm>
#include <bit>

#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "renderanim/ViewSwitches.h"
#include "viz/Manager.h"
#include "viz/View.h"

namespace Viz
{
namespace
{
/// A number that grows with the layer, and within a layer with the depth.
uint64_t MakeSortKey(int layer, float depth)
{
    constexpr uint32_t sign = 1u << 31;
    const auto bits = std::bit_cast<uint32_t>(depth);
    const uint32_t ascending = bits & sign ? ~bits : bits | sign;
    return uint64_t(uint32_t(layer) ^ sign) << 32 | ascending;
}

/// A share of the screen that a box in full view covers at least; 0 when it is too close to tell. Far less
/// work than the true one.
float GetLeastCoverage(const MathPrim::Camera& camera, const MathPrim::BoundingBox& box)
{
    const Math::Vector4f& eye = camera.transform.row[3];
    const Math::Vector3f way = (box.min + box.max) * 0.5f - Math::Vector3f{eye.x, eye.y, eye.z};
    const Math::Vector3f size = box.max - box.min;
    const float longest = std::max({size.x, size.y, size.z}), distanceSquared = Math::LengthSquared(way);
    if (!(distanceSquared > 16 * longest * longest))
    {
        return 0;
    }
    // From there it shows at least half of its smallest side, none of it much further away than its middle.
    const float smallestSide = longest > 0 ? size.x * size.y * size.z / longest : 0;
    return camera.projection.row[0].x * camera.projection.row[1].y * smallestSide / (12 * distanceSquared);
}
}

void Manager::AddView(View* view)
{
    mViews.push_back(view);
}

void Manager::RemoveView(View* view)
{
    std::erase(mViews, view);
}

/// What each view sees, and what came into sight or went out of it.
void Manager::FindVisible()
{
    mSeenBefore.swap(mSeen);
    mSeen.clear();
    for (size_t i = 0; i < mViews.size(); ++i)
    {
        mViews[i]->mVisible.clear();
        if (mViews[i]->IsActive())
        {
            FindVisible(*mViews[i], 1u << i);
        }
    }
    mForEveryView.clear();
    for (View* view : mViews)
    {
        SortForDrawing(*view); // tells the objects how far away they are
    }

    mEntered.clear();
    for (const int index : mSeen)
    {
        Slot& slot = mSlots[size_t(index)];
        if (!slot.isInView)
        {
            slot.isInView = true;
            mEntered.push_back(index);
        }
    }
    for (const int index : mSeenBefore)
    {
        Slot& slot = mSlots[size_t(index)];
        if (slot.record.object && slot.seenFrame != mFrame && slot.isInView)
        {
            slot.isInView = false;
            if (slot.record.notify)
            {
                slot.record.object->OnLeaveView();
            }
        }
    }
    for (size_t i = 0; i < mEntered.size(); ++i)
    {
        Slot& slot = mSlots[size_t(mEntered[i])];
        if (slot.record.notify)
        {
            slot.record.object->OnEnterView();
        }
        if (slot.frame != mFrame)
        {
            // it stood still while it was unseen
            UpdateObject(slot.record.object, float(mTime - slot.updated));
        }
    }
}

void Manager::FindVisible(View& view, uint32_t viewBit)
{
    const auto see = [&](Slot& slot) {
        if (slot.seenFrame != mFrame)
        {
            slot.seenFrame = mFrame;
            slot.seenBy = 0;
            mSeen.push_back(slot.record.object->index);
        }
        if (!(slot.seenBy & viewBit))
        {
            slot.seenBy |= viewBit;
            view.mVisible.push_back(slot.record.object);
        }
    };

    const MathPrim::Frustum& frustum = view.GetFrustum();
    const uint32_t mask = 1u << view.GetViewClassification();
    mFound.clear();
    mFoundInside.clear();
    mSeenTree.QueryFrustum(frustum, mask, mFound, mFoundInside);
    std::erase_if(mFound, [&](uintptr_t index) {
        return !mSlots[index].record.object->IsInFrustum(frustum); // its box may touch what its shape doesn't
    });
    for (const std::vector<uintptr_t>* found : {&mFoundInside, &mFound})
    {
        for (const uintptr_t index : *found)
        {
            if (Slot& slot = mSlots[index]; IsWorthDrawing(view, slot.record, found == &mFoundInside))
            {
                see(slot);
            }
        }
    }
    for (const int index : mForEveryView)
    {
        Slot& slot = mSlots[size_t(index)];
        const Record& record = slot.record;
        if (record.visible && !record.removed && (record.renderMask & mask) &&
            record.object->IsInFrustum(frustum))
        {
            see(slot);
        }
    }
}

bool Manager::IsWorthDrawing(const View& view, const Record& record, bool isInside) const
{
    if (view.GetViewClassification() != View::World)
    {
        return true;
    }
    // shares of the screen: some ten pixels, some hundred
    constexpr float tiny = 0.000005f, small = 0.00005f;
    const float least = mIsCullingAggressive ? small : tiny;
    const MathPrim::BoundingBox& box = record.object->box;
    return (isInside && GetLeastCoverage(view.GetCamera(), box) * record.scale >= least) ||
           MathPrim::Camera::ScreenCoverageAabb(view.GetCamera(), box.min, box.max) * record.scale >= least;
}

/// By layer; in each the nearest first, so that what lies behind costs little. Effects are transparent and
/// need the farthest first.
void Manager::SortForDrawing(View& view)
{
    const int viewClass = view.GetViewClassification();
    const MathPrim::Camera& camera = view.GetCamera();
    const Math::Vector3f eye{camera.transform.row[3].x, camera.transform.row[3].y, camera.transform.row[3].z};
    const Math::Vector3f forward{camera.transform.row[2].x, camera.transform.row[2].y,
                                 camera.transform.row[2].z};
    const bool isLodOn = ViewSwitches::Get().objectLod;
    mSorted.clear();
    for (size_t i = 0; i < view.mVisible.size(); ++i)
    {
        constexpr size_t ahead = 8;
        Prefetch(view.mVisible[std::min(i + ahead, view.mVisible.size() - 1)], sizeof(Object));
        Object* object = view.mVisible[i];
        object->UpdateViewDistance(eye, forward);
        if (viewClass == View::World)
        {
            const Math::Vector3f centre = (object->box.min + object->box.max) * 0.5f;
            object->UpdateLod(isLodOn ? Math::Length(centre - eye) * lodDistanceScale : 0);
        }
        const int layer = object->GetLayer(viewClass);
        const float depth =
            layer < Object::FirstTransparentLayer ? object->viewDistance : -object->viewDistance;
        mSorted.push_back({MakeSortKey(layer, depth), object->index, object});
    }
    std::sort(mSorted.begin(), mSorted.end(), [](const Sorted& a, const Sorted& b) {
        return a.key != b.key ? a.key < b.key : a.index < b.index;
    });
    std::transform(mSorted.begin(), mSorted.end(), view.mVisible.begin(),
                   [](const Sorted& entry) { return entry.object; });
}
}
