#pragma once

#include "kits/calc/Types.h"

namespace dca
{
class Context;
class Data;
}

/// Works out the revolutions, the gear and the load of a vehicle's engine, for the sounds that follow these
/// variables.
class EngineSound
{
public:
    static constexpr float DefaultMaxVelocity = 9;

    /// Reads "Velocity"; sets "engine_rpm", "sound_load" and, when it shifts, "engine_gear".
    void Update(const Math::Matrix43f& hull, float maxVelocity, dca::Data& data, dca::Context* context);

private:
    int mGear = 1;
};
