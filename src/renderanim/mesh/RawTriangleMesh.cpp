#include "renderanim/mesh/RawTriangleMesh.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/BuildTriangleMesh.h"
#include "renderanim/mesh/TriangleMesh.h"

namespace ra
{
namespace
{
bool IsFiniteVector(const Math::Vector3f& vector)
{
    return std::isfinite(vector.x) && std::isfinite(vector.y) && std::isfinite(vector.z);
}

/// Indices into an empty array mean nothing.
template<class T> bool AreInside(const RawGeometry::Corners& corners, const std::vector<T>& elements)
{
    return elements.empty() || std::ranges::max(corners) < elements.size();
}

bool IsValidTriangle(const RawGeometry::Triangle& triangle, const RawGeometry& raw)
{
    for (int set = 0; set < RawGeometry::TexCoordSetCount; ++set)
    {
        if (!AreInside(triangle.texCoord[set], raw.texCoords[set]))
        {
            return false;
        }
    }
    return !raw.positions.empty() && AreInside(triangle.position, raw.positions) &&
           AreInside(triangle.morphDeltas, raw.morphDeltas) &&
           AreInside(triangle.influence, raw.influences) && AreInside(triangle.normal, raw.normals) &&
           AreInside(triangle.binormal, raw.binormals) && AreInside(triangle.tangent, raw.tangents) &&
           AreInside(triangle.colour0, raw.colours0) && AreInside(triangle.colour1, raw.colours1);
}

/// Without bones the influences are dropped, whatever they name.
bool IsValidInfluence(const Influence& influence, size_t boneCount)
{
    return boneCount == 0 || (IsValidFloatArray(influence.weight, 4, FloatCheckFinite) &&
                              std::ranges::all_of(influence.bone, [&](uint32_t bone) {
                                  return bone == Influence::Unused || bone < boneCount;
                              }));
}
}

void RawGeometry::AddTriangle(uint32_t a, uint32_t b, uint32_t c, uint32_t smoothingGroups)
{
    const Corners all{a, b, c};
    triangles.push_back(
        {all, all, all, all, all, all, all, all, {all, all, all, all, all, all}, smoothingGroups});
}

bool RawGeometry::IsValid() const
{
    using std::ranges::all_of;
    const auto isValidDelta = [&](const MorphDelta& delta) {
        return delta.target < morphTargets.size() && IsFiniteVector(delta.offset);
    };
    return all_of(triangles, [&](const Triangle& triangle) { return IsValidTriangle(triangle, *this); }) &&
           all_of(positions, IsFiniteVector) &&
           all_of(influences, [&](const Influence& one) { return IsValidInfluence(one, bones.size()); }) &&
           all_of(morphTargets,
                  [](const MorphTarget& target) { return std::isfinite(target.defaultWeight); }) &&
           all_of(morphDeltas,
                  [&](const std::vector<MorphDelta>& deltas) { return all_of(deltas, isValidDelta); });
}

RawTriangleMesh::RawTriangleMesh() = default;

RawTriangleMesh::RawTriangleMesh(const RawTriangleMesh& other) : Mesh(), RawGeometry(other)
{
    if (other.GetName())
    {
        SetName(other.GetName());
    }
    CustomAttributes::Merge(GetCustomAttributes(), other.GetCustomAttributes());
}

RawTriangleMesh::~RawTriangleMesh() = default;

TriangleMesh* RawTriangleMesh::GetBuiltMesh()
{
    if (mNeedsBuild)
    {
        mNeedsBuild = false; // what has failed once would fail, and warn, in every frame
        mBuilt = BuildTriangleMesh(this);
    }
    return mBuilt.get();
}

Math::Matrix43f RawTriangleMesh::GetBoneMatrix(uint32_t bone) const
{
    return bone < bones.size() ? bones[bone].bind : Math::Identity43;
}

Dictionary::Key RawTriangleMesh::GetBoneName(uint32_t bone) const
{
    return bone < bones.size() ? bones[bone].keys.name : Dictionary::Key::INVALID;
}

Dictionary::Key RawTriangleMesh::GetBoneChannel(uint32_t bone) const
{
    return bone < bones.size() ? bones[bone].keys.channel : Dictionary::Key::INVALID;
}

void RawTriangleMesh::SetMaterial(uint32_t index, Material* replacement)
{
    if (index == 0)
    {
        material = replacement;
    }
    if (mBuilt)
    {
        mBuilt->SetMaterial(index, replacement);
    }
}

std::unique_ptr<MeshInstance> RawTriangleMesh::CreateInstance(uint32_t partIndex, const MeshInstance* source)
{
    return GetBuiltMesh() ? mBuilt->CreateInstance(partIndex, source)
                          : std::make_unique<MeshInstance>(*this, partIndex);
}

void RawTriangleMesh::UpdateInstance(const MeshPoseContext& context, MeshInstance& instance)
{
    if (GetBuiltMesh())
    {
        mBuilt->UpdateInstance(context, instance);
    }
}

void RawTriangleMesh::Render(MeshInstance& instance)
{
    if (GetBuiltMesh())
    {
        mBuilt->Render(instance);
    }
}

void RawTriangleMesh::RenderScar(const MeshPoseContext& context, MeshInstance& instance,
                                 const ScarPass& scars)
{
    if (GetBuiltMesh())
    {
        mBuilt->RenderScar(context, instance, scars);
    }
}

bool RawTriangleMesh::Prepare()
{
    return GetBuiltMesh() && mBuilt->Prepare();
}

bool RawTriangleMesh::BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout)
{
    return GetBuiltMesh() && mBuilt->BuildPoseLayout(part, layout);
}

