/*
 * Plays whole matches and small scenes without drawing and checks the rules of the simulation:
 * battle, commands, movement, combat, economy and ground heights. Much of it rests on the checksum
 * of a match: equal sums stand for equal states, so two matches can be compared frame by frame,
 * and a refused command can be shown to have changed nothing. Orders go in through Match::Command,
 * or straight to an entity or squad where the sender doesn't matter, and take effect as Run and
 * RunSeconds let frames pass. Visuals are attached where a test counts them or proves that they
 * have no influence.
 */
#include <gtest/gtest.h>
#include <set>

#include "TestGround.h"
#include "TestMatch.h"
#include "kits/fault/TestLog.h"
#include "tests/world/FollowingAnimator.h"

using namespace TestMatch;

namespace
{
/// A visual that remembers what it was told.
struct NotingVisual : FollowingAnimator
{
    int moves = 0, events = 0;

    using FollowingAnimator::FollowingAnimator;
    void SetTransform(const Math::Matrix43f* transform, bool isSmooth, float share) override
    {
        // Counts the calls and still lets the base class move, so the visual goes on behaving as
        // usual.
        ++moves;
        FollowingAnimator::SetTransform(transform, isSmooth, share);
    }
    void SetEvent(dca::Key) override { ++events; }
};

struct NotingVisuals : AnimatorFactoryInterface
{
    int alive = 0, released = 0;
    std::vector<std::string> names;
    EntityAnimator* CreateAnimator(const char* name, const Math::Matrix43f& transform, int) override
    {
        ++alive;
        names.push_back(name);
        return new NotingVisual(name, transform);
    }
    EntityAnimator* CloneAnimator(EntityAnimator*) override { return nullptr; }
    EntityAnimator* LoadAnimator(Chunky&, const char* name, const Math::Matrix43f* at) override
    {
        // Counts as a creation like any other; the place must be given, since it is used
        // unchecked.
        return CreateAnimator(name, *at, 0);
    }
    bool SkipAnimator(Chunky&) override { return true; }
    void SaveAnimator(Chunky&, EntityAnimator*) override {}
    void DestroyAnimator(EntityAnimator* animator) override
    {
        --alive;
        delete animator;
    }
    void ReleaseAnimator(EntityAnimator* animator) override
    {
        // A released visual is destroyed as well, so it appears in both counts: released goes up
        // and alive goes down.
        ++released;
        DestroyAnimator(animator);
    }
};

Flat::Vec PlaceOf(const Squad* squad)
{
    // The first member stands for the whole squad, which therefore must not be empty.
    return Flat::Of(squad->GetEntities().front()->GetPosition());
}
}

TEST(Battle, TwoSidesFightUntilOneHasWon)
{
    Match match;
    SetUpBattle(match);
    size_t mostSquads = 0;
    bool captured = false;
    // The limit turns a battle that nobody wins into a failed test instead of an endless one.
    while (!match.world->IsHalted() && match.world->GetCurrentFrame() < 20000)
    {
        BattleFrame(match);
        for (int i = 0; i < 2; ++i)
        {
            // Looked at in each frame, because squads die again and the end of the battle wouldn't
            // show how many there had been.
            mostSquads = std::max(mostSquads, match.GetPlayer(i)->GetSquads().size());
            captured |=
                match.GetPlayer(i)->GetResource(0) > 0 && match.GetPlayer(i)->GetEntities().size() > 5;
        }
    }
    ASSERT_TRUE(match.world->IsHalted())
        << "nobody has won after " << match.world->GetCurrentFrame() << " frames";
    EXPECT_GT(mostSquads, 4u);
    EXPECT_TRUE(captured);
    const int results[2] = {match.GetPlayer(0)->GetResult(), match.GetPlayer(1)->GetResult()};
    // Either side may win, so the results are compared as a pair, larger and smaller. This relies
    // on Won having the higher number.
    EXPECT_EQ(std::max(results[0], results[1]), int(PlayerResult::Won));
    EXPECT_EQ(std::min(results[0], results[1]), int(PlayerResult::Killed));

    const uint32_t frame = match.world->GetCurrentFrame();
    const size_t count = match.world->GetEntities().size();
    // After the halt frames are still counted, but nothing may be made or removed any more.
    match.Run(40);
    EXPECT_EQ(match.world->GetCurrentFrame(), frame + 40);
    EXPECT_EQ(match.world->GetEntities().size(), count) << "the world moved on after the end";
}

