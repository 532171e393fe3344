/*
 * Looks up the context for a key and passes the call on to it. Hosting, joining and leaving only
 * start a job, so their outcome comes later; the other requests go straight to the context, and an
 * unknown key makes them do nothing. The questions fill their output with defaults when nothing is
 * found and say so in the return value. Step and OnMessageEvent serve the contexts without a key,
 * and loop over a copy of mContexts because what they set off may register or unregister a party.
 */
#include "net/features/party/PartyInternal.h"

#include <algorithm>

#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/MessageInternal.h"
#include "net/features/party/PartyJobs.h"
#include "net/online/Requests.h"

namespace Net
{

namespace
{
/// When the party or record is missing, the caller gets a default record.
bool HandOut(const std::optional<PartyStation>& found, PartyStation& station)
{
    station = found.value_or(PartyStation());
    return found.has_value();
}
}

PartyInternal::PartyInternal(const PartyContext::Neighbours& neighbours)
    : AsyncJob("PartyInternal"), MessageListener(PartyMessage::Channel), mNeighbours(neighbours)
{
    // Made before there is any context that could send on it, and kept until the destructor.
    mNeighbours.messages.CreateChannel(PartyMessage::Channel, true, true);
    dbTimeStampedTracefAux("PartyInternal: Instantiating");
}

PartyInternal::~PartyInternal()
{
    // The channel goes first, so that no party messages come in while the contexts are being
    // emptied.
    mNeighbours.messages.DestroyChannel(PartyMessage::Channel);
    dbTimeStampedTracefAux("PartyInternal: Fade to black");
    // The list is emptied before the first party is cleared, so a listener that calls back finds
    // no context. The vector taken out keeps the contexts alive until the loop ends.
    for (const auto& party : std::exchange(mContexts, {}))
    {
        party->RemoveAllPeers();
    }
}

bool PartyInternal::Step()
{
    const AccountInterface& account = mNeighbours.account;
    const bool isOnline = account.HasSelectedProfile(LocalController) && account.IsConnected();
    // The copy shares ownership: a party unregistered during this round can still be stepped, and
    // a new one waits for the next round.
    for (const auto& party : std::vector(mContexts))
    {
        // Jobs wait for what the session tells, also the one that leaves after a logout.
        if (isOnline || party->IsBusy() || party->IsLeaving())
        {
            party->Step();
        }
    }
    return true;
}

void PartyInternal::OnMessageEvent(const MessageEvent& event)
{
    // Events aren't sorted by key here; each context gets each of them.
    for (const auto& party : std::vector(mContexts))
    {
        party->OnMessageEvent(event);
    }
}

// Keys

std::shared_ptr<PartyContext> PartyInternal::FindContext(PartyKey key) const
{
    // RegisterParty keeps the keys unique, so the first hit is the only one.
    const auto found = std::ranges::find(mContexts, key, &PartyContext::GetKey);
    return found == mContexts.end() ? nullptr : *found;
}

void PartyInternal::RegisterParty(PartyKey key)
{
    // Registering a key again keeps its context and the party in it.
    if (!FindContext(key))
    {
        mContexts.push_back(std::make_shared<PartyContext>(key, mNeighbours));
    }
}

void PartyInternal::UnregisterParty(PartyKey key)
{
    if (const auto party = FindContext(key))
    {
        // The key stays registered while the peers go, so listeners can still look the party up.
        // Our pointer keeps the context alive, and std::erase does nothing if a listener has
        // already unregistered it.
        party->RemoveAllPeers();
        std::erase(mContexts, party);
    }
}

void PartyInternal::GetPartyKeys(std::vector<PartyKey>& keys)
{
    // Old content is dropped, and the keys come in the order of registration.
    keys.clear();
    std::ranges::transform(mContexts, std::back_inserter(keys), &PartyContext::GetKey);
}

// Requests

bool PartyInternal::HostParty(PartyKey key, uint32_t maxPlayers)
{
    const auto party = FindContext(key);
    if (party && party->GetInfo())
    {
        dbTimeStampedTracefAux("PartyInternal::HostParty - Party already created.");
        return false;
    }
    // True means that the job was started, not that the party exists yet. A negative number from
    // StartRequest means that it wasn't.
    return party && StartRequest(std::make_unique<HostPartyAsync>(party, maxPlayers)) >= 0;
}

// Returns false for an unknown key or when there already is a party. The first user in group
// counts as its leader, and an empty group means joining alone.
bool PartyInternal::JoinParty(PartyKey key, uint64_t sessionId, const std::string& hostUrl,
                              const std::vector<UserId>& group)
{
    const auto party = FindContext(key);
    return party && !party->GetInfo() &&
           StartRequest(std::make_unique<JoinPartyAsync>(party, sessionId, hostUrl, group)) >= 0;
}

void PartyInternal::LeaveParty(PartyKey key)
{
    // Without a party the invitations are left alone too.
    if (const auto party = FindContext(key); party && party->GetInfo())
    {
        // The call names only the kind of invitation, not the key.
        NetworkManager::Get()->GetInvitationInterface()->CancelInvitationsOfKind(InvitationInfo::Game);
        StartRequest(std::make_unique<LeavePartyAsync>(party));
    }
}

void PartyInternal::SendText(PartyKey key, const std::u16string& text)
{
    if (const auto party = FindContext(key))
    {
        party->SendText(text);
    }
}

void PartyInternal::SendData(PartyKey key, const ByteVector& data)
{
    if (const auto party = FindContext(key))
    {
        party->SendData(data);
    }
}

void PartyInternal::KickStation(PartyKey key, StationId station, uint32_t reason, const std::string& message)
{
    if (const auto party = FindContext(key))
    {
        party->KickStation(station, reason, message);
    }
}

void PartyInternal::SetMaxPlayers(PartyKey key, uint32_t count)
{
    if (const auto party = FindContext(key))
    {
        party->SetMaxPlayers(count);
    }
}

SlotInfo::Type PartyInternal::SetSlotState(PartyKey key, uint32_t slot, SlotInfo::Type state, uint8_t team,
                                           const ByteVector* customData)
{
    const auto party = FindContext(key);
    // Closed is also what the context answers when it has no party.
    return party ? party->SetSlotState(slot, state, team, customData) : SlotInfo::Type::Closed;
}

void PartyInternal::RequestSlot(PartyKey key, UserId user, uint32_t slot, uint8_t team,
                                const ByteVector& customData)
{
    if (const auto party = FindContext(key))
    {
        // The name stays empty, because the host fills it in from his own player record.
        party->RequestSlot({user, {}, slot, team, customData});
    }
}

void PartyInternal::ReplySwapSlot(PartyKey key, uint32_t request, SwapReply reply)
{
    if (const auto party = FindContext(key))
    {
        // The number is the id that StartSwap gave to the request, by which the host finds it
        // again.
        party->ReplySwapSlot(request, reply);
    }
}

// Questions

bool PartyInternal::GetPartyInfo(PartyKey key, PartyInfo& info)
{
    const auto party = FindContext(key);
    // A registered key may still have no party, so defaults are handed out in two cases: no
    // context, or no info.
    const PartyInfo* found = party ? party->GetInfo() : nullptr;
    info = found ? *found : PartyInfo();
    return found;
}

bool PartyInternal::GetPlayers(PartyKey key, std::vector<PartyPlayer>& players)
{
    // Cleared before the lookup, so the list is empty when the answer is false.
    players.clear();
    const auto party = FindContext(key);
    if (!party || !party->GetInfo())
    {
        return false;
    }
    for (const PartyStation& station : party->GetInfo()->stations)
    {
        // The id comes from the party's own list, so the result of GetStation is used without a
        // test. It is a temporary that lives until the copy is done.
        std::ranges::copy(party->GetStation(station.id)->players, std::back_inserter(players));
    }
    return true;
}

bool PartyInternal::GetPlayer(PartyKey key, UserId user, PartyPlayer& player)
{
    PartyStation station;
    const bool isFound = GetStationOfPlayer(key, user, station);
    // The station was found by this same user, so FindUserIn is expected to find him in it.
    player = isFound ? *FindUserIn(station.players, user) : PartyPlayer();
    return isFound;
}

bool PartyInternal::GetStation(PartyKey key, StationId id, PartyStation& station)
{
    const auto party = FindContext(key);
    return HandOut(party ? party->GetStation(id) : std::nullopt, station);
}

bool PartyInternal::GetStationOfPlayer(PartyKey key, UserId user, PartyStation& station)
{
    const auto party = FindContext(key);
    return HandOut(party ? party->GetStationOfPlayer(user) : std::nullopt, station);
}

bool PartyInternal::GetLocalStation(PartyKey key, PartyStation& station)
{
    const auto party = FindContext(key);
    return HandOut(party ? party->GetStation(party->GetLocalStationID()) : std::nullopt, station);
}

bool PartyInternal::IsBusy(PartyKey key)
{
    const auto party = FindContext(key);
    // An unknown key gives false here, as in the three questions that follow.
    return party && party->IsBusy();
}

bool PartyInternal::IsConnected(PartyKey key)
{
    const auto party = FindContext(key);
    return party && party->IsConnected();
}

bool PartyInternal::IsLeaving(PartyKey key)
{
    const auto party = FindContext(key);
    return party && party->IsLeaving();
}

bool PartyInternal::IsHost(PartyKey key)
{
    const auto party = FindContext(key);
    return party && party->IsHost();
}

}
