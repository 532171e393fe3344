#pragma once

#include <cstdint>

/// An account's profile, as the online service numbers it. Users without the service have one, too.
enum class UserId : uint64_t
{
    None = 0
};
