#include "tools/service/Service.h"

#include <fcntl.h>
#include <sys/file.h>

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/host/Sockets.h"
#include "kits/host/Time.h"

namespace Ostra
{

namespace
{
constexpr Sql Schema = R"(
    CREATE TABLE IF NOT EXISTS accounts (
        id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT NOT NULL UNIQUE COLLATE NOCASE,
        digest TEXT NOT NULL DEFAULT '', email TEXT NOT NULL, question INTEGER NOT NULL, answer TEXT NOT NULL,
        has_agreed INTEGER NOT NULL DEFAULT 1);

    CREATE TABLE IF NOT EXISTS guesses (
        account INTEGER REFERENCES accounts ON DELETE CASCADE, address INTEGER, kind INTEGER,
        count INTEGER NOT NULL, last INTEGER NOT NULL, PRIMARY KEY (account, address, kind)) WITHOUT ROWID;

    CREATE TABLE IF NOT EXISTS profiles (
        id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL REFERENCES accounts ON DELETE CASCADE,
        name TEXT NOT NULL UNIQUE COLLATE NOCASE);
    CREATE INDEX IF NOT EXISTS profiles_by_account ON profiles (account);

    CREATE TABLE IF NOT EXISTS relations (
        owner INTEGER REFERENCES profiles ON DELETE CASCADE, other INTEGER REFERENCES profiles ON DELETE CASCADE,
        kind INTEGER NOT NULL, PRIMARY KEY (owner, other)) WITHOUT ROWID;
    CREATE INDEX IF NOT EXISTS relations_by_other ON relations (other);

    CREATE TABLE IF NOT EXISTS teams (id INTEGER PRIMARY KEY AUTOINCREMENT, members TEXT NOT NULL UNIQUE);
    CREATE TABLE IF NOT EXISTS team_members (
        team INTEGER REFERENCES teams ON DELETE CASCADE, player INTEGER REFERENCES profiles ON DELETE CASCADE,
        PRIMARY KEY (team, player)) WITHOUT ROWID;
    CREATE INDEX IF NOT EXISTS teams_by_player ON team_members (player);

    CREATE TABLE IF NOT EXISTS ratings (
        kind INTEGER, id INTEGER, type INTEGER, race INTEGER,
        wins INTEGER DEFAULT 0, losses INTEGER DEFAULT 0, streak INTEGER DEFAULT 0, drops INTEGER DEFAULT 0,
        games INTEGER DEFAULT 0, rating INTEGER DEFAULT 0, PRIMARY KEY (kind, id, type, race)) WITHOUT ROWID;
    CREATE INDEX IF NOT EXISTS boards ON ratings (kind, type, race, rating, id);

    CREATE TABLE IF NOT EXISTS uncounted_players (
        game INTEGER, seat INTEGER, type INTEGER, player INTEGER, team INTEGER, account INTEGER,
        has_begun INTEGER, has_reported INTEGER, has_dropped INTEGER, PRIMARY KEY (game, seat)) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS uncounted_verdicts (
        game INTEGER, reporter INTEGER, player INTEGER, has_won INTEGER, side INTEGER, race INTEGER,
        PRIMARY KEY (game, reporter, player)) WITHOUT ROWID;

    CREATE TABLE IF NOT EXISTS report_schemas (
        id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT NOT NULL, version INTEGER NOT NULL, crc INTEGER NOT NULL,
        UNIQUE (name, version, crc));
    CREATE TABLE IF NOT EXISTS reports (
        id INTEGER PRIMARY KEY AUTOINCREMENT, schema INTEGER NOT NULL, sender INTEGER NOT NULL);

