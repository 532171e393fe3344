/*
 * Turns the description of an area in a map into shapes, and tells how far a place is from them.
 * Symmetry holds the ways in which the map repeats itself; each shape is stored once for each of
 * them, unless the description asks for a single one. Shapes are discs, polygons or wide paths,
 * and a path is a line of points with running lengths and boxes for a quick search. Distances are
 * negative inside, the nearest shape counts, and a symmetric noise can make the border rough.
 * GetShare turns the distance into a soft weight from 0 to 1.
 */
#include "tools/makedata/land/Area.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Exact.h"
#include "kits/calc/Vector.h"
#include "tools/makedata/pictures/Paint.h"

using Math::Vector2f;
using Modeller::Value;

namespace
{
// The distance in an area that covers everything: so deep inside that no edge matters.
constexpr float Everywhere = -1e6f;
constexpr float BorderWaves = 14; // metres from one bend of a rough border to the next

Vector2f GetDirection(float degrees)
{
    // from north to the right; exact for quarter turns
    const float angle = degrees * Math::Pi / 180;
    // Rounding leaves a tiny rest where the sine or cosine should be 0. Without this, images under
    // a mirror would be slightly askew.
    const auto tidy = [](float value) { return std::abs(value) < 1e-6f ? 0.0f : value; };
    return {tidy(Calc::Sinf(angle)), tidy(Calc::Cosf(angle))};
}

// 0 inside the box. It is never more than the distance to anything in the box, which is what lets
// MapPath::Find skip whole boxes.
float GetDistanceToBox(const Vector2f& place, const Vector2f& low, const Vector2f& high)
{
    const float x = std::max({low.x - place.x, place.x - high.x, 0.0f});
    const float z = std::max({low.y - place.y, place.y - high.y, 0.0f});
    return std::sqrt(x * x + z * z);
}

// Lengthens a path whose end lies at the border, so that it leaves the map instead of stopping
// with a visible end. With a border of 200, an end at (196, 50) counts, as 196 >= 194, and gets
// another point 260 further in its last direction. A border of 0 switches this off. Needs at least
// two points.
void ExtendBeyond(float border, std::vector<Vector2f>& points)
{
    constexpr float near = 6, further = 260;
    const auto extend = [&](const Vector2f& end, const Vector2f& before) {
        const bool isOutside = border > 0 && std::max(std::abs(end.x), std::abs(end.y)) >= border - near;
        return isOutside ? end + Math::Normalize(end - before) * further : end;
    };
    const Vector2f first = extend(points.front(), points[1]), last = extend(points.back(), points.end()[-2]);
    if (first != points.front())
    {
        points.insert(points.begin(), first);
    }
    if (last != points.back())
    {
        points.push_back(last);
    }
}

/// Through the points, in pieces of about 3 m.
std::vector<Vector2f> Smooth(std::span<const Vector2f> points)
{
    constexpr float piece = 3;
    std::vector<Vector2f> line{points.front()};
    // Past either end this gives the end point again.
    const auto at = [&](size_t i, int offset) {
        return points[size_t(std::clamp(int(i) + offset, 0, int(points.size()) - 1))];
    };
    for (size_t i = 0; i + 1 < points.size(); ++i)
    {
        const Vector2f way = at(i, 1) - at(i, 0);
        // The direction at a point is half the way between its two neighbours, and the next piece
        // starts with the direction in which this one arrives, so there is no corner. The outer
        // ends take the straight way, which keeps a path of two points straight.
        const Vector2f leaving = i == 0 ? way : (at(i, 1) - at(i, -1)) / 2;
        const Vector2f arriving = i + 2 == points.size() ? way : (at(i, 2) - at(i, 0)) / 2;
        // A way of 10 m gets 3 steps of 3.3 m. At least one, or points close together would be
        // lost.
        const int steps = std::max(int(Math::Length(way) / piece), 1);
        for (int step = 1; step <= steps; ++step)
        {
            const float s = float(step) / float(steps);
            // A cubic curve: at s = 0 it is at the first point, at s = 1 the terms add up to
            // exactly `way`. Steps begin at 1 because the point at 0 is already in the line.
            line.push_back(
                at(i, 0) +
                (leaving + (way * 3 - leaving * 2 - arriving + (leaving + arriving - way * 2) * s) * s) * s);
        }
    }
    return line;
}
}

