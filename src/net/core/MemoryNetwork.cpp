#include "net/core/MemoryNetwork.h"

#include <algorithm>

#include "kits/host/Time.h"

namespace Net
{

static constexpr std::uint16_t Port = 6112;

class MemoryNetwork::Machine : public Wire
{
public:
    Machine(MemoryNetwork& network, const Address& address) : mNetwork(network), mAddress(address)
    {
        mNetwork.mMachines[mAddress] = this;
    }
    ~Machine() override { mNetwork.mMachines.erase(mAddress); }

    Address GetLocalAddress() const override { return mAddress; }
    Address GetBroadcastAddress() const override { return sock::Address{0xFFFFFFFF, Port}; }

    SendResult Send(const Address& to, std::span<const std::uint8_t> datagram) override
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
    std::multimap<std::int64_t, Datagram> mArriving; // by the time of arrival, microseconds

private:
    MemoryNetwork& mNetwork;
    Address mAddress;
};

std::unique_ptr<Wire> MemoryNetwork::AddMachine()
{
    sock::Address address;
    sock::ParseAddress("10.0.0." + std::to_string(++mLastNumber), address);
    address.port = Port;
    return std::make_unique<Machine>(*this, address);
}

void MemoryNetwork::SetConnected(const Address& a, const Address& b, bool connected)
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

bool MemoryNetwork::Chance(double share)
{
    return share > 0 && std::uniform_real_distribution<>()(mRandom) < share;
}

void MemoryNetwork::Deliver(Machine& to, const Address& from, std::span<const std::uint8_t> datagram)
{
    if (datagram.size() > Wire::MaxReceivedSize || mCut.contains(std::minmax(to.GetLocalAddress(), from)) ||
        Chance(conditions.loss))
    {
        return;
    }
    for (int copies = Chance(conditions.repeats) ? 2 : 1; copies > 0; --copies)
    {
        const std::int64_t milliseconds = conditions.delay + mRandom() % (conditions.jitter + 1);
        to.mArriving.emplace(Plat::Time::GetClock().MonotonicMicroseconds() + milliseconds * 1000,
                             Machine::Datagram{from, {datagram.begin(), datagram.end()}});
    }
}

}
