/*
 * Drives the visualisation manager with objects that log the calls they receive. A fixture creates
 * the manager and a factory for each test; Make places objects, Traverse runs a frame, and the
 * test compares the shared list of calls, the recorded update times or the objects a view sees.
 * DestroyObject only marks an object, which lives on until the next Flush or Traverse. A count of
 * living objects shows at the end of each test whether the manager gave all of them back.
 */
#include "viz/Manager.h"

#include <algorithm>
#include <functional>

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "kits/task/Scheduler.h"
#include "kits/vault/Chunky.h"
#include "renderanim/ViewSwitches.h"
#include "viz/View.h"

namespace
{
// Shared by objects and observers, and filled without a lock. Things whose name starts with
// "things\quiet" write nothing here, which is what lets the test with worker threads run them in
// parallel.
std::vector<std::string> calls;

/// A cube of 2 units that notes what happens to it.
class Thing : public Viz::Object
{
public:
    // SetTransform already hands the bounds to the manager from within the constructor, so the
    // manager gets them before the factory has returned the object. The manager must exist by
    // then.
    Thing(const char* name, int index, const Math::Matrix43f& transform) : Object(index), mName(name)
    {
        ++living;
        SetTransform(transform);
    }
    ~Thing() override { --living; }

    void Init() override
    {
        Viz::Record& record = Viz::Manager::Get()->GetRecord(index);
        // Only the world bit is set, which is why a shadow view finds none of these objects.
        record.renderMask = Viz::Record::InWorld;
        Note("init");
    }
    void Update(float seconds) override
    {
        updates.push_back(seconds);
        Note("update");
    }
    void UpdatePose() override { Note("pose"); }
    void UpdatePhysics(float) override { Note("physics"); }
    void UpdateTransform() override { Note("transform"); }
    void UpdateMarkers() override
    {
        Note("markers");
        if (onMarkers)
        {
            // The function is moved out of the member before it runs, so it is called in one frame
            // only, even if it stays wanted by the test for several.
            std::exchange(onMarkers, nullptr)();
        }
    }
    void Refresh() override { Note("refresh"); }
    void OnEnterView() override { Note("enters"); }
    void OnLeaveView() override { Note("leaves"); }
    void NotifyDeletion() override { Note("goes"); }
    const char* GetName() const override { return mName.c_str(); }
    const Math::Matrix43f& GetTransform() const override { return mTransform; }
    void SetTransform(const Math::Matrix43f& transform) override
    {
        mTransform = transform;
        const Math::Vector3f& p = transform.row[3];
        // The box reaches one unit to each side of the position: an object at z = 20 covers 19 to
        // 21. Both the member and the manager's own bounds are brought up to date.
        box = {{p.x - 1, p.y - 1, p.z - 1}, {p.x + 1, p.y + 1, p.z + 1}};
        Viz::Manager::Get()->SetObjectBounds(this, box);
    }

    std::vector<float> updates;
    std::function<void()> onMarkers; // once
    static int living;

private:
    void Note(const char* what)
    {
        if (!mName.starts_with("things\\quiet"))
        {
            // Cuts off the seven characters of "things\", so "things\late" is noted as "late
            // update". A name shorter than seven characters would make substr throw.
            calls.push_back(mName.substr(7) + " " + what);
        }
    }

    std::string mName;
    Math::Matrix43f mTransform;
};

int Thing::living = 0;

class ThingFactory : public Viz::Factory
{
public:
    Viz::Object* CreateObject(const char* name, int index, int, const Math::Matrix43f& transform) override
    {
        return new Thing(name, index, transform);
    }
    void DestroyObject(Viz::Object* object) override { delete object; }
    uint32_t GetChunkId() const override { return dbChannel("THNG"); }
    bool IsSaved() const override { return true; }
    // Writes the name and then the four rows of the matrix as 12 floats. LoadObject must read the
    // same fields in the same order.
    void SaveObject(Chunky& out, Viz::Object& object) override
    {
        out.WriteDataChunk(GetChunkId(), 1);
        out.WriteString(object.GetName());
        out.WriteArray(&object.GetTransform().row[0].x, 12);
        out.PopChunk();
        if (refersTo)
        {
            Viz::WriteResourceRef(refersTo, out);
        }
    }
    // The index comes from the manager and is not read from the file, so an object may have
    // another one after loading than it had when it was saved.
    Viz::Object* LoadObject(Chunky& in, int index) override
    {
        std::string name;
        Math::Matrix43f transform;
        in.ReadDataChunk(GetChunkId(), 1);
        in.ReadString(name);
        in.ReadArray(&transform.row[0].x, 12);
        in.PopChunk();
        return new Thing(name.c_str(), index, transform);
    }

