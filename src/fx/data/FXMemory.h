#pragma once

#include <cstddef>
#include <cstdint>

struct FXHandle;
class FXObject;

/// Memory of effect types and their curves. Nothing comes back by itself: all of it goes at once.
struct FXAllocator
{
    static void* Allocate(size_t bytes); // null when there is none

    /// No type and no curve may be alive.
    static void Clear();
};

/// The blocks that live effects lie in. A block stays readable after its effect has gone, which is how a
/// handle finds out. Any thread, but for Create and Destroy.
class FXMemory
{
public:
    static constexpr size_t ObjectSize = 368; // the largest class of live effects fits

    /// So many blocks come in one piece; more are added one by one.
    static void Create(uint32_t capacity);
    static void Destroy(); // no effect may be alive

    /// Far more than any battle has. A file that emits without end gets no further.
    static constexpr uint32_t MostBlocks = 200'000;

    static void* Alloc(); // null without a pool, and when all are taken
    static void Free(void* block);

    static FXHandle MakeHandle(FXObject* object);

    /// A handle that no MakeHandle can have made is a fatal error.
    static bool IsHandleValid(const FXHandle& handle);
};
