#pragma once

#include <set>
#include <string>
#include <vector>

#include "renderanim/MemoryStats.h"

namespace ra
{
/// Gathers what meshes, mesh instances and animations take, for a report. Main thread.
class MemoryStatsCollector
{
public:
    /// The name is the record's unless the object gives it its own.
    template<class Object> void CollectMemoryStats(const char* name, const Object& object)
    {
        MemoryStats record;
        record.name = name;
        object.GetMemoryStats(record);
        AddMemoryRecord(std::move(record));
    }

    void AddMemoryRecord(MemoryStats record);

    const std::vector<MemoryStats>& GetRecords() const { return mRecords; }
    const std::set<std::string>& GetNames() const { return mNames; }

private:
    std::vector<MemoryStats> mRecords;
    std::set<std::string> mNames;
};

/// Keeps the one that there is.
void CreateMemoryStats();
void DestroyMemoryStats();
MemoryStatsCollector* GetMemoryStatsCollector(); // null outside the two
}
