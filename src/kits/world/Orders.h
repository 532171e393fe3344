#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/vault/ByteStream.h"
#include "kits/world/Fwd.h"

struct Order
{
    enum Kind : uint8_t
    {
        None,
        Move,
        AttackMove, // fights what it meets, then goes on
        Attack,
        KindCount // new ones stand in front of it: saved games hold the numbers
    };

    Kind kind = None;
    Math::Vector2f place{0, 0}; // x and z
    uint32_t target = 0;        // entity
    float pace = 0;             // units a second at most, to arrive with others; 0 = at one's own speed

    /// The place as it lies from the goal of all groups that march together: they share the search for the
    /// way.
    Math::Vector2f berth{0, 0};
    Math::Vector2f front{0, 0}; // where they look when they are there; 0 = anywhere
};

constexpr uint32_t SlotKinds = 42; // after so many kinds the ways to stand repeat

/// Where a member of a squad that is to stand at `place` stands from there: in rows of four across the
/// heading, but nobody exactly in line, unless the ground leaves no room for that.
/// Squads of another kind stand in another way; any number will do.
Math::Vector2f FindSlot(const PathMap&, uint32_t kind, size_t index, size_t count, float spacing,
                        Math::Vector2f place, Math::Vector2f heading, bool swims);

/// What a squad, or an entity without one, was told to do, and how far it has come. Without orders the group
/// has a post: where its last order ended, or where it was made. There it shoots at what comes into range and
/// turns on what hits it or others beside it, and it goes back when there is nobody left to fight.
class OrderQueue
{
public:
    /// append: after the orders that are there; otherwise instead of them.
    void Give(const Order&, bool append);
    void Stop();

    const Order* GetCurrent() const { return mOrders.empty() ? nullptr : &mOrders.front(); }
    const std::vector<Order>& GetAll() const { return mOrders; } // in their order
    bool IsIdle() const { return mOrders.empty() && !mEnemy; }

    /// Units a second that a march with others allows; 0 = any.
    float GetPace() const { return mOrders.empty() || mEnemy ? 0 : mOrders.front().pace; }

    /// The entity that the group is fighting, 0 for none.
    uint32_t GetEnemy() const { return mEnemy; }

    /// A member, or somebody beside it, was hit. True when the group, which has no orders, fights now.
    bool OnAttacked(const Entity& member, const Entity& by);

    /// The first member leads: distances are measured from it.
    void Update(World&, std::span<Entity* const> members);

    /// 1 knew nothing of marching together, 2 nothing of how the members stand, 3 nothing of posts.
    static constexpr uint32_t StateVersion = 4;

    void SaveState(ByteStreamAdapter&) const;
    void LoadState(ByteStreamAdapter&, uint32_t version);
    void AddToChecksum(std::vector<uint8_t>&) const;

private:
    using Members = std::span<Entity* const>;

    bool FightGoesOn(World&, Members);
    bool IsOutOfReach(const Entity& enemy, Members);
    void EndFight(Members);
    void LookForEnemy(World&, Members, float distance);
    void Fight(uint32_t enemy, Math::Vector2f post, float leash);
    void StartWalking(World&, Members, const Order&);
    void GoToPost(World&, Members);
    void Arrive(World&, Members);
    void Finish(Members);
    void TakePost(Members);

    std::vector<Order> mOrders;
    bool mRegroup = true;              // the members still do what they were told before
    bool mWalking = false;             // they know of the first order or, without one, of their post
    bool mTold = false;                // they know their enemy
    uint32_t mEnemy = 0;               // whom the group fights now
    Math::Vector2f mPost{0, 0};        // with orders, where the last fight began
    float mLeash = 0;                  // how far from there it follows the enemy; 0 = anywhere
    uint8_t mStandstill = 0;           // grows while the group gets no nearer to an enemy out of range
    std::vector<uint32_t> mOutOfReach; // enemies that it gave up
    uint8_t mSlotKind = 0;             // how the members stand, for FindSlot(); 0 = not drawn yet
};

/// The orders that an entity follows: its squad's or its own. Null for none.
OrderQueue* FindOrders(const Entity&);
