#include "nis/streams/StreamChunks.h"

#include "kits/vault/Chunky.h"
#include "nis/curves/ControllerTable.h"

namespace NIS
{
void LoadControllers(Chunky& in, StreamInfo& info, uint32_t first, uint32_t end)
{
    for (uint32_t channel = first; channel < end; ++channel)
    {
        info.SetSlot(channel, ControllerTable::Load<Controller>(in));
    }
}

void SavePlacedRest(Chunky& out, const Stream& stream)
{
    stream.GetInfo().SaveControllers(out);
    out.PopChunk();
    stream.GetChannelLists()->Save(out);
    out.PopChunk();
}

void LoadPlacedRest(Chunky& in, Stream& stream)
{
    LoadControllers(in, stream.GetInfo(), 0, stream.GetInfo().GetControllerCount());
    in.PopChunk();
    stream.GetChannelLists()->Load(in);
    in.PopChunk();
}

void BindTransformChannels(const ChannelList& list, const Stream& stream)
{
    const TransformController& transform = *stream.GetTransformController();
    BindVectorChannels(list, 0, transform.GetPosition());
    BindVectorChannels(list, 1, transform.GetRotation());
}
}
