#include "renderanim/structures/MergedMesh.h"

#include <algorithm>
#include <cfloat>
#include <set>

#include "kits/calc/BitArray.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "renderanim/Material.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/mesh/BuildSplashSeedsUtil.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/ScarTarget.h"
#include "renderanim/mesh/TrianglePicking.h"
#include "renderanim/mesh/VertexView.h"

namespace ra
{
namespace
{
Math::Vector4f MakeBoneRemap(const std::set<uint32_t>& bones)
{
    float remap[4] = {};
    auto bone = bones.begin();
    for (int i = 0; i < 4 && !bones.empty(); ++i)
    {
        remap[i] = bone != bones.end() ? float(*bone++) : remap[i - 1];
    }
    return {remap[0], remap[1], remap[2], bones.size() > 4 ? -1 : remap[3]};
}

MathPrim::OBBf MoveBox(const BoundVolume& volume, const Math::Matrix43f& transform)
{
    MathPrim::OBBf box = volume.GetOBB();
    OBB::Transform(box, transform);
    return box;
}

/// A ray that starts inside hits at its start.
bool HitMovedBox(const BoundVolume& volume, const Math::Matrix43f& transform, const MathPrim::Rayf& ray,
                 Math::Vector3f& hit)
{
    BoundVolume moved;
    moved.SetOBB(MoveBox(volume, transform));
    return volume.IsValid() && moved.Intersect(ray, hit);
}
}

MergedMeshInstance::MergedMeshInstance(MergedMesh& mesh, uint32_t firstPart)
    : MeshInstance(mesh, firstPart), mSortsParts(mesh.sortsParts), mIsPartVisible(mesh.parts.size())
{}

void MergedMeshInstance::GetMemoryStats(MemoryStats& stats) const
{
    stats.bytes = sizeof(MergedMeshInstance) + GetBuffer().GetSize() + CountBytes(mVisibleParts);
    stats.owner = this;
}

MergedMesh::MergedMesh() : vertices(std::make_unique<sp::VertexSet>()) {}

MergedMesh::~MergedMesh() = default;

const char* MergedMesh::GetPartName(uint32_t part) const
{
    return part < parts.size() ? parts[part].name.c_str() : "";
}

Dictionary::Key MergedMesh::GetBoneName(uint32_t bone) const
{
    return bone < bones.size() ? bones[bone].keys.name : Dictionary::Key::INVALID;
}

Dictionary::Key MergedMesh::GetBoneChannel(uint32_t bone) const
{
    return bone < bones.size() ? bones[bone].keys.channel : Dictionary::Key::INVALID;
}

// The pose --------------------------------------------------------------------------------------------------

bool MergedMesh::Prepare()
{
    mBindings.Clear();
    for (uint32_t i = 1; i < bones.size(); ++i)
    {
        mBindings.Add({bones[i].keys.channel, StructureKeys::Get().blendMatrix, bones[i].offset, 0, i});
    }
    return true;
}

bool MergedMesh::BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout)
{
    bool isComplete = bones.size() < 2 || AddPoseMember(layout, StructureKeys::Get().identity.channel,
                                                        RunTimeStruct::GetTypeInfo_Math_Matrix43f());
    isComplete &= !morphFrames || morphFrames->AddLayoutMembers(layout);
    return Mesh::BuildPoseLayout(part, layout) && isComplete;
}

bool MergedMesh::InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose)
{
    bool isComplete = !morphFrames || morphFrames->InitWeights(pose);
    isComplete &= bones.empty() || WriteIdentity(StructureKeys::Get().identity.channel, pose);
    return Mesh::InitPoseBuffer(part, pose) && isComplete;
}

bool MergedMesh::GetBlendTransform(size_t bone, const RunTimeStruct::Buffer& pose, Math::Matrix43f& out) const
{
    const Math::Matrix43f* posed = FindPosedMatrix(pose, bones[bone].keys.channel);
    out = bone > 0 && posed ? bones[bone].offset * *posed : Math::Identity43;
    return bone == 0 || posed;
}

