#include <algorithm>

#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/UnitGrid.h"
#include "kits/world/World.h"

namespace
{
constexpr uint32_t LookPeriod = 4; // frames; all times count in steps of it

uint32_t ToFrames(float seconds)
{
    return uint32_t(std::clamp(seconds * float(World::FramesPerSecond), 1.0f, 1e6f));
}
}

const CaptureExt* CaptureExt::Find(const Entity& entity)
{
    const PropertyBagGroup* blueprint = entity.GetBlueprint();
    const bool isOne = blueprint && blueprint->FindBag<CaptureBag>() && entity.GetController();
    return isOne ? entity.GetController()->Get<CaptureExt>() : nullptr;
}

CaptureExt::CaptureExt(const CaptureBag& bag) : mBag(&bag) {}

float CaptureExt::GetProgress() const
{
    return std::min(1.0f, float(mFrames) / float(ToFrames(mBag->seconds)));
}

void CaptureExt::Pay(Entity& self)
{
    mIncomeFrames += LookPeriod;
    if (mIncomeFrames < ToFrames(mBag->incomeSeconds))
    {
        return;
    }
    mIncomeFrames = 0;
    self.GetOwner()->AddResource(0, mBag->income);
}

void CaptureExt::Update(World& world, Entity& self)
{
    if ((world.GetCurrentFrame() + self.GetID()) % LookPeriod != 0)
    {
        return;
    }
    if (self.GetOwner() && mBag->income != 0)
    {
        Pay(self);
    }

    const Flat::Vec place = Flat::Of(self.GetPosition());
    const Player* first = nullptr; // of those who stand here, the one with the lowest id
    bool disputed = false, capturerIsHere = false;
    world.GetUnitGrid().ForEachNear(place, mBag->radius, [&](const UnitGrid::Unit& unit) {
        if (!unit.moves || !unit.owner ||
            Flat::LengthSq(Flat::Sub(unit.place, place)) > mBag->radius * mBag->radius)
        {
            return;
        }
        disputed |= first && first->GetTeam() != unit.team;
        capturerIsHere |= unit.owner->GetID() == mCapturer;
        if (!first || unit.owner->GetID() < first->GetID())
        {
            first = unit.owner;
        }
    });
    if (disputed)
    {
        return;
    }
    if (!first || (self.GetOwner() && self.GetOwner()->GetTeam() == first->GetTeam()))
    {
        mCapturer = 0;
        mFrames = 0;
        return;
    }
    if (!capturerIsHere)
    {
        // An ally goes on with what he began.
        const Player* before = world.GetPlayerManager().GetPlayerFromID(mCapturer);
        if (!before || before->GetTeam() != first->GetTeam())
        {
            mFrames = 0;
        }
        mCapturer = first->GetID();
    }
    mFrames += LookPeriod;
    if (mFrames < ToFrames(mBag->seconds))
    {
        return;
    }
    if (Player* owner = world.GetPlayerManager().GetPlayerFromID(mCapturer))
    {
        owner->AddEntity(&self);
    }
    mCapturer = 0;
    mFrames = 0;
    mIncomeFrames = 0;
}

void CaptureExt::SaveState(ByteStreamAdapter& out) const
{
    out.WriteU32(mCapturer);
    out.WriteU32(mFrames);
    out.WriteU32(mIncomeFrames);
}

void CaptureExt::LoadState(ByteStreamAdapter& in)
{
    mCapturer = in.ReadU32();
    mFrames = in.ReadU32();
    mIncomeFrames = in.ReadU32();
}
