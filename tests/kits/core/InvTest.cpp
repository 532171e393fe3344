/*
 * Tests a resource store with models that count themselves. Each test asks Warehouse for resources
 * of mType, which makes them by name through Load or, when that gives null, LoadDefault. The tests
 * judge the outcome by the references they get back, by Model::alive and by the loads that mType
 * has noted. The fixture shuts the store down after each test and requires that no model is left,
 * so a leaked one fails the test that made it.
 */
#include "kits/core/Inv.h"

#include "kits/fault/Fault.h"
#include "kits/fault/TestLog.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <map>
#include <string>
#include <thread>
#include <vector>

using namespace Inv;

namespace
{
class Model : public NamedResource
{
public:
    explicit Model(const char* name)
    {
        ++alive;
        SetName(name);
    }
    ~Model() override { --alive; }

    // Lets one model hold another resource, which is how the tests build chains and rings.
    ResourceRef part;

    // Atomic because a worker thread may drop the last reference to a replaced model while the
    // main thread makes new ones.
    static inline std::atomic<int> alive = 0;
};

class ModelType : public ResourceTypeInfo
{
public:
    const char* GetTypeName() const override { return "Model"; }
    bool CanReload() const override { return true; }

    NamedResource* Load(const char* name) override
    {
        ++loads[name];
        if (onLoad)
        {
            onLoad();
        }
        // "missing" fails here but gets a model from LoadDefault; "missing for good" fails in both
        // and leaves the caller with an empty reference.
        return std::string_view(name).starts_with("missing") ? nullptr : new Model(name);
    }
    NamedResource* LoadDefault(const char* name) override
    {
        return std::string_view(name) == "missing for good" ? nullptr : new Model("default");
    }
    NamedResource* Reload(NamedResource* old) override
    {
        // The new model enters the store through AddResource, not through the return value, so the
        // old one can live on beside it.
        Warehouse::AddResource(new Model(old->GetName()), *this);
        return nullptr;
    }

    std::map<std::string, int> loads;
    // Runs inside Load, after the load is counted and before the model exists.
    std::function<void()> onLoad;
};

class InvTest : public testing::Test
{
protected:
    ~InvTest() override
    {
        // Runs in the destructor body because mType, whose resources are being let go, is
        // destroyed only after it.
        Shutdown();
        EXPECT_EQ(Model::alive, 0);
    }

    ModelType mType;
};
}

TEST_F(InvTest, LoadsOnceForAllSpellingsAndKeepsWhatNobodyUses)
{
    const ResourceRef first = Warehouse::GetResource("Art/Tank", mType);
    EXPECT_EQ(Warehouse::GetResource("art\\tank", mType), first);
    EXPECT_EQ(Warehouse::FindNamedResource("ART/TANK", mType), first);
    EXPECT_FALSE(Warehouse::FindNamedResource("art/plane", mType));
    // The three spellings share one entry, and Load sees its name in lower case with a backslash.
    EXPECT_EQ(mType.loads, (std::map<std::string, int>{{"art\\tank", 1}}));

    Warehouse::GetResource("art/plane", mType); // got and let go: preloaded
    EXPECT_TRUE(Warehouse::FindNamedResource("art/plane", mType));
    EXPECT_EQ(Warehouse::GetResourcesCount("Model"), 2u);

    Warehouse::Flush();
    EXPECT_FALSE(Warehouse::FindNamedResource("art/plane", mType));
    EXPECT_TRUE(first->GetData());
}

TEST_F(InvTest, ADefaultStandsInOnceForEachMissingName)
{
    const ResourceRef missing = Warehouse::GetResource("missing", mType);
    ASSERT_TRUE(missing);
    EXPECT_STREQ(missing.Data<Model>()->GetName(), "default");
    EXPECT_EQ(Warehouse::GetResource("missing", mType), missing);
    EXPECT_EQ(mType.loads["missing"], 1);

    // Starts out filled to show that a failed request empties the reference it was given.
    ResourceRef out = missing;
    EXPECT_FALSE(Warehouse::GetResource(out, "missing for good", mType));
    EXPECT_FALSE(out);
}

TEST_F(InvTest, AResourceThatNeedsItselfGetsNothing)
{
    Fault::TestLog log;
    ResourceRef inner(Warehouse::GetResource("other", mType));
    // The nested request comes while "snake" is still loading. If it reached Load again, onLoad
    // would call itself without end; instead it empties inner, and the outer request still
    // succeeds.
    mType.onLoad = [&] { inner = Warehouse::GetResource("snake", mType); };
    EXPECT_TRUE(Warehouse::GetResource("snake", mType));
    EXPECT_FALSE(inner);
    EXPECT_EQ(log.Count(dbChannel("INV")), 1);
}

