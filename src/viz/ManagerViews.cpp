#include <algorithm>

#include "kits/calc/Vector.h"
#include "viz/Manager.h"
#include "viz/View.h"

namespace Viz
{
void Manager::AddView(View* view)
{
    mViews.push_back(view);
}

void Manager::RemoveView(View* view)
{
    std::erase(mViews, view);
}

/// What each view sees, and who came into sight or went out of it.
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
            UpdateObject(slot.record.object,
                         float(mTime - slot.updated)); // nobody moved it on while it was unseen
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
    mTree.QueryFrustum(frustum, mask, mFound);
    for (const std::uintptr_t index : mFound)
    {
        Slot& slot = mSlots[index];
        if (slot.record.object->IsInFrustum(frustum) && IsWorthDrawing(view, slot.record))
        {
            see(slot);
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

bool Manager::IsWorthDrawing(const View& view, const Record& record) const
{
    if (view.GetViewClassification() != View::World)
    {
        return true;
    }
    // shares of the screen: some ten pixels, some hundred
    constexpr float tiny = 0.000005f, small = 0.00005f;
    const MathPrim::BoundingBox& box = record.object->box;
    const float coverage = MathPrim::Camera::ScreenCoverageAabb(view.GetCamera(), box.min, box.max);
    return coverage * record.scale >= (mIsCullingAggressive ? small : tiny);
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
    mSorted.clear();
    for (Object* object : view.mVisible)
    {
        object->UpdateViewDistance(eye, forward);
        if (viewClass == View::World)
        {
            const Math::Vector3f centre = (object->box.min + object->box.max) * 0.5f;
            object->UpdateLod(objectLod ? Math::Length(centre - eye) * lodDistanceScale : 0);
        }
        const int layer = object->GetLayer(viewClass);
        const float depth =
            layer < Object::FirstTransparentLayer ? object->viewDistance : -object->viewDistance;
        mSorted.push_back({layer, depth, object});
    }
    std::sort(mSorted.begin(), mSorted.end(), [](const Sorted& a, const Sorted& b) {
        return a.layer != b.layer   ? a.layer < b.layer
               : a.depth != b.depth ? a.depth < b.depth
                                    : a.object->index < b.object->index;
    });
    std::transform(mSorted.begin(), mSorted.end(), view.mVisible.begin(),
                   [](const Sorted& entry) { return entry.object; });
}
}
