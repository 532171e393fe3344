#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"
#include "kits/world/Fwd.h"

struct EntityExtInfo;
struct WeaponBag;

/// Where a shot came down. Part of the simulation.
struct Shot
{
    const WeaponBag* weapon;
    Math::Vector3f place;     // on the victim, or on the ground or the water beside it
    Math::Vector2f direction; // a unit vector
    bool hasHit;
};

/// Tells the animator of an entity what has changed since it was last told; docs/models.md lists the names.
/// It only reads the simulation, and nothing of it is saved: a new one finds everything out again.
class Appearance
{
public:
    /// Units show through the environment, in the colour of their relation to the viewer.
    enum Outline : uint8_t
    {
        NoOutline,
        Self,
        Ally,
        Enemy,
        Environment
    };

    /// Both must outlive it. The rider, who sits on the model, may be null.
    Appearance(const Entity&, EntityAnimator&, EntityAnimator* rider);

    /// At the end of every frame.
    void Update(World&);

    void ShowOwner();
    void ShowHealth();
    void ShowShot(World&, const Shot&, const Entity& target);
    void ShowHit(World&, const Shot&);
    void ShowPanelHit(const Shot&, uint32_t panel);
    void ShowDeath();
    void ShowNewGround(); // it has changed its shape under the entity
    void ForgetRider() { mRider = nullptr; }

    // For the local player's eyes alone.
    void ShowOutline(Outline);
    void ShowHighlight(bool);
    void PretendOwner(std::optional<uint32_t> id); // of a flag out of sight; without one, the true owner
    void SetInSight(bool isInSight) { mIsInSight = isInSight; } // what happens out of sight starts nothing

private:
    void ShowSpeed();
    void DamageGrass(float reach, bool isBurnt) const;
    void ShowAim(World&);
    void ShowCapture();
    void ShowPanels(bool areFresh);
    void ShowPanel(uint32_t panel, bool isFresh);
    void ShowBreak(uint32_t panel, bool isFresh);
    void ShowFall();
    void LayDown(bool isSmooth);
    void ShowCorpse(const World&);
    uint32_t GetFramesLeft(const World&) const;
    void Sink(uint32_t framesLeft);
    void StartWithRider(dca::Key action, dca::Key parameter = {}, dca::Key value = {});
    bool IsWatched() const;
    void SetPosture(dca::Key, float delay = 0);
    void Send(dca::Key variable, float& sent, float value);
    int StartAction(const std::string& name, bool loops, const Math::Matrix43f* source = nullptr);
    void StartShotAction(World&, const std::string& name, const Math::Matrix43f* source = nullptr);

    const Entity& mEntity;
    const EntityExtInfo& mLooks;
    EntityAnimator& mAnimator;
    EntityAnimator* mRider;

    // As the animator knows them.
    uint32_t mOwnerID = 0;
    std::optional<uint32_t> mPretendedOwner;
    Outline mOutline = NoOutline;
    bool mIsInSight = true;
    dca::Key mPosture;
    Math::Vector3f mPlace;
    float mSpeed = 0, mTurretAngle = 0, mBarrelAngle = 0, mCapture = -1;
    uint32_t mFlagOwner = 0;       // whose flag was the last to reach the top
    std::vector<uint16_t> mPanels; // state, and above it the broken neighbours
    uint32_t mPanelRevision = 0;
    bool mArePanelsDue = false;

    bool mWasHitFromBehind = false, mFallsForward = false;
    std::optional<Shot> mViolentHit; // of this frame, by a weapon with a kill action; its damage comes later
    float mSpin = 0;                 // radians that a man turns aside as he falls
    uint8_t mFiringFrames = 0;       // left
    uint8_t mDyingFrames = 0;        // left
    int mFire = 0;                   // the action of the wreck; 0: it has burnt out
    bool mIsSinking = false;
    Math::Matrix43f mRestingPlace; // from which the corpse sinks
};
