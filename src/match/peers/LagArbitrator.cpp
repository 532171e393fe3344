#include "match/peers/LagArbitrator.h"

#include "kits/calc/ByteBuffer.h"
#include "kits/fault/Fault.h"
#include "kits/phrase/Localizer.h"
#include "match/GameObj.h"
#include "match/MatchChat.h"
#include "match/MatchUI.h"
#include "match/PerformanceRecorder.h"
#include "match/lockstep/SyncMessages.h"
#include "match/peers/ModMessageController.h"
#include "match/peers/PlayerText.h"
#include "match/setup/GameInfo.h"

// What happens to a player who keeps the others waiting, by the seconds that they have waited in all:
//
//   from 0.75 on           his time of grace runs out, and the chat counts it down
//   28, 70, 142, 274, 526  the others are asked whether he shall go; then he has a longer time of grace
//
// When half of the stations want it, his machine is told to leave; 8 seconds later it is removed. In
// automatches all this comes later.

namespace
{
constexpr float KickDelay = 8;            // seconds
constexpr float SharePassed = 0.5f;       // of the stations
constexpr int64_t RecentSeconds = 120;    // complaints are forgotten then
constexpr int64_t NoticeIntervalStep = 5; // seconds
}

LagArbitrator::LagArbitrator(PeerLink& link, GameObj& match)
    : Listener(link), mMatch(match), mLagThreshold(match.GetInfo().isAutomatch ? 1.0f : 0.75f),
      mGraceStep(match.GetInfo().isAutomatch ? 30.0f : 15.0f), mLastCheck(Plat::Time::GetSeconds())
{
    constexpr float extra = 12;
    const float grace = mGraceStep + extra;
    mGrace.assign(match.GetInfo().players.size(), {grace, grace, mLastCheck, NoticeIntervalStep, {}});
}

// Votes ---------------------------------------------------------------------------------------------------

void LagArbitrator::VoteToKickPlayer(StationId target, bool kick)
{
    dbTimeStampedTracefAux(
        "LagArbitrator::VoteToKickPlayer - local player has voted to kick player [%s] - %s",
        DescribePlayer(mMatch.GetInfo(), target), kick ? "yes" : "no");
    ByteBuffer message;
    message.WriteU32(ModMessageController::KickVote);
    message.WriteU64(uint64_t(target));
    message.WriteU8(0);
    message.WriteU32(kick);
    mLink.SendToAll(ModMessageController::Channel, message.GetBytes());
    CountVote(mLink.GetLocalStation(), target, kick);
}

int LagArbitrator::CountVotes(StationId target) const
{
    const auto votes = mVotes.find(target);
    return votes == mVotes.end() ? 0
                                 : int(std::count_if(votes->second.begin(), votes->second.end(),
                                                     [](const auto& vote) { return vote.second; }));
}

bool LagArbitrator::HasVotePassed(StationId target) const
{
    const int votes = CountVotes(target);
    return votes != 0 && float(votes) >= SharePassed * float(mLink.GetStations().size());
}

void LagArbitrator::CountVote(StationId voter, StationId target, bool kick)
{
    if (!mLink.HasStation(target))
    {
        return;
    }
    mVotes[target][voter] = kick;
    dbTimeStampedTracefAux("Player with station id [%s] vote on, [%d] players voted to kick out of [%d].",
                           DescribePlayer(mMatch.GetInfo(), target), CountVotes(target),
                           mLink.GetStations().size());
    RefreshForm();
    if (!HasVotePassed(target))
    {
        mVotedOut.erase(target);
        return;
    }
    if (target == mLink.GetLocalStation())
    {
        LeaveWhenVotedOut();
        return;
    }
    mVotedOut[target] = KickDelay;
    const SyncMessage::DropRequestMessage request{SyncMessage::DropRequestMessage::Lagging,
                                                  mMatch.GetCurrentFrame()};
    mLink.SendTo(target, SyncMessage::Channel, request.Write());
}

void LagArbitrator::RefreshForm() const
{
    if (MatchUI* ui = mMatch.GetUI())
    {
        ui->RefreshLagVotes();
    }
}

