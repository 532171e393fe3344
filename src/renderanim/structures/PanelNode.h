#pragma once

#include <array>
#include <string>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"
#include "renderanim/structures/DamagePieces.h"

namespace ra
{
class Mesh;

/// One place of a building that can break: the two faces of a wall and the ribbon between them.
struct PanelNode
{
    static constexpr uint32_t NoGroup = 0xFFFFFFFF;

    struct Part
    {
        uint32_t group = NoGroup, number = NoGroup;
    };

    std::vector<std::string> accessoryPrefixes{}; // of the mangled names of what hangs on it

    // For the ribbon's substance pieces.
    Math::Vector3f pieceScale{1, 1, 1};
    Math::Vector2f textureFrom{0, 0}, textureTo{1, 1};

    Part panelA{}, panelB{}, ribbon{};
    Dictionary::Key name{};
    Math::Matrix43f inverseTransform = Math::Identity43;
};

/// The broken edges of one kind of wall.
struct SubstanceRibbonSet
{
    struct Entry
    {
        Mesh* mesh = nullptr; // counts when it is a RawTriangleMesh
        Math::Matrix43f transform = Math::Identity43;
        std::vector<uint32_t> indices{}; // only kept
    };

    Entry& At(uint32_t variation, uint32_t holeShape)
    {
        return entries[variation * HoleShapeCount + holeShape];
    }
    const Entry& At(uint32_t variation, uint32_t holeShape) const
    {
        return entries[variation * HoleShapeCount + holeShape];
    }

    Dictionary::Key substance; // in lower case
    std::array<Entry, VariationCount * HoleShapeCount> entries{};
};
}
