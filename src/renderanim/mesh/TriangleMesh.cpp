#include "renderanim/mesh/TriangleMesh.h"

#include <algorithm>
#include <cfloat>

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/core/DebugRender.h"
#include "kits/draw/Device.h"
#include "renderanim/Material.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/BuildSplashSeedsUtil.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/ScarTarget.h"
#include "renderanim/mesh/TrianglePicking.h"
#include "renderanim/mesh/VertexCache.h"
#include "renderanim/mesh/VertexView.h"

namespace ra
{
namespace
{
constexpr MathPrim::PackedColour MeshBoxColour = 0xffff0000;
constexpr MathPrim::PackedColour BoneBoxColour = 0xff00ff00;

class TriMeshBoneSplashIdxRemap : public BuildSplashSeedsUtil::BoneSplashIdxRemap
{
public:
    TriMeshBoneSplashIdxRemap(size_t boneCount, std::vector<std::vector<uint16_t>>& seedsByBone)
        : mBoneCount(boneCount), mSeedsByBone(seedsByBone)
    {}

    void Begin() override { mSeedsByBone.resize(mBoneCount); }

    void AddSeed(uint32_t bone, uint16_t seed) override
    {
        if (bone < mBoneCount)
        {
            mSeedsByBone[bone].push_back(seed);
        }
    }

private:
    size_t mBoneCount;
    std::vector<std::vector<uint16_t>>& mSeedsByBone;
};
}

TriangleMesh::TriangleMesh() = default;

TriangleMesh::~TriangleMesh() = default;

void TriangleMesh::SetGeometry(std::unique_ptr<sp::VertexSet> vertices, std::unique_ptr<sp::IndexSet> indices)
{
    if (mMorphFrames)
    {
        mMorphFrames->SetVertexSet(vertices.get());
    }
    mVertices = std::move(vertices);
    mIndices = std::move(indices);
    mBoneTriangles.clear();
}

void TriangleMesh::SetMorphFrames(std::unique_ptr<VertexCache> frames)
{
    mMorphFrames = std::move(frames);
    if (mMorphFrames)
    {
        mMorphFrames->SetVertexSet(mVertices.get());
    }
}

void TriangleMesh::BuildBoneTriangleLists()
{
    mBoneTriangles.clear();
    if (!mVertices || !mIndices)
    {
        return;
    }
    const VertexView<const uint32_t> bones(*mVertices, sp::ComponentBlendIndices);
    const VertexView<const uint32_t> weights(*mVertices, sp::ComponentBlendWeights);
    if (!bones || !weights)
    {
        return;
    }
    mBoneTriangles.resize(mBones.size());
    const TriangleView view(*mIndices);
    const std::span<const uint16_t> indices = view.GetIndices();
    for (size_t i = 0; i < indices.size(); i += 3)
    {
        const auto corner = [&](size_t k) {
            return VertexBlend{bones[indices[i + k]], weights[indices[i + k]]};
        };
        const uint8_t bone = FindTriangleBone({corner(0), corner(1), corner(2)});
        if (bone < mBoneTriangles.size())
        {
            mBoneTriangles[bone].insert(mBoneTriangles[bone].end(), &indices[i], &indices[i] + 3);
        }
    }
}

uint32_t TriangleMesh::GetTriangleCount() const
{
    return mIndices ? uint32_t(mIndices->GetCount() / 3) : 0;
}

std::span<const uint16_t> TriangleMesh::GetBoneTriangles(uint32_t bone) const
{
    return bone < mBoneTriangles.size() ? mBoneTriangles[bone] : std::span<const uint16_t>();
}

uint32_t TriangleMesh::GetBoundVolumeCount() const
{
    return mBones.empty() ? 1 : GetBoneCount();
}

const BoundVolume& TriangleMesh::GetBoundVolume(uint32_t index) const
{
    static const BoundVolume none;
    if (index >= GetBoundVolumeCount())
    {
        return none;
    }
    return mBones.empty() ? mBounds : mBones[index].bounds;
}

Dictionary::Key TriangleMesh::GetBoneName(uint32_t bone) const
{
    return bone < mBones.size() ? mBones[bone].keys.name : Dictionary::Key::INVALID;
}

Dictionary::Key TriangleMesh::GetBoneChannel(uint32_t bone) const
{
    return bone < mBones.size() ? mBones[bone].keys.channel : Dictionary::Key::INVALID;
}

void TriangleMesh::SetMaterial(uint32_t index, Material* material)
{
    if (index == 0)
    {
        mMaterial = material;
    }
}

// The pose --------------------------------------------------------------------------------------------------

bool TriangleMesh::Prepare()
{
    const Dictionary::Key blendMatrix = KeyOf("blendMatrix");
    mBlendBindings.Clear();
    for (uint32_t i = 0; i < mBones.size(); ++i)
    {
        mBlendBindings.Add({mBones[i].keys.channel, blendMatrix, mBones[i].offset, 0, i});
    }
    return true;
}

bool TriangleMesh::BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout)
{
    const bool hasBones = Mesh::BuildPoseLayout(part, layout);
    const bool hasWeights = !mMorphFrames || mMorphFrames->AddLayoutMembers(layout);
    return hasBones && hasWeights;
}