/// One request is enough, but the vote must have passed: no station can kick another on its own. Nothing else
/// counts, or this machine could stay in a match that all others go on with alone. Only of two who send each
/// other away the first one stays, for else both would have lost.
void LagArbitrator::LeaveWhenVotedOut()
{
    const StationId local = mLink.GetLocalStation();
    const bool staysInstead =
        mLink.GetStations().size() == 2 && !mVotedOut.empty() && local < mVotedOut.begin()->first;
    if (!mIsAskedToLeave || !HasVotePassed(local) || staysInstead)
    {
        return;
    }
    mIsAskedToLeave = false;
    if (!mMatch.IsMatchOver()) // else he has his result
    {
        mMatch.OnKickedOut(true);
    }
    dbTimeStampedTracefAux(" Calling ShutdownSession in OnDropRequestMessage, REASON_STATION_IS_LAGGING");
    mLink.Disconnect();
}

/// The host kicks a station that was voted out but hangs; if that is the host, every station does.
void LagArbitrator::RemoveVotedOut(float seconds)
{
    for (auto& [station, left] : mVotedOut)
    {
        left -= seconds;
        if (left <= 0)
        {
            left += KickDelay;
            mLink.Kick(station, "voted out"); // forgets him
            return;
        }
    }
}

// Messages ------------------------------------------------------------------------------------------------

void LagArbitrator::OnPeerMessage(uint32_t channel, StationId sender, PeerLink::Payload payload)
{
    if (channel == ModMessageController::Channel)
    {
        OnPlayerVote(sender, payload);
    }
    else if (channel == SyncMessage::Channel && SyncMessage::GetKind(payload) == SyncMessage::LagComplaint)
    {
        const StationId about = SyncMessage::LagComplaintMessage::Read(payload).about;
        if (mLink.HasStation(about))
        {
            mComplaints[about][sender] = Plat::Time::GetSeconds();
            RefreshForm();
        }
    }
    else if (channel == SyncMessage::Channel && SyncMessage::GetKind(payload) == SyncMessage::DropRequest)
    {
        OnDropRequest(sender, payload);
    }
}

void LagArbitrator::OnPlayerVote(StationId sender, PeerLink::Payload payload)
{
    ByteReader in(payload);
    uint32_t kind = 0, vote = 0;
    uint64_t station = 0;
    uint8_t unused = 0;
    if (!in.ReadU32(kind) || !in.ReadU64(station))
    {
        return;
    }
    if (kind == ModMessageController::KickVote && in.ReadU8(unused) && in.ReadU32(vote))
    {
        dbTimeStampedTracefAux("LagArbitrator::OnPlayerVote - we got a vote!");
        CountVote(sender, StationId(station), vote != 0);
    }
    else if (kind == ModMessageController::SlowMachine)
    {
        mMatch.ShowSlowMachineNotice(sender);
    }
}

void LagArbitrator::OnDropRequest(StationId sender, PeerLink::Payload payload)
{
    const auto request = SyncMessage::DropRequestMessage::Read(payload);
    if (request.reason == SyncMessage::DropRequestMessage::Lagging)
    {
        mIsAskedToLeave = true;
        LeaveWhenVotedOut();
        return;
    }
    if (sender != mLink.GetHost())
    {
        dbTimeStampedTracefAux("NET -- station %I64x is not the host and can't send anybody away",
                               uint64_t(sender));
        return;
    }
    if (request.reason == SyncMessage::DropRequestMessage::OutOfSync)
    {
        mMatch.OnOutOfSync(request.frame, sender, request.frame == 0);
    }
    mLink.Disconnect();
}

int LagArbitrator::CountRecentComplaints(StationId station) const
{
    const auto complaints = mComplaints.find(station);
    if (complaints == mComplaints.end())
    {
        return 0;
    }
    const int64_t now = Plat::Time::GetSeconds();
    return int(std::count_if(complaints->second.begin(), complaints->second.end(),
                             [&](const auto& entry) { return now - entry.second < RecentSeconds; }));
}

