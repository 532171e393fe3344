#include "kits/draw/gl/Renderer.h"

#include <SDL.h>

#include "kits/calc/Vector.h"
#include "kits/draw/IndexSet.h"
#include "kits/draw/VertexSet.h"
#include "kits/draw/gl/DriverMessages.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"

namespace sp
{
namespace
{
constexpr uint32_t CoverStencilBit = 4; // the values of units are multiples of 8
constexpr size_t MostArrays = 500;      // several times as many as a frame of a large battle draws

float GetVolumeScale(const Math::Matrix4f& matrix)
{
    const Math::Matrix3f axes = Matrix3::FromMatrix4(matrix);
    return Math::Dot(Math::Cross(axes.row[0], axes.row[1]), axes.row[2]);
}

GLenum GetMode(int primitive)
{
    constexpr GLenum modes[] = {GL_POINTS, GL_LINES, GL_LINE_STRIP};
    return primitive >= 0 && primitive < 3 ? modes[primitive] : GL_TRIANGLES;
}

void SetBlend(FixedState::BlendMode mode)
{
    switch (mode)
    {
    case FixedState::Alpha:
        glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        break;
    case FixedState::Replace:
        glBlendFunc(GL_ONE, GL_ZERO);
        break;
    case FixedState::Premultiplied:
        glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        break;
    case FixedState::Additive:
        glBlendFunc(GL_ONE, GL_ONE);
        break;
    case FixedState::Screen:
        glBlendFunc(GL_ONE_MINUS_DST_COLOR, GL_ONE);
        break;
    case FixedState::Multiply:
        glBlendFunc(GL_DST_COLOR, GL_ZERO);
        break;
    case FixedState::DoubleMultiply:
        glBlendFunc(GL_DST_COLOR, GL_SRC_COLOR);
        break;
    case FixedState::Covering:
        glBlendFunc(GL_SRC1_ALPHA, GL_ONE_MINUS_SRC1_ALPHA);
        break;
    }
}

void Enable(GLenum what, bool on)
{
    (on ? glEnable : glDisable)(what);
}

/// What a shader reads when the mesh lacks a component.
void SetMissingAttribute(GLuint location, VertexComponent component)
{
    switch (component)
    {
    case ComponentBlendIndices:
        glVertexAttribI4ui(location, 0, 0, 0, 0);
        break;
    case ComponentBlendWeights:
        glVertexAttrib4f(location, 1, 0, 0, 0);
        break;
    case ComponentDiffuse:
        glVertexAttrib4f(location, 1, 1, 1, 1);
        break;
    case ComponentNormal:
        glVertexAttrib4f(location, 0, 1, 0, 0);
        break;
    default:
        glVertexAttrib4f(location, 0, 0, 0, 1);
    }
}

std::string GetOptionDefines(const ShaderSource& source, const std::vector<uint32_t>& values)
{
    std::string defines;
    for (size_t i = 0; i < values.size(); ++i)
    {
        if (values[i] == 0)
        {
            continue;
        }
        std::string value = Dictionary::Instance().GetString(Dictionary::Key{values[i]});
        for (char& c : value)
        {
            c = c >= 'a' && c <= 'z' ? char(c - 32) : c;
        }
        defines += "#define " + source.options[i].define + "_" + value + "\n";
    }
    return defines;
}
}

Renderer* Renderer::sCurrent = nullptr;

Renderer* Renderer::Get()
{
    return sCurrent && SDL_GL_GetCurrentContext() == sCurrent->mContext ? sCurrent : nullptr;
}

std::unique_ptr<Renderer> Renderer::Create(SDL_Window* window, PipelineState& state)
{
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    const bool isForDevelopers = Plat::Options::Exist("dev");
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_FLAGS, isForDevelopers ? SDL_GL_CONTEXT_DEBUG_FLAG : 0);
    const SDL_GLContext context = SDL_GL_CreateContext(window);
    if (!context || SDL_GL_MakeCurrent(window, context) != 0 || epoxy_gl_version() < 33)
    {
        dbTracef("DRAW -- no OpenGL 3.3: %s", SDL_GetError());
        SDL_GL_DeleteContext(context);
        return nullptr;
    }
    if (isForDevelopers)
    {
        TraceDriverMessages();
    }
    return std::unique_ptr<Renderer>(new Renderer(window, context, state));
}

