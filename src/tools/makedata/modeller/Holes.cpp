#include "tools/makedata/modeller/Holes.h"

#include "renderanim/structures/DamagePieces.h"

namespace Modeller
{
namespace
{
constexpr int DamageAtlasSide = 512;
constexpr float CellMargin = 0.025f; // two texels
constexpr float Rim = 0.17f; // what stands along an unbroken neighbour; equal in all shapes, so they meet
constexpr uint32_t CornerHole = 2, ShotHole = 7;

/// The edge of a hole in the unit square.
class HoleOutline
{
public:
    HoleOutline(uint32_t variation, uint32_t shape) : mIsInverse(shape == CornerHole)
    {
        std::vector<Vector2f> corners = GetCorners(shape, variation);
        const bool isClosed = corners.front() == corners.back();
        const float roughness = shape == ShotHole ? 0.035f : shape == CornerHole ? 0.05f : 0.085f;
        for (size_t i = 0; i + 1 < corners.size(); ++i)
        {
            const Vector2f way = corners[i + 1] - corners[i];
            const Vector2f aside = Math::Normalize(Vector2f{way.y, -way.x});
            const int steps = int(std::ceil(Math::Length(way) / 0.085f));
            for (int step = 0; step < steps; ++step)
            {
                const uint32_t number = uint32_t(points.size()), seed = variation * 8 + shape;
                const float shift = Hash(number, seed, 1) + Hash(number / 3, seed, 2) - 1;
                const Vector2f point =
                    corners[i] + way * (float(step) / float(steps)) + aside * (shift * roughness);
                points.push_back(number == 0 ? corners[0]
                                             : Vector2f{std::clamp(point.x, 0.06f, 0.94f),
                                                        std::clamp(point.y, 0.06f, 0.94f)});
            }
        }
        points.push_back(corners.back());
        mPolygon = points;
        if (!isClosed)
        {
            CloseOutside(shape);
        }
        const uint32_t mirror = ra::GetCellMirror(variation, shape);
        for (std::vector<Vector2f>* list : {&points, &mPolygon})
        {
            for (Vector2f& point : *list)
            {
                point = {mirror & ra::MirrorU ? 1 - point.x : point.x,
                         mirror & ra::MirrorV ? 1 - point.y : point.y};
            }
        }
    }

    /// Negative in the hole.
    float GetDistance(const Vector2f& place) const
    {
        float distance = 1e9f;
        for (size_t i = 0; i + 1 < points.size(); ++i)
        {
            distance =
                std::min(distance, GetDistanceToSegment({place.x, place.y, 0}, {points[i].x, points[i].y, 0},
                                                        {points[i + 1].x, points[i + 1].y, 0}));
        }
        bool isInside = mIsInverse;
        for (size_t i = 0; i < mPolygon.size(); ++i)
        {
            const Vector2f &a = mPolygon[i], &b = mPolygon[(i + 1) % mPolygon.size()];
            isInside ^= (a.y > place.y) != (b.y > place.y) &&
                        place.x < a.x + (b.x - a.x) * (place.y - a.y) / (b.y - a.y);
        }
        return isInside ? -distance : distance;
    }

    std::vector<Vector2f> points;

private:
    /// As the shape lies when its piece is not mirrored.
    static std::vector<Vector2f> GetCorners(uint32_t shape, uint32_t variation)
    {
        constexpr float n = Rim, f = 1 - Rim, a = 0.34f, b = 1 - a; // near, far, and where the bends begin
        const float x = 0.38f + 0.12f * float(variation), y = 0.4f + 0.16f * float(variation % 2), r = 0.085f;
        const std::vector<Vector2f> shapes[ra::HoleShapeCount] = {
            {{0, n}, {b, n}, {f, a}, {f, b}, {b, f}, {0, f}}, // open to the west
            {{n, 0}, {n, b}, {a, f}, {b, f}, {f, b}, {f, 0}}, // to the north
            {{f, 0}, {f + 0.02f, n - 0.02f}, {1, n}},         // the north-east corner
            {{0, f}, {b - 0.1f, f}, {f, b - 0.1f}, {f, 0}},   // open to north and west
            {{a, n}, {b, n}, {f, a}, {f, b}, {b, f}, {a, f}, {n, b}, {n, a}, {a, n}}, // closed
            {{0, f}, {1, f}},                                                         // the south side
            {{f, 0}, {f, 1}},                                                         // the east side
            {{x - r, y}, {x, y - r}, {x + r, y}, {x, y + r}, {x - r, y}}};            // shot through
        return shapes[shape];
    }

    /// Around the hole; for the corner, around what stands.
    void CloseOutside(uint32_t shape)
    {
        const auto beyond = [](const Vector2f& end) {
            const auto push = [](float value) { return value == 0 ? -1 : value == 1 ? 2 : value; };
            return Vector2f{push(end.x), push(end.y)};
        };
        const std::vector<Vector2f> detours[ra::HoleShapeCount] = {
            {}, {}, {{2, -1}}, {{-1, -1}}, {}, {{2, -1}, {-1, -1}}, {{-1, 2}, {-1, -1}}, {}};
        mPolygon.push_back(beyond(points.back()));
        mPolygon.insert(mPolygon.end(), detours[shape].begin(), detours[shape].end());
        mPolygon.push_back(beyond(points.front()));
    }

