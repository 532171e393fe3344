#include "kits/calc/Vector.h"

#include "kits/calc/Exact.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cstdint>

using Math::Matrix3f;
using Math::Matrix43f;
using Math::Matrix4f;
using Math::Quaternionf;
using Math::Vector2f;
using Math::Vector3f;

namespace
{
constexpr float UnitTolerance = 2e-6f;

constexpr Vector3f AxisX{1, 0, 0}, AxisY{0, 1, 0}, AxisZ{0, 0, 1};

Matrix3f LinearPart(const Matrix43f& m)
{
    return {{m.row[0], m.row[1], m.row[2]}};
}

Vector3f Xyz(const Math::Vector4f& v)
{
    return {v.x, v.y, v.z};
}

/// A direction for one row of a basis: the default when it is exactly zero.
Vector3f DirectionOr(const Vector3f& direction, const Vector3f& fallback)
{
    return direction == Vector3f{0, 0, 0} ? fallback : MathPrim::NormalizeSnapped(direction);
}

/// Within some 26 degrees of the axis to which the component belongs, another reference must serve.
bool IsNearAxis(float component)
{
    return !(component >= -0.9f && component <= 0.9f);
}
}

namespace Math
{
float Atan2f(float y, float x)
{
    return Calc::Atan2f(y, x);
}

float FastInvSqrt(float x)
{
    const double half = 0.5f * x;
    // each step is rounded once, at its end
    const auto improve = [half](double y) { return float(y * (1.5 - half * y * y)); };
    // halving the exponent gives a first guess
    return improve(improve(std::bit_cast<float>(0x5F3759DF - (std::bit_cast<int32_t>(x) >> 1))));
}
}

namespace MathPrim
{
float Sinf(float angle)
{
    return Calc::Sinf(angle);
}

float Cosf(float angle)
{
    return Calc::Cosf(angle);
}

float Acosf(float x)
{
    return Calc::Acosf(x);
}

Vector3f RotateByQuaternion(const Vector3f& v, const Quaternionf& q)
{
    const Vector3f axis{q.x, q.y, q.z};
    const Vector3f turn = 2 * Math::Cross(axis, v);
    return v + q.w * turn + Math::Cross(axis, turn);
}

Vector3f NormalizeSnapped(const Vector3f& v)
{
    constexpr float smallest = 1e-15f;
    const float length = Math::Length(v);
    if (length < smallest)
    {
        return AxisX;
    }
    const auto snap = [](float c) { return std::fabs(c) < smallest ? 0 : c; };
    return {snap(v.x / length), snap(v.y / length), snap(v.z / length)};
}

bool HasNoTinyComponent(const Vector3f& v)
{
    const auto isTiny = [](float c) { return c != 0 && std::fabs(c) <= 1e-18f; };
    return !isTiny(v.x) && !isTiny(v.y) && !isTiny(v.z);
}

bool IsUnitLength(const Vector3f& v)
{
    return std::fabs(Math::LengthSquared(v) - 1) <= UnitTolerance;
}

bool HasUnitRows3(const Matrix3f& m)
{
    return IsUnitLength(m.row[0]) && IsUnitLength(m.row[1]) && IsUnitLength(m.row[2]);
}

bool HasUnitRows3(const Matrix43f& m)
{
    return HasUnitRows3(LinearPart(m));
}

bool HasUnitRows4(const Matrix4f& m)
{
    return HasUnitRows3(Matrix3::FromMatrix4(m));
}

bool IsOrthonormalBasis(const Vector3f& a, const Vector3f& b, const Vector3f& c)
{
    return std::fabs(Math::Dot(c, Math::Cross(a, b)) - 1) <= UnitTolerance;
}

bool IsRotation3(const Matrix3f& m)
{
    return HasUnitRows3(m) && IsOrthonormalBasis(m.row[0], m.row[1], m.row[2]);
}

bool IsRotation3(const Matrix43f& m)
{
    return IsRotation3(LinearPart(m));
}

bool IsRotation4(const Matrix4f& m)
{
    return IsRotation3(Matrix3::FromMatrix4(m));
}

Quaternionf QuaternionFromMatrix3(const Matrix3f& matrix)
{
    const auto at = [&matrix](int row, int column) {
        const Vector3f& r = matrix.row[row];
        if (column == 0)
        {
            return r.x;
        }
        if (column == 1)
        {
            return r.y;
        }
        return r.z;
    };
    const float trace = at(0, 0) + at(1, 1) + at(2, 2);
    if (trace >= 0)
    {
        const float s = std::sqrt(trace + 1);
        const float f = 0.5f / s;
        return {f * (at(1, 2) - at(2, 1)), f * (at(2, 0) - at(0, 2)), f * (at(0, 1) - at(1, 0)), s / 2};
    }

    // the largest component first, for a divisor far from zero
    const int i = at(0, 0) >= at(1, 1) && at(0, 0) >= at(2, 2) ? 0 : at(1, 1) >= at(2, 2) ? 1 : 2;
    const int j = (i + 1) % 3, k = (i + 2) % 3;
    const float s = std::sqrt(at(i, i) - at(j, j) - at(k, k) + 1);
    const float f = 0.5f / s;
    float axis[3];
    axis[i] = s / 2;
    axis[j] = f * (at(i, j) + at(j, i));
    axis[k] = f * (at(i, k) + at(k, i));
    return {axis[0], axis[1], axis[2], f * (at(j, k) - at(k, j))};
}

Quaternionf QuaternionFromMatrix(const Matrix43f& m)
{
    return QuaternionFromMatrix3(LinearPart(m));
}

Quaternionf QuaternionFromMatrix4(const Matrix4f& m)
{
    return QuaternionFromMatrix3(Matrix3::FromMatrix4(m));
}
}