Renderer::Renderer(SDL_Window* window, void* context, PipelineState& state)
    : mWindow(window), mContext(context), mState(state)
{
    sCurrent = this;
    const auto text = [](GLenum name) {
        const GLubyte* value = glGetString(name);
        return value ? std::string(reinterpret_cast<const char*>(value)) : std::string();
    };
    GLint samples = 0, side = 0;
    glGetIntegerv(GL_MAX_SAMPLES, &samples);
    glGetIntegerv(GL_MAX_RENDERBUFFER_SIZE, &side);
    mLimits = {text(GL_RENDERER), text(GL_VERSION), samples, side};
    // Labels cost the driver time; a graphics debugger announces itself by the second extension.
    mHasDebugGroups = epoxy_has_gl_extension("GL_KHR_debug") && epoxy_has_gl_extension("GL_EXT_debug_tool");
    // A processor would unpack a block again for each texel that it reads: better once, when it is sent.
    const bool isProcessor = text(GL_RENDERER).find("llvmpipe") != std::string::npos;
    mHasBlockFormats = epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc") && !isProcessor;
    const bool offscreen = std::strcmp(SDL_GetCurrentVideoDriver(), "offscreen") == 0;
    SDL_GL_SetSwapInterval(offscreen ? 0 : 1);

    for (Object* object : ListObjects(Object::KindTexture))
    {
        Texture& texture = static_cast<Texture&>(*object);
        texture.mContentsLost |= texture.mFormat.renderTarget;
        texture.mNewerOnCard = false;
    }

    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
    glEnable(GL_BLEND);
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    SetBlend(mFixed.blend);
    glPolygonOffset(-1, -2);
    std::ranges::fill(mBatchBuckets, -1);
    std::ranges::fill(mMissingAttributes, ComponentCount);

    // the flat vertex: position, colour, texture coordinates
    mVertices.TurnOver(0);
    mIndices.TurnOver(0);
    glGenVertexArrays(1, &mEmptyArray);
    glGenVertexArrays(1, &mFlatArray);
    glBindVertexArray(mFlatArray);
    mBoundArray = mFlatArray;
    glBindBuffer(GL_ARRAY_BUFFER, mVertices.GetName());
    constexpr GLsizei stride = sizeof(Vertex);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, stride, nullptr);
    glVertexAttribPointer(1, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, stride,
                          reinterpret_cast<const void*>(offsetof(Vertex, colour)));
    glVertexAttribPointer(2, 2, GL_FLOAT, GL_FALSE, stride,
                          reinterpret_cast<const void*>(offsetof(Vertex, u)));
    for (GLuint i = 0; i < 3; ++i)
    {
        glEnableVertexAttribArray(i);
    }
}

Renderer::~Renderer()
{
    GpuName::NextContext(); // the context takes everything with it
    SDL_GL_DeleteContext(mContext);
    sCurrent = nullptr;
}

void Renderer::BeginFrame()
{
    AssertMainThread();
    FlushQueuedDraws();
    const bool hadTextures = GpuName::CollectDropped();
    if (hadTextures)
    {
        mFramebuffers.clear();
        mDepthBuffers.clear(); // their sizes may be of the past
        ForgetBindings();
    }
    if (hadTextures || mArrays.size() > MostArrays)
    {
        DropArrays(); // those of sets that are gone would keep their memory
    }
    BindTarget({});
}

void Renderer::ForgetBindings()
{
    std::fill(std::begin(mTextures), std::end(mTextures), ~0u);
    mProgram = nullptr;
}

