/*
 * Follows a NetworkManager from Create to Destroy with small features defined here. TestFactory
 * supplies the features, and they note their making and ending in sDiary, so that one comparison
 * checks the whole order. Other tests follow memory blocks back to the accessor that gave them and
 * ask for the names of running jobs. The manager is a single global object, so the fixture
 * destroys it after each test.
 */
#include "net/core/NetworkManager.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "kits/fault/TestLog.h"
#include "kits/link/GameSettings.h"

namespace Net
{

/// What happened to the features below, in order.
static std::vector<std::string> sDiary;

static void Note(const char* what)
{
    sDiary.push_back(what);
}

class MessageInterface
{
public:
    virtual ~MessageInterface() { Note("message gone"); }
};

class MatchInterface
{
public:
    virtual ~MatchInterface() = default;
};

class SessionManager : public SessionMemoryPool
{
public:
    SessionManager() { Note("sessions"); }
    ~SessionManager() { Note("sessions gone"); }
};

class TestMatch : public MatchInterface, public AsyncJob
{
public:
    TestMatch() : AsyncJob("Match")
    {
        // Runs inside Create, so Get must already return the manager, and the session manager must
        // have been made before the match.
        Note(NetworkManager::Get()->GetSessionManager() ? "match" : "match without sessions");
    }
    ~TestMatch() override
    {
        NetworkManager& manager = *NetworkManager::Get();
        // While a feature is being destroyed the manager must no longer hand it out, though
        // features made earlier, such as messages, are still there.
        Note(manager.GetMatchInterface() || !manager.GetMessageInterface() ? "wrong order" : "match gone");
        // Written during Destroy on purpose: the test later finds this block in the file, so the
        // stores have to be saved after the features have ended.
        manager.GetDatastore().PutBlock(Datastore::Store::Global, {7, 1, 1, {42}});
    }
    bool Step() override
    {
        if (!mIsInside)
        {
            // Set before the nested Update, so that a Step reached through it returns at once
            // instead of nesting without end.
            mIsInside = true;
            NetworkManager::Get()->Update(); // as screens do that wait
            Note("step");
        }
        return true;
    }

private:
    bool mIsInside = false;
};

class TestFactory : public CreateAccessor
{
    Feature<MessageInterface> CreateMessage() override { return std::make_unique<MessageInterface>(); }
    Feature<SessionManager> CreateSessionManager() override { return std::make_unique<SessionManager>(); }
    Feature<MatchInterface> CreateMatch() override { return std::make_unique<TestMatch>(); }
};

struct NetworkManagerTest : testing::Test
{
    Fault::TestLog log;
    std::string folder = testing::TempDir() + "netcore" + std::to_string(getpid()) + "/";
    NetworkManager::Settings settings;

    NetworkManagerTest()
    {
        std::filesystem::create_directories(folder);
        settings.cacheFolder = folder;
        settings.game = GetGameSettings();
        // The diary is static and would otherwise carry entries from one test into the next.
        sDiary.clear();
    }
    ~NetworkManagerTest() override
    {
        // Comes before the folder is removed, since ending the manager writes the caches there. A
        // test may have called Destroy already, so a second call must do no harm.
        NetworkManager::Destroy();
        std::filesystem::remove_all(folder);
    }
};

TEST_F(NetworkManagerTest, MakesUpdatesAndEndsItsFeaturesInOrder)
{
    const int before = GetAllocationCount();
    NetworkManager* manager = NetworkManager::Create(settings, std::make_unique<TestFactory>());
    ASSERT_TRUE(manager);
    // Only one manager can exist; a second Create gives null and leaves the first in place.
    EXPECT_FALSE(NetworkManager::Create(settings));
    // TestFactory does not override the making of accounts, so that feature stays null.
    EXPECT_FALSE(manager->GetAccountInterface());
    EXPECT_TRUE(manager->AllowsAutoReconnect());
    EXPECT_GT(GetSessionAllocationCount(), 0);
    manager->Update();
    NetworkManager::Destroy();
    EXPECT_FALSE(NetworkManager::Get());

    EXPECT_EQ(sDiary, (std::vector<std::string>{"sessions", "match", "step", "match gone", "sessions gone",
                                                "message gone"}));
    EXPECT_EQ(GetAllocationCount(), before);
    EXPECT_EQ(GetSessionAllocationCount(), 0);
    EXPECT_TRUE(
        Datastore(std::make_unique<StandardFileAccessor>(folder)).GetBlock(Datastore::Store::Global, 7, 1));
}

TEST_F(NetworkManagerTest, MemoryGoesBackToTheAccessorThatGaveIt)
{
    struct Counting : MemoryAccessor
    {
        explicit Counting(int& count) : blocks(count) {}
        // The value -1 marks the end of the accessor, as the count alone would stop at 0.
        ~Counting() override { blocks = -1; }
        void* Alloc(size_t size) override { return ++blocks, std::malloc(size); }
        void Free(void* block) override { --blocks, std::free(block); }
        int& blocks;
    };
    int blocks = 0;
    // Taken before the counting accessor is in place, so freeing it later must go to the earlier
    // accessor and leave the count alone.
    void* early = Alloc(10);
    NetworkManager::Create(settings, nullptr, {nullptr, std::make_unique<Counting>(blocks), nullptr});
    void* late = Alloc(10);
    Free(early);
    // A block of size 0 is counted up and down again like others.
    Free(Alloc(0));
    EXPECT_EQ(blocks, 2) << "the manager and the late block";

    NetworkManager::Destroy();
    EXPECT_EQ(blocks, 1);
    // The count falls from 1 to 0, then the destructor makes it -1. The accessor therefore has to
    // outlive the manager until its last block is back.
    Free(late);
    EXPECT_EQ(blocks, -1) << "destroyed with its last block";
}

TEST_F(NetworkManagerTest, NamesTheJobsOfFeaturesAndCaches)
{
    struct Job : AsyncJob
    {
        using AsyncJob::AsyncJob;
        bool Step() override { return true; }
    };
    struct Cache : Job, AsyncJobDriver
    {
        using Job::Job;
    };
    NetworkManager* manager = NetworkManager::Create(settings);
    Cache cache("UserNameCache");
    manager->GetCacheDriver().StartJob(&cache);
    cache.StartDynamicOwned(std::make_unique<Job>("GetUserNameAsync"));
    manager->GetOnlineDriver().StartDynamicOwned(std::make_unique<Job>("LoginAsync"));
    // The cache is a job and a driver at once: the job inside it is listed in its place. Jobs of
    // the online driver come first, although that one was started last.
    EXPECT_EQ(manager->GetRunningJobNames(), (std::vector<std::string>{"LoginAsync", "GetUserNameAsync"}));
}

}
