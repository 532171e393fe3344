#include "mods/halvorn/MatchPlayer.h"

#include "kits/fault/Fault.h"

namespace Halvorn
{
static constexpr uint32_t DataChunk = dbChannel("HVNP");

void MatchPlayer::Update(World& world)
{
    Player::Update(world);
    if (HasForces())
        mWasArmed = true;
    else if (mWasArmed)
        Kill(uint32_t(PlayerResult::Killed));
}

void MatchPlayer::SaveExtra(Chunky& out)
{
    Player::SaveExtra(out);
    out.WriteDataChunk(DataChunk, 1);
    out.WriteBool(mWasArmed);
    out.PopChunk();
}

void MatchPlayer::LoadExtra(Chunky& in)
{
    Player::LoadExtra(in);
    in.ReadDataChunk(DataChunk, 1);
    mWasArmed = in.ReadBool();
    in.PopChunk();
}
}