/// Squads that meet have each other in range in the same frame, whoever was made first, and also when one
/// waits.
TEST(Battle, NobodyIsInRangeFirst)
{
    constexpr float farthest = 60;
    for (float distance = 45; distance < farthest; distance += 0.7f)
    {
        // The distance also picks who stays put, so the loop covers the different cases: 45 gives
        // 450 % 3 = 0, and squad 0 waits.
        const int waiting = int(distance * 10) % 3; // 2: nobody
        Match match;
        Squad* squads[] = {match.AddSquad("sbps\\rifles", 0, 0, -distance / 2),
                           match.AddSquad("sbps\\rifles", 1, 0, distance / 2, {0, -1})};
        for (int i = 0; i < 2; ++i)
        {
            if (i != waiting)
            {
                match.Command(StandardCommand::AttackMove, match.GetPlayer(i), {squads[i]},
                              Bytes(0.0f, i ? -distance : distance));
            }
        }
        const auto isAiming = [](const Squad* squad) {
            return std::ranges::any_of(squad->GetEntities(), [](const Entity* member) {
                return member->GetController()->Get<CombatExt>()->IsAiming();
            });
        };
        // Stops at the first frame in which either side aims; in that same frame the other must
        // aim too. If nobody aims within 200 frames, the check below fails.
        while (!isAiming(squads[0]) && !isAiming(squads[1]) && match.world->GetCurrentFrame() < 200)
        {
            match.Run(1);
        }
        EXPECT_TRUE(isAiming(squads[0]) && isAiming(squads[1]))
            << "from " << distance << ", waiting: " << waiting;
    }
}

// Or the same side would be ahead in each match.
TEST(Battle, FirstSquadsStandInNoFixedWay)
{
    std::set<float> places; // of the second man
    for (uint32_t seed = 1; seed <= 20; ++seed)
    {
        Match match(nullptr, seed);
        // A new match for each seed, with the same squad at the same place, so a difference can
        // come only from the random numbers.
        places.insert(match.AddSquad("sbps\\rifles", 0, 0, 0)->GetEntities()[1]->GetPosition().z);
    }
    EXPECT_GT(places.size(), 2u);
}

// Peers have other memory addresses, visuals or none, and ground of another kind.
TEST(Battle, EveryPeerComputesTheSame)
{
    constexpr int Frames = 3000;
    std::vector<uint32_t> first, second;
    {
        Match match;
        SetUpBattle(match);
        for (int i = 0; i < Frames; ++i)
        {
            BattleFrame(match);
            // A sum for every frame and not just for the last: the first unequal element tells in
            // which frame the two runs parted.
            first.push_back(match.GetChecksum());
        }
    }
    {
        // Blocks of changing size, 0, 1919, 838 and so on, are kept alive between the frames. They
        // shift the addresses of whatever the match allocates, so an order that depends on
        // pointers would show in the sums.
        std::vector<std::unique_ptr<char[]>> ballast;
        NotingVisuals visuals;
        Ground ground;
        // The seed has to be the one that a plain Match takes, or the runs would differ for that
        // reason alone.
        Match match(&ground, 7, &visuals);
        SetUpBattle(match);
        for (int i = 0; i < Frames; ++i)
        {
            ballast.push_back(std::make_unique<char[]>(size_t(i * 7919 % 3000)));
            BattleFrame(match);
            second.push_back(match.GetChecksum());
        }
        EXPECT_GT(visuals.alive, 0);
        EXPECT_EQ(visuals.names.front(), "art\\models\\test/headquarters");
    }
    EXPECT_EQ(first, second);

    // The sum of the last frame is the same in every build. A change of the rules changes it; a new compiler
    // or another optimisation level must not.
    EXPECT_EQ(first.back(), 3912977145u);
}

