/*
 * Declares the voice feature, a job whose Step keeps the service updated.
 */
#pragma once

#include <map>

#include "net/core/AsyncJob.h"
#include "net/features/VoiceInterface.h"

namespace Net
{

class VoiceService;

class VoiceInternal : public VoiceInterface, public AsyncJob
{
public:
    explicit VoiceInternal(VoiceService& service) : AsyncJob("VoiceInternal"), mService(service) {}

    void StartVoice() override;
    void StopVoice() override;
    VoiceState GetVoiceState(UserId user) const override;
    bool IsTalking(UserId user) const override;
    bool HasVoice(UserId) const override { return true; }
    MuteState GetMuteState(UserId user) const override;
    void SetMuted(UserId user, bool muted) override;

    bool Step() override;

private:
    struct Peer
    {
        // Two flags, so that lifting the user's mute leaves one by the service standing.
        bool isMutedByUser = false, isMutedByService = false;
    };

    VoiceService& mService;
    // SetMuted changes entries found here but does not add any.
    std::map<UserId, Peer> mPeers; // a voice service would bring them
};

}
