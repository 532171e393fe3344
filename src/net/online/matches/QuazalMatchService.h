#pragma once

#include "net/online/Services.h"

namespace Net
{

/// Tells the service how the players of a match have fared.
class QuazalMatchService final : public MatchService
{
public:
    Job CreateReportResultsAsync(uint64_t matchId, UserId reporter, const MatchResults& results) override;
};

}
