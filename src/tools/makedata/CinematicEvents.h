#pragma once

#include "tools/makedata/modeller/Value.h"

namespace NIS
{
class Channel;
}

/// Adds the events of a list, each { seconds, ... } as docs/cinematics.md has it for the channel's kind.
void AddCinematicEvents(NIS::Channel& channel, const Modeller::Value& events);

/// 0xRRGGBB.
MathPrim::PackedColour GetCinematicColour(const Modeller::Value& colour, float alpha = 1);
