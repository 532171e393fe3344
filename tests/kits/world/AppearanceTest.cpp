/*
 * Runs small matches and checks what the world tells its visuals, not only what happens in the
 * simulation. The fixture gives the match a factory that makes a Noting for each animator; every
 * Noting records states, variables, actions, events and targets by name. A test sets up entities,
 * lets frames or seconds pass, and then reads these records through VisualOf. Misses does the same
 * for shots that end on the terrain.
 */
#include <map>
#include <set>

#include "kits/calc/Vector.h"
#include "kits/world/Appearance.h"
#include "kits/world/ShotActions.h"
#include "tests/kits/world/NullTerrainAnimator.h"
#include "tests/kits/world/TestGround.h"
#include "tests/kits/world/TestMatch.h"
#include "tests/world/FollowingAnimator.h"

using namespace TestMatch;

namespace
{
/// Keeps the last of everything that it was told.
struct Noting : FollowingAnimator
{
    using FollowingAnimator::FollowingAnimator;

    void SetState(dca::Key state, dca::Key value, float) override
    {
        states[dca::GetString(state)] = dca::GetString(value);
    }
    void SetVariable(dca::Key name, float value, bool) override { variables[dca::GetString(name)] = value; }
    // Parameters share the map with the states, so one of the same name would overwrite the other.
    void SetActionParameter(dca::Key name, dca::Key value) override { SetState(name, value, 0); }
    void SetTargetVisual(dca::Key name, EntityAnimator* other) override
    {
        targets[dca::GetString(name)] = other;
    }
    int StartAction(dca::Key name, uint8_t, float, const Math::Matrix43f* at, bool) override
    {
        // An action without a place leaves the last known one standing, so source belongs to the
        // latest action that had one.
        source = at ? *at : source;
        // The count of starts serves as the returned number too, so it is at least 1 and differs
        // for each start of the same action.
        return ++actions[dca::GetString(name)];
    }

    std::map<std::string, std::string> states;
    std::map<std::string, float> variables;
    void SetEvent(dca::Key name) override { ++events[dca::GetString(name)]; }

    std::map<std::string, int> actions, events;
    std::map<std::string, EntityAnimator*> targets;
    Math::Matrix43f source = Math::Identity43;
};

struct NotingFactory : FollowingAnimatorFactory
{
    EntityAnimator* CreateAnimator(const char* name, const Math::Matrix43f& at, int) override
    {
        return alive.emplace_back(new Noting(name, at));
    }
    void DestroyAnimator(EntityAnimator* animator) override
    {
        std::erase(alive, animator);
        delete animator;
    }

    // In order of creation and without the dead, so a test can count what is left or pick a visual
    // that no entity hands out.
    std::vector<Noting*> alive;
};

struct Misses : NullTerrainAnimator
{
    int StartAction(dca::Key, const Math::Matrix43f* source, uint8_t, float) override
    {
        // The last row of the matrix is its translation. The pointer is used unchecked, so a place
        // is required here.
        places.push_back(source->row[3]);
        return 1;
    }

    std::vector<Math::Vector3f> places;
};

Noting& VisualOf(const Entity* entity)
{
    // The cast holds only for entities whose animator came from NotingFactory.
    return static_cast<Noting&>(*entity->GetAnimator());
}

class Appearances : public testing::Test
{
protected:
    float GetGap(const Entity* a, const Entity* b) const
    {
        // Distance on the ground between the two edges: 0 when they touch, negative when they
        // overlap.
        return Flat::Distance(Flat::Of(a->GetPosition()), Flat::Of(b->GetPosition())) - a->GetRadius() -
               b->GetRadius();
    }
    void Send(Entity* entity, Flat::Vec place)
    {
        entity->GetController()->GetOrders().Give({Order::Move, place, 0}, false);
    }

    // Must stand before the match, which gets its address: members are destroyed in reverse order,
    // so the factory is still there when the match gives its animators back.
    NotingFactory visuals;
    Match match{nullptr, 7, &visuals};
};
}

