/*
 * Builds the triangles for each kind of shape that a recipe can name. MakeSolid looks the kind up
 * in a table and calls its maker. Boxes, extrusions and stacks send their rings through
 * MakeBevelled to MakeSkin, lathes, lofts and sheets go to MakeSkin directly, and belts and rocks
 * feed a SolidBuilder themselves. The builder joins equal places into one point, which smooth
 * shading and the search for ridges need. Rings of a closed skin may run either way round, since
 * AddSkin turns them.
 */
#include <numeric>

#include "tools/makedata/modeller/Solid.h"

// Nearly every kind of shape is a skin over rings of points.
namespace Modeller
{
namespace
{
using Ring = std::vector<Vector3f>;
using Rings = std::vector<Ring>;

/// Collects triangles and finds the points that they share.
class SolidBuilder
{
public:
    // Only the place decides which point this becomes. The rest stays with the triangle's corner,
    // so one point can have two uvs at a seam.
    struct Vertex
    {
        Vector3f place;
        Vector2f flat{0, 0}, uv{0, 0};
    };

    uint32_t AddPoint(const Vector3f& place)
    {
        constexpr float perMetre = 5000; // what lies closer together is one point
        // Counts steps of 0.2 mm: 1 and 1.00005 both round to 5000. The place that came first is
        // kept.
        const std::array key{std::lround(place.x * perMetre), std::lround(place.y * perMetre),
                             std::lround(place.z * perMetre)};
        const auto [found, isNew] = mPoints.try_emplace(key, uint32_t(solid.points.size()));
        if (isNew)
        {
            solid.points.push_back(place);
        }
        return found->second;
    }

    /// Leaves out what has no area.
    void AddTriangle(const Vertex& a, const Vertex& b, const Vertex& c, bool isRolled)
    {
        const auto corner = [this](const Vertex& v) {
            return Solid::Corner{AddPoint(v.place), v.flat, v.uv, {0, 0, 0}};
        };
        // Braces are worked out from left to right, so new points are numbered in the order a, b,
        // c. MakeSheet pairs points by these numbers.
        const Solid::Triangle triangle{{corner(a), corner(b), corner(c)}, isRolled};
        // The length is twice the area. Corners that have become one point give zero, so rings may
        // shrink to a tip; their points have been added all the same.
        if (Math::Length(solid.GetAreaNormal(triangle)) > 1e-8f)
        {
            solid.triangles.push_back(triangle);
        }
    }

    /// Cuts one ear after the other off an outline, which may have dents.
    void AddCap(Ring outline)
    {
        Vector3f normal{0, 0, 0};
        for (size_t i = 0; i < outline.size(); ++i)
        {
            // Adds up to a normal on the side from which the outline runs counter-clockwise; the
            // parts of a dent subtract themselves.
            normal += Math::Cross(outline[i] - outline[0], outline[(i + 1) % outline.size()] - outline[0]);
        }
        // The index moves on after a cut too and so skips a corner: a hexagon gives 5-0-1, 1-2-3,
        // 3-4-5 and last 5-1-3, not a fan around one point.
        for (size_t at = 0, tries = 0; outline.size() >= 3; ++at)
        {
            const size_t count = outline.size();
            at %= count;
            const Vector3f a = outline[(at + count - 1) % count], b = outline[at],
                           c = outline[(at + 1) % count];
            const auto isLeft = [&](const Vector3f& from, const Vector3f& to, const Vector3f& p) {
                return Math::Dot(Math::Cross(to - from, p - from), normal) > 0;
            };
            const auto isInside = [&](const Vector3f& p) {
                // A point on the border counts as inside and blocks the ear as well.
                return p != a && p != b && p != c && !isLeft(b, a, p) && !isLeft(c, b, p) && !isLeft(a, c, p);
            };
            // An ear sticks out and holds no other corner. If a whole round finds none, as when
            // the outline lies on one line, the next corner is cut regardless, so that the loop
            // ends.
            if ((isLeft(a, b, c) && std::none_of(outline.begin(), outline.end(), isInside)) ||
                ++tries > count)
            {
                AddTriangle({a}, {b}, {c}, false);
                outline.erase(outline.begin() + ptrdiff_t(at));
                tries = 0;
            }
        }
    }

