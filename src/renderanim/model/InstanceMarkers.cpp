#include "renderanim/model/InstanceMarkers.h"

#include <algorithm>

#include "kits/calc/Vector.h"

namespace ra
{
namespace
{
/// Null unless the number lies in the list's range.
template<class T> const T* FindNumbered(const std::vector<T>& list, int first, int number)
{
    return number >= first && size_t(number - first) < list.size() ? &list[size_t(number - first)] : nullptr;
}
}

int InstanceMarkers::AddDynamicMarker(const Marker& marker)
{
    mDynamic.push_back({marker.name, mModel.FindBone(marker.parent), marker.transform});
    return FirstDynamic + int(mDynamic.size()) - 1;
}

void InstanceMarkers::RememberMarker(int marker, const char* name)
{
    const Dictionary::Key key = KeyOf(name ? name : "");
    std::vector<Remembered>& table = marker >= 0 && marker < FirstDynamic ? mOfModel : mOfInstance;
    if (const auto known = std::ranges::find(table, key, &Remembered::name); known != table.end())
    {
        known->marker = marker;
    }
    else
    {
        table.push_back({key, marker});
    }
}

int InstanceMarkers::GetMarkerIndex(const char* name) const
{
    const Dictionary::Key key = KeyOf(name ? name : "");
    if (const auto found = std::ranges::find(mOfModel, key, &Remembered::name); found != mOfModel.end())
    {
        return FirstRememberedOfModel + int(found - mOfModel.begin());
    }
    if (const auto found = std::ranges::find(mOfInstance, key, &Remembered::name); found != mOfInstance.end())
    {
        return FirstRememberedOfInstance + int(found - mOfInstance.begin());
    }
    for (size_t i = mDynamic.size(); i-- > 0;)
    {
        if (mDynamic[i].name == key)
        {
            return FirstDynamic + int(i);
        }
    }
    return mModel.FindMarkerIndex(name);
}

Math::Matrix43f InstanceMarkers::GetDynamicTransform(int marker, const RunTimeStruct::Buffer& pose) const
{
    const Dynamic* dynamic = FindNumbered(mDynamic, FirstDynamic, marker);
    if (!dynamic)
    {
        return Math::Identity43;
    }
    const Math::Matrix43f* bone = mModel.GetBoneMatrix(dynamic->bone, pose);
    return bone ? dynamic->transform * *bone : dynamic->transform;
}

void InstanceMarkers::GetMarkerTransform(int marker, const RunTimeStruct::Buffer& pose,
                                         Math::Matrix43f& out) const
{
    if (const Remembered* ofModel = FindNumbered(mOfModel, FirstRememberedOfModel, marker))
    {
        mModel.GetMarkerTransform(out, ofModel->marker, pose);
    }
    else if (const Remembered* ofInstance = FindNumbered(mOfInstance, FirstRememberedOfInstance, marker))
    {
        out = GetDynamicTransform(ofInstance->marker, pose);
    }
    else if (FindNumbered(mDynamic, FirstDynamic, marker))
    {
        out = GetDynamicTransform(marker, pose);
    }
    else
    {
        mModel.GetMarkerTransform(out, marker, pose);
    }
}
}
