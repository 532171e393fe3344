#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "renderanim/mesh/MeshDecimator.h"

class Chunky;

// Levels of detail that are made while a model loads, from its raw meshes.

namespace ra
{
class Mesh;
class ObjectBag;

/// A level as a file asks for it.
struct AutoLodLevel
{
    std::string name;         // of the sub-mesh and part that it becomes
    std::string source;       // a sub-mesh of the root group: a raw mesh, or a group of such
    float ratio = 1;          // share of the triangles to keep, 0.01 to 1
    float errorBound = 0.15f; // how far the surface may move, as a share of the mesh's radius
    float triangleAreaPenalty = 10;
};

/// A level that was made.
struct AutoLodRecord
{
    std::string name;
    Mesh* generated = nullptr;
    Mesh* source = nullptr;
    float ratio = 1, errorBound = 0.15f, triangleAreaPenalty = 10;
};

using AutoLodList = std::vector<AutoLodRecord>;

/// False without a name or source, or when the list has that mesh under that name, in any letter case.
bool AddAutoLodRecord(AutoLodList& list, const char* name, Mesh* generated, Mesh* source, float ratio,
                      float errorBound, float triangleAreaPenalty);

/// When the next chunk is an ALBP folder, reads it and adds its levels to the root group, the bag and the
/// list. False only when the root is a group and no chunk follows at all. Throws std::runtime_error for a
/// damaged folder.
bool AutoLODMeshLoad(Chunky& file, Mesh* root, ObjectBag& bag, AutoLodList& records);

void WriteAutoLodLevels(Chunky& file, std::span<const AutoLodLevel> levels);

namespace AutoLod
{
/// Takes the decimator's options from "TOOLSDATA:autoloddecimator.lua", where there is such a file.
bool Setup();

/// Back to the defaults.
void Shutdown();

const MeshDecimator& GetDecimator();

enum class Mode
{
    WithinErrorBound,
    ToCount
};

/// The level, named after it, or null. The bag owns it and what it holds.
Mesh* GenerateLevel(const AutoLodLevel& level, const Mesh& source, Mode mode, ObjectBag& bag);
}
}
