/*
 * Plays short matches on flat or shaped ground and checks where squads end up, how long they take
 * and whom they fight. The March tests give orders to groups and measure arrival, spacing and
 * detours; the Post tests look at what squads do on their own and whether they return to where
 * they stood. Orders go in as commands or straight into a squad's queue, then the match is run
 * frame by frame or by seconds, and positions, health or owners are read. Placements come from
 * fixed arithmetic, so a failure can be repeated. Several tests also compare a match with its
 * saved and loaded twin by checksum.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "TestGround.h"
#include "TestMatch.h"
#include "kits/world/GroupOrders.h"
#include "kits/world/PathMap.h"

using namespace TestMatch;

// Troops do what they are told, together and however often.

namespace
{
// Takes the first member for the whole squad, so the squad must not be empty. The y of the result
// is the ground's z.
Flat::Vec PlaceOf(const Squad* squad)
{
    return Flat::Of(squad->GetEntities().front()->GetPosition());
}

// A squad without members counts as idle, and its controller isn't asked.
bool IsIdle(const Squad* squad)
{
    return squad->Empty() || squad->GetController()->GetOrders().IsIdle();
}

struct March : Match
{
    using Match::Match;

    // The orders are given by player 0, so the squads should be his. The goal travels as two
    // floats, x before y.
    void Send(StandardCommand kind, const std::vector<Squad*>& squads, Flat::Vec goal)
    {
        Command(kind, GetPlayer(0), {squads.begin(), squads.end()}, Bytes(goal.x, goal.y));
    }

    /// Seconds until each squad had come to a stand; `most` for those who are still on their way.
    std::vector<float> Wait(const std::vector<Squad*>& squads, float most)
    {
        std::vector<float> seconds(squads.size(), most);
        // Runs the full time even if all have arrived, so the match is equally old after each call
        // with the same `most`.
        for (int frame = 0; frame < int(most * World::FramesPerSecond); ++frame)
        {
            Run(1);
            for (size_t i = 0; i < squads.size(); ++i)
            {
                if (IsIdle(squads[i]))
                {
                    // The minimum keeps the first idle frame, so a later stir doesn't count. A
                    // squad that is idle after the very first frame gets 0 seconds, even if it
                    // sets out afterwards.
                    seconds[i] = std::min(seconds[i], float(frame) * World::FrameSeconds);
                }
            }
        }
        return seconds;
    }
};

/// Two tanks and four squads of riflemen in no particular order.
std::vector<Squad*> AddMixedGroup(March& march)
{
    std::vector<Squad*> squads;
    for (int i = 0; i < 6; ++i)
    {
        // Squads 0 and 3 are the tanks. The products scatter the places but repeat them in each
        // run: squad 1 stands at x = 37 - 25 = 12 and z = -100 - 23 = -123.
        squads.push_back(march.AddSquad(i % 3 ? "sbps\\rifles" : "sbps\\tank", 0, float(i * 37 % 50) - 25,
                                        -100 - float(i * 53 % 30)));
    }
    return squads;
}
}

TEST(March, ATankPassesItsOwnIdleMen)
{
    for (int i = 0; i < 60; ++i)
    {
        March march;
        Squad* tank = march.AddSquad("sbps\\tank", 0, 0, -25);
        for (int k = 0; k < 1 + i % 6; ++k)
        {
            // One to six squads, with x from -6 to 6 and z from -15 to 14, right between the tank
            // at -25 and its goal at 25.
            march.AddSquad("sbps\\rifles", 0, float((i * 31 + k * 17) % 13) - 6,
                           float((i * 7 + k * 23) % 30) - 15);
        }
        march.Send(StandardCommand::Move, {tank}, {float(i % 5) - 2, 25});
        EXPECT_LT(march.Wait({tank}, 25)[0], 18) << "placement " << i;
        // Being idle isn't enough: a tank that gave up halfway would pass the check of the time.
        EXPECT_GT(PlaceOf(tank).y, 20) << "placement " << i;
    }
}

// Frames between two clicks: who is told again and again neither walks past the enemy nor crawls.
TEST(March, RepeatedOrdersChangeNothing)
{
    // Damage done to a house on the way within 160 frames, with the order repeated each `period`
    // frames. A period of 1000 gives it once, in frame 0.
    const auto getDamage = [](const char* group, int period) {
        March march;
        Squad* squad = march.AddSquad(group, 0, 0, -20);
        Entity* house = march.AddEntity("ebps\\headquarters", 1, 0, 5);
        for (int frame = 0; frame < 160; ++frame)
        {
            if (frame % period == 0)
            {
                march.Send(StandardCommand::AttackMove, {squad}, {0, 60});
            }
            march.Run(1);
        }
        return house->GetMaxHealth() - house->GetHealth();
    };
    const auto getWay = [](int period) {
        March march;
        Squad* tank = march.AddSquad("sbps\\tank", 0, 0, -50);
        for (int frame = 0; frame < 80; ++frame)
        {
            if (frame % period == 0)
            {
                march.Send(StandardCommand::Move, {tank}, {0, 90});
            }
            march.Run(1);
        }
        // The tank started at -50, so this is the distance covered.
        return PlaceOf(tank).y + 50;
    };
    // Makes sure the tank moves at all; otherwise the comparisons below would hold for one that
    // stands still.
    EXPECT_GT(getWay(1000), 50);
    for (const int period : {8, 4, 1})
    {
        // Exactly equal, not nearly: a repeated order must leave no trace in the course of the
        // match.
        EXPECT_EQ(getDamage("sbps\\rifles", period), getDamage("sbps\\rifles", 1000)) << period;
        EXPECT_EQ(getDamage("sbps\\tank", period), getDamage("sbps\\tank", 1000)) << period;
        EXPECT_EQ(getWay(period), getWay(1000)) << period;
    }
}

TEST(March, TanksStopSideBySideAndLookAhead)
{
    March march;
    std::vector<Squad*> tanks;
    for (int i = 0; i < 6; ++i)
    {
        // Two rows of three, at x = 0, 7, 14 and z = 0, -9, facing by turns backwards and
        // sideways, so that none looks towards the goal at first.
        tanks.push_back(march.AddSquad("sbps\\tank", 0, float(i % 3) * 7, float(i / 3) * -9,
                                       i % 2 ? Flat::Vec{0, -1} : Flat::Vec{1, 0}));
    }
    march.Send(StandardCommand::Move, tanks, {40, 30});
    for (const float seconds : march.Wait(tanks, 30))
    {
        EXPECT_LT(seconds, 20);
    }
    // The way from the middle of the group to the goal: (40, 30) - (7, -4.5) = (33, 34.5).
    const Flat::Vec ahead = Flat::Normalised({33, 34.5f}, {0, 1});
    for (const Squad* tank : tanks)
    {
        // A cosine of 0.98 allows about 11 degrees to either side.
        EXPECT_GT(Flat::Dot(Flat::Of(tank->GetEntities()[0]->GetTransform().row[2]), ahead), 0.98f);
        for (const Squad* other : tanks)
        {
            EXPECT_TRUE(other == tank || Flat::Distance(PlaceOf(tank), PlaceOf(other)) > 7);
        }
    }
}

/// Nobody stands in line with the others, in one of them, or where the ground is closed.
TEST(March, MenOfASquadStandUnevenlyWhereTheyCanStand)
{
    // The ground drops into deep water at x = 4, three units beside the squads on the bank.
    Ground ground(
        256, [](float x, float) { return x > 4 ? -5.0f : 1.0f; }, 0);
    March march(&ground);
    for (int i = 0; i < 14; ++i)
    {
        const float x = i < 7 ? -60.0f : 1.0f; // in the open, and on the bank
        Squad* squad = march.AddSquad("sbps\\rifles", 0, x, float(i) * 15 - 100);
        // Five units along z, so men in a straight line across their way would all end at nearly
        // the same y.
        march.Send(StandardCommand::Move, {squad}, {x, float(i) * 15 - 95});
        march.Wait({squad}, 10);
        float first = 1000, last = -1000;
        for (const Entity* man : squad->GetEntities())
        {
            const Flat::Vec place = Flat::Of(man->GetPosition());
            first = std::min(first, place.y);
            last = std::max(last, place.y);
            EXPECT_TRUE(march.world->GetPathMap().IsOpen(place, false));
            for (const Entity* other : squad->GetEntities())
            {
                const float distance = Flat::Distance(place, Flat::Of(other->GetPosition()));
                // Men may overlap by 0.05, but not stand in one another.
                EXPECT_TRUE(other == man || distance > man->GetRadius() + other->GetRadius() - 0.05f);
            }
        }
        // The spread in depth: a squad lined up neatly would have almost none.
        EXPECT_GT(last - first, 0.4f) << "squad " << i;
    }
}

TEST(March, NothingIsTooLargeToStandInTheWay)
{
    PathMap map;
    map.Build(nullptr, 200, 200);
    // 1e30 is far beyond the range of an int, so the extent has to be limited to the map before it
    // can become a number of cells.
    map.Block({0, 0}, 1e30f, 1);
    EXPECT_FALSE(map.IsOpen({0, 0}, false));
    EXPECT_FALSE(map.IsOpen({90, -90}, false));
}

TEST(March, AMixedGroupArrivesTogether)
{
    March march;
    const std::vector<Squad*> squads = AddMixedGroup(march);
    march.Send(StandardCommand::AttackMove, squads, {30, 100});
    const std::vector<float> seconds = march.Wait(squads, 90);
    // A squad that never arrives is counted with 90 seconds and fails the first check.
    const auto [first, last] = std::ranges::minmax(seconds);
    EXPECT_LT(last, 65);
    // Tanks and riflemen differ in kind, but the first may not be idle more than 8 seconds before
    // the last.
    EXPECT_LT(last - first, 8);
}

TEST(March, AGroupFindsRoomBetweenHousesAndWater)
{
    // A bank from north to south, and houses along it.
    Ground ground(
        256, [](float x, float) { return x > 20 ? -5.0f : 1.0f; }, 0);
    March march(&ground);
    for (int i = -2; i <= 2; ++i)
    {
        // Rocks at z = -28, -14, 0, 14 and 28, all at x = 5. The goal at x = 16 lies in the strip
        // between them and the water at 20.
        march.AddEntity("ebps\\rock", -1, 5, float(i) * 14);
    }
    const std::vector<Squad*> squads = AddMixedGroup(march);
    march.Send(StandardCommand::Move, squads, {16, 0});
    for (const float seconds : march.Wait(squads, 90))
    {
        EXPECT_LT(seconds, 80);
    }
    for (const Squad* squad : squads)
    {
        EXPECT_LT(PlaceOf(squad).x, 20.5f);
        // Six squads can't share one spot, so they may spread up to 40 units along the bank.
        EXPECT_LT(Flat::Distance(PlaceOf(squad), {16, 0}), 40);
    }
}

// All of them want to stand on the same corners, which lie close to the water.
TEST(March, TanksCrossTheFordInACrowd)
{
    // A river along x, 16 units wide. It is shallow only where x is between -12 and 12; elsewhere
    // it is 2 deep.
    Ground river(
        256, [](float x, float z) { return std::fabs(z) < 8 ? std::fabs(x) < 12 ? -0.5f : -2.0f : 1.0f; }, 0);
    March march(&river);
    std::vector<Squad*> tanks;
    for (int i = 0; i < 8; ++i)
    {
        // All start north of the river, with x from -20 to 54, while the goal lies south of it at
        // x = 90. The way through the ford is a detour for most of them.
        tanks.push_back(march.AddSquad("sbps\\tank", 0, float(i * 37 % 80) - 20, 20 + float(i * 53 % 40)));
    }
    march.Send(StandardCommand::Move, tanks, {90, -50});
    // The times don't matter here, only where the tanks are in the end.
    march.Wait(tanks, 90);
    for (const Squad* tank : tanks)
    {
        EXPECT_LT(Flat::Distance(PlaceOf(tank), {90, -50}), 30);
    }
}

TEST(March, NobodyMarchesInsideATank)
{
    constexpr float halfWidth = 1.2f, halfLength = 2.1f;
    // Measures the man's offset along the hull's side and forward axes. He counts only if he also
    // faces within 60 degrees of the tank's direction: walking along inside it is meant, not
    // crossing its way.
    const auto isInside = [](const Entity& man, const Entity& tank) {
        const Math::Matrix43f& hull = tank.GetTransform();
        const Flat::Vec way = Flat::Sub(Flat::Of(man.GetPosition()), Flat::Of(hull.row[3]));
        return std::fabs(Flat::Dot(way, Flat::Of(hull.row[0]))) < halfWidth &&
               std::fabs(Flat::Dot(way, Flat::Of(hull.row[2]))) < halfLength &&
               Flat::Dot(Flat::Of(man.GetTransform().row[2]), Flat::Of(hull.row[2])) > 0.5f;
    };
    Ground river(
        256, [](float x, float z) { return std::fabs(z) < 8 ? std::fabs(x) < 12 ? -0.5f : -2.0f : 1.0f; }, 0);
    int frames = 0; // of all men
    for (int i = 0; i < 10; ++i)
    {
        March march(&river);
        std::vector<Squad*> squads;
        for (int k = 0; k < 10; ++k)
        {
            // Of each ten squads, numbers 0, 1, 5 and 6 are tanks, and the other six riflemen.
            squads.push_back(march.AddSquad(k % 5 < 2 ? "sbps\\tank" : "sbps\\rifles", 0,
                                            float((k * 37 + i * 11) % 60) - 30,
                                            -45 - float((k * 53 + i * 7) % 35)));
        }
        march.Send(StandardCommand::Move, squads, {float(i * 13 % 60) - 30, 60});
        for (int frame = 0; frame < 8 * 40; ++frame)
        {
            march.Run(1);
            for (const Squad* tank : squads)
            {
                for (const Entity* man : march.GetPlayer(0)->GetEntities())
                {
                    // Tanks are told from riflemen by the size of their squad: one member against
                    // several. This works as long as nobody is shot, and there is no enemy here.
                    frames += tank->GetEntities().size() == 1 && man->GetSquad()->GetEntities().size() > 1 &&
                              isInside(*man, *tank->GetEntities()[0]);
                }
            }
        }
    }
    // Some overlap is tolerated: 400 over ten runs of 320 frames, or 40 per run, summed over all
    // men and tanks.
    EXPECT_LT(frames, 400);
}

TEST(March, ATankStopsBeforeWhatItIsSentTo)
{
    // Nine starting places, so the tank comes at the point straight on and from both sides.
    for (float x = -40; x <= 40; x += 10)
    {
        March march;
        const Entity* point = march.AddEntity("ebps\\point", -1, 0, 0);
        Squad* tank = march.AddSquad("sbps\\tank", 0, x, -30);
        march.Send(StandardCommand::AttackMove, {tank}, {0, 0});
        march.RunSeconds(15);
        const float hullEnd = tank->GetEntities()[0]->GetRadius() * 1.2f;
        // The tank may not end up on top of the point, though the order names its very centre; the
        // next check keeps it from stopping too early.
        EXPECT_GT(Flat::Length(PlaceOf(tank)), point->GetRadius() + hullEnd) << "from " << x;
        EXPECT_LT(Flat::Length(PlaceOf(tank)), 4) << "from " << x;
    }
}

// Saved in the middle of a march; and from a time when nobody marched together.
TEST(March, ASavedMarchGoesOn)
{
    March march;
    const std::vector<Squad*> squads = AddMixedGroup(march);
    march.Send(StandardCommand::Move, squads, {30, 100});
    march.RunSeconds(10);
    Match loaded;
    // Saved after 10 seconds, while the group is on its way. Both matches then run 50 more, so any
    // part of the march missing from the save would show in the checksum.
    Load(loaded, Save(march));
    march.RunSeconds(50);
    loaded.RunSeconds(50);
    EXPECT_EQ(loaded.GetChecksum(), march.GetChecksum());

    OrderQueue orders;
    orders.Give({Order::Move, {3, 4}, 0, 2, {1, 1}, {0, 1}}, false);
    std::vector<uint8_t> bytes;
    RamStream out(bytes);
    ByteStreamAdapter writer(out);
    orders.SaveState(writer);
    // Five floats are the 2 and the two pairs behind it in the order above. What is left ends
    // where an older save did.
    bytes.resize(bytes.size() - 5 * sizeof(float));
    RamStream in(bytes);
    ByteStreamAdapter reader(in);
    OrderQueue old;
    // The version tells the reader not to ask for the floats that were cut off.
    old.LoadState(reader, 1);
    ASSERT_TRUE(old.GetCurrent());
    EXPECT_EQ(old.GetCurrent()->place.y, 4);
    // Without a saved pace the order gets 0, not the 2 it was given.
    EXPECT_EQ(old.GetPace(), 0);
}

// What they kept as the place of their last fight isn't their post.
TEST(March, IdleMenOfAnOldSavedGameStayWhereTheyAre)
{
    March march;
    Squad* men = march.AddSquad("sbps\\rifles", 0, 0, 0);
    march.RunSeconds(1);
    std::vector<uint8_t> bytes;
    RamStream out(bytes);
    ByteStreamAdapter writer(out);
    men->GetController()->GetOrders().SaveState(writer);
    // Also guards the position of the flag: if the layout changes, the test stops here instead of
    // overwriting some other byte.
    ASSERT_EQ(bytes[5], 1); // it knows its post: then, nobody did
    bytes[5] = 0;

    Squad* others = march.AddSquad("sbps\\rifles", 0, 50, 0);
    RamStream in(bytes);
    ByteStreamAdapter reader(in);
    // These men stand at x = 50 but load a state saved at x = 0. If they took the place in it for
    // their post, they would walk 50 units.
    others->GetController()->GetOrders().LoadState(reader, 3);
    march.RunSeconds(10);
    EXPECT_LT(Flat::Distance(PlaceOf(others), {50, 0}), 3);
}

TEST(March, ReinforcementsFightOnTheirWay)
{
    Match match;
    Player* me = match.GetPlayer(0);
    Entity* house = match.AddEntity("ebps\\headquarters", 0, 0, -80);
    const Squad* enemy = match.AddSquad("sbps\\rifles", 1, 0, 0);
    // The squad may be gone after the fight and the pointer with it, so it is looked up again by
    // id.
    const uint32_t id = enemy->GetID();
    enemy->GetEntities().front()->SetHealth(1);
    me->AddResource(0, 400);
    // The enemy at z = 0 stands between the house at -80 and the rally point at 60.
    match.Command(StandardCommand::RallyPoint, me, {house}, Bytes(0.0f, 60.0f));
    match.Command(StandardCommand::Produce, me, {house}, Bytes(uint8_t(0)));
    match.Command(StandardCommand::Produce, me, {house}, Bytes(uint8_t(0)));
    match.RunSeconds(60);
    enemy = match.world->FindSquad(id);
    // The squad starts with four, so at least two must have fallen. The one with a health of 1
    // alone isn't enough.
    EXPECT_TRUE(!enemy || enemy->GetEntities().size() < 3);
}

TEST(Post, MenShootOverARiverAndStayAwayFromTheFord)
{
    const auto bed = [](float x, float z) {
        return std::fabs(z) < 8 ? std::fabs(x) < 12 ? -0.5f : -2.0f : 1.0f;
    };
    // From z = -20 the enemy is 34 or 70 away. The first can be hit across the water; the second
    // could only be reached by the ford, 88 units to the side.
    for (const float distance : {14.0f, 50.0f}) // of the enemy from the river
    {
        Ground ground(512, bed, 0);
        Match match(&ground);
        Squad* men = match.AddSquad("sbps\\rifles", 0, 100, -20);
        Entity* enemy = match.AddEntity("ebps\\headquarters", 1, 100, distance);
        match.Run(1);
        men->GetController()->GetOrders().OnAttacked(*men->GetEntities()[0], *enemy);
        match.RunSeconds(20);
        EXPECT_LT(Flat::Distance(PlaceOf(men), {100, -20}), 15) << "ran to the ford";
        // Hit in the near case, and untouched in the far one.
        EXPECT_EQ(enemy->GetHealth() < enemy->GetMaxHealth(), distance < 20);
    }
}

// However they came to their post; the game is saved while they are away.
TEST(Post, WhoWasDrawnAwayGoesBack)
{
    using enum StandardCommand;
    // Never ordered, moved, attack-moved, and stopped on the way. All but the first start 20 units
    // short of the goal.
    const std::vector<StandardCommand> cases[] = {{}, {Move}, {AttackMove}, {Move, Stop}};
    for (const std::vector<StandardCommand>& orders : cases)
    {
        March march;
        Squad* men = march.AddSquad("sbps\\rifles", 0, 0, orders.empty() ? 0 : -20.0f);
        for (const StandardCommand order : orders)
        {
            march.Command(order, march.GetPlayer(0), {men},
                          order == Stop ? std::vector<uint8_t>() : Bytes(0.0f, 0.0f));
            // With two orders, Stop comes after 2 seconds, while they are still walking; a single
            // order has 10 seconds to be finished.
            march.RunSeconds(orders.size() > 1 ? 2 : 10);
        }
        // Wherever they stand now, which for the stopped squad isn't the goal.
        const Flat::Vec post = PlaceOf(men);
        Entity* tank = march.AddSquad("sbps\\tank", 1, post.x + 38, post.y)->GetEntities().front();
        tank->SetHealth(9);
        // Runs until they have left their post by 5 units. The limit of 400 frames ends the loop
        // if nothing lures them.
        while (Flat::Distance(PlaceOf(men), post) < 5 && march.world->GetCurrentFrame() < 400)
        {
            march.Run(1);
        }
        ASSERT_LT(march.world->GetCurrentFrame(), 400u) << "it shoots from further than they can";
        Match loaded;
        // Saved while they are away, so the loaded match can only bring them back if the post is
        // saved too.
        Load(loaded, Save(march));
        march.RunSeconds(30);
        loaded.RunSeconds(30);
        EXPECT_TRUE(march.GetPlayer(1)->GetSquads().empty());
        EXPECT_LT(Flat::Distance(PlaceOf(men), post), 4) << orders.size() << " orders"; // they have turned
        EXPECT_EQ(loaded.GetChecksum(), march.GetChecksum());
    }
}

TEST(Post, WhoIsDrawnToABuildingLeavesIt)
{
    March march;
    Squad* men = march.AddSquad("sbps\\rifles", 0, 0, 0);
    const Entity* house = march.AddEntity("ebps\\headquarters", 1, 0, 44);
    // The weak tank is about 38 units away and close to the house, so chasing it brings the men
    // near the building.
    march.AddSquad("sbps\\tank", 1, 12, 36)->GetEntities().front()->SetHealth(9);
    march.RunSeconds(30);
    EXPECT_TRUE(march.GetPlayer(1)->GetSquads().empty());
    EXPECT_LT(Flat::Length(PlaceOf(men)), 3);
    // With the tank dead they must turn back, and not go on to the next enemy in sight.
    EXPECT_EQ(house->GetHealth(), house->GetMaxHealth());
}

TEST(Post, NobodyIsLuredFarAway)
{
    March march;
    Squad* men = march.AddSquad("sbps\\rifles", 0, 0, 0);
    Squad* tank = march.AddSquad("sbps\\tank", 1, 38, 0);
    // The lure has to last through the loop, since its place is read in each round.
    tank->GetEntities().front()->SetHealth(400);
    for (int i = 0; i < 60; ++i)
    {
        const float distance = Flat::Distance(PlaceOf(men), PlaceOf(tank));
        // Keeps the tank at the edge of their reach: it flees 10 units when they are closer than
        // 38, and otherwise comes back by 1.
        march.Command(StandardCommand::Move, march.GetPlayer(1), {tank},
                      Bytes(PlaceOf(tank).x + (distance < 38 ? 10.0f : -1.0f), 0.0f));
        march.RunSeconds(1);
        ASSERT_FALSE(men->Empty());
        EXPECT_LT(PlaceOf(men).x, 35);
    }
    tank->GetEntities().front()->Kill();
    march.RunSeconds(20);
    EXPECT_LT(Flat::Length(PlaceOf(men)), 3);
}

TEST(Post, NeighboursHelp)
{
    Match match;
    std::vector<Squad*> line;
    for (int i = -2; i <= 2; ++i)
    {
        // At x = -18, -9, 0, 9 and 18. The tank at -42 is 24 units from the first squad and 60
        // from the last, yet all five must take it for their enemy.
        line.push_back(match.AddSquad("sbps\\rifles", 0, float(i) * 9, 0));
    }
    Squad* tank = match.AddSquad("sbps\\tank", 1, -42, 0);
    match.RunSeconds(4);
    for (const Squad* squad : line)
    {
        EXPECT_EQ(squad->GetController()->GetOrders().GetEnemy(), tank->GetEntities()[0]->GetID());
    }
}

TEST(Post, WhoIsInRangeComesBeforeWhoIsFarAway)
{
    Match match;
    Squad* men = match.AddSquad("sbps\\rifles", 0, 0, 0);
    Squad* far = match.AddSquad("sbps\\tank", 1, 70, 0);
    match.Run(1);
    OrderQueue& orders = men->GetController()->GetOrders();
    // Makes the distant tank their enemy first, so the nearer squad has to replace it and not just
    // fill an empty place.
    orders.OnAttacked(*men->GetEntities()[0], *far->GetEntities()[0]);
    Squad* near = match.AddSquad("sbps\\rifles", 1, 0, 25);
    match.RunSeconds(1);
    const Entity* enemy = match.world->FindEntity(orders.GetEnemy());
    // Compares squads, as any man of the near one will do. The id may also belong to nobody, hence
    // the check for null.
    EXPECT_TRUE(enemy && enemy->GetSquad() == near);
}

TEST(Post, AlliesTakeAPointTogether)
{
    Match match;
    // Puts both players on one team, so the two boats count as allies at the point.
    match.GetPlayer(1)->SetTeam(0);
    Entity* point = match.AddEntity("ebps\\point", -1, 0, 0);
    const auto stay = [&](int player, float seconds) {
        Entity* boat = match.AddEntity("ebps\\boat", player, 3, player ? 3.0f : -3.0f);
        match.RunSeconds(seconds);
        return boat;
    };
    // The ally is there for 2.5 seconds alone and 2 more together with player 0, who then stays
    // for the last 2 by himself and must be the owner.
    Entity* first = stay(1, 2.5f);
    stay(0, 2); // the ally arrives,
    first->Kill();
    match.RunSeconds(2); // and the first one leaves
    EXPECT_EQ(point->GetOwner(), match.GetPlayer(0));
}

TEST(Post, WhoIsSentFromPointToPointTakesEach)
{
    Match match;
    const Entity* points[] = {match.AddEntity("ebps\\point", -1, 0, 0),
                              match.AddEntity("ebps\\point", -1, 40, 0)};
    Squad* men = match.AddSquad("sbps\\rifles", 0, -20, 0);
    match.RunSeconds(1);
    for (const Entity* point : points)
    {
        // True appends the order to the queue; false would replace what was given before.
        men->GetController()->GetOrders().Give({Order::Move, Flat::Of(point->GetPosition()), 0}, true);
    }
    men->GetController()->GetOrders().Give({Order::Move, {80, 0}, 0}, true);
    match.RunSeconds(60);
    for (const Entity* point : points)
    {
        EXPECT_EQ(point->GetOwner(), match.GetPlayer(0));
    }
    EXPECT_LT(Flat::Distance(PlaceOf(men), {80, 0}), 5) << "and marches on";
}

TEST(Post, AGroupThatIsSentFromPointToPointStaysTogether)
{
    March match;
    const Entity* points[] = {match.AddEntity("ebps\\point", -1, 0, 0),
                              match.AddEntity("ebps\\point", -1, 80, 0)};
    std::vector<Squad*> squads;
    std::vector<OrderedGroup> groups;
    for (int i = 0; i < 6; ++i)
    {
        squads.push_back(match.AddSquad("sbps\\rifles", 0, -50, 8 * float(i) - 20));
        groups.push_back(*OrderedGroup::Of(*squads.back()));
    }
    for (const Entity* point : points)
    {
        // Sends the six squads as one group, with both points and the final goal queued one behind
        // the other.
        SendTogether(*match.world, groups, Order::Move, Flat::Of(point->GetPosition()), true);
    }
    SendTogether(*match.world, groups, Order::Move, {160, 0}, true);
    const auto getX = [](const Squad* squad) { return PlaceOf(squad).x; };
    for (int i = 0; i < 55; ++i)
    {
        match.RunSeconds(1);
        // They march towards greater x, so the smallest x is the last squad and the greatest the
        // first.
        const auto [last, first] = std::ranges::minmax(squads, {}, getX);
        ASSERT_LT(getX(first) - getX(last), 12) << "after " << i << " s";
    }
    for (const Entity* point : points)
    {
        EXPECT_EQ(point->GetOwner(), match.GetPlayer(0));
    }
}

TEST(Post, CoverHidesTheSmall)
{
    const auto countHits = [](bool hasRock) {
        Match match;
        Entity* target = match.AddEntity("ebps\\sheltered", 0, 0, 0);
        if (hasRock)
        {
            // At the start the rock is beyond the target as seen from the riflemen at z = -20, so
            // it isn't in their line of fire.
            match.AddEntity("ebps\\rock", -1, 0, 5);
        }
        match.AddSquad("sbps\\rifles", 1, 0, -20);
        match.RunSeconds(60);
        return target->GetMaxHealth() - target->GetHealth();
    };
    const float open = countHits(false), hidden = countHits(true);
    // Enough damage for the shares below to mean something. With 600 in the open, between 180 and
    // 420 must get through beside the rock.
    EXPECT_GT(open, 500);
    EXPECT_GT(hidden, open * 0.3f);
    EXPECT_LT(hidden, open * 0.7f);
}