bool IsValidFloat(float value, int checks)
{
    const float size = std::fabs(value);
    return !std::isnan(value) && !(checks & FloatCheckFinite && size > FLT_MAX) &&
           !(checks & FloatCheckNormal && size > 0 && size < FLT_MIN);
}

bool IsValidFloatArray(const float* values, size_t count, int checks)
{
    return std::all_of(values, values + count, [checks](float value) { return IsValidFloat(value, checks); });
}

float WrapAngle(float angle)
{
    const float rest = std::fmod(angle, Math::TwoPi);
    const float wrapped = rest < 0 ? rest + Math::TwoPi : rest;
    // a tiny negative rest rounds up to the full turn
    return wrapped < Math::TwoPi ? wrapped : 0;
}

float AngleDistance(float a, float b)
{
    const float distance = std::fabs(WrapAngle(a) - WrapAngle(b));
    return distance > Math::Pi ? Math::TwoPi - distance : distance;
}

bool IsCounterClockwise2D(const Vector2f& a, const Vector2f& b)
{
    return Math::Cross(a, b) >= 0;
}

float SignedAngle2D(const Vector2f& a, const Vector2f& b)
{
    const float angle = Calc::Acosf(Math::Dot(a, b));
    return Math::Cross(a, b) < 0 ? Math::TwoPi - angle : angle;
}

float ClockwiseAngle2D(const Vector2f& a, const Vector2f& b)
{
    return Math::TwoPi - SignedAngle2D(a, b);
}

