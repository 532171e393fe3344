#include "fx/render/FXRender.h"

#include <cstring>

#include "fx/render/FXShader.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "renderanim/model/RenderModelInstance.h"

namespace
{
sp::VertexSet::ComponentList GetBatchComponents()
{
    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    list.Add(sp::ComponentNormal, sp::TypeFloat3);
    list.Add(sp::ComponentDiffuse, sp::TypeByte4);
    int component = sp::ComponentTexCoord0;
    for (const sp::DataType type :
         {sp::TypeFloat2, sp::TypeFloat2, sp::TypeFloat2, sp::TypeFloat4, sp::TypeFloat4, sp::TypeFloat3})
    {
        list.Add(sp::VertexComponent(component++), type);
    }
    return list;
}

Dictionary::Key MakeTechniqueName(size_t flags)
{
    constexpr const char* words[] = {"_lit", "_nodepth", "_uwrap", "_low", "_med", "_high", "_ultra"};
    std::string name = "default";
    for (size_t bit = 0; bit < std::size(words); ++bit)
    {
        name += flags >> bit & 1 ? words[bit] : "";
    }
    return KeyOf(name);
}
}

void FXRender::Create()
{
    if (sp::Device* device = sp::Device::Instance(); device && !sInstance)
    {
        sInstance = new FXRender(*device);
    }
}

void FXRender::Destroy()
{
    delete std::exchange(sInstance, nullptr);
}

FXRender::FXRender(sp::Device& device)
    : mDevice(device), mTriangleChannel(StatGraph::ChannelCreate("fx_TriNum")),
      mBatchChannel(StatGraph::ChannelCreate("fx_BatchNum")),
      mObjectChannel(StatGraph::ChannelCreate("fx_ObjectNum")),
      mDebugShader(new FXShader(KeyOf("fxshader_debug")))
{
    CreateBuffers();
    SetSunDirection({0, -1, 0});
    SetSunColour({1, 1, 1});
    SetAmbientColour({0.5f, 0.5f, 0.5f});
    SetLightMultiplier(1);
    SetLightAddition(0);
    SetHalfTexelSize(0);
    for (size_t flags = 0; flags < mTechniques.size(); ++flags)
    {
        mTechniques[flags] = MakeTechniqueName(flags);
    }
    RefreshCamera();
}

FXRender::~FXRender()
{
    StatGraph::ChannelDestroy(mTriangleChannel);
    StatGraph::ChannelDestroy(mBatchChannel);
    StatGraph::ChannelDestroy(mObjectChannel);
    mTemporaryVertices->Unlock();
    mTemporaryIndices->Unlock();
}

void FXRender::CreateBuffers()
{
    mDeviceVertices.reset(mDevice.CreateVertexSet());
    mTemporaryVertices.reset(mDevice.CreateVertexSet());
    mDeviceIndices.reset(mDevice.CreateIndexSet());
    mTemporaryIndices.reset(mDevice.CreateIndexSet());
    if (!mDeviceVertices->Create(GetBatchComponents(), sp::UsageDynamic, VertexCapacity) ||
        !mTemporaryVertices->Create(GetBatchComponents(), sp::UsageMemory, VertexCapacity) ||
        !mDeviceIndices->Create(sp::UsageDynamic, IndexCapacity) ||
        !mTemporaryIndices->Create(sp::UsageMemory, IndexCapacity))
    {
        dbFatal(__FILE__, __LINE__, "Unable to allocate buffer for the vertex buffer.");
    }
    mDeviceVertices->SetName("FX batched vertex buffer");
    mTemporaryVertices->SetName("FX batched temporary vertex buffer");
    mDeviceIndices->SetName("FX batched index buffer");
    mTemporaryIndices->SetName("FX batched temporary index buffer");

    // The temporary sets are never drawn, so they can stay locked.
    Assert(mTemporaryVertices->GetByteStride() == sizeof(FXBatchVertex));
    mVertices = static_cast<FXBatchVertex*>(mTemporaryVertices->Lock(sp::LockReadWrite));
    mIndices = mTemporaryIndices->Lock(sp::LockWrite);
}

// The batch -------------------------------------------------------------------------------------------------

