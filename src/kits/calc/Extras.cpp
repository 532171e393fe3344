#include "kits/calc/Extras.h"

#include "kits/calc/ByteBuffer.h"
#include "kits/calc/Camera.h"
#include "kits/calc/Exact.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/SmallArray.h"
#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"

#include <algorithm>

using Math::Vector3f;

void RungeKutta4Step(ODEDerivative& system, float t0, float t1, std::span<const float> state,
                     std::span<float> out)
{
    constexpr uint32_t inlineSize = 18; // a rigid body's state
    const auto size = uint32_t(state.size());
    const float step = t1 - t0, middle = t0 + step / 2;

    SmallArray<float, inlineSize> start, derivative, sum;
    start.Resize(size);
    derivative.Resize(size);
    sum.Resize(size);
    std::copy(state.begin(), state.end(), start.begin());
    std::copy(state.begin(), state.end(), sum.begin());

    // each evaluation moves the start by a share of its step and adds its weight to the sum
    const auto evaluate = [&](float time, std::span<const float> at, float share, float weight) {
        system.Evaluate(time, at, {derivative.begin(), size});
        for (uint32_t i = 0; i < size; ++i)
        {
            const float change = step * derivative[i];
            out[i] = start[i] + share * change;
            sum[i] += weight * change;
        }
    };
    evaluate(t0, {start.begin(), size}, 0.5f, 0.16666667f);
    evaluate(middle, out, 0.5f, 0.33333334f);
    evaluate(middle, out, 1, 0.33333334f);
    evaluate(t1, out, 0, 0.16666667f);
    std::copy(sum.begin(), sum.end(), out.begin());
}

Math::Vector4f Vector4Scale(const Math::Vector4f& v, float factor)
{
    return v * factor;
}

float ClampedDot2D(const Math::Vector2f& a, const Math::Vector2f& b)
{
    return std::clamp(Math::Dot(a, b), -1.0f, 1.0f);
}

bool FloatBoundTest(float bound, float value)
{
    return !(value < -bound);
}

double MathLog(float x)
{
    return Calc::Log(x);
}

bool Vec3fList::Read(ByteReader& reader, std::vector<Vector3f>& list)
{
    ByteReader ahead = reader;
    uint32_t count = 0;
    if (!ahead.ReadU32(count) || count > ahead.GetRemaining() / 12)
    {
        return false;
    }
    list.resize(count);
    for (Vector3f& v : list)
    {
        ahead.ReadFloat(v.x);
        ahead.ReadFloat(v.y);
        ahead.ReadFloat(v.z);
    }
    reader = ahead;
    return true;
}

void Vec3fList::Write(ByteWriter& writer, std::span<const Vector3f> list)
{
    writer.WriteU32(uint32_t(list.size()));
    for (const Vector3f& v : list)
    {
        writer.WriteFloat(v.x);
        writer.WriteFloat(v.y);
        writer.WriteFloat(v.z);
    }
}

namespace MathPrim
{
Math::Matrix3f BasisFromDirection(const Vector3f& target, const Vector3f& origin, const Vector3f& up)
{
    return Matrix3::LookAt(target, origin, up);
}

Math::Matrix43f LookAtBasis(const Vector3f& target, const Vector3f& eye, const Vector3f& up)
{
    return Matrix43::LookAt(eye, target, up);
}

bool IsValidRotation(const Math::Matrix3f& m)
{
    return HasUnitRows3(m);
}

bool IsValidRotation(const Math::Matrix43f& m)
{
    return HasUnitRows3(m);
}

bool OverlapBoxBox(const OBBf& a, const OBBf& b)
{
    return IntersectObbObb(a, b);
}

bool IntersectsRect(const Spheref& sphere, const Frustum& frustum)
{
    return frustum.IntersectsSphere(sphere);
}

Vector3f ProjectPoint(const Camera& camera, const Vector3f& p)
{
    Vector3f projected;
    camera.WorldToNdc(p, projected);
    return projected;
}

float ClipFraction(const OBBf& box, const Camera& camera)
{
    return Camera::ScreenCoverage(camera, box);
}
}

Math::Matrix43f Matrix43::FrameFromDirection(const Vector3f& direction)
{
    return Make(Matrix3::FromAxisY(direction), {0, 0, 0});
}

Math::Matrix43f Matrix43::FromDirection(const Vector3f& direction)
{
    return Make(Matrix3::FromAxisYAlt(direction), {0, 0, 0});
}

Math::Quaternionf Quaternion::FromCameraRotation(const MathPrim::Camera& camera)
{
    return MathPrim::QuaternionFromMatrix4(camera.transform);
}

void SplitOnWhitespace(std::vector<std::u16string>& words, std::u16string_view text)
{
    SplitWords(text, words);
}