Renderer::ShaderEntry& Renderer::GetShaderEntry(const ShaderSource& source)
{
    if (mLastShader.first != &source)
    {
        mLastShader = {&source, &mShaders[&source]}; // entries stay where they are
    }
    ShaderEntry& entry = *mLastShader.second;
    if (entry.version != source.version)
    {
        FlushQueuedDraws(); // with the old programs
        entry = ShaderEntry();
        entry.version = source.version;
        mProgram = nullptr;
    }
    return entry;
}

const Renderer::Choice& Renderer::ChooseProgram(const ShaderSource& source)
{
    ShaderEntry& entry = GetShaderEntry(source);
    const uint32_t set = mState.GetSwitchSet();
    if (set >= entry.choices.size())
    {
        entry.choices.resize(set + 1);
    }
    Choice& choice = entry.choices[set];
    if (std::exchange(choice.isMade, true))
    {
        return choice;
    }

    static const Dictionary::Key on = Dictionary::Instance().GetKey("on");
    static const Dictionary::Key lit = Dictionary::Instance().GetKey("lit");
    static const Dictionary::Key unitOcclusion = Dictionary::Instance().GetKey("unit_occlusion");
    static const Dictionary::Key occludable = KeyOf("occludable");
    for (const Dictionary::Key name : source.states)
    {
        ApplyState(name, choice.state);
    }
    std::vector<uint32_t> values(source.options.size());
    for (const PipelineState::Switch& item : mState.GetSwitches())
    {
        if (item.value == on)
        {
            ApplyState(item.name, choice.state);
        }
        if (item.name == unitOcclusion)
        {
            choice.state.stencil = item.value == occludable ? FixedState::MarkCover : FixedState::MarkUnit;
        }
        for (size_t i = 0; i < values.size(); ++i)
        {
            const bool litByName = source.options[i].name == lit && item.value == on &&
                                   std::strstr(Dictionary::Instance().GetString(item.name), "_lit");
            if (source.options[i].name == item.name || litByName)
            {
                values[i] = item.value.GetValue();
            }
        }
    }
    const auto [place, isNew] = entry.programs.try_emplace(values);
    if (isNew)
    {
        place->second = Program::Compile(source, GetOptionDefines(source, values), mState);
        mProgram = nullptr;
    }
    choice.program = place->second.get();
    return choice;
}

bool Renderer::Precache(const ShaderSource& source)
{
    const auto [place, isNew] =
        GetShaderEntry(source).programs.try_emplace(std::vector<uint32_t>(source.options.size()));
    if (isNew)
    {
        place->second = Program::Compile(source, "", mState);
    }
    return place->second != nullptr;
}

Renderer::Look Renderer::GetLook(const Choice& choice)
{
    Look look{choice.program, choice.state, {}, choice.state.cull && IsMirrored()};
    // what makes no difference must not keep draws apart
    if (!mHasStencil)
    {
        look.state.stencil = FixedState::NoStencil;
    }
    if (!mHasColour)
    {
        look.state.blend = FixedState::Replace;
    }
    if (look.state.stencil == FixedState::MarkUnit || look.state.stencil == FixedState::TestCovered)
    {
        look.stencil = mUnitStencil;
    }
    return look;
}

/// All but the uniforms that parameters and variables give.
void Renderer::Prepare(const Look& look, const Math::Matrix4f& toWorld)
{
    AssertMainThread();
    Program& program = *look.program;
    if (mProgram != &program)
    {
        mProgram = &program;
        glUseProgram(program.GetName());
    }
    if (mFixed.stencil != look.state.stencil || !(mAppliedStencil == look.stencil))
    {
        ApplyStencil(look.state.stencil, look.stencil);
    }
    if (!(mFixed == look.state))
    {
        ApplyFixedState(look.state);
    }
    if (look.state.cull && std::exchange(mHasMirroredFaces, look.isMirrored) != look.isMirrored)
    {
        glFrontFace(look.isMirrored ? GL_CW : GL_CCW);
    }
    ApplyView(program);
    program.SetObjectToWorld(toWorld);
}

