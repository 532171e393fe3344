#pragma once

#include <cstddef>

/// Where the network's objects live: two pools that the memory statistics show by name.
namespace Net
{

/// Base of what the online layer makes: features, jobs, events. Pool "NetServicePool".
class NetworkMemoryPool
{
public:
    static void* operator new(std::size_t size);
    static void operator delete(void* block);
};

/// Base of what game sessions make: sessions, peers, packets. Pool "NetSessionPool".
class SessionMemoryPool
{
public:
    static void* operator new(std::size_t size);
    static void operator delete(void* block);
};

}
