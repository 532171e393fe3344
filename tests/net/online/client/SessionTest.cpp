/*
 * Connects machines to a service under varied conditions and checks the resulting ConnectEvent and
 * the state of the RendezvousManager. What the service should offer is written into its folder
 * before StartService, and the client's side comes from the options. Each attempt uses a machine
 * of its own, so that one test can compare a failure with a success.
 */
#include <fstream>

#include "../../Online.h"
#include "net/online/session/QuazalAsyncJob.h"

namespace Net
{
namespace
{

struct Session : testing::Test, Online
{
    using Online::Run;

    RendezvousManager* Manager(int index)
    {
        // Instance() answers for the selected machine, so the selection has to come first. The
        // answer can be null, as after a failed connection.
        SelectMachine(index);
        return RendezvousManager::Instance();
    }

    ConnectEvent Connect(int index)
    {
        Start(index, QuazalService::CreateServices());
        return Await<ConnectEvent>(index, [&] { Account(index).Connect(); });
    }
};

TEST(ResultNames, NameFacilityAndCode)
{
    // The top bit marks an error, the bits below it down to bit 16 are the facility, and the low
    // 16 bits are the code: 0x80030069 is an error of facility 3 with code 0x69, or 105. An
    // unknown facility gets the longer form, where the top bit decides between "error" and
    // "success".
    const std::pair<uint32_t, const char*> cases[] = {
        {0x80030069, "(3:105) RendezVousErrorCode::ConcurrentLoginDenied"},
        {0x00010001, "(1:1) CoreSuccessCode::Success"},
        {0x80050063, "(5:99) Transport::(unknown)"},
        {0x00050001, "(5:1) TransportSuccessCode::(unknown)"},
        {0x80070002, "7:2 (unknown)::(unknown) - an unknown error was returned"},
        {0x00070002, "7:2 (unknown)::(unknown) - an unknown success was returned"}};
    for (const auto& [code, name] : cases)
    {
        EXPECT_EQ(RendezvousManager::GetResultName(code), name);
    }
}

TEST_F(Session, ConnectsAsTheGuest)
{
    const ConnectEvent event = Connect(0);

    EXPECT_TRUE(event.success);
    EXPECT_EQ(event.info.serverMajor, 600u);
    EXPECT_EQ(event.info.patchSize, 0u);
    EXPECT_EQ(Manager(0)->GetState(), RendezvousManager::STATE_GUEST);
    EXPECT_TRUE(Account(0).IsConnected());
}

TEST_F(Session, ConnectingFailsWithoutAServiceAndWithOneThatHangs)
{
    isServiceHanging = true;
    EXPECT_FALSE(Connect(0).success);
    service.reset();
    EXPECT_FALSE(Connect(1).success);
    EXPECT_FALSE(Manager(1));
}

TEST_F(Session, AVersionThatIsNeverToldIsNoConnection)
{
    Start(0, QuazalService::CreateServices());
    const ConnectEvent event = Await<ConnectEvent>(0, [&] {
        Account(0).Connect();
        // The service may only hang once the guest is logged in, so that the question for the
        // version is what stays unanswered. The manager does not exist at first, hence the check
        // for null.
        while (!Manager(0) || Manager(0)->GetState() != RendezvousManager::STATE_GUEST)
        {
            Run(0.01f);
        }
        isServiceHanging = true;
    });
    EXPECT_FALSE(event.success);
}

TEST_F(Session, AnOlderProgramHearsOfItsPatch)
{
    std::filesystem::create_directories(GetServiceFolder() + "patches");
    // The five bytes are the patch size expected below. Each temporary stream closes its file at
    // the end of its statement, so the files are complete when the service starts.
    std::ofstream(GetServiceFolder() + "patches/next.tar") << "12345";
    std::ofstream(GetServiceFolder() + "settings.txt") << "major\t601\npatch\tnext.tar\n";
    StartService();

    const ConnectEvent event = Connect(0);

    EXPECT_TRUE(event.success);
    EXPECT_TRUE(event.info.patchName.ends_with(u"/patches/next.tar"));
    EXPECT_EQ(event.info.patchSize, 5u);
}

TEST_F(Session, TheGuestsPasswordIsASettingOfBothEnds)
{
    std::ofstream(GetServiceFolder() + "settings.txt") << "guestpassword\tclub\n";
    StartService();
    EXPECT_FALSE(Connect(0).success);

    Plat::Options::Set("guestpassword", "club");
    EXPECT_TRUE(Connect(1).success);
    // The options outlive the test, and a password left behind would make later guests fail.
    Plat::Options::Remove("guestpassword");
}

}
}
