/*
 * Plays short matches in real scenarios and checks that what is drawn agrees with what is
 * simulated: walls, broken houses, wrecks, ragdolls, craters, grass and rain. FullScreen sets up
 * settings, screen, physics and effects and must outlive the matches played under it. Fight and
 * Ambush place squads in a world that has been loaded, after which the tests step the match and
 * read its visuals. Several tests save in an inner block, so that the first match is gone before a
 * second one loads the record and is compared with lists kept outside. The log is read at the end,
 * since warnings from drawing or teardown count as failures too.
 */
#include "SeenMatch.h"
#include "fx/FXManager.h"
#include "gamevis/MatchEffects.h"
#include "kits/core/SystemConfig.h"
#include "kits/task/Scheduler.h"
#include "kits/world/BuildingExt.h"
#include "kits/world/Crater.h"
#include "kits/world/Paths.h"
#include "physics/game/Animator.h"
#include "physics/game/EffectPhysics.h"
#include "physics/game/GameWorld.h"
#include "physics/game/OrphanManager.h"
#include "physics/game/PhysicsCommands.h"
#include "physics/world/KitEntity.h"
#include "physics/world/WorldImp.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/mesh/MeshGroupInstance.h"
#include "renderanim/model/RenderModelInstance.h"
#include "renderanim/structures/DestructibleBuildingMesh.h"
#include "scene/GameView.h"
#include "scene/weather/Atmosphere.h"
#include "scene/weather/RainSplashes.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/dispatch/AnimatorImp.h"
#include "simvis/walls/WallSplineManager.h"
#include "terrain/Terrain.h"
#include "terrain/cover/GrassManager.h"
#include "tests/support/Mutator.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"

namespace
{
/// Two tanks and two squads of the player meet a tank and a squad of the enemy, on the way to the middle.
class Fight
{
public:
    // Needs a loaded match, as it reads the local player's first entity and the second player at
    // index 1. Places are counted from that entity's position, so the same numbers serve wherever
    // the player starts.
    explicit Fight(DemoMatch& match) : mWorld(*match.game.GetWorld())
    {
        Player *me = match.game.GetLocalPlayer(), *enemy = mWorld.GetPlayerManager().GetPlayerAt(1);
        // Has to be set before the first Send, because GetPlace measures from it.
        mHome = me->GetEntities().front()->GetPosition();
        ours = Send("tank", me, 6, 36, 70, 36);
        Send("tank", me, 2, 28, 70, 28);
        soldier = Send("rifles", me, 14, 20, 70, 20);
        Send("rifles", me, 14, 30, 70, 30);
        theirs = Send("tank_axis", enemy, 66, 14, 20, 14);
        Send("rifles_axis", enemy, 62, 26, 10, 26);
    }

    // Gives a place x and z away from home towards the origin of the map, on whichever side home
    // lies. With home at (80, -60), the offsets (6, 36) give 80 - 6 = 74 and -60 + 36 = -24.
    // Offsets larger than the home coordinate pass over the axis to the other side.
    Math::Vector2f GetPlace(float x, float z) const
    {
        return {mHome.x - std::copysign(x, mHome.x), mHome.z - std::copysign(z, mHome.z)};
    }

    // The first entity of three of the squads. Get() can come back null once an entity is gone, so
    // a caller that plays on for long has to check it.
    EntityPointer ours, theirs, soldier;

private:
    // Spawns the squad at one place and orders it to attack-move to another, both in GetPlace
    // offsets. The enemy squads use the same home, so their larger x puts them on the far side,
    // heading back.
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

/// With effects, scars and physics.
class FullScreen
{
public:
    // Settings come first, then the screen, then physics commands and effects. SystemConfig is
    // initialized here only if nobody has done so, and mOwnsSettings remembers that for the
    // destructor.
    FullScreen(int width, int height) : mOwnsSettings(!SystemConfig::IsInitialized())
    {
        if (mOwnsSettings)
        {
            SystemConfig::Initialize();
        }
        // Written before the screen and the matches exist, so that whatever reads these settings
        // while being built finds them.
        SystemConfig::SetSetting(KeyOf("ObjectScarring"), 1);
        SystemConfig::SetSetting(KeyOf("ribbons"), 1);
        SystemConfig::SetSetting(KeyOf("Physics"), 3);
        mScreen.emplace(width, height);
        EXPECT_TRUE(GamePhy::RegisterPhysicsCommands());
        EXPECT_TRUE(FXManager::Initialize());
    }
    // Takes things down in the reverse order: effects while there is still a screen, the screen
    // while there are still settings.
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
    // Optional so that it can be built after the settings and destroyed before SystemConfig shuts
    // down. A plain member would live until after the destructor's body.
    std::optional<Screen> mScreen;
};

class SeenFight : public SeenMatch
{
public:
    SeenFight() { MatchEffects::Register(); }

    // Fight can be made only after Load, since it spawns into the world and looks up the player's
    // entities. The camera then looks at a point (38, 24) from home, between the two sides.
    void Begin()
    {
        Start();
        Load();
        fight.emplace(*this);
        const Math::Vector2f middle = fight->GetPlace(38, 24);
        Look({middle.x, 0, middle.y}, 50);
    }

