/*
 * Passes voice control on to the service and works out what to show for a user from the mutes kept
 * in mPeers and the service's word on who talks.
 */
#include "net/features/account/VoiceInternal.h"

#include "net/online/Requests.h"
#include "net/online/Services.h"

namespace Net
{

void VoiceInternal::StartVoice()
{
    StartRequest(mService.CreateStartAsync());
}

void VoiceInternal::StopVoice()
{
    // Peers go before the service stops, and one that it does not drop keeps its entry and its
    // mutes.
    for (const UserId user : mService.GetPeersToDrop())
    {
        if (mService.DropPeer(user))
        {
            mPeers.erase(user);
        }
    }
    mService.Stop();
}

VoiceInterface::VoiceState VoiceInternal::GetVoiceState(UserId user) const
{
    // Muting is tested first, so a muted user who talks still shows as Muted.
    if (GetMuteState(user) != MuteState::Heard)
    {
        return VoiceState::Muted;
    }
    if (!HasVoice(user))
    {
        return VoiceState::NoVoice;
    }
    if (IsTalking(user))
    {
        return VoiceState::Talking;
    }
    return VoiceState::Silent;
}

bool VoiceInternal::IsTalking(UserId user) const
{
    return mService.IsTalking(user);
}

VoiceInterface::MuteState VoiceInternal::GetMuteState(UserId user) const
{
    const auto found = mPeers.find(user);
    // A user without an entry gets a default Peer and counts as Heard.
    const Peer peer = found == mPeers.end() ? Peer() : found->second;
    if (peer.isMutedByService)
    {
        return MuteState::MutedByService;
    }
    if (peer.isMutedByUser)
    {
        return MuteState::MutedByUser;
    }
    return MuteState::Heard;
}

void VoiceInternal::SetMuted(UserId user, bool muted)
{
    // Unknown users are passed over, and an unchanged value is not sent again.
    if (const auto found = mPeers.find(user); found != mPeers.end() && found->second.isMutedByUser != muted)
    {
        mService.SetMuted(user, muted);
        found->second.isMutedByUser = muted;
    }
}

bool VoiceInternal::Step()
{
    mService.Update();
    return true;
}

}
