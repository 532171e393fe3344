#include "renderanim/anim/MatrixAnim.h"

#include <cmath>
#include <stdexcept>

#include "kits/calc/Vector.h"
#include "kits/fault/Format.h"

namespace ra
{
MatrixAnim::MatrixAnim(const char* name, const Drive& drive) : mDrive(drive)
{
    if (!std::isnormal(Math::LengthSquared(drive.axis)) || !std::isfinite(drive.factor))
    {
        throw std::runtime_error(Fault::Format("Animation [%s] has an invalid axis or factor.", name));
    }
    mDrive.axis = Math::Normalize(drive.axis);
    SetName(name);
}

Dictionary::Key MatrixAnim::GetChannelKey(uint32_t channel) const
{
    return channel == 0 ? mDrive.channel : Dictionary::Key::INVALID;
}

const RunTimeStruct::TypeInfo* MatrixAnim::GetChannelType(uint32_t channel) const
{
    return channel == 0 ? RunTimeStruct::GetTypeInfo_Math_Matrix43f() : nullptr;
}

float MatrixAnim::SampleTransform(uint32_t channel, float, const AnimContext* context,
                                  TransformSample& value) const
{
    if (channel != 0 || !context)
    {
        return 0;
    }
    const float angle = context->GetVariable(mDrive.variable) * mDrive.factor;
    if (!std::isfinite(angle))
    {
        return 0;
    }
    value.rotation = Quaternion::Multiply(value.rotation, Quaternion::FromAxisAngle(mDrive.axis, angle));
    return 1;
}
}