    // Static because it works on the one MatchCamera, which has to exist by then. Focus and
    // distance are given before the snap, so that the snap covers both.
    static void Look(const Math::Vector3f& place, float distance)
    {
        CameraMan& camera = MatchCamera::Get()->man;
        camera.GetFocus(place);
        camera.SetDistance(distance);
        camera.SnapToTarget();
    }

    // Empty until Begin has run. Ambush never calls Begin, so it stays empty there.
    std::optional<Fight> fight;
};

// The entity must still exist, for the pointer is followed without a check. The cast to a
// reference throws std::bad_cast if the visual is of another type, which fails the test at once.
// Raw Entity pointers convert to the parameter.
AnimatorVisual& GetVisual(const EntityPointer& entity)
{
    return dynamic_cast<AnimatorVisual&>(*AnimatorImp::GetVisual(entity.Get()->GetAnimator()));
}

// Asks the data of the visual, not the simulation, so it tells what the model shows. States are
// compared as keys, with the posture's name turned into a key first.
bool IsInPosture(const EntityPointer& entity, const char* posture)
{
    return GetVisual(entity).GetData().GetState(dca::GetKey("Posture")) == dca::GetKey(posture);
}

/// Name, posture and rough place of every model.
std::multiset<std::string> ListVisuals()
{
    // A multiset, because several models share a name and the order of the objects may differ
    // between a played and a loaded match.
    std::multiset<std::string> visuals;
    for (Entity* entity : World::Current()->GetEntities())
    {
        const AnimatorVisual& visual = GetVisual(entity);
        // Both postures count as fallen, so the result does not depend on how far a fall has got.
        const bool isFallen = IsInPosture(entity, "dying") || IsInPosture(entity, "dead");
        visuals.insert(Fault::Format("%u %s %d", entity->GetID(), visual.GetName(), isFallen));
    }
    for (Viz::Object* object : Viz::Manager::Get()->GetObjects())
    {
        // Orphans are parts that physics moves on their own. They are left out, so a save is not
        // expected to bring them back.
        if (const auto* visual = dynamic_cast<AnimatorVisual*>(object); visual && !visual->IsPhysicsOrphan())
        {
            visuals.insert(Fault::Format("%s %d", visual->GetName(), visual->IsCarried()));
        }
    }
    return visuals;
}

/// State, variation and broken neighbours of each panel as the model shows them.
std::vector<std::array<uint32_t, 3>> ListShownPanels(const Entity& house)
{
    std::vector<std::array<uint32_t, 3>> panels;
    // The static_cast is unchecked, so the house must have a model whose mesh instance is a group.
    // The const_cast is there only because the entity pointer takes a mutable entity.
    auto* root = static_cast<ra::MeshGroupInstance*>(
        GetVisual(const_cast<Entity*>(&house)).GetInstance().GetMeshInstance());
    for (const ra::MeshGroupInstance::Child& child : root->GetChildren())
    {
        // Children of other types, which have no panels, are passed over.
        if (const auto* building = dynamic_cast<ra::DestructibleBuildingMeshInstance*>(child.instance.get()))
        {
            for (const ra::PanelNode& node :
                 static_cast<ra::DestructibleBuildingMesh&>(building->GetMesh()).nodes)
            {
                // A node names its panel by group and number within the group. Going through the
                // nodes keeps their order, and ExpectPanelsShown relies on it when it compares
                // index i here with panel i of the simulation.
                const ra::PanelMeshInstance& panel =
                    building->panelGroups[node.panelA.group]->GetPanels()[node.panelA.number];
                panels.push_back({panel.GetState(), panel.GetVariation(), panel.GetDirections()});
            }
        }
    }
    return panels;
}

/// Model and simulation agree on each panel, and on where it is. Gives the number of broken ones.
int ExpectPanelsShown(Entity& house)
{
    // The house must have panels, as the result of FindPanels is followed unchecked.
    const BuildingExt& panels = *FindPanels(house);
    const auto shown = ListShownPanels(house);
    // A wrong count is reported but does not stop the loop, which runs over the panels the model
    // shows.
    EXPECT_EQ(shown.size(), panels.GetPanelCount());
    int broken = 0;
    for (uint32_t i = 0; i < shown.size(); ++i)
    {
        EXPECT_EQ(shown[i][0], panels.GetState(i)) << i;
        // For unbroken panels the matching state is enough. The checks below are about the hole
        // that a broken one leaves.
        if (panels.GetState(i) != BuildingExt::Broken)
        {
            continue;
        }
        ++broken;
        EXPECT_EQ(shown[i][2], panels.GetBrokenNeighbours(i)) << i;
        // The ray starts 0.5 in front of the panel's middle and points back at it.
        const Math::Vector3f outside = panels.GetMiddle(i) + panels.GetNormal(i) * 0.5f;
        // A length of 0.52 reaches 0.02 past the middle, enough to hit a standing panel but little
        // of what lies behind it. No hit means that the simulation lets shots through the hole.
        EXPECT_FALSE(panels.Trace(outside, -panels.GetNormal(i), 0.52f)) << i;
        ra::RenderModelInstance& model = GetVisual(&house).GetInstance();
        for (ra::MeshGroupInstance::Child& child :
             static_cast<ra::MeshGroupInstance*>(model.GetMeshInstance())->GetChildren())
        {
            Math::Vector3f hit;
            // The same ray is sent through the drawn mesh. Here it has no length limit, so it may
            // well hit something further inside the house, and the distance has to be judged
            // afterwards.
            if (dynamic_cast<ra::DestructibleBuildingMeshInstance*>(child.instance.get()) &&
                child.instance->GetMesh().IntersectRay(model.GetPoseContext(), Math::Identity43,
                                                       *child.instance, {outside, -panels.GetNormal(i)}, hit,
                                                       nullptr, true))
            {
                // Starting 0.5 outside, a hit at 0.5 would be the panel itself, still drawn.
                // Beyond 0.6 it lies more than 0.1 behind the panel's middle and belongs to
                // something else.
                EXPECT_GT(Math::Length(hit - outside), 0.6f) << i;
            }
        }
    }
    return broken;
}

/// Each section of each wall begins where the one before ends, on the ground.
void ExpectWallsJoined(GEWorld& world)
{
    int sections = 0;
    for (int spline = 0; spline < 2; ++spline)
    {
        // Starts empty for each spline, so a wall's first section is compared with itself and
        // passes, and the end of one wall is never held against the start of another.
        std::optional<Math::Vector3f> end;
        Entity* section = nullptr;
        // GetSectionEntity returns false past the last section, which ends the loop. The count of
        // sections runs on over both splines.
        for (int i = 0; world.GetWallSplines()->GetSectionEntity(spline, i, section); ++i, ++sections)
        {
            int foundSpline, foundSection;
            // The way back, from entity to spline and index, must give the numbers the entity was
            // found by.
            EXPECT_TRUE(world.GetWallSplines()->FindSection(section, foundSpline, foundSection));
            EXPECT_EQ(std::pair(foundSpline, foundSection), std::pair(spline, i));
            AnimatorVisual& visual = GetVisual(section);
            // The bones are read from the pose just below, so it is brought up to date first.
            visual.GetInstance().UpdatePose();
            // Takes a bone's position in the model and moves it into the world with the visual's
            // transform.
            const auto getEnd = [&](const char* bone) {
                return MathPrim::TransformPoint(
                    ra::FindPosedMatrix(visual.GetInstance().GetPose(), KeyOf(bone))->row[3],
                    visual.GetTransform());
            };
            // On the first section value_or yields the left end itself, so the length is 0. After
            // that the left end has to meet the right end of the section before.
            EXPECT_LT(Math::Length(getEnd("bone:Left_Bone") - end.value_or(getEnd("bone:Left_Bone"))),
                      0.001f);
            end = getEnd("bone:Right_Bone");
            EXPECT_NEAR(end->y, world.GetWorld()->GetTerrainHeight(end->x, end->z), 0.001f);
        }
    }
    // Without this the test would pass if no section were found at all.
    EXPECT_GT(sections, 20);
}
}

TEST(Walls, MutatedOnesAreRefusedOrJoined)
{
    TestGame::Get();
    const FullScreen screen(320, 200);
    const Fault::TestLog log;
    SeenFight match;
    match.info.scenario = WorldManager::Get()->GetScenarioDesc("2p_hamlet", true, -1);
    match.Start();
    match.Load();
    // The walls of the loaded scenario, saved as bytes. The stream and its writer live in a block
    // of their own and are finished before the bytes are used.
    std::vector<uint8_t> good;
    {
        RamStream stream(good);
        Chunky out(stream);
        dynamic_cast<WallSplineManager&>(*match.game.GetGameWorld()->GetWallSplines()).Save(out);
    }
    Mutator mutator;
    int refused = 0;
    for (int round = 0; round < Mutator::Rounds(500); ++round)
    {
        // Each round damages a fresh copy of the good bytes, so damage does not pile up from round
        // to round.
        std::vector<uint8_t> bytes = mutator.Mutate(good);
        RamStream stream(bytes);
        Chunky in(stream);
        try
        {
            // Reads into the live world. Damaged bytes may be refused only with a StreamException;
            // any other exception leaves the loop and fails the test.
            WallSplineManager::Create(in, *match.game.GetWorld());
        }
        catch (const fs::StreamException&)
        {
            ++refused;
        }
    }
    // One frame with whatever the accepted rounds have left in the world, to show that it can
    // still be run.
    match.RunFrame();
    // Both outcomes must occur. If nothing were refused the damage would be too mild, and if
    // everything were, the accepted walls would never be tried.
    EXPECT_TRUE(refused > 0 && refused < Mutator::Rounds(500));
}

TEST(Fight, HousesBreakWhereTheyAreHitAndStaySoAfterLoading)
{
    TestGame::Get();
    const FullScreen screen(960, 540);
    const Fault::TestLog log;
    ScenarioDesc save;
    std::map<uint32_t, std::vector<std::array<uint32_t, 3>>> ruins; // by entity
    {
        // The first match ends with this block. Only the saved record and the lists of panels go
        // on to the second.
        SeenFight match;
        match.info.scenario = WorldManager::Get()->GetScenarioDesc("2p_hamlet", true, -1);
        ASSERT_FALSE(match.info.scenario.IsNull());
        match.Start();
        match.Load();
        ExpectWallsJoined(*match.game.GetGameWorld());
        World& world = *match.game.GetWorld();
        std::vector<Entity*> houses;
        std::ranges::copy_if(world.GetEntities(), std::back_inserter(houses),
                             [](Entity* e) { return FindPanels(*e); });
        // Takes the first and third house that have panels. The calls to at() throw if the
        // scenario has fewer than three such houses.
        houses = {houses.at(0), houses.at(2)};
        for (Entity* house : houses)
        {
            const Math::Vector2f place{house->GetPosition().x - 12, house->GetPosition().z - 14};
            Squad* tank =
                world.SpawnSquad(PropertyBagGroupManager::Instance()->GetGroup("sbps\\halvorn\\tank"),
                                 match.game.GetLocalPlayer(), place);
            // The target is given by the house's ID, while the place is where the tank already
            // stands.
            tank->GetController()->GetOrders().Give({Order::Attack, place, house->GetID()}, false);
        }
        match.Look(houses[0]->GetPosition() + Math::Vector3f{-2, 0, 6}, 34);
        match.RunSeconds(0.5f);
        match.ReadFrame();
        // Shoots until the first house is down to 30% of its health, for example from 1000 to 300,
        // or for 600 frames at most. The second house is shot at meanwhile, but its health does
        // not end the loop.
        for (int i = 0; i < 600 && houses[0]->GetHealth() > 0.3f * houses[0]->GetMaxHealth(); ++i)
        {
            match.Update(World::FrameSeconds);
        }
        // The shooting has to end here. The panels of the first house are noted before two more
        // seconds are played for the second, and a later hit would make the note differ from the
        // save.
        for (Squad* squad : match.game.GetLocalPlayer()->GetSquads())
        {
            squad->GetController()->GetOrders().Stop();
        }
        match.RunSeconds(0.7f);
        match.ReadFrame();
        for (Entity* house : houses)
        {
            match.Look(house->GetPosition() + Math::Vector3f{1, 0, 1}, 15);
            match.RunSeconds(2);
            match.ReadFrame();
            // At least five panels must be broken, or the comparison after loading would prove
            // little.
            EXPECT_GT(ExpectPanelsShown(*house), 4);
            ruins[house->GetID()] = ListShownPanels(*house);
        }
        ASSERT_TRUE(match.Save(save));
    }

    SeenFight match;
    // Fills match.info from the record, so it has to come before Start.
    ASSERT_EQ(AppData::LoadScenarioRecord(save, match.info), AppData::Loaded);
    match.Start();
    match.Load();
    match.RunFrame(0.01f);
    match.ReadFrame();
    for (const auto& [id, panels] : ruins)
    {
        // Entities must keep their IDs through the save, since the houses are looked up by them.
        // State, variation and directions of each panel have to be the same as before.
        EXPECT_EQ(ListShownPanels(*World::Current()->FindEntity(id)), panels);
    }
    std::vector<std::string> warnings = log.Lines(ArtChannel);
    std::erase_if(warnings, [](const std::string& line) {
        return line.starts_with("No in game map");
    }); // the pack is not open
    EXPECT_EQ(warnings, std::vector<std::string>());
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
        // Ends when the enemy tank dies, or after 400 frames. Each value below keeps its maximum
        // or stays true once seen, as it may show for a few frames only.
        for (int i = 0; i < 400 && fight.theirs.Get()->IsAlive(); ++i)
        {
            match.Update(World::FrameSeconds);
            const AnimatorVisual& tank = GetVisual(fight.theirs);
            turn = std::max(turn, std::fabs(tank.GetData().GetVariable(dca::GetKey("Turret_Angle"))));
            // The distance between the tip of the tank's up axis and straight up, which for small
            // tilts is about the angle in radians. The 0.01 asked for below is a little over half
            // a degree.
            tilt = std::max(tilt, Math::Length(tank.GetTransform().row[1] - Math::Vector3f{0, 1, 0}));
            // The soldier may be gone by now, and IsInPosture would follow a null pointer, so
            // Get() is tested first.
            hasAimed |= fight.soldier.Get() && IsInPosture(fight.soldier, "aim");
            wasScarred |= tank.GetInstance().HasScars();
        }
        // Everything below looks at the wreck, so there is no point in going on without one.
        ASSERT_FALSE(fight.theirs.Get()->IsAlive());
        EXPECT_GT(turn, 5);
        EXPECT_GT(tilt, 0.01f);
        EXPECT_TRUE(hasAimed);
        EXPECT_TRUE(wasScarred);

        match.Look(fight.theirs.Get()->GetPosition(), 22);
        match.RunSeconds(3);
        match.ReadFrame();
        EXPECT_TRUE(IsInPosture(fight.theirs, "dead"));
        EXPECT_TRUE(GetVisual(fight.theirs).GetContext().HasRunningActions()) << "the wreck burns";

        // Listed right before saving, with no frame between, so the list and the record describe
        // the same moment.
        saved = ListVisuals();
        ASSERT_TRUE(match.Save(save));
    }

