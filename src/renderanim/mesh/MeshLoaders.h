#pragma once

#include <typeinfo>

#include "renderanim/GenericRegisterLoader.h"
#include "renderanim/ObjectBag.h"
#include "renderanim/mesh/Mesh.h"

namespace ra
{
class MeshGroup;
class RawTriangleMesh;
class TriangleMesh;

using MeshLoaders = GenericRegisterLoader<Mesh, ObjectBag, dbChannel("MESH")>;

/// TRIM, RAWT and MGRP. MeshLoaders::ClearLoaders takes them away again.
void RegisterMeshLoaders();

/// The loader of one kind of mesh, made of a class like the three below.
template<class LoadT> class StubMeshLoader : public MeshLoaders::Loader
{
public:
    uint32_t GetChunkId() const override { return LoadT::ChunkId; }
    bool Handles(const Mesh& mesh) const override { return typeid(mesh) == typeid(typename LoadT::MeshType); }
    std::unique_ptr<Mesh> Load(Chunky& file, ObjectBag& bag) const override { return LoadT::Load(file, bag); }
    void Save(Chunky& file, const Mesh& mesh) const override
    {
        LoadT::Save(file, static_cast<const typename LoadT::MeshType&>(mesh));
    }
};

// A mesh finds its material in the bag by name. All throw std::runtime_error for a damaged chunk.

struct TriangleMeshLoad
{
    using MeshType = TriangleMesh;
    static constexpr uint32_t ChunkId = dbChannel("TRIM");

    static std::unique_ptr<TriangleMesh> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const TriangleMesh& mesh);
};

struct RawTriangleMeshLoad
{
    using MeshType = RawTriangleMesh;
    static constexpr uint32_t ChunkId = dbChannel("RAWT");

    static std::unique_ptr<RawTriangleMesh> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const RawTriangleMesh& mesh);
};

/// The group's meshes are stored inside it and go into the bag. They are told apart by their names, which
/// must differ within a model.
struct MeshGroupLoad
{
    using MeshType = MeshGroup;
    static constexpr uint32_t ChunkId = dbChannel("MGRP");

    static std::unique_ptr<MeshGroup> Load(Chunky& file, ObjectBag& bag);
    static void Save(Chunky& file, const MeshGroup& group);
};
}
