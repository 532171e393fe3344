#pragma once

#include <cstddef>

/// Where the network's objects live: with the two allocators of MemoryAccessor.h.
namespace Net
{

/// Base of what the online layer makes: features, jobs, events.
class NetworkMemoryPool
{
public:
    static void* operator new(size_t size);
    static void operator delete(void* block);
};

/// Base of what game sessions make: sessions, peers, packets.
class SessionMemoryPool
{
public:
    static void* operator new(size_t size);
    static void operator delete(void* block);
};

}
