#pragma once

#include <functional>
#include <span>
#include <vector>

#include "tools/makedata/modeller/Value.h"

// Every build makes the same maps: nothing here may call the C library's functions of angles or powers.

/// From 0 at `from` to 1 at `to`, level at both ends.
float Ease(float from, float to, float value);

/// By which the land of one side is made from the other's: half turns, mirrors.
class Symmetry
{
public:
    /// "none", "half turn", "quarter turns", or "mirror" at a line through the middle. Axis: degrees by which
    /// that line is turned to the right from north.
    static Symmetry Read(const Modeller::Value& map);

    /// One way for each image. The first leaves a place where it is; opposite images follow each other.
    size_t GetCount() const { return mWays.size(); }
    Math::Vector2f Apply(size_t way, const Math::Vector2f& place) const;

    /// Noise that is alike for all images, 0 to 1. Size: metres from hill to hill.
    float GetNoise(const Math::Vector2f& place, float size, uint32_t seed, int octaves) const;

private:
    struct Way
    {
        float xx, xz, zx, zz;
    };
    std::vector<Way> mWays;
};

/// The places of a field: `{ x, z }`, or a list of them.
std::vector<Math::Vector2f> ReadPlaces(const Modeller::Value& places);

/// A smooth line through places.
class MapPath
{
public:
    /// Straight: it keeps its corners.
    MapPath(std::span<const Math::Vector2f> points, bool straight);

    struct Nearest
    {
        float distance;  // from the line; the limit when it is further away
        float along = 0; // metres from the line's beginning
        float side = 0;  // 1 to the left of the line, -1 to the right
    };
    Nearest Find(const Math::Vector2f& place, float limit) const;

    float GetLength() const { return mLengths.back(); }
    Math::Vector2f GetPoint(float along) const;

    MapPath Turned(const Symmetry& symmetry, size_t way) const;

private:
    struct Box
    {
        Math::Vector2f low, high;
    };
    static constexpr size_t Group = 8; // pieces that share a box

    MapPath() = default;
    void Measure();

    std::vector<Math::Vector2f> mPoints;
    std::vector<float> mLengths; // from the beginning to each point
    std::vector<Box> mBoxes;
    float mLeft = 1; // -1: mirrored
};

/// Part of a map: discs, a rectangle, a band along a path, what lies within a line; or all of it.
class Area
{
public:
    /// Rough: by which share of its reach its border strays where the word doesn't say it. Border: metres
    /// from the middle of the map; a path that ends there or beyond goes on outside.
    static Area Read(const Modeller::Value& word, const Symmetry& symmetry, uint32_t seed, float rough,
                     float border = 0);

    bool IsEverything() const { return mDiscs.empty() && mPaths.empty() && mPolygons.empty(); }

    /// Metres from the border: negative inside, the limit when it is further away than that.
    float GetDistance(const Math::Vector2f& place, float limit) const;

    /// 1 inside, 0 from `edge` metres outside on.
    float GetShare(const Math::Vector2f& place, float edge) const;

    /// Metres from the border to the innermost place, at least.
    float GetReach() const { return mReach; }

    /// The first image alone lies between these, and all of the map for everything.
    Math::Vector2f GetLow() const { return mLow; }
    Math::Vector2f GetHigh() const { return mHigh; }
    Math::Vector2f GetMiddle() const;

    const std::vector<MapPath>& GetPaths() const { return mPaths; }

private:
    struct Disc
    {
        Math::Vector2f at, axis; // axis: where the disc's own x points
        Math::Vector2f radius;
    };
    struct Polygon
    {
        std::vector<Math::Vector2f> points;
    };
    void AddPath(const MapPath& path);
    void Include(const Math::Vector2f& low, const Math::Vector2f& high);
    static float GetDistance(const Disc& disc, const Math::Vector2f& place);
    static float GetDistance(const Polygon& polygon, const Math::Vector2f& place, float limit);

    std::vector<Disc> mDiscs;
    std::vector<MapPath> mPaths;
    std::vector<Polygon> mPolygons;
    float mHalfWidth = 0, mReach = 0, mRough = 0;
    uint32_t mSeed = 0;
    Symmetry mSymmetry;
    Math::Vector2f mLow{1e6f, 1e6f}, mHigh{-1e6f, -1e6f};
};