TEST_F(Appearances, ATurretTurnsToItsEnemyBeforeItFiresAndComesBackAfterwards)
{
    const Entity* tank = match.AddEntity("ebps\\turret_tank", 0, 0, 0);
    Entity* enemy = match.AddEntity("ebps\\headquarters", 1, 30, 0);
    Noting& visual = VisualOf(tank);

    // The enemy stands at a right angle to the hull, so the turret has 90 degrees to go. After 1.5
    // seconds it is past the half but must not have fired; after 2.5 it has arrived and fired
    // once.
    match.RunSeconds(1.5f);
    EXPECT_EQ(visual.states["Posture"], "aim");
    EXPECT_GT(visual.variables["Turret_Angle"], 45);
    EXPECT_EQ(visual.actions["fire"], 0);
    match.RunSeconds(1);
    EXPECT_NEAR(visual.variables["Turret_Angle"], 90, 0.01f);
    EXPECT_EQ(visual.actions["fire"], 1);
    EXPECT_EQ(visual.targets["target"], enemy->GetAnimator());
    EXPECT_EQ(tank->GetTransform().row[2].z, 1) << "the hull stays as it stands";

    enemy->Kill();
    match.RunSeconds(2);
    EXPECT_EQ(visual.states["Posture"], "idle");
    EXPECT_EQ(visual.states["Firing"], "False");
    EXPECT_EQ(visual.variables["Turret_Angle"], 0);
}

TEST_F(Appearances, ShotsCanBeSpreadOverTheDrawnFramesThatFollowTheirOwn)
{
    Misses misses;
    match.world->SetTerrainAnimator(&misses);
    Noting& shooter = VisualOf(match.AddEntity("ebps\\turret_tank", 0, 0, 0));
    Noting& victim = VisualOf(match.AddEntity("ebps\\headquarters", 1, 0, 30));
    // A shot lands either as a dent on the victim or as a place on the terrain, so the sum counts
    // landings whatever the dice said.
    const auto countLanded = [&] { return victim.actions["dent"] + int(misses.places.size()); };
    ShotActions& actions = match.world->GetShotActions();
    actions.SetSpread(true);
    while (shooter.states["Firing"] != "True")
    {
        match.Run(1);
    }

    // With spreading on, the frame that fires only sets the state. StartSome then starts the shot
    // itself, and its landing still waits.
    EXPECT_EQ(shooter.actions["fire"], 0);
    actions.StartSome();
    EXPECT_EQ(shooter.actions["fire"], 1);
    EXPECT_EQ(countLanded(), 0);
    // The next simulated frame has to bring out whatever is still waiting.
    match.Run(1);
    EXPECT_EQ(countLanded(), 1) << "nothing is lost when the next frame comes early";
}

TEST_F(Appearances, EveryShotLandsOnTheVictimOrOnTheGroundBesideIt)
{
    Misses misses;
    match.world->SetTerrainAnimator(&misses);
    const Entity* tank = match.AddEntity("ebps\\turret_tank", 0, 0, 0);
    Entity* enemy = match.AddEntity("ebps\\headquarters", 1, 0, 30, {1, 0});
    match.RunSeconds(30);

    const int hits = VisualOf(enemy).actions["dent"];
    EXPECT_GT(hits, 5);
    // Hits and misses together must equal the shots fired: none is lost and none lands twice.
    EXPECT_EQ(hits + int(misses.places.size()), VisualOf(tank).actions["fire"]);
    // Each hit costs 9 less the armour, so the lost health also confirms the number of dents.
    EXPECT_EQ(enemy->GetMaxHealth() - enemy->GetHealth(), float(hits) * (9 - enemy->GetArmour()));
    // The place of the dent is relative to the victim, so the victim's transform brings it into
    // the world. It lies 0.8 radii before the centre, on the side of the shooter.
    const Math::Matrix43f hit = VisualOf(enemy).source * enemy->GetTransform();
    EXPECT_NEAR(hit.row[3].z, 30 - 0.8f * enemy->GetRadius(), 0.01f);
    EXPECT_NEAR(hit.row[1].z, -1, 0.01f) << "its y axis points at the shooter";
    for (const Math::Vector3f& place : misses.places)
    {
        // The line of fire runs along z, so a miss must be off by at least the radius in x, or it
        // would have gone through the victim.
        EXPECT_GE(std::fabs(place.x), enemy->GetRadius());
    }

    enemy->GetActor()->SetVisible(false);
    misses.places.clear();
    match.RunSeconds(10);
    EXPECT_TRUE(misses.places.empty()) << "nothing flashes in the fog of war";
    // The recorder is a local and ends before the match does, so it has to be taken out first.
    match.world->SetTerrainAnimator(nullptr);
}

