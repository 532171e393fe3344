/*
 * Keeps named groups of entities and squads, and named markers, and saves and loads them. Groups
 * hold IDs and no pointers: the world is asked for the object at each look, so whatever is gone
 * drops out of the answers by itself. The managers keep their objects in a list and find them
 * through a map from name to index. That index is also what a script's handle carries, so the
 * list's order matters: saving writes it in order, and loading goes through the same methods that
 * create objects by name.
 */
#include "kits/world/vesk/Groups.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "kits/script/LuaSandbox.h"
#include "kits/world/Flat.h"
#include "kits/world/World.h"

namespace
{
constexpr uint32_t MarkerChunk = dbChannel("MRKR");

/// Whenever the list has doubled, those that are gone leave it.
template<class IsGone> void InsertID(std::vector<uint32_t>& ids, uint32_t id, IsGone isGone)
{
    constexpr size_t fewest = 64;
    // The scan runs at 64, 128, 256 and so on, not at 65 to 127, so its cost is spread over many
    // insertions. If it takes 10 out of 64, the next one comes when the list is back at 64.
    if (ids.size() >= fewest && std::has_single_bit(ids.size()))
    {
        std::erase_if(ids, isGone);
    }
    // Searched only after the erasing, which would invalidate the place. The list stays ascending
    // and without duplicates.
    const auto place = std::lower_bound(ids.begin(), ids.end(), id);
    if (place == ids.end() || *place != id)
    {
        ids.insert(place, id);
    }
}

Entity* FindLiving(uint32_t id)
{
    const World* world = World::Current();
    Entity* entity = world ? world->FindEntity(id) : nullptr;
    return entity && entity->IsAlive() ? entity : nullptr;
}

Squad* FindFilled(uint32_t id)
{
    const World* world = World::Current();
    Squad* squad = world ? world->FindSquad(id) : nullptr;
    return squad && !squad->Empty() ? squad : nullptr;
}

constexpr size_t MarkerFloats = 4 + 8;
}

// A group whose IDs all belong to dead or vanished entities counts as empty, though its list
// isn't.
bool EGroup::Empty() const
{
    luax_spend(int64_t(mIDs.size()));
    return std::none_of(mIDs.begin(), mIDs.end(), FindLiving);
}

void EGroup::AddEntity(Entity* entity)
{
    if (entity)
    {
        // Without a world FindLiving finds nobody, and the whole list would be thrown away; hence
        // the first condition.
        InsertID(mIDs, entity->GetID(), [](uint32_t id) { return World::Current() && !FindLiving(id); });
    }
}

// The entities come in ascending order of their IDs, whatever the order in which they were added.
void EGroup::GetAllEntities(EntityGroupTemp& out) const
{
    luax_spend(int64_t(mIDs.size()));
    out.clear();
    for (const uint32_t id : mIDs)
    {
        if (Entity* entity = FindLiving(id))
        {
            out.push_back(entity);
        }
    }
}

bool SGroup::Empty() const
{
    luax_spend(int64_t(mIDs.size()));
    return std::none_of(mIDs.begin(), mIDs.end(), FindFilled);
}

void SGroup::AddSquad(Squad* squad)
{
    if (squad)
    {
        // Only squads the world no longer finds are dropped. One that is merely empty keeps its ID
        // here and is skipped by GetSquads until it has members again.
        InsertID(mIDs, squad->GetID(),
                 [](uint32_t id) { return World::Current() && !World::Current()->FindSquad(id); });
    }
}

std::vector<Squad*> SGroup::GetSquads() const
{
    luax_spend(int64_t(mIDs.size()));
    std::vector<Squad*> squads;
    for (const uint32_t id : mIDs)
    {
        if (Squad* squad = FindFilled(id))
        {
            squads.push_back(squad);
        }
    }
    return squads;
}

template<class G> G* GroupManagerBase<G>::FindGroup(const char* name)
{
    const auto found = name ? mPlaces.find(name) : mPlaces.end();
    return found != mPlaces.end() ? mGroups[found->second].get() : nullptr;
}

// An existing group is returned as it is, with its IDs. A new one goes to the end, so the indices
// of the others, and the handles made from them, stay right.
template<class G> G* GroupManagerBase<G>::CreateGroup(const char* name)
{
    G* group = FindGroup(name);
    if (group || !name)
    {
        return group;
    }
    group = mGroups.emplace_back(std::make_unique<G>(name)).get();
    mPlaces.emplace(group->mName, uint32_t(mGroups.size() - 1));
    return group;
}

template<class G> uint32_t GroupManagerBase<G>::GetIndex(const G* group) const
{
    const auto found = group ? mPlaces.find(group->mName) : mPlaces.end();
    // The name alone isn't enough: another group could bear it. Whatever isn't found gets the size
    // of the list, for example 3 with three groups, and GetAt(3) is null.
    return found != mPlaces.end() && GetAt(found->second) == group ? found->second : uint32_t(mGroups.size());
}

template<class G> G* GroupManagerBase<G>::GetAt(uint32_t index) const
{
    return index < mGroups.size() ? mGroups[index].get() : nullptr;
}

template<class G> void GroupManagerBase<G>::Save(Chunky& chunky)
{
    chunky.WriteDataChunk(G::ChunkID, 1);
    chunky.WriteU32(uint32_t(mGroups.size()));
    for (const auto& group : mGroups)
    {
        chunky.WriteString(std::string_view(group->mName));
        chunky.WriteU32(uint32_t(group->mIDs.size()));
        chunky.WriteArray(group->mIDs.data(), group->mIDs.size());
    }
    chunky.PopChunk();
}