TEST(Battle, ALoadedGameGoesOnAsTheSavedOne)
{
    Match original;
    SetUpBattle(original);
    for (int i = 0; i < 1500; ++i)
    {
        BattleFrame(original);
    }
    const std::vector<uint8_t> saved = Save(original);

    // Another seed on purpose: the sums can agree later only if the state of the random generator
    // comes out of the save.
    Match loaded(nullptr, 99);
    Load(loaded, saved);
    ASSERT_EQ(loaded.GetChecksum(), original.GetChecksum());
    // SetUpBattle never ran on this match, so the rule has to be set before the frames go on.
    SetVictoryRule(loaded);
    for (int i = 0; i < 2000; ++i)
    {
        BattleFrame(original);
        BattleFrame(loaded);
        // An assertion, because after the first difference all later frames would only repeat the
        // failure.
        ASSERT_EQ(loaded.GetChecksum(), original.GetChecksum()) << i + 1 << " frames after loading";
    }
}

TEST(Battle, OneChangedBitShowsInEveryLaterChecksum)
{
    Match a, b;
    SetUpBattle(a);
    SetUpBattle(b);
    a.Run(10);
    b.Run(10);
    // Without this a difference further down could come from the set-up and not from the changed
    // health.
    EXPECT_EQ(a.GetChecksum(), b.GetChecksum());
    Entity* victim = b.world->GetEntities().front();
    // The next float toward zero is the smallest change that health can have. It must show at once
    // and mustn't be lost in the 50 frames that follow.
    victim->SetHealth(std::nextafterf(victim->GetHealth(), 0));
    for (int i = 0; i < 50; ++i)
    {
        EXPECT_NE(a.GetChecksum(), b.GetChecksum());
        a.Run(1);
        b.Run(1);
    }
}

TEST(Battle, ADrawFromTheLockedGeneratorIsReportedAndChangesNothing)
{
    Fault::TestLog log;
    // The second match is never touched and serves as the measure for each step.
    Match a, b;
    // Outside a frame the generator is locked. A draw is then logged once and leaves the state
    // alone, so the sums stay equal.
    a.world->GetSimManager().GetRandom().Next();
    EXPECT_EQ(log.Count(dbChannel("SIM")), 1);
    EXPECT_EQ(a.GetChecksum(), b.GetChecksum());

    a.world->SetDeveloperChecks(true);
    // With developer checks on, the same draw throws instead of just being logged.
    EXPECT_THROW(a.world->GetSimManager().GetRandom().Next(), std::exception);
    a.world->GetSimManager().UnLockRandom();
    // Unlocked, the draw moves the generator on, and the sum shows it; so the equality above
    // wasn't blindness of the checksum.
    a.world->GetSimManager().GetRandom().Next();
    EXPECT_NE(a.GetChecksum(), b.GetChecksum());
}

