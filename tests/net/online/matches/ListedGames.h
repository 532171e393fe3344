#pragma once

#include "net/features/InvitationInterface.h"
#include "tests/net/Online.h"

namespace Net
{

namespace Methods = OnlineKit::Methods;

/// Players who are logged in at a real service, and the games that they host there.
struct ListedGames : testing::Test, Fault::TestLog, Online
{
    using Online::Run;

    static constexpr int Anna = 0, Bert = 1, Cleo = 2;

    void SignUp(int count)
    {
        const char16_t* const names[] = {u"Anna", u"Bert", u"Cleo"};
        for (int i = 0; i < count; ++i)
        {
            ASSERT_NO_FATAL_FAILURE(StartPlayer(i, names[i]));
        }
    }

    HostEvent TryToHost(int index, const std::u16string& password = {})
    {
        constexpr auto online = AdvertisementInfo::Service::Online;
        return Await<HostEvent>(index, [&] {
            password.empty()
                ? Games(index).Host(online, u"Game", 0, u"ford", 4, "fast")
                : Games(index).HostWithPassword(online, u"Game", 0, u"ford", 4, "fast", password);
        });
    }

    /// Hosts a game and shows it. Answers its id.
    uint64_t Open(int index, const std::u16string& password = {})
    {
        const HostEvent hosted = TryToHost(index, password);
        EXPECT_TRUE(hosted.success);
        Lobby(index).SetVisible(true);
        Run(2);
        return hosted.advertisement.matchId;
    }

    std::vector<AdvertisementInfo> Fetch(int index)
    {
        return Await<GetAdvertisementsEvent>(index, [&] { Games(index).RefreshAdvertisements(); })
            .advertisements;
    }

    JoinEvent Enter(int index, const AdvertisementInfo& game, const std::u16string& password = {})
    {
        const JoinEvent joined =
            Await<JoinEvent>(index, [&] { Games(index).JoinWithPassword(game, password); });
        Run(2);
        return joined;
    }

    /// The first listed game.
    JoinEvent Enter(int index) { return Enter(index, Fetch(index).at(0)); }

    /// Their datagrams no longer reach each other.
    void Separate(int a, int b) { network.SetConnected(GetAddress(a), GetAddress(b), false); }

    InvitationInterface& Invitations(int index) { return *At(index).GetInvitationInterface(); }

    Fault::TestLog& log = *this; // a base, so that it outlives the machines
};

}