TEST_F(Appearances, AWreckLosesItsRiderStaysInTheWayAndSinks)
{
    Entity* tank = match.AddEntity("ebps\\turret_tank", 1, 0, 0);
    // One entity, two visuals: the tank and its rider, which is made second.
    ASSERT_EQ(visuals.alive.size(), 2u);
    Noting &visual = VisualOf(tank), &rider = *visuals.alive[1];
    EXPECT_EQ(rider.targets["carrier"], &visual);
    EXPECT_EQ(rider.states["player"], "1001");
    EXPECT_EQ(visual.actions["team_colour"], 1);

    tank->Kill();
    EXPECT_EQ(visuals.alive.size(), 1u);
    EXPECT_EQ(visual.states["Posture"], "dying");
    EXPECT_EQ(visual.actions["blow_up"] + visual.actions["burn"], 2);
    // Put almost at the centre of the wreck, the soldier has to be pushed out to its edge, which
    // shows that a wreck still takes up room.
    const Entity* soldier = match.AddEntity("ebps\\soldier", 0, 0.5f, 0);
    match.RunSeconds(5);
    EXPECT_EQ(visual.states["Posture"], "dead");
    EXPECT_GT(GetGap(soldier, tank), -0.05f);

    Math::Matrix43f shown;
    // 9.8 seconds after the death the wreck is deep in the ground; half a second later its visual
    // must be gone.
    match.RunSeconds(4.8f);
    visual.GetTransform(shown);
    EXPECT_LT(shown.row[3].y, -1.5f);
    match.RunSeconds(0.5f);
    EXPECT_EQ(visuals.alive.size(), 1u) << "only the soldier is left";
}

TEST_F(Appearances, TheDeadOfALoadedGameLieAsTheyFell)
{
    std::set<std::string> falls;
    std::set<int> headings; // in steps of a tenth
    for (int i = 0; i < 12; ++i)
    {
        Entity* man = match.AddSquad("sbps\\rifles", 1, 0, 0)->GetEntities().front();
        man->Kill();
        match.RunSeconds(1.5f);
        // A fresh visual stands in for the one made on loading. It has seen nothing of the death,
        // so the way of falling and the heading must follow from the man himself.
        Noting loaded("", Math::Identity43);
        const Appearance appearance(*man, loaded, nullptr);
        EXPECT_EQ(loaded.states["Fall"], VisualOf(man).states["Fall"]);
        falls.insert(loaded.states["Fall"]);
        Math::Matrix43f seen, restored;
        ASSERT_TRUE(VisualOf(man).GetTransform(seen) && loaded.GetTransform(restored));
        EXPECT_LT(Math::Length(seen.row[2] - restored.row[2]), 0.001f);
        headings.insert(int(std::round(seen.row[2].x * 10)));
    }
    // Makes sure that the comparison above wasn't of twelve equal falls: both ways and more than
    // five headings must have come up.
    EXPECT_EQ(falls, (std::set<std::string>{"backward", "forward"}));
    EXPECT_GT(headings.size(), 5u);
}

