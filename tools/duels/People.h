#pragma once

#include <memory>
#include <string>

#include "mods/halvorn/Outlook.h"
#include "mods/halvorn/PlayerOrders.h"

/// Stands in for a human: he gives orders, and knows what his side sees and where the enemy's camp is.
class Person
{
public:
    virtual ~Person() = default;

    /// Once a second.
    void Think(World&);

    /// By the name that the head of matches.cpp tells; null: there is no such person. The seed decides what
    /// differs from one to the next.
    static std::unique_ptr<Person> Create(const std::string& name, int32_t seed);

    /// Before the first thought.
    void Begin(CommandInterface& commands, Player& me, Flat::Vec camp);

protected:
    /// As long as he has a headquarters.
    virtual void Play(const Halvorn::Outlook&, Entity& home) = 0;

    Halvorn::PlayerOrders& GetOrders() { return *mOrders; }
    Flat::Vec GetCamp() const { return mCamp; }

private:
    std::unique_ptr<Halvorn::PlayerOrders> mOrders;
    Player* mMe = nullptr;
    Flat::Vec mCamp{};
};
