#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <utility>

#include "net/core/Wire.h"

namespace Net
{

/// A local network inside the process, with any delay and loss, for tests and trials. Time is Plat::Time's:
/// with a Plat::FakeClock nothing arrives before the clock is moved. The same calls always lose the same
/// datagrams.
class MemoryNetwork
{
public:
    struct Conditions
    {
        unsigned delay = 0;  // milliseconds
        unsigned jitter = 0; // up to so many more for each datagram, so that they overtake each other
        double loss = 0;     // share of the datagrams, 0 to 1
        double repeats = 0;  // share that arrives twice
    };

    Conditions conditions;

    /// A new machine: 10.0.0.1, 10.0.0.2, ..., each with port 6112. The network must outlive it. When the
    /// wire is deleted, the machine falls silent.
    std::unique_ptr<Wire> AddMachine();

    /// Whether two machines hear each other directly. At the start all do.
    void SetConnected(const Address& a, const Address& b, bool connected);

    /// Datagrams that were sent, lost ones included.
    int GetSentCount() const { return mSentCount; }

private:
    class Machine;

    void Deliver(Machine& to, const Address& from, std::span<const std::uint8_t> datagram);
    bool Chance(double share);

    std::map<Address, Machine*> mMachines;
    std::set<std::pair<Address, Address>> mCut; // lower address first
    std::minstd_rand mRandom;
    int mSentCount = 0;
    std::uint8_t mLastNumber = 0;
};

}