TEST(Commands, BadOnesChangeNothing)
{
    Match match;
    SetUpBattle(match);
    Player* me = match.GetPlayer(0);
    Player* foe = match.GetPlayer(1);
    Squad* own = me->GetSquads().front();
    Squad* foreign = foe->GetSquads().front();
    Entity* home = me->GetEntities().front();
    // Relies on SetUpBattle making something that can't be hurt as its last entity.
    Entity* rock = match.world->GetEntities().back();
    const float nan = std::nanf(""), infinite = HUGE_VALF;
    // Each row is wrong in one respect: data too short or too long, numbers that aren't finite, a
    // wrong sender, receiver or target, or an unknown type. A place is two floats, so eight bytes;
    // anything else has to be refused as a whole.
    const struct
    {
        const char* what;
        StandardCommand type;
        Player* sender;
        std::vector<WorldCommandReceiver*> receivers;
        std::vector<uint8_t> data;
    } cases[] = {
        {"no place", StandardCommand::Move, me, {own}, {}},
        {"half a place", StandardCommand::Move, me, {own}, Bytes(1.0f, uint8_t(1))},
        {"more than a place", StandardCommand::Move, me, {own}, Bytes(1.0f, 2.0f, uint8_t(0))},
        {"not a number", StandardCommand::Move, me, {own}, Bytes(nan, 2.0f)},
        {"endless", StandardCommand::AttackMove, me, {own}, Bytes(1.0f, infinite)},
        {"somebody else's squad", StandardCommand::Move, me, {foreign}, Bytes(1.0f, 2.0f)},
        {"own and somebody else's squad", StandardCommand::Move, me, {own, foreign}, Bytes(1.0f, 2.0f)},
        {"nobody's order", StandardCommand::Move, nullptr, {own}, Bytes(1.0f, 2.0f)},
        {"unknown target", StandardCommand::Attack, me, {own}, Bytes(uint32_t(9999))},
        {"target that can't be hurt", StandardCommand::Attack, me, {own}, Bytes(rock->GetID())},
        {"own target", StandardCommand::Attack, me, {own}, Bytes(home->GetID())},
        {"no target", StandardCommand::Attack, me, {own}, {}},
        {"unknown squad", StandardCommand::Produce, me, {home}, Bytes(uint8_t(200))},
        {"too expensive", StandardCommand::Produce, me, {home}, Bytes(uint8_t(1))},
        {"somebody else's house", StandardCommand::Produce, foe, {home}, Bytes(uint8_t(0))},
        {"a squad that produces", StandardCommand::Produce, me, {own}, Bytes(uint8_t(0))},
        {"nothing to cancel", StandardCommand::CancelProduction, me, {home}, Bytes(uint8_t(3))},
        {"rally point nowhere", StandardCommand::RallyPoint, me, {home}, Bytes(nan, nan)},
        {"stop of a foreign squad", StandardCommand::Stop, me, {foreign}, {}},
        {"surrender with data", StandardCommand::Surrender, me, {}, Bytes(uint8_t(1))},
        {"surrender of nobody", StandardCommand::Surrender, nullptr, {}, {}},
        {"unknown command", StandardCommand(99), me, {own}, Bytes(1.0f, 2.0f)},
    };
    const uint32_t before = match.GetChecksum();
    for (const auto& c : cases)
    {
        match.Command(c.type, c.sender, c.receivers, c.data);
        // The sum to compare with is taken once before the loop, so a command that does change
        // something also fails the rows after it; the first one reported is the culprit.
        EXPECT_EQ(match.GetChecksum(), before) << c.what;
    }
    // A good order at the end proves that the checksum does notice orders. Otherwise the loop
    // would pass even if it saw nothing.
    match.Command(StandardCommand::Move, me, {own}, Bytes(1.0f, 2.0f));
    EXPECT_NE(match.GetChecksum(), before);
}

TEST(Commands, ANewOrderTakesThePlaceOfAQueuedOne)
{
    Match match;
    SetUpBattle(match);
    Player* me = match.GetPlayer(0);
    Squad* squad = me->GetSquads().front();
    Entity* home = me->GetEntities().front();
    // The flag marks an order that is to be carried out after the others and not at once.
    const WorldCommand move(1, false, me, {squad}), stop(2, false, me, {squad}), later(1, true, me, {squad});
    const WorldCommand both(1, false, me, {squad, home}), foreign(1, false, match.GetPlayer(1), {squad});
    const WorldCommand produce(5, false, me, {squad});
    // The two arguments aren't interchangeable: later with move is true, move with later is false.
    // Sender and receivers have to agree as well, and production stays out of it on either side,
    // since each such command stands for a squad of its own.
    EXPECT_TRUE(match.world->SupersedesCommand(move, stop));
    EXPECT_TRUE(match.world->SupersedesCommand(later, move));
    EXPECT_FALSE(match.world->SupersedesCommand(move, later));
    EXPECT_FALSE(match.world->SupersedesCommand(move, both));
    EXPECT_FALSE(match.world->SupersedesCommand(foreign, move));
    EXPECT_FALSE(match.world->SupersedesCommand(produce, move));
    EXPECT_FALSE(match.world->SupersedesCommand(move, produce));
}

