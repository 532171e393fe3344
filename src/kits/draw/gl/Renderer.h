#pragma once

#include <epoxy/gl.h>

#include <array>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "kits/draw/DrawItem.h"
#include "kits/draw/PipelineState.h"
#include "kits/draw/Texture.h"
#include "kits/draw/gl/MatrixBuffer.h"
#include "kits/draw/gl/Program.h"
#include "kits/draw/gl/StateTable.h"
#include "kits/draw/gl/StreamBuffer.h"

struct SDL_Window;

namespace sp
{
class IndexSet;
class VertexSet;

/// Everything that talks to the graphics context. Main thread only.
///
/// An army is few meshes, drawn many times. Draws of posed meshes wait, so that those that differ only in
/// their matrices and lights become one call, in the order of the first of each kind. They may: such a mesh
/// covers what lies behind it, whichever comes first. Transparent ones, and draws of vertices that are filled
/// anew each time, wait for equal ones that follow at once. Whatever would change or see what waits has it
/// drawn before.
///
/// Images are stored top row first, also in framebuffers: vertex programs turn y over, and only the way to
/// the window turns it back.
class Renderer
{
public:
    /// Null on the null device, while the window is lost, and on other threads.
    static Renderer* Get();

    /// Null, with a trace, when the window gives no context of OpenGL 3.3.
    static std::unique_ptr<Renderer> Create(SDL_Window*, PipelineState&);

    /// Whether draws can be labelled for graphics debuggers.
    bool HasDebugGroups() const { return mHasDebugGroups; }
    ~Renderer();

    struct Limits
    {
        std::string description, driver;
        int maxSamples;
        int maxSide; // of textures
    };
    const Limits& GetLimits() const { return mLimits; }

    /// Frees what was dropped and draws into the back buffer.
    void BeginFrame();

    // --- targets ---

    /// False when the card cannot do it: then the old back buffer stays.
    bool SetBackBuffer(int width, int height, int samples);
    /// What is drawn into. The back buffer when there is neither colour nor depth.
    struct Attachments
    {
        Texture* colour[4] = {};
        Texture* depth = nullptr;
        int level = 0, face = 0;
    };
    bool BindTarget(const Attachments&);
    /// Parts of the target, in pixels from the top left.
    struct Box
    {
        int x, y, width, height;
        bool operator==(const Box&) const = default;
    };
    void SetViewport(const Box&);
    void SetScissor(const Box*); // null: none
    void Clear(int flags, const float (&colour)[4], float depth, int stencil);
    void Present(float gamma);
    bool ReadBackBuffer(uint32_t* argb);
    bool CopyBackBuffer(Texture&, const Texture::Region& from, const Texture::Region& to);

    // --- textures ---

    /// The card's name, with all changes sent; 0 for an empty texture.
    GLuint UseTexture(Texture&);
    bool ReadTexture(Texture&, int level, int face, int x, int y, int width, int height, void* out,
                     int pitch);
    bool CopyTexture(Texture& source, const Texture::Region& from, Texture& target,
                     const Texture::Region& to);
    bool GenerateMips(Texture&);

    // --- drawing ---

    struct DrawCall
    {
        const ShaderSource& shader;
        const RunTimeStruct::Buffer* parameters; // null: the defaults
        Texture* texture = nullptr;              // "tex0" of draws without parameters
        int primitive;
        DrawMemory* memory = nullptr; // of the parameters, or none

        const RunTimeStruct::Buffer& GetParameters() const
        {
            return parameters ? *parameters : shader.defaultBuffer;
        }
        /// From where the offsets of their layout count.
        const uint8_t* GetValues() const
        {
            return static_cast<const uint8_t*>(GetParameters().GetMemberPtr(0));
        }
    };
    void DrawVertices(const DrawCall&, const Vertex*, int count);
    /// The second stream has further components of each vertex, or of each instance.
    void DrawSets(const DrawCall&, VertexSet&, IndexSet*, VertexSet* second, VertexSet* instances);
    /// Draws what waits. Needless before the calls of this class.
    void FlushQueuedDraws();
    bool HasQueuedDraws() const { return !mBatches.empty() || mRun.shader; }

    /// Compiles the program without options. False when it does not compile.
    bool Precache(const ShaderSource&);
    /// Whether there is a program for the switches in force.
    bool HasProgram(const ShaderSource& shader) { return ChooseProgram(shader).program != nullptr; }
    void SetSingleBone(bool on) { mSingleBone = on; }
    /// What draws with the option "unit_occlusion" leave in the stencil.
    void SetUnitStencil(uint32_t writeMask, uint32_t value) { mUnitStencil = {writeMask, value}; }
    /// One query counts at a time. False when one is open already.
    bool SetQueryOpen(bool);
    uint32_t TakeTextureChanges() { return std::exchange(mTextureChanges, 0); }
    uint32_t TakeDrawCalls() { return std::exchange(mDrawCalls, 0); }

private:
    static constexpr int UnitForChanges = 15;