    SeenFight match;
    ASSERT_EQ(AppData::LoadScenarioRecord(save, match.info), AppData::Loaded);
    match.Start();
    match.Load();
    match.RunFrame(0.01f);
    match.RunFrame(0.01f);
    match.ReadFrame();
    // Entries hold entity IDs, names and whether a unit has fallen, so a wreck that came back
    // standing or under another ID would show up here.
    EXPECT_EQ(ListVisuals(), saved);
    EXPECT_EQ(log.Lines(ArtChannel), std::vector<std::string>());
}

TEST(Fight, LeavesItsMarksOnTheGroundAndInASavedGame)
{
    TestGame::Get();
    const FullScreen screen(320, 200);
    // Asks for the current world on each call, so the same helper serves the first match and later
    // the loaded one.
    const auto getParts = []() -> Dirt::TerrainParts& {
        return dynamic_cast<Dirt::Terrain&>(*World::Current()->GetTerrain()).GetParts();
    };
    // Counts grass cells by variant over a field of 512 by 512. Index 1000, for instance, is the
    // cell (488, 1). A place without a cell, or with type 0, adds nothing.
    const auto countGrass = [&] {
        std::array<int, 4> counts{}; // by variant
        for (int i = 0; i < 512 * 512; ++i)
        {
            const Dirt::GrassCell* cell = getParts().grassManager->FindCell(i % 512, i / 512);
            counts[size_t(cell ? cell->GetVariant() : 0)] += cell && cell->type != 0;
        }
        return counts;
    };
    ScenarioDesc save;
    std::vector<float> heights;
    std::array<int, 4> grass;
    {
        SeenFight match;
        match.Begin();
        // A copy of the untouched ground, to compare with once the fight and the craters have
        // changed it.
        heights = getParts().heightManager->grid.GetHeights();
        for (int i = 0; i < 120; ++i)
        {
            match.Update(World::FrameSeconds);
        }
        World& world = *World::Current();
        const Math::Vector3f tank = match.fight->ours.Get()->GetPosition();
        MakeCrater(world, {tank.x, tank.z}, 4);
        // No frame is played after the crater, so MakeCrater itself has to set the tank down on
        // the lowered ground.
        EXPECT_LT(match.fight->ours.Get()->GetPosition().y, tank.y - 0.5f);
        // Compared exactly, and at the old x and z, so the tank may sink but must not be left
        // floating above the terrain or buried in it.
        EXPECT_EQ(match.fight->ours.Get()->GetPosition().y, world.GetTerrainHeight(tank.x, tank.z));
        // Twenty more in the same spot must not add up freely: the ground has to stay within 1.8
        // of its first height.
        for (int i = 0; i < 20; ++i)
        {
            MakeCrater(world, {tank.x, tank.z}, 4);
        }
        EXPECT_GT(world.GetTerrainHeight(tank.x, tank.z), tank.y - 1.8f) << "a barrage digs no well";

        EXPECT_NE(getParts().heightManager->grid.GetHeights(), heights);
        // From here on the scarred ground is the expected one for the loaded match.
        heights = getParts().heightManager->grid.GetHeights();
        grass = countGrass();
        EXPECT_GT(grass[TerrainGrassInterface::Crushed], 0);
        EXPECT_GT(grass[TerrainGrassInterface::Burnt], 0);
        ASSERT_TRUE(match.Save(save));
    }
    SeenFight match;
    ASSERT_EQ(AppData::LoadScenarioRecord(save, match.info), AppData::Loaded);
    match.Start();
    match.Load();
    // Read straight after Load without a frame, so the marks can come only from the save and not
    // from new fighting.
    EXPECT_TRUE(getParts().heightManager->grid.GetHeights() == heights);
    EXPECT_EQ(countGrass(), grass);
}