TEST_F(Appearances, ADeadManInACraterLiesAlongItsWall)
{
    // A cone that rises by 1 over 2 up to 4 units from the middle, so its wall has the angle
    // atan(0.5), about 26.6 degrees, with a sine of 0.447.
    Ground crater(512, [](float x, float z) { return std::min(std::hypot(x, z), 4.0f) / 2; });
    Match beside(&crater, 7, &visuals);
    for (int i = 0; i < 8; ++i) // some fall forward
    {
        Entity* soldier = beside.AddEntity("ebps\\soldier", 0, 0, 0);
        soldier->Kill();
        Math::Matrix43f shown;
        VisualOf(soldier).GetTransform(shown);
        // Whoever falls backward has his z axis pointing down the wall, so the sign is turned
        // before comparing.
        const float ahead = VisualOf(soldier).states["Fall"] == "forward" ? 1 : -1;
        EXPECT_NEAR(shown.row[2].y * ahead, std::sin(std::atan(0.5f)), 0.01f);
    }
}

TEST_F(Appearances, OnlyAFlagThatIsRaisedBeforeOnesEyesIsGreeted)
{
    Entity* taken = match.AddEntity("ebps\\point", 0, 60, 0); // as in a loaded game
    Entity* unseen = match.AddEntity("ebps\\point", -1, 0, 60);
    Entity* seen = match.AddEntity("ebps\\point", -1, 0, 0);
    match.AddSquad("sbps\\rifles", 0, 3, 0);
    match.AddSquad("sbps\\rifles", 1, 3, 60);
    // The flag is shown as player 0's while player 1's squad takes it. When the pretence ends, the
    // visual has to catch up with the true owner without the event.
    unseen->GetAppearance()->PretendOwner(0);
    match.RunSeconds(12);
    ASSERT_TRUE(seen->GetOwner() && unseen->GetOwner());
    unseen->GetAppearance()->PretendOwner(std::nullopt);
    match.RunSeconds(5);
    EXPECT_EQ(VisualOf(unseen).variables["Capture"], 1);
    EXPECT_EQ(VisualOf(seen).events["Captured"], 1);
    EXPECT_EQ(VisualOf(taken).events["Captured"] + VisualOf(unseen).events["Captured"], 0);
}

TEST_F(Appearances, SpeedFollowsTheWayOfEachFrameAndEndsWithTheGame)
{
    Entity* soldier = match.AddEntity("ebps\\soldier", 0, 0, 0);
    Send(soldier, {0, 50});
    match.Run(1);
    EXPECT_EQ(VisualOf(soldier).variables["Speed"], 4);
    // The frame after the end still updates the visual, which must stop the walk and not leave the
    // last speed standing.
    match.world->GetSimManager().SetGameOver();
    match.Run(1);
    EXPECT_EQ(VisualOf(soldier).variables["Speed"], 0);
}

TEST_F(Appearances, UnitsSentIntoABuildingStandBeforeItAndApart)
{
    const Entity* building = match.AddEntity("ebps\\headquarters", 0, 0, 0);
    std::vector<Entity*> units;
    for (int i = 0; i < 6; ++i)
    {
        // Soldiers and tanks in turn, from x = -12 to 13 in steps of 5, all sent to the very
        // centre of the building, which none of them can reach.
        units.push_back(match.AddEntity(i % 2 ? "ebps\\tank" : "ebps\\soldier", 0, float(i * 5 - 12), -40));
        Send(units.back(), {0, 0});
    }
    match.RunSeconds(30);
    for (const Entity* unit : units)
    {
        EXPECT_GT(GetGap(unit, building), -0.1f);
        EXPECT_LT(GetGap(unit, building), 8);
        for (const Entity* other : units)
        {
            EXPECT_TRUE(other == unit || GetGap(unit, other) > -0.1f);
        }
    }
}
