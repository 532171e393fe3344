#include <gtest/gtest.h>

#include <array>
#include <map>
#include <random>

#include "LanParty.h"
#include "kits/fault/Rand.h"
#include "kits/fault/TestLog.h"
#include "net/core/Clock.h"

using namespace Net;
using State = Session::State;

/// Machines that host, join, leave, kick each other out, crash and lose sight of each other, over a bad
/// network.
class Chaos
{
public:
    explicit Chaos(unsigned seed) : mRandom(seed)
    {
        Crt::Srand(seed);
        RestartNetworkClock();
        mParty.network.conditions = {.delay = 30, .jitter = 30, .loss = 0.15, .repeats = 0.02};
    }

    void Step()
    {
        const int machine = Roll(Count), other = Roll(Count);
        Session& session = mParty[machine];
        switch (Roll(11))
        {
        case 0:
        case 1:
        case 2:
        case 3:
        case 4:
            Play(machine);
            break;
        case 5:
            session.Disconnect({5, "bye"});
            break;
        case 6:
            session.KickOut(PeerId(1 + Roll(8)), {6, "out"});
            break;
        case 7:
            mParty.network.SetConnected(mParty.GetAddress(machine), mParty.GetAddress(other), false);
            Run(Roll(20'000));
            mParty.network.SetConnected(mParty.GetAddress(machine), mParty.GetAddress(other), true);
            break;
        case 8:
            Crash(machine);
            break;
        default:
            session.SendData(static_cast<SendMode>(Roll(4)), 0, 1, ByteVector(size_t(Roll(3000))));
        }
        Run(Roll(Roll(4) == 0 ? 10'000 : 600));
    }

    void Run(int milliseconds)
    {
        mParty.Run(milliseconds);
        for (int i = 0; i < Count; ++i)
        {
            for (const SessionEvent& event : mParty.At(i).events)
            {
                Note(i, event);
            }
            mParty.At(i).events.clear();
        }
    }

    /// Everybody knows the same peers and the same host as those that he knows, and whoever is alone knows
    /// nobody.
    bool IsSettled()
    {
        for (int i = 0; i < Count; ++i)
        {
            if (mParty[i].GetState() != State::Connected && !mSeen[i].empty())
            {
                return false;
            }
            for (const auto& [id, name] : mSeen[i])
            {
                const int other = name[0];
                if (mNames[other] != name || mSeen[other] != mSeen[i] ||
                    mParty[other].GetHostPeerID() != mParty[i].GetHostPeerID())
                {
                    return false;
                }
            }
        }
        return true;
    }

private:
    static constexpr int Count = 6;

    int Roll(int sides) { return int(mRandom() % unsigned(sides)); }

    /// Joins a session, or hosts one when there is none.
    void Play(int machine)
    {
        Session& session = mParty[machine];
        if (session.GetState() != State::Disconnected)
        {
            return;
        }
        mNames[machine] = {uint8_t(machine), ++mJoins};
        for (int i = 0, host = Roll(Count); i < Count; ++i, host = (host + 1) % Count)
        {
            if (mParty[host].IsHost())
            {
                session.Connect(mParty[host].GetSessionID(), mParty.GetAddress(host).ToString(), {},
                                mNames[machine]);
                return;
            }
        }
        session.Host(100u + mJoins, "", mNames[machine]);
    }

    /// The program ends without a word and is there again a moment later.
    void Crash(int machine)
    {
        const auto connect = [&](bool connected) {
            for (int i = 0; i < Count; ++i)
            {
                mParty.network.SetConnected(mParty.GetAddress(machine), mParty.GetAddress(i), connected);
            }
        };
        connect(false);
        mParty[machine].Reset({1, "crash"});
        mSeen[machine].clear();
        Run(200);
        connect(true);
    }

    void Note(int machine, const SessionEvent& event)
    {
        if (const auto* newPeer = std::get_if<NewPeerAcceptedEventEx>(&event))
        {
            mSeen[machine][newPeer->peer.id] = newPeer->customData;
        }
        else if (const auto* farewell = std::get_if<PeerDisconnectionEvent>(&event))
        {
            mSeen[machine].erase(farewell->peer.id);
        }
        const auto* outcome = std::get_if<ConnectionEvent>(&event);
        if (mParty[machine].GetLocalPeerID() == 0 ||
            (outcome && outcome->result.code != SessionOperationInfo::Success))
        {
            mSeen[machine].clear();
        }
    }

    LanParty mParty{Count};
    std::mt19937 mRandom;
    uint8_t mJoins = 0;
    std::array<ByteVector, Count> mNames; // what each joined with: its number and that of the join
    std::array<std::map<PeerId, ByteVector>, Count>
        mSeen; // the peers' names, as the events told each machine
};

TEST(Sessions, AgreeAgainWhateverHappened)
{
    Fault::TestLog log;
    // The last ones once ended with peers that nobody else knew, or with two hosts.
    for (const unsigned seed :
         {1, 2, 3, 4, 5, 6, 7, 8, 157, 527, 754, 769, 1369, 2272, 2939, 4081, 4555, 5243, 9787, 11276, 23968})
    {
        Chaos chaos(seed);
        for (int i = 0; i < 60; ++i)
        {
            chaos.Step();
        }
        chaos.Run(60'000);
        EXPECT_TRUE(chaos.IsSettled()) << "seed " << seed;
    }
}