TEST(Fight, RainSplashesOnATankAndDrivesAlongWithIt)
{
    TestGame::Get();
    const FullScreen screen(640, 400);
    SeenFight match;
    match.Begin();
    GameView& view = *match.game.GetVis()->GetView();
    ASSERT_TRUE(view.GetAtmosphere()->Load("data:art/scenarios/presets/atmosphere/rain", 0));
    // Gives the rain time to fall before splashes are looked for.
    match.RunSeconds(2);
    const AnimatorVisual& tank = GetVisual(match.fight->ours);
    match.Look(tank.GetTransform().row[3], 15);

    // In the space of the tank.
    const auto findSplashes = [&] {
        std::vector<Math::Vector3f> found;
        for (uint32_t i = 0; i < view.GetRainSplashes().GetCount(); ++i)
        {
            const Math::Matrix43f& at = tank.GetTransform();
            const Math::Vector3f off = view.GetRainSplashes().Position(i) - at.row[3];
            // Keeps splashes within 4 of the tank's origin and more than 0.8 up along its own up
            // axis, which leaves out those on the ground around it.
            if (Math::Length(off) < 4 && Math::Dot(off, at.row[1]) > 0.8f)
            {
                // Projects the offset on the tank's three axes. A splash that rides along keeps
                // these numbers while its place in the world changes.
                found.push_back(
                    {Math::Dot(off, at.row[0]), Math::Dot(off, at.row[1]), Math::Dot(off, at.row[2])});
            }
        }
        return found;
    };
    for (int i = 0; i < 7; ++i)
    {
        match.RunFrame();
    }
    match.ReadFrame();
    const std::vector<Math::Vector3f> before = findSplashes();
    const Math::Vector3f from = tank.GetTransform().row[3];
    match.RunFrame();
    // The tank must really have moved, or splashes fixed in the world would pass as well. The
    // tolerance of 0.001 below is a tenth of this distance.
    ASSERT_GT(Math::Length(tank.GetTransform().row[3] - from), 0.01f);
    const auto hasStayed = [&](const Math::Vector3f& place) {
        return std::ranges::any_of(before, [&](auto old) { return Math::Length(old - place) < 0.001f; });
    };
    // Three are enough, because splashes come and go between two frames and not all of the old
    // ones need to be left.
    EXPECT_GE(std::ranges::count_if(findSplashes(), hasStayed), 3);
}