/// For a draw that doesn't wait.
bool Renderer::PrepareNow(const DrawCall& call)
{
    FlushQueuedDraws();
    const Choice& choice = ChooseProgram(call.shader);
    if (!choice.program)
    {
        return false;
    }
    Program& program = *choice.program;
    const Program::Places& places = program.FindPlaces(call.shader, call.GetParameters());
    Prepare(GetLook(choice), mState.GetTransform(WorldTransform));
    ApplyUniforms(program, call.shader, places, call.GetValues(), call.texture);
    if (call.shader.posed)
    {
        ApplyCopy(program, places, call);
    }
    return true;
}

void Renderer::ApplyFixedState(const FixedState& wanted)
{
    if (mFixed.blend != wanted.blend)
    {
        SetBlend(wanted.blend);
    }
    if (mFixed.stencil != wanted.stencil)
    {
        ApplyStencil(wanted.stencil, mUnitStencil);
    }
    if (mFixed.depthTest != wanted.depthTest)
    {
        Enable(GL_DEPTH_TEST, wanted.depthTest);
    }
    if (mFixed.depthWrite != wanted.depthWrite)
    {
        glDepthMask(wanted.depthWrite);
    }
    if (mFixed.colourWrite != wanted.colourWrite)
    {
        const GLboolean on = wanted.colourWrite;
        glColorMask(on, on, on, on);
    }
    if (mFixed.wireframe != wanted.wireframe)
    {
        glPolygonMode(GL_FRONT_AND_BACK, wanted.wireframe ? GL_LINE : GL_FILL);
    }
    if (mFixed.cull != wanted.cull)
    {
        Enable(GL_CULL_FACE, wanted.cull);
    }
    if (mFixed.decal != wanted.decal)
    {
        Enable(GL_POLYGON_OFFSET_FILL, wanted.decal);
    }
    mFixed = wanted;
}

void Renderer::ApplyStencil(FixedState::StencilMode mode, const UnitStencil& unit)
{
    mFixed.stencil = mode;
    mAppliedStencil = unit;
    if (mode == FixedState::NoStencil)
    {
        glDisable(GL_STENCIL_TEST);
        return;
    }
    glEnable(GL_STENCIL_TEST);
    const auto write = [](uint32_t value, uint32_t mask) {
        glStencilMask(mask);
        glStencilFunc(GL_ALWAYS, GLint(value), 0xFF);
        glStencilOp(GL_KEEP, GL_KEEP, GL_REPLACE);
    };
    const auto test = [](uint32_t value) {
        glStencilMask(~0u);
        glStencilFunc(GL_EQUAL, GLint(value), 0xFF);
        glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
    };
    switch (mode)
    {
    case FixedState::MarkUnit:
        return write(unit.value, unit.writeMask);
    case FixedState::MarkCover:
        return write(CoverStencilBit, CoverStencilBit);
    case FixedState::TestCovered:
        return test(unit.value | CoverStencilBit);
    case FixedState::TestOne:
        return test(1);
    default:
        return write(mode == FixedState::SetOne, ~0u);
    }
}

/// A mirror, in the view or in the object's matrix, turns all triangles around.
bool Renderer::IsMirrored()
{
    if (mViewVolumeVersion != mState.GetViewVersion())
    {
        mViewVolumeVersion = mState.GetViewVersion();
        const Math::Matrix4f& projection = mState.GetTransform(ProjectionTransform);
        mViewVolume =
            GetVolumeScale(mState.GetTransform(ViewTransform)) * projection.row[0].x * projection.row[1].y;
    }
    return GetVolumeScale(mState.GetTransform(WorldTransform)) * mViewVolume < 0;
}

void Renderer::ApplyView(Program& program)
{
    if (std::exchange(program.viewVersion, mState.GetViewVersion()) == mState.GetViewVersion())
    {
        return;
    }
    if (mWorldToClipVersion != mState.GetViewVersion())
    {
        mWorldToClipVersion = mState.GetViewVersion();
        mWorldToClip = Multiply(mState.GetTransform(ViewTransform), mState.GetTransform(ProjectionTransform));
    }
    for (Program::Uniform& uniform : program.GetUniforms())
    {
        if (uniform.builtin == Program::WorldToView)
        {
            Program::SetValue(uniform, ParamMatrix4f, &mState.GetTransform(ViewTransform), 1);
        }
        else if (uniform.builtin == Program::WorldToClip)
        {
            Program::SetValue(uniform, ParamMatrix4f, &mWorldToClip, 1);
        }
    }
}