TEST(Movement, ASquadFindsTheFord)
{
    // A river along z = 0, deep but for a ford far to the right.
    Ground ground(
        256, [](float x, float z) { return std::fabs(z) < 6 && std::fabs(x - 80) > 5 ? -3.0f : 0.5f; }, 0);
    Match match(&ground);
    Squad* squad = match.AddSquad("sbps\\rifles", 0, -60, -50);
    match.Command(StandardCommand::Move, match.GetPlayer(0), {squad}, Bytes(-60.0f, 50.0f));
    float furthest = -60;
    for (int i = 0; i < 1200; ++i)
    {
        match.Run(1);
        for (const Entity* man : squad->GetEntities())
        {
            const Math::Vector3f at = man->GetPosition();
            furthest = std::max(furthest, at.x);
            // Below -1 somebody is in the deep part. The ford reaches 5 units to each side of x =
            // 80; 1.5 more are allowed for its sloping edges.
            ASSERT_TRUE(at.y > -1 || std::fabs(at.x - 80) < 6.5f)
                << "somebody swims at " << at.x << " " << at.z;
        }
    }
    // Both the start and the target are at x = -60, so only the detour to the ford can bring
    // anyone this far.
    EXPECT_GT(furthest, 74);
    for (const Entity* man : squad->GetEntities())
    {
        EXPECT_LT(Flat::Distance(Flat::Of(man->GetPosition()), {-60, 50}), 6);
    }
    EXPECT_TRUE(squad->GetController()->GetOrders().IsIdle());

    Squad* boat = match.AddSquad("sbps\\boat", 0, -60, -50);
    match.Command(StandardCommand::Move, match.GetPlayer(0), {boat}, Bytes(-60.0f, 50.0f));
    match.RunSeconds(30);
    EXPECT_LT(Flat::Distance(PlaceOf(boat), {-60, 50}), 2) << "a boat needs no ford";
}

TEST(Movement, HousesAreWalkedRoundAndCrowdsDoNotOverlap)
{
    Match match;
    match.AddEntity("ebps\\headquarters", -1, 0, 0);
    std::vector<WorldCommandReceiver*> all;
    for (int i = 0; i < 8; ++i)
    {
        // Tanks and riflemen in turn, six units apart in z, so that units of different size get
        // into each other's way on both sides of the house.
        all.push_back(
            match.AddSquad(i % 2 ? "sbps\\tank" : "sbps\\rifles", 0, -40 + float(i), float(i * 6 - 24)));
    }
    match.Command(StandardCommand::Move, match.GetPlayer(0), all, Bytes(40.0f, 0.0f));
    for (int i = 0; i < 400; ++i)
    {
        match.Run(1);
        for (const Entity* unit : match.GetPlayer(0)->GetEntities())
        {
            // Checked after every frame, since a short cut through the house would leave no trace
            // at the end.
            ASSERT_GT(Flat::Length(Flat::Of(unit->GetPosition())), 4) << "somebody walks through the house";
        }
    }
    const std::vector<Entity*>& units = match.GetPlayer(0)->GetEntities();
    for (size_t i = 0; i < units.size(); ++i)
    {
        const Flat::Vec place = Flat::Of(units[i]->GetPosition());
        EXPECT_LT(Flat::Distance(place, {40, 0}), 20);
        for (size_t j = i + 1; j < units.size(); ++j)
        {
            const float room = units[i]->GetRadius() + units[j]->GetRadius();
            // Neighbours may overlap by a fifth of their radii: with radii of 1 and 1 the centres
            // must be more than 1.6 apart.
            EXPECT_GT(Flat::Distance(place, Flat::Of(units[j]->GetPosition())), room * 0.8f);
        }
    }
}

TEST(Movement, WhatCannotBeReachedIsApproached)
{
    // An island in the middle of a lake.
    Ground ground(
        256, [](float x, float z) { return x * x + z * z < 100 || x * x + z * z > 2500 ? 1.0f : -5.0f; }, 0);
    Match match(&ground);
    Squad* squad = match.AddSquad("sbps\\tank", 0, 100, 0);
    match.Command(StandardCommand::Move, match.GetPlayer(0), {squad}, Bytes(0.0f, 0.0f));
    match.RunSeconds(40);
    // Coming from x = 100, the nearest shore is at (50, 0). The order has to end there as done,
    // though its target was never reached, or the squad would stay busy for ever.
    EXPECT_LT(Flat::Distance(PlaceOf(squad), {50, 0}), 15);
    EXPECT_TRUE(squad->GetController()->GetOrders().IsIdle());
}

