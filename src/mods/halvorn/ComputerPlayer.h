#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "kits/core/Random.h"
#include "kits/pack/AIInterface.h"
#include "mods/halvorn/PlayerOrders.h"

namespace Halvorn
{
class Simulation;

/// Buys squads, takes supply points, and with four squads marches on the enemy. It returns when its
/// headquarters is hit.
///
/// It runs on one machine only: it looks at the world, but changes it by commands alone, and draws its chance
/// from a generator of its own.
class ComputerPlayer final : public GameAI
{
public:
    using List = std::vector<ComputerPlayer*>;

    /// It stands in the list as long as it lives.
    ComputerPlayer(const Simulation&, CommandInterface*, std::shared_ptr<List> all);
    ~ComputerPlayer() override;

    /// Developers switch one off to look at things.
    void SetEnabled(bool on) { mIsEnabled = on; }

    void Start(CommandInterface*, uint32_t player, int mode, uint8_t parameter) override;
    void Stop() override { mIsRunning = false; }
    uint32_t GetPlayerId() override { return mPlayerId; }
    void Reserved() override {}
    uint8_t GetStartParameter() override { return mParameter; }
    void Update(float simSeconds) override;

    /// One chunk of its own. A loaded state also stands when Start comes later.
    void Save(Chunky&) override;
    void Load(Chunky&) override;
    void SetFatalErrorHandler(std::function<void()> handler) override { mOnFatalError = std::move(handler); }

private:
    struct View;
    using Squads = std::vector<Squad*>;

    void Think(World&, Player&);
    bool SeesToOneThing() const;
    bool SpendSupplies(const View&, PlayerOrders&);
    void DefendHeadquarters(View&, PlayerOrders&);
    void Attack(View&, PlayerOrders&);
    void TakeSupplyPoints(const View&, PlayerOrders&);
    void ShootAtTheWeakest(const View&, PlayerOrders&);
    void Send(Squads, Math::Vector2f goal, PlayerOrders&);
    Math::Vector2f GetGoal(const Squad&) const;

    const Simulation& mSimulation;
    CommandInterface* mCommands;
    std::shared_ptr<List> mAll;
    std::function<void()> mOnFatalError;
    uint32_t mPlayerId = 0;
    uint8_t mParameter = 0;
    bool mIsRunning = false;
    bool mIsEnabled = true;
    bool mIsRestored = false;

    struct Sent
    {
        float until; // simulated seconds; by then the order has arrived
        Math::Vector2f goal;
    };

    // What it remembers from one thought to the next. All of it is saved, or it would go on differently after
    // loading: whoever adds to it extends Save and Load, and counts their version up.
    Random mRandom;
    uint32_t mDifficulty = 1;      // 0 to 3
    float mNextThought = 0;        // simulated seconds, as the next
    float mNextPurchase = 0;       // an order takes a moment to arrive
    uint32_t mPurchases = 0;       // since there were three squads
    float mHeadquartersHealth = 0; // at the last thought
    bool mIsAttacking = false;
    std::map<uint32_t, Sent> mSent; // by squad
};
}
