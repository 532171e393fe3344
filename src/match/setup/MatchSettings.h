#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "kits/fault/Fault.h"
#include "kits/link/MatchType.h"

/// The host's rules for a match. They travel as one line of text in its description and its advertisement.
struct MatchSettings
{
    static constexpr uint32_t StartingLocations = dbChannel("SLOC");
    static constexpr uint32_t Resources = dbChannel("RSST");
    static constexpr uint32_t VictoryPointTicker = dbChannel("VPTK"); // only with VictoryPoints
    static constexpr uint32_t OptionKeys[] = {StartingLocations, Resources, VictoryPointTicker};

    static constexpr int32_t FixedLocations = 1; // a value of StartingLocations
    static constexpr int32_t VictoryPoints = 0;  // a win condition

    struct Option
    {
        uint32_t key = 0;
        int32_t value = 0; // index of a choice

        bool operator==(const Option&) const = default;
    };

    MatchSettings() = default;
    explicit MatchSettings(std::string_view text) { FromString(text); }

    void Reset() { *this = MatchSettings(); }

    std::string ToString() const;

    /// A text may end early: the lists that it doesn't reach are empty, other fields keep their values.
    /// False, and nothing has changed, when it holds something that is no number or announces more than
    /// follows.
    bool FromString(std::string_view text);

    /// False, and nothing is added, when there is no such option.
    bool SetOption(uint32_t key, int32_t value);
    int32_t GetOption(uint32_t key) const; // 0 when absent

    bool operator==(const MatchSettings&) const = default;

    int32_t winCondition = VictoryPoints; // index among the mod's
    int32_t atmosphere = -1;              // index among the scenario's, -1 none
    int32_t mapSize = 0;                  // bytes of the host's scenario file
    int32_t category = MatchCategory::Skirmish;
    std::vector<Option> options;
    std::vector<std::string> strings; // carried along; without white space
    std::vector<int32_t> fixedSlots;  // seats that the scenario hides
    bool isDebug = false;             // for the mod
};
