#include "renderanim/ObjectBag.h"

#include <algorithm>
#include <string>

namespace ra
{
namespace
{
std::string_view GetObjectName(const Inv::NamedResource* object)
{
    return object && object->GetName() ? object->GetName() : "";
}
}

NamedObjectList::NamedObjectList(const NamedObjectList& other) : mEntries(other.mEntries)
{
    ClearOwnership();
}

NamedObjectList::~NamedObjectList()
{
    for (const Entry& entry : mEntries)
    {
        if (entry.isOwned)
        {
            delete entry.object;
        }
    }
}

int NamedObjectList::FindIndex(std::string_view name) const
{
    const auto found = std::ranges::find_if(
        mEntries, [&](const Entry& entry) { return entry.object && GetObjectName(entry.object) == name; });
    return found == mEntries.end() ? -1 : int(found - mEntries.begin());
}

void NamedObjectList::ClearOwnership()
{
    for (Entry& entry : mEntries)
    {
        entry.isOwned = false;
    }
}

void ObjectBag::ClearOwnership()
{
    materials.ClearOwnership();
    meshes.ClearOwnership();
    anims.ClearOwnership();
    mSupersededAnims.ClearOwnership();
}

Inv::ResourceRef ObjectBag::GetTextureSet(uint32_t index) const
{
    return index < mTextureSets.size() ? mTextureSets[index] : Inv::ResourceRef();
}

int ObjectBag::FindTextureSet(std::string_view name) const
{
    std::string wanted, own;
    InvUtil::TranslateResourceName(wanted, std::string(name).c_str());
    for (size_t i = 0; i < mTextureSets.size(); ++i)
    {
        const Inv::NamedResource* set = mTextureSets[i].Data<Inv::NamedResource>();
        if (!set || !set->GetName())
        {
            continue;
        }
        InvUtil::TranslateResourceName(own, set->GetName());
        if (own == wanted)
        {
            return int(i);
        }
    }
    return -1;
}

void ObjectBag::TakeAnim(const Inv::NamedResource* anim)
{
    const auto entry = std::ranges::find(anims.mEntries, anim, &NamedObjectList::Entry::object);
    if (entry != anims.mEntries.end())
    {
        mSupersededAnims.mEntries.push_back(*entry);
        anims.mEntries.erase(entry);
    }
}

void ObjectBag::MergeAnims(const ObjectBag& other)
{
    using Entry = NamedObjectList::Entry;
    NamedObjectList added(other.anims);
    std::vector<Entry>& merged = added.mEntries;
    if (merged.empty())
    {
        return;
    }
    if (anims.mEntries.empty())
    {
        anims.mEntries.swap(merged);
        return;
    }

    merged.insert(merged.end(), anims.mEntries.begin(), anims.mEntries.end());
    std::ranges::stable_sort(merged, {}, [](const Entry& entry) { return GetObjectName(entry.object); });
    anims.mEntries.clear();
    for (const Entry& entry : merged)
    {
        const bool isSuperseded = !anims.mEntries.empty() &&
                                  GetObjectName(anims.mEntries.back().object) == GetObjectName(entry.object);
        (isSuperseded ? mSupersededAnims.mEntries : anims.mEntries).push_back(entry);
    }
    merged.clear();
}
}