void FXRender::SetShader(FXShader* shader)
{
    AssertMainThread();
    if (shader && mShader && (shader == mShader || (shader->IsShareable() && mShader->IsShareable())))
    {
        return;
    }
    Flush();
    mShader = shader;
    if (shader)
    {
        RefreshCamera();
    }
}

void FXRender::ChangeTechnique(uint32_t flags)
{
    Assert(flags < mTechniques.size());
    Flush();
    if (mTechnique != 0)
    {
        mDevice.PopTechnique();
    }
    mTechnique = flags;
    if (mTechnique != 0)
    {
        mDevice.PushTechnique(mTechniques[flags]);
    }
}

void FXRender::SetFidelity(int fidelity)
{
    Assert(fidelity >= 0 && fidelity <= 3);
    mFidelity = fidelity;
}

void FXRender::Flush()
{
    const int vertexCount = std::exchange(mVertexCount, 0), indexCount = std::exchange(mIndexCount, 0);
    mStripLength = 0;
    if (indexCount == 0)
    {
        return;
    }
    ++mCounters.batches;
    mCounters.triangles += indexCount / 3;
    sp::Shader* shader = (mUsesDebugShader ? mDebugShader.Get() : mShader)->GetDeviceShader();
    if (!shader)
    {
        return;
    }

    mDeviceVertices->SetVertexCount(vertexCount);
    mDeviceVertices->CopyBuffer(mVertices, vertexCount * int(sizeof(FXBatchVertex)));
    mDeviceIndices->SetCount(indexCount);
    mDeviceIndices->SetIndecies(0, indexCount, mIndices);
    mDeviceIndices->SetPrimitive(mPrimitive == Lines ? sp::DrawLines : sp::DrawTriangles);
    mShader->CopyVariablesTo(mParameters);
    sp::DrawItem& item = mDevice.AcquireDrawItem();
    item.Setup(mDeviceVertices.get(), mDeviceIndices.get(), shader, mParameters, 0, 0, sp::DrawTriangles);
    mDevice.SubmitDrawItem(item);
}

void FXRender::EndBatch()
{
    AssertMainThread();
    SetShader(nullptr);
    EndTechnique();
}

void FXRender::BeginScreenSpace(ScreenFog fog)
{
    Flush();
    mDevice.PushTransforms(Math::Identity4, Math::Identity4);
    mDevice.PushOption(KeyOf("FOW"), KeyOf(fog == ScreenFog::None ? "off" : "bynormal"));
}

void FXRender::EndScreenSpace()
{
    Flush();
    mDevice.PopOption(KeyOf("FOW"));
    mDevice.PopTransforms();
}

void FXRender::RefreshCamera()
{
    const Math::Matrix4f view = mDevice.GetTransform(sp::ViewTransform);
    const Math::Vector4f* row = view.row;
    const Math::Vector3f right{row[0].x, row[1].x, row[2].x}, up{row[0].y, row[1].y, row[2].y},
        forward{row[0].z, row[1].z, row[2].z};
    mCamera = {Math::Normalize(right),
               Math::Normalize(up),
               Math::Normalize(forward),
               -(right * row[3].x + up * row[3].y + forward * row[3].z),
               {{right, -forward, up}}};
}

// Geometry --------------------------------------------------------------------------------------------------

bool FXRender::MakeRoom(Primitive kind, int vertexCount, int indexCount)
{
    if (!mShader || vertexCount >= VertexCapacity || indexCount >= IndexCapacity)
    {
        return false;
    }
    if (kind != mPrimitive || mVertexCount + vertexCount > VertexCapacity ||
        mIndexCount + indexCount > IndexCapacity)
    {
        Flush();
        mPrimitive = kind;
    }
    return true;
}

bool FXRender::BeginPrimitive(Primitive kind, int vertexCount, int indexCount)
{
    mStripLength = 0;
    return MakeRoom(kind, vertexCount, indexCount);
}

/// Counted from the vertex that comes next.
void FXRender::AddIndices(std::initializer_list<int> offsets)
{
    if (mIndexCount + int(offsets.size()) > IndexCapacity)
    {
        return;
    }
    for (const int offset : offsets)
    {
        mIndices[mIndexCount++] = uint16_t(mVertexCount + offset);
    }
}

