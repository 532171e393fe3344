#pragma once

#include <string_view>
#include <vector>

#include "kits/phrase/Localizer.h"

struct SubtitleEntry
{
    LocString text;
    float startTime = 0, length = 0; // seconds
    float positionX = 0, positionY = 0;
};

/// The subtitles of a film. Its file lies beside the film:
///
///   Subtitles = { { LocID = "$5401", StartTime = 1.5, Length = 3, PositionX = 0.5, PositionY = 0.9 }, ... }
class SubtitleTrack
{
public:
    /// Replaces what was there. An empty name and a missing file give no subtitles; a broken file gives those
    /// before the fault.
    void Load(std::string_view name);

    /// What is to be read at that time; empty when nothing is.
    LocString GetText(float time) const;
    const std::vector<SubtitleEntry>& GetEntries() const { return mEntries; } // earliest first

private:
    std::vector<SubtitleEntry> mEntries;
};