    /// What the switches in force make of a shader.
    struct Choice
    {
        bool isMade = false;
        Program* program = nullptr; // null: does not compile
        FixedState state;
    };
    struct ShaderEntry
    {
        uint32_t version = ~0u;                                             // of the source
        std::map<std::vector<uint32_t>, std::unique_ptr<Program>> programs; // by the values of its options
        std::vector<Choice> choices;                                        // by the number of the switch set
    };

    /// The books of a vertex or index set about what the card has.
    struct SentPart
    {
        int &gpuCapacity, &dirtyFirst, &dirtyEnd;
        int capacity, used;
    };

    /// What one vertex array feeds a shader with: the numbers of the sets' layouts, which no other gets.
    struct ArrayKey
    {
        uint32_t vertices, second = 0, instances = 0;
        uint32_t shader, version;
        uint64_t indices = 0; // handle of the set
        bool isStreamed = false;
        auto operator<=>(const ArrayKey&) const = default;
    };
    struct VertexArray
    {
        GLuint name;
        uint32_t present; // a bit for each attribute that the sets have
    };

    struct UnitStencil
    {
        uint32_t writeMask = 0, value = 0;
        bool operator==(const UnitStencil&) const = default;
    };

    /// What a draw takes from the device beside views and variables.
    struct Look
    {
        Program* program = nullptr;
        FixedState state;
        UnitStencil stencil;
        bool isMirrored = false;
        bool operator==(const Look&) const = default;
    };

    /// Draws one after the other of vertices that are filled anew for each, as effects do.
    struct Run
    {
        const ShaderSource* shader = nullptr; // null: none waits
        Look look;
        Math::Matrix4f toWorld;
        int primitive;
        VertexArray array;
        uint32_t vertexLayout;                   // the number of the set's
        size_t stride, firstVertex, vertexCount; // in mVertices
        size_t firstIndex;                       // in mIndices
        int indexCount;
        const Program::Places* places; // in the values
        std::vector<uint8_t> values;
    };

    /// One copy of a posed mesh, as vertex programs read it.
    struct Copy
    {
        Math::Matrix43f toWorld;
        float pose;       // place of its first bone
        float singleBone; // 1: vertices follow their first bone alone
        float lights;     // place of the first one
        uint32_t batch;   // not for the card
    };

    /// What all copies in a call have in common, but for the values of the parameters.
    struct BatchKey
    {
        GLuint vertices, indices;
        int firstIndex, indexCount, primitive;
        const ShaderSource* shader;
        const Program::Places* places; // in the values
        Look look;
        bool operator==(const BatchKey&) const = default;
    };
    struct Batch
    {
        BatchKey key;
        VertexArray array;
        size_t values; // where they start in mBatchValues
        uint32_t copies = 0;
        uint32_t place = 0, nextCopy = 0; // where the card has the first one, where the next to be sent goes
        int next = -1;                    // batch in the same bucket; -1: none
    };

    struct Framebuffer
    {
        uint32_t names[5]; // colours and depth
        int level, face;
        GpuName gpu;
    };
    struct DepthBuffer
    {
        int width, height;
        GpuName gpu;
    };

    Renderer(SDL_Window*, void* context, PipelineState&);

