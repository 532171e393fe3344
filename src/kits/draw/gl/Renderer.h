#pragma once

#include <epoxy/gl.h>

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "kits/draw/PipelineState.h"
#include "kits/draw/Texture.h"
#include "kits/draw/gl/Program.h"
#include "kits/draw/gl/StateTable.h"

struct SDL_Window;

namespace sp
{
class IndexSet;
class VertexSet;

/// Everything that talks to the graphics context. Main thread only.
///
/// Pictures are stored top row first, also in framebuffers: vertex programs turn y over, and only the way to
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
        int maxSide; // of pictures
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
    };
    void DrawVertices(const DrawCall&, const Vertex*, int count);
    /// The second stream has further components of each vertex, or of each instance.
    void DrawSets(const DrawCall&, VertexSet&, IndexSet*, VertexSet* second, VertexSet* instances);
    /// Compiles the program without options. False when it does not compile.
    bool Precache(const ShaderSource&);
    /// Whether there is a program for the switches in force.
    bool HasProgram(const ShaderSource& shader) { return ChooseProgram(shader).program != nullptr; }
    void SetSingleBone(bool on) { mSingleBone = on; }
    /// What draws with the option "unit_occlusion" leave in the stencil.
    void SetUnitStencil(uint32_t writeMask, uint32_t value);
    /// One query counts at a time. False when one is open already.
    bool SetQueryOpen(bool);
    uint32_t TakeTextureChanges() { return std::exchange(mTextureChanges, 0); }

private:
    static constexpr int UnitForChanges = 15;

    /// The programs of one shader, and which of them the switches chose last.
    struct ShaderEntry
    {
        uint32_t version = ~0u;                                             // of the source
        std::map<std::vector<uint32_t>, std::unique_ptr<Program>> programs; // by the values of its options
        uint32_t switchVersion = 0;                                         // 0: none has chosen yet
        std::vector<PipelineState::Switch> switches;
        Program* program = nullptr;
        FixedState state;
    };

    /// A buffer that takes the data of each draw behind that of the last one, and starts anew when it is
    /// full.
    struct Stream
    {
        GLenum target;
        size_t capacity;
        GpuName name;
        size_t end = 0;

        size_t Append(const void* data, size_t size, size_t alignment, size_t padding = 0);
    };

    /// The books of a vertex or index set about what the card has.
    struct SentPart
    {
        int &gpuCapacity, &dirtyFirst, &dirtyEnd;
        int capacity, used;
    };

    /// What one vertex array feeds a shader with: its id and version, then the buffers of the three sets.
    using ArrayKey = std::array<uint32_t, 5>;
    struct VertexArray
    {
        GLuint name;
        uint32_t present; // a bit for each attribute that the sets have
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

    ShaderEntry& ChooseProgram(const ShaderSource&);
    bool Prepare(const DrawCall&);
    void ApplyFixedState(const FixedState&);
    void ApplyStencil(FixedState::StencilMode);
    void ApplyWinding();
    void ApplyTransforms(Program&);
    void ApplyUniforms(Program&, const DrawCall&);
    void ApplyTexture(const Program::Uniform&, const ShaderSource::Sampler&, Texture*);
    void ApplyBones(std::span<const Math::Matrix43f>);
    void BindAttribute(GLuint location, VertexComponent, VertexSet&, bool perInstance);
    void SetMissingAttributes(const ShaderSource&, uint32_t present);
    void BindArray(GLuint);
    void BindSets(const ShaderSource&, VertexSet&, VertexSet* second, VertexSet* instances);
    uint32_t BindAttributes(const ShaderSource&, VertexSet&, VertexSet* second, VertexSet* instances);
    void UseVertices(VertexSet&);
    void UseIndices(IndexSet&);
    void UseBuffer(GLenum target, GpuName&, int usage, const void* data, size_t elementBytes,
                   const SentPart&);
    GLuint GetMissingTexture(const ShaderSource::Sampler&);
    GLuint GetSampler(const ShaderSource::Sampler&);
    GLuint GetDepthBuffer(int width, int height);
    GLuint GetFramebuffer(const Attachments&);
    void MakeStorage(Texture&);
    void SendSurface(Texture&, Texture::Surface&, int layer, int level);
    /// Attaches one picture to the frame that is copied from or to.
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
    Box mViewport{}, mScissor{};
    bool mHasScissor = false;
    GpuName mCopyFrames[2]; // to read from, to draw into
    std::vector<std::unique_ptr<Framebuffer>> mFramebuffers;
    std::vector<std::unique_ptr<DepthBuffer>> mDepthBuffers;

    std::unordered_map<const ShaderSource*, ShaderEntry> mShaders;
    Program* mProgram = nullptr;
    FixedState mFixed;
    Math::Matrix4f mWorldToClip{};
    uint32_t mWorldToClipVersion = 0;
    uint32_t mWindingVersion = 0;
    bool mIsMirrored = false;
    GLuint mTextures[16] = {}, mSamplers[16] = {};               // bound to each unit
    std::map<std::pair<uint32_t, int>, GLuint> mMissingTextures; // by colour and kind
    GLuint mSamplerObjects[8] = {};                              // by clamp, nearest and shadow
    uint32_t mTextureChanges = 0;

    Stream mVertices{GL_ARRAY_BUFFER, 4 << 20, {}, 0};
    Stream mBones{GL_UNIFORM_BUFFER, 1 << 20, {}, 0};
    std::optional<Math::Matrix43f> mLoneBone; // what is bound, when that is a single matrix
    GLuint mFlatArray = 0, mEmptyArray = 0, mBoundArray = 0;
    std::map<ArrayKey, VertexArray> mArrays; // of this frame: in the next, buffers' names may mean others
    std::vector<GLuint> mArrayPool;
    bool mSingleBone = false;
    uint32_t mUnitStencilMask = 0, mUnitStencilValue = 0;
    bool mQueryOpen = false;
    GLuint mPresentProgram = 0;
};
}