TEST_F(InvTest, AReplacedResourceLivesAsLongAsItsReferences)
{
    ResourceRef old = Warehouse::GetResource("tank", mType);
    Warehouse::Reload(old, mType);
    EXPECT_EQ(Model::alive, 2);
    EXPECT_EQ(old->GetFlags(), Resource::Replaced);
    EXPECT_STREQ(old.Data<Model>()->GetName(), "tank");

    // The name now leads to the new model, while old keeps the replaced one until it is reset.
    const ResourceRef present = Warehouse::GetResource("tank", mType);
    EXPECT_NE(present, old);
    old.Reset();
    EXPECT_EQ(Model::alive, 1);
    EXPECT_TRUE(present->GetData());
}

TEST_F(InvTest, AHiddenResourceGoesWithItsLastReference)
{
    ResourceRef hidden = Warehouse::AddHiddenResource(new Model("merged"), mType);
    EXPECT_FALSE(Warehouse::FindNamedResource("merged", mType));
    ResourceRef second = hidden;
    hidden.Reset();
    EXPECT_EQ(Model::alive, 1);
    second.Reset();
    EXPECT_EQ(Model::alive, 0);

    // Counted by hand, it waits for the flush; a second one is harmless.
    Resource* resource;
    {
        const ResourceRef counted = Warehouse::AddHiddenResource(new Model("raw"), mType);
        resource = counted.Get();
        // Counted while the reference still holds the resource, so it survives the end of the
        // block.
        resource->Retain();
    }
    resource->Release();
    EXPECT_EQ(Model::alive, 1);
    Warehouse::Flush(resource, mType);
    EXPECT_EQ(Model::alive, 0);
    Warehouse::Flush(resource, mType);
    Warehouse::Flush(nullptr, mType);
}

TEST_F(InvTest, FlushingATypeLeavesReferencesThatReadNull)
{
    ResourceRef tank = Warehouse::GetResource("tank", mType);
    tank.Data<Model>()->part = Warehouse::GetResource("turret", mType);
    tank.Data<Model>()->part.Data<Model>()->part = tank; // a ring: no reference count ever reaches 0
    ResourceRef merged = Warehouse::AddHiddenResource(new Model("merged"), mType);
    merged.Data<Model>()->part = Warehouse::AddHiddenResource(new Model("inner"), mType);

    // Flushing by type ignores reference counts: all four models go, named or hidden, while the
    // references to them stay usable.
    Warehouse::Flush(mType);
    EXPECT_EQ(Model::alive, 0);
    EXPECT_EQ(tank->GetData(), nullptr);
    EXPECT_TRUE(tank->GetFlags() & Resource::Destroyed);
    EXPECT_TRUE(Warehouse::GetResource("tank", mType)->GetData()); // loaded anew
}

TEST_F(InvTest, FlushingTakesWholeChains)
{
    for (int i = 0; i < 10; ++i)
    {
        // The first round looks for "-1" and finds nothing, so model 0 ends the chain.
        const ResourceRef previous = Warehouse::FindNamedResource(std::to_string(i - 1).c_str(), mType);
        Warehouse::GetResource(std::to_string(i).c_str(), mType).Data<Model>()->part = previous;
    }
    // At first only "9" is unused. Each model that goes frees the one before it, so a single flush
    // has to go on until "0" is gone.
    Warehouse::Flush();
    EXPECT_EQ(Model::alive, 0);
}

TEST_F(InvTest, QueuedResourcesLoadAFewAtATime)
{
    for (const char* name : {"a", "b", "c", "d"})
    {
        Warehouse::QueueResource(name, mType);
    }
    // The result is the number still waiting: 4 - 1 = 3, then 3 - 2 = 1. The last call empties the
    // queue without loading, so three models exist, not four.
    EXPECT_EQ(Warehouse::LoadResources(1), 3u);
    EXPECT_EQ(Model::alive, 1);
    EXPECT_EQ(Warehouse::LoadResources(2), 1u);
    EXPECT_EQ(Warehouse::LoadResources(0, true), 0u);
    EXPECT_EQ(Model::alive, 3);
}

TEST_F(InvTest, ThreadsShareAndLetGoWhileResourcesAreReplaced)
{
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
    {
        threads.emplace_back([&] {
            for (int i = 0; i < 2000; ++i)
            {
                ResourceRef tank = Warehouse::GetResource("tank", mType);
                const ResourceRef copy = tank;
                // From here copy alone keeps the model alive, even if the main thread replaces it
                // before the data is read.
                tank.Reset();
                if (!copy->GetData())
                {
                    ADD_FAILURE() << "gone while in use";
                }
            }
        });
    }
    for (int i = 0; i < 500; ++i)
    {
        Warehouse::AddResource(new Model("tank"), mType);
    }
    for (std::thread& thread : threads)
    {
        thread.join();
    }
    EXPECT_EQ(Model::alive, 1);
}