void FXRender::AddStripVertex(const FXBatchVertex& vertex)
{
    if (!mShader || mVertexCount == VertexCapacity)
    {
        return;
    }
    if (mPrimitive == Lines && mStripLength >= 1)
    {
        AddIndices({-1, 0});
    }
    else if (mPrimitive == Triangles && mStripLength >= 2)
    {
        mStripLength % 2 ? AddIndices({-1, -2, 0}) : AddIndices({-2, -1, 0});
    }
    ++mStripLength;
    mVertices[mVertexCount++] = vertex;
}

void FXRender::AddStripTriple(const FXBatchVertex (&section)[3])
{
    if (!mShader || mVertexCount + 3 > VertexCapacity)
    {
        return;
    }
    if (mPrimitive == Triangles && mStripLength >= 1)
    {
        AddIndices({-3, -2, 0, 0, -2, 1, -2, -1, 1, 1, -1, 2});
    }
    ++mStripLength;
    std::memcpy(mVertices + mVertexCount, section, sizeof(section));
    mVertexCount += 3;
}

bool FXRender::AddIndexed(std::span<const FXBatchVertex> vertices, std::span<const uint16_t> indices)
{
    if (!MakeRoom(Triangles, int(vertices.size()), int(indices.size())))
    {
        return false;
    }
    uint16_t* out = mIndices + mIndexCount;
    for (const uint16_t index : indices)
    {
        *out++ = uint16_t(mVertexCount + index);
    }
    std::memcpy(mVertices + mVertexCount, vertices.data(), vertices.size_bytes());
    mIndexCount += int(indices.size());
    mVertexCount += int(vertices.size());
    return true;
}

void FXRender::AddQuadIndices(const FXBatchVertex (&corners)[4])
{
    static constexpr uint16_t indices[] = {0, 1, 2, 2, 1, 3};
    AddIndexed(corners, indices);
}

void FXRender::AddFan(const FXBatchVertex (&vertices)[5])
{
    static constexpr uint16_t indices[] = {0, 1, 3, 0, 2, 1, 0, 4, 2, 0, 3, 4};
    AddIndexed(vertices, indices);
}

void FXRender::DrawModelInstance(const Math::Matrix43f& transform, ra::RenderModelInstance& instance)
{
    SetShader(nullptr);
    const sp::TransformScope place(mDevice, sp::WorldTransform);
    mDevice.MulTransform(sp::WorldTransform, Matrix4::FromMatrix43(transform));
    instance.Render();
}

// Light -----------------------------------------------------------------------------------------------------

void FXRender::SetSunDirection(const Math::Vector3f& direction)
{
    const Math::Vector3f unit = Math::Normalize(direction);
    mDevice.SetGlobalVariable(KeyOf("fxlight_sunDirection"), sp::ParamVector3f, &unit);
}

void FXRender::SetSunColour(const Math::Vector3f& colour)
{
    mDevice.SetGlobalVariable(KeyOf("fxlight_sunColour"), sp::ParamVector3f, &colour);
}

void FXRender::SetAmbientColour(const Math::Vector3f& colour)
{
    mDevice.SetGlobalVariable(KeyOf("fxlight_ambColour"), sp::ParamVector3f, &colour);
}

void FXRender::SetLightMultiplier(float factor)
{
    mDevice.SetGlobalVariable(KeyOf("fxlight_multiplier"), sp::ParamFloat, &factor);
}

void FXRender::SetLightAddition(float amount)
{
    mDevice.SetGlobalVariable(KeyOf("fxlight_addition"), sp::ParamFloat, &amount);
}

void FXRender::SetHalfTexelSize(float size)
{
    const float rest = 1 - size;
    mDevice.SetGlobalVariable(KeyOf("halfTexelSize"), sp::ParamFloat, &size);
    mDevice.SetGlobalVariable(KeyOf("oneMinusHalfTexelSize"), sp::ParamFloat, &rest);
}

void FXRender::ResetFrameStats()
{
    StatGraph::ChannelSubmit(mTriangleChannel, float(mCounters.triangles));
    StatGraph::ChannelSubmit(mBatchChannel, float(mCounters.batches));
    StatGraph::ChannelSubmit(mObjectChannel, float(mCounters.objects));
    mCounters = {.objectsBefore = mCounters.objects};
}
