/*
 * Checks who is told, and in which order, while the list of observers changes. Listeners append
 * their name and the word to one shared log, and a reaction run from inside the callback attaches,
 * detaches or destroys things in the middle of a notification. Heard clears the log first, so it
 * returns the trace of a single call, nested ones included.
 */
#include "kits/calc/Observable.h"

#include <functional>
#include <gtest/gtest.h>
#include <memory>
#include <string>

namespace
{
struct Listener : ast::Observer<Listener>
{
    explicit Listener(std::string name, std::string& log) : name(std::move(name)), log(log) {}

    void OnSaid(int word)
    {
        log += name + std::to_string(word) + " ";
        // Runs after the entry is logged, so whatever the reaction causes appears behind it.
        if (reaction)
        {
            reaction();
        }
    }

    std::string name;
    std::string& log;
    std::function<void()> reaction;
};

struct ObservableTest : testing::Test
{
    void Say(int word) { subject->Notify(&Listener::OnSaid, word); }

    std::string Heard(int word)
    {
        log.clear();
        Say(word);
        return log;
    }

    // Declared before the listeners, which hold a reference to it, and so destroyed after them.
    std::string log;
    std::unique_ptr<ast::Observable<Listener>> subject = std::make_unique<ast::Observable<Listener>>();
    Listener a{"a", log}, b{"b", log}, c{"c", log};
};
}

TEST_F(ObservableTest, TellsAllInOrderOnce)
{
    subject->Attach(&b);
    subject->Attach(&a);
    subject->Attach(&b);
    EXPECT_EQ(Heard(1), "b1 a1 ");
    EXPECT_TRUE(subject->Detach(&b));
    EXPECT_FALSE(subject->Detach(&b));
    EXPECT_EQ(Heard(2), "a2 ");
}

TEST_F(ObservableTest, TakesChangesDuringANotification)
{
    subject->Attach(&a);
    subject->Attach(&b);
    a.reaction = [this] {
        EXPECT_TRUE(subject->Detach(&b));
        EXPECT_FALSE(subject->Detach(&b));
        subject->Attach(&c);
        EXPECT_TRUE(subject->IsAttached(&c));
        EXPECT_TRUE(subject->Detach(&a));
    };
    // b is dropped before its turn, and c, though attached at once, is told only from the next
    // notification on.
    EXPECT_EQ(Heard(1), "a1 ");
    EXPECT_EQ(Heard(2), "c2 ");
}

TEST_F(ObservableTest, AttachedAndDetachedInOneNotificationIsDetached)
{
    subject->Attach(&a);
    a.reaction = [this] {
        subject->Attach(&b);
        subject->Detach(&b);
    };
    Say(1);
    EXPECT_FALSE(subject->IsAttached(&b));
    EXPECT_EQ(Heard(2), "a2 ");
}

TEST_F(ObservableTest, NestedNotificationsReachTheSameObservers)
{
    subject->Attach(&a);
    subject->Attach(&b);
    a.reaction = [this] {
        a.reaction = nullptr;
        subject->Attach(&c);
        Say(2);
    };
    // The inner notification finishes before the outer one goes on to b. c has to wait for both to
    // end.
    EXPECT_EQ(Heard(1), "a1 a2 b2 b1 ");
    EXPECT_EQ(Heard(3), "a3 b3 c3 ");
}

TEST_F(ObservableTest, EitherSideMayDieFirst)
{
    auto guest = std::make_unique<Listener>("g", log);
    subject->Attach(guest.get());
    subject->Attach(&a);
    guest.reset();
    EXPECT_EQ(Heard(1), "a1 ");

    auto victim = std::make_unique<Listener>("v", log);
    subject->Attach(victim.get());
    a.reaction = [&] { victim.reset(); };
    EXPECT_EQ(Heard(2), "a2 ");

    subject->Attach(&b);
    a.reaction = [&] { subject.reset(); };
    // The subject is destroyed inside its own Notify, which must then stop without reaching b.
    EXPECT_EQ(Heard(3), "a3 ");
}

TEST_F(ObservableTest, DisabledItTakesNobody)
{
    subject->Attach(&a);
    subject->SetEnabled(false);
    subject->Attach(&b);
    // Disabling silences a but keeps it attached, while b's attempt to join is lost for good.
    EXPECT_EQ(Heard(1), "");
    subject->SetEnabled(true);
    EXPECT_EQ(Heard(2), "a2 ");
}
