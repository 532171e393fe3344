#include "mods/halvorn/Selection.h"

#include <algorithm>

#include "kits/fault/Fault.h"

namespace Halvorn
{
namespace
{
constexpr uint32_t DataChunk = dbChannel("HVNU");
}

void Selection::Select(const Player& player, const std::vector<Entity*>& entities, bool add)
{
    Ids squads;
    uint32_t building = 0;
    for (const Entity* entity : entities)
    {
        if (!entity || entity->GetOwner() != &player || !entity->IsAlive())
        {
            continue;
        }
        if (entity->GetSquad())
        {
            squads.push_back(entity->GetSquad()->GetID());
        }
        else if (!entity->CanMove())
        {
            building = entity->GetID();
        }
    }
    const auto isSelected = [this](uint32_t id) {
        return std::find(mSelected.begin(), mSelected.end(), id) != mSelected.end();
    };
    if (add && !squads.empty() && std::all_of(squads.begin(), squads.end(), isSelected))
    {
        std::erase_if(mSelected, [&squads](uint32_t id) {
            return std::find(squads.begin(), squads.end(), id) != squads.end();
        });
        return;
    }
    if (!add)
    {
        mSelected.clear();
    }
    mSelected.insert(mSelected.end(), squads.begin(), squads.end());
    std::sort(mSelected.begin(), mSelected.end());
    mSelected.erase(std::unique(mSelected.begin(), mSelected.end()), mSelected.end());
    mBuilding = mSelected.empty() ? building : 0;
}

Selection::Squads Selection::GetSquads(const Player& player) const
{
    Squads squads;
    for (const uint32_t id : mSelected)
    {
        Squad* squad = mIsEnabled && World::Current() ? World::Current()->FindSquad(id) : nullptr;
        if (squad && squad->GetOwner() == &player && !squad->Empty())
        {
            squads.push_back(squad);
        }
    }
    return squads;
}

Entity* Selection::GetBuilding(const Player& player) const
{
    Entity* building = mIsEnabled && World::Current() ? World::Current()->FindEntity(mBuilding) : nullptr;
    return building && building->IsAlive() && building->GetOwner() == &player ? building : nullptr;
}

void Selection::StoreGroup(size_t number)
{
    if (number < GroupCount)
    {
        mGroups[number] = mSelected;
    }
}

void Selection::RecallGroup(size_t number)
{
    if (number >= GroupCount)
    {
        return;
    }
    mSelected = mGroups[number];
    mBuilding = 0;
}

void Selection::Save(Chunky& out) const
{
    const auto write = [&](const Ids& ids) {
        out.WriteU32(uint32_t(ids.size()));
        out.WriteArray(ids.data(), ids.size());
    };
    out.WriteDataChunk(DataChunk, 1);
    write(mSelected);
    out.WriteU32(mBuilding);
    for (const Ids& group : mGroups)
    {
        write(group);
    }
    out.PopChunk();
}

void Selection::Load(Chunky& in)
{
    const auto read = [&](Ids& ids) {
        ids.resize(in.ReadCount(4));
        in.ReadArray(ids.data(), ids.size());
    };
    Selection loaded;
    in.ReadDataChunk(DataChunk, 1);
    read(loaded.mSelected);
    loaded.mBuilding = in.ReadU32();
    for (Ids& group : loaded.mGroups)
    {
        read(group);
    }
    in.PopChunk();
    loaded.mIsEnabled = mIsEnabled;
    *this = std::move(loaded);
}
}
