#pragma once

#include <cstdint>
#include <string_view>

enum class PatternSearch
{
    AtStart,
    First,
    All
};

/// Steps that Lua's matcher takes for a pattern, given without its anchor "^". It can't be
/// interrupted, and backtracking makes some patterns run for years: so they are tried here first. Gives up
/// with more than `limit`. A faulty pattern costs what it takes to get to its fault.
int64_t CountPatternSteps(std::string_view text, std::string_view pattern, PatternSearch search,
                          int64_t limit);
