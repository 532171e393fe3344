#include "ui/players/PlayerPerformanceMetrePanel.h"

#include "net/features/MatchInfo.h"

uint32_t PlayerPerformanceMetrePanel::GetFrameTimeLimit(int segments)
{
    constexpr uint32_t limits[] = {100000, 100, 84, 72, 62};
    return limits[std::clamp(segments, 1, 5) - 1];
}

int PlayerPerformanceMetrePanel::CountSegments(uint16_t frameTime, uint16_t ping)
{
    constexpr uint16_t unplayablePing = 1000;
    if (ping >= unplayablePing)
    {
        return 0;
    }
    int segments = 1;
    while (segments < 5 && frameTime < GetFrameTimeLimit(segments + 1))
    {
        ++segments;
    }
    return segments;
}

void SetPerformanceMetreSegments(uint16_t frameTime, uint16_t ping, PlayerPerformanceMetrePanel& metre)
{
    metre.ShowSegments(PlayerPerformanceMetrePanel::CountSegments(frameTime, ping));
}

void ShowPing(UI::TextLabel& label, uint16_t ping, bool isEstimated)
{
    constexpr UI::PackedColour yellow = 0xFFFFFF00, white = 0xFFFFFFFF;
    const bool isKnown = ping != 0 && ping != Net::SlotInfo::Unreachable;
    label.SetVisible(isKnown);
    if (isKnown)
    {
        label.SetText(Localizer::Number(int64_t(ping)));
        label.SetTextColour(isEstimated ? yellow : white);
    }
}