bool TriangleMesh::InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose)
{
    return Mesh::InitPoseBuffer(part, pose) && (!mMorphFrames || mMorphFrames->InitWeights(pose));
}

std::unique_ptr<MeshInstance> TriangleMesh::CreateInstance(uint32_t partIndex, const MeshInstance*)
{
    return std::make_unique<MeshInstance>(*this, partIndex);
}

void TriangleMesh::UpdateInstance(const MeshPoseContext& context, MeshInstance& instance)
{
    RunTimeStruct::Buffer& parameters = instance.GetBufferForPose();
    if (mMaterial)
    {
        mMaterial->FillParameterBuffer(context.pose, parameters, context.hasNewMaterials);
    }
    mBlendBindings.Apply(context.pose, parameters);
    if (mMorphFrames)
    {
        mMorphFrames->Apply(context.pose);
    }
}

// Draws -----------------------------------------------------------------------------------------------------

sp::DrawItem* TriangleMesh::AcquireDrawItem() const
{
    sp::Device* device = sp::Device::Instance();
    return device && mVertices && mMaterial ? &device->AcquireDrawItem() : nullptr;
}

/// With parameters of its own.
sp::DrawItem* TriangleMesh::BeginDraw(const MeshInstance& instance, sp::IndexSet* indices)
{
    sp::DrawItem* item = AcquireDrawItem();
    if (item)
    {
        item->Setup(mVertices.get(), indices, &mMaterial->GetShader(), instance.GetBuffer(),
                    int(mBones.size()), indices && mMorphFrames ? int(mMorphFrames->GetFrameCount()) : 0,
                    sp::DrawTriangles);
    }
    return item;
}

void TriangleMesh::Render(MeshInstance& instance)
{
    if (sp::DrawItem* item = AcquireDrawItem())
    {
        instance.SetUpDraw(*item, mVertices.get(), mIndices.get(), &mMaterial->GetShader());
        SubmitWithLights(*item);
    }
}

void TriangleMesh::RenderScar(const MeshPoseContext&, MeshInstance& instance, const ScarPass& scars)
{
    if (sp::DrawItem* item = BeginDraw(instance, mIndices.get()))
    {
        item->SetStream(&scars.stream);
        scars.copier.Copy(scars.parameters, item->GetParameterBuffer());
        SubmitWithLights(*item);
    }
}

sp::DrawItem* TriangleMesh::BeginReadBack(const MeshPoseContext& context, MeshInstance& instance)
{
    sp::DrawItem* item = BeginDraw(instance, nullptr);
    if (!item)
    {
        return nullptr;
    }
    // a hidden instance has none
    mMaterial->PrepareShaderBuffer(int(mBones.size()), item->GetParameterBuffer());
    mBlendBindings.Apply(context.pose, item->GetParameterBuffer());
    if (mMorphFrames)
    {
        mMorphFrames->Apply(context.pose);
    }
    return item;
}

bool TriangleMesh::GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                                     std::vector<Math::Vector3f>& positions, bool run)
{
    if (!run)
    {
        return true;
    }
    sp::DrawItem* item = BeginReadBack(context, instance);
    if (!item)
    {
        return false;
    }
    const int count = mVertices->GetVertexCount();
    positions.resize(std::max(positions.size(), size_t(count)));
    return sp::Device::Instance()->SubmitDrawItemRanges(*item, positions.data(), count);
}

