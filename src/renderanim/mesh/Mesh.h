#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Inv.h"
#include "kits/core/RunTimeStruct.h"
#include "kits/draw/DrawItem.h"
#include "renderanim/CustomAttributes.h"
#include "renderanim/mesh/SplashSeed.h"

class BitArray;
namespace sp
{
class IndexSet;
class Shader;
class VertexSet;
}

namespace ra
{
class Material;
class MemoryStats;
class Mesh;
class MeshInstance;
class ScarReceiver;
struct ScarHit;
struct ScarPass;
struct ScarTarget;

/// One model instance as it stands now. Made for a call, never kept.
struct MeshPoseContext
{
    const RunTimeStruct::Layout& layout;
    const RunTimeStruct::Buffer& pose; // bone matrices in the model's space, morph weights, material channels
    const BitArray& visibleParts;      // by the part index of the mesh instances

    /// False for a mesh instance that was updated since the materials changed last: it has their values.
    bool hasNewMaterials = true;
};

class MeshVisitor
{
public:
    virtual ~MeshVisitor() = default;
    virtual void Visit(Mesh& mesh) = 0;
};

class MeshInstanceVisitor
{
public:
    virtual ~MeshInstanceVisitor() = default;
    virtual void Visit(MeshInstance& instance) = 0;
};

/// What a mesh keeps for one model instance. It holds shader parameters only while its part is visible.
class MeshInstance
{
public:
    MeshInstance(Mesh& mesh, uint32_t partIndex) : mMesh(&mesh), mPartIndex(partIndex) {}
    MeshInstance(const MeshInstance&) = delete;
    MeshInstance& operator=(const MeshInstance&) = delete;
    virtual ~MeshInstance();

    /// What it has derived from its mesh is out of date.
    virtual void Invalidate() {}

    /// What has been broken stays broken when the model is loaded anew. `old` showed its earlier version.
    virtual void TakeDamageOf(const MeshInstance& /*old*/) {}

    // An instance that holds others visits them first.
    virtual void Accept(MeshInstanceVisitor& visitor) { visitor.Visit(*this); }
    virtual void AcceptForChange(MeshInstanceVisitor& visitor) { visitor.Visit(*this); }

    virtual void GetMemoryStats(MemoryStats& stats) const;

    Mesh& GetMesh() const { return *mMesh; }
    uint32_t GetPartIndex() const { return mPartIndex; }
    bool IsVisible(const MeshPoseContext& context) const;

    bool HasBuffer() const { return mBuffer.IsAllocated(); }
    const RunTimeStruct::Buffer& GetBuffer() const { return mBuffer; }
    /// For changes.
    RunTimeStruct::Buffer& GetBuffer()
    {
        mDrawMemory = {};
        return mBuffer;
    }
    /// For changes of all but the lights.
    RunTimeStruct::Buffer& GetBufferForPose()
    {
        mDrawMemory.poseGeneration = 0;
        return mBuffer;
    }

    /// The instance's parameters take the lights of the draw, for the next one.
    void SetUpDraw(sp::DrawItem& item, sp::VertexSet* vertices, sp::IndexSet* indices, sp::Shader* shader);

    /// Asks for the memory behind it that a draw reads, with 3, 2 and 1.
    virtual void FetchForDraw(int drawsBefore) const;

    /// From the mesh's space to the model's, as the groups around it placed it in their last update.
    const Math::Matrix43f& GetPlacement() const { return mPlacement; }
    void SetPlacement(const Math::Matrix43f& placement) { mPlacement = placement; }

private:
    Mesh* mMesh;
    RunTimeStruct::Buffer mBuffer;
    sp::DrawMemory mDrawMemory;
    uint32_t mPartIndex;
    Math::Matrix43f mPlacement = Math::Identity43;
};

/// Something that a model shows, shared by all its instances. The model's object bag owns it.
///
/// After loading: Prepare, BuildPoseLayout and InitPoseBuffer for each part, PrepareShaders. For each model
/// instance: CreateInstance. For each frame: UpdateVisibility, UpdateInstance, Render.
///
/// UpdateVisibility and GetPosedBounds change only the instance, and may run on the thread that updates it.
/// All else belongs to the main thread.
class Mesh : public Inv::NamedResource, public CustomAttributeBaseObject
{
public:
    // Instances ---------------------------------------------------------------------------------------------

    /// source: the instance of a model instance that is being cloned, or null.
    virtual std::unique_ptr<MeshInstance> CreateInstance(uint32_t partIndex, const MeshInstance* source) = 0;

    /// Writes the instance's shader parameters for the pose.
    virtual void UpdateInstance(const MeshPoseContext& context, MeshInstance& instance) = 0;

    virtual void PrepareShaders();

