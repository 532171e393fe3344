#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "kits/core/Inv.h"

namespace ra
{
class Anim;
class Material;
class Mesh;

/// Named objects, each either the list's own or another's that outlives it. A copy owns none.
class NamedObjectList
{
public:
    NamedObjectList() = default;
    NamedObjectList(const NamedObjectList& other);
    NamedObjectList& operator=(const NamedObjectList&) = delete;
    ~NamedObjectList();

    uint32_t GetCount() const { return uint32_t(mEntries.size()); }

    /// The first of exactly that name; -1 when there is none.
    int FindIndex(std::string_view name) const;

    void ClearOwnership();

protected:
    struct Entry
    {
        Inv::NamedResource* object;
        bool isOwned;
    };

    friend class ObjectBag;
    std::vector<Entry> mEntries;
};

/// T may be incomplete where the list is only held.
template<class T> class ObjectList : public NamedObjectList
{
public:
    T* Add(std::unique_ptr<T> object)
    {
        mEntries.push_back({object.get(), true});
        return object.release();
    }
    void AddShared(T* object) { mEntries.push_back({object, false}); }

    // Null when there is none.
    T* Get(uint32_t index) const
    {
        return index < mEntries.size() ? static_cast<T*>(mEntries[index].object) : nullptr;
    }
    T* Find(std::string_view name) const { return Get(uint32_t(FindIndex(name))); }
};

/// The objects that a model was loaded with. A copy lists the same objects and owns none of them.
class ObjectBag
{
public:
    void ClearOwnership();

    void AddTextureSet(const Inv::ResourceRef& textureSet) { mTextureSets.push_back(textureSet); }
    Inv::ResourceRef GetTextureSet(uint32_t index) const; // empty out of range

    /// Names are compared as the warehouse does it. -1 when there is none.
    int FindTextureSet(std::string_view name) const;

    /// The animation lives on, but is no longer listed.
    void TakeAnim(const Inv::NamedResource* anim);

    /// The other bag's animations, which stay its own, supersede those of the same name. Sorts by name.
    void MergeAnims(const ObjectBag& other);

    // In this order, so that meshes go before their materials.
    ObjectList<Material> materials;
    ObjectList<Mesh> meshes;
    ObjectList<Anim> anims;

private:
    std::vector<Inv::ResourceRef> mTextureSets;
    NamedObjectList mSupersededAnims;
};
}
