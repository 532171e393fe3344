#include "PeopleTest.h"
#include "net/cache/UserCaches.h"
#include "net/core/Text.h"

namespace Net
{
namespace
{

struct AccountJobs : PeopleTest
{
    uint32_t Create(const std::u16string& name, const std::u16string& email = u"a@b.c")
    {
        const AccountCreateInfo info{name, Password, email, 2, u"Rex", u"Anna A.", u"Here", u"There", true};
        return Await<CreateAccountEvent>(0, [&] { Accounts(0).CreateAccount(info); }).info.result;
    }

    uint32_t CreateProfile(const std::u16string& name)
    {
        return Await<CreateProfileEvent>(0, [&] { Accounts(0).CreateProfile(0, name); }).request.result;
    }

    uint32_t DeleteProfile(const std::u16string& name)
    {
        return Await<DeleteProfileEvent>(0, [&] { Accounts(0).DeleteProfile(0, name); }).request.result;
    }

    ResetPasswordEvent Reset(const std::string& account, const std::u16string& answer)
    {
        return Await<ResetPasswordEvent>(0, [&] { Accounts(0).ResetPassword(account, answer, u"renewed"); });
    }

    bool LogsIn(const std::u16string& password)
    {
        return Await<LoginEvent>(0, [&] { Account(0).Login(0, u"anna", password); }).success;
    }