void Renderer::ApplyUniforms(Program& program, const ShaderSource& source, const Program::Places& places,
                             const uint8_t* values, Texture* firstTexture)
{
    static const Dictionary::Key tex0 = Dictionary::Instance().GetKey("tex0");
    static const ShaderSource::Sampler ofVariable,
        ofCubeVariable{.kind = ShaderSource::Cube, .missing = 0xFF000000},
        ofShadowVariable{.kind = ShaderSource::Shadow};
    const int* place = places.uniforms.data();
    for (Program::Uniform& uniform : program.GetUniforms())
    {
        const int offset = *place++;
        const void* value = offset >= 0 ? values + offset : nullptr;
        const PipelineState::Variable& variable = *uniform.variable;
        if (uniform.unit >= 0)
        {
            uint64_t handle = 0;
            if (value)
            {
                std::memcpy(&handle, value, sizeof(handle)); // packed, so not aligned
            }
            if (handle == 0 && variable.count > 0 && variable.type == ParamTexture)
            {
                std::memcpy(&handle, variable.bytes.data(), sizeof(handle));
            }
            Object* object = handle ? FindObject(handle) : nullptr;
            Texture* texture =
                object && object->GetKind() == Object::KindTexture ? static_cast<Texture*>(object) : nullptr;
            const ShaderSource::Sampler& sampler = uniform.parameter >= 0
                                                       ? source.samplers[size_t(uniform.parameter)]
                                                   : uniform.type == GL_SAMPLER_CUBE      ? ofCubeVariable
                                                   : uniform.type == GL_SAMPLER_2D_SHADOW ? ofShadowVariable
                                                                                          : ofVariable;
            ApplyTexture(uniform, sampler, firstTexture && uniform.name == tex0 ? firstTexture : texture);
        }
        else if (value)
        {
            const Shader::Param& parameter = source.parameters[size_t(uniform.parameter)];
            Program::SetValue(uniform, parameter.type, value, parameter.length);
            uniform.variableVersion = 0;
        }
        else if (uniform.builtin == Program::NoBuiltin && variable.count > 0)
        {
            if (std::exchange(uniform.variableVersion, variable.version) != variable.version)
            {
                Program::SetValue(uniform, variable.type, variable.bytes.data(), variable.count);
            }
        }
        else if (uniform.builtin == Program::FlatColour)
        {
            constexpr float colours[4][4] = {{0, 0, 0, 0}, {0.1f, 0.1f, 0.1f, 1}, {0, 1, 0, 1}, {0, 0, 0, 1}};
            Program::SetValue(uniform, ParamVector4f, colours[mFixed.flat], 1);
        }
        else if (uniform.builtin == Program::AlphaScale)
        {
            const float scale = mFixed.faded ? 0.35f : 1.0f;
            Program::SetValue(uniform, ParamFloat, &scale, 1);
        }
    }
}

void Renderer::ApplyTexture(const Program::Uniform& uniform, const ShaderSource::Sampler& sampler,
                            Texture* texture)
{
    GLuint name = 0;
    if (texture && texture->mFormat.cube == (sampler.kind == ShaderSource::Cube) &&
        texture->mFormat.volume == (sampler.kind == ShaderSource::Volume) &&
        (texture->mFormat.format == Texture::FormatDepth) == (sampler.kind == ShaderSource::Shadow))
    {
        name = UseTexture(*texture);
    }
    if (name == 0)
    {
        name = GetMissingTexture(sampler);
    }
    const int unit = uniform.unit;
    if (mTextures[unit] != name)
    {
        mTextures[unit] = name;
        ++mTextureChanges;
        glActiveTexture(GLenum(GL_TEXTURE0 + unit));
        glBindTexture(sampler.kind == ShaderSource::Cube     ? GL_TEXTURE_CUBE_MAP
                      : sampler.kind == ShaderSource::Volume ? GL_TEXTURE_2D_ARRAY
                                                             : GL_TEXTURE_2D,
                      name);
    }
    const GLuint samplerObject = GetSampler(sampler);
    if (mSamplers[unit] != samplerObject)
    {
        mSamplers[unit] = samplerObject;
        glBindSampler(GLuint(unit), samplerObject);
    }
}