TEST(Fight, GoesTheSameWayUnseenSeenWithWorkersAndWithAnyPhysics)
{
    constexpr int frames = 200;
    TestGame::Get();
    // Checksums of a match played without a screen, the measure for all the ways that follow. That
    // match is over before the screen is made.
    std::vector<uint32_t> unseen;
    {
        DemoMatch match;
        match.Start();
        match.Load();
        const Fight fight(match);
        unseen = match.Play(frames);
    }
    const FullScreen screen(320, 180);
    XThread::Scheduler::Initialize(4);
    // One way of running the same fight: with or without parallel view updates, the physics
    // quality, and an option that is set while the match is built.
    struct Way
    {
        bool hasWorkers;
        uint32_t quality;
        const char* option;
    };
    for (const auto& [hasWorkers, quality, option] :
         {Way{false, 1, "nophysicsthreads"}, Way{true, 3, "plain"}, Way{false, 3, "nophysics"}})
    {
        // Overrides the quality that FullScreen has set, and comes before the match so that it is
        // built with it.
        SystemConfig::SetSetting(KeyOf("Physics"), quality);
        Plat::Options::Set(option);
        SeenFight match;
        match.Begin();
        // Needed only while the match starts. Removing it here keeps it from reaching the next
        // way.
        Plat::Options::Remove(option);
        ViewSwitches::Get().parallelUpdate = hasWorkers;
        for (size_t i = 0; i < unseen.size(); ++i)
        {
            // Frames 49, 99, 149 and 199 go through RunFrame, the others through Update alone.
            // Neither may change the course of the world.
            i % 50 == 49 ? match.RunFrame(World::FrameSeconds) : match.Update(World::FrameSeconds);
            if (match.game.GetWorld()->ComputeChecksum() != unseen[i])
            {
                ADD_FAILURE() << "frame " << i << ", " << option;
                // Once the worlds have parted, later frames would differ too, so only the first
                // one is reported.
                break;
            }
        }
    }
    // Parallel updates are turned off before the scheduler they need is shut down.
    ViewSwitches::Get().parallelUpdate = false;
    XThread::Scheduler::Shutdown();
}

