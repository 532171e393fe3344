#include "match/peers/ModMessageController.h"

#include "kits/calc/ByteBuffer.h"
#include "kits/fault/Fault.h"
#include "kits/panel/ScreenManager.h"
#include "kits/phrase/Localizer.h"
#include "match/GameObj.h"
#include "match/MatchChat.h"
#include "match/setup/GameInfo.h"

ModMessageController::ModMessageController(PeerLink& link, GameObj& match) : Listener(link), mMatch(match) {}

bool ModMessageController::SendModMessage(uint32_t type, const void* data, uint32_t length,
                                          const uint32_t* to, uint32_t count)
{
    constexpr uint32_t maxLength = 1024;
    if (!data || length == 0 || length > maxLength || !to || count == 0)
    {
        return false;
    }
    ByteBuffer message;
    message.WriteU32(ModMessage);
    message.WriteU32(type);
    return message.WriteU32List({to, count}) &&
           message.WriteBytes({static_cast<const uint8_t*>(data), length}) &&
           mLink.SendToAll(Channel, message.GetBytes());
}

bool ModMessageController::ReceiveModMessage(uint32_t me, std::vector<uint8_t>& data, uint32_t& type)
{
    data.clear();
    type = 0;
    while (!mMessages.empty())
    {
        Message message = std::move(mMessages.front());
        mMessages.pop_front();
        const std::vector<uint32_t>& to = message.recipients;
        if (std::find(to.begin(), to.end(), me) != to.end())
        {
            data = std::move(message.data);
            type = message.type;
            return true;
        }
    }
    return false;
}

void ModMessageController::SendDepartureNotice(DropReason reason)
{
    if (!mLink.IsConnected())
    {
        return;
    }
    const GameInfo::PlayerSlot* local = mMatch.GetInfo().FindHuman(mLink.GetLocalStation());
    ByteBuffer message;
    message.WriteU32(DepartureNotice);
    message.WriteU64(uint64_t(mLink.GetLocalStation()));
    message.WriteU64(local ? local->profileId : 0);
    message.WriteU8(uint8_t(reason));
    mLink.SendToAll(Channel, message.GetBytes());
}

void ModMessageController::SendTeamMateAnswer(TeamMateAnswer answer)
{
    const GameInfo& info = mMatch.GetInfo();
    const GameInfo::PlayerSlot* local = info.FindHuman(mLink.GetLocalStation());
    if (!local)
    {
        return;
    }
    ByteBuffer message;
    message.WriteU32(TeamAnswer);
    message.WriteU64(local->profileId);
    message.WriteU8(uint8_t(answer));
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        if (slot.type == GameInfo::RemoteHuman && slot.team == local->team)
        {
            mLink.SendTo(slot.stationId, Channel, message.GetBytes());
        }
    }
}

void ModMessageController::OnPeerMessage(uint32_t channel, StationId sender, PeerLink::Payload payload)
{
    ByteReader in(payload);
    uint32_t kind = 0;
    if (channel != Channel || !in.ReadU32(kind))
    {
        return;
    }
    switch (kind)
    {
    case ModMessage:
        OnModMessage(in);
        break;
    case DepartureNotice:
        OnDepartureNotice(in, sender);
        break;
    case TeamAnswer:
        OnTeamMateAnswer(in, sender);
        break;
    default: // votes and notices about lag
        break;
    }
}

void ModMessageController::OnModMessage(ByteReader& in)
{
    constexpr size_t mostWaiting = 4096; // a mod that never asks must not fill the memory
    Message message;
    if (!in.ReadU32(message.type) || !in.ReadU32List(message.recipients) || !in.ReadBytes(message.data))
    {
        dbTimeStampedTracefAux("NET -- a damaged message of the mod is left out");
        return;
    }
    if (mMessages.size() == mostWaiting)
    {
        mMessages.pop_front();
    }
    mMessages.push_back(std::move(message));
}

/// A station may only send messages in its own name.
void ModMessageController::OnDepartureNotice(ByteReader& in, StationId sender)
{
    uint64_t station = 0, userId = 0;
    uint8_t number = 0;
    if (!in.ReadU64(station) || !in.ReadU64(userId) || !in.ReadU8(number) || StationId(station) != sender)
    {
        return;
    }
    const DropReason reason = number < int(DropReason::Other) ? DropReason(number) : DropReason::Other;
    mMatch.RecordAnnouncedReason(sender, int(reason));

    const GameInfo::PlayerSlot* leaving = mMatch.GetInfo().FindHuman(sender);
    const GameInfo::PlayerSlot* local = mMatch.GetInfo().FindHuman(mLink.GetLocalStation());
    if (reason == DropReason::Kicked && leaving && local && leaving->team == local->team)
    {
        UI::ScreenManager::i()->ActivateScreen("TeamMateKickedPopup", 1, false);
    }
}

void ModMessageController::OnTeamMateAnswer(ByteReader& in, StationId sender)
{
    uint64_t userId = 0;
    uint8_t reason = 0;
    const GameInfo::PlayerSlot* player = mMatch.GetInfo().FindHuman(sender);
    if (!in.ReadU64(userId) || !in.ReadU8(reason) || !player || !mMatch.GetChat())
    {
        return;
    }
    const int text = reason == uint8_t(TeamMateAnswer::KeepsPlaying) ? 1761
                     : reason == uint8_t(TeamMateAnswer::Resigns)    ? 1762
                                                                     : 1763;
    mMatch.GetChat()->AddSystemLine(Localizer::FormatText(text, player->name));
}
