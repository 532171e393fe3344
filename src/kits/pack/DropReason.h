#pragma once

/// Why a player leaves a running match. Machines tell each other the number, and recordings hold it.
enum class DropReason : int
{
    ConnectionLost = 0,
    Surrendered = 1, // or left on purpose
    Kicked = 2,
    OutOfSync = 3,
    Other = 4
};
