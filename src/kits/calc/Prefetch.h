#pragma once

#include <cstddef>
#include <cstdint>

/// Asks for memory that is soon to be read, so that nobody waits for it. The address may be anything.
inline void Prefetch(const void* start, size_t bytes)
{
    constexpr size_t line = 64;
    for (size_t offset = 0; offset < bytes; offset += line)
    {
        // As a number: nothing may be added to a null pointer.
        __builtin_prefetch(reinterpret_cast<const void*>(reinterpret_cast<uintptr_t>(start) + offset));
    }
}