TEST(Combat, ArmourRangeAndDeath)
{
    Match match;
    Entity* tank = match.AddSquad("sbps\\tank", 0, 0, 0)->GetEntities().front();
    Entity* man = match.AddSquad("sbps\\rifles", 1, 200, 0)->GetEntities().front();
    tank->Damage(6, man);
    // Armour takes 8 off each hit: 28 costs 20, from 399 to 379. A hit of 6 would come out below
    // zero and is raised to 1.
    EXPECT_EQ(tank->GetHealth(), 399) << "a hit costs at least 1";
    tank->Damage(28, man);
    EXPECT_EQ(tank->GetHealth(), 379);
    // Without an attacker the armour doesn't count: 379 - 79 = 300.
    tank->Damage(79, nullptr);
    EXPECT_EQ(tank->GetHealth(), 300);

    struct : IEntityObserver
    {
        int deaths = 0;
        void OnEntityDestroyed(Entity*) override { ++deaths; }
        void OnControllerRecreated(Entity*) override {}
    } observer;
    man->Attach(&observer);
    const uint32_t id = man->GetID();
    EntityPointer pointer(man);
    // The death is told at once, and player and squad drop the man in the same call, but the
    // object itself lives on for some frames.
    man->Kill();
    EXPECT_EQ(observer.deaths, 1);
    EXPECT_EQ(match.GetPlayer(1)->GetEntities().size(), 3u);
    EXPECT_EQ(match.GetPlayer(1)->GetSquads().front()->GetEntities().size(), 3u);
    // Up to the 23rd frame the pointer still finds the dead man. The 24th removes him, after which
    // pointer and search give null, and the observer isn't told a second time.
    match.Run(23);
    EXPECT_EQ(pointer.Get(), man);
    match.Run(1);
    EXPECT_EQ(pointer.Get(), nullptr);
    EXPECT_EQ(match.world->FindEntity(id), nullptr);
    EXPECT_EQ(observer.deaths, 1);
}

TEST(Combat, AVisualThatIsToStayOutlivesTheDead)
{
    NotingVisuals visuals;
    Match match(nullptr, 7, &visuals);
    const std::vector<Entity*> men = match.AddSquad("sbps\\rifles", 1, 200, 0)->GetEntities();
    const auto* staying = static_cast<NotingVisual*>(men[0]->GetAnimator());
    const auto* going = static_cast<NotingVisual*>(men[1]->GetAnimator());
    // Has to be set before the death; the other man keeps the default and serves for comparison.
    men[0]->GetAnimator()->orphanOnDeath = true;
    men[0]->Kill();
    men[1]->Kill();
    match.Run(20);
    // Compared while both bodies still exist. The ordinary one is moved again and again as it
    // sinks, the staying one is left where it lies.
    EXPECT_LT(staying->moves, going->moves) << "it sinks into the ground";
    match.Run(4);
    // After 24 frames both men are gone. One visual was released and the other destroyed, and
    // either way it leaves the count: 4 - 2 = 2.
    EXPECT_EQ(visuals.released, 1);
    EXPECT_EQ(visuals.alive, 2);
}

TEST(Combat, ASquadThatIsHitFromAfarAnswers)
{
    Match match;
    Squad* rifles = match.AddSquad("sbps\\rifles", 0, 0, 0);
    Squad* tank = match.AddSquad("sbps\\tank", 1, 38, 0);
    // Nearly dead, so that a few hits from the riflemen decide it, provided that they get into
    // range at all.
    tank->GetEntities().front()->SetHealth(20);
    match.RunSeconds(30);
    EXPECT_TRUE(match.GetPlayer(1)->GetSquads().empty()) << "the riflemen never went near enough";
    EXPECT_FALSE(rifles->Empty());
}

