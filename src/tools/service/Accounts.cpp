#include "tools/service/Accounts.h"

#include <algorithm>

#include "kits/fault/Utf.h"
#include "kits/host/Time.h"
#include "tools/service/Content.h"
#include "tools/service/Ratings.h"

namespace Ostra
{

namespace
{
constexpr Id FirstGuestId = 0x70000000;
constexpr int MaxProfiles = 8;
constexpr int64_t LeavingPatienceMs = 10'000;

bool IsDigit(char16_t unit)
{
    return unit >= u'0' && unit <= u'9';
}

bool IsGuestName(const String& name)
{
    return ToLower(name.GetText()) == ToLower(OnlineKit::GuestName);
}

bool IsGoodName(const String& name)
{
    const std::u16string lower = ToLower(name.GetText());
    return lower.size() >= 3 && lower.size() <= 32 && std::ranges::all_of(lower, [](char16_t unit) {
               return IsDigit(unit) || (unit >= u'a' && unit <= u'z');
           });
}

/// Sixteen signed bytes in decimal, with nothing between them.
bool IsGoodDigest(const String& digest)
{
    const std::u16string& text = digest.GetText();
    return text.size() >= 16 && text.size() <= 64 &&
           std::ranges::all_of(text, [](char16_t unit) { return IsDigit(unit) || unit == u'-'; });
}

bool IsGoodEmail(const String& email)
{
    const std::u16string& text = email.GetText();
    return text.size() <= 254 && std::ranges::count(text, u'@') == 1 && text.front() != u'@' &&
           text.back() != u'@' && std::ranges::min(text) > u' ';
}

std::string WithoutCase(const String& answer)
{
    return Fault::ToNarrow(ToLower(answer.GetText()));
}

/// Nor with blanks around it.
std::string NormalizeAnswer(const String& answer)
{
    const std::string text = WithoutCase(answer);
    const size_t begin = std::min(text.find_first_not_of(' '), text.size());
    return text.substr(begin, text.find_last_not_of(' ') + 1 - begin);
}
}

Accounts::Accounts(Shared& shared, Secrets& secrets, Ratings& ratings)
    : mShared(shared), mDatabase(shared.database), mSecrets(secrets), mRatings(ratings), mGuesses(shared)
{
    CallTable& calls = shared.calls;
    calls.Serve<Methods::SessionLogin>(this, &Accounts::Login);
    calls.Serve<Methods::SessionLogout>([this](Session& session) { mShared.sessions.LogOut(session); });
    calls.Serve<Methods::CreateAccount>(this, &Accounts::Create);
    calls.Serve<Methods::ValidateAccount>(this, &Accounts::Validate);
    calls.Serve<Methods::Logout>([](Session&, const String&) {}); // validating leaves nothing behind
    calls.Serve<Methods::ChangePassword>(this, &Accounts::ChangePassword);
    calls.Serve<Methods::ResetPassword>(this, &Accounts::ResetPassword);
    calls.Serve<Methods::GetAccountDetails>(this, &Accounts::GetDetails);
    calls.Serve<Methods::SetAccountDetails>(this, &Accounts::SetDetails);
    calls.Serve<Methods::GetSecretQuestion>(this, &Accounts::GetSecretQuestion);
    calls.Serve<Methods::GetProfiles>(this, &Accounts::GetProfiles);
    calls.Serve<Methods::CreateProfile>(this, &Accounts::CreateProfile);
    calls.Serve<Methods::DeleteProfile>(this, &Accounts::DeleteProfile);
    calls.Serve<Methods::QueryProfile>(this, &Accounts::QueryProfile);
    calls.Serve<Methods::QueryStatus>(this, &Accounts::QueryStatus);
}

Id Accounts::FindAccount(const String& name) const
{
    return mDatabase.QueryOne<Id>("SELECT id FROM accounts WHERE name = ?", name.GetText()).value_or(0);
}

Id Accounts::FindAccountOfProfile(const String& name) const
{
    return mDatabase.QueryOne<Id>("SELECT account FROM profiles WHERE name = ?", name.GetText()).value_or(0);
}

Id Accounts::Authenticate(Session& session, Id account, const String& digest)
{
    const auto stored = mDatabase.QueryOne<std::string>("SELECT digest FROM accounts WHERE id = ?", account);
    if (!stored || !IsGoodDigest(digest))
    {
        return 0;
    }
    if (mGuesses.GetPause(session, account, Guesses::Password) > 0)
    {
        mShared.log.Write(session.ip,
                          "%S: a password came during the pause after wrong ones, and was refused",
                          mShared.GetAccountName(account));
        throw Refusal{Result::AccessDenied};
    }
    if (mSecrets.Matches(session.memo, Fault::ToNarrow(digest.GetText()), *stored))
    {
        mGuesses.Forget(session, account, Guesses::Password);
        return account;
    }
    mGuesses.CountWrong(session, account, Guesses::Password);
    return 0;
}

/// Without an answer the password can't be reset.
std::string Accounts::HashAnswer(Session& session, const String& answer)
{
    return answer == u"" ? "" : mSecrets.Hash(session.memo, NormalizeAnswer(answer));
}

void Accounts::StoreDigest(Session& session, Id account, const String& digest)
{
    mDatabase.Execute("UPDATE accounts SET digest = ? WHERE id = ?",
                      mSecrets.Hash(session.memo, Fault::ToNarrow(digest.GetText())), account);
}

void Accounts::Login(Session& session, const String& key, const String& name, const String& digest,
                     uint32_t wireVersion, Id& id, String& message)
{
    mShared.sessions.LogOut(session);
    Require(key == OnlineKit::AccessKey && wireVersion == OnlineKit::WireVersion, Result::AccessDenied);
    message = u"";
    if (IsGuestName(name))
    {
        if (Fault::ToNarrow(digest.GetText()) != mShared.content.guestPassword)
        {
            mShared.log.Write(session.ip, "a program gave a wrong guest password");
            throw Refusal{Result::InvalidPassword};
        }
        id = FirstGuestId + mGuests++ % FirstGuestId;
        return mShared.sessions.LogIn(session, {id, 0, OnlineKit::GuestName});
    }
    const Id account = FindAccountOfProfile(name);
    Require(account != 0, Result::InvalidUsername);
    Require(Authenticate(session, account, digest) != 0, Result::InvalidPassword);
    Require(mDatabase.QueryOne<int>("SELECT has_agreed FROM accounts WHERE id = ?", account) != 0,
            Result::AccessDenied);
    id = mShared.FindProfile(name);
    Require(!mShared.sessions.Find(id), Result::ConcurrentLoginDenied);
    mShared.sessions.LogIn(session, {id, account, mShared.GetProfileName(id)});
}

void Accounts::Create(Session& session, const String& name, const String& digest, const String& email,
                      const Strings&, Id question, const String& answer, const String&, const String&,
                      const String&, const String&, bool, Code& result)
{
    constexpr Code nameTaken = 1, badName = 3, badEmail = 5, notSaved = 6;
    // A program asks again when the answer took too long for it.
    const std::string request = FastHash(Fault::ToNarrow(name.GetText() + u'\n' + digest.GetText()));
    result = 0;
    if (request == session.madeAccount && FindAccount(name) != 0)
    {
        return;
    }
    result = !IsGoodName(name) || !IsGoodDigest(digest)       ? badName
             : IsGuestName(name) || mShared.FindProfile(name) ? nameTaken
             : !IsGoodEmail(email)                            ? badEmail
                                                              : 0;
    if (result != 0)
    {
        return;
    }
    const std::string answerHash = HashAnswer(session, answer);
    const std::string digestHash = mSecrets.Hash(session.memo, Fault::ToNarrow(digest.GetText()));
    if (!mShared.limits.accounts.Take(session.ip))
    {
        mShared.log.Write(session.ip, "no new account: thirty a day from one address");
        result = notSaved;
        return;
    }
    const Id account = mDatabase.Insert(
        "INSERT INTO accounts (name, digest, email, question, answer) VALUES (?, ?, ?, ?, ?)", name.GetText(),
        digestHash, email.GetText(), question, answerHash);
    mDatabase.Insert("INSERT INTO profiles (account, name) VALUES (?, ?)", account, name.GetText());
    mDatabase.Commit(); // it may fail, and the log must not claim what isn't so
    session.madeAccount = request;
    mShared.log.Write(session.ip, "%S: new account", name.GetText());
}

void Accounts::Validate(Session& session, const String& name, const String& digest, uint32_t major, uint32_t,
                        const String&, const String&, Code& result,
                        Quazal::ServerProvidedGameSettings& settings)
{
    constexpr Code wrong = 1, termsNotAgreed = 4, otherVersion = 99;
    const Id account = FindAccount(name);
    if (major != mShared.content.versionMajor)
    {
        mShared.log.Write(session.ip, "a program of version %u was sent away: %u is wanted", major,
                          mShared.content.versionMajor);
        result = otherVersion;
        return;
    }
    if (!Authenticate(session, account, digest))
    {
        result = wrong;
        return;
    }
    if (mDatabase.QueryOne<int>("SELECT has_agreed FROM accounts WHERE id = ?", account) == 0)
    {
        result = termsNotAgreed;
        return;
    }
    result = 0;
    settings.Values = {0, 1};

    // A program that is logged in under this account elsewhere is asked to leave, so that its profile is free
    // when it is chosen. If it stays, it is disconnected.
    for (const auto& [profile] : mDatabase.Query<Id>("SELECT id FROM profiles WHERE account = ?", account))
    {
        Session* other = mShared.sessions.Find(profile);
        if (!other || other == &session)
        {
            continue;
        }
        mShared.sessions.Notify(profile, {0, AccountNotice, 1, 0, name});
        other->leavesBy = std::min(other->leavesBy, Now() + LeavingPatienceMs);
    }
}

void Accounts::ChangePassword(Session& session, const String& name, const String& digest,
                              const String& newDigest, bool& isDone)
{
    const Id account = Authenticate(session, FindAccount(name), digest);
    isDone = account != 0 && IsGoodDigest(newDigest);
    if (!isDone)
    {
        return;
    }
    StoreDigest(session, account, newDigest);
    mDatabase.Commit();
    mShared.log.Write(session.ip, "%S: new password", mShared.GetAccountName(account));
}

void Accounts::ResetPassword(Session& session, const String& name, const String& answer, const String&,
                             const String& newDigest, Code& result)
{
    constexpr Code unknown = 1, wrongAnswer = 2, refused = 4;
    const Id account = FindAccount(name);
    const auto stored = mDatabase.QueryOne<std::string>("SELECT answer FROM accounts WHERE id = ?", account);
    if (!stored)
    {
        result = unknown;
        return;
    }
    if (!IsGoodDigest(newDigest) || mGuesses.GetPause(session, account, Guesses::Answer) > 0)
    {
        result = refused;
        return;
    }
    const bool isRight = mSecrets.Matches(session.memo, NormalizeAnswer(answer), *stored) ||
                         (NormalizeAnswer(answer) != WithoutCase(answer) && // old accounts may have blanks
                          mSecrets.Matches(session.memo, WithoutCase(answer), *stored));
    if (!isRight)
    {
        mGuesses.CountWrong(session, account, Guesses::Answer);
        result = wrongAnswer;
        return;
    }
    result = 0;
    StoreDigest(session, account, newDigest);
    mGuesses.Forget(session, account, Guesses::Answer);
    mGuesses.Forget(session, account, Guesses::Password);
    mDatabase.Commit();
    mShared.log.Write(session.ip, "%S: new password, by the secret answer", mShared.GetAccountName(account));
}

/// The answer is known only as a hash: it goes out empty, and an empty one that comes back leaves it as it
/// is.
void Accounts::GetDetails(Session& session, const String& name, const String& digest, String& email,
                          Id& question, String& answer)
{
    const Id account = Authenticate(session, FindAccount(name), digest);
    Require(account != 0, Result::InvalidPassword);
    std::tie(email, question) =
        mDatabase.Query<std::u16string, Id>("SELECT email, question FROM accounts WHERE id = ?", account)
            .front();
    answer = u"";
}

void Accounts::SetDetails(Session& session, const String& name, const String& digest, const String& email,
                          Id question, const String& answer, bool& isDone)
{
    const Id account = Authenticate(session, FindAccount(name), digest);
    const bool lacksAnswer =
        answer == u"" &&
        mDatabase.QueryOne<Id>("SELECT question FROM accounts WHERE id = ?", account) != question;
    isDone = account != 0 && IsGoodEmail(email) && !lacksAnswer;
    if (!isDone)
    {
        return;
    }
    mDatabase.Execute("UPDATE accounts SET email = ? WHERE id = ?", email.GetText(), account);
    if (answer != u"")
    {
        mDatabase.Execute("UPDATE accounts SET question = ?, answer = ? WHERE id = ?", question,
                          HashAnswer(session, answer), account);
    }
}

void Accounts::GetSecretQuestion(Session&, const String& name, String& text, Id& question)
{
    const Strings& questions = mShared.content.questions;
    question =
        mDatabase
            .QueryOne<Id>("SELECT question FROM accounts WHERE name = ? AND answer != ''", name.GetText())
            .value_or(0);
    text = question >= 1 && question <= questions.size() ? questions[question - 1] : u"";
}

// Profiles --------------------------------------------------------------------------------------------------

void Accounts::GetProfiles(Session& session, const String& name, const String& digest,
                           std::vector<Quazal::ProfileListElement>& profiles)
{
    constexpr uint32_t none = 255;
    const Id account = Authenticate(session, FindAccount(name), digest);
    Require(account != 0, Result::InvalidPassword);
    for (const auto& [id, profileName] : mDatabase.Query<Id, std::u16string>(
             "SELECT id, name FROM profiles WHERE account = ? ORDER BY id", account))
    {
        const std::vector<Quazal::HVN_MatchStats> best = mRatings.GetEntries(Ratings::Player, id, false);
        Quazal::ProfileListElement& profile = profiles.emplace_back();
        profile.ProfileID = id;
        profile.ProfileName = profileName;
        profile.ProfileValue1 = best.empty() ? none : best[0].Value1;
        profile.ProfileValue2 = best.empty() ? none : best[0].Value2;
        profile.ProfileValue3 = best.empty() ? 0 : best[0].Value10;
    }
}

void Accounts::CreateProfile(Session& session, const String& profile, const String& digest, const String&,
                             const String& name, Code& result)
{
    constexpr Code wrongPassword = 1, nameTaken = 3, tooMany = 4, badName = 5;
    const Id account = Authenticate(session, FindAccount(name), digest);
    const int count = *mDatabase.QueryOne<int>("SELECT count(*) FROM profiles WHERE account = ?", account);
    result = account == 0                                           ? wrongPassword
             : !IsGoodName(profile)                                 ? badName
             : IsGuestName(profile) || mShared.FindProfile(profile) ? nameTaken
             : count >= MaxProfiles                                 ? tooMany
                                                                    : 0;
    if (result == 0)
    {
        mDatabase.Insert("INSERT INTO profiles (account, name) VALUES (?, ?)", account, profile.GetText());
    }
}

void Accounts::DeleteProfile(Session& session, const String& profile, const String& digest, bool& isDone)
{
    const Id id = mShared.FindProfile(profile);
    isDone = Authenticate(session, FindAccountOfProfile(profile), digest) && !FindAccount(profile) &&
             !mShared.sessions.Find(id);
    if (!isDone)
    {
        return;
    }
    Ratings::Forget(mDatabase, id);
    mDatabase.Execute("DELETE FROM profiles WHERE id = ?", id);
}

void Accounts::QueryProfile(Session&, const Strings& names, const Ids& ids, Ids& idsOfNames,
                            Strings& namesOfIds)
{
    Require(names.size() + ids.size() <= MaxQueries, Result::InvalidArgument);
    for (const String& name : names)
    {
        idsOfNames.push_back(mShared.FindProfile(name));
    }
    for (const Id id : ids)
    {
        namesOfIds.push_back(mShared.GetProfileName(id));
    }
}

void Accounts::QueryStatus(Session&, const Ids& ids, Numbers& states)
{
    constexpr uint32_t online = 0, offline = 1, unknown = ~0u;
    Require(ids.size() <= MaxQueries, Result::InvalidArgument);
    for (const Id id : ids)
    {
        states.push_back(mShared.sessions.Find(id)            ? online
                         : mShared.GetProfileName(id).empty() ? unknown
                                                              : offline);
    }
}

}
