#include "renderanim/model/LODSelector.h"

#include <algorithm>

#include "renderanim/mesh/Mesh.h"
#include "renderanim/model/ModelChunks.h"
#include "renderanim/model/ModelQuality.h"

namespace ra
{
namespace
{
constexpr float LodHysteresis = 2;
constexpr uint32_t LodChunk = dbChannel("LSD ");
constexpr uint32_t BitsInWord = 32;
constexpr size_t SmallestLodPart = ModelChunks::SmallestText + 8; // bytes

BitArray ReadBitSet(Chunky& chunky)
{
    const uint64_t wordCount = (uint64_t(chunky.ReadU32()) + BitsInWord - 1) / BitsInWord;
    const uint32_t size = chunky.ReadU32();
    if (wordCount * sizeof(uint32_t) > chunky.GetRemaining() ||
        size > std::max<uint64_t>(wordCount, 1) * BitsInWord)
    {
        throw std::runtime_error("A set of levels is longer than its chunk.");
    }
    BitArray bits(size);
    for (uint32_t i = 0; i < wordCount; ++i)
    {
        const uint32_t word = chunky.ReadU32();
        for (uint32_t bit = 0; bit < BitsInWord; ++bit)
        {
            bits.Set(i * BitsInWord + bit, word >> bit & 1);
        }
    }
    return bits;
}

void WriteBitSet(Chunky& chunky, const BitArray& bits)
{
    chunky.WriteU32(bits.GetSize()); // as its capacity
    chunky.WriteU32(bits.GetSize());
    for (uint32_t first = 0; first < bits.GetSize(); first += BitsInWord)
    {
        uint32_t word = 0;
        for (uint32_t bit = 0; bit < BitsInWord; ++bit)
        {
            word |= uint32_t(bits.Get(first + bit)) << bit;
        }
        chunky.WriteU32(word);
    }
}
}

uint32_t LODSelector::ComputeLODLevel(float value, uint32_t previous) const
{
    uint32_t level = 0;
    while (level < distances.size() && value > distances[level])
    {
        ++level;
    }
    if (previous < level && distances[level - 1] > value - LodHysteresis)
    {
        --level;
    }
    level = std::max(level, std::min(ModelQuality::finestLevel, uint32_t(distances.size())));
    return std::min(level, CoarsestLevel);
}

void LODSelector::ApplyLODSelector(BitArray& visibleParts, uint32_t level) const
{
    for (const Part& part : parts)
    {
        if (part.index >= 0 && part.levels.GetSize() > 0 && !part.levels.Get(level))
        {
            visibleParts.Set(uint32_t(part.index), false);
        }
    }
}

void LODSelectorSet::AddLODSelector(LODSelector selector)
{
    for (LODSelector::Part& part : selector.parts)
    {
        part.index = -1;
    }
    mSelectors.push_back(std::move(selector));
}

void LODSelectorSet::BindLODSelectorsToMesh(const Mesh* root)
{
    std::vector<Dictionary::Key> names;
    for (uint32_t i = 0, count = root ? root->GetPartCount() : 0; i < count; ++i)
    {
        const char* name = root->GetPartName(i);
        names.push_back(name ? KeyOf(name) : Dictionary::Key::INVALID);
    }
    for (LODSelector& selector : mSelectors)
    {
        for (LODSelector::Part& part : selector.parts)
        {
            const auto last = std::find(names.rbegin(), names.rend(), part.name);
            part.index = int(names.rend() - last) - 1;
        }
    }
}

const LODSelector& LODSelectorSet::Get(size_t index, const char* caller) const
{
    if (index >= mSelectors.size())
    {
        dbFatal(__FILE__, __LINE__, "Invalid index for %s [%i/%i]", caller, index, mSelectors.size());
    }
    return mSelectors[index];
}

Dictionary::Key LODSelectorSet::GetSelectorName(size_t index) const
{
    return Get(index, __func__).name;
}

const std::vector<LODSelector::Part>& LODSelectorSet::GetSelectorMeshArray(size_t index) const
{
    return Get(index, __func__).parts;
}

const BitArray& LODSelectorSet::ImpostorableStates(size_t index) const
{
    return Get(index, __func__).impostorableStates;
}

const std::vector<float>& LODSelectorSet::LODDistances(size_t index) const
{
    return Get(index, __func__).distances;
}

void ReadLODSelectors(Chunky& chunky, LODSelectorSet& selectors)
{
    chunky.ReadFolderChunk(ModelChunks::LodSelectors, 1);
    chunky.ReadDataChunk(LodChunk, 1);
    const uint32_t count = chunky.ReadU32();
    chunky.PopChunk();
    for (uint32_t i = 0; i < count; ++i)
    {
        LODSelector selector;
        chunky.ReadDataChunk(LodChunk, 1);
        selector.name = ModelChunks::ReadDictionaryKey(chunky);
        selector.distances.resize(chunky.ReadCount(sizeof(float)));
        chunky.ReadArray(selector.distances.data(), selector.distances.size());
        selector.impostorableStates = ReadBitSet(chunky);
        selector.parts.resize(chunky.ReadCount(SmallestLodPart));
        for (LODSelector::Part& part : selector.parts)
        {
            part.name = ModelChunks::ReadDictionaryKey(chunky);
            part.levels = ReadBitSet(chunky);
        }
        chunky.PopChunk();
        selectors.AddLODSelector(std::move(selector));
    }
    chunky.PopChunk();
}

void WriteLODSelectors(Chunky& chunky, const LODSelectorSet& selectors)
{
    chunky.WriteFolderChunk(ModelChunks::LodSelectors, 1);
    chunky.WriteDataChunk(LodChunk, 1);
    chunky.WriteU32(uint32_t(selectors.GetSelectors().size()));
    chunky.PopChunk();
    for (const LODSelector& selector : selectors.GetSelectors())
    {
        chunky.WriteDataChunk(LodChunk, 1);
        chunky.WriteString(ModelChunks::TextOf(selector.name));
        chunky.WriteU32(uint32_t(selector.distances.size()));
        chunky.WriteArray(selector.distances.data(), selector.distances.size());
        WriteBitSet(chunky, selector.impostorableStates);
        chunky.WriteU32(uint32_t(selector.parts.size()));
        for (const LODSelector::Part& part : selector.parts)
        {
            chunky.WriteString(ModelChunks::TextOf(part.name));
            WriteBitSet(chunky, part.levels);
        }
        chunky.PopChunk();
    }
    chunky.PopChunk();
}
}