namespace
{
/// Two units beside the crates of a supply point, of which the first is about to shoot the second.
class Ambush : public SeenFight
{
public:
    // Starts and loads the match itself, so tests can play on at once. The distance is how far the
    // victims stand from the first crate along z; the tank stands at -26, on the same side.
    Ambush(const char* victimKind, float distance)
    {
        Start();
        Load();
        World& world = *game.GetWorld();
        for (AnimatorVisual* crate : FindVisuals("crate"))
        {
            // Keeps the crates less than 7 from the point (-78, 26). One at (-75, 30) is hypot(3,
            // 4) = 5 away and counts.
            if (const Math::Vector3f at = crate->GetTransform().row[3]; std::hypot(at.x + 78, at.z - 26) < 7)
            {
                crates.emplace_back(crate, at);
            }
        }
        // The calls to at() throw if no crate was found, so a changed scenario fails here and not
        // later.
        const Math::Vector3f heap = crates.at(0).second;
        const auto spawn = [&](const std::string& kind, int player, float x, float z) {
            PropertyBagGroup* group =
                PropertyBagGroupManager::Instance()->GetGroup(("sbps\\halvorn\\" + kind).c_str());
            return world.SpawnSquad(group, world.GetPlayerManager().GetPlayerAt(player),
                                    {heap.x + x, heap.z + z});
        };
        spawn("tank", 0, 6, -26);
        for (Entity* entity : spawn(victimKind, 1, 0, -distance)->GetEntities())
        {
            victims.emplace_back(entity);
        }
        Look(heap, 22);
    }

    // Compares only the end of the name, so paths need not be spelled out. Physics orphans are
    // included: a hull and its torn-off turret are two finds. The pointers are not owned and last
    // only as long as the visuals do.
    static std::vector<AnimatorVisual*> FindVisuals(const char* model)
    {
        std::vector<AnimatorVisual*> found;
        for (Viz::Object* object : Viz::Manager::Get()->GetObjects())
        {
            if (auto* visual = dynamic_cast<AnimatorVisual*>(object);
                visual && std::string(visual->GetName()).ends_with(model))
            {
                found.push_back(visual);
            }
        }
        return found;
    }