void LagArbitrator::OnStationLeft(StationId station, bool, PeerLink::Cause)
{
    mVotes.erase(station);
    mVotedOut.erase(station);
    mComplaints.erase(station);
    for (auto& [target, votes] : mVotes)
    {
        votes.erase(station);
    }
    RefreshForm();
    LeaveWhenVotedOut(); // those who asked may have known already that fewer vote
}

// Lag -----------------------------------------------------------------------------------------------------

void LagArbitrator::Update(float seconds)
{
    CheckPerformance();
    RemoveVotedOut(seconds);
    if (mMatch.IsMatchOver() || mMatch.IsLoading())
    {
        return;
    }
    if (!std::exchange(mHasBegun, true))
    {
        RestartTimers(); // nobody has held anything up while all were loading
    }
    UpdateGrace(seconds);
}

void LagArbitrator::RestartTimers()
{
    for (Grace& grace : mGrace)
    {
        grace.lagTimer.Reset();
        grace.lastNotice = Plat::Time::GetSeconds();
    }
}

void LagArbitrator::CheckPerformance()
{
    constexpr int64_t interval = 30, noticeInterval = 120; // seconds
    constexpr float slow = 9;                              // frames a second
    const int64_t now = Plat::Time::GetSeconds();
    const bool isAlone = mLink.GetStations().size() <= 1; // then nobody waits for this machine
    if (now - mLastCheck <= interval || isAlone)
    {
        return;
    }
    mLastCheck = now;
    const float rate = mMatch.GetPerformanceRecorder().GetRecentFps();
    if (rate <= 0 || rate >= slow)
    {
        return;
    }
    const StationId local = mLink.GetLocalStation();
    if (mLastSlowNotice == 0 || now - mLastSlowNotice > noticeInterval)
    {
        mLastSlowNotice = now;
        ByteBuffer message;
        message.WriteU32(ModMessageController::SlowMachine);
        message.WriteU64(uint64_t(local));
        mLink.SendToAll(ModMessageController::Channel, message.GetBytes());
    }
    mMatch.ShowSlowMachineNotice(local);
}

void LagArbitrator::UpdateGrace(float seconds)
{
    constexpr float longestStep = 120; // seconds
    const GameInfo& info = mMatch.GetInfo();
    std::vector<size_t> lagging;
    for (size_t slot = 0; slot < std::min(mGrace.size(), info.players.size()); ++slot)
    {
        // Whoever has left is a player until all agree on his last orders.
        const GameInfo::PlayerSlot& player = info.players[slot];
        if (player.type == GameInfo::RemoteHuman && mLink.HasStation(player.stationId) &&
            IsLagging(slot, seconds))
        {
            lagging.push_back(slot);
        }
    }
    for (const size_t slot : lagging)
    {
        Grace& grace = mGrace[slot];
        if (grace.left <= 0)
        {
            grace.total += mGraceStep;
            grace.left = grace.total;
            mGraceStep = std::min(2 * mGraceStep, longestStep);
            mMatch.OnPlayerLagging(info.players[slot].stationId);
        }
    }
}

bool LagArbitrator::IsLagging(size_t slot, float seconds)
{
    const GameInfo::PlayerSlot& player = mMatch.GetInfo().players[slot];
    Grace& grace = mGrace[slot];
    if (!mMatch.IsPeerWaiting(player.stationId))
    {
        grace.lagTimer.Reset();
        return false;
    }
    if (grace.lagTimer.PeekDeltaTime() <= mLagThreshold)
    {
        return false;
    }
    grace.left -= seconds;
    const int64_t now = Plat::Time::GetSeconds();
    if (now - grace.lastNotice > grace.noticeInterval)
    {
        grace.lastNotice = now;
        grace.noticeInterval += NoticeIntervalStep;
        if (MatchChat* chat = mMatch.GetChat())
        {
            const auto left = int64_t(std::max(grace.left, 0.0f));
            chat->AddSystemLine(Localizer::FormatText(559080, player.name, Localizer::Number(left)));
        }
    }
    return true;
}