template<class F>
void MergedMesh::ForEachPiece(const RunTimeStruct::Buffer& pose, const MeshInstance* instance,
                              F callback) const
{
    const auto* own = static_cast<const MergedMeshInstance*>(instance);
    const auto shows = [&](uint32_t part) { return !own || own->mIsPartVisible[part]; };
    for (uint32_t part = 0; bones.empty() && part < parts.size(); ++part)
    {
        if (shows(part))
        {
            callback(parts[part], parts[part].bounds, Math::Identity43, nullptr);
        }
    }
    for (size_t bone = 0; bone < bones.size(); ++bone)
    {
        Math::Matrix43f transform;
        if (!GetBlendTransform(bone, pose, transform))
        {
            continue;
        }
        for (const MergedMeshBone::Influence& influence : bones[bone].influences)
        {
            if (shows(influence.part))
            {
                callback(parts[influence.part], influence.bounds, transform, &bones[bone]);
            }
        }
    }
}

// Instances -------------------------------------------------------------------------------------------------

std::unique_ptr<MeshInstance> MergedMesh::CreateInstance(uint32_t partIndex, const MeshInstance*)
{
    return std::make_unique<MergedMeshInstance>(*this, partIndex);
}

MergedMeshInstance* MergedMesh::FindOwn(MeshInstance& instance) const
{
    return &instance.GetMesh() == this ? static_cast<MergedMeshInstance*>(&instance) : nullptr;
}

MergedMeshInstance* MergedMesh::FindShown(MeshInstance& instance)
{
    MergedMeshInstance* own = FindOwn(instance);
    if (!own || own->mVisibleParts.empty())
    {
        return nullptr;
    }
    if (std::exchange(own->mHasListChanged, false))
    {
        own->mIndexSet = GetIndexSet(own->mVisibleParts);
    }
    return own->mIndexSet ? own : nullptr;
}

void MergedMesh::BuildVisibleParts(MergedMeshInstance& instance, const BitArray& visibleParts) const
{
    instance.mVisibleParts.clear();
    instance.mFirstVertex = 0xFFFF;
    instance.mLastVertex = 0;
    for (uint32_t i = 0; i < parts.size(); ++i)
    {
        const uint32_t bit = instance.GetPartIndex() + i;
        instance.mIsPartVisible[i] = bit < visibleParts.GetSize() && visibleParts.Get(bit);
        if (instance.mIsPartVisible[i])
        {
            instance.mVisibleParts.push_back(i);
            instance.mFirstVertex = std::min(instance.mFirstVertex, parts[i].firstVertex);
            instance.mLastVertex = std::max(instance.mLastVertex, parts[i].lastVertex);
        }
    }
    if (instance.mSortsParts)
    {
        SortByDepth(instance.mVisibleParts);
    }
    instance.mHasListChanged = true;
}

void MergedMesh::SortByDepth(std::vector<uint32_t>& list) const
{
    const sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    const Math::Matrix4f toScreen = device->GetTransform(sp::WorldTransform) *
                                    device->GetTransform(sp::ViewTransform) *
                                    device->GetTransform(sp::ProjectionTransform);
    std::ranges::stable_sort(list, std::greater(), [&](uint32_t part) {
        const float depth = MathPrim::TransformPoint44(parts[part].bounds.GetSphere().centre, toScreen).z;
        return std::isnan(depth) ? 0 : depth;
    });
}

void MergedMesh::UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance, bool& visible)
{
    MergedMeshInstance* own = FindOwn(instance);
    if (own)
    {
        BuildVisibleParts(*own, context.visibleParts);
    }
    visible = own && !own->mVisibleParts.empty();
    if (!visible)
    {
        instance.GetBuffer().Reset();
    }
    else if (material)
    {
        material->PrepareShaderBuffer(int(bones.size()), instance.GetBuffer());
    }
}

MergedIndexSet* MergedMesh::GetIndexSet(const std::vector<uint32_t>& list)
{
    const auto [entry, isNew] = mIndexSets.try_emplace(list);
    MergedIndexSet& set = entry->second;
    if (!isNew)
    {
        return &set;
    }
    std::vector<uint16_t> indices;
    std::set<uint32_t> usedBones;
    for (const uint32_t number : list)
    {
        const MergedMeshPart& part = parts[number];
        set.ranges.push_back({int(indices.size()), int(part.indices.size()), part.firstVertex,
                              part.lastVertex - part.firstVertex + 1});
        indices.insert(indices.end(), part.indices.begin(), part.indices.end());
        usedBones.insert(part.bones.begin(), part.bones.end());
    }
    if (indices.size() > sp::IndexSet::MaxCount || !set.indices.Create(sp::UsageStatic, int(indices.size())))
    {
        mIndexSets.erase(entry);
        return nullptr;
    }
    set.indices.SetPrimitive(int(indexSetKind));
    set.indices.SetName("MergedMesh index set:");
    set.indices.SetIndecies(0, int(indices.size()), indices.data());
    set.boneRemap = MakeBoneRemap(usedBones);
    return &set;
}