bool RawTriangleMesh::InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose)
{
    return GetBuiltMesh() && mBuilt->InitPoseBuffer(part, pose);
}

bool RawTriangleMesh::IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f& transform,
                                      MeshInstance& instance, const MathPrim::Spheref& sphere,
                                      Math::Vector3f& contact, Dictionary::Key* bone)
{
    return GetBuiltMesh() && mBuilt->IntersectSphere(context, transform, instance, sphere, contact, bone);
}

bool RawTriangleMesh::IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                                   MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                                   Dictionary::Key* bone, bool perTriangle)
{
    return GetBuiltMesh() && mBuilt->IntersectRay(context, transform, instance, ray, hit, bone, perTriangle);
}

bool RawTriangleMesh::GetPosedBounds(const MeshPoseContext& context, const MeshInstance* instance,
                                     MathPrim::OBBf& box)
{
    return GetBuiltMesh() && mBuilt->GetPosedBounds(context, instance, box);
}

void RawTriangleMesh::DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                                const Math::Matrix43f& world)
{
    if (GetBuiltMesh())
    {
        mBuilt->DebugDraw(context, instance, world);
    }
}

bool RawTriangleMesh::GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                                        std::vector<Math::Vector3f>& posed, bool run)
{
    return GetBuiltMesh() && mBuilt->GetPosedPositions(context, instance, posed, run);
}

bool RawTriangleMesh::CopyPosedVertices(const MeshPoseContext& context, MeshInstance& instance,
                                        sp::VertexSet& target, bool unposed)
{
    return GetBuiltMesh() && mBuilt->CopyPosedVertices(context, instance, target, unposed);
}

void RawTriangleMesh::CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                                         std::vector<ScarTarget>& targets)
{
    if (GetBuiltMesh())
    {
        mBuilt->CollectScarTargets(context, instance, targets);
    }
}

bool RawTriangleMesh::CreateScarData(const MeshPoseContext& context, MeshInstance& instance,
                                     ScarReceiver& record)
{
    return GetBuiltMesh() && mBuilt->CreateScarData(context, instance, record);
}

bool RawTriangleMesh::BuildSplashSeeds(float density)
{
    return density > 0 && GetBuiltMesh() && mBuilt->BuildSplashSeeds(density);
}

float RawTriangleMesh::GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                                      const Math::Matrix43f& world, std::vector<SplashSeed>& seeds)
{
    return GetBuiltMesh() ? mBuilt->GetSplashSeeds(context, instance, world, seeds) : 0;
}

void RawTriangleMesh::GetMemoryStats(MemoryStats& stats) const
{
    // as the reports have always counted them
    constexpr size_t ownBytes = 316, boneBytes = 56, morphTargetBytes = 28, listBytes = 12;

    Mesh::GetMemoryStats(stats);
    stats.bytes =
        ownBytes + boneBytes * bones.size() + morphTargetBytes * morphTargets.size() +
        sizeof(Triangle) * triangles.size() + sizeof(Influence) * influences.size() +
        listBytes * morphDeltas.size() +
        sizeof(Math::Vector3f) * (positions.size() + normals.size() + binormals.size() + tangents.size()) +
        sizeof(MathPrim::PackedColour) * (colours0.size() + colours1.size());
    for (const std::vector<Math::Vector2f>& set : texCoords)
    {
        stats.bytes += sizeof(Math::Vector2f) * set.size();
    }
    if (mBuilt)
    {
        mBuilt->GetMemoryStats(stats.children.emplace_back());
    }
}
}