    CREATE TABLE IF NOT EXISTS counters (name TEXT PRIMARY KEY, value INTEGER NOT NULL);
    INSERT OR IGNORE INTO counters VALUES ('matches', 0);
)";

const Quazal::OstraMatchGame MatchGamePrototype;

/// A new folder is its owner's alone: it will hold addresses and hashes.
const std::filesystem::path& MakeFolder(const std::filesystem::path& folder)
{
    if (create_directories(folder))
    {
        permissions(folder, std::filesystem::perms::owner_all);
    }
    return folder;
}

uint16_t GetPortForPatches(uint16_t port)
{
    if (port == 65535)
    {
        throw std::runtime_error("port 65535 leaves none for the patches, which take the next one");
    }
    return port == 0 ? 0 : port + 1;
}

/// The system gives it back when the process ends, however it does.
Descriptor LockFolder(const std::filesystem::path& folder)
{
    const std::filesystem::path file = folder / "service.lock";
    Descriptor lock(open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    if (!lock || flock(lock.Get(), LOCK_EX | LOCK_NB) != 0)
    {
        throw std::runtime_error(file.string() +
                                 (lock ? ": another service runs in this folder" : " can't be written"));
    }
    return lock;
}
}

Service::Service(const Settings& settings)
    : mContent(MakeFolder(settings.folder)), mLock(LockFolder(settings.folder)),
      mDatabase(settings.folder / "service.db", Schema), mSecrets(mPoller, settings.hashRounds),
      mResults(mShared, mRatings, settings.folder / "simulations"),
      mServer(mPoller, mDatabase, mSessions, mCalls, mLog, settings.address, settings.port),
      mPatches(mPoller, settings.folder / "patches", settings.address, GetPortForPatches(settings.port)),
      mStartSeconds(Plat::Time::GetSeconds())
{
    OnlineKit::RegisterPrototype(&MatchGamePrototype);
    ServeContent();
    DropRemovedPlayers(); // there are none yet; what happens from now on is told
}

void Service::ServeContent()
{
    using Text = const String&;
    using Number = uint32_t;
    mCalls.Serve<Methods::GetTermsAndConditions>(
        [this](Session&, Text, String& terms) { terms = mContent.terms; });
    mCalls.Serve<Methods::GetTips>([this](Session&, Text, Strings& tips) { tips = mContent.tips; });
    mCalls.Serve<Methods::GetOnlineStats>(this, &Service::GetOnlineStats);

    mCalls.Serve<Methods::GetSecretQuestionList>([this](Session&, Text, Strings& questions, Ids& ids) {
        questions = mContent.questions;
        while (ids.size() < questions.size())
        {
            ids.push_back(Id(ids.size() + 1));
        }
    });
    mCalls.Serve<Methods::GetNewsItems>([this](Session&, Text, Number first, Number count, auto& items) {
        for (size_t i = first; i < mContent.news.size() && items.size() < count; ++i)
        {
            items.push_back(mContent.news[i]);
        }
    });
    mCalls.Serve<Methods::GetCurrentVersion>([this](Session&, Text, Text, Number& major, Number& minor) {
        major = mContent.versionMajor;
        minor = mContent.versionMinor;
    });
    mCalls.Serve<Methods::GetNextPatch>([this](Session& session, Text, Text, Number major, Number minor,
                                               String& location, Number& size, Number& checksum) {
        location = u"";
        if (mContent.patchName.empty() ||
            std::tie(major, minor) >= std::tie(mContent.versionMajor, mContent.versionMinor))
        {
            return;
        }
        const std::string host =
            mContent.patchHost.empty() ? sock::ToText(session.serviceIp) : mContent.patchHost;
        location =
            Fault::ToWide(Fault::Format("http://%s:%u/patches/%s", host, GetPatchPort(), mContent.patchName));
        size = mContent.patchSize;
        checksum = mContent.patchChecksum;
    });
}

void Service::GetOnlineStats(Session&, Quazal::OstraOnlineStats& stats)
{
    stats.Value1 = uint32_t(mSessions.GetAll().size());
    stats.Value2 = *mDatabase.QueryOne<uint32_t>("SELECT count(*) FROM accounts");
    stats.Value3 = mMatches.CountListed();
    stats.Value4 = mResults.CountPlayed();
    stats.Value5 = uint32_t(mStartSeconds);
    std::tie(stats.Value6, stats.Value7, stats.Value8, stats.Value9, stats.Value10, stats.Value11) =
        std::tuple_cat(mResults.CountRunning());
}

/// A line of news must not cost a restart. What can't be read is told once and leaves the old texts.
void Service::RefreshContent()
{
    try
    {
        if (mContent.Refresh())
        {
            dbTimeStampedTracefAux("The texts have changed and were read again");
        }
    }
    catch (const std::runtime_error& error)
    {
        dbErrorfAux("The old texts stay: %s", error.what());
    }
}

/// The operator may remove accounts whose players are here.
void Service::DropRemovedPlayers()
{
    const auto version = *mDatabase.QueryOne<int64_t>("PRAGMA data_version");
    const int64_t last = std::exchange(mDatabaseVersion, version);
    if (last == version || last == 0)
    {
        return;
    }
    mLog.Write(0, "The operator has removed or unlocked an account");
    for (const auto& [id, session] : mSessions.GetAll())
    {
        if (mShared.GetProfileName(id).empty())
        {
            session->leavesBy = Now();
        }
    }
}

void Service::Run(int milliseconds)
{
    constexpr int64_t updateIntervalMs = 1000;
    mPoller.Wait(mServer.HasCallsLeft() ? 0 : int(std::clamp<int64_t>(mNextUpdate - Now(), 0, milliseconds)));
    mServer.ServeCallsLeft();
    if (Now() >= mNextUpdate)
    {
        mNextUpdate = Now() + updateIntervalMs;
        mServer.Sweep();
        mPatches.Sweep();
        mLog.Sweep();
        RefreshContent();
        try
        {
            DropRemovedPlayers();
            mAutomatcher.Update();
            mDatabase.Commit();
            mResults.Update();
        }
        catch (const DatabaseError& error)
        {
            // Each second while the disk is full.
            mLog.Write(0, "The database failed: %s", error.what());
            mDatabase.RollBack();
        }
    }
    mServer.Flush();
}

}
