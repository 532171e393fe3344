#pragma once

#include "tools/service/Accounts.h"
#include "tools/service/Automatcher.h"
#include "tools/service/Content.h"
#include "tools/service/Matches.h"
#include "tools/service/Parties.h"
#include "tools/service/People.h"
#include "tools/service/Ratings.h"
#include "tools/service/base/CallServer.h"
#include "tools/service/base/PatchServer.h"

namespace Ostra
{

/// The online service. One thread runs all of it but the slow hashes. Accounts, friends and ratings lie in a
/// database; who is online, lobbies, parties and searches end with the process.
class Service
{
public:
    struct Settings
    {
        std::filesystem::path folder; // made if it is missing
        std::string address = "127.0.0.1";
        uint16_t port = OnlineKit::ServicePort; // patches are on the next one; 0: any two
        int hashRounds = 600'000;
    };

    /// Throws a std::runtime_error when a port is taken or a file can't be used.
    explicit Service(const Settings& settings);

    /// Does what there is to do, after waiting at most that long for something.
    void Run(int milliseconds);

    uint16_t GetPort() const { return mServer.GetPort(); }
    uint16_t GetPatchPort() const { return mPatches.GetPort(); }
    size_t CountConnections() const { return mServer.CountConnections(); }
    /// A call waits for a slow hash, which takes real time whatever the clock says.
    bool IsHashing() const { return mSecrets.IsBusy(); }
    /// For tests: a handler that is served here takes the place of the service's own.
    CallTable& GetCalls() { return mCalls; }

private:
    void ServeContent();
    void GetOnlineStats(Session&, Quazal::OstraOnlineStats& stats);

    void RefreshContent();
    void DropRemovedPlayers();

    Content mContent;
    const Descriptor mLock; // before the database: one service in a folder
    Database mDatabase;
    Log mLog;
    Poller mPoller;
    Secrets mSecrets;
    Sessions mSessions{mLog};
    CallTable mCalls;
    Shared mShared{mDatabase, mSessions, mCalls, mContent, mLog};

    Ratings mRatings{mShared};
    Accounts mAccounts{mShared, mSecrets, mRatings};
    Results mResults;
    Matches mMatches{mShared, mResults};
    Parties mParties{mShared, mMatches, mRatings};
    Automatcher mAutomatcher{mShared, mMatches, mParties, mRatings};
    People mPeople{mShared, mRatings};

    CallServer mServer;
    PatchServer mPatches;
    const int64_t mStartSeconds;
    int64_t mNextUpdate = 0;
    int64_t mDatabaseVersion = 0;
};

}
