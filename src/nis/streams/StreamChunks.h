#pragma once

#include "nis/playback/Stream.h"

/// Pieces that the chunks of several kinds of stream are made of.
namespace NIS
{
/// Streams from this version on keep controllers; older ones keep a list of channels.
inline constexpr uint32_t StreamVersion = 2000;

/// Of the chunks within a stream's, unless they have their own.
inline constexpr uint32_t PartVersion = 1000;

/// The next chunks become the channels from `first` to before `end`. A controller of an unfit kind counts as
/// a missing one when the stream plays.
void LoadControllers(Chunky& in, StreamInfo& info, uint32_t first, uint32_t end);

/// The rest of a placed stream behind the info's own values: its controllers, the end of the info's chunk,
/// the channel lists, and the end of the stream's chunk.
void SavePlacedRest(Chunky& out, const Stream& stream);
void LoadPlacedRest(Chunky& in, Stream& stream);

/// Older lists keep the position under key index 0 and the rotation under 1.
void BindTransformChannels(const ChannelList& list, const Stream& stream);
}