TEST(Combat, AnArmyDoesNotAimAtOneMan)
{
    Match match;
    for (int i = 0; i < 4; ++i)
    {
        // The own tanks stand in a column and the enemies in a row, so they see the enemies from
        // nearly the same side and would tend to pick the same one.
        Squad* tank = match.AddSquad("sbps\\tank", 0, 0, float(-5 * i));
        match.AddSquad("sbps\\tank", 1, float(4 * i), 20);
        match.Command(StandardCommand::AttackMove, match.GetPlayer(0), {tank}, Bytes(0.0f, 100.0f));
    }
    match.Run(4);
    std::set<uint32_t> enemies;
    for (const Squad* tank : match.GetPlayer(0)->GetSquads())
    {
        enemies.insert(tank->GetController()->GetOrders().GetEnemy());
    }
    EXPECT_EQ(enemies.size(), 4u);
    // 0 means no enemy, and it would otherwise count as one of the four different targets.
    EXPECT_FALSE(enemies.contains(0));
}

TEST(Combat, ASquadStaysWithTheBuildingThatItFiresAt)
{
    Match match;
    // The two houses are almost equally far, about 21.5 and 22.5 units, so a small movement of the
    // tank could turn the order round if it chose anew in each frame.
    match.AddEntity("ebps\\headquarters", 1, -8, 20);
    match.AddEntity("ebps\\headquarters", 1, 8, 21);
    Squad* tank = match.AddSquad("sbps\\tank", 0, 0, 0);
    match.Command(StandardCommand::AttackMove, match.GetPlayer(0), {tank}, Bytes(0.0f, 100.0f));
    match.Run(4);
    const OrderQueue& orders = tank->GetController()->GetOrders();
    const uint32_t first = orders.GetEnemy();
    ASSERT_NE(first, 0u);
    for (int i = 0; i < 40; ++i)
    {
        match.Run(1);
        ASSERT_EQ(orders.GetEnemy(), first) << i;
    }
}

TEST(Combat, AnEnemyAcrossTheRiverDoesNotHoldUpTheMarch)
{
    Ground ground(
        256, [](float x, float) { return std::fabs(x) < 17 ? -5.0f : 0.5f; }, 0);
    Match match(&ground);
    Squad* squad = match.AddSquad("sbps\\rifles", 0, -18, -60);
    // On the far bank, 42 units from the line of march. The squad must neither stop for it nor
    // look for a way across.
    Entity* house = match.AddEntity("ebps\\headquarters", 1, 24, 0);
    match.Command(StandardCommand::AttackMove, match.GetPlayer(0), {squad}, Bytes(-18.0f, 60.0f));
    match.RunSeconds(60);
    EXPECT_LT(Flat::Distance(PlaceOf(squad), {-18, 60}), 5);
    match.Command(StandardCommand::Attack, match.GetPlayer(0), {squad}, Bytes(house->GetID()));
    match.RunSeconds(60);
    // Ordered outright to attack what it can't get at, the squad has to give up in the end and not
    // keep the order for ever.
    EXPECT_TRUE(squad->GetController()->GetOrders().IsIdle());
}

TEST(Combat, APlayerWhoIsKilledLosesAllAtOnce)
{
    Match match;
    SetUpBattle(match);
    Player* foe = match.GetPlayer(1);
    // A point is treated differently from the rest: it survives its owner and becomes nobody's.
    Entity* point = match.AddEntity("ebps\\point", 1, 0, 50);
    const uint32_t before = match.GetChecksum();
    foe->Kill(uint32_t(PlayerResult::Disconnected));
    EXPECT_NE(match.GetChecksum(), before);
    EXPECT_TRUE(foe->IsPlayerDead());
    EXPECT_EQ(foe->GetResult(), int(PlayerResult::Disconnected));
    EXPECT_TRUE(foe->GetEntities().empty());
    EXPECT_TRUE(point->IsAlive());
    EXPECT_EQ(point->GetOwner(), nullptr);
    // The entities go within the call, but the empty squads and the victory of the other side come
    // with the next frame.
    match.Run(1);
    EXPECT_TRUE(foe->GetSquads().empty());
    EXPECT_TRUE(match.world->IsHalted());
    EXPECT_EQ(match.GetPlayer(0)->GetResult(), int(PlayerResult::Won));
}

