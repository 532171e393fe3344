#pragma once

#include <algorithm>
#include <cstdint>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <utility>

#include "kits/host/Time.h"
#include "net/core/Wire.h"

namespace Net
{

/// A local network inside the process, with any delay and loss. Time is Plat::Time's: with a Plat::FakeClock
/// nothing arrives before the clock is moved. The same calls always lose the same datagrams.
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
    std::unique_ptr<Wire> AddMachine()
    {
        sock::Address address;
        sock::ParseAddress("10.0.0." + std::to_string(++mLastNumber), address);
        address.port = Port;
        return std::make_unique<Machine>(*this, address);
    }

    /// Whether two machines hear each other directly. At the start all do.
    void SetConnected(const Address& a, const Address& b, bool connected)
    {
        const std::pair<Address, Address> pair = std::minmax(a, b);
        if (connected)
        {
            mCut.erase(pair);
        }
        else
        {
            mCut.insert(pair);
        }
    }

    /// Datagrams that were sent, lost ones included.
    int GetSentCount() const { return mSentCount; }

private:
    static constexpr uint16_t Port = 6112;

    class Machine : public Wire
    {
    public:
        Machine(MemoryNetwork& network, const Address& address) : mNetwork(network), mAddress(address)
        {
            mNetwork.mMachines[mAddress] = this;
        }
        ~Machine() override { mNetwork.mMachines.erase(mAddress); }

        Address GetLocalAddress() const override { return mAddress; }
        Address GetBroadcastAddress() const override { return sock::Address{0xFFFFFFFF, Port}; }

        SendResult Send(const Address& to, std::span<const uint8_t> datagram) override
        {
            ++mNetwork.mSentCount;
            if (to == GetBroadcastAddress())
            {
                for (const auto& [address, machine] : mNetwork.mMachines)
                {
                    mNetwork.Deliver(*machine, mAddress, datagram);
                }
            }
            else if (const auto found = mNetwork.mMachines.find(to); found != mNetwork.mMachines.end())
            {
                mNetwork.Deliver(*found->second, mAddress, datagram);
            }
            return SendResult::Sent;
        }

        bool Receive(Address& from, ByteVector& datagram) override
        {
            const auto first = mArriving.begin();
            if (first == mArriving.end() || first->first > Plat::Time::GetClock().MonotonicMicroseconds())
            {
                return false;
            }
            from = first->second.from;
            datagram = std::move(first->second.bytes);
            mArriving.erase(first);
            return true;
        }

        struct Datagram
        {
            Address from;
            ByteVector bytes;
        };
        std::multimap<int64_t, Datagram> mArriving; // by the time of arrival, microseconds

    private:
        MemoryNetwork& mNetwork;
        Address mAddress;
    };

    void Deliver(Machine& to, const Address& from, std::span<const uint8_t> datagram)
    {
        if (datagram.size() > Wire::MaxReceivedSize ||
            mCut.contains(std::minmax(to.GetLocalAddress(), from)) || Chance(conditions.loss))
        {
            return;
        }
        for (int copies = Chance(conditions.repeats) ? 2 : 1; copies > 0; --copies)
        {
            const int64_t milliseconds = conditions.delay + mRandom() % (conditions.jitter + 1);
            to.mArriving.emplace(Plat::Time::GetClock().MonotonicMicroseconds() + milliseconds * 1000,
                                 Machine::Datagram{from, {datagram.begin(), datagram.end()}});
        }
    }

    bool Chance(double share) { return share > 0 && std::uniform_real_distribution<>()(mRandom) < share; }

    std::map<Address, Machine*> mMachines;
    std::set<std::pair<Address, Address>> mCut; // lower address first
    std::minstd_rand mRandom;
    int mSentCount = 0;
    uint8_t mLastNumber = 0;
};

}
