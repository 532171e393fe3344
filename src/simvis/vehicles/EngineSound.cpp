#include "simvis/vehicles/EngineSound.h"

#include <algorithm>
#include <cmath>

#include "dca/Data.h"
#include "kits/calc/Vector.h"

void EngineSound::Update(const Math::Matrix43f& hull, float maxVelocity, dca::Data& data,
                         dca::Context* context)
{
    static const dca::Key velocityKey = dca::GetKey("Velocity"), rpmKey = dca::GetKey("engine_rpm"),
                          loadKey = dca::GetKey("sound_load"), gearKey = dca::GetKey("engine_gear");
    constexpr float rpmAtFullSpeed[] = {10000, 5000}, rpmLostUphill[] = {1000, 500}; // by gear
    constexpr float idleRpm = 200, shiftUpRpm = 5000, shiftDownRpm = 2000;

    const float speed = maxVelocity > 0 ? data.GetVariable(velocityKey) / maxVelocity : 0;
    const Math::Vector3f& forward = hull.row[2];
    const float pitch = std::atan2(forward.y, std::hypot(forward.x, forward.z)) / Math::HalfPi;
    const float rpm = std::max(rpmAtFullSpeed[mGear - 1] * speed - rpmLostUphill[mGear - 1] * pitch, idleRpm);
    const int gear = rpm > shiftUpRpm ? 2 : rpm < shiftDownRpm ? 1 : mGear;

    data.SetVariable(rpmKey, rpm, context);
    data.SetVariable(loadKey, pitch, context);
    if (std::exchange(mGear, gear) != gear)
    {
        data.SetVariable(gearKey, float(gear), context);
    }
}
