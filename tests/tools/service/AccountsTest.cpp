/*
 * Drives a running service through client programs and checks how it answers about accounts,
 * logins and profiles. The tests create accounts, try right and wrong digests or answers, move the
 * time on with Pass and compare result codes. Some stop the service and restart it on the same
 * folder to see what was kept. Within a test the calls build on each other, since they share one
 * database.
 */
#include "ServiceTest.h"

namespace
{
struct Accounts : ServiceTest
{
    uint32_t Validate(Program& program, const String& name, const String& digest, uint32_t major = 600)
    {
        // Starts with a value that none of the tests expects, so a call that leaves it alone
        // cannot pass for a 0, which means accepted.
        uint32_t result = 100;
        Do(CallValidateAccount, program.accounts, name, digest, major, 0, u"", u"", &result, nullptr);
        return result;
    }

    // On success the account's password becomes OtherDigest, which later checks rely on. The clear
    // text sent along is one of those that the disk test looks for in the files.
    uint32_t Reset(Program& program, const String& answer)
    {
        return Ask<uint32_t>(CallResetPassword, program.accounts, u"anna", answer, u"in the clear",
                             OtherDigest);
    }
};

TEST_F(Accounts, WhatIsNoAccountIsRefused)
{
    const ProgramPtr guest = Guest();
    // The order matters: anna is created by the first case, so that the second finds the name
    // taken in spite of its capitals. In these cases 1 is a taken or reserved name, 3 a malformed
    // name or digest and 5 a bad mail address.
    const std::tuple<String, String, String, uint32_t> cases[] = {{u"anna", Digest, u"a@b", 0},
                                                                  {u"ANNA", Digest, u"a@b", 1},
                                                                  {u"gUest", Digest, u"a@b", 1},
                                                                  {u"an", Digest, u"a@b", 3},
                                                                  {u"x'); DROP TABLE", Digest, u"a@b", 3},
                                                                  {u"bert", u"secret", u"a@b", 3},
                                                                  {u"bert", Digest, u"", 5},
                                                                  {u"bert", Digest, u"a b@c", 5}};
    for (const auto& [name, digest, email, expected] : cases)
    {
        EXPECT_EQ(CreateAccount(*guest, name, digest, email), expected) << Fault::ToNarrow(name.GetText());
    }

    EXPECT_EQ(Validate(*guest, u"Anna", Digest), 0u);
    EXPECT_EQ(Validate(*guest, u"anna", OtherDigest), 1u);
    EXPECT_EQ(Validate(*guest, u"bert", Digest), 1u);
    // The names and digest are right here; only the version number is too low.
    EXPECT_EQ(Validate(*guest, u"anna", Digest, 599), 99u);
    EXPECT_EQ(LogIn(*guest, u"bert", Digest), Result::InvalidUsername);
    EXPECT_EQ(LogIn(*guest, u"anna", OtherDigest), Result::InvalidPassword);
    EXPECT_EQ(Call(CallGetCurrentVersion, guest->version, u"", u"", nullptr, nullptr),
              Result::NotAuthenticated);
    OnlineKit::SetAccessKey(u"other");
    // The same name and digest were accepted above, so the refusal comes from the changed key
    // alone.
    EXPECT_EQ(LogIn(*guest, u"anna", Digest), Result::AccessDenied);
}

TEST_F(Accounts, WhoHadNoAnswerCanAskForTheSameAccountAgain)
{
    const ProgramPtr guest = Guest(), other = Guest();
    EXPECT_EQ(CreateAccount(*guest, u"anna"), 0u);
    // Repeating the very same request from the same program counts as success, so a client whose
    // answer was lost can simply ask again. Another digest or another program gets the usual
    // "taken", and the last check shows that the first digest still holds.
    EXPECT_EQ(CreateAccount(*guest, u"anna"), 0u);
    EXPECT_EQ(CreateAccount(*guest, u"anna", OtherDigest), 1u);
    EXPECT_EQ(CreateAccount(*other, u"anna"), 1u);
    EXPECT_EQ(Validate(*guest, u"anna", Digest), 0u);
}

TEST_F(Accounts, AGuestMayDoLittleAndNothingWithoutTheDigest)
{
    const ProgramPtr anna = Player(u"anna"), guest = Guest();
    EXPECT_EQ(Call(CallQueryStatus, guest->profiles, Ids{anna->id}, nullptr), Result::AccessDenied);
    EXPECT_EQ(Call(CallQueryPrincipalsURLs, guest->matches, Ids{anna->id}, nullptr), Result::AccessDenied);
    EXPECT_EQ(Call(&FriendsClient::RequestFriendship, guest->friends, u"anna"), Result::AccessDenied);

    // From here on the guest passes a wrong digest. These calls are refused for that reason, not
    // because a guest makes them.
    EXPECT_EQ(Call(CallGetProfiles, guest->profiles, u"anna", OtherDigest, nullptr), Result::InvalidPassword);
    EXPECT_EQ(Call(CallGetAccountDetails, guest->accounts, u"anna", OtherDigest, nullptr, nullptr, nullptr),
              Result::InvalidPassword);
    EXPECT_FALSE(Ask<bool>(CallChangePassword, guest->accounts, u"anna", OtherDigest, OtherDigest));
    EXPECT_FALSE(Ask<bool>(CallSetAccountDetails, guest->accounts, u"anna", OtherDigest, u"c@d", 1, u"x"));
    EXPECT_EQ(Ask<uint32_t>(CallCreateProfile, guest->profiles, u"spy", OtherDigest, u"", u"anna"), 1u);
    // The refused password change must have left no trace, and anna must not have been told of
    // anything.
    EXPECT_EQ(Validate(*guest, u"anna", OtherDigest), 1u);
    EXPECT_EQ(Heard(*anna), Lines{});
}

TEST_F(Accounts, ASecondLoginAsksTheFirstToLeave)
{
    const ProgramPtr first = Player(u"anna"), second = Guest();
    // Validating the name of someone who is logged in is what sends the message to the first
    // program. The login right after it is still denied, because the first has had no time to
    // leave.
    EXPECT_EQ(Validate(*second, u"anna", Digest), 0u);
    EXPECT_EQ(Heard(*first), Lines{"1001/0 0 1 0 anna"});
    EXPECT_EQ(LogIn(*second, u"anna", Digest), Result::ConcurrentLoginDenied);

    Do(&RendezVous::Logout, first->backEnd, nullptr);
    EXPECT_EQ(Call(CallGetTips, first->news, u"", nullptr), Result::NotAuthenticated);
    // Works at once after the logout, and ignores the case of the name.
    EXPECT_EQ(LogIn(*second, u"ANNA", Digest), Result::Success);
}

TEST_F(Accounts, WhoIsAskedToLeaveAndStaysIsCutOff)
{
    const ProgramPtr thief = Player(u"anna"), owner = Guest();
    Validate(*owner, u"anna", Digest);
    // Ten seconds after the request the name is free although the first program has not logged
    // out. The longer wait afterwards shows that the new login itself is not cut off.
    Pass(10);
    EXPECT_EQ(LogIn(*owner, u"anna", Digest), Result::Success);
    Pass(60);
    EXPECT_EQ(Call(CallGetTips, owner->news, u"", nullptr), Result::Success);
}

TEST_F(Accounts, ProfilesComeAndGoAndTheirIdsAreNeverUsedAgain)
{
    const ProgramPtr anna = Player(u"anna"), other = Guest();
    const auto create = [&](const String& name) {
        return Ask<uint32_t>(CallCreateProfile, anna->profiles, name, Digest, u"", u"anna");
    };
    // With anna as number 1 these become 2 to 8, which fills the eight places of an account.
    for (const char16_t* name : {u"an2", u"an3", u"an4", u"an5", u"an6", u"an7", u"an8"})
    {
        EXPECT_EQ(create(name), 0u);
    }
    // The order in which the three calls run is left open by the language, which does not matter
    // because each is refused. A taken or malformed name is reported as such even when the account
    // is full.
    EXPECT_EQ(std::tuple(create(u"an9"), create(u"AN2"), create(u"a b")), std::tuple(4, 3, 5));

    ASSERT_EQ(LogIn(*other, u"an7", Digest), Result::Success);
    // Anna's program moves to an2, so the profile anna is no longer in use. Its refusal below is
    // therefore not a matter of being logged in, as it is for an7.
    ASSERT_EQ(LogIn(*anna, u"an2", Digest), Result::Success);
    EXPECT_FALSE(Ask<bool>(CallDeleteProfile, anna->profiles, u"an7", Digest));
    EXPECT_FALSE(Ask<bool>(CallDeleteProfile, anna->profiles, u"anna", Digest));
    EXPECT_FALSE(Ask<bool>(CallDeleteProfile, anna->profiles, u"an8", OtherDigest));
    EXPECT_TRUE(Ask<bool>(CallDeleteProfile, anna->profiles, u"an8", Digest));
    EXPECT_EQ(create(u"an9"), 0u);

    Ids ids;
    Strings names;
    Do(CallQueryProfile, anna->profiles, Strings{u"AN9", u"an8"}, Ids{8, 1}, &ids, &names);
    // The new an9 has the number 9 although 8 had become free, and both the name and the number of
    // the deleted profile find nothing.
    EXPECT_EQ(ids, (Ids{9, 0}));
    EXPECT_EQ(names, (Strings{u"", u"anna"}));
    // Profile 7 is logged in and gives 0, 1 is not and gives 1, and the deleted 8 gives the
    // largest number.
    EXPECT_EQ(Ask<Numbers>(CallQueryStatus, anna->profiles, Ids{7, 1, 8}), (Numbers{0, 1, ~0u}));
}

TEST_F(Accounts, GuessingTheSecretAnswerLocksItForAQuarterOfAnHour)
{
    const ProgramPtr guest = Guest();
    CreateAccount(*guest, u"anna");
    for (int i = 0; i < 5; ++i)
    {
        EXPECT_EQ(Reset(*guest, u"Bello"), 2u);
    }
    // One second before the quarter of an hour is over even the right answer is refused. That
    // attempt does not prolong the lock, since a second later the answer is accepted, with spaces
    // and capitals ignored.
    Pass(15 * 60 - 1);
    EXPECT_EQ(Reset(*guest, u"Rex"), 4u);
    Pass(1);
    EXPECT_EQ(Reset(*guest, u" rex "), 0u);
    EXPECT_EQ(Validate(*guest, u"anna", Digest), 1u);
    EXPECT_EQ(Validate(*guest, u"anna", OtherDigest), 0u);
}

TEST_F(Accounts, OneAddressMakesThirtyADay)
{
    const ProgramPtr guest = Guest();
    const auto create = [&](int number) {
        return CreateAccount(*guest, Fault::ToWide("player" + std::to_string(number)));
    };
    for (int i = 0; i < 30; ++i)
    {
        EXPECT_EQ(create(i), 0u);
    }
    EXPECT_EQ(create(30), 6u);
    // A thirtieth of a day is 48 minutes. The allowance comes back bit by bit, so this wait is
    // good for exactly one more account and not for thirty.
    Pass(24 * 3600 / 30);
    EXPECT_EQ(create(30), 0u);
    EXPECT_EQ(create(31), 6u);
}

TEST_F(Accounts, WhatWasConfirmedIsOnDiskAndNoSecretIsReadable)
{
    const ProgramPtr guest = Guest();
    CreateAccount(*guest, u"anna");
    EXPECT_TRUE(
        Ask<bool>(CallSetAccountDetails, guest->accounts, u"anna", Digest, u"new@mail", 3, u"fido the dog"));
    // The empty answer leaves the stored one in place while the mail address changes, as the reset
    // with the old answer then shows.
    EXPECT_TRUE(Ask<bool>(CallSetAccountDetails, guest->accounts, u"anna", Digest, u"newer@mail", 3, u""));
    EXPECT_EQ(Reset(*guest, u"Fido the dog"), 0u);

    // The files of a running service are what a kill would leave.
    std::map<std::filesystem::path, std::string> files;
    for (const char* name : {"service.db", "service.db-wal"})
    {
        // Copied while the service runs, because shutting down may still change the database and
        // its log. The copies are written back once it has stopped.
        files[folder / name] = (std::ostringstream() << std::ifstream(folder / name).rdbuf()).str();
    }
    service.reset();
    for (const auto& [path, bytes] : files)
    {
        std::ofstream(path) << bytes;
        for (const char* secret : {"fido", "in the clear", "23456789-1011", "9999999999"})
        {
            EXPECT_EQ(bytes.find(secret), bytes.npos) << secret;
        }
    }
    Restart();

    String email, answer;
    Id question = 0;
    // The new digest is accepted after the restart, so the reset had reached the files. The secret
    // answer comes back empty even to its owner.
    Do(CallGetAccountDetails, Guest()->accounts, u"anna", OtherDigest, &email, &question, &answer);
    EXPECT_TRUE(email == u"newer@mail" && question == 3 && answer == u"");
    // A second service on the folder of the running one must refuse to start.
    EXPECT_THROW(Ostra::Service({folder, "127.0.0.1", 0, 10}), std::runtime_error);
}

TEST_F(Accounts, ADatabaseOfTheLastVersionIsTakenOver)
{
    CreateAccount(*Guest(), u"anna");
    service.reset();
    {
        // Gives the database its former layout, with the wrong answers counted in the accounts
        // table. The inner block closes it before the service opens the file again.
        Ostra::Database old(folder / "service.db",
                            "DROP TABLE guesses;"
                            "ALTER TABLE accounts ADD wrong_answers INTEGER NOT NULL DEFAULT 0;"
                            "ALTER TABLE accounts ADD locked_until INTEGER NOT NULL DEFAULT 0;");
    }
    Restart();
    const ProgramPtr guest = Guest();
    EXPECT_EQ(Validate(*guest, u"anna", OtherDigest), 1u);
    EXPECT_EQ(Validate(*guest, u"anna", Digest), 0u);
    // Wrong and right answers must work without the dropped table, so the restart has to have made
    // it anew. Creating bert shows that new rows fit as well.
    EXPECT_EQ(Reset(*guest, u"Bello"), 2u);
    EXPECT_EQ(Reset(*guest, u"Rex"), 0u);
    EXPECT_EQ(CreateAccount(*guest, u"bert"), 0u);
}
}
