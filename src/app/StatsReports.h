#pragma once

#include <cstdint>

struct GameAppData;
struct GameInfo;

/// What the online service learns about matches. Without a connection nothing is sent.
namespace StatsReports
{
/// The low byte of the policy says how many starts there are to one that is reported: 0 none, 1 all. Further
/// bits leave out kinds of matches.
bool ShouldReportMatch(uint32_t policy, const GameInfo& info);

/// The match that has just started and, when the policy asks for it, the machine. False: nothing was sent.
bool ReportGameStart(const GameAppData& data);

/// The results, once for each match, and the statistics of the simulation.
void ReportMatch(GameAppData& data);

/// Gives the network what other machines compare before they join.
void ReportVersionInfo(const GameAppData& data);

/// Of the file that stands for the build of the simulation. 0 when it is missing.
uint32_t CalculateFileCrc();
}