void MergedMesh::UpdateInstance(const MeshPoseContext& context, MeshInstance& instance)
{
    if (!FindShown(instance))
    {
        return;
    }
    FillParameters(context, instance);
    mBindings.Apply(context.pose, instance.GetBuffer());
    WriteIdentity(StructureKeys::Get().blendMatrix, instance.GetBuffer());
    if (morphFrames)
    {
        morphFrames->Apply(context.pose);
    }
}

// Draws -----------------------------------------------------------------------------------------------------

bool MergedMesh::ShouldSplit(const MergedIndexSet& set) const
{
    // a card that skins all vertices of a range wastes its time on those of the hidden parts
    constexpr size_t smallPart = 50; // indices
    const sp::Device* device = sp::Device::Instance();
    const ViewSwitches& switches = ViewSwitches::Get();
    return switches.mergedMeshesSplit ||
           (switches.mergedMeshesMaySplit && size_t(set.indices.GetCount()) / set.ranges.size() > smallPart &&
            float(set.ranges.size()) < 0.8f * float(parts.size()) && device && !device->NeedsPartDraws());
}

void MergedMesh::DrawAtOnce(MergedMeshInstance& instance, const ScarPass* scars)
{
    const sp::RenderStateScope singleBone(sp::Device::Instance(), sp::SingleBone, 1, usesSingleBone);
    if (bones.size() >= 2)
    {
        RunTimeStruct::Write({StructureKeys::Get().boneRemap, 1, RunTimeStruct::GetTypeInfo_Math_Vector4f()},
                             instance.GetBuffer(), instance.mIndexSet->boneRemap);
    }
    vertices->SetRange(instance.mFirstVertex, instance.mLastVertex - instance.mFirstVertex + 1);
    if (scars)
    {
        scars->stream.AlignRange(*vertices);
        DrawScars(*vertices, instance.mIndexSet->indices, instance, *scars);
    }
    else
    {
        Draw(*vertices, instance.mIndexSet->indices, instance);
    }
    vertices->ResetRange();
}

void MergedMesh::Render(MeshInstance& instance)
{
    MergedMeshInstance* shown = FindShown(instance);
    if (!shown)
    {
        return;
    }
    MergedIndexSet& set = *shown->mIndexSet;
    if (!ShouldSplit(set))
    {
        return DrawAtOnce(*shown, nullptr);
    }
    const sp::RenderStateScope singleBone(sp::Device::Instance(), sp::SingleBone, 1, usesSingleBone);
    for (const MergedIndexSet::Range& range : set.ranges)
    {
        set.indices.SetRange(range.firstIndex, range.indexCount);
        vertices->SetRange(range.firstVertex, range.vertexCount);
        Draw(*vertices, set.indices, instance);
    }
    set.indices.ResetRange();
    vertices->ResetRange();
}

void MergedMesh::RenderScar(const MeshPoseContext&, MeshInstance& instance, const ScarPass& scars)
{
    if (MergedMeshInstance* shown = FindShown(instance))
    {
        DrawAtOnce(*shown, &scars);
    }
}

bool MergedMesh::GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                                   std::vector<Math::Vector3f>& positions, bool run)
{
    const bool isShown = FindShown(instance);
    if (!isShown || !run)
    {
        return isShown;
    }
    const sp::RenderStateScope singleBone(sp::Device::Instance(), sp::SingleBone, 1, usesSingleBone);
    UpdateInstance(context, instance);
    return ReadBack(*vertices, instance, positions);
}

bool MergedMesh::CopyPosedVertices(const MeshPoseContext& context, MeshInstance& instance,
                                   sp::VertexSet& target, bool unposed)
{
    if (unposed)
    {
        return vertices->CopyBuffer(target);
    }
    const sp::RenderStateScope singleBone(sp::Device::Instance(), sp::SingleBone, 1, usesSingleBone);
    UpdateInstance(context, instance);
    return FindShown(instance) && ReadBack(*vertices, instance, target);
}

