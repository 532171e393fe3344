#include "kits/core/BoundVolume.h"

#include "kits/calc/Geometry.h"
#include "kits/fault/Fault.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t ChunkId = dbChannel("BVOL");
constexpr uint32_t ChunkVersion = 1;
constexpr size_t BoxFloats = sizeof(MathPrim::OBBf) / sizeof(float); // centre, half extents, axes
}

void BoundVolume::Clear()
{
    *this = BoundVolume();
}

bool BoundVolume::IsValid() const
{
    return mValid;
}

void BoundVolume::SetOBB(const MathPrim::OBBf& box)
{
    const Math::Vector3f& half = box.half;
    mBox = box;
    mSphere = {box.centre, std::sqrt(half.x * half.x + half.y * half.y + half.z * half.z)};
    mValid = true;
}

const MathPrim::OBBf& BoundVolume::GetOBB() const
{
    return mBox;
}

const MathPrim::Spheref& BoundVolume::GetSphere() const
{
    return mSphere;
}

void BoundVolume::Build(const Math::Vector3f* points, size_t count, size_t stride)
{
    if (count == 0)
    {
        Clear();
        return;
    }
    Math::Vector3f low = *points;
    Math::Vector3f high = *points;
    const auto* bytes = reinterpret_cast<const unsigned char*>(points);
    for (size_t i = 1; i < count; ++i)
    {
        const auto& point = *reinterpret_cast<const Math::Vector3f*>(bytes + i * stride);
        low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
    }
    SetOBB(OBB::FromMinMax(low, high));
}

bool BoundVolume::Intersect(const MathPrim::Spheref& sphere) const
{
    return mValid && MathPrim::IntersectObbSphere(mBox, sphere);
}

bool BoundVolume::Intersect(const MathPrim::Rayf& ray, Math::Vector3f& hit) const
{
    if (Intersect(MathPrim::Spheref{ray.origin, 0}))
    {
        hit = ray.origin;
        return true;
    }
    return mValid && MathPrim::IntersectRayBox(mBox, ray, hit);
}

void BoundVolumeIO::Save(Chunky& file, const BoundVolume& volume)
{
    file.WriteDataChunk(ChunkId, ChunkVersion);
    file.WriteBool(volume.IsValid());
    file.WriteArray(&volume.GetOBB().centre.x, BoxFloats);
    file.PopChunk();
}

void BoundVolumeIO::Load(Chunky& file, BoundVolume& volume)
{
    file.ReadDataChunk(ChunkId, ChunkVersion);
    const bool valid = file.ReadBool();
    float values[BoxFloats];
    file.ReadArray(values, BoxFloats);
    file.PopChunk();
    if (!std::ranges::all_of(values, [](float value) { return std::isfinite(value); }))
    {
        throw Chunky::Exception("bound volume without bounds", Chunky::Exception::BadData);
    }
    volume.Clear();
    if (valid)
    {
        const auto vector = [&](int i) { return Math::Vector3f{values[i], values[i + 1], values[i + 2]}; };
        volume.SetOBB({vector(0), vector(3), {{vector(6), vector(9), vector(12)}}});
    }
}
