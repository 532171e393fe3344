#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kits/calc/BitArray.h"
#include "renderanim/light/LitObject.h"
#include "renderanim/mesh/Mesh.h"
#include "renderanim/mesh/ScarTarget.h"

class KeyValueContainer;

namespace ra
{
namespace ObjectScar
{
class Manager;

/// A line of the list of scars.
struct Type
{
    std::string name;
    std::vector<uint32_t> slices; // of the scar texture; at least one
};

/// How a scar finds the triangles that it falls on. Thresholds are cosines between a triangle's normal and
/// the scar's direction: -1 takes only what faces it squarely, 0 all that faces it at all.
struct Projection
{
    bool operator==(const Projection&) const = default;

    float radius = 1;                      // the surface within it decides from where the image is projected
    float backfaceThreshold = 0;           // of the triangles that show the scar
    float projectionBackfaceThreshold = 0; // of those that decide
    bool randomRotation = false, randomUFlip = false, randomVFlip = false;
};

/// What many scars have in common, kept once.
struct Kind
{
    bool operator==(const Kind&) const = default;

    const Type* type;
    uint32_t pick; // among the type's slices
    Projection projection;
};

/// Where and how large one scar is.
struct Placement
{
    Math::Matrix43f object = Math::Identity43; // in the world; only for debug drawing
    Math::Matrix43f marker = Math::Identity43; // in the model's space; the scar's middle is its position
    Math::Vector3f direction{};                // of the hit, in the model's space
    float scale = 1;                           // half the side of the image
    float rotation = 0;                        // radians
    bool uFlip = false, vFlip = false;
};

/// Rotation and flips of the placement count where the projection doesn't draw them at random.
struct Request
{
    std::string name; // of a type
    Placement placement = {};
    Projection projection = {};
};

/// The model instance that a record belongs to.
class Owner
{
public:
    /// Brings its pose and its mesh instance up to date.
    virtual void UpdateForScars() = 0;

    virtual MeshPoseContext GetPoseContext() const = 0;
    virtual Mesh& GetScarredMesh() const = 0;
    virtual MeshInstance* GetMeshInstance() const = 0; // of that mesh
    virtual HandleList<LitObject>::Handle GetLitObject() const = 0;

protected:
    ~Owner() = default;
};
}

/// A scar as it was applied, from which it can be applied again.
struct ScarHit
{
    ObjectScar::Placement placement;
    const ObjectScar::Kind* kind;
    RunTimeStruct::Buffer pose{}; // of the owner when it was hit: the placement is true only for that
};

namespace ObjectScar
{
/// The scars on one instance of a mesh. Each vertex can lie under two.
class MeshScarData
{
public:
    static constexpr int LayerCount = 2;

    MeshScarData(Mesh& mesh, sp::VertexSet& source, MeshInstance& instance);
    MeshScarData(MeshScarData&&) noexcept;
    ~MeshScarData();

    /// Gives the marked vertices the coordinates (u, v, slice, number) that `project` makes of their index,
    /// in the first layer where all of them are free. False when there is none.
    template<class F> bool Apply(const BitArray& marks, F project)
    {
        const int layer = TakeLayer(marks);
        for (uint32_t vertex = 0; layer >= 0 && vertex < marks.GetSize(); ++vertex)
        {
            if (marks.Get(vertex))
            {
                Write(layer, vertex, project(vertex));
            }
        }
        return layer >= 0;
    }

    /// No scars any more; the stream's memory stays until DeleteStream.
    void Reset();
    void DeleteStream();

    Mesh& GetMesh() const { return *mMesh; }
    MeshInstance& GetInstance() const { return *mInstance; }
    sp::VertexSet* GetStream() const { return mStream.get(); } // null before the first scar
    bool HasScars() const { return mLayers[0].Any(); }
    bool IsDirty() const { return mIsDirty; } // until the first Reset
    uint32_t GetMemory() const;               // bytes

private:
    int TakeLayer(const BitArray& marks);
    void Write(int layer, uint32_t vertex, const Math::Vector4f& coordinates);
    void MakeEmptyStream();

    Mesh* mMesh;
    sp::VertexSet* mSource;
    MeshInstance* mInstance;
    BitArray mLayers[LayerCount]; // the vertices that are taken
    std::unique_ptr<sp::VertexSet> mStream;
    bool mIsDirty = true;
};

/// The scars of one model instance, which owns the record. The manager makes it and knows it while both live.
class Record final : public ScarReceiver
{
public:
    ~Record();
    Record(const Record&) = delete;
    Record& operator=(const Record&) = delete;

    // These four may be called on the thread that updates the owner.

    /// Only what is shown takes scars, and keeps them when memory is short.
    void MarkActive();
    void ClearActive() { mIsActive = false; }

    /// It is still shown, if it is active.
    void Touch();

    /// Other triangles are shown now: before the next draw the scars are applied to them.
    void RequestRebuild() { mNeedsRebuild |= !mHits.empty(); }

    bool IsActive() const { return mIsActive; }
    size_t GetScarCount() const { return mScars.size(); } // one for each mesh that a hit has reached
    const std::vector<std::unique_ptr<ScarHit>>& GetHits() const { return mHits; }
    uint32_t GetMemory() const; // bytes

    /// Null when that instance of a mesh takes no scars.
    MeshScarData* FindMeshData(const MeshInstance* instance);

    void CreateMeshScarData(Mesh& mesh, sp::VertexSet& vertices, MeshInstance& instance) override;
    void AddScarInstance(const ScarHit& hit, const ScarTarget& target) override;

private:
    friend class Manager;

    /// One hit on one mesh.
    struct Instance
    {
        const ScarHit* hit;
        MeshInstance* meshInstance;
    };

    Record(Manager& manager, Owner& owner, const KeyValueContainer* attributes);

    bool NeedsRebuild() const;
    void Clear();

    Manager* mManager; // null once that has gone
    Owner& mOwner;
    const KeyValueContainer* mAttributes;
    std::vector<std::unique_ptr<ScarHit>> mHits; // the oldest first
    std::vector<Instance> mScars;
    std::vector<MeshScarData> mMeshes;
    float mPriorityScale = 1; // how fast it ages while it is not seen
    uint32_t mLastSeen;       // milliseconds
    bool mNeedsRebuild = false;
    bool mIsActive = false;
};

/// The attribute "NoScar" is 1.
bool AreScarsRefused(const KeyValueContainer* attributes);
}
}
