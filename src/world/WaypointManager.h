#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "kits/vault/Chunky.h"
#include "kits/world/Paths.h"

/// The named paths of the loaded scenario, which scripts and the mod send units along.
class WaypointManager : public WaypointInterface
{
public:
    const char* GetName(uint32_t id) const override;
    const Path* GetPath(uint32_t id) const override;
    Path* GetPath(uint32_t id) override;
    uint32_t GetCount() const override { return uint32_t(mPaths.size()); }
    int32_t GetIdAt(uint32_t position) const override;
    int32_t FindId(const char* name) const override;

    /// An empty path. Gives its id, or -1 when the name is empty or the name or id is taken.
    int32_t AddPath(const char* name, uint32_t id);
    int32_t AddPathWithNextId(const char* name);

    void Save(Chunky& out) const;

    /// Paths get new ids, from 1 in the order of their names. Empty when nothing was saved.
    static std::unique_ptr<WaypointManager> Load(Chunky& in);

private:
    std::map<uint32_t, Path> mPaths;
    std::map<std::string, uint32_t, std::less<>> mIds; // by name
    uint32_t mNextId = 1;
};