namespace Matrix3
{
Matrix3f FromScale(const Vector3f& scale)
{
    return {{{scale.x, 0, 0}, {0, scale.y, 0}, {0, 0, scale.z}}};
}

Matrix3f RotationX(float angle)
{
    const float c = Calc::Cosf(angle), s = Calc::Sinf(angle);
    return {{{1, 0, 0}, {0, c, s}, {0, -s, c}}};
}

Matrix3f RotationY(float angle)
{
    const float c = Calc::Cosf(angle), s = Calc::Sinf(angle);
    return {{{c, 0, -s}, {0, 1, 0}, {s, 0, c}}};
}

Matrix3f RotationZ(float angle)
{
    const float c = Calc::Cosf(angle), s = Calc::Sinf(angle);
    return {{{c, s, 0}, {-s, c, 0}, {0, 0, 1}}};
}

Matrix3f FromQuaternion(const Quaternionf& q)
{
    const float x = q.x, y = q.y, z = q.z, w = q.w;
    return {{{1 - 2 * y * y - 2 * z * z, 2 * x * y + 2 * w * z, 2 * x * z - 2 * w * y},
             {2 * x * y - 2 * w * z, 1 - 2 * x * x - 2 * z * z, 2 * y * z + 2 * w * x},
             {2 * x * z + 2 * w * y, 2 * y * z - 2 * w * x, 1 - 2 * x * x - 2 * y * y}}};
}

Matrix3f FromAxisAngle(const Vector3f& n, float angle)
{
    const float c = Calc::Cosf(angle), s = Calc::Sinf(angle), k = 1 - c;
    return {{{k * n.x * n.x + c, k * n.x * n.y + s * n.z, k * n.x * n.z - s * n.y},
             {k * n.x * n.y - s * n.z, k * n.y * n.y + c, k * n.y * n.z + s * n.x},
             {k * n.x * n.z + s * n.y, k * n.y * n.z - s * n.x, k * n.z * n.z + c}}};
}

Matrix3f FromMatrix4(const Matrix4f& m)
{
    return {{Xyz(m.row[0]), Xyz(m.row[1]), Xyz(m.row[2])}};
}

Matrix3f FromMatrix43(const Matrix43f& m)
{
    return LinearPart(m);
}

void Multiply(Matrix3f& a, const Matrix3f& b)
{
    a = a * b;
}

void RotateX(Matrix3f& m, float angle)
{
    m = m * RotationX(angle);
}

void RotateY(Matrix3f& m, float angle)
{
    m = m * RotationY(angle);
}

void RotateZ(Matrix3f& m, float angle)
{
    m = m * RotationZ(angle);
}

Vector3f Transform(const Matrix3f& m, const Vector3f& v)
{
    return v * m;
}

Matrix3f Inverse(const Matrix3f& m)
{
    const Vector3f &a = m.row[0], &b = m.row[1], &c = m.row[2];
    // the columns of the inverse, but for the determinant
    const Vector3f x = Math::Cross(b, c), y = Math::Cross(c, a), z = Math::Cross(a, b);
    const float k = 1 / Math::Dot(a, x);
    return {{{x.x * k, y.x * k, z.x * k}, {x.y * k, y.y * k, z.y * k}, {x.z * k, y.z * k, z.z * k}}};
}

Matrix3f Orthonormalize(const Matrix3f& m)
{
    const Vector3f z = Math::Normalize(Math::Cross(m.row[0], m.row[1]));
    return {{Math::Normalize(Math::Cross(m.row[1], z)), Math::Normalize(m.row[1]), z}};
}

Matrix3f& OrthonormalizeInPlace(Matrix3f& m)
{
    return m = Orthonormalize(m);
}

Matrix3f FromDirection(const Vector3f& direction)
{
    const Vector3f d = DirectionOr(direction, AxisZ);
    if (IsNearAxis(d.z))
    {
        const Vector3f x = MathPrim::NormalizeSnapped(Math::Cross(d, AxisY));
        return {{x, Math::Cross(d, x), d}};
    }
    const Vector3f y = MathPrim::NormalizeSnapped(Math::Cross(d, AxisZ));
    return {{Math::Cross(y, d), y, d}};
}

Matrix3f FromAxisY(const Vector3f& direction)
{
    const Vector3f d = DirectionOr(direction, AxisY);
    if (IsNearAxis(d.y))
    {
        const Vector3f z = MathPrim::NormalizeSnapped(Math::Cross(AxisX, d));
        return {{Math::Cross(d, z), d, z}};
    }
    const Vector3f x = MathPrim::NormalizeSnapped(Math::Cross(d, AxisY));
    return {{x, d, Math::Cross(x, d)}};
}

Matrix3f FromAxisYAlt(const Vector3f& direction)
{
    const Vector3f d = DirectionOr(direction, AxisY);
    if (IsNearAxis(d.y))
    {
        const Vector3f z = MathPrim::NormalizeSnapped(Math::Cross(d, AxisX));
        return {{Math::Cross(d, z), d, z}};
    }
    return FromAxisY(direction);
}

Matrix3f FromAxisX(const Vector3f& direction)
{
    const Vector3f d = DirectionOr(direction, AxisX);
    if (IsNearAxis(d.x))
    {
        const Vector3f z = MathPrim::NormalizeSnapped(Math::Cross(d, AxisY));
        return {{d, Math::Cross(d, z), z}};
    }
    const Vector3f y = MathPrim::NormalizeSnapped(Math::Cross(d, AxisX));
    return {{d, y, Math::Cross(y, d)}};
}

Matrix3f LookAt(const Vector3f& target, const Vector3f& origin, const Vector3f& up)
{
    const Vector3f z = Math::Normalize(target - origin);
    const Vector3f x = Math::Normalize(Math::Cross(up, z));
    return {{x, Math::Cross(z, x), z}};
}
}

