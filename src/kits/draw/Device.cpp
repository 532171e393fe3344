#include "kits/draw/Device.h"

#include <cstring>

#include <SDL.h>

#include "kits/draw/PipelineState.h"
#include "kits/draw/PosedVertices.h"
#include "kits/draw/SpeedTest.h"
#include "kits/draw/SphericalLight.h"
#include "kits/draw/gl/Renderer.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Format.h"
#include "kits/host/Crt.h"
#include "kits/host/Window.h"

namespace sp
{
namespace
{
constexpr const char* GlDeviceName = "OpenGL Rendering Device";
/// Without these there is no interface, no text and no way to tell the player.
constexpr const char* RequiredShaders[] = {"rendersimple", "ui", "font"};

std::vector<DeviceInfo>& GetDevices()
{
    static std::vector<DeviceInfo> devices;
    return devices;
}

void GetDesktop(int& width, int& height)
{
    SDL_DisplayMode mode;
    if (SDL_WasInit(SDL_INIT_VIDEO) && SDL_GetDesktopDisplayMode(0, &mode) == 0)
    {
        width = mode.w;
        height = mode.h;
        return;
    }
    width = 1024;
    height = 768;
}

/// The frame is scaled into the window, so any size works that is no larger than the desktop.
std::vector<DisplayMode> ListModes()
{
    std::set<std::pair<uint32_t, uint32_t>> sizes = {{800, 600},   {1024, 768}, {1280, 720},
                                                     {1280, 1024}, {1600, 900}, {1920, 1080}};
    int width, height;
    GetDesktop(width, height);
    // On a wide desktop of another shape all of these leave black bars.
    const float shape = float(width) / float(height);
    const auto hasShape = [shape](const auto& size) {
        return std::abs(float(size.first) / float(size.second) - shape) < 0.01f;
    };
    if (shape > 1.34f && std::ranges::none_of(sizes, hasShape))
    {
        for (const int side : {600, 768})
        {
            sizes.insert({uint32_t((side * width + height - 1) / height), uint32_t(side)});
        }
    }
    std::erase_if(sizes,
                  [&](const auto& size) { return int(size.first) > width || int(size.second) > height; });
    SDL_DisplayMode mode;
    for (int i = 0; i < SDL_GetNumDisplayModes(0); ++i)
    {
        if (SDL_GetDisplayMode(0, i, &mode) == 0)
        {
            sizes.insert({uint32_t(mode.w), uint32_t(mode.h)});
        }
    }
    std::vector<DisplayMode> modes;
    for (const auto& [modeWidth, modeHeight] : sizes)
    {
        modes.push_back({.width = modeWidth, .height = modeHeight});
    }
    return modes;
}

DeviceInfo DescribeGlDevice(const Renderer::Limits& limits)
{
    static const CardSpeed speed = CardSpeed::Measure(); // the same at every start of the device
    DeviceInfo info;
    info.tier = speed.tier;
    info.videoMemoryMB = speed.videoMemoryMB;
    info.name = GlDeviceName;
    info.description = limits.description;
    info.driverBuild = limits.driver;
    info.deviceClass = 4;
    info.capabilities = {{"EnableObjectScarring", 1}};
    info.modes = ListModes();
    info.maxMultisample = std::min(limits.maxSamples, 8);
    for (int samples = 1; samples <= info.maxMultisample; samples *= 2)
    {
        info.antiAliasing.push_back({samples, 0, samples == 1 ? 0 : samples});
    }
    return info;
}

DeviceInfo DescribeNullDevice()
{
    DeviceInfo info;
    info.name = info.description = NullDevice::k_DeviceName;
    info.deviceClass = 5;
    info.capabilities = {{"EnableObjectScarring", 1}};
    info.modes = {{.width = 1024, .height = 768}};
    info.maxMultisample = 0;
    info.antiAliasing = {{1, 0, 0}};
    return info;
}

uint32_t CountTriangles(int primitive, int vertices)
{
    return primitive < DrawTriangles ? 0 : uint32_t(vertices / 3);
}

/// "*" any letters, "?" any letter.
bool MatchesWildcard(std::string_view text, std::string_view pattern)
{
    if (pattern.empty())
    {
        return text.empty();
    }
    if (pattern[0] == '*')
    {
        return MatchesWildcard(text, pattern.substr(1)) ||
               (!text.empty() && MatchesWildcard(text.substr(1), pattern));
    }
    return !text.empty() && (pattern[0] == '?' || Crt::ToLower(pattern[0]) == Crt::ToLower(text[0])) &&
           MatchesWildcard(text.substr(1), pattern.substr(1));
}

/// From fractions to pixels.
Renderer::Box GetBox(const MathPrim::Rect2f& rectangle, int width, int height)
{
    const auto pixel = [](float fraction, int side) { return int(std::lround(fraction * float(side))); };
    const int left = pixel(rectangle.xmin, width), top = pixel(rectangle.ymin, height);
    return {left, top, std::max(0, pixel(rectangle.xmax, width) - left),
            std::max(0, pixel(rectangle.ymax, height) - top)};
}

bool IsWhole(const MathPrim::Rect2f& rectangle)
{
    return rectangle.xmin <= 0 && rectangle.ymin <= 0 && rectangle.xmax >= 1 && rectangle.ymax >= 1;
}

Texture* const* GetTextures(const RenderTarget& target, int i)
{
    return i < 4 ? &target.colour[i] : &target.depth;
}

std::unique_ptr<Device> sDevice;
}

Callback::~Callback() = default;

int DeviceInfo::GetSampleCount(int antiAliasingId) const
{
    for (const AntiAliasingMode& mode : antiAliasing)
    {
        if (mode.id == antiAliasingId)
        {
            return mode.type;
        }
    }
    return 1;
}

int DeviceInfo::GetSecondValue(int) const
{
    return 0;
}

int DeviceInfo::GetCapability(const char* capability, int absent) const
{
    for (const auto& [known, value] : capabilities)
    {
        if (known == capability)
        {
            return value;
        }
    }
    return absent;
}

void RenderTarget::AddTarget(Texture* texture)
{
    const auto free = std::find(std::begin(colour), std::end(colour), nullptr);
    if (free != std::end(colour))
    {
        *free = texture;
    }
}

void RenderTarget::SetClearColour(float r, float g, float b, float a)
{
    clear[0] = r;
    clear[1] = g;
    clear[2] = b;
    clear[3] = a;
}

struct Device::State
{
    DeviceInfo info;
    std::string shaderFolder;
    PipelineState pipeline;
    std::unique_ptr<Renderer> renderer; // null on the null device
    DisplayMode mode{.width = 1024, .height = 768};
    Settings settings{false, 0.5f};
    float gamma = 1;
    bool inFrame = false;
    size_t pushesBefore = 0; // the frame, and after it again
    bool isLocked = false;   // see SetLockedMode
    bool targetsLost = false;

