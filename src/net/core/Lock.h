#pragma once

#include <mutex>

#include "kits/host/Thread.h"

/// The one lock of the network: the network thread holds it for each of its ticks, and other threads while
/// they touch sessions, peers or the transport. A thread that has it may take it again.
namespace Net
{

inline Plat::RecursiveMutex& GetNetworkLock()
{
    static auto& lock = *new Plat::RecursiveMutex; // static objects may still need it while the program ends
    return lock;
}

/// Holds the lock until the end of the block, or until unlock().
class ScopedLock : public std::unique_lock<Plat::RecursiveMutex>
{
public:
    ScopedLock() : std::unique_lock<Plat::RecursiveMutex>(GetNetworkLock()) {}
};

}
