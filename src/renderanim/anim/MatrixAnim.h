#pragma once

#include "renderanim/anim/Anim.h"

namespace ra
{
/// Turns one bone by a variable of the object, as a turret or a barrel does. It has no duration; play it in a
/// loop.
class MatrixAnim : public Anim
{
public:
    struct Drive
    {
        Dictionary::Key channel; // "bone:NAME"
        dca::Key variable;
        Math::Vector3f axis{0, 1, 0}; // in the bone's own space
        float factor = 1;             // radians for each unit of the variable
    };

    /// Throws std::runtime_error for an axis without direction and for numbers that are not finite.
    MatrixAnim(const char* name, const Drive& drive);

    const Drive& GetDrive() const { return mDrive; }

    float GetDuration() const override { return 0; }
    uint32_t GetChannelCount() const override { return 1; }
    Dictionary::Key GetChannelKey(uint32_t channel) const override;
    const RunTimeStruct::TypeInfo* GetChannelType(uint32_t channel) const override;
    float SampleTransform(uint32_t channel, float time, const AnimContext* context,
                          TransformSample& value) const override;
    bool UsesContext() const override { return true; }

private:
    Drive mDrive;
};
}
