#pragma once

#include <cstdint>

#include "ui/players/SegmentedBar.h"

/// Rates how well a match with a player will run. Part of a row of a list.
class PlayerPerformanceMetrePanel final : public SegmentedBar<5>
{
public:
    using SegmentedBar::SegmentedBar;

    /// Milliseconds that a frame has to stay below to earn so many segments, 1 to 5.
    static uint32_t GetFrameTimeLimit(int segments);

    /// Both in milliseconds. None only for a ping that is too long to play with, or unknown.
    static int CountSegments(uint16_t frameTime, uint16_t ping);
};

void SetPerformanceMetreSegments(uint16_t frameTime, uint16_t ping, PlayerPerformanceMetrePanel& metre);

/// Shows a ping, in yellow when it is an estimate. Hides the label when there is none to show.
void ShowPing(UI::TextLabel& label, uint16_t ping, bool isEstimated);
