/*
 * Runs several network managers in one process over an in-memory network, so that tests can host,
 * join, hang or cut off machines. Start gives a machine its wire, address and cache prefix and
 * creates its manager; LogIn, Host and Join build on that, and Meet chains them into a shared
 * lobby. Time stands still until Run moves the fake clock and updates each running machine.
 * NetworkManager::Get answers for the selected machine, so helpers that go through At change the
 * selection as a side effect.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "net/StandardFeatures.h"
#include "net/core/Listener.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/AccountManagementInterface.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/MatchInterface.h"
#include "net/online/ServiceLayer.h"
#include "net/session/SessionManager.h"
#include "tests/net/MemoryNetwork.h"

namespace Net
{

/// Keeps the events of one kind that the selected machine gets.
template<class T> class Heard : public std::vector<T>, private EventListener
{
    void OnEvent(const Event& event) override
    {
        // Events of other types give null here and are passed over. The copy stays readable after
        // the dispatch.
        if (const T* wanted = event.As<T>())
        {
            this->push_back(*wanted);
        }
    }
};

/// Machines with all network features on one local network, with a clock that the test moves. Whatever names
/// a machine also selects it.
class Lan
{
public:
    static constexpr char16_t AccountName[] = u"local";

    Lan()
    {
        clock.now = 1'700'000'000'000'000;
        Plat::Time::SetClock(&clock);
        // mkdtemp writes the unique name over the six X's in place and needs them at the end, so
        // the slash can only follow afterwards.
        EXPECT_TRUE(mkdtemp(folder.data()));
        folder += '/';
    }

    virtual ~Lan()
    {
        // The managers end while the clock and the network still exist: a wire removes itself from
        // the network when it is deleted.
        for (int i = 0; i < int(mMachines.size()); ++i)
        {
            Stop(i);
        }
        SelectMachine(0);
        std::filesystem::remove_all(folder);
        Plat::Time::SetClock(nullptr);
    }

    /// A machine that has run before finds its files again.
    NetworkManager& Start(int index,
                          std::unique_ptr<ServiceLayer> services = std::make_unique<ServiceLayer>())
    {
        mMachines.resize(std::max(mMachines.size(), size_t(index) + 1));
        // A restart brings a new wire and so a new address, while the cache prefix depends on the
        // index alone. The address is noted before the wire is moved away.
        std::unique_ptr<Wire> wire = MakeWire();
        mMachines[size_t(index)] = {wire->GetLocalAddress(), true, false};
        SelectMachine(index);
        NetworkManager::Settings settings;
        settings.cacheFolder = folder + std::to_string(index) + "_";
        return *NetworkManager::Create(
            settings, std::make_unique<StandardFeatures>(std::move(wire), std::move(services)));
    }

    void Stop(int index)
    {
        SelectMachine(index);
        NetworkManager::Destroy();
        mMachines[size_t(index)].isRunning = false;
    }

    /// Makes the offline account and plays under its profile.
    void LogIn(int index)
    {
        AccountCreateInfo account;
        account.name = AccountName;
        account.isOffline = true;
        NetworkManager& manager = At(index);
        manager.GetAccountManagementInterface()->CreateAccount(account);
        Account(index).Login(LocalController, AccountName, u"");
        manager.Update();
        std::vector<UserInfo> profiles;
        ASSERT_TRUE(Account(index).GetProfiles(LocalController, profiles));
        Account(index).SelectProfile(LocalController, profiles.at(0).name);
        manager.Update();
    }

    void StartPlayers(int count)
    {
        for (int i = 0; i < count; ++i)
        {
            Start(i);
            LogIn(i);
        }
    }

    NetworkManager& At(int index)
    {
        SelectMachine(index);
        return *NetworkManager::Get();
    }
    AccountInterface& Account(int index) { return *At(index).GetAccountInterface(); }
    AdvertisementInterface& Games(int index) { return *At(index).GetAdvertisementInterface(); }
    MatchInterface& Lobby(int index) { return *At(index).GetMatchInterface(); }
    Address GetAddress(int index) const { return mMachines[size_t(index)].address; }

    UserId User(int index)
    {
        UserInfo user;
        Account(index).GetLocalUser(LocalController, user);
        return user.id;
    }

    MatchInfo Match(int index)
    {
        MatchInfo match;
        Lobby(index).GetMatchInfo(match);
        return match;
    }

    std::vector<AdvertisementInfo> Listed(int index)
    {
        std::vector<AdvertisementInfo> games;
        Games(index).GetAdvertisements(AdvertisementInterface::Source::LocalNetwork, games);
        return games;
    }

    template<class T> std::unique_ptr<Heard<T>> Listen(int index)
    {
        SelectMachine(index);
        return std::make_unique<Heard<T>>();
    }

    /// Leaves the selection as it was.
    void Run(float seconds)
    {
        constexpr int step = 10; // milliseconds
        // At selects each machine that is updated below, so the caller's selection is noted here
        // and put back at the end.
        const int selected = GetSelectedMachine();
        // Rounds to milliseconds, then up to full steps: 0.5 seconds make 50 steps, 0.015 seconds
        // make 2 and move the clock by 20 ms.
        for (int left = int(seconds * 1000 + 0.5f); left > 0; left -= step)
        {
            clock.Sleep(step);
            // The others come after the clock and before the machines, so what they send without
            // delay can be picked up in the same step.
            RunOthers();
            for (int i = 0; i < int(mMachines.size()); ++i)
            {
                const Machine& machine = mMachines[size_t(i)];
                if (machine.isRunning)
                {
                    machine.isHanging ? At(i).GetSessionManager()->PollOnce() : At(i).Update();
                }
            }
        }
        SelectMachine(selected);
    }

    /// On machine 0.
    void Host(uint32_t seats, const std::u16string& password = {})
    {
        constexpr auto service = AdvertisementInfo::Service::LocalNetwork;
        password.empty()
            ? Games(0).Host(service, u"Game", 0, u"map", seats, "settings")
            : Games(0).HostWithPassword(service, u"Game", 0, u"map", seats, "settings", password);
        // Gives the lobby 50 steps to open. A failed ASSERT leaves only this helper; the caller
        // goes on.
        Run(0.5f);
        ASSERT_TRUE(Lobby(0).IsConnected());
    }

    /// The first game that the machine lists.
    JoinEvent::Result Join(int index, const std::u16string& password = {})
    {
        // Waits up to 30 simulated seconds, and not at all if a game is already listed. If none
        // turns up, at(0) throws.
        for (int i = 0; i < 30 && Listed(index).empty(); ++i)
        {
            Run(1);
        }
        return Join(index, Listed(index).at(0), password);
    }

    JoinEvent::Result Join(int index, const AdvertisementInfo& game, const std::u16string& password = {})
    {
        // Listening starts before the request, so that an outcome raised within the call is not
        // missed. The wait ends with the first outcome or after 200 rounds, which are 100
        // simulated seconds; without an outcome the check fails and the result is R_Invalid.
        const auto outcomes = Listen<JoinEvent>(index);
        Games(index).JoinWithPassword(game, password);
        for (int i = 0; i < 200 && outcomes->empty(); ++i)
        {
            Run(0.5f);
        }
        EXPECT_EQ(outcomes->size(), 1u);
        return outcomes->empty() ? JoinEvent::R_Invalid : outcomes->front().result;
    }

    /// All sit in machine 0's lobby, in their order.
    void Meet(int count, uint32_t seats)
    {
        StartPlayers(count);
        Host(seats);
        for (int i = 1; i < count; ++i)
        {
            ASSERT_EQ(Join(i), JoinEvent::R_Success);
        }
        Run(3);
    }

    /// Only the machine's network thread still works.
    void SetHanging(int index, bool hangs) { mMachines[size_t(index)].isHanging = hangs; }

    /// The whole program stands still; what the others send waits for it.
    void SetStopped(int index, bool isStopped) { mMachines[size_t(index)].isRunning = !isStopped; }

    bool IsWorking(int index) const
    {
        return mMachines[size_t(index)].isRunning && !mMachines[size_t(index)].isHanging;
    }

    /// No goodbye: the machine just falls silent.
    void Kill(int index)
    {
        // The manager stays until Stop or the destructor and merely gets no more updates. Links
        // are cut by address, so a machine started again under this index can be heard: it has a
        // new one.
        mMachines[size_t(index)].isRunning = false;
        for (const Machine& other : mMachines)
        {
            network.SetConnected(other.address, GetAddress(index), false);
        }
    }

    Plat::FakeClock clock;
    MemoryNetwork network;
    std::string folder = testing::TempDir() + "lanXXXXXX";

private:
    // Called from Start and not from the constructor, so that an override takes effect.
    virtual std::unique_ptr<Wire> MakeWire() { return network.AddMachine(); }
    /// Whatever else takes part, once in each step.
    virtual void RunOthers() {}

    struct Machine
    {
        // Kept here because the wire moves into the features, while GetAddress must also work
        // after Stop.
        Address address;
        bool isRunning = false, isHanging = false;
    };
    std::vector<Machine> mMachines;
};

}
