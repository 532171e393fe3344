#pragma once

#include "kits/calc/Types.h"

#include <cmath>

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
}
