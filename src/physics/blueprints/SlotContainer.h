#pragma once

#include <cstddef>
#include <optional>
#include <utility>
#include <vector>

namespace Phy
{
/// Numbers a set of things, the rigid bodies of a blueprint for example. Layouts differ by their address.
class SlotIndexLayout
{
public:
    explicit SlotIndexLayout(int count) : mCount(count) {}
    virtual ~SlotIndexLayout() = default;

    /// -1 for no layout.
    static int GetSlotCount(const SlotIndexLayout* layout) { return layout ? layout->mCount : -1; }

private:
    int mCount;
};

struct SlotHandle
{
    int index = -1;
    const SlotIndexLayout* layout = nullptr;

    bool operator==(const SlotHandle&) const = default;
    bool IsValid() const { return index >= 0 && index < SlotIndexLayout::GetSlotCount(layout); }
};

template<class T> struct SlotContainer
{
    /// At most one item for each slot of a layout. The items lie without gaps, in no fixed order.
    class FixedVector
    {
    public:
        using iterator = typename std::vector<T>::iterator;
        using const_iterator = typename std::vector<T>::const_iterator;

        /// Empty afterwards. The layout must outlive the container, or its next LayOut.
        void LayOut(const SlotIndexLayout& layout)
        {
            mLayout = &layout;
            mPlaces.resize(size_t(SlotIndexLayout::GetSlotCount(&layout)));
            Clear();
            mItems.reserve(mPlaces.size());
        }

        /// Every slot holds a copy of the item afterwards, slot i at position i.
        void LayOut(const SlotIndexLayout& layout, const T& item)
        {
            LayOut(layout);
            for (int slot = 0; slot < int(mPlaces.size()); ++slot)
            {
                Insert(item, {slot, &layout});
            }
        }

        /// False for a slot that is taken, and for a handle of another layout.
        bool Insert(T item, SlotHandle handle)
        {
            if (!Accepts(handle) || mPlaces[size_t(handle.index)] != Empty)
            {
                return false;
            }
            mPlaces[size_t(handle.index)] = int(mItems.size());
            mItems.push_back(std::move(item));
            mSlots.push_back(handle.index);
            return true;
        }

        /// The last item takes the position of the removed one.
        std::optional<T> Remove(SlotHandle handle)
        {
            const int place = GetPlace(handle);
            if (place == Empty)
            {
                return std::nullopt;
            }
            std::swap(mItems[size_t(place)], mItems.back());
            std::swap(mSlots[size_t(place)], mSlots.back());
            mPlaces[size_t(mSlots[size_t(place)])] = place;
            mPlaces[size_t(handle.index)] = Empty;
            std::optional<T> removed(std::move(mItems.back()));
            mItems.pop_back();
            mSlots.pop_back();
            return removed;
        }

        /// Null for an empty slot.
        T* Get(SlotHandle handle) { return GetPlace(handle) == Empty ? nullptr : &*Find(handle); }
        const T* Get(SlotHandle handle) const { return const_cast<FixedVector*>(this)->Get(handle); }

        iterator Find(SlotHandle handle)
        {
            const int place = GetPlace(handle);
            return place == Empty ? end() : begin() + place;
        }

        SlotHandle GetHandleAt(size_t position) const { return {mSlots[position], mLayout}; }

        void Clear()
        {
            mItems.clear();
            mSlots.clear();
            mPlaces.assign(mPlaces.size(), Empty);
        }

        size_t size() const { return mItems.size(); }
        iterator begin() { return mItems.begin(); }
        iterator end() { return mItems.end(); }
        const_iterator begin() const { return mItems.begin(); }
        const_iterator end() const { return mItems.end(); }

    private:
        static constexpr int Empty = -1;

        bool Accepts(SlotHandle handle) const { return handle.layout == mLayout && handle.IsValid(); }
        int GetPlace(SlotHandle handle) const
        {
            return Accepts(handle) ? mPlaces[size_t(handle.index)] : Empty;
        }

        std::vector<T> mItems;
        std::vector<int> mPlaces; // by slot: position in mItems
        std::vector<int> mSlots;  // by position
        const SlotIndexLayout* mLayout = nullptr;
    };
};
}