bool TriangleMesh::CopyPosedVertices(const MeshPoseContext& context, MeshInstance& instance,
                                     sp::VertexSet& target, bool unposed)
{
    if (unposed)
    {
        return mVertices && mVertices->CopyBuffer(target);
    }
    sp::DrawItem* item = BeginReadBack(context, instance);
    return item && sp::Device::Instance()->SubmitDrawItemTo(*item, target);
}

// Queries ---------------------------------------------------------------------------------------------------

bool TriangleMesh::GetPosedBox(const Bone& bone, const RunTimeStruct::Buffer& pose, MathPrim::OBBf& box)
{
    const Math::Matrix43f* posed = FindPosedMatrix(pose, bone.keys.channel);
    if (!posed || !bone.bounds.IsValid())
    {
        return false;
    }
    box = bone.bounds.GetOBB();
    OBB::Transform(box, bone.offset * *posed);
    return true;
}

bool TriangleMesh::GetPosedBounds(const MeshPoseContext& context, const MeshInstance*, MathPrim::OBBf& box)
{
    bool hasBox = false;
    for (const Bone& bone : mBones)
    {
        if (MathPrim::OBBf own; GetPosedBox(bone, context.pose, own))
        {
            box = hasBox ? MergeBoxes(box, own) : own;
            hasBox = true;
        }
    }
    if (!hasBox && mBounds.IsValid())
    {
        box = mBounds.GetOBB();
        return true;
    }
    return hasBox;
}

bool TriangleMesh::IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f&, MeshInstance&,
                                   const MathPrim::Spheref& sphere, Math::Vector3f& contact,
                                   Dictionary::Key* bone)
{
    if (mBones.empty())
    {
        if (!mBounds.Intersect(sphere))
        {
            return false;
        }
        contact = FindNearestPointOfBox(mBounds.GetOBB(), sphere.centre);
        return true;
    }

    float best = FLT_MAX;
    for (const Bone& candidate : mBones)
    {
        MathPrim::OBBf box;
        if (!GetPosedBox(candidate, context.pose, box) || !MathPrim::IntersectObbSphere(box, sphere))
        {
            continue;
        }
        const Math::Vector3f point = FindNearestPointOfBox(box, sphere.centre);
        if (const float distance = Math::LengthSquared(point - sphere.centre); distance < best)
        {
            best = distance;
            contact = point;
            if (bone)
            {
                *bone = candidate.keys.name;
            }
        }
    }
    return best != FLT_MAX;
}

bool TriangleMesh::IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                                MeshInstance& instance, const MathPrim::Rayf& query, Math::Vector3f& hit,
                                Dictionary::Key* bone, bool perTriangle)
{
    if (perTriangle && (!mVertices || !mIndices))
    {
        return false;
    }
    // Boxes are ranked by distance and triangles by t: along a unit direction the two are the same.
    const MathPrim::Rayf ray{query.origin, Math::Normalize(query.direction)};
    float best = FLT_MAX;
    if (mBones.empty())
    {
        return mBounds.Intersect(ray, hit) &&
               (!perTriangle || PickMeshTriangles(hit, best, *mVertices, *mIndices, ray, nullptr, transform));
    }

    for (uint32_t i = 0; i < mBones.size(); ++i)
    {
        MathPrim::OBBf box;
        if (!GetPosedBox(mBones[i], context.pose, box))
        {
            continue;
        }
        // triangles may lie anywhere before the place where a ray from inside leaves the box
        Math::Vector3f point = ray.origin;
        const bool startsInside = perTriangle && MathPrim::IntersectObbSphere(box, {ray.origin, 0});
        if (!startsInside && !MathPrim::IntersectRayBox(box, ray, point))
        {
            continue;
        }
        const float distance = Math::LengthSquared(point - ray.origin);
        if (!(distance < best))
        {
            continue;
        }
        if (!perTriangle)
        {
            best = distance;
            hit = point;
        }
        else if (!PickPosedTriangles(hit, best, *this, instance, *mVertices, *mIndices, context, ray,
                                     GetBoneTriangles(i), nullptr))
        {
            continue;
        }
        if (bone)
        {
            *bone = mBones[i].keys.name;
        }
    }
    return best != FLT_MAX;
}

void TriangleMesh::DebugDraw(const MeshPoseContext& context, MeshInstance&, const Math::Matrix43f& world)
{
    DebugRender::Draw(DebugRender::MakeCube(mBounds.GetOBB(), world, MeshBoxColour),
                      DebugRender::GlobalFrame);
    for (const Bone& bone : mBones)
    {
        if (MathPrim::OBBf box; GetPosedBox(bone, context.pose, box))
        {
            DebugRender::Draw(DebugRender::MakeCube(box, world, BoneBoxColour), DebugRender::GlobalFrame);
        }
    }
}