void Renderer::BindArray(GLuint array)
{
    if (mBoundArray != array)
    {
        mBoundArray = array;
        glBindVertexArray(array);
    }
}

void Renderer::SetMissingAttributes(const ShaderSource& source, uint32_t present)
{
    for (size_t i = 0; i < source.attributes.size(); ++i)
    {
        const VertexComponent component = source.attributes[i];
        if (!(present >> i & 1) && mMissingAttributes[i] != component && source.components.IsUsed(component))
        {
            mMissingAttributes[i] = component;
            SetMissingAttribute(GLuint(i), component);
        }
    }
}

void Renderer::DrawVertices(const DrawCall& call, const Vertex* vertices, int count)
{
    if (!PrepareNow(call))
    {
        return;
    }
    if (call.shader.attributes.size() > 3)
    {
        SetMissingAttributes(call.shader, 7);
    }
    const size_t start = mVertices.Append(vertices, sizeof(Vertex) * size_t(count), sizeof(Vertex));
    BindArray(mFlatArray);
    ++mDrawCalls;
    glDrawArrays(GetMode(call.primitive), GLint(start / sizeof(Vertex)), count);
}

void Renderer::BindAttribute(GLuint location, VertexComponent component, const VertexSet& set, GLuint buffer,
                             bool perInstance)
{
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    const DataType type = set.mList.Get(component);
    const GLsizei stride = set.mStride;
    const void* offset = reinterpret_cast<const void*>(intptr_t(set.GetOffset(component)));
    if (component == ComponentBlendIndices)
    {
        glVertexAttribIPointer(location, 4, GL_UNSIGNED_BYTE, stride, offset);
    }
    else if (type == TypeByte4)
    {
        // bytes B, G, R, A
        const bool swapped = component == ComponentBlendWeights || component == ComponentDiffuse;
        glVertexAttribPointer(location, swapped ? GL_BGRA : 4, GL_UNSIGNED_BYTE, GL_TRUE, stride, offset);
    }
    else
    {
        struct Layout
        {
            GLint size;
            GLenum type;
            GLboolean normalised;
        };
        const Layout layout = type == TypeInt       ? Layout{1, GL_INT, GL_FALSE}
                              : type == TypeDec3N   ? Layout{4, GL_INT_2_10_10_10_REV, GL_TRUE}
                              : type == TypeUByte4N ? Layout{4, GL_UNSIGNED_BYTE, GL_TRUE}
                              : type == TypeHalf2   ? Layout{2, GL_HALF_FLOAT, GL_FALSE}
                              : type == TypeHalf4   ? Layout{4, GL_HALF_FLOAT, GL_FALSE}
                                                    : Layout{DataType_GetSize(type) / 4, GL_FLOAT, GL_FALSE};
        glVertexAttribPointer(location, layout.size, layout.type, layout.normalised, stride, offset);
    }
    glVertexAttribDivisor(location, perInstance ? 1 : 0);
    glEnableVertexAttribArray(location);
}

