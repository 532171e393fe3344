#pragma once

#include <cstdint>

#include "match/lockstep/SyncCommand.h"

/// One entry of a replay.
struct PlaybackRecord
{
    enum Kind : uint32_t
    {
        Frame = 0,
        GameObjCommand = 1
    };

    uint32_t kind = Frame;
    SyncCommand frame;
    RecordedGameObjCommand gameObjCommand;
};

/// A replay that is being played back.
class PlaybackStream
{
public:
    static constexpr int32_t NetworkedMatch = 11;

    virtual ~PlaybackStream() = default;

    /// False when there are no more.
    virtual bool ReadNext(PlaybackRecord& out) = 0;
    virtual void ResetPlayback() = 0;

    /// NetworkedMatch, or 0.
    virtual int32_t GetOrigin() const = 0;
};
