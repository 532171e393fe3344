/*
 * Checks what a side sees now and what it remembers of buildings, wrecks, ground and supply points
 * that it no longer sees. The tests work in steps: they change the world, mostly run a frame, and
 * call Update so that Sight takes in the new state. Start comes before the first Update and before
 * Load. In between, a Sight is often replaced by its saved and loaded copy, to show that the
 * memory outlives a save.
 */
#include <gtest/gtest.h>

#include "TestSkirmish.h"
#include "mods/halvorn/Sight.h"

using namespace Halvorn;

// Start ties the new object to the world before the saved memory is read into it. It has not been
// updated yet, so callers do that before they ask it about the present.
static Sight SaveAndLoad(const Sight& saved, const World& world)
{
    std::vector<uint8_t> bytes;
    RamStream out(bytes);
    Chunky writer(out);
    saved.Save(writer);
    RamStream in(bytes);
    Chunky reader(in);
    Sight loaded;
    loaded.Start(world, false);
    loaded.Load(reader);
    return loaded;
}

TEST(Sight, RemembersABuildingUntilItIsSeenToBeGone)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    World& world = *match.world;
    const Player* me = match.GetPlayer(0);
    const auto isBuilding = [](const Entity* entity) { return !entity->CanMove(); };
    // Dereferenced without a check, since a player begins with a headquarters, which can't move.
    Entity& camp = **std::ranges::find_if(match.GetPlayer(1)->GetEntities(), isBuilding);
    Sight sight;
    sight.Start(world, false);
    sight.Update(world, me);
    EXPECT_FALSE(sight.Knows(camp));

    // A look at the far corner and away again. The tank stands about 28 from {100, 100}, close
    // enough to see it, and its death takes the sight away within one update. What is left
    // afterwards is memory.
    const auto visit = [&] {
        Squad* scout =
            world.SpawnSquad(TestMatch::Group("sbps\\halvorn\\tank"), match.GetPlayer(0), {80, 80});
        match.Run(1);
        sight.Update(world, me);
        EXPECT_TRUE(sight.SeesPlace({100, 100}));
        scout->GetEntities().front()->Kill();
        match.Run(1);
        sight.Update(world, me);
        EXPECT_FALSE(sight.SeesPlace({100, 100}));
    };
    visit();
    EXPECT_FALSE(sight.Sees(camp));
    EXPECT_TRUE(sight.Knows(camp));

    camp.Kill();
    match.Run(1);
    sight.Update(world, me);
    ASSERT_EQ(sight.GetBuildings().size(), 1u) << "nobody has seen it fall";
    sight = SaveAndLoad(sight, world);
    sight.Update(world, me);
    ASSERT_EQ(sight.GetBuildings().size(), 1u);
    // The building itself is gone, so its owner has to come from what was saved.
    EXPECT_EQ(sight.GetBuildings()[0].FindOwner(), match.GetPlayer(1));
    visit();
    EXPECT_TRUE(sight.GetBuildings().empty());
}

TEST(Sight, AWreckThatWasSeenStaysInSight)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    World& world = *match.world;
    const Player* me = match.GetPlayer(0);
    PropertyBagGroup* const tanks = TestMatch::Group("sbps\\halvorn\\tank");
    const auto spawn = [&](int player, Math::Vector2f place) {
        return world.SpawnSquad(tanks, match.GetPlayer(player), place)->GetEntities().front();
    };
    // One enemy stands 6 from the scout, the other 120. Both are killed before the first update,
    // so Sight meets them as wrecks.
    Entity *scout = spawn(0, {60, 60}), *seen = spawn(1, {66, 60}), *unseen = spawn(1, {-60, 60});
    seen->Kill();
    unseen->Kill();
    Sight sight;
    sight.Start(world, false);
    const auto update = [&] {
        match.Run(1);
        sight.Update(world, me);
    };
    update();
    EXPECT_TRUE(sight.Sees(*seen));
    scout->Kill();
    update();
    update();
    EXPECT_FALSE(sight.Sees(*seen));
    EXPECT_TRUE(sight.Knows(*seen));
    EXPECT_FALSE(sight.Knows(*unseen));
    sight = SaveAndLoad(sight, world);
    update();
    EXPECT_TRUE(sight.Knows(*seen));
    EXPECT_FALSE(sight.Knows(*unseen));
}