// 0 at `from`, 1 at `to`, flat at both ends. `from` may be the larger one, as in GetShare, but the
// two must differ. Ease(4, 0, 1) has t = 0.75 and gives 0.84.
float Ease(float from, float to, float value)
{
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

std::vector<Vector2f> ReadPlaces(const Value& places)
{
    // A number in front means a single place; otherwise it is a list of places.
    if (places.At(0).IsNumber())
    {
        return {places.GetVector2()};
    }
    std::vector<Vector2f> all;
    for (const Value& place : places.GetList())
    {
        all.push_back(place.GetVector2());
    }
    return all;
}

Symmetry Symmetry::Read(const Value& map)
{
    // `same` comes first in each kind: Area::Read relies on way 0 being the shape as it was
    // written.
    constexpr Way same{1, 0, 0, 1}, half{-1, 0, 0, -1}, right{0, 1, -1, 0}, left{0, -1, 1, 0};
    const std::string kind = map["symmetry"].GetText("half turn");
    Symmetry symmetry;
    if (kind == "none")
    {
        symmetry.mWays = {same};
    }
    else if (kind == "half turn")
    {
        symmetry.mWays = {same, half};
    }
    else if (kind == "quarter turns")
    {
        symmetry.mWays = {same, half, right, left};
    }
    else if (kind == "mirror")
    {
        // A mirror at the angle a is written with the sine and cosine of 2a, hence the doubled
        // angle. An axis of 0 gives the line (0, 1) and so {-1, 0, 0, 1}: x changes its sign and
        // the mirror runs from north to south.
        const Vector2f line = GetDirection(2 * map["axis"].GetNumber(0));
        symmetry.mWays = {same, {-line.y, line.x, line.x, line.y}};
    }
    else
    {
        map["symmetry"].Refuse("must be \"half turn\", \"mirror\", \"quarter turns\" or \"none\"");
    }
    return symmetry;
}

Vector2f Symmetry::Apply(size_t way, const Vector2f& place) const
{
    const Way& to = mWays[way];
    return {to.xx * place.x + to.xz * place.y, to.zx * place.x + to.zz * place.y};
}

// The mean over all images of a place. An image has the same set of images, so it gets the same
// value and the land stays symmetric.
float Symmetry::GetNoise(const Vector2f& place, float size, uint32_t seed, int octaves) const
{
    float sum = 0;
    for (size_t way = 0; way < mWays.size(); ++way)
    {
        const Vector2f image = Apply(way, place);
        sum += Paint::Noise(image.x / size, image.y / size, seed, octaves);
    }
    // the mean of many images is flatter: all kinds of symmetry shall have hills of one height
    const float flatness = std::sqrt(float(mWays.size()) / 2);
    // The mean of n noises strays less by the root of n; this brings every kind to the height of
    // two images. The factor is 0.71 for one way, 1 for two and 1.41 for four, where a mean of 0.9
    // would become 1.07, so the clamp is needed.
    return std::clamp(0.5f + (sum / float(mWays.size()) - 0.5f) * flatness, 0.0f, 1.0f);
}

MapPath::MapPath(std::span<const Vector2f> points, bool straight)
    : mPoints(straight ? std::vector<Vector2f>(points.begin(), points.end()) : Smooth(points))
{
    Measure();
}

// Has to run after each change of the points. Afterwards mLengths holds, for each point, the
// length of the path up to it.
void MapPath::Measure()
{
    mLengths = {0};
    for (size_t i = 1; i < mPoints.size(); ++i)
    {
        mLengths.push_back(mLengths.back() + Math::Length(mPoints[i] - mPoints[i - 1]));
    }
    mBoxes.clear();
    for (size_t i = 0; i + 1 < mPoints.size(); i += Group)
    {
        Box box{mPoints[i], mPoints[i]};
        // Includes the first point of the next group, because the last piece of this group ends
        // there.
        for (size_t j = i; j <= std::min(i + Group, mPoints.size() - 1); ++j)
        {
            box.low = {std::min(box.low.x, mPoints[j].x), std::min(box.low.y, mPoints[j].y)};
            box.high = {std::max(box.high.x, mPoints[j].x), std::max(box.high.y, mPoints[j].y)};
        }
        mBoxes.push_back(box);
    }
}

MapPath MapPath::Turned(const Symmetry& symmetry, size_t way) const
{
    MapPath path;
    for (const Vector2f& point : mPoints)
    {
        path.mPoints.push_back(symmetry.Apply(way, point));
    }
    const Vector2f x = symmetry.Apply(way, {1, 0}), z = symmetry.Apply(way, {0, 1});
    // A mirror swaps left and right, which shows in the sign of this cross product. Turning over
    // mLeft keeps the sides that Find reports the same as on the original path.
    path.mLeft = x.x * z.y - x.y * z.x < 0 ? -mLeft : mLeft;
    path.Measure();
    return path;
}

// Finds only what is nearer than the limit; if nothing is, the distance returned is the limit
// itself. A smaller limit is faster, as more boxes are skipped.
MapPath::Nearest MapPath::Find(const Vector2f& place, float limit) const
{
    Nearest nearest{limit};
    for (size_t box = 0; box < mBoxes.size(); ++box)
    {
        if (GetDistanceToBox(place, mBoxes[box].low, mBoxes[box].high) >= nearest.distance)
        {
            continue;
        }
        for (size_t i = box * Group; i < std::min((box + 1) * Group, mPoints.size() - 1); ++i)
        {
            const Vector2f way = mPoints[i + 1] - mPoints[i], off = place - mPoints[i];
            // Two equal points make a piece without length; the lower bound prevents a division by
            // 0.
            const float length = std::max(Math::LengthSquared(way), 1e-6f);
            const float t = std::clamp(Math::Dot(off, way) / length, 0.0f, 1.0f);
            const float distance = Math::Length(off - way * t);
            if (distance < nearest.distance)
            {
                // Above 0 to the left of the way, with x to the right and z up. Going north by (0,
                // 10), a place at (-2, 5) gives 0 * 5 - 10 * -2 = 20.
                const float side = way.x * off.y - way.y * off.x;
                nearest = {distance, mLengths[i] + (mLengths[i + 1] - mLengths[i]) * t,
                           side * mLeft > 0 ? 1.0f : -1.0f};
            }
        }
    }
    return nearest;
}

Vector2f MapPath::GetPoint(float along) const
{
    // The search leaves out the first and last length, so i is always the end of a real piece.
    // With the lengths 0, 3, 6, 9, along = 4 finds i = 2 and a third of that piece. Values before
    // the start or beyond the end give the end points. Needs at least two points.
    const auto after = std::upper_bound(mLengths.begin() + 1, mLengths.end() - 1, along);
    const size_t i = size_t(after - mLengths.begin());
    const float length = std::max(mLengths[i] - mLengths[i - 1], 1e-6f);
    return mPoints[i - 1] +
           (mPoints[i] - mPoints[i - 1]) * std::clamp((along - mLengths[i - 1]) / length, 0.0f, 1.0f);
}

Vector2f Area::GetMiddle() const
{
    return (mLow + mHigh) / 2;
}

// Area::Read passes only the shapes as written, not their images, so GetMiddle is the middle of
// the original.
void Area::Include(const Vector2f& low, const Vector2f& high)
{
    mLow = {std::min(mLow.x, low.x), std::min(mLow.y, low.y)};
    mHigh = {std::max(mHigh.x, high.x), std::max(mHigh.y, high.y)};
}

/// A path that is its own image, in either direction, is there once.
void Area::AddPath(const MapPath& path)
{
    constexpr float same = 2, step = 10;
    const auto isOn = [&](const MapPath& other) {
        // Runs one step past the length, so that the end is tested too: at a length of 25 it looks
        // at 0, 10, 20 and 30, and GetPoint makes the last one the end.
        for (float along = 0; along < path.GetLength() + step; along += step)
        {
            if (other.Find(path.GetPoint(along), same).distance >= same)
            {
                return false;
            }
        }
        return true;
    };
    if (std::ranges::none_of(mPaths, isOn))
    {
        mPaths.push_back(path);
    }
}

Area Area::Read(const Value& word, const Symmetry& symmetry, uint32_t seed, float rough, float border)
{
    Area area;
    area.mSymmetry = symmetry;
    area.mSeed = seed;
    const size_t images = word["once"] ? 1 : symmetry.GetCount();
    // `axis` points to the right of `ahead`: with a turn of 0 they are east and north.
    const Vector2f ahead = GetDirection(word["turn"].GetNumber(0)), axis{ahead.y, -ahead.x};
    const auto addPolygon = [&](const std::vector<Vector2f>& points) {
        for (const Vector2f& point : points)
        {
            area.Include(point, point);
        }
        for (size_t way = 0; way < images; ++way)
        {
            Polygon polygon;
            std::ranges::transform(points, std::back_inserter(polygon.points),
                                   [&](const Vector2f& point) { return symmetry.Apply(way, point); });
            area.mPolygons.push_back(std::move(polygon));
        }
    };
    // The first key that fits decides the shape: a path, then a polygon, then boxes, then discs.
    // Each branch also sets mReach, a measure of how thick the area is, which the roughness needs
    // below.
    if (word["along"])
    {
        std::vector<Vector2f> points = ReadPlaces(word["along"]);
        if (points.size() < 2)
        {
            word["along"].Refuse("must have at least two places");
        }
        ExtendBeyond(border, points);
        area.mHalfWidth = area.mReach = word["width"].GetNumber(20) / 2;
        const MapPath path(points, bool(word["straight"]));
        const Vector2f margin{area.mHalfWidth, area.mHalfWidth};
        for (float along = 0; along < path.GetLength() + 1; along += 2)
        {
            area.Include(path.GetPoint(along) - margin, path.GetPoint(along) + margin);
        }
        for (size_t way = 0; way < images; ++way)
        {
            area.AddPath(path.Turned(symmetry, way));
        }
    }
    else if (word["within"])
    {
        const std::vector<Vector2f> points = ReadPlaces(word["within"]);
        if (points.size() < 3)
        {
            word["within"].Refuse("must have at least three places");
        }
        addPolygon(points);
        // A third of the smaller side of the box around the polygon: 60 by 30 gives 10.
        area.mReach = std::min(area.mHigh.x - area.mLow.x, area.mHigh.y - area.mLow.y) / 3;
    }
    else if (word["at"] && word["size"].IsTable())
    {
        const Vector2f half = word["size"].GetVector2() / 2, x = axis * half.x, z = ahead * half.y;
        area.mReach = std::min(half.x, half.y);
        for (const Vector2f& at : ReadPlaces(word["at"]))
        {
            // The corners go around the box; in another order its sides would cross.
            addPolygon({at - x - z, at + x - z, at + x + z, at - x + z});
        }
    }
    else if (word["at"])
    {
        const Vector2f radius = word["radius"].GetVector2({20, 20});
        // Written this way round, it also refuses a radius that is not a number.
        if (!(std::min(radius.x, radius.y) > 0))
        {
            word["radius"].Refuse("must be more than 0");
        }
        area.mReach = std::min(radius.x, radius.y);
        // The larger radius in all directions, because a turned oval may reach that far in any of
        // them.
        const float most = std::max(radius.x, radius.y);
        for (const Vector2f& at : ReadPlaces(word["at"]))
        {
            area.Include(at - Vector2f{most, most}, at + Vector2f{most, most});
            for (size_t way = 0; way < images; ++way)
            {
                area.mDiscs.push_back({symmetry.Apply(way, at), symmetry.Apply(way, axis), radius});
            }
        }
    }
    else if (word["radius"] || word["width"])
    {
        word.Refuse(word["radius"] ? "has a radius, but no place \"at\""
                                   : "has a width, but no path \"along\"");
    }
    // Comes after the branches since the default depends on mReach: a disc of radius 20 with a
    // `rough` of 0.2 gets 4, and its border strays by up to 6.
    area.mRough = word["rough"].GetNumber(rough * area.mReach);
    return area;
}

float Area::GetDistance(const Disc& disc, const Vector2f& place)
{
    const Vector2f off = place - disc.at, ahead{-disc.axis.y, disc.axis.x};
    // Measured in radii, so that the border lies at 1. For a circle of 20, a place 30 away has 1.5
    // and gives 30 * (1 - 1 / 1.5) = 10; at 10 it has 0.5 and gives -10.
    const Vector2f own{Math::Dot(off, disc.axis) / disc.radius.x, Math::Dot(off, ahead) / disc.radius.y};
    const float away = Math::Length(own);
    // exact for circles; ovals are measured along the line to their middle
    return away < 1e-4f ? -std::min(disc.radius.x, disc.radius.y) : Math::Length(off) * (1 - 1 / away);
}

float Area::GetDistance(const Polygon& polygon, const Vector2f& place, float limit)
{
    float distance = std::abs(limit);
    bool isInside = false;
    for (size_t i = 0, j = polygon.points.size() - 1; i < polygon.points.size(); j = i++)
    {
        const Vector2f &a = polygon.points[i], &b = polygon.points[j], way = b - a, off = place - a;
        const float t =
            std::clamp(Math::Dot(off, way) / std::max(Math::LengthSquared(way), 1e-6f), 0.0f, 1.0f);
        distance = std::min(distance, Math::Length(off - way * t));
        // Counts the sides crossed on the way to the right; an odd number means inside. The first
        // test also guarantees that way.y isn't 0 in the division.
        isInside ^= (a.y > place.y) != (b.y > place.y) && off.x < way.x * off.y / way.y;
    }
    return isInside ? -distance : distance;
}

float Area::GetDistance(const Vector2f& place, float limit) const
{
    if (IsEverything())
    {
        return Everywhere;
    }
    // The most that the noise below can move the border. The search reaches further by this, or a
    // bulge from just beyond the limit would be missed.
    const float stray = mRough * 1.5f;
    float distance = limit + stray;
    for (const Disc& disc : mDiscs)
    {
        distance = std::min(distance, GetDistance(disc, place));
    }
    for (const MapPath& path : mPaths)
    {
        // Asks only for what would beat the best distance so far; half the width is added because
        // Find measures to the middle line.
        distance = std::min(distance, path.Find(place, distance + mHalfWidth).distance - mHalfWidth);
    }
    for (const Polygon& polygon : mPolygons)
    {
        // inside, the limit doesn't count
        distance = std::min(distance, GetDistance(polygon, place, 1e6f));
    }
    if (mRough > 0 && distance < limit + stray)
    {
        const float size = std::max(BorderWaves, mReach * 0.6f);
        // The noise of 0 to 1 becomes -1.5 to 1.5 times mRough. Since it is symmetric, the images
        // keep equal borders.
        distance += (mSymmetry.GetNoise(place, size, mSeed + 977, 3) - 0.5f) * 3 * mRough;
    }
    return std::min(distance, limit);
}

// 1 inside and on the border, 0 from `edge` metres outside. With an edge of 4, a place 1 m outside
// gets 0.84. The lower bound of 0.01 avoids a division by 0 when the edge is 0, and the limit of
// edge + 1 is enough, as everything beyond the edge is 0 anyway.
float Area::GetShare(const Vector2f& place, float edge) const
{
    return Ease(std::max(edge, 0.01f), 0, GetDistance(place, edge + 1));
}
