#pragma once

#include <cstdint>

/// A peer of a networked match. Neither an account nor a player of the simulation: those have numbers of
/// their own, and none of them converts into another.
enum class StationId : uint64_t
{
    None = 0,
    Local = ~uint64_t(0), // stands for this machine in commands that have not been sent yet
    Unassigned = Local    // what records hold until their station is known
};
