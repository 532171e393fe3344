#include "world/WaypointManager.h"

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"

namespace
{
constexpr uint32_t PathsChunk = dbChannel("WAYS");
constexpr uint32_t PathChunk = dbChannel("SIMP");
}

const char* WaypointManager::GetName(uint32_t id) const
{
    for (const auto& [name, pathId] : mIds)
    {
        if (pathId == id)
        {
            return name.c_str();
        }
    }
    return nullptr;
}

const WaypointInterface::Path* WaypointManager::GetPath(uint32_t id) const
{
    return const_cast<WaypointManager*>(this)->GetPath(id);
}

WaypointInterface::Path* WaypointManager::GetPath(uint32_t id)
{
    auto found = mPaths.find(id);
    return found == mPaths.end() ? nullptr : &found->second;
}

int32_t WaypointManager::GetIdAt(uint32_t position) const
{
    return position < mPaths.size() ? int32_t(std::next(mPaths.begin(), position)->first) : -1;
}

int32_t WaypointManager::FindId(const char* name) const
{
    auto found = name ? mIds.find(std::string_view(name)) : mIds.end();
    return found == mIds.end() ? -1 : int32_t(found->second);
}

int32_t WaypointManager::AddPath(const char* name, uint32_t id)
{
    if (!name || !*name || mPaths.contains(id) || !mIds.emplace(name, id).second)
    {
        return -1;
    }
    mPaths[id];
    return int32_t(id);
}

int32_t WaypointManager::AddPathWithNextId(const char* name)
{
    const int32_t id = AddPath(name, mNextId);
    mNextId += id >= 0;
    return id;
}

void WaypointManager::Save(Chunky& out) const
{
    out.WriteFolderChunk(PathsChunk, 0);
    out.WriteDataChunk(DataChunkId, 0);
    out.WriteU32(uint32_t(mIds.size()));
    out.PopChunk();
    for (const auto& [name, id] : mIds)
    {
        const Path& path = mPaths.at(id);
        out.WriteFolderChunk(PathChunk, 0);
        out.WriteDataChunk(DataChunkId, 0);
        out.WriteString(name);
        out.WriteU32(uint32_t(path.size()));
        for (const Waypoint& point : path)
        {
            out.WriteF32(point.x);
            out.WriteF32(point.z);
        }
        out.PopChunk();
        out.PopChunk();
    }
    out.PopChunk();
}

std::unique_ptr<WaypointManager> WaypointManager::Load(Chunky& in)
{
    auto manager = std::make_unique<WaypointManager>();
    if (!in.ScanNextChunk(Chunky::FolderChunk, PathsChunk))
    {
        return manager;
    }
    in.ReadFolderChunk(PathsChunk, 0);
    in.ReadDataChunk(DataChunkId, 0);
    const uint32_t count = in.ReadU32();
    in.PopChunk();
    for (uint32_t i = 0; i < count; ++i)
    {
        in.ReadFolderChunk(PathChunk, 0);
        in.ReadDataChunk(DataChunkId, 0);
        std::string name;
        in.ReadString(name);
        Path path(in.ReadCount(sizeof(Waypoint)));
        for (Waypoint& point : path)
        {
            point.x = in.ReadF32();
            point.z = in.ReadF32();
        }
        // a path without a name of its own can't be asked for
        if (const int32_t id = manager->AddPathWithNextId(name.c_str()); id >= 0)
        {
            manager->mPaths[uint32_t(id)] = std::move(path);
        }
        in.PopChunk();
        in.PopChunk();
    }
    in.PopChunk();
    return manager;
}
