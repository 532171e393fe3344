#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>

#include "fx/data/FXPtr.h"
#include "kits/calc/Types.h"
#include "kits/core/RunTimeStruct.h"
#include "kits/core/StatGraph.h"

class FXShader;

namespace ra
{
class RenderModelInstance;
}

namespace sp
{
class Device;
class IndexSet;
class VertexSet;
}

/// The vertex of all effects, laid out as the device keeps it. It says so much that effects of different
/// textures and blendings can share a draw.
struct FXBatchVertex
{
    Math::Vector3f position, normal;
    MathPrim::PackedColour colour;
    Math::Vector2f uv;    // within a tile
    Math::Vector2f blend; // see FXShader::Blend
    Math::Vector2f tiles; // columns and rows
    Math::Vector4f rect;  // of the texture on its page: left, top, right, bottom
    float size;           // half a side, of squares
    float phase;          // 0 to 1 through the tiles
    float page, spare;
    float wrap;        // -1: u repeats; 0: it stops at the edges
    float lit, filter; // 0 or 1
};

/// Draws what effects hand in, in as few draws as their shaders allow. Geometry is taken only between
/// SetShader and EndBatch. Main thread.
class FXRender
{
public:
    static constexpr int VertexCapacity = 2048, IndexCapacity = 8192;

    /// Bits that name a technique.
    enum TechniqueFlag : uint32_t
    {
        Lit = 1,
        NoDepth = 2,
        WrapU = 4,
        Low = 8 // and the next three: the higher fidelities
    };

    enum Primitive
    {
        Triangles = 1,
        Lines = 2
    };

    /// The view that the device is set to, in the world.
    struct CameraRecord
    {
        Math::Vector3f right, up, forward, position;
        Math::Matrix3f billboard; // its y axis points at the viewer
    };

    struct Counters
    {
        int triangles = 0, batches = 0, objects = 0, meshes = 0;
        int objectsBefore = 0; // in the frame before
    };

    /// Without a device there is none.
    static void Create();
    static void Destroy();
    static FXRender* Instance() { return sInstance; }

    // The batch ---------------------------------------------------------------------------------------------

    /// The shader must live until EndBatch.
    void SetShader(FXShader* shader);

    /// Unless forced, the fidelity chooses and the flags count for nothing: vertices carry them.
    void SetTechnique(uint32_t flags, bool force)
    {
        if (const uint32_t wanted = force ? flags : Low << mFidelity; wanted != mTechnique)
        {
            ChangeTechnique(wanted);
        }
    }
    void EndTechnique() { SetTechnique(0, true); }
    void SetFidelity(int fidelity); // 0 to 3

    void Flush();

    /// Flushes, and leaves the device as it was found.
    void EndBatch();

    /// In between, positions are places on the screen. The fog of war then hides nothing, or what lies in it
    /// with its normals, which are places in the world.
    enum class ScreenFog
    {
        None,
        ByNormal
    };
    void BeginScreenSpace(ScreenFog fog);
    void EndScreenSpace();

    void RefreshCamera();
    const CameraRecord& GetCamera() const { return mCamera; }

    // Geometry ----------------------------------------------------------------------------------------------

    /// Makes room for a strip. False: it is larger than a batch.
    bool BeginPrimitive(Primitive kind, int vertexCount, int indexCount);

    // What doesn't fit is dropped.
    void AddStripVertex(const FXBatchVertex& vertex);
    void AddStripTriple(const FXBatchVertex (&section)[3]); // one edge, the middle, the other edge

    /// Triangles; the indexes count from the first of these vertices.
    bool AddIndexed(std::span<const FXBatchVertex> vertices, std::span<const uint16_t> indices);
    void AddQuadIndices(const FXBatchVertex (&corners)[4]); // the first and the last lie opposite
    void AddFan(const FXBatchVertex (&vertices)[5]);        // the centre, then as for a quad

    /// After what has been handed in so far.
    void DrawModelInstance(const Math::Matrix43f& transform, ra::RenderModelInstance& instance);

    // Light on the effects that take it ---------------------------------------------------------------------

    void SetSunDirection(const Math::Vector3f& direction); // in which its light goes
    void SetSunColour(const Math::Vector3f& colour);
    void SetAmbientColour(const Math::Vector3f& colour);
    void SetLightMultiplier(float factor);
    void SetLightAddition(float amount);
    void SetHalfTexelSize(float size);

    // For those who look for a fault ------------------------------------------------------------------------

    void ResetFrameStats();
    const Counters& GetCounters() const { return mCounters; }
    void CountObject() { ++mCounters.objects; }
    void CountMesh() { ++mCounters.meshes; }
    void SetUseDebugShader(bool isOn) { mUsesDebugShader = isOn; }

    /// What has been handed in and not yet drawn.
    std::span<const FXBatchVertex> GetVertices() const { return {mVertices, size_t(mVertexCount)}; }
    std::span<const uint16_t> GetIndices() const { return {mIndices, size_t(mIndexCount)}; }

private:
    explicit FXRender(sp::Device& device);
    ~FXRender();

    void CreateBuffers();
    void ChangeTechnique(uint32_t flags);
    bool MakeRoom(Primitive kind, int vertexCount, int indexCount);
    void AddIndices(std::initializer_list<int> offsets);

    static inline FXRender* sInstance = nullptr;

    sp::Device& mDevice;
    FXShader* mShader = nullptr;
    uint32_t mTechnique = 0; // 0: none is pushed
    int mFidelity = 3;
    Primitive mPrimitive = Triangles;

    // Filled in memory; only what is used goes to the device.
    std::unique_ptr<sp::VertexSet> mDeviceVertices, mTemporaryVertices;
    std::unique_ptr<sp::IndexSet> mDeviceIndices, mTemporaryIndices;
    FXBatchVertex* mVertices = nullptr;
    uint16_t* mIndices = nullptr;
    int mVertexCount = 0, mIndexCount = 0;
    int mStripLength = 0; // vertices or sections since BeginPrimitive

    RunTimeStruct::Buffer mParameters;
    CameraRecord mCamera{};
    std::array<Dictionary::Key, 128> mTechniques; // by flags

    Counters mCounters;
    StatGraph::Handle mTriangleChannel, mBatchChannel, mObjectChannel;
    FXPtr<FXShader> mDebugShader;
    bool mUsesDebugShader = false;
};