    Solid solid;

private:
    std::map<std::array<long, 3>, uint32_t> mPoints;
};

struct Skin
{
    bool isClosed = true; // the last point of a ring is joined to the first
    bool isRolled = false;
    // Looked at for closed skins only.
    bool hasCaps = true;
};

Vector3f GetMiddle(const Ring& ring)
{
    return std::accumulate(ring.begin(), ring.end(), Vector3f{0, 0, 0},
                           [](const Vector3f& a, const Vector3f& b) { return a + b; }) /
           float(ring.size());
}

/// Whether the skin, as it will be wound, looks at its own inside.
bool IsInsideOut(const Rings& rings)
{
    float volume = 0;
    // Seen from its own middle a flat first cap has no volume, so it can be left out. The last
    // ring is closed by triangles to its middle.
    const Vector3f origin = GetMiddle(rings.front()), end = GetMiddle(rings.back()) - origin;
    for (size_t r = 0; r < rings.size(); ++r)
    {
        for (size_t i = 0, count = rings[r].size(); i < count; ++i)
        {
            const Vector3f a = rings[r][i] - origin, b = rings[r][(i + 1) % count] - origin;
            const bool isLast = r + 1 == rings.size();
            const Vector3f c = isLast ? end : rings[r + 1][(i + 1) % count] - origin;
            const Vector3f d = isLast ? end : rings[r + 1][i] - origin;
            // Six times the signed volume. The order of the corners must match the triangles in
            // AddSkin. At the last ring c and d are the same, and the second part is zero.
            volume += Math::Dot(a, Math::Cross(b, c)) + Math::Dot(a, Math::Cross(c, d));
        }
    }
    return volume < 0;
}

void AddSkin(SolidBuilder& builder, Rings rings, const Skin& skin)
{
    if (skin.isClosed && IsInsideOut(rings))
    {
        for (Ring& ring : rings)
        {
            // The first point stays, and with it the seam. All rings turn alike, so equal indices
            // still face each other.
            std::reverse(ring.begin() + 1, ring.end());
        }
    }
    const size_t count = rings[0].size(), columns = skin.isClosed ? count : count - 1;
    std::vector<float> around(columns + 1, 0), along(rings.size(), 0); // metres, by the widest place
    for (size_t i = 0; i < columns; ++i)
    {
        float width = 0;
        for (const Ring& ring : rings)
        {
            width = std::max(width, Math::Length(ring[(i + 1) % count] - ring[i]));
        }
        around[i + 1] = around[i] + width;
    }
    for (size_t r = 1; r < rings.size(); ++r)
    {
        along[r] = along[r - 1];
        for (size_t i = 0; i < count; ++i)
        {
            along[r] += Math::Length(rings[r][i] - rings[r - 1][i]) / float(count);
        }
    }
    // The column after the last stands on point 0 again but keeps the full width: with 8 sides,
    // column 8 has u 1 where column 0 has 0. Otherwise the last strip would run back through the
    // whole picture.
    const auto vertex = [&](size_t r, size_t i) {
        return SolidBuilder::Vertex{
            rings[r][i % count], {around[i], along[r]}, {around[i] / around.back(), along[r] / along.back()}};
    };
    for (size_t r = 0; r + 1 < rings.size(); ++r)
    {
        for (size_t i = 0; i < columns; ++i)
        {
            builder.AddTriangle(vertex(r, i), vertex(r, i + 1), vertex(r + 1, i + 1), skin.isRolled);
            builder.AddTriangle(vertex(r, i), vertex(r + 1, i + 1), vertex(r + 1, i), skin.isRolled);
        }
    }
    if (skin.isClosed && skin.hasCaps)
    {
        // The first cap faces away from the last, so its ring is handed over backwards.
        builder.AddCap({rings.front().rbegin(), rings.front().rend()});
        builder.AddCap(rings.back());
    }
}

Solid MakeSkin(const Value& shape, Rings rings, Skin skin)
{
    const auto differs = [&](const Ring& ring) { return ring.size() != rings[0].size(); };
    // AddSkin takes the number of points from the first ring and would read past the end of a
    // shorter one.
    if (rings.size() < 2 || rings[0].size() < 2 || std::any_of(rings.begin(), rings.end(), differs))
    {
        shape.Refuse("needs two or more rings with the same number of points");
    }
    skin.hasCaps = shape["caps"].GetFlag(skin.hasCaps);
    SolidBuilder builder;
    AddSkin(builder, std::move(rings), skin);
    return std::move(builder.solid);
}

Rings ReadRings(const Value& list)
{
    Rings rings;
    for (const Value& ring : list.GetList())
    {
        rings.emplace_back();
        for (const Value& point : ring.GetList())
        {
            rings.back().push_back(point.GetVector());
        }
    }
    return rings;
}

int GetSides(const Value& shape, int level)
{
    constexpr float shares[] = {1, 0.65f, 0.42f};
    const int sides = shape["sides"].GetCount(8, 3);
    // 12 sides become 8 and then 6, because 5 is below the limit; 8 become 5 and 4; 3 stay 3.
    // Levels beyond 2 use the last share.
    return std::max(int(std::lround(float(sides) * shares[std::min(level, 2)])),
                    std::min(sides, sides >= 10 ? 6 : 4));
}

Vector3f StepTowards(const Vector3f& from, const Vector3f& to, float step)
{
    // At most 40% of the way, so that steps from both ends of an edge don't meet: on 0.1 metres a
    // step of 0.06 becomes 0.04 and leaves 0.02 between them.
    return from + Math::Normalize(to - from) * std::min(step, Math::Length(to - from) * 0.4f);
}

/// Corners that are blunt already stay as they are.
Rings CutCorners(const Rings& rings, float bevel)
{
    Rings cut(rings.size());
    const size_t count = rings[0].size();
    for (size_t i = 0; i < count; ++i)
    {
        const size_t before = (i + count - 1) % count, after = (i + 1) % count;
        // One ring decides for all, since every ring must end up with the same number of points.
        const Ring& sample = rings[rings.size() / 2];
        // The limit is a turn of about 49 degrees. The corners of an octagon turn by 45 and stay;
        // those of a square are cut, and its 4 points become 8.
        const bool isBlunt = Math::Dot(Math::Normalize(sample[i] - sample[before]),
                                       Math::Normalize(sample[after] - sample[i])) > 0.65f;
        for (size_t r = 0; r < rings.size(); ++r)
        {
            cut[r].push_back(isBlunt ? rings[r][i] : StepTowards(rings[r][i], rings[r][before], bevel));
            if (!isBlunt)
            {
                cut[r].push_back(StepTowards(rings[r][i], rings[r][after], bevel));
            }
        }
    }
    return cut;
}

/// Every edge moves inwards by the distance.
Ring Inset(const Ring& ring, float distance)
{
    const size_t count = ring.size();
    Vector3f normal{0, 0, 0};
    for (size_t i = 0; i < count; ++i)
    {
        // Follows the ring's own direction, so that a and b below point inwards whichever way it
        // runs.
        normal += Math::Cross(ring[i] - ring[0], ring[(i + 1) % count] - ring[0]);
    }
    Ring inset;
    for (size_t i = 0; i < count; ++i)
    {
        const Vector3f a = Math::Normalize(Math::Cross(normal, ring[i] - ring[(i + count - 1) % count]));
        const Vector3f b = Math::Normalize(Math::Cross(normal, ring[(i + 1) % count] - ring[i]));
        // At a right angle the product of a and b is 0, and the corner moves by the full distance
        // along both. The limit of 0.3 keeps the tip of a sharp spike from jumping far away.
        inset.push_back(ring[i] + (a + b) * (distance / std::max(1 + Math::Dot(a, b), 0.3f)));
    }
    return inset;
}

Solid MakeBevelled(const Value& shape, Rings rings, int level)
{
    const float bevel = level == 0 ? shape["bevel"].GetNumber(0) : 0;
    // Uneven rings pass by unchanged, so that MakeSkin refuses them.
    if (bevel > 0 && rings.size() >= 2 && rings.front().size() >= 3 &&
        std::all_of(rings.begin(), rings.end(), [&](const Ring& r) { return r.size() == rings[0].size(); }))
    {
        // Works on the last ring, then turns the order round to reach the first; the second turn
        // restores it. A box 1 metre high with a bevel of 0.1 gets rings at -0.5, -0.4, 0.4 and
        // 0.5.
        for (int end = 0; end < 2; ++end)
        {
            // Taken before the ring steps back, so that the cap stays in the plane of the old end.
            const Ring cap = Inset(rings.back(), bevel);
            for (size_t i = 0; i < cap.size(); ++i)
            {
                rings.back()[i] = StepTowards(rings.back()[i], rings[rings.size() - 2][i], bevel);
            }
            rings.push_back(cap);
            std::reverse(rings.begin(), rings.end());
        }
        rings = CutCorners(rings, bevel);
    }
    return MakeSkin(shape, std::move(rings), {});
}

Solid MakeBox(const Value& shape, int level)
{
    const Vector3f half = shape["size"].GetVector() / 2;
    // Scales the upper end in x and z. Without a bevel, {1, 0} makes a gable: the upper ring
    // shrinks to a line, and the builder drops the triangles that have become flat.
    const Vector2f top = shape["top"].GetVector2({1, 1});
    const auto ring = [](float x, float y, float z) {
        return Ring{{-x, y, -z}, {x, y, -z}, {x, y, z}, {-x, y, z}};
    };
    return MakeBevelled(shape, {ring(half.x, -half.y, half.z), ring(half.x * top.x, half.y, half.z * top.y)},
                        level);
}

/// The outline is seen from the side, as z and y.
Solid MakeExtrusion(const Value& shape, int level)
{
    // The outline may run either way round and may have dents, because AddCap cuts ears.
    const float half = shape["width"].GetNumber() / 2;
    Rings rings(2);
    for (const Value& point : shape["outline"].GetList())
    {
        const Vector2f place = point.GetVector2();
        rings[0].push_back({-half, place.y, place.x});
        rings[1].push_back({half, place.y, place.x});
    }
    return MakeBevelled(shape, std::move(rings), level);
}

Solid MakeStack(const Value& shape, int level)
{
    return MakeBevelled(shape, ReadRings(shape["rings"]), level);
}

bool IsShownAt(const Value& section, int level)
{
    // A section without `last` is there at whatever level is asked for.
    return level <= section["last"].GetCount(level, 0);
}

/// Pairs of radius and height, around y.
Solid MakeLathe(const Value& shape, int level)
{
    // Fewer sides cover less of the circle, so the radius grows with them gone: by 1.054 for 8
    // sides and by 1.10 for 6. A coarser level then doesn't look thinner.
    const int sides = GetSides(shape, level);
    // same area
    const float grown = std::sqrt(Math::TwoPi / float(sides) / std::sin(Math::TwoPi / float(sides)));
    Rings rings;
    for (const Value& point : shape["profile"].GetList())
    {
        if (!IsShownAt(point, level))
        {
            continue;
        }
        const Vector2f place = point.GetVector2();
        rings.emplace_back();
        for (int i = 0; i < sides; ++i)
        {
            const float angle = Math::TwoPi * float(i) / float(sides), radius = place.x * grown;
            // A radius of 0 puts the whole ring into one point and closes the end in a tip.
            rings.back().push_back({radius * std::sin(angle), place.y, -radius * std::cos(angle)});
        }
    }
    return MakeSkin(shape, std::move(rings), {.isRolled = true});
}

/// Sections {x, y, z, half width, half depth} across a path; a sweep is a loft with one radius for all.
Solid MakeLoft(const Value& shape, int level)
{
    std::vector<Value> sections = shape["path"].GetList();
    // Done before the path is followed, so that directions run between the sections that are left.
    std::erase_if(sections, [&](const Value& section) { return !IsShownAt(section, level); });
    const int sides = GetSides(shape, level);
    const float grown = std::sqrt(Math::TwoPi / float(sides) / std::sin(Math::TwoPi / float(sides)));
    // 0 leaves an ellipse. 1 gives the exponent 0.4, which lifts 0.71 to 0.87 and so pushes points
    // between the axes out towards the corners.
    const float exponent = 1 - 0.6f * shape["square"].GetNumber(0);
    const auto bulge = [&](float value) { return std::copysign(std::pow(std::abs(value), exponent), value); };
    Vector3f side = shape["side"].GetVector({1, 0.001f, 0.002f}); // handed on, so that the path doesn't twist
    Rings rings;
    for (size_t s = 0; s < sections.size(); ++s)
    {
        const Vector3f centre = sections[s].GetVector();
        // Midway between the way in and the way out, so that the section cuts a bend evenly.
        const Vector3f forward = Math::Normalize(
            Math::Normalize(sections[std::min(s + 1, sections.size() - 1)].GetVector() - centre) +
            Math::Normalize(centre - sections[s > 0 ? s - 1 : 0].GetVector()));
        // Takes out the part that runs along the path, which leaves a right angle. The default
        // side lies a little off the x axis, so that something remains on a path straight along x.
        side = Math::Normalize(side - forward * Math::Dot(side, forward));
        const Vector3f up = Math::Cross(side, forward);
        const Value width = sections[s].At(3);
        // The section {0, 1, 0, 0.2} is 0.2 in both directions; one without a fourth number takes
        // the radius of the whole shape.
        const Vector2f half =
            width.IsNil() ? shape["radius"].GetVector2()
                          : Vector2f{width.GetNumber(), sections[s].At(4).GetNumber(width.GetNumber())};
        rings.emplace_back();
        for (int i = 0; i < sides; ++i)
        {
            // Half a step on, so that 4 sides have their corners at 45, 135, 225 and 315 degrees
            // and lie flat across both axes.
            const float angle = Math::TwoPi * (float(i) + 0.5f) / float(sides);
            rings.back().push_back(centre + side * (half.x * grown * bulge(std::sin(angle))) -
                                   up * (half.y * grown * bulge(std::cos(angle))));
        }
    }
    return MakeSkin(shape, std::move(rings), {.isRolled = true});
}

/// Rows of points, open at all sides: cloth, leaves.
Solid MakeSheet(const Value& shape, int)
{
    const Rings rows = ReadRings(shape["rows"]);
    // An open skin isn't turned round, so the order of the rows decides which side is the front.
    Solid solid = MakeSkin(shape, rows, {.isClosed = false, .isRolled = true});
    for (const auto& [name, frame] : shape["frames"].GetFields())
    {
        // Goes the same way as the sheet, so that equal numbers mean the same spot of the cloth.
        // Only its points are used.
        const Solid moved = MakeSkin(frame, ReadRings(frame), {.isClosed = false});
        // Points that fall together in just one of the two would shift all numbers after them.
        if (moved.points.size() != solid.points.size())
        {
            frame.Refuse("must have as many points as the sheet");
        }
        for (size_t i = 0; i < solid.points.size(); ++i)
        {
            solid.frames[name].push_back(moved.points[i] - solid.points[i]);
        }
    }
    return solid;
}

/// A closed band along a path of z and y. Its picture repeats every `pitch` metres along v.
Solid MakeBelt(const Value& shape, int level)
{
    std::vector<Vector2f> path;
    for (const Value& point : shape["path"].GetList())
    {
        if (IsShownAt(point, level))
        {
            path.push_back(point.GetVector2());
        }
    }
    const size_t count = path.size();
    if (count < 3)
    {
        shape["path"].Refuse("needs three points");
    }
    const float half = shape["width"].GetNumber() / 2, thickness = shape["thickness"].GetNumber();
    std::vector<float> along{0};
    for (size_t i = 0; i < count; ++i)
    {
        // Has one entry more than the path: the last is the whole length with the way back to the
        // start.
        along.push_back(along.back() + Math::Length(path[(i + 1) % count] - path[i]));
    }
    // Whole repeats let the picture meet itself at the seam: 3.1 metres at a pitch of 0.25 are
    // 12.4 and become 12.
    const float repeats = std::max(std::round(along.back() / shape["pitch"].GetNumber()), 1.0f);

    // around the band: outside, edge, inside, edge; the edges show the picture's borders
    const auto vertex = [&](size_t i, int corner) {
        // The thickness goes to the right of this direction, with z to the right and y up. The
        // path must therefore run clockwise; nothing turns it round here as AddSkin does.
        const Vector2f way = Math::Normalize(path[(i + 1) % count] - path[(i + count - 1) % count]);
        const Vector2f place = path[i % count] + Vector2f{way.y, -way.x} * (corner % 4 < 2 ? 0 : thickness);
        // Going round, u runs from 0 to 1 outside, to 0.88 over the edge, back to 0.12 inside and
        // to 0 over the other edge.
        constexpr float u[] = {0, 1, 0.88f, 0.12f};
        const bool isRight = corner % 4 == 1 || corner % 4 == 2;
        return SolidBuilder::Vertex{{isRight ? half : -half, place.y, place.x},
                                    {0, 0},
                                    {u[corner % 4], along[i] / along.back() * repeats}};
    };
    SolidBuilder builder;
    for (size_t i = 0; i < count; ++i)
    {
        for (int c = 0; c < 4; ++c)
        {
            builder.AddTriangle(vertex(i, c), vertex(i + 1, c + 1), vertex(i, c + 1), false);
            builder.AddTriangle(vertex(i, c), vertex(i + 1, c), vertex(i + 1, c + 1), false);
        }
    }
    return std::move(builder.solid);
}

/// A sphere, dented by noise, from which planes have cut slices.
Solid MakeRock(const Value& shape, int level)
{
    const Vector3f half = shape["size"].GetVector() / 2;
    const uint32_t seed = uint32_t(shape["seed"].GetCount(1, 0));
    // 5 cells along an edge become 3 and then 1. The planes depend on the seed and not on the
    // cells, so all levels show the same rock.
    const int cuts = shape["cuts"].GetCount(14, 0),
              cells = std::max(shape["cells"].GetCount(5) - 2 * level, 1);
    const float rough = shape["rough"].GetNumber(0.3f);
    const auto displace = [&](const Vector3f& onCube) {
        const Vector3f way = Math::Normalize(onCube);
        float radius = 1.1f + rough * (Noise(way * 1.3f, seed, 2) - 0.5f);
        for (uint32_t i = 0; i < uint32_t(cuts); ++i)
        {
            const Vector3f normal = Math::Normalize(
                Vector3f{Hash(seed, i, 0) - 0.5f, Hash(seed, i, 1) - 0.4f, Hash(seed, i, 2) - 0.5f});
            // A ray meets a plane at the plane's distance divided by the cosine, and the nearest
            // counts. At 0.8 a cosine of 0.9 gives 0.89 and cuts; 0.5 gives 1.6 and doesn't. The
            // limit of 0.01 moves planes on the far side out of reach.
            radius = std::min(radius,
                              (0.66f + 0.26f * Hash(seed, i, 3)) / std::max(Math::Dot(way, normal), 0.01f));
        }
        // This noise comes after the cuts, so that it reaches the cut faces too.
        const Vector3f place = way * (radius * (1 + rough * 0.2f * (Noise(way * 4, seed + 9, 2) - 0.5f)));
        return SolidBuilder::Vertex{{place.x * half.x, place.y * half.y, place.z * half.z}};
    };
    SolidBuilder builder;
    for (int face = 0; face < 6; ++face)
    {
        const float sign = face < 3 ? 1 : -1;
        const Math::Matrix3f& axes = Math::Identity3;
        const auto vertex = [&](int i, int j) {
            const auto spread = [&](int k) {
                // Equal angles, not equal steps, keep the cells alike in size on the sphere: with
                // 4 cells the second line is at -0.41, not -0.5. The ends are -1 and 1, where the
                // points of neighbouring faces fall together.
                return std::tan((float(2 * k) / float(cells) - 1) * Math::Pi / 4);
            };
            // The sign turns one of the two directions along the face as well, so that opposite
            // faces are both wound to look outwards.
            return displace(axes.row[face % 3] * sign + axes.row[(face + 1) % 3] * (spread(i) * sign) +
                            axes.row[(face + 2) % 3] * spread(j));
        };
        for (int cell = 0; cell < cells * cells; ++cell)
        {
            const int i = cell % cells, j = cell / cells;
            std::array quad{vertex(i, j), vertex(i + 1, j), vertex(i + 1, j + 1), vertex(i, j + 1)};
            const Vector3f normal = Math::Cross(quad[1].place - quad[0].place, quad[2].place - quad[0].place);
            if (Math::Dot(normal, quad[3].place - quad[0].place) > 0) // the diagonal runs along the ridge
            {
                // The fourth corner stands above the other three, so a cut from 0 to 2 would be a
                // valley. Turned by one, it runs from 1 to 3.
                std::rotate(quad.begin(), quad.begin() + 1, quad.end());
            }
            builder.AddTriangle(quad[0], quad[1], quad[2], false);
            builder.AddTriangle(quad[0], quad[2], quad[3], false);
        }
    }
    return std::move(builder.solid);
}

struct SolidKind
{
    const char* name;
    Solid (*make)(const Value&, int level);
    float smooth; // degrees
};

const SolidKind& FindKind(const Value& shape)
{
    // At 50 a box's bevel, which bends by 45 degrees, blends into its faces, while a bare edge of
    // 90 stays sharp. At 100 even a loft with 4 sides is shaded round.
    static constexpr SolidKind kinds[] = {
        {"box", MakeBox, 50},     {"extrusion", MakeExtrusion, 30}, {"stack", MakeStack, 25},
        {"lathe", MakeLathe, 62}, {"loft", MakeLoft, 100},          {"sheet", MakeSheet, 70},
        {"belt", MakeBelt, 60},   {"rock", MakeRock, 38},
    };
    const std::string name = shape["kind"].GetText();
    for (const SolidKind& kind : kinds)
    {
        if (name == kind.name)
        {
            return kind;
        }
    }
    shape["kind"].Refuse("is no kind of shape");
}
}

Solid MakeSolid(const Value& shape, int level)
{
    return FindKind(shape).make(shape, level);
}

float GetSmoothAngle(const Value& shape)
{
    // The kind is looked up even if the shape has its own angle, so an unknown kind is refused
    // here too.
    return shape["smooth"].GetNumber(FindKind(shape).smooth);
}
}
