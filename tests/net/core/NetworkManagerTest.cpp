#include "net/core/NetworkManager.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "kits/fault/TestLog.h"
#include "kits/link/GameSettings.h"
#include "kits/pool/MemPool.h"
#include "kits/pool/MemStats.h"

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
        Note(NetworkManager::Get()->GetSessionManager() ? "match" : "match without sessions");
    }
    ~TestMatch() override
    {
        NetworkManager& manager = *NetworkManager::Get();
        Note(manager.GetMatchInterface() || !manager.GetMessageInterface() ? "wrong order" : "match gone");
        manager.GetDatastore().PutBlock(Datastore::Store::Global, {7, 1, 1, {42}});
    }
    bool Step() override
    {
        if (!mIsInside)
        {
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
        sDiary.clear();
    }
    ~NetworkManagerTest() override
    {
        NetworkManager::Destroy();
        std::filesystem::remove_all(folder);
    }
};

static std::uint32_t BytesInUse(const char* pool)
{
    std::uint32_t inUse = 0, most = 0;
    MemPoolSize(MemPoolShared(pool), inUse, most);
    return inUse;
}

TEST_F(NetworkManagerTest, MakesUpdatesAndEndsItsFeaturesInOrder)
{
    const std::uint32_t before = BytesInUse("NetServicePool");
    NetworkManager* manager = NetworkManager::Create(settings, std::make_unique<TestFactory>());
    ASSERT_TRUE(manager);
    EXPECT_FALSE(NetworkManager::Create(settings));
    EXPECT_FALSE(manager->GetAccountInterface());
    EXPECT_TRUE(manager->AllowsAutoReconnect());
    EXPECT_GT(BytesInUse("NetSessionPool"), 0u);
    manager->Update();
    NetworkManager::Destroy();
    EXPECT_FALSE(NetworkManager::Get());

    EXPECT_EQ(sDiary, (std::vector<std::string>{"sessions", "match", "step", "match gone", "sessions gone",
                                                "message gone"}));
    EXPECT_EQ(BytesInUse("NetServicePool"), before);
    EXPECT_EQ(BytesInUse("NetSessionPool"), 0u);
    EXPECT_TRUE(Datastore(folder).FindBlock(Datastore::Store::Global, 7, 1));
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
    EXPECT_EQ(manager->GetRunningJobNames(), (std::vector<std::string>{"LoginAsync", "GetUserNameAsync"}));
}

}
