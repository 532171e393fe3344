#include "net/online/matches/QuazalMatchService.h"

#include "kits/fault/Fault.h"
#include "net/online/session/CallJob.h"

namespace Net
{

namespace
{

class QuazalReportResults final : public OneCallJob
{
public:
    QuazalReportResults(uint32_t gathering, UserId reporter, MatchResults results)
        : OneCallJob("OnlineReportResults"), mGathering(gathering), mReporter(reporter),
          mResults(std::move(results))
    {}

private:
    static constexpr int32_t StillPlaying = 6;
    static constexpr uint32_t ResultFlags = 1, DisconnectFlags = 3;

    void StartCall() override
    {
        std::vector<Quazal::GatheringStats> lines;
        for (const MatchResults::Player& player : mResults.players)
        {
            AddLine(player, lines);
        }
        if (lines.empty())
        {
            dbTimeStampedTracefAux(
                "%s - no stats to report, reporting a disconnect (we probably quit mid-game)", GetName());
            lines.push_back({ToPrincipalId(mReporter), DisconnectFlags, {float(mGathering)}});
        }
        Quazal::CallReportGameStats(Begin(), Session().GetMatchProtocol(), mGathering, lines);
        TraceStart();
    }

    void AddLine(const MatchResults::Player& player, std::vector<Quazal::GatheringStats>& lines) const
    {
        const uint32_t user = ToPrincipalId(player.user);
        if (player.result == StillPlaying)
        {
            dbTimeStampedTracefAux("ReportGameStats - player=%d, gid = %d, still playing, team=%d, race=%d",
                                   user, mGathering, player.team, player.race);
            return;
        }
        dbTimeStampedTracefAux(
            "%s - player=%d, gid = %d, time=%d, result=%d, team=%d, race=%d, simPlayerID=%d", GetName(), user,
            mGathering, mResults.scoreRecord, player.result, player.team, player.race, player.simPlayerId);
        lines.push_back({user,
                         ResultFlags,
                         {float(mGathering), float(mResults.scoreRecord), float(player.result),
                          float(player.team), float(player.race), float(player.simPlayerId)}});
    }

    const uint32_t mGathering;
    const UserId mReporter;
    const MatchResults mResults;
};

}

MatchService::Job QuazalMatchService::CreateReportResultsAsync(uint64_t matchId, UserId reporter,
                                                               const MatchResults& results)
{
    return std::make_unique<QuazalReportResults>(uint32_t(matchId), reporter, results);
}

}