// Scars and rain --------------------------------------------------------------------------------------------

void TriangleMesh::CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                                      std::vector<ScarTarget>& targets)
{
    if (RefusesScars() || !mIndices)
    {
        return;
    }
    ScarTarget target{this, &instance, mIndices.get(), mVertices.get(), {}};
    if (GetPosedPositions(context, instance, target.positions, true))
    {
        targets.push_back(std::move(target));
    }
}

bool TriangleMesh::CreateScarData(const MeshPoseContext&, MeshInstance& instance, ScarReceiver& record)
{
    if (!RefusesScars() && mVertices)
    {
        record.CreateMeshScarData(*this, *mVertices, instance);
    }
    return true;
}

bool TriangleMesh::BuildSplashSeeds(float density)
{
    mSplashSeeds.clear();
    mSplashArea = 0;
    mBoneSplashes.clear();
    if (!(density > 0) || !mVertices || !mIndices || mIndices->GetPrimitive() != sp::DrawTriangles)
    {
        return false;
    }

    // a seed follows the first bone that has a triangle at the first corner of its own
    std::vector<int32_t> boneOfVertex(size_t(mVertices->GetVertexCount()), -1);
    for (size_t bone = mBoneTriangles.size(); bone-- > 0;)
    {
        for (const uint16_t vertex : mBoneTriangles[bone])
        {
            boneOfVertex[vertex] = int32_t(bone);
        }
    }

    BuildSplashSeedsUtil::ResetCandidates();
    const VertexView<const Math::Vector3f> positions(*mVertices, sp::ComponentPosition);
    const TriangleView view(*mIndices);
    const std::span<const uint16_t> indices = view.GetIndices();
    float totalArea = 0;
    for (size_t i = 0; i < indices.size(); i += 3)
    {
        totalArea += AddSplashCandidate(positions[indices[i]], positions[indices[i + 1]],
                                        positions[indices[i + 2]], density, boneOfVertex[indices[i]]);
    }

    TriMeshBoneSplashIdxRemap remap(mBoneTriangles.size(), mBoneSplashes);
    mSplashArea = BuildSplashSeedsUtil::Generate(density, totalArea, mSplashSeeds, remap);
    return !mSplashSeeds.empty() && mSplashArea > 0;
}

float TriangleMesh::GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                                   const Math::Matrix43f& world, std::vector<SplashSeed>& seeds)
{
    if (!(mSplashArea > 0))
    {
        return 0;
    }
    const size_t countBefore = seeds.size();
    if (!instance || mBones.empty())
    {
        for (const SplashSeed& seed : mSplashSeeds)
        {
            seeds.push_back(TransformSeed(seed, world));
        }
        return mSplashArea;
    }
    for (size_t i = 0; i < mBoneSplashes.size(); ++i)
    {
        if (const Math::Matrix43f* posed = FindPosedMatrix(context.pose, mBones[i].keys.channel))
        {
            const Math::Matrix43f transform = mBones[i].offset * *posed * world;
            for (const uint16_t seed : mBoneSplashes[i])
            {
                seeds.push_back(TransformSeed(mSplashSeeds[seed], transform));
            }
        }
    }
    return seeds.size() > countBefore ? mSplashArea : 0;
}

void TriangleMesh::GetMemoryStats(MemoryStats& stats) const
{
    constexpr size_t listBytes = 12, boneBytes = 204; // as the reports have always counted them

    Mesh::GetMemoryStats(stats);
    if (mVertices && mIndices)
    {
        stats.vertexSets.insert(mVertices.get());
        stats.indexSets.insert(mIndices.get());
    }
    stats.sharedTextures.clear();
    stats.hiddenTextures.clear();
    if (mMaterial)
    {
        mMaterial->CollectTextures(stats.sharedTextures, stats.hiddenTextures);
    }
    stats.bytes = sizeof(TriangleMesh) + boneBytes * mBones.size() + sizeof(SplashSeed) * mSplashSeeds.size();
    for (const auto* lists : {&mBoneTriangles, &mBoneSplashes})
    {
        for (const std::vector<uint16_t>& list : *lists)
        {
            stats.bytes += listBytes + sizeof(uint16_t) * list.size();
        }
    }
}
}
