/*
 * Checks that DispatchEvent copes with listeners that appear, disappear or dispatch again while an
 * event is being delivered, and that filters let through what they should. Listeners are reached
 * by merely existing: no test registers one by hand. Ear runs a callback from inside the delivery,
 * which is where the tests destroy and create other listeners.
 */
#include "net/core/Listener.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "kits/fault/Fault.h"

using namespace Net;

/// Calls back with each event that it hears.
struct Ear : EventListener
{
    std::function<void()> onEvent;
    int heard = 0;

    void OnEvent(const Event&) override
    {
        // Counted before the callback, because the callback may destroy this very object and no
        // member may be touched after that.
        ++heard;
        // The copy keeps the function alive while it runs, even if it clears onEvent or deletes
        // the Ear that holds it.
        if (const auto callback = onEvent)
        {
            callback();
        }
    }
};

TEST(Listeners, ComeAndGoWhileAnEventIsDelivered)
{
    Ear first;
    auto second = std::make_unique<Ear>(), third = std::make_unique<Ear>();
    std::unique_ptr<Ear> late;
    first.onEvent = [&] {
        second.reset();
        late = std::make_unique<Ear>();
        first.onEvent = nullptr;
    };
    third->onEvent = [&] { third.reset(); };

    DispatchEvent(MatchEvent(1));
    EXPECT_EQ(first.heard, 1);
    EXPECT_FALSE(second);
    EXPECT_FALSE(third);
    // Made during the delivery, so it hears the next event but not the one under way.
    EXPECT_EQ(late->heard, 0);

    DispatchEvent(PartyEvent(1));
    EXPECT_EQ(first.heard, 2);
    EXPECT_EQ(late->heard, 1);
}

TEST(Listeners, MayLeaveDuringAnEventInsideAnEvent)
{
    Ear first, last;
    auto middle = std::make_unique<Ear>();
    int depth = 0;
    first.onEvent = [&] {
        // The outer event makes depth 1 and sends a second event; that one makes depth 2 and
        // removes the middle listener while both deliveries are under way. The last listener must
        // still hear both.
        if (++depth == 1)
        {
            DispatchEvent(MatchEvent(2));
        }
        else
        {
            middle.reset();
        }
    };
    DispatchEvent(MatchEvent(1));
    EXPECT_EQ(last.heard, 2);
}

TEST(Listeners, HearTheirCategoryAndTheirChannelsOnly)
{
    struct Messages : MessageListener
    {
        using MessageListener::MessageListener;
        std::vector<uint32_t> heard;
        void OnMessageEvent(const MessageEvent& event) override { heard.push_back(event.channel); }
    };
    struct Invitations : InvitationListener
    {
        using InvitationListener::InvitationListener;
        std::vector<uint32_t> heard;
        void OnInvitationEvent(const InvitationEvent& event) override { heard.push_back(event.kind); }
    };
    const uint32_t sync = dbChannel("SYNC"), mod = dbChannel("MODM"), load = dbChannel("GOBJ");
    // An empty list of channels matches nothing; it does not mean "no filter".
    Messages two({sync, mod}), one(load), none(std::vector<uint32_t>{});
    // Without an argument both kinds arrive, with 2 only the invitation of kind 2.
    Invitations all, party(2);

    for (uint32_t channel : {sync, load, mod})
    {
        DispatchEvent(MessageEvent(channel, StationId(1), {}));
    }
    DispatchEvent(InvitationEvent(3, 1));
    DispatchEvent(InvitationEvent(3, 2));
    DispatchEvent(MatchEvent(0));

    EXPECT_EQ(two.heard, (std::vector{sync, mod}));
    EXPECT_EQ(one.heard, std::vector{load});
    EXPECT_TRUE(none.heard.empty());
    EXPECT_EQ(all.heard, (std::vector<uint32_t>{1, 2}));
    EXPECT_EQ(party.heard, std::vector<uint32_t>{2});
}
