#pragma once

#include "kits/draw/IndexSet.h"
#include "kits/draw/VertexSet.h"
#include "renderanim/mesh/BlendBindings.h"
#include "renderanim/structures/PanelMesh.h"

namespace ra
{
class PieceGroup;

/// The buffers into which all damage pieces of one object are gathered, when a state has changed.
class PieceGroupInstance : public MeshInstance
{
public:
    /// Rebuilds the buffers, if they are out of date. Main thread.
    void Refresh();
    void Invalidate() override { Refresh(); }

    bool IsDirty() const { return mIsDirty; }
    bool HasGeometry() const { return mHasGeometry; }
    sp::VertexSet& GetVertexSet() { return mVertices; }
    sp::IndexSet& GetIndexSet() { return mIndices; }

    void GetMemoryStats(MemoryStats& stats) const override;

protected:
    /// kind: "panel" or "ribbon", for the names of the buffers.
    PieceGroupInstance(PieceGroup& group, uint32_t partIndex, const char* kind,
                       const sp::VertexSet::ComponentList& components);

    /// Clears mIsDirty when it has succeeded.
    virtual void Rebuild() = 0;

    /// Whether 16-bit indices reach so many vertices. Warns once when they don't.
    bool CanIndex(size_t vertexCount);

    /// All that panels and ribbons have in common but the damage coordinates. `bone` moves a piece that has
    /// no blend data.
    void WritePiece(const PieceGeometry& piece, uint32_t bone, int firstVertex, int firstIndex);

    template<class T> void Write(sp::VertexComponent component, const std::vector<T>& values, int first)
    {
        mVertices.WriteArray(component, values.data(), first, int(values.size()));
    }

    sp::IndexSet mIndices;
    sp::VertexSet mVertices;
    bool mIsDirty = true, mHasGeometry = false;

private:
    bool mHasWarnedOfSize = false;
};

/// What groups of panels and of ribbons share: bones, and one draw for all pieces of an instance.
class PieceGroup : public StructureMesh
{
public:
    void UpdateInstance(const MeshPoseContext& context, MeshInstance& instance) override;
    void Render(MeshInstance& instance) override;
    void RenderScar(const MeshPoseContext& context, MeshInstance& instance, const ScarPass& scars) override;

    /// The building calls this in place of InitPoseBuffer, which refuses the model.
    virtual bool BuildGroupParameters(RunTimeStruct::Buffer& pose);

    uint32_t GetBoneCount() const override { return uint32_t(bones.size()); }
    Dictionary::Key GetBoneName(uint32_t bone) const override;
    Dictionary::Key GetBoneChannel(uint32_t bone) const override;

    bool GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                           std::vector<Math::Vector3f>& positions, bool run) override;
    bool CopyPosedVertices(const MeshPoseContext& context, MeshInstance& instance, sp::VertexSet& target,
                           bool unposed) override;
    void CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                            std::vector<ScarTarget>& targets) override;
    bool CreateScarData(const MeshPoseContext& context, MeshInstance& instance,
                        ScarReceiver& record) override;

    /// The first of the part's list, 0 when that is empty.
    uint32_t GetPartBone(size_t part) const;

    std::vector<StructureBone> bones{1};          // the first one never moves
    std::vector<std::vector<uint32_t>> boneLists; // by part

protected:
    /// Brought up to date. Null for an instance of another mesh, and for one that shows nothing.
    PieceGroupInstance* FindShown(MeshInstance& instance) const;

    virtual BlendBindings& GetBindings(PieceGroupInstance& instance) = 0;
};
}