    RenderTarget target;
    int targetWidth = 1024, targetHeight = 768;
    MathPrim::Rect2f viewport{0, 1, 0, 1}, scissor{0, 1, 0, 1};

    std::array<uint32_t, 256> renderStates{}; // by number
    std::deque<DrawItem> items;               // their addresses stay
    std::vector<DrawItem*> freeItems;

    struct Listener
    {
        int kind, handle;
        Callback* callback;
    };
    std::vector<Listener> listeners;
    int nextHandle = 1;

    FrameStats stats{};
    std::vector<DrawRecord>* recorder = nullptr;
    const ShaderSource* simple = nullptr; // for draws without a shader
};

Device* Device::Instance()
{
    return sDevice.get();
}

Device::Device(const DeviceInfo& info) : mState(std::make_unique<State>())
{
    mState->info = info;
}

Device::~Device() = default;

bool Device::InspectDevices(const Requests&)
{
    std::vector<DeviceInfo>& devices = GetDevices();
    devices.clear();
    if (sDevice && sDevice->mState->renderer)
    {
        devices.push_back(sDevice->mState->info);
    }
    else if (SDL_Window* window = Plat::Window::GetSDLWindow())
    {
        PipelineState state;
        if (const std::unique_ptr<Renderer> renderer = Renderer::Create(window, state))
        {
            devices.push_back(DescribeGlDevice(renderer->GetLimits()));
        }
    }
    devices.push_back(DescribeNullDevice());
    return true;
}

const std::vector<DeviceInfo>& Device::GetDeviceList()
{
    return GetDevices();
}

bool Device::Setup(const DeviceInfo& info, const char* shaderFolder, const Requests&)
{
    Shutdown();
    std::unique_ptr<Device> device(new Device(info));
    State& state = *device->mState;
    state.shaderFolder = shaderFolder;
    ShaderDatabase& shaders = ShaderDatabase::Instance();
    if (!shaders.Load(shaderFolder))
    {
        return false;
    }
    if (info.deviceClass != 5 && !device->StartRenderer())
    {
        return false;
    }
    for (const char* name : RequiredShaders)
    {
        const ShaderSource* source = shaders.Find(name);
        if (!source || (state.renderer && !state.renderer->Precache(*source)))
        {
            dbTracef("DRAW -- shader %s is missing or does not compile", name);
            return false;
        }
    }
    state.simple = shaders.Find("rendersimple");
    sDevice = std::move(device);
    dbTracef("DRAW -- %s (%s, %s)", info.name, info.description, info.driverBuild);
    return true;
}

void Device::Shutdown()
{
    if (!sDevice)
    {
        return;
    }
    sDevice.reset();
    for (const Object* object :
         ListObjects(Object::KindTexture | Object::KindVertexSet | Object::KindIndexSet))
    {
        dbTracef("DRAW -- still there after the device: \"%s\" (kind %d)", object->GetName(),
                 object->GetKind());
    }
}

bool Device::StartRenderer()
{
    State& state = *mState;
    state.renderer.reset();
    SDL_Window* window = Plat::Window::GetSDLWindow();
    state.renderer = window ? Renderer::Create(window, state.pipeline) : nullptr;
    if (!state.renderer || !state.renderer->SetBackBuffer(int(state.mode.width), int(state.mode.height),
                                                          int(state.mode.multisample)))
    {
        return false;
    }
    state.renderer->SetSingleBone(state.renderStates[SingleBone] == 1);
    state.renderer->SetUnitStencil(state.renderStates[UnitStencilMask], state.renderStates[UnitStencilValue]);
    return true;
}

const DeviceInfo& Device::GetInfo() const
{
    return mState->info;
}

bool Device::IsNull() const
{
    return mState->info.deviceClass == 5;
}

bool Device::SetMode(const DisplayMode& mode)
{
    State& state = *mState;
    if (mode.width == 0 || mode.height == 0 || mode.width > 16384 || mode.height > 16384)
    {
        return false;
    }
    if (Renderer* renderer = Renderer::Get())
    {
        if (!renderer->SetBackBuffer(int(mode.width), int(mode.height), int(mode.multisample)))
        {
            return false;
        }
    }
    state.mode = mode;
    state.settings.windowed = mode.windowFlags & 1;
    RestoreTargets({{}, {}, {0, 1, 0, 1}, {0, 1, 0, 1}});
    SendCallbacks(ModeChanging);
    SendCallbacks(ModeChanged);
    return true;
}

const DisplayMode& Device::GetMode() const
{
    return mState->mode;
}

void Device::GetDesktopSize(int& width, int& height) const
{
    GetDesktop(width, height);
}

const Device::Settings& Device::GetSettings() const
{
    return mState->settings;
}

void Device::SetGamma(float gamma)
{
    mState->gamma = gamma;
}

int Device::AddCallback(Callback* callback, int kind)
{
    mState->listeners.push_back({kind, mState->nextHandle, callback});
    return mState->nextHandle++;
}

void Device::RemoveCallback(int kind, int handle)
{
    std::erase_if(mState->listeners,
                  [&](const State::Listener& item) { return item.kind == kind && item.handle == handle; });
}

/// Listeners may add and remove themselves and others meanwhile.
void Device::SendCallbacks(int kind)
{
    const std::vector<State::Listener> listeners = mState->listeners;
    for (const State::Listener& listener : listeners)
    {
        const auto isSame = [&](const State::Listener& item) { return item.handle == listener.handle; };
        if (listener.kind == kind && std::any_of(mState->listeners.begin(), mState->listeners.end(), isSame))
        {
            listener.callback->OnDeviceEvent(kind);
        }
    }
}

bool Device::IsReady() const
{
    SDL_Window* window = IsNull() ? nullptr : Plat::Window::GetSDLWindow();
    return !window || !(SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED);
}

bool Device::BeginFrame()
{
    if (IsNull() || !IsReady())
    {
        return false;
    }
    State& state = *mState;
    state.inFrame = true;
    state.pushesBefore = state.pipeline.CountPushes();
    if (Renderer* renderer = Renderer::Get())
    {
        renderer->BeginFrame();
    }
    RestoreTargets({{}, {}, {0, 1, 0, 1}, {0, 1, 0, 1}});
    return true; // also with a lost window: EndFrame tells
}

bool Device::EndFrame()
{
    Assert(mState->pipeline.CountPushes() == mState->pushesBefore || !mState->inFrame);
    mState->inFrame = false;
    if (Renderer* renderer = Renderer::Get())
    {
        renderer->Present(mState->gamma);
    }
    return IsLost();
}

bool Device::IsLost() const
{
    return !IsNull() && !Renderer::Get();
}

bool Device::Reset(bool)
{
    if (!IsLost())
    {
        return true;
    }
    mState->targetsLost = true;
    mState->target = {};
    return StartRenderer();
}

void Device::Clear(int flags, MathPrim::PackedColour argb, float depth, int stencil)
{
    Assert(MayDraw());
    if (Renderer* renderer = Renderer::Get())
    {
        const auto channel = [&](int shift) { return float(argb >> shift & 255) / 255.0f; };
        renderer->Clear(flags, {channel(16), channel(8), channel(0), channel(24)}, depth, stencil);
    }
}

void Device::GetFrameStats(FrameStats& stats)
{
    if (Renderer* renderer = Renderer::Get())
    {
        mState->stats.textureChanges += renderer->TakeTextureChanges();
        mState->stats.calls += renderer->TakeDrawCalls();
    }
    stats = mState->stats;
}

void Device::ResetFrameStats()
{
    mState->stats = {};
}

int64_t Device::Query(int code)
{
    switch (code)
    {
    case QueryTextureMemory:
    case QueryTexturesInUse:
    {
        int64_t bytes = 0;
        for (const Object* object : ListObjects(Object::KindTexture))
        {
            bytes += static_cast<const Texture*>(object)->GetByteCount();
        }
        return bytes;
    }
    case QueryTextureLimit:
        return int64_t(mState->info.videoMemoryMB) << 20;
    case QueryTargetSets:
        return 1;
    case QueryTargetsLost:
        return std::exchange(mState->targetsLost, false);
    default:
        return 0;
    }
}

std::string Device::GetCrashInfo()
{
    const State& state = *mState;
    return Fault::Format("%s (%s, %s), %dx%d", state.info.name, state.info.description,
                         state.info.driverBuild, state.mode.width, state.mode.height);
}

std::vector<Object*> Device::FindObjects(const char* nameWildcard, int kinds)
{
    std::vector<Object*> found = ListObjects(kinds);
    const std::string_view pattern = nameWildcard ? nameWildcard : "*";
    std::erase_if(found, [&](const Object* object) { return !MatchesWildcard(object->GetName(), pattern); });
    return found;
}

void Device::PrecacheShaders()
{
    Renderer* renderer = Renderer::Get();
    const ShaderDatabase& shaders = ShaderDatabase::Instance();
    for (const std::string& name : shaders.GetShaderNames())
    {
        if (renderer)
        {
            renderer->Precache(*shaders.Find(name));
        }
    }
}

bool Device::ReloadShaders()
{
    FlushQueuedDraws(); // with the old ones
    return ShaderDatabase::Instance().Load(mState->shaderFolder.c_str());
}

bool Device::IsShaderUsable(const char* name)
{
    const ShaderSource* source = ShaderDatabase::Instance().Find(name);
    Renderer* renderer = Renderer::Get();
    return source && (!renderer || renderer->HasProgram(*source));
}

void Device::PreloadResources()
{
    PrecacheShaders();
}

void Device::SendEvent(int) {}

void Device::LightToSH(const Math::Vector3f& direction, const Math::Vector3f& colour,
                       Math::Vector3f (&out)[9])
{
    ProjectLight(direction, colour, out);
}

bool Device::ShowsEvents() const
{
    return mState->renderer && mState->renderer->HasDebugGroups() && Renderer::Get();
}

void Device::BeginEvent(const char* label, uint32_t)
{
    if (ShowsEvents())
    {
        glPushDebugGroup(GL_DEBUG_SOURCE_APPLICATION, 0, -1, label ? label : "");
    }
}

void Device::EndEvent()
{
    if (ShowsEvents())
    {
        glPopDebugGroup();
    }
}

Texture* Device::CreateTexture()
{
    return new Texture;
}
Shader* Device::CreateShader()
{
    return new Shader;
}
VertexSet* Device::CreateVertexSet()
{
    return new VertexSet;
}
IndexSet* Device::CreateIndexSet()
{
    return new IndexSet;
}
OcclusionQuery* Device::CreateOcclusionQuery()
{
    return IsNull() ? nullptr : new OcclusionQuery;
}

bool Device::QueryCapability(int id, bool& out)
{
    out = id == 6;
    return out;
}

void Device::SetLockedMode(bool isLocked)
{
    mState->isLocked = isLocked;
}

bool Device::MayDraw() const
{
    return Fault::IsMainThread() && !mState->isLocked;
}

void Device::PushTransform(int kind)
{
    mState->pipeline.PushTransform(kind);
}
void Device::PopTransform(int kind)
{
    if (kind != WorldTransform)
    {
        FlushQueuedDraws();
    }
    mState->pipeline.PopTransform(kind);
}
void Device::SetTransform(int kind, const Math::Matrix4f& matrix)
{
    Assert(MayDraw());
    if (kind != WorldTransform)
    {
        FlushQueuedDraws();
    }
    mState->pipeline.SetTransform(kind, matrix);
}
Math::Matrix4f Device::GetTransform(int kind) const
{
    return mState->pipeline.GetTransform(kind);
}
void Device::MulTransform(int kind, const Math::Matrix4f& matrix)
{
    SetTransform(kind, Multiply(matrix, mState->pipeline.GetTransform(kind)));
}
void Device::PushTransforms(const Math::Matrix4f& projection, const Math::Matrix4f& view)
{
    for (const int kind : {ProjectionTransform, ViewTransform, WorldTransform})
    {
        PushTransform(kind);
    }
    SetTransform(ProjectionTransform, projection);
    SetTransform(ViewTransform, view);
    SetTransform(WorldTransform, Math::Identity4);
}
void Device::PopTransforms()
{
    for (const int kind : {WorldTransform, ViewTransform, ProjectionTransform})
    {
        PopTransform(kind);
    }
}

void Device::PushTechnique(Dictionary::Key key)
{
    mState->pipeline.PushTechnique(key);
}
void Device::PopTechnique()
{
    mState->pipeline.PopTechnique();
}
void Device::SetTechnique(Dictionary::Key key)
{
    mState->pipeline.SetTechnique(key);
}
void Device::ClearTechnique()
{
    mState->pipeline.SetTechnique({});
}
void Device::SetOption(Dictionary::Key option, Dictionary::Key value)
{
    mState->pipeline.SetOption(option, value);
}
void Device::ClearOption(Dictionary::Key option)
{
    mState->pipeline.ClearOption(option);
}
void Device::PushOption(Dictionary::Key option, Dictionary::Key value)
{
    mState->pipeline.PushOption(option, value);
}
void Device::PopOption(Dictionary::Key option)
{
    mState->pipeline.PopOption(option);
}

uint32_t Device::SetRenderState(int number, uint32_t value)
{
    Assert(number >= 0 && size_t(number) < mState->renderStates.size());
    const uint32_t before = std::exchange(mState->renderStates[size_t(number)], value);
    if (mState->renderer && before != value)
    {
        mState->renderer->SetSingleBone(mState->renderStates[SingleBone] == 1);
        mState->renderer->SetUnitStencil(mState->renderStates[UnitStencilMask],
                                         mState->renderStates[UnitStencilValue]);
    }
    return before;
}

void Device::SetGlobalVariable(Dictionary::Key name, int paramType, const void* data, int count)
{
    if (!mState->pipeline.HoldsVariable(name, ParamType(paramType), data, count))
    {
        FlushQueuedDraws();
        mState->pipeline.SetVariable(name, ParamType(paramType), data, count);
    }
}

float Device::GetGlobalFloat(Dictionary::Key name) const
{
    const PipelineState::Variable& variable = mState->pipeline.GetVariable(name);
    float value = 0;
    if (variable.type == ParamFloat && variable.count > 0)
    {
        std::memcpy(&value, variable.bytes.data(), sizeof value);
    }
    return value;
}

void Device::SetGlobalTexture(Dictionary::Key name, Texture* texture)
{
    const uint64_t handle = texture ? texture->GetHandle() : 0;
    SetGlobalVariable(name, ParamTexture, &handle);
}

void Device::SetShaderConstant(Dictionary::Key name, const float (&value)[4])
{
    SetGlobalVariable(name, ParamVector4f, value);
}

void Device::Record(const char* shader, int primitive, int vertices, int indices, int instances,
                    uint64_t tex0)
{
    DrawRecord record{shader, primitive, vertices, indices, instances, tex0, {}};
    for (const PipelineState::Switch& item : mState->pipeline.GetSwitches())
    {
        record.techniques.push_back(item.name);
    }
    mState->recorder->push_back(std::move(record));
}

void Device::ApplyBoxes()
{
    const State& state = *mState;
    state.renderer->SetViewport(GetBox(state.viewport, state.targetWidth, state.targetHeight));
    const Renderer::Box scissor = GetBox(state.scissor, state.targetWidth, state.targetHeight);
    state.renderer->SetScissor(IsWhole(state.scissor) ? nullptr : &scissor);
}

void Device::DrawFlat(const ShaderSource& shader, const RunTimeStruct::Buffer* parameters, Texture* texture,
                      int primitive, const Vertex* vertices, int count)
{
    Assert(MayDraw());
    if (count <= 0 || !vertices)
    {
        return;
    }
    State& state = *mState;
    state.stats.triangles += CountTriangles(primitive, count);
    state.stats.vertices += uint32_t(count);
    state.stats.dynamicVertices += uint32_t(count);
    state.stats.calls += !state.renderer;
    ++state.stats.userCalls;
    if (state.recorder)
    {
        static const RunTimeStruct::Ref tex0(Dictionary::Instance().GetKey("tex0"), 1,
                                             RunTimeStruct::GetTypeInfo_sp_Texture());
        uint64_t handle = texture ? texture->GetHandle() : 0;
        if (const void* value = !texture && parameters ? parameters->GetVoidPtr(tex0) : nullptr)
        {
            std::memcpy(&handle, value, sizeof(handle));
        }
        Record(shader.name.c_str(), primitive, count, 0, 1, handle);
    }
    if (Renderer* renderer = Renderer::Get())
    {
        ApplyBoxes();
        renderer->DrawVertices({shader, parameters, texture, primitive}, vertices, count);
    }
}

void Device::Draw(Texture* texture, int primitive, const Vertex* vertices, int count)
{
    DrawFlat(*mState->simple, nullptr, texture, primitive, vertices, count);
}

void Device::Draw(SimpleShader& shader, int primitive, const Vertex* vertices, int count)
{
    if (const ShaderSource* source = shader.GetShader().GetSource())
    {
        DrawFlat(*source, &shader.GetDataBuffer(), nullptr, primitive, vertices, count);
    }
}

DrawItem& Device::AcquireDrawItem()
{
    State& state = *mState;
    if (state.freeItems.empty())
    {
        return state.items.emplace_back();
    }
    DrawItem& item = *state.freeItems.back();
    state.freeItems.pop_back();
    return item;
}

void Device::SubmitDrawItem(DrawItem& item)
{
    Assert(MayDraw());
    State& state = *mState;
    state.freeItems.push_back(&item);
    const ShaderSource* shader = item.mShader ? item.mShader->GetSource() : nullptr;
    if (!shader || !item.mVertices)
    {
        return;
    }
    int first, vertices, indices = 0;
    item.mVertices->GetRange(first, vertices);
    if (item.mIndices)
    {
        item.mIndices->GetRange(first, indices);
    }
    const int instances = item.mInstances ? item.mInstances->GetVertexCount() : 1;
    const int drawn = item.mIndices ? indices : vertices;
    if (drawn <= 0 || instances <= 0)
    {
        return;
    }
    state.stats.triangles += CountTriangles(item.GetPrimitive(), drawn) * uint32_t(instances);
    state.stats.vertices += uint32_t(vertices);
    state.stats.skinnedVertices += shader->posed ? uint32_t(vertices) : 0;
    state.stats.calls += !state.renderer; // which counts its own
    if (state.recorder)
    {
        Record(shader->name.c_str(), item.GetPrimitive(), vertices, indices, instances, 0);
    }
    const bool hasQueuedDraws = state.renderer && state.renderer->HasQueuedDraws();
    if (Renderer* renderer = hasQueuedDraws ? state.renderer.get() : Renderer::Get())
    {
        if (!hasQueuedDraws) // they would have been drawn before a change
        {
            ApplyBoxes();
        }
        renderer->DrawSets({*shader, item.mParameters, nullptr, item.GetPrimitive(), item.mMemory},
                           *item.mVertices, item.mIndices, item.mSecond, item.mInstances);
    }
}

void Device::FlushQueuedDraws()
{
    if (mState->renderer && mState->renderer->HasQueuedDraws() && Renderer::Get())
    {
        mState->renderer->FlushQueuedDraws();
    }
}

bool Device::SubmitDrawItemRanges(DrawItem& item, Math::Vector3f* positions, int count)
{
    mState->freeItems.push_back(&item);
    return item.mVertices && PosePositions(*item.mVertices, *item.mParameters,
                                           mState->renderStates[SingleBone] == 1, positions, count);
}

bool Device::SubmitDrawItemTo(DrawItem& item, VertexSet& destination)
{
    mState->freeItems.push_back(&item);
    return item.mVertices && PoseVertices(*item.mVertices, *item.mParameters,
                                          mState->renderStates[SingleBone] == 1, destination);
}

bool Device::BeginTarget(const RenderTarget& target)
{
    Assert(MayDraw());
    State& state = *mState;
    const Texture* sized = nullptr;
    for (int i = 0; i < 5; ++i)
    {
        const Texture* texture = *GetTextures(target, i);
        if (texture && (!texture->GetDescription().renderTarget || texture->GetWidth() == 0 ||
                        target.level >= texture->GetLevelCount() ||
                        (sized && (sized->GetWidth() != texture->GetWidth() ||
                                   sized->GetHeight() != texture->GetHeight()))))
        {
            return false;
        }
        sized = texture ? texture : sized;
    }
    Renderer* renderer = Renderer::Get();
    if (!sized || target.level < 0 ||
        (renderer &&
         !renderer->BindTarget({{target.colour[0], target.colour[1], target.colour[2], target.colour[3]},
                                target.depth,
                                target.level,
                                target.face})))
    {
        return false;
    }
    state.target = target;
    state.targetWidth = std::max(1, sized->GetWidth() >> target.level);
    state.targetHeight = std::max(1, sized->GetHeight() >> target.level);
    state.viewport = state.scissor = {0, 1, 0, 1};
    if (renderer && target.clearFlags)
    {
        renderer->Clear(target.clearFlags, target.clear, 1, 0);
    }
    return true;
}

Device::TargetState Device::SaveTargets()
{
    const State& state = *mState;
    TargetState saved{state.target, {}, state.viewport, state.scissor};
    for (int i = 0; i < 5; ++i)
    {
        const Texture* texture = *GetTextures(state.target, i);
        saved.handles[i] = texture ? texture->GetHandle() : 0;
    }
    return saved;
}

void Device::RestoreTargets(const TargetState& saved)
{
    State& state = *mState;
    bool isTexture = false;
    for (int i = 0; i < 5; ++i)
    {
        const Texture* texture = *GetTextures(saved.target, i);
        if (texture && FindObject(saved.handles[i]) != texture)
        {
            isTexture = false; // it has been deleted: the screen takes its place
            break;
        }
        isTexture |= texture != nullptr;
    }
    RenderTarget target = saved.target;
    target.clearFlags = 0;
    if (!isTexture || !BeginTarget(target))
    {
        state.target = {};
        state.targetWidth = int(state.mode.width);
        state.targetHeight = int(state.mode.height);
        if (Renderer* renderer = Renderer::Get())
        {
            renderer->BindTarget({});
        }
    }
    state.viewport = saved.viewport;
    state.scissor = saved.scissor;
}

void Device::GetTargetSize(int& width, int& height) const
{
    width = mState->targetWidth;
    height = mState->targetHeight;
}

void Device::SetViewport(const MathPrim::Rect2f& rectangle)
{
    FlushQueuedDraws();
    mState->viewport = rectangle;
}
MathPrim::Rect2f Device::GetViewport() const
{
    return mState->viewport;
}
void Device::SetScissor(const MathPrim::Rect2f& rectangle)
{
    FlushQueuedDraws();
    mState->scissor = rectangle;
}
MathPrim::Rect2f Device::GetScissor() const
{
    return mState->scissor;
}

bool Device::CopyBackBuffer(Texture& destination, const Texture::Region& from, const Texture::Region& to)
{
    Renderer* renderer = Renderer::Get();
    return renderer && renderer->CopyBackBuffer(destination, from, to);
}

bool Device::ReadBackBuffer(std::vector<uint32_t>& argb, int& width, int& height)
{
    Renderer* renderer = Renderer::Get();
    if (!renderer)
    {
        return false;
    }
    width = int(mState->mode.width);
    height = int(mState->mode.height);
    argb.resize(size_t(width) * size_t(height));
    return renderer->ReadBackBuffer(argb.data());
}

bool Device::IsInScene() const
{
    return mState->inFrame;
}

void Device::SetRecorder(std::vector<DrawRecord>* recorder)
{
    mState->recorder = recorder;
}
}