void Renderer::UseBuffer(GpuName& name, int usage, const void* data, size_t elementBytes,
                         const SentPart& part)
{
    // also for indices: that of elements belongs to the vertex array
    constexpr GLenum target = GL_ARRAY_BUFFER;
    const bool isNew = name.Get() == 0;
    if (isNew)
    {
        GLuint buffer = 0;
        glGenBuffers(1, &buffer);
        name.Set(GpuName::Buffer, buffer);
    }
    const bool grown = isNew || part.gpuCapacity < (usage == UsageStatic ? part.capacity : part.used);
    const bool changed = std::min(part.dirtyEnd, part.used) > part.dirtyFirst;
    bool isNotStatic = false;
    if (grown || changed)
    {
        FlushQueuedDraws(); // those that wait may want it as it was
        glBindBuffer(target, name.Get());
    }
    if (changed && !isNew && usage == UsageStatic)
    {
        GLint hint = 0;
        glGetBufferParameteriv(target, GL_BUFFER_USAGE, &hint);
        isNotStatic = hint == GL_STATIC_DRAW; // which the driver may have put where it is slow to change
    }
    if (changed && usage != UsageStatic && part.dirtyFirst == 0)
    {
        // New memory, so that nothing waits for the draws in progress. No more than is used: effects fill
        // a few vertices of one large set a thousand times a frame.
        glBufferData(target, GLsizeiptr(elementBytes) * part.used, data, GL_STREAM_DRAW);
        part.gpuCapacity = part.dirtyFirst = part.used;
        part.dirtyEnd = part.capacity;
    }
    else if (grown || isNotStatic)
    {
        glBufferData(target, GLsizeiptr(elementBytes) * part.capacity, nullptr,
                     usage != UsageStatic ? GL_STREAM_DRAW
                     : isNew              ? GL_STATIC_DRAW
                                          : GL_DYNAMIC_DRAW);
        part.gpuCapacity = part.capacity;
        part.dirtyFirst = 0;
        part.dirtyEnd = part.capacity;
    }
    const int end = std::min(part.dirtyEnd, part.used);
    if (end > part.dirtyFirst)
    {
        const size_t start = size_t(part.dirtyFirst) * elementBytes;
        glBufferSubData(target, GLintptr(start), GLsizeiptr(elementBytes) * (end - part.dirtyFirst),
                        static_cast<const uint8_t*>(data) + start);
        part.dirtyFirst = end;
    }
    if (part.dirtyFirst >= part.dirtyEnd)
    {
        part.dirtyFirst = part.dirtyEnd = 0;
    }
}

void Renderer::UseVertices(VertexSet& set)
{
    if (set.mUsage == UsageStatic && set.mDirtyEnd == 0 && set.mGpu.Get() != 0)
    {
        return; // the card has all of it
    }
    UseBuffer(set.mGpu, set.mUsage, set.mBytes.data(), size_t(set.mStride),
              {set.mGpuCapacity, set.mDirtyFirst, set.mDirtyEnd, set.mCapacity, set.mUsed});
}

void Renderer::UseIndices(IndexSet& set)
{
    if (set.mUsage == UsageStatic && set.mDirtyEnd == 0 && set.mGpu.Get() != 0)
    {
        return;
    }
    UseBuffer(set.mGpu, set.mUsage, set.mIndices.data(), sizeof(uint16_t),
              {set.mGpuCapacity, set.mDirtyFirst, set.mDirtyEnd, int(set.mIndices.size()), set.mCount});
}

/// Gives a bit for each attribute that one of the sets has.
uint32_t Renderer::BindAttributes(const ShaderSource& shader, const VertexSet& vertices, GLuint buffer,
                                  const VertexSet* second, const VertexSet* instances)
{
    uint32_t present = 0;
    const std::vector<VertexComponent>& attributes = shader.attributes;
    for (size_t i = 0; i < 16; ++i)
    {
        const GLuint location = GLuint(i);
        const bool wanted = i < attributes.size() && shader.components.IsUsed(attributes[i]);
        const VertexSet* from = !wanted                                               ? nullptr
                                : instances && instances->mList.IsUsed(attributes[i]) ? instances
                                : second && second->mList.IsUsed(attributes[i])       ? second
                                : vertices.mList.IsUsed(attributes[i])                ? &vertices
                                                                                      : nullptr;
        if (from)
        {
            BindAttribute(location, attributes[i], *from, from == &vertices ? buffer : from->mGpu.Get(),
                          from == instances);
            present |= 1u << i;
        }
        else
        {
            glDisableVertexAttribArray(location);
        }
    }
    return present;
}

