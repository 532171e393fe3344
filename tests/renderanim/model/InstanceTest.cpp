/*
 * Checks animated model instances: posing, animation events, behaviours, part selection, markers,
 * cloning, attachment and parallel updates. A typical test adapts the soldier model, spawns an
 * instance, sets variables such as Speed and Posture, and lets time pass with Play before it reads
 * bones, counters or shown parts. Counters are variables of the instance that actions raise, so
 * they tell how often an event fired. The LODSelector and DCAContext tests need no model and work
 * on bare distances and contact numbers.
 */
#include <set>
#include <thread>

#include "ModelTest.h"
#include "renderanim/ParallelUpdate.h"
#include "renderanim/anim/MatrixAnim.h"
#include "renderanim/model/ModelQuality.h"

namespace
{
using namespace ra;
using ModelInstance = ModelTest;

TEST_F(ModelInstance, WalksInStepWithItsSpeedWhileItsArmAims)
{
    const auto man = Spawn();
    EXPECT_TRUE(IsClose(Locate(*man, "muzzle"), {1, 1, 2}));
    SetPosture(*man, "aim");
    Play(*man, 0.1f);
    // The shoulder is at (0, 2, 0), and aiming turns the arm by a quarter. Half way, the muzzle is
    // sqrt(2) out at the shoulder's height; blending positions instead of rotations would give (1,
    // 2, 2).
    EXPECT_TRUE(IsClose(Locate(*man, "muzzle"), {std::sqrt(2.f), 2, 2})) << "half way up";

    Set(*man, "Speed", 0.5f);
    Play(*man, 0.5f, 30);
    EXPECT_TRUE(IsClose(Locate(*man, "muzzle"), {1, 3, 2}));
    EXPECT_TRUE(IsClose(Locate(*man, "foot"), {1, 0, 0}));
    // The message is evaluated only when the check fails, so there is a first line to index.
    EXPECT_TRUE(log.Lines(ArtChannel).empty()) << log.Lines(ArtChannel)[0];
}

TEST_F(ModelInstance, FiresEachFootstepOnceAtAnyFrameRate)
{
    for (const int framesASecond : {144, 60, 7, 3})
    {
        const auto man = Spawn();
        Set(*man, "Speed", 1);
        // Ten seconds are cut into 10 * rate updates. At 3 a second one update spans a third of a
        // second, close to the half second between steps, and still no step may be lost or
        // doubled.
        Play(*man, 10, 10 * framesASecond);
        EXPECT_EQ(Get(*man, "steps"), 20) << framesASecond;
    }
}

/// Stands for a sound that plays until it is stopped.
class Hum : public dca::CommandFunction
{
public:
    struct Binding : dca::Context::UpdateBinding
    {
        // Returning false ends the binding; until Stop is called it counts as a running action.
        bool Update(dca::Context&, float) override { return !isStopped; }
        void Notify(uint8_t) override {}
        void Stop() override { isStopped = true; }
        bool isStopped = false;
    };

    static void AddTo(RenderModel& model)
    {
        dca::CommandBPDatabase::Instance()->RegisterFunction("sound_attach", std::make_unique<Hum>());
        model.GetActions().AddAction({dca::GetKey("hum"), {MakeCommand("sound_attach", {})}});
    }

