#include "match/lockstep/Consolidation.h"

#include "kits/fault/Fault.h"

bool Consolidation::SetVote(StationId voter, uint32_t frame)
{
    const auto vote = mVotes.find(voter);
    if (vote == mVotes.end())
    {
        dbTimeStampedTracefAux("Consolidation - cannot find station, id= [%I64x] in vote map.",
                               uint64_t(voter));
        return false;
    }
    return std::exchange(vote->second, frame) == NotVoted;
}

bool Consolidation::HasVotedFor(StationId voter, uint32_t frame) const
{
    const auto vote = mVotes.find(voter);
    return vote != mVotes.end() && vote->second == frame && frame != NotVoted;
}

void Consolidation::DropStation(StationId voter)
{
    dbTimeStampedTracefAux("Consolidation - dropped station, id= [%I64x], erasing records of peer [%I64x].",
                           uint64_t(mDeparted), uint64_t(voter));
    mVotes.erase(voter);
}

uint32_t Consolidation::GetLowestVote() const
{
    uint32_t lowest = mVotes.empty() ? 0 : NotVoted;
    for (const auto& [voter, frame] : mVotes)
    {
        lowest = std::min(lowest, frame);
    }
    return lowest;
}

bool Consolidation::IsDone() const
{
    if (mVotes.empty())
    {
        dbTimeStampedTracefAux("Consolidation - no voter, consolidation done");
        return true;
    }
    const uint32_t lowest = GetLowestVote();
    uint32_t highest = 0;
    for (const auto& [voter, frame] : mVotes)
    {
        highest = frame == NotVoted ? highest : std::max(highest, frame);
    }
    if (lowest != highest)
    {
        dbTimeStampedTracefAux(
            "Consolidation - station, id= [%I64x] is not done, lowest [%u] highest [%u],[%d] "
            "total voters.",
            uint64_t(mDeparted), lowest, highest, mVotes.size());
        return false;
    }
    const auto silent =
        std::find_if(mVotes.begin(), mVotes.end(), [](const auto& vote) { return vote.second == NotVoted; });
    if (silent != mVotes.end())
    {
        dbTimeStampedTracefAux(
            "Consolidation - station, id= [%I64x] not done, vote by station, id= [%I64x], is "
            "for [%u], highest [%u], [%d] total voters.",
            uint64_t(mDeparted), uint64_t(silent->first), NotVoted, highest, mVotes.size());
        return false;
    }
    return true;
}

void Consolidation::Dump() const
{
    for (const auto& [voter, frame] : mVotes)
    {
        dbTimeStampedTracefAux(
            "Consolidation - dump for dropped station, id= [%I64x], station [%I64x] voted for [%d].",
            uint64_t(mDeparted), uint64_t(voter), frame);
    }
}
