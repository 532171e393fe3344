#pragma once

#include "kits/pack/Commands.h"

class Chunky;

namespace NIS
{
/// What a property holds. Any other code has no value.
enum PropertyType : int32_t
{
    FloatProperty = 0,
    IntProperty = 1,
    ColourProperty = 2,
    StringProperty = 3,
    SecondStringProperty = 4,
    SphereProperty = 5,
    ThirdStringProperty = 6
};

/// Appends.
void ReadCommandList(CommandList& commands, Chunky& in);

/// A value that isn't of its property's type is a fatal error.
void WriteCommandList(const CommandList& commands, Chunky& out);
}