    unsigned GetParameterCount() const override { return 0; }
    const char* GetParameterName(unsigned) const override { return ""; }
    void Execute(const dca::CommandParameters&, float, dca::Context* context, dca::Data*) override
    {
        context->AddUpdateBinding(std::make_unique<Binding>(), true);
    }
};

TEST_F(ModelInstance, FiresTheEventsOfAPlayStatesLife)
{
    Hum::AddTo(*soldier);
    const dca::Key aim = dca::GetKey("aim");
    soldier->GetAnimEvents().AddAnimEvent({aim, AnimEvent::WhilePlaying, dca::GetKey("hum")});
    // A negative time that is none of the named moments fires nothing, as -1.5 shows.
    const std::pair<const char*, float> events[] = {{"started", AnimEvent::AtStart},
                                                    {"never", -1.5f},
                                                    {"first", 0},
                                                    {"late", 0.9f},
                                                    {"finished", AnimEvent::AtFinish},
                                                    {"removed", AnimEvent::AtRemoval}};
    for (const auto& [name, time] : events)
    {
        AddCounter(*soldier, name);
        soldier->GetAnimEvents().AddAnimEvent({aim, time, dca::GetKey(name)});
    }
    // Shares its counter with the event at -1.5. The time is reached, but Speed is not above 5, so
    // the counter must stay at 0.
    soldier->GetAnimEvents().AddAnimEvent({aim, 0.5f, dca::GetKey("never"), WhenAbove("Speed", 5)});
    const auto man = Spawn();
    // Lists only counters above zero, in the order of the table and not in the order of firing.
    const auto list = [&] {
        std::string text;
        for (const auto& [name, time] : events)
        {
            text += Get(*man, name) > 0 ? Fault::Format("%s:%g ", name, Get(*man, name)) : "";
        }
        return text;
    };

    PlayStateHandle handle;
    man->GetPlayList().Play({.anim = FindAnim(man->GetModel().GetBag(), "aim"), .mode = PlayOnce}, 1, handle);
    // AtStart fires inside Play itself, while an event at time 0 waits for the first update.
    EXPECT_EQ(list(), "started:1 ");
    Play(*man, 0.8f); // most of it in one step: that is no jump across the end
    EXPECT_EQ(list(), "started:1 first:1 ");
    // The hum runs under the play state's own action handle, and the removal of the state has to
    // stop it.
    EXPECT_TRUE(man->GetContext().HasAction(handle.GetActionHandle()));
    Play(*man, 0.8f);
    EXPECT_EQ(list(), "started:1 first:1 late:1 finished:1 removed:1 ");
    EXPECT_FALSE(man->GetContext().HasRunningActions());
}

TEST_F(ModelInstance, EventsThatKeepChangingTheMotionDoNotHang)
{
    // Idle sets Speed to 1 and walk sets it to 0, both on start and on removal, so one change of
    // motion can set off the next without end.
    for (const auto& [anim, speed] : {std::pair("idle", "1"), {"walk", "0"}})
    {
        soldier->GetActions().AddAction({dca::GetKey(anim), {MakeCommand("setvariable", {"Speed", speed})}});
        soldier->GetAnimEvents().AddAnimEvent({dca::GetKey(anim), AnimEvent::AtStart, dca::GetKey(anim)});
        soldier->GetAnimEvents().AddAnimEvent({dca::GetKey(anim), AnimEvent::AtRemoval, dca::GetKey(anim)});
    }
    const auto man = Spawn();
    Play(*man, 2, 100);
    EXPECT_LT(man->GetPlayList().GetCount(), 30u);
}

TEST_F(ModelInstance, ResetStartsBehavioursAndFirstActions)
{
    AddCounter(*soldier, "born");
    AddCounter(*soldier, "rested");
    // Each entry of this list runs when the instance starts, so a duplicate counts twice.
    soldier->GetStrings() = {dca::GetKey("born"), dca::GetKey("born")};
    // The condition already holds at spawn, so the first action runs at once; the second runs when
    // the posture leaves idle.
    soldier->GetBehaviours().AddBehaviour(
        {"rest", WhenIn("Posture", "idle"), dca::GetKey("rested"), dca::GetKey("steps")});
    const auto man = Spawn();
    EXPECT_EQ(Get(*man, "born"), 2);
    EXPECT_EQ(Get(*man, "rested"), 1);
    SetPosture(*man, "aim");
    EXPECT_EQ(Get(*man, "steps"), 1);
}

TEST_F(ModelInstance, HandlesOfTriggersKeepClearOfThoseOfBehaviours)
{
    Hum::AddTo(*soldier);
    const auto man = Spawn();
    DCAContext& context = man->GetContext();
    EXPECT_EQ(context.TriggerEvent(dca::GetKey("hum"), true, 0, nullptr), 2);
    // An unknown event gives 0 and uses up no handle, so the next trigger still gets 3.
    EXPECT_EQ(context.TriggerEvent(dca::GetKey("unknown"), true, 0, nullptr), 0);
    int handle = 0;
    for (int expected = 3; expected < 4096; ++expected)
    {
        ASSERT_EQ(handle = man->TriggerEvent(nullptr, dca::GetKey("steps"), false, 0), expected);
    }
    // After 4095 the count jumps over 4096 to 8191, the range that triggers leave to behaviours.
    EXPECT_EQ(man->TriggerEvent(nullptr, dca::GetKey("steps"), false, 0), 8192);
    context.StopTrigger(2);
    context.Update(0);
    EXPECT_FALSE(context.HasRunningActions());
}

TEST_F(ModelInstance, ShowsPartsByConditionDistanceAndOrder)
{
    const auto man = Spawn();
    const auto show = [&] {
        man->UpdatePose();
        return ListShownParts(*man);
    };
    EXPECT_EQ(show(), "body ");
    EXPECT_TRUE(man->SetLODValue(11)) << "the first level is published";
    // 11.5 keeps the level and so gives false, while 13 moves on to level 1.
    EXPECT_FALSE(man->SetLODValue(11.5f));
    EXPECT_TRUE(man->SetLODValue(13));
    EXPECT_EQ(show(), "far ");
    EXPECT_EQ(Get(*man, "LOD"), 1);
    EXPECT_LT(man->GetBoundVolume().GetSphere().radius, 0.5f);
    SetPosture(*man, "dead");
    man->SetLODValue(9);
    EXPECT_EQ(show(), "body cross ") << "a part that no selector names comes back";

    MeshSelectorInstance& selectors = man->GetMeshSelectors();
    selectors.SetPartMode("cross", MeshSelectorInstance::ForceHidden);
    selectors.SetPartMode("far", MeshSelectorInstance::ForceShown);
    selectors.SetPartMode("body", 3);
    EXPECT_EQ(show(), "body far ");
    // Hiding all parts also overrides the forced one. Only cross is handed back to its selector,
    // whose condition still holds because the posture is dead.
    selectors.HideAllParts();
    selectors.SetPartMode("cross", MeshSelectorInstance::FollowSelectors);
    EXPECT_EQ(show(), "cross ");
}

TEST(LODSelector, HoldsBackOneCoarserLevelNearItsDistance)
{
    const LODSelector selector{{}, {}, {10, 20, 40, 50, 60, 70}};
    // From level 0, the value 41 is past 10, 20 and 40, which makes level 3, but it is so close to
    // 40 that it is held back to 2; 45 gets 3. Going finer has no such delay: from level 1, 10
    // gives 0. 500 is past all six distances, yet 4 is the coarsest level.
    for (const auto& [previous, value, level] :
         {std::array{0u, 11u, 0u}, {0, 12, 1}, {1, 11, 1}, {1, 10, 0}, {0, 41, 2}, {0, 45, 3}, {0, 500, 4}})
    {
        EXPECT_EQ(selector.ComputeLODLevel(float(value), previous), level) << value;
    }
}

TEST(LODSelector, LeavesOutTheFinestLevelWhereModelsAreSimple)
{
    // The setting is global, so the last line has to restore it for other tests. EXPECT runs on
    // after a failure; an ASSERT in between could leave the value at 1.
    ModelQuality::finestLevel = 1;
    const LODSelector selector{{}, {}, {10, 20}}, single{{}, {}, {}};
    EXPECT_EQ(selector.ComputeLODLevel(0, 0), 1u);
    EXPECT_EQ(selector.ComputeLODLevel(15, 1), 1u);
    EXPECT_EQ(selector.ComputeLODLevel(30, 1), 2u);
    EXPECT_EQ(single.ComputeLODLevel(0, 0), 0u);
    ModelQuality::finestLevel = 0;
}

TEST_F(ModelInstance, PosesOnlyWhatIsSeenAndOnlyWhenItMoves)
{
    // A clamped animation holds its end, so after two seconds a further update leaves the pose as
    // it is.
    soldier->GetMotionTree().root.children[0].children[1].play.mode = PlayClamp;
    const auto man = Spawn();
    Play(*man, 2);
    man->Update(1);
    EXPECT_FALSE(man->IsPoseDirty());

    man->SetLODValue(50);
    SetPosture(*man, "aim");
    Set(*man, "Speed", 1);
    Play(*man, 0.25f);
    EXPECT_TRUE(IsClose(Locate(*man, "foot"), {1, 0, 0})) << "with the hip above it";
    // The arm is not shown at this distance, so its bones keep the old pose while the motion goes
    // on. With the limit off, the same moment gives the aimed arm without any time passing.
    EXPECT_TRUE(IsClose(Locate(*man, "muzzle"), {1, 1, 2}));
    man->SetPosesOnlyVisibleBones(false);
    man->UpdatePose();
    EXPECT_TRUE(IsClose(Locate(*man, "muzzle"), {1, 3, 2}));
}

TEST_F(ModelInstance, ABoneFollowsAVariableFromFrameToFrame)
{
    soldier->GetData().AddVariable({dca::GetKey("angle")});
    // The last factor turns the variable from degrees into radians.
    soldier->GetBag().anims.Add(std::make_unique<MatrixAnim>(
        "turn", MatrixAnim::Drive{KeyOf("bone:shoulder"), dca::GetKey("angle"), {0, 1, 0}, Math::Pi / 180}));
    soldier->GetMotionTree().root.children = {MakeLeaf("turn")};
    const auto tank = Spawn();
    Play(*tank, 1, 3);
    Set(*tank, "angle", 90);
    Play(*tank, 0.01f);
    // Seen from the shoulder at (0, 2, 0), the muzzle rests at (1, -1, 2); a quarter turn about y
    // makes that (2, -1, -1).
    EXPECT_TRUE(IsClose(Locate(*tank, "muzzle"), {2, 1, -1}));
}

TEST_F(ModelInstance, IsPickedWhereItsPoseIs)
{
    const auto man = Spawn();
    Math::Vector3f hit;
    Dictionary::Key bone;
    const MathPrim::Rayf ray{{0.9f, 0.1f, -5}, {0, 0, 1}};
    // The foot is still at x -1, away from the ray; a quarter of a second of walking brings it to
    // 1.
    EXPECT_FALSE(man->GetContext().IntersectRay(ray, hit));
    Set(*man, "Speed", 1);
    Play(*man, 0.25f);
    ASSERT_TRUE(man->IntersectRay(ray, hit, &bone));
    EXPECT_TRUE(IsClose(hit, {0.9f, 0.1f, 0}, 0.06f));
    EXPECT_EQ(bone, KeyOf("foot"));
    EXPECT_TRUE(man->IntersectSphere({{1, 0, -0.2f}, 0.3f}, hit));
}

TEST_F(ModelInstance, FindsMarkersOfEveryKind)
{
    // This bone does not exist, so the marker is placed from the model's origin.
    soldier->AddMarker({KeyOf("hip"), KeyOf("no such bone"), Matrix43::FromTranslation({7, 0, 0})});
    soldier->GetMarkerGroups() = {{KeyOf("any"), {KeyOf("muzzle"), KeyOf("foot"), KeyOf("any")}},
                                  {KeyOf("empty"), {}}};
    const auto man = Spawn();
    // The model's markers take 0 and 1, and the bones follow from 2. A group without members gives
    // -1, like a name that is not found.
    for (const auto& [name, index] : {std::pair("muzzle", 0),
                                      {"hip", 1},
                                      {"foot", 2 + Foot},
                                      {"ROOT_bone", 2},
                                      {"None", -1},
                                      {"", -1},
                                      {"empty", -1},
                                      {"nothing", -1}})
    {
        EXPECT_EQ(man->GetContext().GetMarkerIndex(name), index) << name;
    }
    std::set<int> ofGroup, random;
    for (int i = 0; i < 500; ++i)
    {
        ofGroup.insert(man->GetMarkerIndex("any"));
        random.insert(man->GetMarkerIndex("Random"));
    }
    // The group lists itself, and that entry gives -1 instead of a search without end. 500 draws
    // make it next to impossible to miss one of the three.
    EXPECT_EQ(ofGroup, (std::set{-1, 0, 2 + Foot}));
    EXPECT_EQ(random.size(), 2u + SoldierBoneCount);
    EXPECT_TRUE(IsClose(Locate(*man, "hip"), {7, 0, 0}));

    man->AddDynamicMarker({KeyOf("wound"), {}, Matrix43::FromTranslation({0, 0, 9})});
    EXPECT_EQ(
        man->AddDynamicMarker({KeyOf("wound"), KeyOf("shoulder"), Matrix43::FromTranslation({1, 0, 0})}),
        10001);
    man->RememberMarker(10000, "first wound");
    man->RememberMarker(-1, "lost");
    man->RememberMarker(1, "spot");
    // Replaces the spot remembered just before. The name stands for the marker and not for its
    // present place, so it follows the arm when that aims below.
    man->RememberMarker(0, "spot");
    SetPosture(*man, "aim");
    Play(*man, 1);
    EXPECT_EQ(man->GetMarkerIndex("spot"), 100000);
    EXPECT_EQ(man->GetMarkerIndex("lost"), 200001);
    // Finds the later of the two markers: the shoulder at (0, 2, 0) plus (1, 0, 0), which aiming
    // turns to (0, 1, 0). The earlier one is reached through its remembered name.
    EXPECT_TRUE(IsClose(Locate(*man, "wound"), {0, 3, 0}));
    EXPECT_TRUE(IsClose(Locate(*man, "first wound"), {0, 0, 9}));
    EXPECT_TRUE(IsClose(Locate(*man, "spot"), {1, 3, 2}));
    EXPECT_TRUE(IsClose(Locate(*man, "lost"), {0, 0, 0}));
}

TEST_F(ModelInstance, AFrozenCloneKeepsPosePartsAndValues)
{
    const auto man = Spawn();
    Set(*man, "Speed", 1);
    SetPosture(*man, "dead");
    Play(*man, 0.25f);
    Instance frozen(*man, Instance::Frozen), twin(*man, Instance::Animated);
    for (Instance* clone : {&frozen, &twin})
    {
        // Reset must not clear the copied variables: both clones still show the parts of the dead
        // posture.
        clone->Reset();
        Play(*clone, 0.5f);
        EXPECT_EQ(ListShownParts(*clone), "body cross ");
    }
    EXPECT_TRUE(IsClose(Locate(frozen, "foot"), {1, 0, 0}));
    // Half a second is half a stride, which takes the twin's foot from 1 to -1 while the frozen
    // one stays.
    EXPECT_TRUE(IsClose(Locate(twin, "foot"), {-1, 0, 0}));
    SetPosture(twin, "idle");
    twin.UpdatePose();
    EXPECT_EQ(ListShownParts(twin), "body ");
}

TEST_F(ModelInstance, AModelOverrideHasTheLastWordUntilItIsRemoved)
{
    struct Lift : Instance::ModelOverride
    {
        // Writes straight into the pose buffer, where the bone's index is also the member's; the
        // cast relies on that member being a Matrix43f.
        void Apply(RunTimeStruct::Buffer& pose) override
        {
            *static_cast<Math::Matrix43f*>(pose.GetMemberPtr(Foot)) = Matrix43::FromTranslation({0, 5, 0});
        }
    };
    const auto man = Spawn();
    man->AddModelOverride(1, std::make_unique<Lift>());
    man->UpdatePose();
    EXPECT_TRUE(IsClose(Locate(*man, "foot"), {0, 5, 0}));
    man->RemoveModelOverride(1);
    man->UpdatePose();
    EXPECT_TRUE(IsClose(Locate(*man, "foot"), {-1, 0, 0}));
}

TEST_F(ModelInstance, BorrowsBonesThroughAReloadUntilEitherGoes)
{
    RenderModel glove;
    auto bones = std::make_unique<Skeleton>();
    bones->AddBone("MetaRig_Hand", -1, Math::Identity43);
    glove.SetSkeleton(std::move(bones));
    AddSquares(glove, "glove", {0});
    auto man = Spawn();
    const auto worn = Spawn(SaveAndFetch("glove", glove));
    // No bone of the man fits this prefix, and an instance cannot borrow from itself either; both
    // are refused without harm to the later attachment.
    EXPECT_FALSE(worn->AttachTo(man.get(), KeyOf("Woman_")));
    EXPECT_FALSE(man->AttachTo(man.get(), KeyOf("Man_")));
    ASSERT_TRUE(worn->AttachTo(man.get(), KeyOf("Man_")));
    EXPECT_TRUE(IsClose(worn->GetBoundVolume().GetOBB().centre, {1, 1, 0}));

    Inv::Warehouse::Reload(man->GetModelResource(), RenderModelTypeInfo());
    man->SetLODValue(50); // the hand is posed for the glove alone
    SetPosture(*man, "aim");
    // The man is updated first, because the glove takes its hand from his pose.
    Play(*man, 1);
    Play(*worn, 1);
    EXPECT_TRUE(IsClose(Locate(*worn, "MetaRig_Hand"), {1, 3, 0}));

    // The glove outlives the man and has to fall back to its own bone, which rests at the origin.
    man.reset();
    Play(*worn, 1);
    EXPECT_TRUE(IsClose(Locate(*worn, "MetaRig_Hand"), {0, 0, 0}));
}

TEST_F(ModelInstance, ItsCameraAndItsLightMoveWithTheAnimations)
{
    ModelCamera eye{"eye"};
    eye.camera.SetWorldTransform(Matrix4::FromTranslation({0, 0, -4}));
    soldier->AddCamera(eye);
    auto zoom = std::make_unique<KeyFramedAnim>("zoom", 1.f);
    AddRamp(*zoom, "camera:eye:fov", 1, 0.5f);
    soldier->GetBag().anims.Add(std::move(zoom));
    soldier->GetMotionTree().root.children.push_back(MakeLeaf("zoom"));
    LightInfo lamp;
    lamp.name = KeyOf("foot");
    lamp.type = LightInfo::Directional;
    lamp.position = {0, 0, 1};
    soldier->AddLight(lamp);
    const auto man = Spawn();
    Set(*man, "Speed", 0.5f);
    Play(*man, 0.5f, 10);

    MathPrim::Camera camera;
    EXPECT_FALSE(man->EvaluateCamera(1, camera));
    ASSERT_TRUE(man->EvaluateCamera(0, camera));
    // The animation lasts one second and half of it has passed, so the value is half way from 1 to
    // 0.5.
    EXPECT_NEAR(camera.fov, 0.75, 0.001);
    EXPECT_EQ(camera.transform.row[3].z, -4);

    // Handles count up, so the next light is the model's.
    LightManager& lights = *LightManager::Instance();
    const LightHandle before = lights.AddLight({}), own{before.serial + 1, before.index + 1};
    man->UpdateModelLights(Math::Identity43);
    lights.ProcessPendingLights();
    // The light exists only after the pending ones are processed, so this second call moves it.
    // The foot at (1, 0, 0), the lamp's offset (0, 0, 1) and the shift of 10 make (11, 0, 1).
    man->UpdateModelLights(Matrix43::FromTranslation({10, 0, 0}));
    ASSERT_NE(lights.GetLight(own), nullptr);
    EXPECT_TRUE(IsClose(lights.GetLight(own)->position, {11, 0, 1}));
    man->RemoveModelLights();
    lights.ProcessPendingLights();
    EXPECT_EQ(lights.GetLight(own), nullptr);
}

TEST_F(ModelInstance, ManyAreUpdatedOnWorkersAsOneIsAlone)
{
    const auto march = [](Instance& man) {
        man.GetContext().SetDeferring(true);
        for (int i = 0; i < 40; ++i)
        {
            // The division is between integers, so the speeds run 0, 0, 1, 1, 2, 2, 3. The periods
            // 7, 5 and 9 share no factor, so the combination does not repeat within 40 updates.
            Set(man, "Speed", float(i % 7 / 2));
            SetPosture(man, i % 5 < 2 ? "idle" : i % 5 < 4 ? "aim" : "dead");
            man.SetLODValue(i % 9 == 4 ? 50 : 1);
            man.Update(0.07f);
            man.UpdatePose();
        }
    };
    std::vector<std::unique_ptr<Instance>> men(9);
    std::ranges::generate(men, [model = SaveAndFetch("soldier", *soldier)] { return Spawn(model); });
    BeginParallelUpdate();
    {
        // The workers join at the end of this block, before EndParallelUpdate runs.
        std::vector<std::jthread> workers;
        for (size_t i = 1; i < men.size(); ++i)
        {
            // The index is captured by value, since the loop changes it while workers start. Each
            // worker has an instance of its own, but all of them share one model.
            workers.emplace_back([&, i] { march(*men[i]); });
        }
    }
    EndParallelUpdate();
    march(*men[0]);
    // Without any steps the comparison below would also hold for men that never walked.
    ASSERT_GT(Get(*men[0], "steps"), 0);
    for (const auto& man : men)
    {
        EXPECT_EQ(Locate(*man, "muzzle"), Locate(*men[0], "muzzle"));
        EXPECT_EQ(Get(*man, "steps"), Get(*men[0], "steps"));
    }
}

TEST(DCAContext, KeepsSixteenContacts)
{
    DCAContext context;
    uint32_t current = 9;
    EXPECT_FALSE(context.GetCurrentContact(current));
    for (uint32_t id = 1; id <= DCAContext::MaxContacts; ++id)
    {
        EXPECT_EQ(context.AllocateContact(), id);
    }
    // 0 means that all slots are taken. The failed call uses up no number, so the next contact is
    // 17.
    EXPECT_EQ(context.AllocateContact(), 0u);
    context.SetContactValue(5, DCAContext::ContactMass, 80);
    EXPECT_EQ(context.GetContactValue(5, DCAContext::ContactMass), 80);
    context.FreeContact(5);
    EXPECT_EQ(context.GetContactValue(5, DCAContext::ContactMass), 0);
    EXPECT_FALSE(context.GetCurrentContact(current)) << "a free slot is no contact";
    unsigned slot = 0;
    // The new contact takes slot 4, which 5 has left, but under a new number, so the old id does
    // not come to mean another contact.
    EXPECT_TRUE(context.FindContact(context.AllocateContact(), slot));
    EXPECT_EQ(slot, 4u);
    EXPECT_TRUE(context.GetCurrentContact(current));
    EXPECT_EQ(current, 17u);
}
}
