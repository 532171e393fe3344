#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <vector>

namespace Inv
{
class Resource;
}
namespace sp
{
class IndexSet;
class VertexSet;
}

namespace ra
{
/// What one mesh, mesh instance or animation takes. What objects share is collected in sets, so that a sum of
/// records counts it once.
class MemoryStats
{
public:
    void Merge(const MemoryStats& other)
    {
        bytes += other.bytes;
        vertexSets.insert(other.vertexSets.begin(), other.vertexSets.end());
        indexSets.insert(other.indexSets.begin(), other.indexSets.end());
        sharedTextures.insert(other.sharedTextures.begin(), other.sharedTextures.end());
        hiddenTextures.insert(other.hiddenTextures.begin(), other.hiddenTextures.end());
    }

    std::string name;
    uint64_t bytes = 0;
    const void* owner = nullptr; // of the records of instances
    std::set<const sp::VertexSet*> vertexSets;
    std::set<const sp::IndexSet*> indexSets;
    std::set<Inv::Resource*> sharedTextures, hiddenTextures;
    std::vector<MemoryStats> children;
};
}