/// Each mesh is described to the card once.
const Renderer::VertexArray& Renderer::FindArray(const ShaderSource& shader, VertexSet& vertices,
                                                 IndexSet* indices, VertexSet* second, VertexSet* instances)
{
    const auto use = [this](VertexSet* set) {
        if (set)
        {
            UseVertices(*set);
        }
        return set ? set->mLayoutNumber : 0;
    };
    if (indices)
    {
        UseIndices(*indices);
    }
    const auto [place, isNew] = mArrays.try_emplace({.vertices = use(&vertices),
                                                     .second = use(second),
                                                     .instances = use(instances),
                                                     .shader = shader.id,
                                                     .version = shader.version,
                                                     .indices = indices ? indices->GetHandle() : 0});
    if (isNew)
    {
        MakeArray(place->second, indices ? indices->mGpu.Get() : 0);
        place->second.present = BindAttributes(shader, vertices, vertices.mGpu.Get(), second, instances);
    }
    return place->second;
}

/// For vertices and indices that are written into mVertices and mIndices.
const Renderer::VertexArray& Renderer::FindStreamedArray(const ShaderSource& shader,
                                                         const VertexSet& vertices)
{
    const auto [place, isNew] = mArrays.try_emplace({.vertices = vertices.mLayoutNumber,
                                                     .shader = shader.id,
                                                     .version = shader.version,
                                                     .isStreamed = true});
    if (isNew)
    {
        MakeArray(place->second, mIndices.GetName());
        place->second.present = BindAttributes(shader, vertices, mVertices.GetName(), nullptr, nullptr);
    }
    return place->second;
}

void Renderer::MakeArray(VertexArray& array, GLuint indices)
{
    glGenVertexArrays(1, &array.name);
    BindArray(array.name);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
}

void Renderer::DropArrays()
{
    for (const auto& [key, array] : mArrays)
    {
        glDeleteVertexArrays(1, &array.name);
    }
    mArrays.clear();
    mBoundArray = 0;
}

void Renderer::DrawElements(int primitive, int firstIndex, int indexCount, GLsizei copies, int firstVertex)
{
    ++mDrawCalls;
    glDrawElementsInstancedBaseVertex(GetMode(primitive), indexCount, GL_UNSIGNED_SHORT,
                                      reinterpret_cast<const void*>(intptr_t(firstIndex) * 2), copies,
                                      firstVertex);
}

void Renderer::DrawSets(const DrawCall& call, VertexSet& vertices, IndexSet* indices, VertexSet* second,
                        VertexSet* instances)
{
    if (call.shader.posed && indices && !second && !instances && !mQueryOpen)
    {
        const Choice& choice = ChooseProgram(call.shader);
        return choice.program ? AddToBatch(call, GetLook(choice), vertices, *indices) : void();
    }
    // What is filled anew for each draw would need new memory from the driver each time.
    const bool isStreamed = !call.shader.posed && indices && !second && !instances && !mQueryOpen &&
                            vertices.mUsage == UsageDynamic && !std::exchange(vertices.mWasStreamed, true);
    if (isStreamed)
    {
        const Choice& choice = ChooseProgram(call.shader);
        return choice.program ? AddToRun(call, choice, vertices, *indices) : void();
    }
    if (!PrepareNow(call))
    {
        return;
    }
    const VertexArray& array = FindArray(call.shader, vertices, indices, second, instances);
    BindArray(array.name);
    SetMissingAttributes(call.shader, array.present);

    const GLsizei copies = instances ? instances->GetVertexCount() : 1;
    int first = 0, count = 0;
    if (indices)
    {
        indices->GetRange(first, count);
        DrawElements(call.primitive, first, count, copies);
    }
    else
    {
        ++mDrawCalls;
        vertices.GetRange(first, count);
        glDrawArraysInstanced(GetMode(call.primitive), first, count, copies);
    }
}

bool Renderer::SetQueryOpen(bool open)
{
    if (open && mQueryOpen)
    {
        return false;
    }
    FlushQueuedDraws();
    mQueryOpen = open;
    return true;
}
}