namespace Matrix43
{
Matrix43f Make(const Matrix3f& linear, const Vector3f& translation)
{
    return {{linear.row[0], linear.row[1], linear.row[2], translation}};
}

Matrix43f MakeScale(const Vector3f& scale)
{
    return Make(Matrix3::FromScale(scale), {0, 0, 0});
}

Matrix43f FromTranslation(const Vector3f& translation)
{
    return Make(Math::Identity3, translation);
}

Matrix43f RotationX(float angle)
{
    return Make(Matrix3::RotationX(angle), {0, 0, 0});
}

Matrix43f RotationY(float angle)
{
    return Make(Matrix3::RotationY(angle), {0, 0, 0});
}

Matrix43f RotationZ(float angle)
{
    return Make(Matrix3::RotationZ(angle), {0, 0, 0});
}

Matrix43f FromQuaternionTranslation(const Quaternionf& q, const Vector3f& t)
{
    return Make(Matrix3::FromQuaternion(q), t);
}

Matrix43f FromMatrix4(const Matrix4f& m)
{
    return Make(Matrix3::FromMatrix4(m), Xyz(m.row[3]));
}

void SetTranslation(Matrix43f& m, const Vector3f& translation)
{
    m.row[3] = translation;
}

Matrix43f Multiply(const Matrix43f& first, const Matrix43f& second)
{
    return first * second;
}

Matrix43f MultiplyLinear(const Matrix43f& m, const Matrix3f& r)
{
    return Make(LinearPart(m) * r, m.row[3]);
}

void RotateX(Matrix43f& m, float angle)
{
    m = m * RotationX(angle);
}

void RotateY(Matrix43f& m, float angle)
{
    m = m * RotationY(angle);
}

void RotateZ(Matrix43f& m, float angle)
{
    m = m * RotationZ(angle);
}

void RotateLinearY(Matrix43f& m, float angle)
{
    m = MultiplyLinear(m, Matrix3::RotationY(angle));
}

void Scale(Matrix43f& m, const Vector3f& scale)
{
    for (Vector3f& row : m.row)
    {
        row = {row.x * scale.x, row.y * scale.y, row.z * scale.z};
    }
}

void TranslateLocal(Matrix43f& m, const Vector3f& move)
{
    m.row[3] += MathPrim::RotateVector(move, m);
}

Matrix43f InvertAffine(const Matrix43f& m)
{
    const Matrix3f linear = Matrix3::Inverse(LinearPart(m));
    return Make(linear, -(m.row[3] * linear));
}

Matrix43f& Orthonormalize(Matrix43f& m)
{
    return m = Make(Matrix3::Orthonormalize(LinearPart(m)), m.row[3]);
}

Matrix43f LookAt(const Vector3f& eye, const Vector3f& target, const Vector3f& up)
{
    constexpr float tolerance = 1e-6f;
    const Vector3f way = target - eye;
    const Vector3f forward = Math::LengthSquared(way) > tolerance ? Math::Normalize(way) : AxisX;

    Vector3f upward = Math::Normalize(up);
    if (!(std::fabs(Math::Dot(forward, up)) - 1 <= -tolerance) || upward == Vector3f{0, 0, 0})
    {
        upward = std::fabs(std::fabs(forward.z) - 1) <= tolerance ? AxisY : AxisZ;
    }
    const Vector3f right = Math::Normalize(Math::Cross(upward, forward));
    return {{right, Math::Cross(forward, right), forward, eye}};
}
}

