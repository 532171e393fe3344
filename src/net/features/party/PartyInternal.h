/*
 * Declares the entry point to the parties, which callers address by PartyKey. A key must be
 * registered before it can host or join. HostParty, JoinParty and LeaveParty only start jobs, so
 * progress is read afterwards through questions such as IsBusy and IsConnected. Step and
 * OnMessageEvent drive the contexts from outside, with no key involved.
 */
#pragma once

#include <memory>
#include <vector>

#include "net/core/AsyncJob.h"
#include "net/features/party/PartyContext.h"

namespace Net
{

/// Keeps one context for each registered key, and forwards each request to the context of its key.
class PartyInternal : public PartyInterface, public AsyncJob, private MessageListener
{
public:
    explicit PartyInternal(const PartyContext::Neighbours& neighbours);
    ~PartyInternal() override;

    void RegisterParty(PartyKey key) override;
    // Removes the peers of the party as well, without a call to LeaveParty.
    void UnregisterParty(PartyKey key) override;
    void GetPartyKeys(std::vector<PartyKey>& keys) override;

    // False if the key is unknown, a party already exists or the job couldn't be started.
    bool HostParty(PartyKey key, uint32_t maxPlayers) override;
    bool JoinParty(PartyKey key, uint64_t sessionId, const std::string& hostUrl,
                   const std::vector<UserId>& group) override;
    void LeaveParty(PartyKey key) override;

    void SendText(PartyKey key, const std::u16string& text) override;
    void SendData(PartyKey key, const ByteVector& data) override;

    bool GetPartyInfo(PartyKey key, PartyInfo& party) override;
    bool GetPlayers(PartyKey key, std::vector<PartyPlayer>& players) override;
    bool GetPlayer(PartyKey key, UserId user, PartyPlayer& player) override;
    bool GetStation(PartyKey key, StationId id, PartyStation& station) override;
    bool GetStationOfPlayer(PartyKey key, UserId user, PartyStation& station) override;
    bool GetLocalStation(PartyKey key, PartyStation& station) override;

    void KickStation(PartyKey key, StationId station, uint32_t reason, const std::string& message) override;
    void SetMaxPlayers(PartyKey key, uint32_t count) override;
    // A null customData leaves the slot's own data as it is.
    SlotInfo::Type SetSlotState(PartyKey key, uint32_t slot, SlotInfo::Type state, uint8_t team,
                                const ByteVector* customData) override;
    void RequestSlot(PartyKey key, UserId user, uint32_t slot, uint8_t team,
                     const ByteVector& customData) override;
    void ReplySwapSlot(PartyKey key, uint32_t request, SwapReply reply) override;

    // Also true for a key that isn't registered, because all three questions then answer no.
    bool IsIdle(PartyKey key) override { return !IsBusy(key) && !IsConnected(key) && !IsLeaving(key); }
    bool IsBusy(PartyKey key) override;
    bool IsConnected(PartyKey key) override;
    bool IsLeaving(PartyKey key) override;
    bool IsHost(PartyKey key) override;

    bool Step() override;

    /// Null for a key that isn't registered. Hold it while you use it: a listener may unregister the key.
    std::shared_ptr<PartyContext> FindContext(PartyKey key) const;

private:
    void OnMessageEvent(const MessageEvent& event) override;

    // RegisterParty passes this on to each new context.
    const PartyContext::Neighbours mNeighbours;
    // Shared, so that a context found by FindContext outlives its removal from this list while
    // somebody holds it.
    std::vector<std::shared_ptr<PartyContext>> mContexts; // oldest first
};

}