// Queries ---------------------------------------------------------------------------------------------------

bool MergedMesh::GetPosedBounds(const MeshPoseContext& context, const MeshInstance* instance,
                                MathPrim::OBBf& box)
{
    if (instance && &instance->GetMesh() != this)
    {
        return false;
    }
    BoxUnion all;
    ForEachPiece(context.pose, instance,
                 [&](const MergedMeshPart&, const BoundVolume& volume, const Math::Matrix43f& transform,
                     const MergedMeshBone*) {
                     if (volume.IsValid())
                     {
                         all.Add(MoveBox(volume, transform));
                     }
                 });
    return all.Get(box);
}

bool MergedMesh::IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f&,
                                 MeshInstance& instance, const MathPrim::Spheref& sphere,
                                 Math::Vector3f& contact, Dictionary::Key* bone)
{
    if (!FindOwn(instance) || !bounds.Intersect(sphere))
    {
        return false;
    }
    NearestPoint nearest(sphere.centre, contact);
    ForEachPiece(context.pose, &instance,
                 [&](const MergedMeshPart&, const BoundVolume& volume, const Math::Matrix43f& transform,
                     const MergedMeshBone* mover) {
                     const MathPrim::OBBf box = MoveBox(volume, transform);
                     if (!volume.IsValid() || !MathPrim::IntersectObbSphere(box, sphere))
                     {
                         return;
                     }
                     // where the line between the two centres passes the box
                     Math::Vector3f point = sphere.centre;
                     if (box.centre != sphere.centre)
                     {
                         MathPrim::IntersectRayBox(box, {box.centre, sphere.centre - box.centre}, point);
                     }
                     if (nearest.Offer(point) && bone && mover)
                     {
                         *bone = mover->keys.name;
                     }
                 });
    return nearest.IsFound();
}

bool MergedMesh::IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                              MeshInstance& instance, const MathPrim::Rayf& query, Math::Vector3f& hit,
                              Dictionary::Key* bone, bool perTriangle)
{
    // Boxes are ranked by distance and triangles by t: along a unit direction the two are the same.
    const MathPrim::Rayf ray{query.origin, Math::Normalize(query.direction)};
    MergedMeshInstance* shown = FindShown(instance);
    if (Math::Vector3f point; !shown || !bounds.Intersect(ray, point))
    {
        return false;
    }
    if (!bones.empty())
    {
        return PickBones(context, *shown, ray, hit, bone, perTriangle);
    }
    for (uint32_t part = 0; part < parts.size(); ++part)
    {
        if (shown->mIsPartVisible[part] && parts[part].bounds.Intersect(ray, hit))
        {
            float best = FLT_MAX;
            return !perTriangle || PickMeshTriangles(hit, best, *vertices, shown->mIndexSet->indices, ray,
                                                     nullptr, transform);
        }
    }
    return false;
}

bool MergedMesh::PickBones(const MeshPoseContext& context, MergedMeshInstance& instance,
                           const MathPrim::Rayf& ray, Math::Vector3f& hit, Dictionary::Key* bone,
                           bool perTriangle)
{
    float best = FLT_MAX;
    for (size_t i = 0; i < bones.size(); ++i)
    {
        Math::Matrix43f transform;
        Math::Vector3f point, entry;
        if (!GetBlendTransform(i, context.pose, transform) ||
            !HitMovedBox(bones[i].bounds, transform, ray, point))
        {
            continue;
        }
        NearestPoint nearest(ray.origin, entry);
        for (const MergedMeshBone::Influence& influence : bones[i].influences)
        {
            if (instance.mIsPartVisible[influence.part] &&
                HitMovedBox(influence.bounds, transform, ray, point))
            {
                nearest.Offer(point);
            }
        }
        if (!nearest.IsFound() || !(Math::LengthSquared(entry - ray.origin) < best))
        {
            continue;
        }
        if (!perTriangle)
        {
            best = Math::LengthSquared(entry - ray.origin);
            hit = entry;
        }
        else if (i >= boneTriangles.size() ||
                 !PickPosedTriangles(hit, best, *this, instance, *vertices, instance.mIndexSet->indices,
                                     context, ray, boneTriangles[i], nullptr))
        {
            continue;
        }
        if (bone)
        {
            *bone = bones[i].keys.name;
        }
    }
    return best < FLT_MAX;
}

