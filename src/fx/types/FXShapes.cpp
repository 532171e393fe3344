#include "fx/types/FXShapes.h"

namespace fx
{
Math::Matrix3f Rotate(Math::Matrix3f m, const Math::Vector3f& angles)
{
    if (angles.x != 0)
    {
        Matrix3::RotateX(m, angles.x);
    }
    if (angles.y != 0)
    {
        Matrix3::RotateY(m, angles.y);
    }
    if (angles.z != 0)
    {
        Matrix3::RotateZ(m, angles.z);
    }
    return m;
}

Square Square::Turned(const Math::Matrix43f& frame, const Math::Vector3f& centre, float size,
                      const Math::Vector3f& angles)
{
    const Math::Matrix3f axes = Rotate(Matrix3::FromMatrix43(frame), angles);
    return {centre, axes.row[0] * size, axes.row[2] * size};
}

void AddSection(FXRender& renderer, const FXBatchVertex& middle, const Math::Vector3f& reach,
                const Math::Vector3f& firstNormal, const Math::Vector3f& lastNormal)
{
    FXBatchVertex section[3] = {middle, middle, middle};
    section[0].position += reach;
    section[0].normal = firstNormal;
    section[0].uv.y = 0;
    section[1].uv.y = 0.5f;
    section[2].position -= reach;
    section[2].normal = lastNormal;
    section[2].uv.y = 1;
    renderer.AddStripTriple(section);
}

FXMetaProperty DescribeDuration(float most)
{
    return FXFloatMetaProperty("Duration", 0.01f, most, "Effect duration in seconds");
}

FXMetaProperty DescribeLoop()
{
    return FXBoolMetaProperty("Loop", "Looping effect");
}

FXMetaProperty DescribeRandomTile()
{
    return FXBoolMetaProperty("RandomTile", "Choose a random tile");
}

FXMetaProperty DescribeAnimationRate()
{
    return FXFloatMetaProperty("AnimationRate", 0, 3, "Rate of animation");
}

FXMetaProperty DescribeFollowTerrain()
{
    return FXEnumMetaProperty("FollowTerrain", {"None", "Water", "Land", "Terrain"},
                              "Force the height to the terrain height");
}

FXMetaProperty DescribeDepthOffset()
{
    return FXFloatMetaProperty(
        "DepthOffset", -10, 10,
        "For billboards this will adjust the depth of the ring, in the viewing direction");
}

FXMetaProperty DescribeInheritScale()
{
    return FXBoolMetaProperty("InheritScale", "Spawned particles inherit scale and length of parent");
}

FXMetaProperty DescribeSpawnFx()
{
    return FXNodeMetaProperty("SpawnFx", "Name of fx that will be spawned when this one collides");
}

FXMetaProperty DescribeLineDistance()
{
    return FXFloatMetaProperty("LineDistance", -1, 1000, "The distance at which the beam draws as a line");
}

FXMetaProperty DescribeSlot(int slot)
{
    constexpr const char* names[] = {"Fx1", "Fx2", "FX3", "FX4", "FX5", "FX6", "FX7", "FX8"};
    constexpr const char* texts[] = {"Effect 1", "Effect 2", "Effect 3", "Effect 4",
                                     "Effect 5", "Effect 6", "Effect 7", "Effect 8"};
    return FXNodeMetaProperty(names[slot], texts[slot]);
}
}
