#include "SeenMatch.h"
#include "fx/FXManager.h"
#include "gamevis/MatchEffects.h"
#include "kits/core/SystemConfig.h"
#include "kits/task/Scheduler.h"
#include "renderanim/model/RenderModelInstance.h"
#include "simvis/AnimatorImp.h"
#include "simvis/AnimatorVisual.h"
#include "viz/Manager.h"

namespace
{
/// Two tanks and two squads of the player meet a tank and a squad of the enemy, on the way to the middle.
class Fight
{
public:
    explicit Fight(DemoMatch& match) : mWorld(*match.game.GetWorld())
    {
        Player *me = match.game.GetLocalPlayer(), *enemy = mWorld.GetPlayerManager().GetPlayerAt(1);
        mHome = me->GetEntities().front()->GetPosition();
        ours = Send("tank", me, 6, 36, 70, 36);
        Send("tank", me, 2, 28, 70, 28);
        Send("rifles", me, 14, 20, 70, 20);
        Send("rifles", me, 14, 30, 70, 30);
        theirs = Send("tank_axis", enemy, 66, 14, 20, 14);
        soldier = Send("rifles_axis", enemy, 62, 26, 10, 26);
    }

    Math::Vector2f GetPlace(float x, float z) const
    {
        return {mHome.x - std::copysign(x, mHome.x), mHome.z - std::copysign(z, mHome.z)};
    }

    EntityPointer ours, theirs, soldier;

private:
    Entity* Send(const std::string& name, Player* owner, float x, float z, float toX, float toZ)
    {
        PropertyBagGroup* kind =
            PropertyBagGroupManager::Instance()->GetGroup(("sbps\\halvorn\\" + name).c_str());
        Squad* squad = mWorld.SpawnSquad(kind, owner, GetPlace(x, z));
        squad->GetController()->GetOrders().Give({Order::AttackMove, GetPlace(toX, toZ), 0}, false);
        return squad->GetEntities().front();
    }

    World& mWorld;
    Math::Vector3f mHome;
};

/// With effects and scars.
class FullScreen
{
public:
    FullScreen(int width, int height) : mOwnsSettings(!SystemConfig::IsInitialized())
    {
        if (mOwnsSettings)
        {
            SystemConfig::Initialize();
        }
        SystemConfig::SetSetting(KeyOf("ObjectScarring"), 1);
        mScreen.emplace(width, height);
        EXPECT_TRUE(FXManager::Initialize());
    }
    ~FullScreen()
    {
        FXManager::ShutDown();
        mScreen.reset();
        if (mOwnsSettings)
        {
            SystemConfig::Shutdown();
        }
    }

private:
    const bool mOwnsSettings;
    std::optional<Screen> mScreen;
};

class SeenFight : public SeenMatch
{
public:
    SeenFight() { MatchEffects::Register(); }

    void Begin()
    {
        Start();
        Load();
        fight.emplace(*this);
        const Math::Vector2f middle = fight->GetPlace(38, 24);
        Look({middle.x, 0, middle.y}, 50);
    }

    static void Look(const Math::Vector3f& place, float distance)
    {
        CameraMan& camera = MatchCamera::Get()->man;
        camera.GetFocus(place);
        camera.SetDistance(distance);
        camera.SnapToTarget();
    }

    std::optional<Fight> fight;
};

AnimatorVisual& GetVisual(const EntityPointer& entity)
{
    return dynamic_cast<AnimatorVisual&>(*AnimatorImp::GetVisual(entity.Get()->GetAnimator()));
}

bool IsInPosture(const EntityPointer& entity, const char* posture)
{
    return GetVisual(entity).GetData().GetState(dca::GetKey("Posture")) == dca::GetKey(posture);
}

/// Name, posture and rough place of every model.
std::multiset<std::string> ListVisuals()
{
    std::multiset<std::string> visuals;
    for (Entity* entity : World::Current()->GetEntities())
    {
        const AnimatorVisual& visual = GetVisual(entity);
        const bool isFallen = IsInPosture(entity, "dying") || IsInPosture(entity, "dead");
        visuals.insert(Fault::Format("%u %s %d", entity->GetID(), visual.GetName(), isFallen));
    }
    for (Viz::Object* object : Viz::Manager::Get()->GetObjects())
    {
        if (const auto* visual = dynamic_cast<AnimatorVisual*>(object))
        {
            visuals.insert(Fault::Format("%s %d", visual->GetName(), visual->IsCarried()));
        }
    }
    return visuals;
}
}

