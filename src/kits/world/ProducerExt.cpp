#include <algorithm>

#include "kits/vault/Chunky.h"
#include "kits/world/Extensions.h"
#include "kits/world/Flat.h"
#include "kits/world/World.h"

ProducerExt::ProducerExt(const ProducerBag& bag) : mBag(&bag) {}

PropertyBagGroup* ProducerExt::GetSquadGroup(uint32_t index) const
{
    if (index >= mBag->squads.size())
    {
        return nullptr;
    }
    PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(mBag->squads[index].c_str());
    return group && group->IsUsable() && group->FindBag<SquadBag>() ? group : nullptr;
}

uint32_t ProducerExt::GetBuildFrames(uint32_t index) const
{
    const PropertyBagGroup* group = GetSquadGroup(index);
    const float seconds = group ? group->FindBag<SquadBag>()->buildSeconds : 0;
    return uint32_t(std::clamp(seconds * float(World::FramesPerSecond), 1.0f, 1e6f));
}

bool ProducerExt::Produce(Entity& self, uint32_t index)
{
    Player* owner = self.GetOwner();
    const PropertyBagGroup* group = GetSquadGroup(index);
    if (!owner || !group || mQueue.size() >= MaxQueue || index > 255)
    {
        return false;
    }
    const float cost = float(group->FindBag<SquadBag>()->cost);
    if (owner->GetResource(0) < cost)
    {
        return false;
    }
    owner->AddResource(0, -cost);
    mQueue.push_back(uint8_t(index));
    return true;
}

bool ProducerExt::Cancel(Entity& self, uint32_t place)
{
    if (place >= mQueue.size())
    {
        return false;
    }
    const PropertyBagGroup* group = GetSquadGroup(mQueue[place]);
    if (self.GetOwner() && group)
    {
        self.GetOwner()->AddResource(0, float(group->FindBag<SquadBag>()->cost));
    }
    mQueue.erase(mQueue.begin() + long(place));
    if (place == 0)
    {
        mFrames = 0;
    }
    return true;
}

void ProducerExt::SetRallyPoint(Math::Vector2f place)
{
    mHasRallyPoint = true;
    mRallyPoint = place;
}

float ProducerExt::GetProgress() const
{
    return mQueue.empty() ? 0 : std::min(1.0f, float(mFrames) / float(GetBuildFrames(mQueue.front())));
}

void ProducerExt::Update(World& world, Entity& self)
{
    if (mQueue.empty() || !self.IsAlive() || ++mFrames < GetBuildFrames(mQueue.front()))
    {
        return;
    }
    PropertyBagGroup* group = GetSquadGroup(mQueue.front());
    mQueue.erase(mQueue.begin());
    mFrames = 0;

    // The door is on the side of the rally point, else in front.
    const Flat::Vec place = Flat::Of(self.GetPosition());
    const Flat::Vec front = Flat::Of(self.GetTransform().row[2]);
    const Flat::Vec door = mHasRallyPoint ? Flat::Normalised(Flat::Sub(mRallyPoint, place), front) : front;
    Squad* squad = world.SpawnSquad(group, self.GetOwner(),
                                    Flat::Add(place, Flat::Scale(door, self.GetRadius() + 3)), door);
    if (squad && mHasRallyPoint && squad->GetController())
    {
        squad->GetController()->GetOrders().Give({Order::AttackMove, mRallyPoint, 0}, false);
    }
}

void ProducerExt::SaveState(ByteStreamAdapter& out) const
{
    out.WriteU32(uint32_t(mQueue.size()));
    out.WriteArray(mQueue.data(), mQueue.size());
    out.WriteU32(mFrames);
    out.WriteBool(mHasRallyPoint);
    out.WriteF32(mRallyPoint.x);
    out.WriteF32(mRallyPoint.y);
}

void ProducerExt::LoadState(ByteStreamAdapter& in)
{
    mQueue.resize(in.ReadCount(1));
    in.ReadArray(mQueue.data(), mQueue.size());
    mFrames = in.ReadU32();
    mHasRallyPoint = in.ReadBool();
    mRallyPoint.x = in.ReadF32();
    mRallyPoint.y = in.ReadF32();
    if (!Flat::IsFinite(mRallyPoint))
    {
        throw Chunky::Exception("a rally point that does not exist", Chunky::Exception::BadData);
    }
}
