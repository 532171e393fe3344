#include "match/Consolidation.h"

#include "kits/fault/Fault.h"

bool Consolidation::SetVote(StationId voter, std::uint32_t frame)
{
    const auto vote = mVotes.find(voter);
    if (vote == mVotes.end())
    {
        dbTimeStampedTracefAux("Consolidation - cannot find station, id= [%I64x] in vote map.",
                               std::uint64_t(voter));
        return false;
    }
    return std::exchange(vote->second, frame) == NotVoted;
}

void Consolidation::DropStation(StationId voter)
{
    dbTimeStampedTracefAux("Consolidation - dropped station, id= [%I64x], erasing records of peer [%I64x].",
                           std::uint64_t(mDeparted), std::uint64_t(voter));
    mVotes.erase(voter);
}

std::uint32_t Consolidation::GetLowestVote() const
{
    std::uint32_t lowest = mVotes.empty() ? 0 : NotVoted;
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
    const std::uint32_t wanted = GetLowestVote();
    for (const auto& [voter, frame] : mVotes)
    {
        if (frame != wanted || frame == NotVoted)
        {
            dbTimeStampedTracefAux("Consolidation - station, id= [%I64x] not done, vote by station, id= "
                                   "[%I64x], is for [%d], another one for [%d], [%d] total voters.",
                                   std::uint64_t(mDeparted), std::uint64_t(voter), frame, wanted,
                                   mVotes.size());
            return false;
        }
    }
    return true;
}

void Consolidation::Dump() const
{
    for (const auto& [voter, frame] : mVotes)
    {
        dbTimeStampedTracefAux(
            "Consolidation - dump for dropped station, id= [%I64x], station [%I64x] voted for [%d].",
            std::uint64_t(mDeparted), std::uint64_t(voter), frame);
    }
}
