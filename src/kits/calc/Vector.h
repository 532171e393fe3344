#pragma once

#include "kits/calc/Types.h"

#include <cmath>
#include <cstddef>

/// Operations on the values of kits/calc/Types.h. Nothing here fails, allocates or keeps state. Sines,
/// cosines and arc functions are those of kits/calc/Exact.h, so that the simulation may use all of it.
namespace Math
{
inline constexpr float Pi = 3.14159265f;
inline constexpr float TwoPi = 6.2831855f;
inline constexpr float HalfPi = 1.57079633f;

inline Vector2f operator+(const Vector2f& a, const Vector2f& b)
{
    return {a.x + b.x, a.y + b.y};
}
inline Vector2f operator-(const Vector2f& a, const Vector2f& b)
{
    return {a.x - b.x, a.y - b.y};
}
inline Vector2f operator-(const Vector2f& a)
{
    return {-a.x, -a.y};
}
inline Vector2f operator*(const Vector2f& a, float s)
{
    return {a.x * s, a.y * s};
}
inline Vector2f operator*(float s, const Vector2f& a)
{
    return a * s;
}
inline Vector2f operator/(const Vector2f& a, float s)
{
    return {a.x / s, a.y / s};
}
inline Vector2f& operator+=(Vector2f& a, const Vector2f& b)
{
    return a = a + b;
}
inline Vector2f& operator-=(Vector2f& a, const Vector2f& b)
{
    return a = a - b;
}
inline Vector2f& operator*=(Vector2f& a, float s)
{
    return a = a * s;
}

inline Vector3f operator+(const Vector3f& a, const Vector3f& b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline Vector3f operator-(const Vector3f& a, const Vector3f& b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline Vector3f operator-(const Vector3f& a)
{
    return {-a.x, -a.y, -a.z};
}
inline Vector3f operator*(const Vector3f& a, float s)
{
    return {a.x * s, a.y * s, a.z * s};
}
inline Vector3f operator*(float s, const Vector3f& a)
{
    return a * s;
}
inline Vector3f operator/(const Vector3f& a, float s)
{
    return {a.x / s, a.y / s, a.z / s};
}
inline Vector3f& operator+=(Vector3f& a, const Vector3f& b)
{
    return a = a + b;
}
inline Vector3f& operator-=(Vector3f& a, const Vector3f& b)
{
    return a = a - b;
}
inline Vector3f& operator*=(Vector3f& a, float s)
{
    return a = a * s;
}

inline Vector4f operator+(const Vector4f& a, const Vector4f& b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
inline Vector4f operator*(const Vector4f& a, float s)
{
    return {a.x * s, a.y * s, a.z * s, a.w * s};
}

inline float Dot(const Vector2f& a, const Vector2f& b)
{
    return a.x * b.x + a.y * b.y;
}
inline float Dot(const Vector3f& a, const Vector3f& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline float Dot(const Quaternionf& a, const Quaternionf& b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}

/// Positive when b lies counter-clockwise of a.
inline float Cross(const Vector2f& a, const Vector2f& b)
{
    return a.x * b.y - a.y * b.x;
}
inline Vector3f Cross(const Vector3f& a, const Vector3f& b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

inline float LengthSquared(const Vector2f& a)
{
    return Dot(a, a);
}
inline float LengthSquared(const Vector3f& a)
{
    return Dot(a, a);
}
inline float Length(const Vector2f& a)
{
    return std::sqrt(Dot(a, a));
}
inline float Length(const Vector3f& a)
{
    return std::sqrt(Dot(a, a));
}

/// A zero vector stays zero.
inline Vector2f Normalize(const Vector2f& a)
{
    const float length = Length(a);
    return length > 0 ? a / length : a;
}
inline Vector3f Normalize(const Vector3f& a)
{
    const float length = Length(a);
    return length > 0 ? a / length : a;
}

/// A direction through a matrix.
inline Vector3f operator*(const Vector3f& v, const Matrix3f& m)
{
    return v.x * m.row[0] + v.y * m.row[1] + v.z * m.row[2];
}

inline Matrix3f operator*(const Matrix3f& a, const Matrix3f& b)
{
    return {{a.row[0] * b, a.row[1] * b, a.row[2] * b}};
}

/// Affine transforms.
inline Matrix43f operator*(const Matrix43f& a, const Matrix43f& b)
{
    const Matrix3f linear{{b.row[0], b.row[1], b.row[2]}};
    return {{a.row[0] * linear, a.row[1] * linear, a.row[2] * linear, a.row[3] * linear + b.row[3]}};
}

inline Vector4f operator*(const Vector4f& v, const Matrix4f& m)
{
    return m.row[0] * v.x + m.row[1] * v.y + m.row[2] * v.z + m.row[3] * v.w;
}

inline Matrix4f operator*(const Matrix4f& a, const Matrix4f& b)
{
    return {{a.row[0] * b, a.row[1] * b, a.row[2] * b, a.row[3] * b}};
}

float Atan2f(float y, float x);

/// 1 / sqrt(x) to about 5e-6. Finite for 0, so that a zero vector scaled by it stays zero.
float FastInvSqrt(float x);
}

namespace MathPrim
{
inline float Sqrtf(float x)
{
    return std::sqrt(x);
}
float Sinf(float angle);
float Cosf(float angle);
float Acosf(float x);

/// Mind the order. A minimum above the maximum wins.
inline float ClampMinMax(float value, float maximum, float minimum)
{
    const float capped = value < maximum ? value : maximum;
    return capped > minimum ? capped : minimum;
}

inline float Lerpf(float from, float to, float t)
{
    return (1 - t) * from + t * to;
}

/// Carries a point; in the 4x4 form without a division by w.
[[nodiscard]] inline Math::Vector3f TransformPoint(const Math::Vector3f& p, const Math::Matrix43f& m)
{
    return p.x * m.row[0] + p.y * m.row[1] + p.z * m.row[2] + m.row[3];
}
[[nodiscard]] inline Math::Vector3f TransformPoint44(const Math::Vector3f& p, const Math::Matrix4f& m)
{
    const Math::Vector4f r = Math::Vector4f{p.x, p.y, p.z, 1} * m;
    return {r.x, r.y, r.z};
}

/// Carries a direction: the translation has no part in it.
[[nodiscard]] inline Math::Vector3f RotateVector(const Math::Vector3f& v, const Math::Matrix3f& m)
{
    return v * m;
}
[[nodiscard]] inline Math::Vector3f RotateVector(const Math::Vector3f& v, const Math::Matrix43f& m)
{
    return v.x * m.row[0] + v.y * m.row[1] + v.z * m.row[2];
}

/// The quaternion is of unit length.
[[nodiscard]] Math::Vector3f RotateByQuaternion(const Math::Vector3f& v, const Math::Quaternionf& q);

/// Components below 1e-15 become 0; a vector shorter than that becomes the x axis.
[[nodiscard]] Math::Vector3f NormalizeSnapped(const Math::Vector3f& v);

// Checks of transforms that were loaded or computed. Unit length and right angles are taken to within 2e-6.
bool HasNoTinyComponent(const Math::Vector3f& v); // none but 0 within 1e-18 of 0
bool IsUnitLength(const Math::Vector3f& v);
bool HasUnitRows3(const Math::Matrix3f& m);
bool HasUnitRows3(const Math::Matrix43f& m);
bool HasUnitRows4(const Math::Matrix4f& m);
bool IsOrthonormalBasis(const Math::Vector3f& a, const Math::Vector3f& b, const Math::Vector3f& c);
bool IsRotation3(const Math::Matrix3f& m);
bool IsRotation3(const Math::Matrix43f& m);
bool IsRotation4(const Math::Matrix4f& m);

// Quaternion of a rotation matrix.
[[nodiscard]] Math::Quaternionf QuaternionFromMatrix3(const Math::Matrix3f& m);
[[nodiscard]] Math::Quaternionf QuaternionFromMatrix(const Math::Matrix43f& m);
[[nodiscard]] Math::Quaternionf QuaternionFromMatrix4(const Math::Matrix4f& m);
}

enum FloatCheck
{
    FloatCheckFinite = 2,
    FloatCheckNormal = 4 // refuses denormals, not zero
};

/// Never true for not-a-number.
bool IsValidFloat(float value, int checks);
bool IsValidFloatArray(const float* values, size_t count, int checks);

/// Into [0, 2 pi).
float WrapAngle(float angle);

/// The smaller angle between two headings, in [0, pi].
float AngleDistance(float a, float b);

bool IsCounterClockwise2D(const Math::Vector2f& a, const Math::Vector2f& b);

/// From a to b, both of unit length, counter-clockwise or clockwise, in [0, 2 pi].
float SignedAngle2D(const Math::Vector2f& a, const Math::Vector2f& b);
float ClockwiseAngle2D(const Math::Vector2f& a, const Math::Vector2f& b);

// Make... and From... functions return a new matrix. Rotate..., Scale and Translate... change the one they
// are given: they append their transform to it. Rotations turn x towards y, y towards z and z towards x.

namespace Matrix3
{
[[nodiscard]] Math::Matrix3f FromScale(const Math::Vector3f& scale);
[[nodiscard]] Math::Matrix3f RotationX(float angle);
[[nodiscard]] Math::Matrix3f RotationY(float angle);
[[nodiscard]] Math::Matrix3f RotationZ(float angle);
[[nodiscard]] Math::Matrix3f FromQuaternion(const Math::Quaternionf& q);

/// The axis is used as given; a rotation comes of a unit axis.
[[nodiscard]] Math::Matrix3f FromAxisAngle(const Math::Vector3f& axis, float angle);

/// The upper left part.
[[nodiscard]] Math::Matrix3f FromMatrix4(const Math::Matrix4f& m);

/// The axis rows without the translation.
[[nodiscard]] Math::Matrix3f FromMatrix43(const Math::Matrix43f& m);

/// a := a*b
void Multiply(Math::Matrix3f& a, const Math::Matrix3f& b);
void RotateX(Math::Matrix3f& m, float angle);
void RotateY(Math::Matrix3f& m, float angle);
void RotateZ(Math::Matrix3f& m, float angle);

/// v*m
[[nodiscard]] Math::Vector3f Transform(const Math::Matrix3f& m, const Math::Vector3f& v);

/// Not finite for a singular matrix.
[[nodiscard]] Math::Matrix3f Inverse(const Math::Matrix3f& m);

/// Keeps the direction of row 1.
[[nodiscard]] Math::Matrix3f Orthonormalize(const Math::Matrix3f& m);
Math::Matrix3f& OrthonormalizeInPlace(Math::Matrix3f& m);

/// A basis around a direction of any length, which becomes row 2.
[[nodiscard]] Math::Matrix3f FromDirection(const Math::Vector3f& direction);

/// The direction becomes row 1. The two differ by half a turn near the y axis.
[[nodiscard]] Math::Matrix3f FromAxisY(const Math::Vector3f& direction);
[[nodiscard]] Math::Matrix3f FromAxisYAlt(const Math::Vector3f& direction);

/// The direction becomes row 0. The only basis here that is mirrored.
[[nodiscard]] Math::Matrix3f FromAxisX(const Math::Vector3f& direction);

/// Row 2 looks from the origin to the target. Up may not be parallel to it.
[[nodiscard]] Math::Matrix3f LookAt(const Math::Vector3f& target, const Math::Vector3f& origin,
                                    const Math::Vector3f& up);
}

namespace Matrix43
{
[[nodiscard]] Math::Matrix43f Make(const Math::Matrix3f& linear, const Math::Vector3f& translation);
[[nodiscard]] Math::Matrix43f MakeScale(const Math::Vector3f& scale);
[[nodiscard]] Math::Matrix43f FromTranslation(const Math::Vector3f& translation);
[[nodiscard]] Math::Matrix43f RotationX(float angle);
[[nodiscard]] Math::Matrix43f RotationY(float angle);
[[nodiscard]] Math::Matrix43f RotationZ(float angle);
[[nodiscard]] Math::Matrix43f FromQuaternionTranslation(const Math::Quaternionf& q, const Math::Vector3f& t);

/// Leaves column 3 out.
[[nodiscard]] Math::Matrix43f FromMatrix4(const Math::Matrix4f& m);

void SetTranslation(Math::Matrix43f& m, const Math::Vector3f& translation);

/// Applies the first, then the second.
[[nodiscard]] Math::Matrix43f Multiply(const Math::Matrix43f& first, const Math::Matrix43f& second);

/// Multiplies the axis rows alone; the translation is not turned.
[[nodiscard]] Math::Matrix43f MultiplyLinear(const Math::Matrix43f& m, const Math::Matrix3f& r);

/// About the parent's origin: the translation turns too.
void RotateX(Math::Matrix43f& m, float angle);
void RotateY(Math::Matrix43f& m, float angle);
void RotateZ(Math::Matrix43f& m, float angle);

/// On the spot: the translation is kept.
void RotateLinearY(Math::Matrix43f& m, float angle);

/// Scales the translation too.
void Scale(Math::Matrix43f& m, const Math::Vector3f& scale);

/// A move along the transform's own axes.
void TranslateLocal(Math::Matrix43f& m, const Math::Vector3f& move);

[[nodiscard]] Math::Matrix43f InvertAffine(const Math::Matrix43f& m);

/// The axis rows; the translation is kept.
Math::Matrix43f& Orthonormalize(Math::Matrix43f& m);

/// Stands at the eye with row 2 towards the target. An up parallel to that is replaced.
[[nodiscard]] Math::Matrix43f LookAt(const Math::Vector3f& eye, const Math::Vector3f& target,
                                     const Math::Vector3f& up);
}

namespace Matrix4
{
[[nodiscard]] Math::Matrix4f Make(const Math::Matrix3f& linear, const Math::Vector3f& translation);
[[nodiscard]] Math::Matrix4f FromMatrix43(const Math::Matrix43f& m);
[[nodiscard]] Math::Matrix4f FromScale(const Math::Vector3f& scale);
[[nodiscard]] Math::Matrix4f FromTranslation(const Math::Vector3f& translation);
[[nodiscard]] Math::Matrix4f RotationX(float angle);
[[nodiscard]] Math::Matrix4f RotationY(float angle);
[[nodiscard]] Math::Matrix4f RotationZ(float angle);
[[nodiscard]] Math::Matrix4f FromQuaternionTranslation(const Math::Quaternionf& q, const Math::Vector3f& t);

/// a := a*b
void Multiply(Math::Matrix4f& a, const Math::Matrix4f& b);

/// Applies the first, taken as affine, then the second.
[[nodiscard]] Math::Matrix4f MultiplyBy43(const Math::Matrix4f& first, const Math::Matrix43f& second);

void RotateX(Math::Matrix4f& m, float angle);
void RotateY(Math::Matrix4f& m, float angle);
void RotateZ(Math::Matrix4f& m, float angle);
void Scale(Math::Matrix4f& m, const Math::Vector3f& scale);

/// Column 3 is taken as (0, 0, 0, 1).
[[nodiscard]] Math::Matrix4f InvertAffine(const Math::Matrix4f& m);
}

namespace Quaternion
{
/// A unit axis is expected.
[[nodiscard]] Math::Quaternionf FromAxisAngle(const Math::Vector3f& axis, float angle);

/// Hamilton product.
[[nodiscard]] Math::Quaternionf Multiply(const Math::Quaternionf& a, const Math::Quaternionf& b);

/// The rotation d with a*d = b, with its sign turned: -(conjugate(a)*b).
[[nodiscard]] Math::Quaternionf Difference(const Math::Quaternionf& a, const Math::Quaternionf& b);

/// A zero quaternion stays zero.
void Normalize(Math::Quaternionf& q);

// All interpolate along the shorter arc, from at t = 0, to at t = 1.

/// Spherical. Does not normalise.
[[nodiscard]] Math::Quaternionf Slerp(const Math::Quaternionf& from, const Math::Quaternionf& to, float t);

/// Spherical where the dot product of both lies below the threshold, else linear and normalised.
[[nodiscard]] Math::Quaternionf SlerpThreshold(const Math::Quaternionf& from, const Math::Quaternionf& to,
                                               float t, float threshold);

/// Linear and normalised.
[[nodiscard]] Math::Quaternionf Nlerp(const Math::Quaternionf& from, const Math::Quaternionf& to, float t);

/// The share t of a rotation.
[[nodiscard]] Math::Quaternionf SlerpFromIdentity(const Math::Quaternionf& q, float t);
}