namespace Matrix4
{
Matrix4f Make(const Matrix3f& linear, const Vector3f& t)
{
    const Vector3f &x = linear.row[0], &y = linear.row[1], &z = linear.row[2];
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {t.x, t.y, t.z, 1}}};
}

Matrix4f FromMatrix43(const Matrix43f& m)
{
    return Make(LinearPart(m), m.row[3]);
}

Matrix4f FromScale(const Vector3f& scale)
{
    return Make(Matrix3::FromScale(scale), {0, 0, 0});
}

Matrix4f FromTranslation(const Vector3f& translation)
{
    return Make(Math::Identity3, translation);
}

Matrix4f RotationX(float angle)
{
    return Make(Matrix3::RotationX(angle), {0, 0, 0});
}

Matrix4f RotationY(float angle)
{
    return Make(Matrix3::RotationY(angle), {0, 0, 0});
}

Matrix4f RotationZ(float angle)
{
    return Make(Matrix3::RotationZ(angle), {0, 0, 0});
}

Matrix4f FromQuaternionTranslation(const Quaternionf& q, const Vector3f& t)
{
    return Make(Matrix3::FromQuaternion(q), t);
}

void Multiply(Matrix4f& a, const Matrix4f& b)
{
    a = a * b;
}

Matrix4f MultiplyBy43(const Matrix4f& first, const Matrix43f& second)
{
    return FromMatrix43(Matrix43::FromMatrix4(first) * second);
}

void RotateX(Matrix4f& m, float angle)
{
    m = m * RotationX(angle);
}

void RotateY(Matrix4f& m, float angle)
{
    m = m * RotationY(angle);
}

void RotateZ(Matrix4f& m, float angle)
{
    m = m * RotationZ(angle);
}

void Scale(Matrix4f& m, const Vector3f& scale)
{
    m = m * FromScale(scale);
}

Matrix4f InvertAffine(const Matrix4f& m)
{
    return FromMatrix43(Matrix43::InvertAffine(Matrix43::FromMatrix4(m)));
}
}

namespace Quaternion
{
Quaternionf FromAxisAngle(const Vector3f& axis, float angle)
{
    const float s = Calc::Sinf(angle / 2);
    return {axis.x * s, axis.y * s, axis.z * s, Calc::Cosf(angle / 2)};
}

Quaternionf Multiply(const Quaternionf& a, const Quaternionf& b)
{
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

Quaternionf Difference(const Quaternionf& a, const Quaternionf& b)
{
    return Multiply({a.x, a.y, a.z, -a.w}, b);
}

void Normalize(Quaternionf& q)
{
    const float length = std::sqrt(Math::Dot(q, q));
    if (length > 0)
    {
        q = {q.x / length, q.y / length, q.z / length, q.w / length};
    }
}

Quaternionf Slerp(const Quaternionf& from, const Quaternionf& to, float t)
{
    return SlerpThreshold(from, to, t, 1);
}

Quaternionf SlerpThreshold(const Quaternionf& from, const Quaternionf& to, float t, float threshold)
{
    const float dot = Math::Dot(from, to);
    const float sign = dot < 0 ? -1 : 1;
    const float cosine = std::fabs(dot);
    const auto mix = [&](float first, float second) {
        return Quaternionf{from.x * first + to.x * second, from.y * first + to.y * second,
                           from.z * first + to.z * second, from.w * first + to.w * second};
    };
    if (cosine < threshold && cosine < 1)
    {
        const float angle = Calc::Acosf(cosine);
        const float k = 1 / std::sqrt((1 - cosine) * (1 + cosine)); // the square would lose small angles
        return mix(Calc::Sinf((1 - t) * angle) * k, sign * Calc::Sinf(t * angle) * k);
    }
    Quaternionf mixed = mix(1 - t, sign * t);
    Normalize(mixed);
    return mixed;
}

Quaternionf Nlerp(const Quaternionf& from, const Quaternionf& to, float t)
{
    return SlerpThreshold(from, to, t, 0);
}

Quaternionf SlerpFromIdentity(const Quaternionf& q, float t)
{
    return Slerp(Math::IdentityQuaternion, q, t);
}
}
