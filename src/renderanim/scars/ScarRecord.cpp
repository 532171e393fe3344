#include "renderanim/scars/ScarRecord.h"

#include <algorithm>

#include "kits/core/Attributes.h"
#include "kits/draw/VertexSet.h"
#include "kits/host/Time.h"
#include "renderanim/scars/ScarManager.h"

namespace ra::ObjectScar
{
namespace
{
constexpr int FirstLayerComponent = sp::ComponentTexCoord0 + 4;
constexpr float SmallestPriority = 0.001f;
}

MeshScarData::MeshScarData(Mesh& mesh, sp::VertexSet& source, MeshInstance& instance)
    : mMesh(&mesh), mSource(&source), mInstance(&instance)
{}

MeshScarData::MeshScarData(MeshScarData&&) noexcept = default;

MeshScarData::~MeshScarData() = default;

void MeshScarData::MakeEmptyStream()
{
    sp::VertexSet::ComponentList list;
    for (int layer = 0; layer < LayerCount; ++layer)
    {
        list.Add(sp::VertexComponent(FirstLayerComponent + layer), sp::TypeFloat4);
    }
    mStream = std::make_unique<sp::VertexSet>();
    mStream->Create(list, sp::UsageStatic, mSource->GetVertexCount());
    mStream->SetName("Object scars");
    mStream->AlignRange(*mSource);
}

void MeshScarData::Reset()
{
    for (BitArray& layer : mLayers)
    {
        layer = BitArray(uint32_t(mSource->GetVertexCount()));
    }
    if (mStream)
    {
        MakeEmptyStream();
    }
    mIsDirty = false;
}

void MeshScarData::DeleteStream()
{
    mStream.reset();
}

int MeshScarData::TakeLayer(const BitArray& marks)
{
    if (!mStream || mStream->GetVertexCount() != mSource->GetVertexCount())
    {
        DeleteStream();
        Reset();
        MakeEmptyStream();
    }
    for (int layer = 0; layer < LayerCount; ++layer)
    {
        if (mLayers[layer].Intersects(marks))
        {
            continue;
        }
        for (uint32_t vertex = 0; vertex < marks.GetSize(); ++vertex)
        {
            mLayers[layer].Set(vertex, mLayers[layer].Get(vertex) || marks.Get(vertex));
        }
        return layer;
    }
    return -1;
}

void MeshScarData::Write(int layer, uint32_t vertex, const Math::Vector4f& coordinates)
{
    mStream->WriteArray(sp::VertexComponent(FirstLayerComponent + layer), &coordinates, int(vertex), 1);
}

uint32_t MeshScarData::GetMemory() const
{
    return mStream ? uint32_t(mStream->GetVertexCount() * mStream->GetByteStride()) : 0;
}

Record::Record(Manager& manager, Owner& owner, const KeyValueContainer* attributes)
    : mManager(&manager), mOwner(owner), mAttributes(attributes), mLastSeen(Plat::Time::GetTimeMilliseconds())
{
    if (const float priority = attributes ? attributes->Retrieve("OS_Priority") : 0;
        priority > SmallestPriority)
    {
        mPriorityScale = 1 / priority;
    }
}

Record::~Record()
{
    if (mManager)
    {
        mManager->RemoveRecord(*this);
    }
}

void Record::MarkActive()
{
    mIsActive = true;
    Touch();
}

void Record::Touch()
{
    if (mIsActive)
    {
        mLastSeen = Plat::Time::GetTimeMilliseconds();
    }
}

uint32_t Record::GetMemory() const
{
    uint32_t bytes = 0;
    for (const MeshScarData& data : mMeshes)
    {
        bytes += data.GetMemory();
    }
    return bytes;
}

// By instance, not by mesh: the wheels of a vehicle share one mesh, and not their scars.
MeshScarData* Record::FindMeshData(const MeshInstance* instance)
{
    const auto found = std::ranges::find_if(
        mMeshes, [&](const MeshScarData& data) { return &data.GetInstance() == instance; });
    return found == mMeshes.end() ? nullptr : &*found;
}

void Record::CreateMeshScarData(Mesh& mesh, sp::VertexSet& vertices, MeshInstance& instance)
{
    if (!FindMeshData(&instance))
    {
        mMeshes.emplace_back(mesh, vertices, instance);
    }
}

void Record::AddScarInstance(const ScarHit& hit, const ScarTarget& target)
{
    mScars.push_back({&hit, target.instance});
}

bool Record::NeedsRebuild() const
{
    return mNeedsRebuild || std::ranges::any_of(mMeshes, &MeshScarData::IsDirty);
}

void Record::Clear()
{
    mScars.clear();
    mHits.clear();
    mNeedsRebuild = false;
    for (MeshScarData& data : mMeshes)
    {
        data.Reset();
    }
}

bool AreScarsRefused(const KeyValueContainer* attributes)
{
    return attributes && attributes->Retrieve("NoScar") == 1.0f;
}
}
