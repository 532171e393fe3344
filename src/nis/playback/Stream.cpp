#include "nis/playback/Stream.h"

#include "kits/fault/Assert.h"
#include "kits/vault/Chunky.h"
#include "nis/playback/StreamKind.h"

namespace NIS
{
StreamInfo& StreamInfo::operator=(const StreamInfo& other)
{
    mName = other.mName;
    return *this;
}

void StreamInfo::CopyFrom(const StreamInfo& other, CopyMode mode)
{
    if (other.GetKind() != GetKind() || &other == this)
    {
        return;
    }
    CopyFields(other);
    const bool keepIds = mode == KeepIds;
    for (size_t i = 0; i < mControllers.size(); ++i)
    {
        const Controller* source = other.mControllers[i].get();
        mControllers[i] =
            source ? ControllerTable::CloneController(*source, keepIds,
                                                      keepIds ? source->GetId() : ControllerTable::TakeId())
                   : nullptr;
    }
}

void StreamInfo::SetSlot(uint32_t channel, std::unique_ptr<Controller> controller)
{
    Assert(channel < mControllers.size());
    mControllers[channel] = std::move(controller);
}

const Channel* StreamInfo::FindChannel(uint32_t channel, EventKind kind) const
{
    const Controller* controller = GetSlot(channel);
    const Channel* events = controller ? controller->GetChannel() : nullptr;
    return events && events->GetKind() == kind ? events : nullptr;
}

Channel::Keys StreamInfo::GetEvents(uint32_t channel, EventKind kind) const
{
    const Channel* events = FindChannel(channel, kind);
    return events ? events->GetKeys() : Channel::Keys();
}

void StreamInfo::SaveControllers(Chunky& out) const
{
    for (const std::unique_ptr<Controller>& controller : mControllers)
    {
        if (controller)
        {
            controller->Save(out);
        }
    }
}

Stream::Stream(uint32_t id, bool isPlaced)
    : mId(id), mChannelLists(isPlaced ? std::make_unique<StreamContainer>() : nullptr)
{}

TransformController* Stream::GetTransformController() const
{
    return mChannelLists ? GetInfo().GetSlot<TransformController>(0) : nullptr;
}

void Stream::SetTransformController(std::unique_ptr<TransformController> controller)
{
    if (controller && mChannelLists)
    {
        GetInfo().SetSlot(0, std::move(controller));
    }
}

void Stream::GetMemoryStats(MemoryStats& stats) const
{
    stats.kind = GetKeyDictionary().GetString(GetKind());
    stats.name = GetInfo().GetName();
    stats.bytes += sizeof(Stream) + GetInfo().GetSize() + (mChannelLists ? sizeof(StreamContainer) : 0);
}

StreamInstance::~StreamInstance()
{
    Notify(&IStreamInstanceObserver::OnInstanceDestroyed, this);
}

void StreamInstance::GetMemoryStats(MemoryStats& stats) const
{
    stats.name = mStream.GetInfo().GetName();
    stats.bytes += sizeof(StreamInstance);
}

std::unique_ptr<Stream> StreamFactory::CreateStream(uint32_t id, const StreamBlueprint& blueprint) const
{
    if (blueprint.GetKind() != GetKind())
    {
        return nullptr;
    }
    std::unique_ptr<Stream> stream = NewStream(id);
    stream->GetInfo().CopyFrom(*blueprint.info, StreamInfo::KeepIds);
    if (StreamContainer* lists = stream->GetChannelLists())
    {
        *lists = blueprint.channelLists;
    }
    return stream;
}

std::unique_ptr<Stream> StreamFactory::CloneStream(uint32_t id, const Stream& stream) const
{
    if (stream.GetKind() != GetKind())
    {
        return nullptr;
    }
    std::unique_ptr<Stream> copy = NewStream(id);
    copy->GetInfo().CopyFrom(stream.GetInfo(), StreamInfo::FreshIds);
    return copy;
}

std::unique_ptr<StreamBlueprint> StreamFactory::CreateBlueprint(const Stream& stream) const
{
    if (stream.GetKind() != GetKind())
    {
        return nullptr;
    }
    auto blueprint = std::make_unique<StreamBlueprint>();
    blueprint->info = NewInfo();
    blueprint->info->CopyFrom(stream.GetInfo(), StreamInfo::KeepIds);
    if (const StreamContainer* lists = stream.GetChannelLists())
    {
        blueprint->channelLists = *lists;
    }
    return blueprint;
}

void WriteStreamId(Chunky& out, const Stream& stream)
{
    out.WriteDataChunk(DataChunkId, 1000);
    out.WriteU32(stream.GetId());
    out.PopChunk();
}

uint32_t ReadStreamId(Chunky& in)
{
    in.ReadDataChunk(DataChunkId, 1000);
    const uint32_t id = in.ReadU32();
    in.PopChunk();
    return id;
}
}
