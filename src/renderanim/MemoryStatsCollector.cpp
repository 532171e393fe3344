#include "renderanim/MemoryStatsCollector.h"

#include <memory>

namespace ra
{
namespace
{
std::unique_ptr<MemoryStatsCollector> theMemoryStatsCollector;
}

void MemoryStatsCollector::AddMemoryRecord(MemoryStats record)
{
    if (!record.name.empty())
    {
        mNames.insert(record.name);
    }
    mRecords.push_back(std::move(record));
}

void CreateMemoryStats()
{
    if (!theMemoryStatsCollector)
    {
        theMemoryStatsCollector = std::make_unique<MemoryStatsCollector>();
    }
}

void DestroyMemoryStats()
{
    theMemoryStatsCollector.reset();
}

MemoryStatsCollector* GetMemoryStatsCollector()
{
    return theMemoryStatsCollector.get();
}
}