    const bool mIsInverse;
    std::vector<Vector2f> mPolygon;
};

MathPrim::PackedColour PaintDamage(const HoleOutline& outline, const Vector2f& place, uint32_t shape,
                                   uint32_t seed)
{
    const float distance = outline.GetDistance(place);
    const Vector3f spot{place.x, place.y, 0};
    const float reach = shape == ShotHole ? 0.3f : Rim * 0.9f; // the neighbour's wall is untouched

    const float bareWidth = reach * (0.15f + 0.65f * Noise(spot * 6, seed, 3));
    float bare = 0.5f + (bareWidth - distance) * 8;
    float light = 1 - 0.5f * Ease(reach, 0, distance) * (0.4f + 0.6f * Noise(spot * 9, seed + 1, 2));
    if (shape == ShotHole)
    {
        const float inside = Ease(0.02f, 0.15f, std::min({place.x, place.y, 1 - place.x, 1 - place.y}));
        const float crack = Ease(0.07f, 0.02f, FindCell(spot * 4.5f, seed).border);
        light *= 1 - 0.7f * crack * inside * Ease(0.42f, 0.1f, distance);
        bare = std::max(bare * inside, (Noise(spot * 13, seed + 2, 2) - 0.72f) * 5 * inside); // pocks
    }
    const auto byte = [](float value) { return uint32_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
    return byte(0.5f + distance * 12) << 24 | byte(light) << 16 | byte(bare) << 8;
}
}

Vector2f GetDamageCoords(const Vector2f& onPanel)
{
    return Vector2f{CellMargin, CellMargin} + onPanel * (1 - 2 * CellMargin);
}

Baked::Pixels PaintDamageAtlas()
{
    constexpr float side = DamageAtlasSide;
    Baked::Pixels pixels(DamageAtlasSide * DamageAtlasSide);
    for (uint32_t cell = 0; cell < ra::VariationCount * ra::HoleShapeCount; ++cell)
    {
        const uint32_t variation = cell / ra::HoleShapeCount, shape = cell % ra::HoleShapeCount;
        const HoleOutline outline(variation, shape);
        const Vector2f from = ra::MapIntoAtlas({0, 0}, variation, {shape, 0}) * side;
        const Vector2f to = ra::MapIntoAtlas({1, 1}, variation, {shape, 0}) * side;
        const auto onPanel = [](int texel, float first, float last) {
            return ((float(texel) + 0.5f - first) / (last - first) - CellMargin) / (1 - 2 * CellMargin);
        };
        for (int y = int(std::lround(from.y)); y < std::lround(to.y); ++y)
        {
            for (int x = int(std::lround(from.x)); x < std::lround(to.x); ++x)
            {
                pixels[size_t(y * DamageAtlasSide + x)] = PaintDamage(
                    outline, {onPanel(x, from.x, to.x), onPanel(y, from.y, to.y)}, shape, cell * 3);
            }
        }
    }
    return pixels;
}

void MakeBrokenEdge(uint32_t variation, uint32_t holeShape, ra::RawGeometry& edge)
{
    constexpr float pictureAlong = 0.65f, pictureDeep = 0.13f; // repeats of the substance's picture
    const HoleOutline outline(variation, holeShape);
    for (size_t i = 0; i + 1 < outline.points.size(); ++i)
    {
        Vector2f a = outline.points[i], b = outline.points[i + 1];
        if (a == b)
        {
            continue;
        }
        if (outline.GetDistance((a + b) / 2 + Math::Normalize(Vector2f{b.y - a.y, a.x - b.x}) * 0.002f) > 0)
        {
            std::swap(a, b);
        }
        const Vector3f along = Math::Normalize(Vector3f{b.x - a.x, a.y - b.y, 0}),
                       normal{-along.y, along.x, 0};
        const uint32_t first = uint32_t(edge.positions.size());
        for (const float z : {0.0f, -1.0f})
        {
            for (const Vector2f& point : {a, b})
            {
                edge.positions.push_back({point.x - 0.5f, 0.5f - point.y, z});
                edge.normals.push_back(normal);
                edge.tangents.push_back(along);
                edge.binormals.push_back({0, 0, 1});
                edge.texCoords[0].push_back(point * pictureAlong +
                                            Vector2f{std::abs(normal.x), std::abs(normal.y)} *
                                                (z * pictureDeep));
                edge.texCoords[1].push_back(point);
                edge.texCoords[2].push_back({-1, -1}); // no hole cuts it
            }
        }
        edge.AddTriangle(first, first + 1, first + 2);
        edge.AddTriangle(first + 1, first + 3, first + 2);
    }
    edge.bounds.Build(edge.positions.data(), edge.positions.size());
}
}
