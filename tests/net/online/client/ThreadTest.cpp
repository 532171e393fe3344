/*
 * Runs sign-in, hosting and the loss of the service against a real service on the local machine,
 * once with each of two thread options. The fixture picks a free port, passes it on through the
 * options and only then creates the NetworkManager. Succeeds sends a request and then drives both
 * the service and the manager from the test's thread until the event arrives.
 */
#include "../../Online.h"

namespace Net
{
namespace
{

/// As in the program: real time, real UDP, and the online layer working on the network thread while the jobs
/// run on this one. Made for the thread sanitizer.
struct OnItsThread : testing::TestWithParam<const char*>
{
    OnItsThread()
    {
        // Replaces the X's in the folder's name in place, so everything that uses the folder must
        // come after this.
        EXPECT_TRUE(mkdtemp(folder.data()));
        // Port 0 lets the system choose a free one, which is why GetPort is asked afterwards.
        service.emplace(Ostra::Service::Settings{folder + "/service", "127.0.0.1", 0, 10});
        Plat::Options::Set("service", ("127.0.0.1:" + std::to_string(service->GetPort())).c_str());
        Plat::Options::Set(GetParam());
        NetworkManager::Settings settings;
        settings.cacheFolder = folder + "/";
        manager = NetworkManager::Create(settings, std::make_unique<StandardFeatures>());
    }

    ~OnItsThread() override
    {
        // The manager goes first, while its service and its cache folder still exist.
        NetworkManager::Destroy();
        Plat::Options::Remove("service");
        Plat::Options::Remove(GetParam());
        service.reset();
        std::filesystem::remove_all(folder);
    }

    template<class T> bool Succeeds(const auto& request)
    {
        // Listens before the request is made, so that an event raised during the request is not
        // missed.
        const Heard<T> heard;
        request();
        for (int tries = 0; heard.empty() && tries < 30'000; ++tries)
        {
            // A request may itself destroy the service, and then a sleep takes the place of its
            // turn.
            service ? service->Run(1) : Plat::Time::GetClock().Sleep(1);
            manager->Update();
        }
        return heard.at(0).success;
    }

    // Declared first and so destroyed last, after the service and the folder's name.
    Fault::TestLog log;
    std::string folder = testing::TempDir() + "online-XXXXXX";
    std::optional<Ostra::Service> service;
    NetworkManager* manager;
};

TEST_P(OnItsThread, SignsInHostsAndLosesTheService)
{
    AccountInterface& account = *manager->GetAccountInterface();
    AccountCreateInfo anna;
    anna.name = u"Anna";
    anna.password = u"sesame";
    anna.email = u"anna@example.org";
    anna.secretQuestion = 1;
    anna.secretAnswer = u"Rex";
    ASSERT_TRUE(Succeeds<ConnectEvent>([&] { account.Connect(); }));
    ASSERT_TRUE(
        Succeeds<CreateAccountEvent>([&] { manager->GetAccountManagementInterface()->CreateAccount(anna); }));
    ASSERT_TRUE(Succeeds<LoginEvent>([&] { account.Login(0, anna.name, anna.password); }));
    ASSERT_TRUE(Succeeds<SelectProfileEvent>([&] { account.SelectProfile(0, anna.name); }));
    EXPECT_TRUE(log.Contains("RegisterLocalURLs public [udp:/address=127.0.0.1;"));

    EXPECT_TRUE(Succeeds<HostEvent>([&] {
        manager->GetAdvertisementInterface()->Host(AdvertisementInfo::Service::Online, u"Game", 0, u"map", 2,
                                                   "");
    }));
    // Nobody asks for a connection here: the loss of the service is reported as a ConnectEvent
    // that failed. The match is still connected afterwards.
    EXPECT_FALSE(Succeeds<ConnectEvent>([&] { service.reset(); }));
    EXPECT_TRUE(log.Contains("NAT traversal no longer available"));
    EXPECT_TRUE(manager->GetMatchInterface()->IsConnected());
}

INSTANTIATE_TEST_SUITE_P(Threads, OnItsThread, testing::Values("sessionthread", "nosessionthread"));

}
}
