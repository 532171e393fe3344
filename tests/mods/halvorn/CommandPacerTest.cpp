/*
 * Checks how CommandPacer spreads big orders over several frames and how PlayerOrders distributes
 * squads around one destination. In the first test PlayerOrders writes into the pacer, which
 * passes portions on to a recording target; in the second it writes straight into the commands of
 * the match.
 */
#include <gtest/gtest.h>

#include "TestSkirmish.h"
#include "kits/world/Flat.h"
#include "mods/halvorn/CommandPacer.h"
#include "mods/halvorn/PlayerOrders.h"

using namespace Halvorn;

namespace
{
/// Notes who was ordered in which frame.
struct Target : CommandInterface
{
    // Takes ownership of the command, which is deleted on return once its frame and receiver count
    // are noted.
    void QueueCommand(WorldCommand* given) override
    {
        const std::unique_ptr<WorldCommand> command(given);
        counts.emplace_back(World::Current()->GetCurrentFrame(), command->GetReceiverCount());
    }

    std::vector<std::pair<uint32_t, uint32_t>> counts;
};
}

TEST(CommandPacer, KeepsForLaterWhatOneFrameCantCarry)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    Player& player = *match.GetPlayer(0);
    for (int i = 0; i < 210; ++i)
    {
        match.world->SpawnSquad(TestMatch::Group("sbps\\halvorn\\tank"), &player, {-100, -100});
    }
    const std::vector<Squad*> all(player.GetSquads().begin(), player.GetSquads().end());
    const auto count = uint32_t(all.size());
    Target target;
    CommandPacer pacer;
    pacer.SetTarget(&target);
    const auto run = [&](int frames) {
        for (int i = 0; i < frames; ++i)
        {
            // Updating before the world steps gives the first portion the frame in which the
            // orders were made.
            pacer.Update(*match.world);
            match.Run(1);
        }
    };

    const uint32_t now = match.world->GetCurrentFrame();
    PlayerOrders(pacer, player).Move(all, {0, 0});
    PlayerOrders(pacer, player).Move({all[0]}, {10, 0}, true);
    // Squad 150 belongs to the second hundred, which is still waiting when its men die. That
    // portion therefore goes out with 99 receivers.
    const std::vector<Entity*> men = all[150]->GetEntities();
    std::ranges::for_each(men, &Entity::Kill);
    run(2);
    EXPECT_EQ(target.counts.size(), 1u) << "a frame may go by without anything being sent";
    run(6);
    // Portions hold up to 100 squads and leave two frames apart. The queued move of the first
    // squad comes last, as a command of its own, because it must follow the move it extends.
    EXPECT_EQ(target.counts, (std::vector<std::pair<uint32_t, uint32_t>>{
                                 {now, 100}, {now + 2, 99}, {now + 4, count - 200}, {now + 4, 1}}))
        << "computer players need room, too";

    target.counts.clear();
    const std::vector<Squad*> alive(player.GetSquads().begin(), player.GetSquads().end());
    PlayerOrders(pacer, player).Stop(alive);
    PlayerOrders(pacer, player).Stop(alive);
    run(20);
    // More than 200 squads need three portions, so two complete stops would take six commands.
    EXPECT_LE(target.counts.size(), 4u) << "what waits gives way to a new order";
}

TEST(PlayerOrders, ManySquadsThatAreSentToOnePlaceStandSideBySide)
{
    Skirmish match({.hasComputers = false});
    match.Begin();
    Player& player = *match.GetPlayer(0);
    for (int i = 0; i < 150; ++i)
    {
        match.world->SpawnSquad(TestMatch::Group("sbps\\halvorn\\tank"), &player, {-100, -100});
    }
    const std::vector<Squad*> all(player.GetSquads().begin(), player.GetSquads().end());
    PlayerOrders(match.commands, player).Move(all, {-30, -30});
    match.Run(10);

    std::vector<Flat::Vec> places;
    int shared = 0;
    for (const Squad* squad : all)
    {
        const std::vector<Order>& orders = squad->GetController()->GetOrders().GetAll();
        ASSERT_FALSE(orders.empty());
        constexpr float nearby = 3; // metres
        // The squad's own place is added only after this check, so it is compared with earlier
        // squads alone.
        shared += std::ranges::any_of(
            places, [&](Flat::Vec place) { return Flat::Distance(place, orders[0].place) < nearby; });
        places.push_back(orders[0].place);
    }
    EXPECT_LE(shared, 10);
}