    Viz::Object* refersTo = nullptr;
};

class VizTest : public testing::Test
{
protected:
    VizTest()
    {
        calls.clear();
        Viz::Manager::Create();
        manager = Viz::Manager::Get();
        factory = new ThingFactory;
        manager->RegisterFactory(factory, "Things");
    }
    // Objects that a test leaves behind are destroyed with the manager, and the count proves that
    // each of them went through its destructor.
    ~VizTest() override
    {
        Viz::Manager::Destroy();
        EXPECT_EQ(Thing::living, 0);
    }

    // Returns null when no factory is registered for the folder in the name, as the test with
    // "nothing/c" expects.
    Thing* Make(const char* name, float x, float z)
    {
        Math::Matrix43f place = Math::Identity43;
        place.row[3] = {x, 0, z};
        return static_cast<Thing*>(manager->CreateObject(name, place));
    }

    using Calls = std::vector<std::string>;
    // Empties the list as well, so that the next look shows only what happened since.
    Calls TakeCalls() { return std::exchange(calls, {}); }

    Fault::TestLog log;
    Viz::Manager* manager;
    ThingFactory* factory;
};

// "things/Special/b" fits both registered folders, and the longer one wins. Capitals, the kind of
// slash and a missing slash at the end of the registered folder make no difference.
TEST_F(VizTest, FactoriesAreFoundByTheLongestFolderInAnySpelling)
{
    ThingFactory* special = new ThingFactory;
    manager->RegisterFactory(special, "things\\special\\");

    Thing* plain = Make("THINGS/a", 0, 0);
    Thing* other = Make("things/Special/b", 0, 0);

    EXPECT_EQ(manager->GetRecord(plain->index).factory, factory);
    EXPECT_EQ(manager->GetRecord(other->index).factory, special);
    EXPECT_EQ(Make("nothing/c", 0, 0), nullptr);
    EXPECT_EQ(manager->CloneObject(plain), nullptr);
    EXPECT_TRUE(log.Contains("CloneObject called"));
}

TEST_F(VizTest, PhasesRunByDepthAndOnlyWhereTheyAreWanted)
{
    Viz::View view; // looks along z
    Thing* late = Make("things\\late", 0, 20);
    Thing* early = Make("things\\early", 0, 10);
    Thing* plain = Make("things\\plain", 0, 30);
    // The objects are made in the order late, early, plain, so only the depths 0, 20 and 30 can
    // explain the order that is expected below.
    manager->GetRecord(late->index).depth = 20;
    manager->GetRecord(early->index).depth = 0;
    manager->GetRecord(plain->index).depth = 30;
    for (Thing* thing : {late, early})
    {
        manager->GetRecord(thing->index).requests = Viz::Record::UpdatePose | Viz::Record::UpdateMarkers;
    }
    manager->GetRecord(early->index).refresh = true;
    // The first frame also brings the calls for new objects and the refresh asked for above. They
    // are dropped here, and the next frame shows that a refresh is served once.
    manager->Traverse(0.1f);
    TakeCalls();

    manager->Traverse(0.1f);
    // An object gets its pose directly after its own update, while markers wait until all objects
    // have been updated. The plain one has requested neither.
    EXPECT_EQ(TakeCalls(), (Calls{"early update", "early pose", "late update", "late pose", "plain update",
                                  "early markers", "late markers"}));

    manager->Traverse(0); // time stands still
    EXPECT_EQ(TakeCalls(), (Calls{"early pose", "late pose", "early markers", "late markers"}));

    // who asks too late for this frame gets it in the next one
    early->onMarkers = [&] { manager->QueueUpdate(plain, Viz::Record::UpdatePose); };
    // Markers run after the poses, so the request made in the first frame is served in the second.
    // It holds for one frame only, so the third has none.
    for (const long expected : {0, 1, 0})
    {
        manager->Traverse(0);
        const Calls made = TakeCalls();
        EXPECT_EQ(std::count(made.begin(), made.end(), "plain pose"), expected);
    }
}

TEST_F(VizTest, UnseenObjectsRestUnlessSomethingAsksForThem)
{
    Viz::View view;
    Thing* resting = Make("things\\resting", 0, -50);
    Thing* latent = Make("things\\latent", 0, -60);
    Thing* forced = Make("things\\forced", 0, -70);
    manager->GetRecord(latent->index).latent = true;
    manager->AddForcedUpdate(forced);
    // Adding the same object twice must not update it twice in a frame: ten frames give ten
    // updates.
    manager->AddForcedUpdate(forced);
    for (int i = 0; i < 10; ++i)
    {
        manager->Traverse(0.125f);
    }
    EXPECT_EQ(resting->updates.size(), 1u) << "new objects are updated once";
    EXPECT_EQ(forced->updates.size(), 10u);
    // A latent object is updated in every second frame with the time gathered since: frames 1, 3,
    // 5, 7 and 9. Eighths of a second are exact as floats, so the lists can be compared directly.
    EXPECT_EQ(latent->updates, (std::vector<float>{0.125f, 0.25f, 0.25f, 0.25f, 0.25f}));

    // when it comes into view, it gets the time that it missed
    Math::Matrix43f place = Math::Identity43;
    place.row[3] = {0, 0, 40};
    resting->SetTransform(place);
    TakeCalls();
    manager->Traverse(0.125f);
    // Frames 2 to 10 were missed, 9 * 0.125 = 1.125 seconds, and the present frame adds 0.125,
    // which makes 1.25.
    EXPECT_FLOAT_EQ(resting->updates.back(), 10 * 0.125f);
    const Calls seen = TakeCalls();
    EXPECT_EQ(std::count(seen.begin(), seen.end(), "resting enters"), 1);
}

TEST_F(VizTest, ViewsSeeWhatLiesInFrontOfThem)
{
    Viz::View view, shadows(Viz::View::Shadow);
    Thing* far = Make("things\\far", 0, 60);
    Thing* near = Make("things\\near", 0, 10);
    Make("things\\behind", 0, -10);
    Thing* hidden = Make("things\\hidden", 0, 30);
    manager->SetObjectVisible(hidden, false);
    manager->Traverse(0.1f);
    // The nearer object comes first although the farther one was made earlier. The one behind the
    // camera and the hidden one are missing.
    EXPECT_EQ(view.GetVisibleObjects(), (std::vector<Viz::Object*>{near, far}));
    EXPECT_TRUE(shadows.GetVisibleObjects().empty()) << "none of them throws shadows";
    EXPECT_NEAR(far->lodDistance, 60, 0.01);

    TakeCalls();
    MathPrim::Camera back = view.GetCamera();
    // Half a turn about the y axis: the view now looks along negative z, so "near" at z = 10 drops
    // out and "behind" at z = -10 comes in, even in a frame without time.
    back.SetWorldTransform({{{-1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, 0}, {0, 0, 0, 1}}});
    view.SetCamera(back);
    manager->Traverse(0);
    const Calls changes = TakeCalls();
    EXPECT_EQ(std::count(changes.begin(), changes.end(), "near leaves"), 1);
    EXPECT_EQ(std::count(changes.begin(), changes.end(), "behind enters"), 1);

    // moved by hand after the update, without new bounds
    manager->AddToEveryView(near);
    // Writing the member goes round SetObjectBounds. The new box lies about z = -20, in front of
    // the turned camera, so the view holds "behind" and "near".
    near->box = {{-1, -1, -21}, {1, 1, -19}};
    manager->Traverse(0);
    EXPECT_EQ(view.GetVisibleObjects().size(), 2u);

    manager->DestroyObject(near);
    manager->Flush();
    EXPECT_EQ(view.GetVisibleObjects().size(), 1u);
}

/// Notes everything, and can leave or destroy in the middle of a call.
class Witness : public Viz::Observer
{
public:
    // The call is noted before onAdded runs, so it is on the list even if the function destroys
    // the object or another observer.
    void OnObjectAdded(Viz::Object& object) override
    {
        calls.push_back(std::string("added ") + (object.GetName() + 7));
        if (onAdded)
        {
            onAdded(object);
        }
    }
    void OnObjectRemoved(Viz::Object& object) override
    {
        calls.push_back(std::string("removed ") + (object.GetName() + 7));
    }
    void Update(float) override {}
    std::function<void(Viz::Object&)> onAdded;
};

TEST_F(VizTest, AnObjectMayDieInTheFrameInWhichItWasMade)
{
    Witness first;
    auto second = std::make_unique<Witness>();
    Witness third;
    for (Viz::Observer* observer :
         {static_cast<Viz::Observer*>(&first), static_cast<Viz::Observer*>(second.get()),
          static_cast<Viz::Observer*>(&third), static_cast<Viz::Observer*>(&first)})
    {
        manager->AddObserver(observer);
    }
    first.onAdded = [&](Viz::Object& object) {
        // Observers are told in turn. The second is gone before its turn, the third must still be
        // reached, and the first is told once although it was added twice. That makes two notes
        // for "short", not three or four.
        second.reset(); // leaves while the manager is telling them
        manager->DestroyObject(&object);
        // The second request for the same object must change nothing: NotifyDeletion is expected
        // once.
        manager->DestroyObject(&object);
    };
    Thing* thing = Make("things\\short", 0, 10);
    const int index = thing->index;
    EXPECT_EQ(Thing::living, 1) << "the maker still holds it";
    // The index of an object that is marked for destruction stays taken until the flush. The
    // callback is still set here, so this object is marked as well, and both are gone after
    // Traverse.
    EXPECT_NE(Make("things\\quiet", 0, 10)->index, index);

    manager->Traverse(0.1f);
    EXPECT_EQ(Thing::living, 0);
    EXPECT_EQ(std::count(calls.begin(), calls.end(), "short goes"), 1);
    EXPECT_EQ(std::count(calls.begin(), calls.end(), "added short"), 2);
    EXPECT_EQ(std::count(calls.begin(), calls.end(), "removed short"), 2);
    first.onAdded = nullptr;
    EXPECT_LE(Make("things\\next", 0, 10)->index, 1) << "indexes are used again after the flush";
}

TEST_F(VizTest, ReferencesSurviveSavingWithGapsInTheIndexes)
{
    Viz::Object* gone = Make("things\\gone", 1, 0);
    Thing* unsaved = Make("things\\unsaved", 2, 0);
    unsaved->saved = false;
    Thing* target = Make("things\\target", 3, 0);
    manager->DestroyObject(gone);
    // Frees the first index, so that the target, made third, stands behind a gap and behind an
    // object that is not saved. A reference written as a plain index would miss it after loading.
    manager->Flush();

    RamStream file;
    {
        Chunky out(file);
        manager->Save(out);
        Viz::WriteResourceRef(target, out);
        Viz::WriteResourceRef(unsaved, out);
        Viz::WriteResourceRef(nullptr, out);
        out.WriteDataChunk(dbChannel("ACTR"), 1);
        out.PopChunk();
        manager->SavePrecache(out);
    }
    // Works at once, without a Flush, and also takes the unsaved object. What is found after
    // loading can therefore only come from the file.
    manager->DestroyObjectsOfFactory(factory);
    ASSERT_EQ(Thing::living, 0);

    file.SetPosition(0);
    Chunky in(file);
    manager->Load(in);
    ASSERT_EQ(manager->GetObjects().size(), 1u);
    Viz::Object* loaded = manager->GetObjects().front();
    EXPECT_STREQ(loaded->GetName(), "things\\target");
    EXPECT_EQ(loaded->GetTransform().row[3].x, 3);
    // The reads follow the writes: the target, the unsaved object, null, and last the empty ACTR
    // chunk, which also gives null. LoadPrecache must then find its own data right behind it.
    EXPECT_EQ(Viz::ReadResourceRef(in), loaded);
    EXPECT_EQ(Viz::ReadResourceRef(in), nullptr);
    EXPECT_EQ(Viz::ReadResourceRef(in), nullptr);
    EXPECT_EQ(Viz::ReadResourceRef(in), nullptr);
    EXPECT_NO_THROW(manager->LoadPrecache(in));
}

TEST_F(VizTest, AnUnknownKindOfObjectIsLeftOut)
{
    Make("things\\a", 1, 0);
    RamStream file;
    {
        Chunky out(file);
        manager->Save(out);
    }
    manager->DestroyObjectsOfFactory(factory);
    // The objects had to go first, since their factory deletes them. After this call the test
    // deletes the factory itself, and the manager no longer knows what to do with its chunks.
    manager->UnregisterFactory(factory);
    delete factory;

    file.SetPosition(0);
    Chunky in(file);
    manager->Load(in);
    EXPECT_TRUE(manager->GetObjects().empty());
    EXPECT_EQ(log.Count(dbChannel("VIZ")), 1);
}

/// Walks on, and dies after ten steps when its index is even.
class Walker : public Thing
{
public:
    using Thing::Thing;
    // Runs on a worker thread in the parallel test. Moving, queueing a request and asking for
    // destruction all call the manager from there. The object stays valid after DestroyObject
    // until the frame is flushed.
    void Update(float seconds) override
    {
        Thing::Update(seconds);
        Math::Matrix43f place = GetTransform();
        place.row[3].x += seconds;
        SetTransform(place);
        Viz::Manager::Get()->QueueUpdate(this, Viz::Record::UpdateTransform);
        if (updates.size() == 10 && index % 2 == 0)
        {
            Viz::Manager::Get()->DestroyObject(this);
        }
    }
};

class WalkerFactory : public ThingFactory
{
public:
    Viz::Object* CreateObject(const char* name, int index, int, const Math::Matrix43f& transform) override
    {
        return new Walker(name, index, transform);
    }
};

TEST_F(VizTest, WorkersMoveAndRemoveObjects)
{
    XThread::Scheduler::Initialize(4);
    ViewSwitches::Get().parallelUpdate = true;
    // "things\quiet" is longer than "Things", so this factory makes the walkers.
    manager->RegisterFactory(new WalkerFactory, "things\\quiet");
    Viz::View view;
    for (int i = 0; i < 500; ++i)
    {
        // Spreads the walkers over x from -10 to 9 and z from 20 to 44. In 20 steps of 0.05 each
        // moves by one unit, so they all stay in view and are updated in every frame.
        const Thing* thing = Make("things\\quiet", float(i % 20 - 10), float(20 + i / 20));
        manager->GetRecord(thing->index).depth = uint8_t(i % 3);
        manager->GetRecord(thing->index).requests = Viz::Record::UpdatePose;
    }
    for (int i = 0; i < 20; ++i)
    {
        manager->Traverse(0.05f);
    }
    // The switch is global and would otherwise stay on for later tests, after the scheduler has
    // been shut down.
    ViewSwitches::Get().parallelUpdate = false;
    XThread::Scheduler::Shutdown();
    // Of 500 walkers, the 250 with an even index die after their tenth update. The others must
    // have had all 20.
    EXPECT_EQ(view.GetVisibleObjects().size(), 250u);
    for (const Viz::Object* object : manager->GetObjects())
    {
        ASSERT_EQ(static_cast<const Thing*>(object)->updates.size(), 20u);
    }
}

TEST_F(VizTest, QuestionsAboutPlacesFindHiddenObjectsToo)
{
    struct NotFirst : Viz::IntersectionFilter
    {
        bool Test(Viz::Object& object) override { return object.index != 0; }
    } filter;
    Make("things\\a", 0, 0);
    Thing* hidden = Make("things\\b", 1, 0);
    Make("things\\c", 30, 0);
    manager->SetObjectVisible(hidden, false);

    std::vector<Viz::Object*> found;
    manager->Intersect(MathPrim::Spheref{{0, 0, 0}, 3}, &filter, found);
    // The sphere touches a and b, and the filter turns down a, which has index 0. Being hidden
    // does not keep b out.
    EXPECT_EQ(found, std::vector<Viz::Object*>{hidden});
    found.clear();
    manager->Intersect(MathPrim::OBBf{{0, 0, 0}, {5, 1, 1}, Math::Identity3}, nullptr, found);
    // The box reaches from -5 to 5 along x, so it meets a and b but not c at 30.
    EXPECT_EQ(found.size(), 2u);
    found.clear();
    manager->Intersect(MathPrim::Segmentf{{-50, 0, 0}, {100, 0, 0}}, found);
    // The segment passes all three, but unlike the sphere and the box it leaves out the hidden b,
    // so a and c remain.
    EXPECT_EQ(found.size(), 2u) << "on the way lies only what can be seen";
}
}
