#include "renderanim/structures/PieceGroup.h"

#include "kits/fault/Fault.h"
#include "renderanim/Material.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/ScarTarget.h"

namespace ra
{
PieceGroupInstance::PieceGroupInstance(PieceGroup& group, uint32_t partIndex, const char* kind,
                                       const sp::VertexSet::ComponentList& components)
    : MeshInstance(group, partIndex)
{
    if (!mIndices.Create(sp::UsageDynamic))
    {
        dbFatalfAux("Unable to create index buffer for instance of [%s]", GetNameOrEmpty(&group));
    }
    if (!mVertices.Create(components, sp::UsageDynamic, 1))
    {
        dbFatalfAux("Unable to create vertex buffer for instance of [%s]", GetNameOrEmpty(&group));
    }
    mIndices.SetName(Fault::Format("%s mesh group index buffer", kind).c_str());
    mVertices.SetName(Fault::Format("%s mesh group vertex buffer", kind).c_str());
    if (group.material)
    {
        group.material->PrepareShaderBuffer(int(group.GetBoneCount()), GetBuffer());
    }
}

void PieceGroupInstance::Refresh()
{
    if (mIsDirty)
    {
        Rebuild();
    }
}

bool PieceGroupInstance::CanIndex(size_t vertexCount)
{
    const bool fits = vertexCount <= 65536;
    if (!fits && !std::exchange(mHasWarnedOfSize, true))
    {
        dbWarningfAux(ArtChannel, "The pieces of [%s] have too many vertices; some are left out.",
                      GetNameOrEmpty(&GetMesh()));
    }
    return fits;
}

void PieceGroupInstance::WritePiece(const PieceGeometry& piece, uint32_t bone, int firstVertex,
                                    int firstIndex)
{
    constexpr uint32_t firstBoneAlone = 0x00FF0000;
    const size_t count = piece.positions.size();
    Write(sp::ComponentPosition, piece.positions, firstVertex);
    Write(sp::ComponentNormal, piece.normals, firstVertex);
    Write(sp::ComponentTangent, piece.tangents, firstVertex);
    Write(sp::ComponentBinormal, piece.binormals, firstVertex);
    Write(SecondTexCoordComponent, piece.secondTexCoords, firstVertex);
    Write(sp::ComponentBlendIndices,
          piece.blendIndices.empty() ? std::vector(count, bone * 0x01010101u) : piece.blendIndices,
          firstVertex);
    Write(sp::ComponentBlendWeights,
          piece.blendWeights.empty() ? std::vector(count, firstBoneAlone) : piece.blendWeights, firstVertex);

    const int indexCount = int(piece.indices.size() / 3 * 3);
    if (uint16_t* indices = mIndices.Lock(sp::LockWrite, firstIndex, indexCount))
    {
        for (int i = 0; i < indexCount; ++i)
        {
            indices[i] = uint16_t(piece.indices[size_t(i)] + firstVertex);
        }
        mIndices.Unlock();
    }
}

void PieceGroupInstance::GetMemoryStats(MemoryStats& stats) const
{
    MeshInstance::GetMemoryStats(stats);
    stats.vertexSets.insert(&mVertices);
    stats.indexSets.insert(&mIndices);
}

PieceGroupInstance* PieceGroup::FindShown(MeshInstance& instance) const
{
    if (&instance.GetMesh() != this)
    {
        return nullptr;
    }
    auto& own = static_cast<PieceGroupInstance&>(instance);
    own.Refresh();
    return own.HasGeometry() ? &own : nullptr;
}

void PieceGroup::UpdateInstance(const MeshPoseContext& context, MeshInstance& instance)
{
    if (&instance.GetMesh() != this)
    {
        return;
    }
    // also without geometry: a panel may come back before the pose changes again
    auto& own = static_cast<PieceGroupInstance&>(instance);
    own.Refresh();
    FillParameters(context, own);
    GetBindings(own).Apply(context.pose, own.GetBuffer());
    WriteIdentity(StructureKeys::Get().blendMatrix, own.GetBuffer());
}

void PieceGroup::Render(MeshInstance& instance)
{
    if (PieceGroupInstance* shown = FindShown(instance))
    {
        Draw(shown->GetVertexSet(), shown->GetIndexSet(), instance);
    }
}

void PieceGroup::RenderScar(const MeshPoseContext&, MeshInstance& instance, const ScarPass& scars)
{
    // a stream from before a panel broke fits no longer
    PieceGroupInstance* shown = FindShown(instance);
    if (shown && shown->GetVertexSet().GetVertexCount() == scars.stream.GetVertexCount())
    {
        DrawScars(shown->GetVertexSet(), shown->GetIndexSet(), instance, scars);
    }
}

bool PieceGroup::BuildGroupParameters(RunTimeStruct::Buffer& pose)
{
    return WriteIdentity(StructureKeys::Get().identity.channel, pose);
}

Dictionary::Key PieceGroup::GetBoneName(uint32_t bone) const
{
    return bone < bones.size() ? bones[bone].keys.name : Dictionary::Key::INVALID;
}

Dictionary::Key PieceGroup::GetBoneChannel(uint32_t bone) const
{
    return bone < bones.size() ? bones[bone].keys.channel : Dictionary::Key::INVALID;
}

uint32_t PieceGroup::GetPartBone(size_t part) const
{
    return part < boneLists.size() && !boneLists[part].empty() ? boneLists[part].front() : 0;
}

bool PieceGroup::GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                                   std::vector<Math::Vector3f>& positions, bool run)
{
    PieceGroupInstance* shown = FindShown(instance);
    if (!shown || !run)
    {
        return shown != nullptr;
    }
    UpdateInstance(context, instance);
    return ReadBack(shown->GetVertexSet(), instance, positions);
}

bool PieceGroup::CopyPosedVertices(const MeshPoseContext& context, MeshInstance& instance,
                                   sp::VertexSet& target, bool unposed)
{
    PieceGroupInstance* shown = FindShown(instance);
    if (!shown || unposed)
    {
        return shown && shown->GetVertexSet().CopyBuffer(target);
    }
    UpdateInstance(context, instance);
    return ReadBack(shown->GetVertexSet(), instance, target);
}

void PieceGroup::CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                                    std::vector<ScarTarget>& targets)
{
    PieceGroupInstance* shown = RefusesScars() ? nullptr : FindShown(instance);
    if (!shown)
    {
        return;
    }
    ScarTarget target{this, &instance, &shown->GetIndexSet(), &shown->GetVertexSet(), {}};
    if (GetPosedPositions(context, instance, target.positions, true))
    {
        targets.push_back(std::move(target));
    }
}

bool PieceGroup::CreateScarData(const MeshPoseContext&, MeshInstance& instance, ScarReceiver& record)
{
    if (!RefusesScars() && &instance.GetMesh() == this)
    {
        record.CreateMeshScarData(*this, static_cast<PieceGroupInstance&>(instance).GetVertexSet(), instance);
    }
    return true;
}
}
