#include <algorithm>
#include <cmath>
#include <memory>

#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/World.h"

namespace
{
constexpr uint8_t ChasePeriod = 16;  // frames between two looks where the target went
constexpr float ComfortRange = 0.9f; // goes this near before it stops, so that a step back changes nothing

/// A shallow bowl.
class CraterBrush : public SimDeformationBrush
{
public:
    explicit CraterBrush(float depth) : mDepth(depth) {}
    uint32_t GetWidth() const override { return Size; }
    uint32_t GetHeight() const override { return Size; }
    uint32_t GetPassCount() const override { return 1; }
    bool IsClamped() const override { return true; }
    bool Marks(uint32_t, uint32_t) const override { return false; }
    float NewHeight(uint32_t, uint32_t u, uint32_t v, float current, float, float, float) const override
    {
        const float x = (float(u) + 0.5f) * 2 / Size - 1, y = (float(v) + 0.5f) * 2 / Size - 1;
        return current - mDepth * std::max(0.0f, 1 - x * x - y * y);
    }

private:
    static constexpr uint32_t Size = 8;
    float mDepth;
};

void MakeCrater(World& world, Flat::Vec place, float radius)
{
    SimTerrainDeformationInterface* ground =
        world.GetTerrain() ? world.GetTerrain()->GetDeformationInterface() : nullptr;
    if (ground && radius > 0)
        delete ground->Deform(place, {radius * 2, radius * 2}, 0, CraterBrush(radius * 0.2f), false);
}
}

CombatExt::CombatExt(const CombatBag& bag)
{
    const PropertyBagGroup* weapon = PropertyBagGroupManager::Instance()->GetGroup(bag.weapon.c_str());
    if (weapon)
        mWeapon = weapon->FindBag<WeaponBag>();
    if (!mWeapon)
        dbWarningfAux(dbChannel("WdSt"), "There is no weapon '%s'", bag.weapon);
}

void CombatExt::SetTarget(uint32_t entity)
{
    mTarget = entity;
    mFramesToChase = 0;
}

void CombatExt::Update(World& world, Entity& self)
{
    if (mReload > 0)
        --mReload;
    if (!mTarget || !mWeapon)
        return;
    Entity* target = world.FindEntity(mTarget);
    if (!target || !target->IsAlive())
    {
        mTarget = 0;
        return;
    }

    MoveExt* move = self.CanMove() ? self.GetController()->Get<MoveExt>() : nullptr;
    const Flat::Vec way = Flat::Sub(Flat::Of(target->GetPosition()), Flat::Of(self.GetPosition()));
    const float length = Flat::Length(way);
    const float distance = length - target->GetRadius();
    if (distance > mWeapon->range)
    {
        if (!move)
            return;
        if (mFramesToChase > 0)
        {
            --mFramesToChase;
            return;
        }
        mFramesToChase = ChasePeriod;
        move->GoTo(world, self, Flat::Of(target->GetPosition()));
        return;
    }
    if (move)
    {
        if (distance <= mWeapon->range * ComfortRange)
            move->Stop();
        if (!move->IsMoving() && length > 0.01f)
            move->Face(Flat::Scale(way, 1 / length));
    }
    if (mReload == 0)
        Fire(world, self, *target);
}

void CombatExt::Fire(World& world, Entity& self, Entity& target)
{
    static const dca::Key fire = dca::GetKey("Fire");
    mReload = uint16_t(std::clamp(mWeapon->reload * float(World::FramesPerSecond), 1.0f, 60000.0f));
    if (world.GetSimManager().GetRandom().Unit() < mWeapon->accuracy)
        target.Damage(mWeapon->damage, &self);
    MakeCrater(world, Flat::Of(target.GetPosition()), mWeapon->craterRadius);
    if (EntityAnimator* animator = self.GetAnimator())
    {
        animator->SetEvent(fire);
        if (!mWeapon->fireAction.empty())
            animator->StartAction(dca::GetKey(mWeapon->fireAction), 0, 0, nullptr, false);
    }
}

void CombatExt::SaveState(ByteStreamAdapter& out) const
{
    out.WriteU32(mTarget);
    out.WriteU16(mReload);
    out.WriteU8(mFramesToChase);
}

void CombatExt::LoadState(ByteStreamAdapter& in)
{
    mTarget = in.ReadU32();
    mReload = in.ReadU16();
    mFramesToChase = in.ReadU8();
}
