#pragma once

#include "net/core/Memory.h"
#include "net/core/UserId.h"

namespace Net
{

/// Reports which users talk and are muted. The game has no voice service, so no user ever talks.
class VoiceInterface : public NetworkMemoryPool
{
public:
    enum class VoiceState
    {
        NoVoice = 0,
        Silent = 1,
        Talking = 2,
        Muted = 3
    };
    enum class MuteState
    {
        Heard = 0,
        MutedByService = 1,
        MutedByUser = 2
    };

    virtual ~VoiceInterface() = default;

    virtual void StartVoice() = 0;
    virtual void StopVoice() = 0;

    virtual VoiceState GetVoiceState(UserId user) const = 0;
    virtual bool IsTalking(UserId user) const = 0;
    virtual bool HasVoice(UserId user) const = 0;
    virtual MuteState GetMuteState(UserId user) const = 0;
    virtual void SetMuted(UserId user, bool muted) = 0;
};

}
