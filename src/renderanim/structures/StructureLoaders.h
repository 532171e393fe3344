#pragma once

#include "renderanim/anim/AnimLoaders.h"
#include "renderanim/mesh/MeshLoaders.h"

// The chunks of the structure meshes, for StubMeshLoader. All throw std::runtime_error for a damaged chunk.
namespace ra
{
class DestructibleBuildingMesh;
class MangledMesh;
class MergedMesh;
class PanelMesh;
class PanelMeshGroup;
class RibbonMesh;
class RibbonMeshGroup;

struct MergedMeshLoad
{
    using MeshType = MergedMesh;
    static constexpr uint32_t ChunkId = dbChannel("MRGM");

    static std::unique_ptr<MergedMesh> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const MergedMesh& mesh);
};

/// Fetches the model that lends the mesh.
struct MangledMeshLoad
{
    using MeshType = MangledMesh;
    static constexpr uint32_t ChunkId = dbChannel("MGLM");

    static std::unique_ptr<MangledMesh> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const MangledMesh& mesh);
};

/// Its panels and groups are stored inside it and go into the bag. Fetches the models of its substances.
struct DestructibleBuildingMeshLoad
{
    using MeshType = DestructibleBuildingMesh;
    static constexpr uint32_t ChunkId = 0x44424D20; // "DBM "

    static std::unique_ptr<DestructibleBuildingMesh> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const DestructibleBuildingMesh& building);

    /// The model that has the 24 ribbons of a substance as its sub-meshes.
    static std::string GetSubstanceModelName(std::string_view buildingFolder, std::string_view substance);
};

struct PanelMeshLoad
{
    using MeshType = PanelMesh;
    static constexpr uint32_t ChunkId = dbChannel("PANM");

    static std::unique_ptr<PanelMesh> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const PanelMesh& panel);
};

/// Finds its panels in the bag.
struct PanelMeshGroupLoad
{
    using MeshType = PanelMeshGroup;
    static constexpr uint32_t ChunkId = 0x00504D47; // a zero byte and "PMG"

    static std::unique_ptr<PanelMeshGroup> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const PanelMeshGroup& group);
};

struct RibbonMeshGroupLoad
{
    using MeshType = RibbonMeshGroup;
    static constexpr uint32_t ChunkId = 0x00524D47; // a zero byte and "RMG"

    /// Null while the setting "ribbons" is 0.
    static std::unique_ptr<RibbonMeshGroup> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const RibbonMeshGroup& group);
};

struct RibbonMeshLoad
{
    using MeshType = RibbonMesh;
    static constexpr uint32_t ChunkId = dbChannel("RIBM");

    static std::unique_ptr<RibbonMesh> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const RibbonMesh& ribbon);
};

/// An embedded source goes into the bag.
class MangledAnimLoad : public AnimLoaders::Loader
{
public:
    uint32_t GetChunkId() const override { return dbChannel("MGLA"); }
    bool Handles(const Anim& anim) const override;
    std::unique_ptr<Anim> Load(Chunky& file, ObjectBag& bag) const override;
    void Save(Chunky& file, const Anim& anim) const override;
};
}