    ShaderEntry& GetShaderEntry(const ShaderSource&);
    const Choice& ChooseProgram(const ShaderSource&);
    Look GetLook(const Choice&);
    void Prepare(const Look&, const Math::Matrix4f& toWorld);
    bool PrepareNow(const DrawCall&);
    void ApplyFixedState(const FixedState&);
    void ApplyStencil(FixedState::StencilMode, const UnitStencil&);
    bool IsMirrored();
    void ApplyView(Program&);
    void ApplyUniforms(Program&, const ShaderSource&, const Program::Places&, const uint8_t* values,
                       Texture* texture = nullptr);
    void ApplyTexture(const Program::Uniform&, const ShaderSource::Sampler&, Texture*);
    // Both give the place of the first texel, for which there must be room.
    uint32_t PlacePose(const Program::Places&, const DrawCall&);
    uint32_t PlaceLights(const Program::Places&, const DrawCall&);
    void MakeRoom(const Program::Places&, const ShaderSource&);
    void FillCopy(Copy&, const Program::Places&, const DrawCall&);
    void ApplyCopy(Program&, const Program::Places&, const DrawCall&);
    static bool IsOrderFree(const FixedState&);
    void AddToBatch(const DrawCall&, const Look&, VertexSet&, IndexSet&);
    int FindBatch(const BatchKey&, const uint8_t* values);
    int FindLastBatch(const BatchKey&, const uint8_t* values);
    int AddBatch(const BatchKey&, const uint8_t* values);
    int& GetBucket(const BatchKey&);
    void SendCopies();
    void DrawBatch(const Batch&);
    void DrawElements(int primitive, int firstIndex, int indexCount, GLsizei copies, int firstVertex = 0);
    static void BindAttribute(GLuint location, VertexComponent, const VertexSet&, GLuint buffer,
                              bool perInstance);
    void SetMissingAttributes(const ShaderSource&, uint32_t present);
    void BindArray(GLuint);
    void AddToRun(const DrawCall&, const Choice&, VertexSet&, const IndexSet&);
    bool Joins(const DrawCall&, const Look&, const VertexSet&, int indexCount) const;
    void BeginRun(const DrawCall&, const Look&, const VertexSet&, int indexCount);
    void DrawRun();
    const VertexArray& FindArray(const ShaderSource&, VertexSet&, IndexSet*, VertexSet* second,
                                 VertexSet* instances);
    const VertexArray& FindStreamedArray(const ShaderSource&, const VertexSet&);
    void MakeArray(VertexArray&, GLuint indices);
    void DropArrays();
    uint32_t BindAttributes(const ShaderSource&, const VertexSet&, GLuint buffer, const VertexSet* second,
                            const VertexSet* instances);
    void UseVertices(VertexSet&);
    void UseIndices(IndexSet&);
    void UseBuffer(GpuName&, int usage, const void* data, size_t elementBytes, const SentPart&);
    GLuint GetMissingTexture(const ShaderSource::Sampler&);
    GLuint GetSampler(const ShaderSource::Sampler&);
    GLuint GetDepthBuffer(int width, int height);
    GLuint GetFramebuffer(const Attachments&);
    void MakeStorage(Texture&);
    void SendSurface(Texture&, Texture::Surface&, int layer, int level);
    /// Attaches one texture to the framebuffer that is copied from or to.
    static GLenum GetFace(const Texture&, int face); // what OpenGL calls the face, or a flat texture
    void BindForCopy(GLenum target, GLuint texture, GLenum face, int level);
    void BindForChange(GLenum target, GLuint texture);
    void ResolveBackBuffer(); // leaves it bound for reading
    void RestoreTarget();
    void ForgetBindings();

    static Renderer* sCurrent;

    SDL_Window* mWindow;
    void* mContext;
    PipelineState& mState;
    Limits mLimits;
    bool mHasBlockFormats = false;
    bool mHasDebugGroups = false;

    // back buffer: drawn into mBackFrame; with several samples that is resolved into mResolveFrame
    int mWidth = 0, mHeight = 0, mSamples = 0;
    GpuName mBackFrame, mBackColour, mBackDepth, mResolveFrame, mResolveColour;

    GLuint mBoundFrame = 0;
    bool mHasStencil = true; // textures have none
    bool mHasColour = true;
    Box mViewport{}, mScissor{};
    bool mHasScissor = false;
    GpuName mCopyFrames[2]; // to read from, to draw into
    std::vector<std::unique_ptr<Framebuffer>> mFramebuffers;
    std::vector<std::unique_ptr<DepthBuffer>> mDepthBuffers;

    std::unordered_map<const ShaderSource*, ShaderEntry> mShaders;
    std::pair<const ShaderSource*, ShaderEntry*> mLastShader; // most draws follow one with the same
    Program* mProgram = nullptr;
    FixedState mFixed;
    Math::Matrix4f mWorldToClip{};
    uint32_t mWorldToClipVersion = 0;
    float mViewVolume = 0; // negative: the view is a mirror
    uint32_t mViewVolumeVersion = 0;
    bool mHasMirroredFaces = false;
    GLuint mTextures[Program::MostTextures] = {};                // bound to each unit
    GLuint mSamplers[Program::MostTextures] = {};                // likewise
    std::map<std::pair<uint32_t, int>, GLuint> mMissingTextures; // by colour and kind
    GLuint mSamplerObjects[8] = {};                              // by clamp, nearest and shadow
    uint32_t mTextureChanges = 0, mDrawCalls = 0;

    StreamBuffer mVertices{4 << 20}, mIndices{1 << 20}; // of draws that bring them along
    MatrixBuffer mMatrices;
    DrawMemory mRestPose; // of meshes without bones: all have the same
    Run mRun;
    std::vector<Batch> mBatches;       // that wait
    std::vector<uint8_t> mBatchValues; // of their parameters
    std::vector<Copy> mCopies;         // of all of them, in the order of their draws
    int mBatchBuckets[512];            // the last batch whose key falls into each; -1: none
    GLuint mFlatArray = 0, mEmptyArray = 0, mBoundArray = 0;
    std::map<ArrayKey, VertexArray> mArrays;
    VertexComponent mMissingAttributes[16]; // whose values stand in for them at each location
    bool mSingleBone = false;
    UnitStencil mUnitStencil, mAppliedStencil;
    bool mQueryOpen = false;
    GLuint mPresentProgram = 0;
};
}
