#pragma once

#include "kits/calc/Types.h"
#include "kits/fault/Format.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

class ByteReader;
class ByteWriter;

namespace MathPrim
{
class Camera;
struct Frustum;
}

/// A system whose state changes by a known rate.
class ODEDerivative
{
public:
    virtual ~ODEDerivative() = default;

    /// Writes how fast each element of the state changes at that time.
    virtual void Evaluate(float time, std::span<const float> state, std::span<float> derivative) = 0;
};

/// Carries a state from t0 to t1 by one fourth-order step, with four evaluations. The output has the size of
/// the state and may be the state itself. States of up to 18 elements need no memory.
void RungeKutta4Step(ODEDerivative& system, float t0, float t1, std::span<const float> state,
                     std::span<float> out);

[[nodiscard]] Math::Vector4f Vector4Scale(const Math::Vector4f& v, float factor);

/// Dot product of two unit vectors, kept within -1 and 1.
float ClampedDot2D(const Math::Vector2f& a, const Math::Vector2f& b);

/// Whether the value is not below -bound; also true for not-a-number.
bool FloatBoundTest(float bound, float value);

/// Natural logarithm.
double MathLog(float x);

/// A 32-bit count, then three floats for each vector.
namespace Vec3fList
{
/// False, and the list untouched, when the count promises more than there is.
bool Read(ByteReader& reader, std::vector<Math::Vector3f>& list);
void Write(ByteWriter& writer, std::span<const Math::Vector3f> list);
}

namespace MathPrim
{
/// Row 2 points from the origin to the target, row 0 is at right angles to up.
[[nodiscard]] Math::Matrix3f BasisFromDirection(const Math::Vector3f& target, const Math::Vector3f& origin,
                                                const Math::Vector3f& up);

/// Matrix43::LookAt with the target first.
[[nodiscard]] Math::Matrix43f LookAtBasis(const Math::Vector3f& target, const Math::Vector3f& eye,
                                          const Math::Vector3f& up);

/// All rows of unit length. Whether they stand at right angles is for IsOrthonormalBasis to say.
bool IsValidRotation(const Math::Matrix3f& m);
bool IsValidRotation(const Math::Matrix43f& m);

bool OverlapBoxBox(const OBBf& a, const OBBf& b);
bool IntersectsRect(const Spheref& sphere, const Frustum& frustum);

/// To the screen, as Camera::WorldToNdc.
[[nodiscard]] Math::Vector3f ProjectPoint(const Camera& camera, const Math::Vector3f& p);

/// Share of the screen that the box covers, as Camera::ScreenCoverage.
float ClipFraction(const OBBf& box, const Camera& camera);
}

namespace Matrix43
{
/// Without translation; the direction becomes the y axis. The two differ by half a turn near the vertical.
[[nodiscard]] Math::Matrix43f FrameFromDirection(const Math::Vector3f& direction);
[[nodiscard]] Math::Matrix43f FromDirection(const Math::Vector3f& direction);
}

namespace Quaternion
{
[[nodiscard]] Math::Quaternionf FromCameraRotation(const MathPrim::Camera& camera);
}

/// Appends the words of a text.
void SplitOnWhitespace(std::vector<std::u16string>& words, std::u16string_view text);

template<class... A> [[nodiscard]] std::string FormatTemp(std::string_view format, const A&... args)
{
    return Fault::Format(format, args...);
}