TEST(Fight, TanksAndSoldiersShowWhatBefallsThemAlsoAfterLoading)
{
    TestGame::Get();
    const FullScreen screen(960, 540);
    const Fault::TestLog log;
    ScenarioDesc save;
    std::multiset<std::string> saved;
    {
        SeenFight match;
        match.Begin();
        const Fight& fight = *match.fight;
        float turn = 0, tilt = 0;
        bool hasAimed = false, wasScarred = false;
        for (int i = 0; i < 400 && fight.theirs.Get()->IsAlive(); ++i)
        {
            match.Update(World::FrameSeconds);
            const AnimatorVisual& tank = GetVisual(fight.theirs);
            turn = std::max(turn, std::fabs(tank.GetData().GetVariable(dca::GetKey("Turret_Angle"))));
            tilt = std::max(tilt, Math::Length(tank.GetTransform().row[1] - Math::Vector3f{0, 1, 0}));
            hasAimed |= fight.soldier.Get() && IsInPosture(fight.soldier, "aim");
            wasScarred |= tank.GetInstance().HasScars();
        }
        ASSERT_FALSE(fight.theirs.Get()->IsAlive());
        EXPECT_GT(turn, 5);
        EXPECT_GT(tilt, 0.01f);
        EXPECT_TRUE(hasAimed);
        EXPECT_TRUE(wasScarred);

        match.Look(fight.theirs.Get()->GetPosition(), 22);
        match.RunSeconds(3);
        match.GetPicture();
        EXPECT_TRUE(IsInPosture(fight.theirs, "dead"));
        EXPECT_TRUE(GetVisual(fight.theirs).GetContext().HasRunningActions()) << "the wreck burns";

        saved = ListVisuals();
        ASSERT_TRUE(match.Save(save));
    }

    SeenFight match;
    ASSERT_EQ(AppData::LoadScenarioRecord(save, match.info), AppData::Loaded);
    match.Start();
    match.Load();
    match.RunFrame(0.01f);
    match.RunFrame(0.01f);
    match.GetPicture();
    EXPECT_EQ(ListVisuals(), saved);
    EXPECT_EQ(log.Lines(ArtChannel), std::vector<std::string>());
}

TEST(Fight, GoesTheSameWayUnseenSeenAndWithWorkers)
{
    constexpr int frames = 200;
    TestGame::Get();
    std::vector<std::uint32_t> unseen;
    {
        DemoMatch match;
        match.Start();
        match.Load();
        const Fight fight(match);
        unseen = match.Play(frames);
    }
    const FullScreen screen(320, 180);
    XThread::Scheduler::Initialize(4);
    for (const bool hasWorkers : {false, true})
    {
        SeenFight match;
        match.Begin();
        Viz::Manager::multithreadedUpdate = hasWorkers;
        for (std::size_t i = 0; i < unseen.size(); ++i)
        {
            i % 50 == 49 ? match.RunFrame(World::FrameSeconds) : match.Update(World::FrameSeconds);
            if (match.game.GetWorld()->ComputeChecksum() != unseen[i])
            {
                ADD_FAILURE() << "frame " << i << ", workers " << hasWorkers;
                break;
            }
        }
    }
    Viz::Manager::multithreadedUpdate = false;
    XThread::Scheduler::Shutdown();
}
