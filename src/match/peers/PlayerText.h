#pragma once

#include <string>

#include "match/lockstep/PeerLink.h"

struct GameInfo;

/// For the log: station, user and name. Empty when nobody plays there.
std::string DescribePlayer(const GameInfo& info, StationId station);
