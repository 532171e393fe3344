#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "kits/core/Random.h"
#include "kits/pack/AIInterface.h"
#include "mods/halvorn/PlayerOrders.h"

namespace Halvorn
{
class Outlook;
class Simulation;
struct Character;

/// Plays like a human of one of four characters: it knows what its side sees, begins with what everybody
/// begins with, and gives orders.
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
    using Squads = std::vector<Squad*>;
    using Place = Math::Vector2f;

    const Character& GetCharacter() const;
    void Think(World&, Player&);

    void Scout(World&, const Outlook&);
    void NoteDangers(const Outlook&);
    void Buy(const Outlook&, PlayerOrders&);

    // One after the other, each takes the squads that it needs.
    void ChooseFights(const Outlook&, Squads& free, PlayerOrders&);
    void Defend(const Outlook&, Squads& free, PlayerOrders&);
    void Expand(const Outlook&, Squads& free, PlayerOrders&);
    void Attack(const World&, const Outlook&, Squads& free, PlayerOrders&);
    void Search(const World&, Squads& free, PlayerOrders&);
    void Gather(const Outlook&, Squads& free, PlayerOrders&);

    void Withdraw(Squads, Place home, PlayerOrders&);
    void Send(const char* purpose, Squads, Place goal, float tolerance, PlayerOrders&);
    void LogOrder(const char* purpose, const Squads&, Place goal) const;
    std::optional<Place> ChooseTarget(const Outlook&) const;
    Place GetGatheringPlace(const Outlook&) const;
    bool IsLeftToHuman(const Outlook&, Place point) const;
    bool IsOnFarSide(Place, Place home) const;
    float GetDistanceToCamp(Place) const;
    Place GetGoal(const Squad&) const;
    bool IsGoing(const Squad&, Place goal, float tolerance) const;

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
        float until; // by then the order has arrived
        Place goal;
    };

    float mNow = 0; // simulated seconds, as all times

    // What it remembers from one thought to the next. All of it is saved, or it would go on differently after
    // loading: whoever adds to it extends Save and Load, and counts their version up.
    Random mRandom;
    uint32_t mDifficulty = 1; // 0 to 3
    float mNextThought = 0;
    float mNextPurchase = 0;            // an order takes a moment to arrive
    float mLastAttack = 0;              // when squads last set out
    bool mKnowsTheMap = false;          // the next is filled
    std::vector<Place> mCamps;          // where the enemy may have his
    std::map<uint32_t, Sent> mSent;     // by squad
    std::map<uint32_t, float> mDangers; // until when it sends nobody alone there, by supply point
};
}