    /// The first to fall.
    EntityPointer PlayUntilDeath()
    {
        // At most 1200 ticks, which is 300 simulated frames. The first two are run with RunFrame,
        // the rest with Update.
        for (int i = 0; i < 1200; ++i)
        {
            i < 2 ? RunFrame(Tick) : Update(Tick);
            for (const EntityPointer& victim : victims)
            {
                if (!victim.Get()->IsAlive())
                {
                    return victim;
                }
            }
        }
        throw std::runtime_error("nobody has died");
    }

    /// Calls `watch` after each frame. With HVN_PICTURES it leaves a strip of images.
    template<class Call> void Watch(float seconds, const Call& watch)
    {
        for (int i = 0; float(i) * Tick < seconds; ++i)
        {
            // Pictures are taken close together at first, at 7, 15 and so on to 63, then at 95,
            // 127, 159 and 191: twelve in all.
            const bool isShown =
                std::getenv("HVN_PICTURES") && (i < 64 ? i % 8 == 7 : i % 32 == 31) && i < 192;
            // The cast to void gives both branches the same type, as the conditional operator
            // demands.
            isShown ? (RunFrame(Tick), void(ReadFrame())) : Update(Tick);
            watch();
        }
    }

    float GetHeightOverGround(const Phy::Entity& body)
    {
        const Math::Vector3f at = body.GetPosition();
        return at.y - game.GetWorld()->GetTerrainHeight(at.x, at.z);
    }

    // A body at rest is one that Havok has deactivated, so this tells lying still from moving very
    // slowly.
    static bool IsAwake(const Phy::Entity& body) { return HavokPhy::Entity::GetBody(body).IsActive(); }

    // A quarter of a simulated frame, so that flying parts are looked at between simulated frames
    // too.
    static constexpr float Tick = World::FrameSeconds / 4;

    std::vector<std::pair<AnimatorVisual*, Math::Vector3f>> crates; // and where they stood
    std::vector<EntityPointer> victims;
};
}

TEST(Fight, ATanksTurretFliesOffAndComesToRest)
{
    TestGame::Get();
    const FullScreen screen(640, 400);
    const Fault::TestLog log;
    {
        Ambush match("tank_axis", 6);
        Entity& tank = *match.victims.front().Get();
        // Leaves the tank about 20 health, so that a hit from the other tank is enough to finish
        // it.
        tank.Damage(tank.GetHealth() - 20, nullptr);
        match.PlayUntilDeath();

        const Phy::Entity* turret = nullptr;
        float highest = 0;
        int mostPieces = 0;
        // Looks for the visuals anew in each frame, since the turret gets one of its own only when
        // it comes off. Until then `turret` stays null and its height counts as 0.
        match.Watch(9, [&] {
            for (const AnimatorVisual* visual : match.FindVisuals("tank_axis"))
            {
                turret = visual->IsPhysicsOrphan()
                             ? visual->GetPhysicsAnimator()->GetBodies().GetEntities().begin()->get()
                             : turret;
            }
            highest = std::max(highest, turret ? match.GetHeightOverGround(*turret) : 0);
            mostPieces = std::max(mostPieces, GamePhy::FXSystemToPhyIntegration::GetLiveMeshAnimators());
        });
        ASSERT_TRUE(turret);
        EXPECT_GT(highest, 4);
        // It may lie flat, on its side, or on the wreck.
        EXPECT_GT(match.GetHeightOverGround(*turret), 0.2f);
        EXPECT_LT(match.GetHeightOverGround(*turret), 3);
        EXPECT_FALSE(match.IsAwake(*turret));
        // At least five pieces must have been in the air at once, and by the end of the nine
        // seconds none may be left.
        EXPECT_GT(mostPieces, 4);
        EXPECT_EQ(GamePhy::FXSystemToPhyIntegration::GetLiveMeshAnimators(), 0);

        // The fire dies first, then hull and turret go together.
        const EntityPointer wreck = &tank;
        // The height at rest, from which sinking is measured below.
        const float lying = GetVisual(wreck).GetTransform().row[3].y;
        // Looks for a smoke effect by the end of its name. Objects may have no name, and a
        // string_view cannot be made from null.
        const auto isBurning = [] {
            return std::ranges::any_of(Viz::Manager::Get()->GetObjects(), [](const Viz::Object* object) {
                return std::string_view(object->GetName() ? object->GetName() : "").ends_with("wreck_smoke");
            });
        };
        EXPECT_TRUE(isBurning());
        size_t sinkingParts = 0;
        for (int i = 0; i < 1400 && wreck.Get(); ++i)
        {
            match.Update(match.Tick);
            // Update may just have removed the wreck, so it is tested again before its visual is
            // read.
            if (wreck.Get() && GetVisual(wreck).GetTransform().row[3].y < lying - 0.1f)
            {
                EXPECT_FALSE(isBurning());
                // Overwritten in each frame of the sinking, so the last count stands: hull and
                // turret must both be there to the end.
                sinkingParts = match.FindVisuals("tank_axis").size();
            }
        }
        EXPECT_EQ(sinkingParts, 2u);
        match.RunSeconds(0.5f);
        EXPECT_EQ(match.FindVisuals("tank_axis").size(), 0u);
    }
    // not even of bodies that were left
    EXPECT_EQ(log.Lines(Phy::WarningChannel), std::vector<std::string>());
    EXPECT_EQ(log.Lines(ArtChannel), std::vector<std::string>());
    // Checked after the match has gone, which must leave no orphans behind.
    EXPECT_EQ(GamePhy::OrphanManager::GetGeneral().GetCount(), 0u);
}