void MergedMesh::DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                           const Math::Matrix43f& world)
{
    constexpr MathPrim::PackedColour green = 0xFF00FF00, blue = 0xFF0000FF;
    if (!FindOwn(instance))
    {
        return;
    }
    StructureMesh::DebugDraw(context, instance, world);
    const MergedMeshBone* drawn = nullptr;
    ForEachPiece(context.pose, &instance,
                 [&](const MergedMeshPart&, const BoundVolume& volume, const Math::Matrix43f& transform,
                     const MergedMeshBone* bone) {
                     if (std::exchange(drawn, bone) != bone)
                     {
                         DrawDebugBox(bone->bounds.GetOBB(), transform * world, green);
                     }
                     DrawDebugBox(volume.GetOBB(), transform * world, bone ? blue : green);
                 });
}

// Scars and rain --------------------------------------------------------------------------------------------

void MergedMesh::CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                                    std::vector<ScarTarget>& targets)
{
    MergedMeshInstance* shown = RefusesScars() ? nullptr : FindShown(instance);
    if (!shown || shown->mIndexSet->indices.GetCount() <= 2 || vertices->GetVertexCount() <= 2)
    {
        return;
    }
    ScarTarget target{this, &instance, &shown->mIndexSet->indices, vertices.get(), {}};
    if (GetPosedPositions(context, instance, target.positions, true))
    {
        targets.push_back(std::move(target));
    }
}

bool MergedMesh::CreateScarData(const MeshPoseContext&, MeshInstance& instance, ScarReceiver& record)
{
    if (!RefusesScars() && FindOwn(instance))
    {
        record.CreateMeshScarData(*this, *vertices, instance);
    }
    return true;
}

bool MergedMesh::BuildSplashSeeds(float density)
{
    mSplashSeeds.clear();
    mSplashArea = 0;
    const VertexView<const Math::Vector3f> positions(*vertices, sp::ComponentPosition);
    for (MergedMeshPart& part : parts)
    {
        part.splashArea = 0;
        part.firstSeed = part.seedCount = 0;
        if (!(density > 0) || !positions || part.indices.empty())
        {
            continue;
        }
        BuildSplashSeedsUtil::ResetCandidates();
        float area = 0;
        for (size_t i = 0; i + 2 < part.indices.size(); i += 3)
        {
            area += AddSplashCandidate(positions[part.indices[i]], positions[part.indices[i + 1]],
                                       positions[part.indices[i + 2]], density);
        }
        std::vector<SplashSeed> seeds;
        BuildSplashSeedsUtil::BoneSplashIdxRemap noBones;
        part.splashArea = BuildSplashSeedsUtil::Generate(density, area, seeds, noBones);
        part.firstSeed = uint32_t(mSplashSeeds.size());
        part.seedCount = uint32_t(seeds.size());
        mSplashSeeds.insert(mSplashSeeds.end(), seeds.begin(), seeds.end());
        mSplashArea += part.splashArea;
    }
    return !mSplashSeeds.empty() && mSplashArea > 0;
}

float MergedMesh::GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                                 const Math::Matrix43f& world, std::vector<SplashSeed>& seeds)
{
    if (!instance || &instance->GetMesh() != this || !(mSplashArea > 0))
    {
        return 0;
    }
    float area = 0;
    ForEachPiece(context.pose, instance,
                 [&](const MergedMeshPart& part, const BoundVolume&, const Math::Matrix43f& transform,
                     const MergedMeshBone*) {
                     for (const SplashSeed& seed :
                          std::span(mSplashSeeds).subspan(part.firstSeed, part.seedCount))
                     {
                         seeds.push_back(TransformSeed(seed, transform * world));
                     }
                     area += part.splashArea;
                 });
    return area;
}

void MergedMesh::GetMemoryStats(MemoryStats& stats) const
{
    StructureMesh::GetMemoryStats(stats);
    stats.vertexSets.insert(vertices.get());
    stats.bytes = sizeof(MergedMesh) + CountBytes(parts, bones, boneTriangles, mSplashSeeds);
    for (const MergedMeshPart& part : parts)
    {
        stats.bytes += part.name.size() + CountBytes(part.indices, part.bones);
    }
    for (const auto& [list, set] : mIndexSets)
    {
        stats.indexSets.insert(&set.indices);
    }
}
}
