#pragma once

#include <cstdint>
#include <vector>

#include "kits/calc/BitArray.h"
#include "kits/core/Dictionary.h"

class Chunky;

namespace ra
{
class Mesh;

/// Turns a distance into a level of detail, and the level into parts that are hidden.
struct LODSelector
{
    static constexpr uint32_t CoarsestLevel = 4;

    struct Part
    {
        Dictionary::Key name;
        BitArray levels{}; // at which it is shown; without any bits it is left alone
        int index = -1;    // among the parts of the root mesh, once bound
    };

    /// How many distances the value exceeds. A coarser level than the previous one is taken only two units
    /// beyond its distance, so that an object near one does not flicker.
    uint32_t ComputeLODLevel(float value, uint32_t previous) const;

    void ApplyLODSelector(BitArray& visibleParts, uint32_t level) const;

    Dictionary::Key name;
    std::vector<Part> parts{};
    std::vector<float> distances{}; // ascending
    BitArray impostorableStates{};  // only kept
};

/// Those of one model.
class LODSelectorSet
{
public:
    void AddLODSelector(LODSelector selector);

    /// Finds the parts by their names. The mesh may be null.
    void BindLODSelectorsToMesh(const Mesh* root);

    const std::vector<LODSelector>& GetSelectors() const { return mSelectors; }

    // An index out of range is fatal.
    Dictionary::Key GetSelectorName(size_t index) const;
    const std::vector<LODSelector::Part>& GetSelectorMeshArray(size_t index) const;
    const BitArray& ImpostorableStates(size_t index) const;
    const std::vector<float>& LODDistances(size_t index) const;

private:
    const LODSelector& Get(size_t index, const char* caller) const;

    std::vector<LODSelector> mSelectors;
};

/// An LSBP folder. Reading adds to the set.
void ReadLODSelectors(Chunky& chunky, LODSelectorSet& selectors);
void WriteLODSelectors(Chunky& chunky, const LODSelectorSet& selectors);
}
