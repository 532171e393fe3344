#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <unordered_map>
#include <utility>

namespace Ostra
{

/// Owns a file descriptor.
class Descriptor
{
public:
    explicit Descriptor(int descriptor = -1) : mDescriptor(descriptor) {}
    Descriptor(Descriptor&& other) : mDescriptor(std::exchange(other.mDescriptor, -1)) {}
    Descriptor& operator=(Descriptor&& other);
    ~Descriptor();

    int Get() const { return mDescriptor; }
    explicit operator bool() const { return mDescriptor >= 0; }

private:
    int mDescriptor;
};

/// The IPv4 address of a host in digits. May take long. Throws a std::runtime_error.
std::string FindAddress(const std::string& host);

/// A bound socket that never blocks; a stream socket listens. Port 0 takes any and tells which. Throws a
/// std::system_error.
Descriptor OpenPort(const std::string& address, uint16_t& port, bool isStream);

/// A flood of new connections must leave time for the old ones.
constexpr int MaxAcceptsPerTurn = 16;

/// Empty when no connection waits.
Descriptor AcceptFrom(const Descriptor& listener);

/// Milliseconds of the program's steady clock.
int64_t Now();

/// Waits for many descriptors at once. The cost of a wait doesn't grow with the idle ones.
class Poller
{
public:
    Poller();

    /// `onReady` is called when there is something to read. It may be called for nothing, and may remove any
    /// descriptor, its own too.
    void Add(int descriptor, std::function<void()> onReady);
    /// A peer that has hung up is reported whatever is wanted.
    void Want(int descriptor, bool reading, bool writing);
    void Remove(int descriptor);

    void Wait(int milliseconds);

private:
    struct Watch
    {
        std::function<void()> onReady;
        uint32_t events;
    };

    Descriptor mPoll;
    std::unordered_map<int, Watch> mWatches;
};

}
