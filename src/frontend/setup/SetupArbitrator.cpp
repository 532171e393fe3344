#include "frontend/setup/SetupArbitrator.h"

#include "app/GameAppData.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/host/Time.h"
#include "net/core/NetworkManager.h"
#include "net/features/MessageInterface.h"

namespace MatchSetupHelpers
{
namespace
{
constexpr int32_t CountDownSeconds = 10;

Net::MessageInterface& GetMessages()
{
    return *Net::NetworkManager::Get()->GetMessageInterface();
}

bool IsHostStation(StationId id)
{
    Net::StationInfo station;
    return Lobby::GetMatch().GetStation(id, station) && station.isHost;
}
}

SetupArbitrator::SetupArbitrator(StartCallback onStart, CountDownCallback onCountDown)
    : MessageListener(SetupMessage::Channel), mOnStart(std::move(onStart)),
      mOnCountDown(std::move(onCountDown))
{
    GetMessages().CreateChannel(SetupMessage::Channel, true, true);
}

SetupArbitrator::~SetupArbitrator()
{
    if (Net::NetworkManager::Get())
    {
        GetMessages().DestroyChannel(SetupMessage::Channel);
    }
}

void SetupArbitrator::StartCountDown()
{
    if (Lobby::GetMatch().IsHost())
    {
        mLastTick = mStartTime = Plat::Time::GetSeconds();
        mCountDown = CountDownSeconds;
        Lobby::GetMatch().SetJoinable(false);
    }
}

void SetupArbitrator::UpdateCountDown()
{
    const int64_t now = Plat::Time::GetSeconds();
    if (!Lobby::GetMatch().IsHost() || now <= mLastTick)
    {
        return;
    }
    // By the tick before, so that the first one announces the whole time.
    const int64_t elapsed = std::min<int64_t>(mLastTick - mStartTime, CountDownSeconds);
    mLastTick = now;
    mCountDown = CountDownSeconds - int32_t(elapsed);
    if (mCountDown > 0)
    {
        Announce(mCountDown);
    }
}

void SetupArbitrator::Tick()
{
    if (!IsCountingDown())
    {
        return;
    }
    UpdateCountDown();
    // Each peer starts with the match as it knows it, so a change that is still on its way must arrive first.
    if (mCountDown == 0 && Lobby::GetMatch().IsHost() && AllStationsAcknowledged(Lobby::GetMatchInfo()))
    {
        StartNow();
    }
}

void SetupArbitrator::CancelCountDown()
{
    if (Lobby::GetMatch().IsHost())
    {
        mCountDown = NoCountDown;
        Announce(NoCountDown);
        Lobby::GetMatch().SetJoinable(true);
        return;
    }
    const UserId user = Lobby::GetLocalUser().id;
    Lobby::GetMatch().SetReady(user, false);
    ByteBuffer message;
    message.WriteU32(SetupMessage::SMT_CancelCountDown_To_Host);
    message.WriteU64(uint64_t(user));
    GetMessages().SendToHost(SetupMessage::Channel, message.GetBytes());
}

void SetupArbitrator::StartNow()
{
    mCountDown = NoCountDown;
    MatchSetup(*this);
}

void SetupArbitrator::Announce(int32_t secondsLeft)
{
    ByteBuffer message;
    message.WriteU32(SetupMessage::SMT_UpdateCountDown_To_Everyone);
    message.WriteU32(uint32_t(secondsLeft));
    GetMessages().SendToAll(SetupMessage::Channel, message.GetBytes());
    mOnCountDown(secondsLeft);
}

void SetupArbitrator::Start(const MatchStartRecord& record)
{
    if (!std::exchange(mHasStarted, true))
    {
        mOnStart(record);
    }
}

void SetupArbitrator::OnMessageEvent(const Net::MessageEvent& event)
{
    if (event.sender == Lobby::GetLocalStation().id)
    {
        dbTimeStampedTracefAux("SetupHelper - OnMessageEvent, ignoring message from self");
        return;
    }
    if (event.payload.empty() || event.payload[0] > SetupMessage::SMT_CancelCountDown_To_Host)
    {
        return;
    }
    const uint8_t kind = event.payload[0];
    if (kind != SetupMessage::SMT_CancelCountDown_To_Host && !IsHostStation(event.sender))
    {
        dbTimeStampedTracefAux("SetupHelper - OnMessageEvent, ignoring message %d: only the host may send it",
                               kind);
        return;
    }
    ByteReader body(event.payload, std::min(event.payload.size(), sizeof(uint32_t)));
    if (kind == SetupMessage::SMT_UpdateCountDown_To_Everyone)
    {
        dbTimeStampedTracefAux("SMT_UpdateCountDown_To_Everyone");
        auto seconds = uint32_t(NoCountDown);
        body.ReadU32(seconds);
        mCountDown = int32_t(seconds);
        mOnCountDown(mCountDown);
    }
    else if (kind == SetupMessage::SMT_StartGame_To_Everyone)
    {
        dbTimeStampedTracefAux("SMT_StartGame_To_Everyone - received");
        MatchStartRecord record;
        record.Read(body);
        dbTimeStampedTracefAux(
            "SMT_StartGame_To_Everyone - Starting game with synclevel %d from start message",
            record.syncLevel);
        Start(record);
    }
    else if (IsCountingDown() && Lobby::GetMatch().IsHost())
    {
        CancelCountDown();
    }
}

void MatchSetup(SetupArbitrator& arbitrator)
{
    constexpr uint8_t aloneSyncLevel = 2;
    Net::MatchInterface& match = Lobby::GetMatch();
    if (arbitrator.HasStarted() || (match.IsConnected() && !match.IsHost()))
    {
        return;
    }
    MatchStartRecord record;
    record.guid = GUIDGenerate();
    record.time = uint32_t(Plat::Time::GetSeconds());
    ApplyMatchToGameInfo(false);
    BuildStartPlayers(record.stations);
    record.syncLevel = match.IsConnected() ? uint8_t(GameAppData::Get()->gameInfo.SyncLevel) : aloneSyncLevel;

    if (match.IsConnected())
    {
        match.SetMatchState(Net::MatchInfo::State::Started);
        match.SetVisible(false);
        dbTimeStampedTracefAux("MatchSetup: Sending start game message!");
        ByteBuffer message;
        message.WriteU32(SetupMessage::SMT_StartGame_To_Everyone);
        record.Write(message);
        GetMessages().SendToAll(SetupMessage::Channel, message.GetBytes());
    }
    arbitrator.Start(record);
}

void BuildStartPlayers(std::vector<MatchStartRecord::Station>& stations)
{
    stations.clear();
    for (const Net::StationInfo& station : Lobby::GetMatchInfo().stations)
    {
        stations.push_back({station.id, {}});
    }
    const GameInfo& info = GameAppData::Get()->gameInfo;
    size_t handedOut = 0;
    for (uint32_t player = 0; player < info.GetPlayerCount() && !stations.empty(); ++player)
    {
        if (info.GetPlayer(player).IsComputer())
        {
            stations[handedOut++ % stations.size()].computers.push_back(player);
        }
    }
}
}
