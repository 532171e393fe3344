#pragma once

#include "net/online/Services.h"

namespace Net
{

/// The search for opponents and the team that searches. The jobs end in the automatch feature's completions,
/// also when the connection is lost; the removal of a member is told by a notification instead.
class QuazalAutomatchService final : public AutomatchService
{
public:
    Job CreateStartPollingAsync(const MatchInfo& game, const std::vector<AutomatchRaceSelection>& races,
                                const std::vector<std::u16string>& vetoedMaps) override;
    Job CreatePollAutomatchAsync(uint64_t automatchId) override;
    Job CreateStopPollingAsync(uint64_t automatchId) override;
    Job CreateUpdateStatusAsync(uint64_t automatchId, uint64_t matchId, bool succeeded) override;
    Job CreatePartyAsync() override;
    Job CreateDestroyPartyAsync(uint64_t team) override;
    Job CreateGetAutomatchMapAsync(AutomatchMapCache& cache, Cache::Batch batch) override;
    Job CreateRemovePartyMemberAsync(uint64_t team, UserId member, bool isKicked) override;
};

}
