#pragma once
#include <cstdint>

/// Objects in Lua are light userdata that hold what the object is and its number, no address: equal on every
/// peer, and a handle to something that is gone is harmless.
namespace LuaHandle
{
enum Kind : uint32_t
{
    PlayerHandle = 1,
    EntityHandle,
    SquadHandle,
    EGroupHandle,
    SGroupHandle,
    MarkerHandle
};

inline void* Make(Kind kind, uint32_t number)
{
    return reinterpret_cast<void*>(uintptr_t(kind) << 32 | number);
}
inline uint32_t GetKind(const void* handle)
{
    return uint32_t(reinterpret_cast<uintptr_t>(handle) >> 32);
}
inline uint32_t GetNumber(const void* handle)
{
    return uint32_t(reinterpret_cast<uintptr_t>(handle));
}
}