TEST(Economy, ProductionCostsAndTakesTime)
{
    Match match;
    Player* me = match.GetPlayer(0);
    Entity* home = match.AddEntity("ebps\\headquarters", 0, 0, 0);
    me->AddResource(0, 500);
    match.Command(StandardCommand::RallyPoint, me, {home}, Bytes(30.0f, 0.0f));
    for (int i = 0; i < 3; ++i)
    {
        match.Command(StandardCommand::Produce, me, {home}, Bytes(uint8_t(0)));
    }
    // A squad costs 200, so 500 pays for two and leaves 100. Cancelling the second gives the full
    // price back, which makes 300.
    EXPECT_EQ(me->GetResource(0), 100) << "two are paid, there is no money for the third";
    match.Command(StandardCommand::CancelProduction, me, {home}, Bytes(uint8_t(1)));
    EXPECT_EQ(me->GetResource(0), 300);
    // Twelve seconds at eight frames each: nothing after 95 frames, the squad in the 96th.
    match.Run(12 * 8 - 1);
    EXPECT_TRUE(me->GetSquads().empty());
    match.Run(1);
    ASSERT_EQ(me->GetSquads().size(), 1u);
    EXPECT_EQ(me->GetSquads().front()->GetEntities().size(), 4u);
    match.RunSeconds(20);
    // Long enough for a second squad, so the cancelled one is really gone; the first has meanwhile
    // walked to the rally point.
    EXPECT_EQ(me->GetSquads().size(), 1u);
    EXPECT_LT(Flat::Distance(PlaceOf(me->GetSquads().front()), {30, 0}), 5);
}

TEST(Economy, APointFallsToWhoHoldsItAndPays)
{
    Match match;
    Player* me = match.GetPlayer(0);
    Entity* point = match.AddEntity("ebps\\point", -1, 0, 0);
    Squad* squad = match.AddSquad("sbps\\rifles", 0, 3, 0);
    // Stops shortly before the capture: no owner yet, but more than 0.8 of the way. Another 1.5
    // seconds complete it.
    match.RunSeconds(5.5f);
    EXPECT_EQ(point->GetOwner(), nullptr);
    EXPECT_GT(point->GetController()->Get<CaptureExt>()->GetProgress(), 0.8f);
    match.RunSeconds(1.5f);
    EXPECT_EQ(point->GetOwner(), me);
    match.RunSeconds(21);
    EXPECT_EQ(me->GetResource(0), 40);

    // Disputed, it stays with its owner.
    match.AddEntity("ebps\\boat", 1, -3, 0)->SetHealth(1);
    squad->GetController()->GetOrders().Stop();
    match.Run(1);
    EXPECT_EQ(point->GetOwner(), me);
}

TEST(Ground, HeightsFollowTheQueryMode)
{
    Ground ground(
        256, [](float x, float) { return x; }, 10);
    // The first has ground as high as its x, with water at 10; the second has no ground at all and
    // answers as a plain at height 0.
    const CollisionSystem water(&ground), flat(nullptr);
    const struct
    {
        // Mode 3 asks for the ground, 4 for the water and 7 for the higher of the two: at x = 5
        // that is the water at 10, at x = 20 the ground. Water under the ground isn't found, and
        // then the height is the lowest float and the kind 0.
        float x;
        int mode;
        float height;
        int kind;
    } cases[] = {{5, 3, 5, 1},
                 {5, 7, 10, 4},
                 {20, 7, 20, 1},
                 {5, 4, 10, 4},
                 {20, 4, -3.4028235e38f, 0},
                 {5, 0, -3.4028235e38f, 0}};
    for (const auto& c : cases)
    {
        // Starts with a value that no row expects, so the query must also write the kind when it
        // finds nothing.
        int kind = -1;
        EXPECT_EQ(water.QueryTerrainHeight(c.x, 0, c.mode, &kind), c.height) << c.x << " mode " << c.mode;
        EXPECT_EQ(kind, c.kind) << c.x << " mode " << c.mode;
    }
    CollisionSystem::Segment hit{};
    // The second vector is a way and not an end point: from height 10 down by 20 the plain is met
    // halfway, so at z = 10. With only 5 to go down, the segment ends above it.
    ASSERT_TRUE(flat.QueryTerrainSegment({0, 10, 0}, {0, -20, 20}, 3, hit));
    EXPECT_FLOAT_EQ(hit.point.z, 10);
    EXPECT_FALSE(flat.QueryTerrainSegment({0, 10, 0}, {0, -5, 0}, 3, hit));
}
