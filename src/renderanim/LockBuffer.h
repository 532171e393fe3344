#pragma once

#include "kits/draw/VertexSet.h"

namespace ra
{
/// One component of all vertices; `stride` bytes lie between two of them.
struct VertexLock
{
    void* data = nullptr;
    int stride = 0;
};

/// Opens the component for writing. The caller unlocks it. False when the set has no such component.
inline bool LockBuffer(sp::VertexSet& set, VertexLock& lock, sp::VertexComponent component)
{
    lock.stride = 0;
    lock.data = set.LockArray(component, sp::LockWrite, lock.stride, 0, 0xffff);
    return lock.data != nullptr;
}
}