template<class G> void GroupManagerBase<G>::Load(Chunky& chunky)
{
    chunky.ReadDataChunk(G::ChunkID, 1);
    for (uint32_t count = chunky.ReadCount(8); count > 0; --count)
    {
        std::string name;
        chunky.ReadString(name);
        std::vector<uint32_t> ids(chunky.ReadCount(4));
        chunky.ReadArray(ids.data(), ids.size());
        // InsertID searches by halves and needs ascending IDs, so the order in the chunk isn't
        // relied on.
        std::sort(ids.begin(), ids.end());
        CreateGroup(name.c_str())->mIDs = std::move(ids); // scripts may hold the group already
    }
    chunky.PopChunk();
}

// The template's methods are defined in this source file, so other files can link them for these
// two types only.
template class GroupManagerBase<EGroup>;
template class GroupManagerBase<SGroup>;

// A circle gets a rectangle as well, the square around it, so SaveMarkers finds all its numbers
// filled in. The rectangle's y is the world's z.
MarkerObj::MarkerObj(std::string name, const Math::Vector3f& position, float radius)
    : mName(std::move(name)), mPosition(position), mRadius(radius),
      mRect{{position.x, position.z}, {radius, radius}, {1, 0}, {0, 1}}
{}

void MarkerObj::SetProximityRect(const MathPrim::OBB2f& rect)
{
    mType = Rectangle;
    mRect = rect;
}

bool MarkerObj::IsNear(const Math::Vector3f& position) const
{
    if (mType == Circle)
    {
        return Flat::Distance(Flat::Of(position), Flat::Of(mPosition)) <= mRadius;
    }
    // The way from the centre is measured along both axes, which must have length 1. With half
    // sides 4 and 2 along x and z, a way of (3, -2) is near, as the border belongs to it, and (5,
    // 0) isn't.
    const Flat::Vec way = Flat::Sub(Flat::Of(position), mRect.centre);
    return std::fabs(Flat::Dot(way, mRect.axis0)) <= mRect.half.x &&
           std::fabs(Flat::Dot(way, mRect.axis1)) <= mRect.half.y;
}

MarkerObj* MarkerManager::FindMarker(const char* name)
{
    const auto found = name ? mPlaces.find(name) : mPlaces.end();
    return found != mPlaces.end() ? mMarkers[found->second].get() : nullptr;
}

MarkerObj* MarkerManager::AddMarker(const char* name, const Math::Vector3f& position, float radius)
{
    MarkerObj* marker = FindMarker(name);
    // A known marker is overwritten where it stands: pointers to it and its index stay good, but
    // its former rectangle is lost.
    if (marker)
    {
        *marker = MarkerObj(name, position, radius);
    }
    else
    {
        mPlaces.emplace(name, uint32_t(mMarkers.size()));
        marker = mMarkers.emplace_back(std::make_unique<MarkerObj>(name, position, radius)).get();
    }
    return marker;
}

uint32_t MarkerManager::GetIndex(const MarkerObj* marker) const
{
    const auto found = marker ? mPlaces.find(marker->mName) : mPlaces.end();
    return found != mPlaces.end() ? found->second : uint32_t(mMarkers.size());
}

MarkerObj* MarkerManager::GetAt(uint32_t index) const
{
    return index < mMarkers.size() ? mMarkers[index].get() : nullptr;
}

void MarkerManager::SaveMarkers(Chunky& chunky)
{
    chunky.WriteDataChunk(MarkerChunk, 1);
    chunky.WriteU32(uint32_t(mMarkers.size()));
    for (const auto& m : mMarkers)
    {
        const MathPrim::OBB2f& r = m->mRect;
        // LoadMarkers picks these numbers by position: 0 to 2 are the place, 3 the radius, 4 to 11
        // the rectangle.
        const float numbers[MarkerFloats] = {m->mPosition.x, m->mPosition.y, m->mPosition.z, m->mRadius,
                                             r.centre.x,     r.centre.y,     r.half.x,       r.half.y,
                                             r.axis0.x,      r.axis0.y,      r.axis1.x,      r.axis1.y};
        chunky.WriteString(std::string_view(m->mName));
        chunky.WriteU8(uint8_t(m->mType));
        chunky.WriteArray(numbers, MarkerFloats);
    }
    chunky.PopChunk();
}

void MarkerManager::LoadMarkers(Chunky& chunky, bool)
{
    chunky.ReadDataChunk(MarkerChunk, 1);
    for (uint32_t count = chunky.ReadCount(5 + 4 * MarkerFloats); count > 0; --count)
    {
        std::string name;
        float n[MarkerFloats];
        chunky.ReadString(name);
        const uint8_t type = chunky.ReadU8();
        chunky.ReadArray(n, MarkerFloats);
        // With a NaN all comparisons in IsNear would be false. The check comes before AddMarker,
        // so a bad entry changes no marker; those read before it stay.
        if (!std::all_of(n, n + MarkerFloats, [](float value) { return std::isfinite(value); }))
        {
            throw Chunky::Exception("a marker that lies nowhere", Chunky::Exception::BadData);
        }
        MarkerObj* marker = AddMarker(name.c_str(), {n[0], n[1], n[2]}, n[3]);
        if (type == MarkerObj::Rectangle)
        {
            marker->SetProximityRect({{n[4], n[5]}, {n[6], n[7]}, {n[8], n[9]}, {n[10], n[11]}});
        }
    }
    chunky.PopChunk();
}
