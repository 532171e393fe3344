#pragma once

#include "net/online/Services.h"

namespace Net
{

/// Hands the service what the simulation has recorded of a match.
class QuazalStatsService final : public StatsService
{
public:
    Job PostStats(ByteVector schema, ByteVector rows, const std::string& name, uint32_t version,
                  uint32_t schemaCrc) override;
};

}
