#pragma once

#include <cstddef>

/// Asks for memory that is soon to be read, so that nobody waits for it. The address may be anything.
inline void Prefetch(const void* start, std::size_t bytes)
{
    constexpr std::size_t line = 64;
    for (std::size_t offset = 0; offset < bytes; offset += line)
    {
        __builtin_prefetch(static_cast<const char*>(start) + offset);
    }
}
