#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "kits/fault/Fault.h"
#include "kits/world/Entity.h"

class PathMap;

// The abilities that this kit brings. Each reads its numbers from the bag of its name.

/// Walks along a path, round other units, and keeps its distance from them.
class MoveExt : public EntityExtension
{
public:
    static constexpr uint32_t KindID = dbChannel("MOVE");

    explicit MoveExt(const MoveBag&);
    uint32_t GetKindID() const override { return KindID; }

    /// Sets out for `place`. `slot` is added to it when one can go there: the members of a squad, and squads
    /// that march together, share the search for the way and differ in where they leave it.
    /// `way`: that of somebody beside it to the same place.
    void GoTo(World&, Entity&, Math::Vector2f place, Math::Vector2f slot = {0, 0},
              std::span<const Math::Vector2f> way = {});
    void Stop();
    void Face(Math::Vector2f direction); // while standing; a unit vector
    bool IsMoving() const { return !mPath.empty(); }
    bool CanSwim() const { return mBag->canSwim; }

    /// What is left of the way, the next corner first.
    const std::vector<Math::Vector2f>& GetPath() const { return mPath; }
    float GetDistance(const Entity& self) const; // along that way

    void Update(World&, Entity&) override;
    void SaveState(ByteStreamAdapter&) const override;
    void LoadState(ByteStreamAdapter&) override;

private:
    struct Crowd; // what the neighbours do to a unit

    Crowd LookAround(const World&, const Entity&) const;
    void TurnOff(PathMap&, Math::Vector2f from, Math::Vector2f place);
    void KeepGoalClear(World&, const Entity&);
    void CheckProgress(World&, Entity&);
    void PassCorners(const PathMap&, const Entity&);
    Math::Vector2f Walk(const Entity&, Math::Vector2f& heading, const Crowd&);
    bool Turn(Math::Vector2f& heading, Math::Vector2f wanted) const;

    const MoveBag* mBag;
    float mTurnCos, mTurnSin; // of the angle that it turns in a frame
    std::vector<Math::Vector2f> mPath;
    float mSpeed = 0;        // units a second
    float mLastDistance = 0; // to the goal, when progress was last checked
    uint8_t mFramesToCheck = 0;
    uint8_t mFailures = 0; // checks without progress
    bool mFacing = false;
    Math::Vector2f mFace{0, 1};
};

/// Shoots at the enemy that it was given, and goes near enough for that when it can move.
class CombatExt : public EntityExtension
{
public:
    static constexpr uint32_t KindID = dbChannel("COMB");

    explicit CombatExt(const CombatBag&);
    uint32_t GetKindID() const override { return KindID; }

    void SetTarget(uint32_t entity); // 0: hold fire
    uint32_t GetTarget() const { return mTarget; }
    float GetRange() const { return mWeapon ? mWeapon->range : 0; }

    /// The target is in range.
    bool IsAiming() const { return mIsAiming; }

    /// Radians from -pi to pi; 0 is ahead, and it grows to the right.
    float GetTurretAngle() const { return mTurretAngle; }
    bool HasTurret() const { return mTurretStep > 0; }

    /// Each frame when everybody has moved: whoever moved later would have the first one in range, who
    /// doesn't have him yet.
    void UpdateFight(World&, Entity&);
    void SaveState(ByteStreamAdapter&) const override;
    void LoadState(ByteStreamAdapter&) override;

private:
    bool TurnTurret(const Entity& self, const Entity* target);
    void Chase(World&, Entity& self, const Entity& target);
    void Fire(World&, Entity& self, Entity& target);

    const WeaponBag* mWeapon = nullptr; // null when the blueprint names none: never fires
    float mTurretStep;                  // radians a frame
    float mTurretAngle = 0;
    bool mIsAiming = false;
    uint32_t mTarget = 0;
    uint16_t mReload = 0;       // frames until the next shot
    uint8_t mFramesToChase = 0; // until it looks again where the target went

    /// Where the last frame's shell is landing. Its crater waits a frame, while the shell is seen to fly.
    std::optional<Math::Vector2f> mLanding;
};

/// Makes squads for its owner, one after the other.
class ProducerExt : public EntityExtension
{
public:
    static constexpr uint32_t KindID = dbChannel("PROD");
    static constexpr size_t MaxQueue = 8;

    explicit ProducerExt(const ProducerBag&);
    uint32_t GetKindID() const override { return KindID; }

    /// Takes the cost from the owner. False, and nothing taken, when he can't pay, the queue is full or there
    /// is no such squad.
    bool Produce(Entity&, uint32_t index);
    bool Cancel(Entity&, uint32_t place); // gives the cost back
    void SetRallyPoint(Math::Vector2f);
    const Math::Vector2f* GetRallyPoint() const { return mHasRallyPoint ? &mRallyPoint : nullptr; }

    const std::vector<uint8_t>& GetQueue() const { return mQueue; } // indices into the bag's squads
    float GetProgress() const;                                      // of the first in the queue, 0 to 1
    PropertyBagGroup* GetSquadGroup(uint32_t index) const;          // null when there is none

    void Update(World&, Entity&) override;
    void SaveState(ByteStreamAdapter&) const override;
    void LoadState(ByteStreamAdapter&) override;

private:
    uint32_t GetBuildFrames(uint32_t index) const;

    const ProducerBag* mBag;
    std::vector<uint8_t> mQueue;
    uint32_t mFrames = 0; // spent on the first
    bool mHasRallyPoint = false;
    Math::Vector2f mRallyPoint{0, 0};
};

/// Falls to the player whose units stand near it undisputed, and pays its owner.
class CaptureExt : public EntityExtension
{
public:
    static constexpr uint32_t KindID = dbChannel("CAPT");

    /// Null for all but a few: the blueprint tells, which the HUD asks of every entity in every frame.
    static const CaptureExt* Find(const Entity&);

    explicit CaptureExt(const CaptureBag&);
    uint32_t GetKindID() const override { return KindID; }

    uint32_t GetCapturer() const { return mCapturer; } // id of the player who is taking it, 0 for none
    float GetProgress() const;                         // 0 to 1

    void Update(World&, Entity&) override;
    void SaveState(ByteStreamAdapter&) const override;
    void LoadState(ByteStreamAdapter&) override;

private:
    void Pay(Entity&);

    const CaptureBag* mBag;
    uint32_t mCapturer = 0;
    uint32_t mFrames = 0;       // that he has stood here
    uint32_t mIncomeFrames = 0; // since the owner was last paid
};