    size_t CountProfiles()
    {
        std::vector<UserInfo> profiles;
        Account(0).GetProfiles(0, profiles);
        return profiles.size();
    }
};

TEST_F(AccountJobs, AGuestReadsTermsAndQuestionsAndMakesAnAccount)
{
    StartGuest(0);
    std::u16string terms;
    std::vector<SecretQuestion> questions;

    const auto told = Await<GetTermsAndConditionsEvent>(0, [&] { Accounts(0).GetTermsAndConditions(terms); });
    const auto listed =
        Await<GetSecretQuestionListEvent>(0, [&] { Accounts(0).GetSecretQuestionList(questions); });
    EXPECT_TRUE(terms.empty() && questions.empty());
    EXPECT_TRUE(told.success && told.text.ends_with(u"Play fair and be polite."));
    ASSERT_EQ(listed.questions.size(), 4u);
    EXPECT_EQ(listed.questions[1].id, 2u);
    EXPECT_EQ(listed.questions[1].text, u"In which town did your parents meet?");

    Accounts(0).GetTermsAndConditions(terms);
    Accounts(0).GetSecretQuestionList(questions);
    EXPECT_EQ(terms, told.text);
    EXPECT_EQ(questions.size(), 4u);

    EXPECT_EQ(Create(u"anna"), 1u);
    EXPECT_EQ(Create(u"ANNA"), 2u);
    EXPECT_EQ(Create(u"b!"), 4u);
    EXPECT_EQ(Create(u"bert", u"nowhere"), 6u);
    EXPECT_TRUE(LogsIn(Password));
    EXPECT_FALSE(log.Contains("sesame") || log.Contains(HashPasswordMD5(Password)) || log.Contains("Rex"));
}

TEST_F(AccountJobs, AnAccountGoesOutInTheOrderOfTheCall)
{
    StartGuest(0);
    std::string seen;
    service->GetCalls().Serve<Methods::CreateAccount>(
        [&](Ostra::Session&, auto& name, auto& digest, auto& email, auto& unused, uint32_t question,
            auto& answer, auto&, auto& person, auto& line1, auto& line2, bool box, uint32_t& result) {
            EXPECT_EQ(Fault::ToNarrow(digest.GetText()), HashPasswordMD5(Password));
            seen = Fault::Format("%s|%s|%u|%u|%s|%s|%s|%s|%d", name.GetText(), email.GetText(), unused.size(),
                                 question, answer.GetText(), person.GetText(), line1.GetText(),
                                 line2.GetText(), box);
            result = 7; // one more than there are
        });

    EXPECT_EQ(Create(u"anna"), 0u);
    EXPECT_EQ(seen, "anna|a@b.c|0|2|Rex|Anna A.|Here|There|1");
}

TEST_F(AccountJobs, QuestionsThatDontMatchTheirIdsAreNone)
{
    StartGuest(0);
    Lie<Methods::GetSecretQuestionList>({{u"a", u"b"}, {1, 2, 3}});
    std::vector<SecretQuestion> held;

    const auto event = Await<GetSecretQuestionListEvent>(0, [&] { Accounts(0).GetSecretQuestionList(held); });

    EXPECT_TRUE(event.success && event.questions.empty());
}

TEST_F(AccountJobs, ProfilesComeAndGo)
{
    StartPeople(1);
    EXPECT_EQ(CreateProfile(u"scout"), ProfileRequest::Done);
    EXPECT_EQ(CreateProfile(u"spare"), ProfileRequest::Done);
    EXPECT_EQ(CreateProfile(u"Scout"), ProfileRequest::NameTaken);
    EXPECT_EQ(CreateProfile(u"x"), ProfileRequest::BadName);
    EXPECT_EQ(CountProfiles(), 3u);
    ASSERT_TRUE(Await<SelectProfileEvent>(0, [&] { Account(0).SelectProfile(0, u"scout"); }).success);

    EXPECT_EQ(DeleteProfile(u"scout"), ProfileRequest::IsSelected);
    EXPECT_TRUE(log.Contains("Unable to delete currently selected profile scout for playerIndex 0"));
    EXPECT_EQ(DeleteProfile(u"anna"), ProfileRequest::HasAccountName);
    EXPECT_EQ(DeleteProfile(u"nobody"), ProfileRequest::NotDeleted);
    EXPECT_EQ(DeleteProfile(u"spare"), ProfileRequest::Done);
    EXPECT_EQ(CountProfiles(), 2u);
}

TEST_F(AccountJobs, PasswordChangesTakeTurnsAndLaterCallsUseTheNewOne)
{
    StartPeople(1);
    const auto changes = Listen<ChangePasswordEvent>(0);

    Accounts(0).ChangePassword(0, Password, u"second");
    Accounts(0).ChangePassword(0, u"second", u"third");
    Accounts(0).ChangePassword(0, Password, u"fourth");
    ASSERT_TRUE(RunUntil([&] { return changes->size() == 3; }));

    EXPECT_TRUE(changes->at(0).success && changes->at(1).success);
    EXPECT_EQ(changes->at(1).change.newHash, HashPasswordMD5(u"third"));
    EXPECT_EQ(changes->at(2).change.result, PasswordChange::WrongOldPassword);
    EXPECT_EQ(CreateProfile(u"scout"), ProfileRequest::Done);

    Lie<Methods::ChangePassword>({false});
    const auto refused =
        Await<ChangePasswordEvent>(0, [&] { Accounts(0).ChangePassword(0, u"third", u"x"); });
    EXPECT_EQ(refused.change.result, PasswordChange::Refused);
    EXPECT_TRUE(Accounts(0).CheckPassword(u"third"));
}

TEST_F(AccountJobs, NewDetailsServeToResetAForgottenPassword)
{
    StartPeople(1);
    const auto set = [&](const AccountDetails& details) {
        return Await<SetAccountDetailsEvent>(0, [&] { Accounts(0).SetAccountDetails(0, details); }).success;
    };
    EXPECT_FALSE(set({u"no address", 3, u"Pong"}));
    EXPECT_TRUE(set({u"new@example.org", 3, u"Pong"}));
    const auto got = Await<GetAccountDetailsEvent>(0, [&] { Accounts(0).GetAccountDetails(0); });
    EXPECT_EQ(std::tie(got.details.email, got.details.secretQuestion, got.details.controller),
              std::tuple(u"new@example.org", 3u, 0));
    Await<LogoutEvent>(0, [&] { Account(0).Logout(0); });

    EXPECT_FALSE(Await<GetSecretQuestionEvent>(0, [&] { Accounts(0).GetSecretQuestion("nobody"); }).success);
    EXPECT_EQ(Await<GetSecretQuestionEvent>(0, [&] { Accounts(0).GetSecretQuestion("anna"); }).question.id,
              3u);
    EXPECT_EQ(Reset("nobody", u"Pong").result, 2u);
    const ResetPasswordEvent wrong = Reset("anna", u"Rex");
    EXPECT_TRUE(!wrong.success && wrong.result == 3);
    EXPECT_TRUE(Reset("anna", u"pong").success);
    EXPECT_FALSE(LogsIn(Password));
    EXPECT_TRUE(LogsIn(u"renewed"));
}

TEST_F(AccountJobs, EachEndsInItsEventWhenTheServiceIsGone)
{
    StartPeople(1);
    isServiceHanging = true;
    EXPECT_EQ(CreateProfile(u"scout"), 0u);
    EXPECT_TRUE(log.Contains("CreateProfileAsync [(6:6)"));

    service.reset();
    Run(1);
    EXPECT_EQ(Create(u"bert"), 0u);
    EXPECT_EQ(CreateProfile(u"scout"), ProfileRequest::NotCreated);
    EXPECT_EQ(DeleteProfile(u"scout"), ProfileRequest::NotDeleted);
    EXPECT_EQ(Reset("anna", u"Rex").result, ResetPasswordEvent::ConnectionLost);
    EXPECT_EQ(
        Await<ChangePasswordEvent>(0, [&] { Accounts(0).ChangePassword(0, Password, u"x"); }).change.result,
        0u);
    EXPECT_FALSE(Await<GetAccountDetailsEvent>(0, [&] { Accounts(0).GetAccountDetails(0); }).success);
}

struct UserJobs : PeopleTest
{
    UserIDCache& Ids() { return SelectMachine(0), *FindCache<UserIDCache>(); }
};

TEST_F(UserJobs, OneBatchHasUsersThatExistAndOthers)
{
    StartPeople(2);
    CreateAccount(1, u"carl");
    CreateAccount(1, u"dora");
    const UserIDEntry &bert = Ids().FindByName(u"BERT"), &nobody = Ids().FindByName(u"nobody");
    const UserNameEntry &dora = FindCache<UserNameCache>()->Lookup(UserId(4)),
                        &nameless = FindCache<UserNameCache>()->Lookup(UserId(9));
    UserStatusCache& statuses = *FindCache<UserStatusCache>();
    const UserStatusEntry &online = statuses.Lookup(Bert), &offline = statuses.Lookup(Carl),
                          &unknown = statuses.Lookup(UserId(9));
    Run(4);

    EXPECT_TRUE(bert.IsValid() && bert.user.id == Bert);
    EXPECT_TRUE(dora.IsValid() && dora.name == u"dora");
    EXPECT_TRUE(online.IsValid() && online.status == 0 && offline.IsValid() && offline.status == 1);
    for (const CacheEntry* entry : std::array<const CacheEntry*, 3>{&nobody, &nameless, &unknown})
    {
        EXPECT_EQ(entry->state, CacheEntry::State::Failed);
    }
    EXPECT_EQ(unknown.status, 1);
}

TEST_F(UserJobs, AnAnswerOfAnotherLengthStillEndsTheBatch)
{
    StartPeople(1);
    Lie<Methods::QueryProfile>({{5, 6, 7}, {}});
    const UserIDEntry& id = Ids().FindByName(u"bert");
    const UserNameEntry& name = FindCache<UserNameCache>()->Lookup(UserId(9));
    Run(4);

    EXPECT_EQ(id.user.id, UserId(5));
    EXPECT_TRUE(name.state == CacheEntry::State::Failed && !name.isQueued);
}

TEST_F(UserJobs, AGuestLooksNobodyUp)
{
    StartGuest(0);
    service->GetCalls().Serve<Methods::QueryProfile>([](auto&&...) { ADD_FAILURE(); });
    const UserIDEntry& entry = Ids().FindByName(u"anna");
    Run(1);

    EXPECT_EQ(entry.state, CacheEntry::State::Failed);
    EXPECT_FALSE(log.Contains("CallQueryProfile"));
}

}
}
