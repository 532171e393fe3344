#include "tools/makedata/modeller/Unwrap.h"

#include <numeric>

#include "kits/calc/SkylinePacker.h"

namespace Modeller
{
namespace
{
constexpr int Gutter = 2;        // texels around each chart, for filtering
constexpr int BlockSide = 4;     // no compressed block holds two charts
constexpr float MostTilt = 0.6f; // cosine of the angle between a flattened triangle and its chart

struct Bounds2
{
    Vector2f min{1e9f, 1e9f}, max{-1e9f, -1e9f};

    void Add(const Vector2f& p)
    {
        min = {std::min(min.x, p.x), std::min(min.y, p.y)};
        max = {std::max(max.x, p.x), std::max(max.y, p.y)};
    }
    Vector2f GetSize() const { return {std::max(max.x - min.x, 1e-5f), std::max(max.y - min.y, 1e-5f)}; }
};

struct Chart
{
    bool isRolled = false;
    Vector3f normal{}, across{}, along{}; // of a flattened one
    Bounds2 bounds;                       // metres
    float density = 0;
    Vector2f corner{}, size{}; // texels

    Vector2f Flatten(const Vector3f& p) const { return {Math::Dot(p, across), Math::Dot(p, along)}; }
};

/// Turns the chart so that one of its edges runs along the smallest rectangle around it.
void Orient(Chart& chart, const Solid& solid, std::span<const size_t> members)
{
    float smallest = 1e30f;
    Chart tried = chart;
    for (size_t edge = 0; edge < std::min(members.size(), size_t(8)) * 3; ++edge)
    {
        const auto& corners = solid.triangles[members[edge / 3]].corners;
        const Vector3f way =
            solid.points[corners[(edge + 1) % 3].point] - solid.points[corners[edge % 3].point];
        tried.along = Math::Normalize(Math::Cross(chart.normal, way));
        tried.across = Math::Cross(tried.along, chart.normal);
        tried.bounds = {};
        for (const size_t member : members)
        {
            for (const Solid::Corner& corner : solid.triangles[member].corners)
            {
                tried.bounds.Add(tried.Flatten(solid.points[corner.point]));
            }
        }
        const Vector2f size = tried.bounds.GetSize();
        if (size.x * size.y < smallest * 0.999f)
        {
            smallest = size.x * size.y;
            chart = tried;
        }
    }
}

/// From the biggest triangle outwards, as long as the surface looks the same way.
void CutIntoCharts(Solid& solid, std::vector<Chart>& charts)
{
    std::map<std::pair<uint32_t, uint32_t>, size_t> byEdge;
    int rolled = -1;
    for (size_t t = 0; t < solid.triangles.size(); ++t)
    {
        Solid::Triangle& triangle = solid.triangles[t];
        if (triangle.isRolled && rolled < 0)
        {
            rolled = int(charts.size());
            charts.emplace_back().isRolled = true;
        }
        for (size_t i = 0; i < 3; ++i)
        {
            byEdge[{triangle.corners[i].point, triangle.corners[(i + 1) % 3].point}] = t;
            if (triangle.isRolled)
            {
                triangle.chart = rolled;
                charts[size_t(rolled)].bounds.Add(triangle.corners[i].flat);
            }
        }
    }
    const auto normalOf = [&](size_t t) { return solid.GetAreaNormal(solid.triangles[t]); };
    std::vector<size_t> order(solid.triangles.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&](size_t a, size_t b) {
        return Math::LengthSquared(normalOf(a)) > Math::LengthSquared(normalOf(b));
    });
    for (const size_t seed : order)
    {
        if (solid.triangles[seed].chart >= 0)
        {
            continue;
        }
        Chart chart;
        chart.normal = Math::Normalize(normalOf(seed));
        std::vector<size_t> members{seed};
        solid.triangles[seed].chart = int(charts.size());
        for (size_t edge = 0; edge < members.size() * 3; ++edge)
        {
            const auto& corners = solid.triangles[members[edge / 3]].corners;
            const auto next = byEdge.find({corners[(edge + 1) % 3].point, corners[edge % 3].point});
            if (next != byEdge.end() && solid.triangles[next->second].chart < 0 &&
                Math::Dot(Math::Normalize(normalOf(next->second)), chart.normal) > MostTilt)
            {
                solid.triangles[next->second].chart = int(charts.size());
                members.push_back(next->second);
            }
        }
        Orient(chart, solid, members);
        charts.push_back(chart);
    }
}

/// By how much of each chart a camera above the ground can see.
void WeighCharts(const Shape& shape, const Occluders& occluders, std::vector<Chart>& charts)
{
    constexpr int rays = 10;
    constexpr Vector2f spots[] = {{0.33f, 0.33f}, {0.12f, 0.12f}, {0.76f, 0.12f}, {0.12f, 0.76f}};
    const Solid& solid = shape.levels[0];
    std::map<int, Vector2f> areas; // seen, and in all
    for (const Solid::Triangle& triangle : solid.triangles)
    {
        const float area = Math::Length(solid.GetAreaNormal(triangle));
        const Vector3f normal = solid.GetAreaNormal(triangle) / area;
        const Vector3f &a = solid.points[triangle.corners[0].point],
                       &b = solid.points[triangle.corners[1].point],
                       &c = solid.points[triangle.corners[2].point];
        for (const Vector2f& spot : spots)
        {
            const Vector3f from = a + (b - a) * spot.x + (c - a) * spot.y + normal * 0.004f;
            int open = 0;
            for (int i = 0; i < rays && open < 2 && !occluders.IsBuried(from); ++i)
            {
                const Vector3f ray = Occluders::GetRay(normal, i, rays);
                open += ray.y > -0.1f && (shape.fate == Shape::Rubble || !occluders.IsBlocked(from, ray, 50));
            }
            areas[triangle.chart] += Vector2f{float(open) / 2, 1} * area;
        }
    }
    for (const auto& [chart, area] : areas)
    {
        charts[size_t(chart)].density =
            shape.detail * (0.2f + 0.8f * std::sqrt(std::min(area.x / area.y * 2.5f, 1.0f)));
    }
}

bool Pack(std::vector<Chart>& charts, int side, float perMetre)
{
    const auto blocks = [&](const Chart& chart, float metres) {
        return uint32_t(std::lround((metres * chart.density * perMetre + 2 * Gutter + 2) / BlockSide));
    };
    std::vector<Chart*> order;
    for (Chart& chart : charts)
    {
        order.push_back(&chart);
    }
    std::stable_sort(order.begin(), order.end(), [](const Chart* a, const Chart* b) {
        return a->bounds.GetSize().x * a->density > b->bounds.GetSize().x * b->density;
    });
    SkylinePacker packer(uint32_t(side / BlockSide), uint32_t(side / BlockSide));
    for (Chart* chart : order)
    {
        // long strips are squeezed rather than holding everything else down
        const uint32_t width = std::min(blocks(*chart, chart->bounds.GetSize().x), packer.GetWidth());
        const uint32_t height = std::min(blocks(*chart, chart->bounds.GetSize().y), packer.GetHeight());
        uint32_t x, y;
        if (!packer.Allocate(width, height, x, y))
        {
            return false;
        }
        chart->corner = {float(x * BlockSide + Gutter), float(y * BlockSide + Gutter)};
        chart->size = {float(width * BlockSide - 2 * Gutter), float(height * BlockSide - 2 * Gutter)};
    }
    return true;
}

void PackTightly(std::vector<Chart>& charts, int side)
{
    float fits = 0.01f, fails = float(side) * 4; // texels a metre
    for (int i = 0; i < 12; ++i)
    {
        const float tried = std::sqrt(fits * fails);
        (Pack(charts, side, tried) ? fits : fails) = tried;
    }
    if (!Pack(charts, side, fits))
    {
        throw std::runtime_error("an atlas of " + std::to_string(side) + " texels is too small for " +
                                 std::to_string(charts.size()) + " charts");
    }
}

/// For a triangle of a coarser level: the chart that looks its way and lies under it.
int FindChart(const Solid& finest, const Solid& solid, const Solid::Triangle& triangle,
              std::span<const Chart> charts)
{
    const auto middle = [](const Solid& s, const Solid::Triangle& t) {
        return (s.points[t.corners[0].point] + s.points[t.corners[1].point] + s.points[t.corners[2].point]) /
               3;
    };
    const Vector3f normal = Math::Normalize(solid.GetAreaNormal(triangle)), place = middle(solid, triangle);
    float best = -1e30f;
    int found = 0;
    for (const Solid::Triangle& fine : finest.triangles)
    {
        const Chart& chart = charts[size_t(fine.chart)];
        const float score = (chart.isRolled == triangle.isRolled ? 1000 : 0) +
                            10 * Math::Dot(chart.normal, normal) - Math::Length(middle(finest, fine) - place);
        if (score > best)
        {
            best = score;
            found = fine.chart;
        }
    }
    return found;
}

/// A coarser level is a little smaller or bigger than the finest, and is stretched over the same texels.
void MapToAtlas(Solid& solid, std::span<const Chart> charts, int side)
{
    std::map<int, Bounds2> bounds;
    for (Solid::Triangle& triangle : solid.triangles)
    {
        const Chart& chart = charts[size_t(triangle.chart)];
        Bounds2& own =
            bounds.try_emplace(triangle.chart, triangle.isRolled ? Bounds2() : chart.bounds).first->second;
        for (Solid::Corner& corner : triangle.corners)
        {
            corner.flat = triangle.isRolled ? corner.flat : chart.Flatten(solid.points[corner.point]);
            own.Add(corner.flat);
        }
    }
    for (Solid::Triangle& triangle : solid.triangles)
    {
        const Chart& chart = charts[size_t(triangle.chart)];
        const Vector2f from = bounds[triangle.chart].min, size = bounds[triangle.chart].GetSize();
        for (Solid::Corner& corner : triangle.corners)
        {
            const Vector2f offset = corner.flat - from;
            corner.uv = (chart.corner +
                         Vector2f{offset.x / size.x * chart.size.x, offset.y / size.y * chart.size.y}) /
                        float(side);
        }
    }
}

std::vector<int> MarkPlots(std::span<const Chart> charts, int side)
{
    std::vector<int> plots(size_t(side * side), -1);
    for (size_t i = 0; i < charts.size(); ++i)
    {
        const Chart& chart = charts[i];
        for (int y = int(chart.corner.y) - Gutter; y < int(chart.corner.y + chart.size.y) + Gutter; ++y)
        {
            std::fill_n(plots.begin() + y * side + int(chart.corner.x) - Gutter,
                        int(chart.size.x) + 2 * Gutter, int(i));
        }
    }
    return plots;
}

/// The copy has the same triangles, though a mirror has swapped their corners.
void CopyTexels(const Shape& original, Shape& copy)
{
    copy.levels.resize(std::min(copy.levels.size(), original.levels.size()));
    for (size_t level = 0; level < copy.levels.size(); ++level)
    {
        for (size_t t = 0; t < copy.levels[level].triangles.size(); ++t)
        {
            const Solid::Triangle& from = original.levels[level].triangles[t];
            Solid::Triangle& to = copy.levels[level].triangles[t];
            const bool isSwapped = from.corners[1].point != to.corners[1].point;
            to.chart = from.chart;
            for (size_t i = 0; i < 3; ++i)
            {
                to.corners[i].uv = from.corners[isSwapped ? (3 - i) % 3 : i].uv;
            }
        }
    }
}
}

std::vector<int> Unwrap(std::span<Shape> shapes, const Occluders& occluders, int side)
{
    std::vector<Chart> charts;
    for (Shape& shape : shapes)
    {
        if (shape.picture.empty() && shape.original < 0)
        {
            CutIntoCharts(shape.levels[0], charts);
            WeighCharts(shape, occluders, charts);
        }
    }
    PackTightly(charts, side);
    for (Shape& shape : shapes)
    {
        if (!shape.picture.empty())
        {
            continue;
        }
        if (shape.original >= 0)
        {
            CopyTexels(shapes[size_t(shape.original)], shape);
            continue;
        }
        for (Solid& solid : shape.levels)
        {
            for (Solid::Triangle& triangle : solid.triangles)
            {
                triangle.chart =
                    triangle.chart < 0 ? FindChart(shape.levels[0], solid, triangle, charts) : triangle.chart;
            }
            MapToAtlas(solid, charts, side);
        }
    }
    return MarkPlots(charts, side);
}
}
