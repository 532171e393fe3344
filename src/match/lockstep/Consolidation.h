#pragma once

#include <cstdint>
#include <map>

#include "net/core/StationId.h"

/// A station is gone, and those that remain hold different numbers of its commands. Each votes for the last
/// frame that it holds and votes again when others have given it more; when all votes are equal, that frame
/// is the last one in which the station's commands count.
class Consolidation
{
public:
    explicit Consolidation(StationId departed) : mDeparted(departed) {}

    StationId GetStation() const { return mDeparted; }

    void AddVoter(StationId voter) { mVotes.emplace(voter, NotVoted); }

    /// True for the voter's first vote. Votes of strangers don't count.
    bool SetVote(StationId voter, uint32_t frame);
    bool HasVotedFor(StationId voter, uint32_t frame) const;

    /// A voter is gone, too.
    void DropStation(StationId voter);

    bool IsDone() const;

    /// What all agree on when it is done; 0 when no voter is left.
    uint32_t GetLowestVote() const;

    /// Writes all votes to the log.
    void Dump() const;

private:
    static constexpr uint32_t NotVoted = 0xFFFFFFFF;

    StationId mDeparted;
    std::map<StationId, uint32_t> mVotes; // frames
};