TEST(Fight, AShellThrowsASoldierAndScattersCrates)
{
    TestGame::Get();
    const FullScreen screen(640, 400);
    const Fault::TestLog log;
    Ambush match("rifles_axis", 1.5f);
    const EntityPointer victim = match.PlayUntilDeath();
    for (const EntityPointer& other : match.victims)
    {
        other.Get()->Kill(); // or more shells would come
    }
    // These bodies are followed to the end of the test: first in flight, then at rest, and at last
    // as their constraints are taken away.
    const Phy::AnimatorData& doll = GetVisual(victim).GetPhysicsAnimator()->GetBodies();
    const Phy::RigidBodyNode* pelvis =
        GetVisual(victim).GetPhysicsAnimator()->GetBlueprint().FindRigidBody("pelvis");

    float highest = 0;
    match.Watch(9, [&] {
        const Phy::Entity* body = doll.GetEntityOfNode(pelvis);
        highest = std::max(highest, body ? match.GetHeightOverGround(*body) : 0);
    });
    // The joints that hold the limbs together must still be there after the throw.
    ASSERT_EQ(doll.GetConstraints().size(), 10u);
    EXPECT_GT(highest, 2);
    // After nine seconds each limb has to lie above the ground, near it, and asleep.
    for (const std::unique_ptr<Phy::Entity>& limb : doll.GetEntities())
    {
        EXPECT_GT(match.GetHeightOverGround(*limb), 0) << limb->GetName();
        EXPECT_LT(match.GetHeightOverGround(*limb), 1.2f) << limb->GetName();
        EXPECT_FALSE(match.IsAwake(*limb)) << limb->GetName();
    }
    // One crate moved by more than 1.5 is enough, as the blast need not reach the whole heap.
    EXPECT_TRUE(std::ranges::any_of(match.crates, [](const auto& crate) {
        return Math::Length(crate.first->GetTransform().row[3] - crate.second) > 1.5f;
    }));
    EXPECT_EQ(log.Lines(Phy::WarningChannel), std::vector<std::string>());

    // He sinks where he has come down, and as he lies.
    const auto getChest = [&victim] {
        Math::Matrix43f marker;
        GetVisual(victim).GetMarkerTransform(GetVisual(victim).GetMarkerIndex("fx_body"), marker);
        return marker.row[3];
    };
    Math::Vector3f lying{};
    for (int i = 0; i < 1000 && !doll.GetConstraints().empty(); ++i)
    {
        // Taken before each update, so after the loop it holds the last place before the
        // constraints went.
        lying = getChest();
        match.Update(match.Tick);
    }
    match.RunSeconds(1.5f);
    // He may go down but not sideways: a jump back to where he stood when hit would show here.
    EXPECT_LT(std::hypot(getChest().x - lying.x, getChest().z - lying.z), 0.1f);
    EXPECT_LT(getChest().y, lying.y - 0.1f);
}

TEST(Fight, ABarrageKeepsToTheLimitsOfTheQuality)
{
    TestGame::Get();
    const FullScreen screen(320, 200);
    const Fault::TestLog log;
    Ambush match("rifles_axis", 12);
    match.RunFrame();
    const Phy::World& world = *GamePhy::GetWorld();
    for (const uint32_t quality : {1u, 2u})
    {
        SystemConfig::SetSetting(KeyOf("Physics"), quality);
        const Math::Matrix43f place = Matrix43::FromTranslation(match.crates.front().second);
        // Sixty blasts at one spot ask for more than the limits allow, or the equalities below
        // could not be met.
        for (int i = 0; i < 60; ++i)
        {
            match.game.GetWorld()->GetTerrainAnimator()->StartAction(dca::GetKey("impact_cannon"), &place, 0,
                                                                     0);
        }
        int32_t pieces = 0, blasts = 0;
        for (int i = 0; i < 20; ++i)
        {
            match.Update(match.Tick);
            pieces = std::max(pieces, GamePhy::FXSystemToPhyIntegration::GetLiveMeshAnimators());
            blasts = std::max(blasts, int32_t(world.GetPhantoms().size()));
        }
        // Equal, not merely below: the limit has to be reached and never passed during the 20
        // ticks.
        EXPECT_EQ(pieces, world.GetGlobals().specs[quality].numAllowedPhyFX);
        EXPECT_EQ(blasts, world.GetGlobals().specs[quality].numAllowedPhantoms);
    }
    // Ends the game by hand while pieces and blasts are still alive, so that the log can be
    // checked for warnings from that teardown.
    match.game.ShutdownGameObj(false); // with all of that in the air
    EXPECT_EQ(log.Lines(Phy::WarningChannel), std::vector<std::string>());
}