    /// Gives a visible instance its parameters, and takes those of a hidden one away.
    virtual void UpdateVisibility(const MeshPoseContext& context, MeshInstance& instance, bool& visible);

    /// Draws at the device's world matrix, with the lights of the current lit object.
    virtual void Render(MeshInstance& instance) = 0;
    virtual void RenderScar(const MeshPoseContext& context, MeshInstance& instance,
                            const ScarPass& scars) = 0;

    // Parts and the pose ------------------------------------------------------------------------------------

    /// Parts are what mesh selectors show and hide.
    virtual uint32_t GetPartCount() const { return 1; }
    virtual const char* GetPartName(uint32_t) const { return GetName(); } // may be null

    virtual bool Prepare() { return true; }

    /// Adds the members that the part reads. False when the layout has one of them with another type.
    virtual bool BuildPoseLayout(uint32_t part, RunTimeStruct::Layout& layout);
    virtual bool InitPoseBuffer(uint32_t part, RunTimeStruct::Buffer& pose);

    // INVALID and null out of range.
    virtual uint32_t GetBoneCount() const = 0;
    virtual Dictionary::Key GetBoneName(uint32_t bone) const = 0;
    virtual Dictionary::Key GetBoneChannel(uint32_t bone) const = 0;
    virtual uint32_t GetMaterialCount() const = 0;
    virtual Material* GetMaterial(uint32_t index) const = 0;
    virtual void SetMaterial(uint32_t index, Material* material) = 0;

    // Queries -----------------------------------------------------------------------------------------------

    // Both give the nearest point, and the name of its bone when one is asked for. A group takes the query in
    // the space that `transform` leads to, and asks each sub-mesh in that one's own space.
    virtual bool IntersectSphere(const MeshPoseContext& context, const Math::Matrix43f& transform,
                                 MeshInstance& instance, const MathPrim::Spheref& sphere,
                                 Math::Vector3f& contact, Dictionary::Key* bone) = 0;
    virtual bool IntersectRay(const MeshPoseContext& context, const Math::Matrix43f& transform,
                              MeshInstance& instance, const MathPrim::Rayf& ray, Math::Vector3f& hit,
                              Dictionary::Key* bone, bool perTriangle) = 0;

    /// Without an instance hidden sub-meshes count too.
    virtual bool GetPosedBounds(const MeshPoseContext& context, const MeshInstance* instance,
                                MathPrim::OBBf& box) = 0;
    virtual void DebugDraw(const MeshPoseContext& context, MeshInstance& instance,
                           const Math::Matrix43f& world) = 0;

    /// One for each vertex, from the front of `positions`, which grows when it is shorter. Without `run`
    /// nothing is written.
    virtual bool GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                                   std::vector<Math::Vector3f>& positions, bool run) = 0;
    virtual bool CopyPosedVertices(const MeshPoseContext& context, MeshInstance& instance,
                                   sp::VertexSet& target, bool unposed) = 0;

    // Scars and rain ----------------------------------------------------------------------------------------

    virtual void CollectScarTargets(const MeshPoseContext& context, MeshInstance& instance,
                                    std::vector<ScarTarget>& targets) = 0;
    virtual void CreateScarInstance(ScarReceiver& record, const ScarHit& hit, const ScarTarget& target);
    virtual bool CreateScarData(const MeshPoseContext& context, MeshInstance& instance,
                                ScarReceiver& record) = 0;

    /// density: seeds for each square unit that faces up. False when the mesh has none afterwards.
    virtual bool BuildSplashSeeds(float density) = 0;

    /// Appends the seeds in the world, posed when there is an instance. Gives the area that they stand for.
    virtual float GetSplashSeeds(const MeshPoseContext& context, const MeshInstance* instance,
                                 const Math::Matrix43f& world, std::vector<SplashSeed>& seeds) = 0;

    // -------------------------------------------------------------------------------------------------------

    /// A group visits its sub-meshes first.
    virtual void Accept(MeshVisitor& visitor) { visitor.Visit(*this); }

    /// For visitors that change materials or bones.
    virtual void AcceptForChange(MeshVisitor& visitor) { visitor.Visit(*this); }

    virtual void GetMemoryStats(MemoryStats& stats) const;

protected:
    /// The attribute "noscarring" is set.
    bool RefusesScars() const;
};

/// True also when the layout has the member already, with that type.
bool AddPoseMember(RunTimeStruct::Layout& layout, Dictionary::Key key, const RunTimeStruct::TypeInfo* type);

/// A bone's matrix in a pose; null when the pose has none of that name.
const Math::Matrix43f* FindPosedMatrix(const RunTimeStruct::Buffer& pose, Dictionary::Key channel);

/// The box along the axes around both.
MathPrim::OBBf MergeBoxes(const MathPrim::OBBf& a, const MathPrim::OBBf& b);
}
