#include "mods/halvorn/Losses.h"

#include "kits/fault/Fault.h"
#include "mods/halvorn/MatchPlayer.h"

namespace Halvorn
{
namespace
{
constexpr uint32_t DataChunk = dbChannel("HVNL"), Version = 2;
}

void Losses::Update(World& world, const Player& viewer)
{
    if (std::exchange(mFrame, world.GetCurrentFrame()) == world.GetCurrentFrame())
    {
        return;
    }
    mFirstFrame = mFirstFrame == None ? mFrame : mFirstFrame;
    for (const Known& known : mAlive)
    {
        const Squad* squad = world.FindSquad(known.squad);
        const Player* owner = world.GetPlayerManager().GetPlayerFromID(known.owner);
        const bool hasLeft = owner && MatchPlayer::HasLeft(*owner); // his troops are gone with him
        if ((!squad || squad->Empty()) && !hasLeft)
        {
            ++(known.isEnemy ? mTheirs : mOurs);
        }
    }
    mAlive.clear();
    for (const Squad* squad : world.GetSquads())
    {
        if (squad->GetOwner() && !squad->Empty())
        {
            mAlive.push_back(
                {squad->GetID(), squad->GetOwner()->GetID(), world.AreEnemies(&viewer, squad->GetOwner())});
        }
    }
}

int Losses::GetSeconds(const World& world) const
{
    return mFirstFrame == None ? 0 : int((world.GetCurrentFrame() - mFirstFrame) / World::FramesPerSecond);
}

void Losses::Save(Chunky& out) const
{
    out.WriteDataChunk(DataChunk, Version);
    out.WriteI32(mOurs);
    out.WriteI32(mTheirs);
    out.WriteU32(mFirstFrame);
    out.PopChunk();
}

void Losses::Load(Chunky& in)
{
    Clear();
    mFirstFrame = 0; // older saved games don't tell it
    if (!in.ScanNextChunk(Chunky::DataChunk, DataChunk))
    {
        return;
    }
    const uint32_t version = in.ReadDataChunk(DataChunk, Version).GetVersion();
    mOurs = in.ReadI32();
    mTheirs = in.ReadI32();
    mFirstFrame = version < 2 ? 0 : in.ReadU32();
    in.PopChunk();
}
}
