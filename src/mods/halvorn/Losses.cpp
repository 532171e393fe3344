#include "mods/halvorn/Losses.h"

#include "kits/fault/Fault.h"

namespace Halvorn
{
static constexpr uint32_t DataChunk = dbChannel("HVNL");

void Losses::Update(const World& world, const Player& viewer)
{
    if (std::exchange(mFrame, world.GetCurrentFrame()) == world.GetCurrentFrame())
    {
        return;
    }
    for (const Known& known : mAlive)
    {
        const Squad* squad = world.FindSquad(known.squad);
        if (!squad || squad->Empty())
        {
            ++(known.isEnemy ? mTheirs : mOurs);
        }
    }
    mAlive.clear();
    for (const Squad* squad : world.GetSquads())
    {
        if (squad->GetOwner() && !squad->Empty())
        {
            mAlive.push_back({squad->GetID(), world.AreEnemies(&viewer, squad->GetOwner())});
        }
    }
}

void Losses::Save(Chunky& out) const
{
    out.WriteDataChunk(DataChunk, 1);
    out.WriteI32(mOurs);
    out.WriteI32(mTheirs);
    out.PopChunk();
}

void Losses::Load(Chunky& in)
{
    Clear();
    if (!in.ScanNextChunk(Chunky::DataChunk, DataChunk))
    {
        return;
    }
    in.ReadDataChunk(DataChunk, 1);
    mOurs = in.ReadI32();
    mTheirs = in.ReadI32();
    in.PopChunk();
}
}