TEST(Sight, RemembersWhereItsSideWas)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    World& world = *match.world;
    const Player* me = match.GetPlayer(0);
    const Entity& stranger = *match.GetPlayer(1)->GetSquads().front()->GetEntities().front();
    Squad* tank = world.SpawnSquad(TestMatch::Group("sbps\\halvorn\\tank"), match.GetPlayer(0), {80, 80});

    Sight sight;
    sight.Start(world, false);
    sight.Update(world, me);
    EXPECT_TRUE(sight.SeesPlace({80, 80}));
    EXPECT_FALSE(sight.SeesPlace({-20, 60}));
    // Far outside the ground, which is 256 wide; such a place counts as unseen.
    EXPECT_FALSE(sight.SeesPlace({1000, 0}));
    EXPECT_TRUE(sight.Sees(stranger)); // his camp is near

    tank->GetEntities().front()->Kill();
    match.Run(1);
    sight.Update(world, me);
    EXPECT_FALSE(sight.SeesPlace({80, 80}));
    EXPECT_FALSE(sight.Sees(stranger));

    Sight loaded = SaveAndLoad(sight, world);
    loaded.Update(world, me);
    const FogGrid before = sight.GetCells(), after = loaded.GetCells();
    EXPECT_TRUE(std::equal(before.cells, before.cells + before.width * before.height, after.cells));

    // Starting the same object again must not wipe the ground it has explored, so its cells are
    // compared with those of the loaded copy, which has not changed since.
    sight.Start(world, false); // a counterattack
    sight.Update(world, me);
    EXPECT_TRUE(std::equal(after.cells, after.cells + after.width * after.height, sight.GetCells().cells));

    // Without a player nothing is hidden, so the stranger is seen though no tank is near.
    sight.Update(world, nullptr);
    EXPECT_TRUE(sight.Sees(stranger));
}

TEST(Sight, RemembersWhoHeldASupplyPointWhenItWasLastSeen)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    World& world = *match.world;
    Player *me = match.GetPlayer(0), *foe = match.GetPlayer(1);
    Sight sight;
    sight.Start(world, false);
    sight.Update(world, me);
    // Picks a point that can be captured and lies out of sight, so that a change of owner goes
    // unnoticed at first.
    const auto isFar = [&](const Entity* entity) {
        return CaptureExt::Find(*entity) && !sight.SeesPlace(Flat::Of(entity->GetPosition()));
    };
    Entity& point = **std::ranges::find_if(world.GetEntities(), isFar);

    const auto giveTo = [&](Player* owner) {
        owner->AddEntity(&point);
        match.Run(1);
        sight.Update(world, me);
    };
    giveTo(foe);
    EXPECT_EQ(sight.FindPointOwner(point), nullptr) << "nobody has seen it taken";
    sight = SaveAndLoad(sight, world);
    sight.Update(world, me);
    EXPECT_EQ(sight.FindPointOwner(point), nullptr);

    Squad* scout =
        world.SpawnSquad(TestMatch::Group("sbps\\halvorn\\tank"), me, Flat::Of(point.GetPosition()));
    // An update without a player in between must not spoil what the next one finds for this side.
    sight.Update(world, nullptr);
    sight.Update(world, me);
    EXPECT_EQ(sight.FindPointOwner(point), foe);
    scout->GetEntities().front()->Kill();
    giveTo(me);
    EXPECT_EQ(sight.FindPointOwner(point), me);
    giveTo(foe);
    EXPECT_EQ(sight.FindPointOwner(point), foe) << "one knows what one has lost";
    foe->Kill(uint32_t(PlayerResult::Killed));
    // There was no update since the Kill, so the answer depends on the owner's present state and
    // not just on the remembered one.
    EXPECT_EQ(sight.FindPointOwner(point), nullptr) << "the beaten hold nothing";
}
