/*
 * Paints the surfaces of shapes into square images of colour, normals and gloss. Add breaks shapes
 * into facets and notes for each texel which facet shows there, and at what point of it. Bake then
 * goes over the texels: rays tell how hollow a place is, paint and weather are applied to that
 * spot, their heights become normals, and free texels copy their neighbours. An atlas gets its uv
 * from Unwrap, which must run before Add, while a picture is projected along z. Facets point into
 * the shapes, which must therefore stay alive and unchanged until Bake is done.
 */
#include "tools/makedata/modeller/Bake.h"

#include "tools/makedata/modeller/Coat.h"
#include "tools/makedata/modeller/Unwrap.h"

namespace Modeller
{
namespace
{
constexpr float RidgeAngle = 28;       // degrees
constexpr float RidgeReach = 0.2f;     // metres; no pattern looks further for an edge
constexpr float BrightestShine = 0.4f; // bare steel in the field is no mirror
constexpr int RayTile = 4;             // each texel of such a square sends other rays; blurring joins them

using Ridge = std::array<Vector3f, 2>;

/// A triangle as the baker needs it.
struct Facet
{
    const Solid::Triangle* triangle;
    // By corner: `places` are where the shape stands, `owns` are in its own space before
    // placement. `texels` are uv in pixels, and `surfaces` are metres or rolled-out coordinates
    // along the surface.
    std::array<Vector3f, 3> places, owns;
    std::array<Vector2f, 3> texels, surfaces;
    Vector3f normal;
    Vector2f texelSize; // metres
    std::vector<Ridge> ridges;
    const Coat* coat;
    uint32_t shape;
    bool isInTheOpen;
};

struct Texel
{
    int facet = -1;
    float b = 0, c = 0; // shares of the second and third corner
    float rank = 1e9f;  // the facet with the lowest one gets the texel

    // The three shares sum to one, so anything given by corner can be blended: with b = c = 0.25
    // the first corner counts half.
    template<class T> T Blend(const std::array<T, 3>& at) const
    {
        return at[0] * (1 - b - c) + at[1] * b + at[2] * c;
    }
};

int ReadSide(const Value& size)
{
    const int side = size.GetCount(256, 16);
    // A power of two has no bit in common with the number below it: 256 & 255 is 0, but 96 & 95 is
    // 64.
    if (side & (side - 1))
    {
        size.Refuse("must be a power of two");
    }
    return side;
}

// Gathers facets with Add, then paints them with Bake. The order of shapes matters only for ties,
// as a texel goes to the facet with the lowest rank and an equal one doesn't displace it.
class Baker
{
public:
    Baker(const Value& settings, bool isPicture)
        : mSide(ReadSide(settings["size"])), mIsPicture(isPicture), mReach(settings["reach"].GetNumber(1)),
          mShade(settings["shade"].GetNumber(0.75f)), mTexels(size_t(mSide * mSide)),
          mPlots(mTexels.size(), -1)
    {}

    /// Its corners have their uv.
    void Add(const Shape& shape, uint32_t number)
    {
        const Solid& solid = shape.levels[0];
        // Shapes with the same paint share one coat. Facets keep its address, which holds because
        // a map doesn't move its elements when it grows.
        const Coat& coat = mCoats.try_emplace(shape.paint.GetIdentity(), shape.paint).first->second;
        const std::vector<Ridge> ridges = solid.FindRidges(RidgeAngle);
        const Math::Matrix43f toOwn = Matrix43::InvertAffine(shape.placement);
        for (const Solid::Triangle& triangle : solid.triangles)
        {
            Facet facet{};
            facet.triangle = &triangle;
            facet.normal = Math::Normalize(solid.GetAreaNormal(triangle));
            facet.coat = &coat;
            facet.shape = number;
            facet.isInTheOpen = shape.fate == Shape::Rubble;
            for (size_t i = 0; i < 3; ++i)
            {
                facet.places[i] = solid.points[triangle.corners[i].point];
                facet.owns[i] = MathPrim::TransformPoint(facet.places[i], toOwn);
                facet.texels[i] = triangle.corners[i].uv * float(mSide);
            }
            // This needs the places, owns and texels of all three corners, so it comes after the
            // loop above.
            FindSurface(facet, MathPrim::RotateVector(facet.normal, toOwn));
            FindRidges(facet, ridges);
            mFacets.push_back(std::move(facet));
            // Texels keep the facet's number and not its address, since the vector moves its
            // facets as it grows.
            Cover(mFacets.back(), int(mFacets.size()) - 1);
        }
    }

    Baked Bake(const Occluders& occluders, const Coat& weather, std::span<const Coat> others) const
    {
        const std::vector<float> hollows = FindHollows(occluders);
        Baked baked{mSide,
                    Baked::Pixels(mTexels.size()),
                    {},
                    Baked::Pixels(mTexels.size()),
                    {others.size(), Baked::Pixels(mTexels.size())}};
        std::vector<float> heights(mTexels.size());
        for (size_t i = 0; i < mTexels.size(); ++i)
        {
            if (mTexels[i].facet < 0)
            {
                continue;
            }
            const Spot spot = GetSpot(mTexels[i], hollows[i]);
            // A closed hollow (1) with a shade of 0.75 leaves a quarter of the light. It darkens
            // the colour and the shine, but not the glow or the player's share.
            const float light = 1 - mShade * spot.hollow;
            Finish finish;
            mFacets[size_t(mTexels[i].facet)].coat->Apply(spot, finish);
            // Weather goes over the paint and works on the same finish, so it can change what the
            // paint left there.
            weather.Apply(spot, finish);
            heights[i] = finish.height;
            baked.colour[i] = ToPixel(finish.colour * light, 1);
            baked.gloss[i] =
                ToPixel({finish.shine * light * BrightestShine, 0.15f + 0.35f * finish.shine, finish.team},
                        finish.glow);
            for (size_t k = 0; k < others.size(); ++k)
            {
                // Starts from the weathered finish, so the layer lies on top of the dirt too. Only
                // its colour is kept: normals and gloss are those of the first look.
                Finish other = finish;
                others[k].Apply(spot, other);
                baked.repainted[k][i] = ToPixel(other.colour * light, 1);
            }
        }
        // Normals compare the heights of neighbours, so all heights must be there first. Gaps are
        // filled last, when there are normals to copy.
        baked.normals = FindNormals(heights);
        FillGaps(baked);
        return baked;
    }

    int GetSide() const { return mSide; }
    void SetPlots(std::vector<int> plots) { mPlots = std::move(plots); }

private:
    static MathPrim::PackedColour ToPixel(const Vector3f& colour, float alpha)
    {
        const auto byte = [](float value) { return uint32_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
        return byte(alpha) << 24 | byte(colour.x) << 16 | byte(colour.y) << 8 | byte(colour.z);
    }

    static void FindSurface(Facet& facet, const Vector3f& ownNormal)
    {
        const Vector3f normal = Math::Normalize(ownNormal);
        // A level direction across the surface, so that patterns run level on walls and `uphill`
        // points up the slope. For normals within about 11 degrees of the vertical the cross
        // product nearly vanishes and its direction would be erratic; there x is used.
        const Vector3f level =
            std::abs(normal.y) > 0.98f ? Vector3f{1, 0, 0} : Math::Normalize(Math::Cross({0, 1, 0}, normal));
        const Vector3f uphill = Math::Cross(normal, level);
        for (size_t i = 0; i < 3; ++i)
        {
            facet.surfaces[i] = facet.triangle->isRolled ? facet.triangle->corners[i].flat
                                                         : Vector2f{Math::Dot(facet.owns[i], level),
                                                                    Math::Dot(facet.owns[i], uphill)};
        }
        const Vector2f b = facet.texels[1] - facet.texels[0], c = facet.texels[2] - facet.texels[0];
        const Vector3f toB = facet.places[1] - facet.places[0], toC = facet.places[2] - facet.places[0];
        const float area = std::max(std::abs(Math::Cross(b, c)), 1e-6f);
        // Solves for how far the place moves with one texel along u and along v. If legs of 2 m
        // cover 100 texels each, this gives 200 / 10000 = 0.02 m. The small additions keep it
        // above zero, because FindNormals divides by it.
        facet.texelSize = {Math::Length(toB * c.y - toC * b.y) / area + 1e-5f,
                           Math::Length(toC * b.x - toB * c.x) / area + 1e-5f};
    }

    /// Those near the facet's plane: the far side of a thin plate doesn't count twice.
    static void FindRidges(Facet& facet, const std::vector<Ridge>& ridges)
    {
        const Vector3f middle = (facet.places[0] + facet.places[1] + facet.places[2]) / 3;
        // No point of the facet lies further from its middle than this. A ridge beyond the radius
        // plus RidgeReach can't matter to any texel inside, and GetSpot needn't look at it.
        const float radius =
            std::max({Math::Length(facet.places[0] - middle), Math::Length(facet.places[1] - middle),
                      Math::Length(facet.places[2] - middle)});
        for (const Ridge& ridge : ridges)
        {
            const float depth = std::min(std::abs(Math::Dot(ridge[0] - middle, facet.normal)),
                                         std::abs(Math::Dot(ridge[1] - middle, facet.normal)));
            if (depth < 0.01f && GetDistanceToSegment(middle, ridge[0], ridge[1]) < radius + RidgeReach)
            {
                facet.ridges.push_back(ridge);
            }
        }
    }

    /// In an atlas a facet also takes the free texels that its border touches; in a picture the nearest wins.
    void Cover(const Facet& facet, int number)
    {
        const auto& [a, b, c] = facet.texels;
        // Twice the area, with a sign that tells which way round the uv run. The shares below are
        // divided by it and so come out positive inside for mirrored facets too.
        const float area = Math::Cross(b - a, c - a), margin = mIsPicture ? 0 : 1;
        if (std::abs(area) < 1e-6f)
        {
            return;
        }
        // The heights of the triangle over the side opposite each corner, in texels. A share times
        // its height is the distance from that side: -0.05 of a height of 10 is half a texel
        // outside.
        const Vector3f heights{std::abs(area) / Math::Length(c - b), std::abs(area) / Math::Length(a - c),
                               std::abs(area) / Math::Length(b - a)};
        const auto limit = [&](float value) { return std::clamp(int(value), 0, mSide - 1); };
        const int left = limit(std::min({a.x, b.x, c.x}) - margin),
                  right = limit(std::max({a.x, b.x, c.x}) + margin);
        for (int y = limit(std::min({a.y, b.y, c.y}) - margin);
             y <= limit(std::max({a.y, b.y, c.y}) + margin); ++y)
        {
            for (int x = left; x <= right; ++x)
            {
                const Vector2f p = Vector2f{float(x) + 0.5f, float(y) + 0.5f} - a;
                Texel texel{number, Math::Cross(p, c - a) / area, Math::Cross(b - a, p) / area};
                const float first = 1 - texel.b - texel.c;
                const float outside =
                    -std::min({first * heights.x, texel.b * heights.y, texel.c * heights.z});
                // In a picture the largest z wins, as it is seen from +z. In an atlas the facet
                // that a texel lies deepest in, or least outside of, wins, so a margin never
                // displaces a facet that really covers the texel.
                texel.rank = mIsPicture ? -texel.Blend(facet.places).z : outside;
                Texel& taken = mTexels[size_t(y * mSide + x)];
                if (outside <= margin + 1e-3f && texel.rank < taken.rank)
                {
                    // Texels of the margin are pulled back onto the facet. Shares of 0.5, -0.1 and
                    // 0.6 become 0.45, 0 and 0.55, so that nothing is read from beyond its border.
                    const float sum =
                        std::max(first, 0.0f) + std::max(texel.b, 0.0f) + std::max(texel.c, 0.0f);
                    taken = {number, std::max(texel.b, 0.0f) / sum, std::max(texel.c, 0.0f) / sum,
                             texel.rank};
                }
            }
        }
    }

    Vector3f GetNormal(const Texel& texel) const
    {
        const auto& corners = mFacets[size_t(texel.facet)].triangle->corners;
        return Math::Normalize(
            texel.Blend(std::array{corners[0].normal, corners[1].normal, corners[2].normal}));
    }

    Spot GetSpot(const Texel& texel, float hollow) const
    {
        const Facet& facet = mFacets[size_t(texel.facet)];
        // The distance to a ridge starts at RidgeReach, which thus also stands for none in reach;
        // the loop below can only lower it.
        Spot spot{texel.Blend(facet.places),
                  GetNormal(texel),
                  texel.Blend(facet.owns),
                  texel.Blend(facet.surfaces),
                  std::min((facet.texelSize.x + facet.texelSize.y) / 2, 0.1f),
                  RidgeReach,
                  0,
                  hollow,
                  facet.shape};
        for (const auto& [from, to] : facet.ridges)
        {
            const float distance = GetDistanceToSegment(spot.place, from, to);
            if (distance < spot.ridge)
            {
                spot.ridge = distance;
                // Measured from the middle of the ridge, so that the facets on both of its sides
                // get the same value at the same point and a pattern along the edge matches.
                spot.alongRidge = Math::Dot(spot.place - (from + to) / 2, Math::Normalize(to - from));
            }
        }
        return spot;
    }

    /// The texel at an offset, if it shows the same chart; else the texel itself.
    size_t GetNeighbour(size_t index, int right, int down) const
    {
        const int x = int(index) % mSide + right, y = int(index) / mSide + down;
        if (x < 0 || y < 0 || x >= mSide || y >= mSide)
        {
            return index;
        }
        const size_t other = size_t(y * mSide + x);
        // The texel at `index` must have a facet, as its number is used without a check; the
        // callers see to that. Facets of one shape and chart lie side by side in the image just as
        // on the surface, so values may be compared across them.
        const int facet = mTexels[other].facet, own = mTexels[index].facet;
        const bool isJoined =
            facet == own || (facet >= 0 && mFacets[size_t(facet)].shape == mFacets[size_t(own)].shape &&
                             mFacets[size_t(facet)].triangle->chart == mFacets[size_t(own)].triangle->chart);
        return isJoined ? other : index;
    }

    /// One ray a texel, far ones and near ones in turn, so that creases come out darker than wide hollows.
    std::vector<float> FindHollows(const Occluders& occluders) const
    {
        // Each of the 16 rays occurs once in a square of 4 by 4 texels, and neighbours get numbers
        // far apart.
        constexpr int order[RayTile * RayTile] = {0, 9, 2, 11, 13, 4, 15, 6, 3, 10, 1, 8, 14, 7, 12, 5};
        std::vector<float> hollows(mTexels.size()), blurred(mTexels.size());
        for (size_t i = 0; i < mTexels.size(); ++i)
        {
            const Texel& texel = mTexels[i];
            if (texel.facet >= 0 && !mFacets[size_t(texel.facet)].isInTheOpen)
            {
                const Facet& facet = mFacets[size_t(texel.facet)];
                const int number = order[int(i) / mSide % RayTile * RayTile + int(i) % RayTile];
                // A picture also shows facets from behind. Their rays have to leave on the side of
                // the viewer.
                const Vector3f normal = mIsPicture && facet.normal.z < 0 ? -facet.normal : facet.normal;
                // The start is lifted by 0.4 percent of the reach, 4 mm for 1 m, lest the ray hit
                // the facet it leaves. Five of the sixteen rays go only 0.3 of the way.
                hollows[i] = occluders.IsBlocked(texel.Blend(facet.places) + normal * (mReach * 0.004f),
                                                 Occluders::GetRay(normal, number, RayTile * RayTile),
                                                 number % 3 == 1 ? mReach * 0.3f : mReach);
            }
        }
        // Blurs down and across in turn, twice each. Steps of -2 and 2 fall on the same column of
        // the 4 by 4 pattern, so half weights there make its four columns count alike; after one
        // pass each way the 16 rays are averaged evenly.
        for (int pass = 0; pass < 4; ++pass)
        {
            const int right = pass % 2, down = 1 - right;
            for (size_t i = 0; i < mTexels.size(); ++i)
            {
                float sum = hollows[i], total = 1;
                for (const int step : {-2, -1, 1, 2})
                {
                    // A neighbour from another chart comes back as the texel itself and gets no
                    // weight, so the shade of an unrelated part doesn't bleed in.
                    const size_t other =
                        mTexels[i].facet < 0 ? i : GetNeighbour(i, right * step, down * step);
                    const float weight = other == i            ? 0
                                         : std::abs(step) == 2 ? 0.5f
                                                               : 1; // a tile's width in all
                    sum += hollows[other] * weight;
                    total += weight;
                }
                blurred[i] = sum / total;
            }
            hollows.swap(blurred);
        }
        return hollows;
    }

    Baked::Pixels FindNormals(const std::vector<float>& heights) const
    {
        Baked::Pixels normals(mTexels.size());
        for (size_t i = 0; i < mTexels.size(); ++i)
        {
            if (mTexels[i].facet < 0)
            {
                continue;
            }
            // The neighbours on both sides are two texels apart. Heights that rise by 1 mm per
            // texel of 5 mm give -2 / 10, a slope of -0.2: the normal leans away from the rise.
            const Vector2f size = mFacets[size_t(mTexels[i].facet)].texelSize * 2;
            const Vector3f slope{(heights[GetNeighbour(i, -1, 0)] - heights[GetNeighbour(i, 1, 0)]) / size.x,
                                 (heights[GetNeighbour(i, 0, -1)] - heights[GetNeighbour(i, 0, 1)]) / size.y,
                                 0};
            // A picture holds the shape of its solids, with y turned over because v runs down, and
            // z made positive for facets seen from behind. In an atlas the mesh has its own
            // normals, so only the relief of the paint is stored.
            const Vector3f shape = mIsPicture ? GetNormal(mTexels[i]) : Vector3f{0, 0, 1};
            const Vector3f normal = Math::Normalize(Vector3f{shape.x, -shape.y, std::abs(shape.z)} + slope);
            normals[i] = ToPixel(normal * 0.5f + Vector3f{0.5f, 0.5f, 0.5f}, 1);
        }
        return normals;
    }

    /// Free texels repeat the nearest painted one of their chart: filtering and coarse levels reach them.
    void FillGaps(Baked& baked) const
    {
        std::vector<char> isFilled(mTexels.size());
        std::vector<int> queue;
        for (size_t i = 0; i < mTexels.size(); ++i)
        {
            isFilled[i] = mTexels[i].facet >= 0;
            if (isFilled[i])
            {
                queue.push_back(int(i));
            }
        }
        // Starts from the painted texels together and spreads by one step at a time, so a free
        // texel is reached first from the nearest painted one. Each enters the queue once, which
        // ends the loop.
        for (size_t next = 0; next < queue.size(); ++next)
        {
            const int from = queue[next], x = from % mSide;
            // At the left and right border `from` stands in for the missing neighbour and is
            // skipped as filled; without that, x would wrap into the next row.
            for (const int to :
                 {x > 0 ? from - 1 : from, x + 1 < mSide ? from + 1 : from, from - mSide, from + mSide})
            {
                // The exchange marks the texel as filled and must stay last: a texel refused for
                // its plot has to remain free for its own chart.
                if (to < 0 || to >= int(mTexels.size()) ||
                    (mPlots[size_t(to)] >= 0 && mPlots[size_t(to)] != mPlots[size_t(from)]) ||
                    std::exchange(isFilled[size_t(to)], true))
                {
                    continue;
                }
                for (Baked::Pixels* pixels : {&baked.colour, &baked.normals, &baked.gloss})
                {
                    (*pixels)[size_t(to)] = (*pixels)[size_t(from)];
                }
                for (Baked::Pixels& pixels : baked.repainted)
                {
                    pixels[size_t(to)] = pixels[size_t(from)];
                }
                // Beyond the outline a picture is transparent but keeps the colour next to it, so
                // filtering doesn't draw a dark rim.
                baked.colour[size_t(to)] &= mIsPicture ? 0x00FFFFFF : 0xFFFFFFFF;
                queue.push_back(to);
            }
        }
    }

    // The order of these members counts: mSide gives the size of mTexels, and that the size of
    // mPlots.
    int mSide;
    bool mIsPicture;
    float mReach; // of the rays, metres
    float mShade; // how dark a closed hollow becomes
    std::map<const void*, Coat> mCoats;
    std::vector<Facet> mFacets;
    std::vector<Texel> mTexels;
    std::vector<int> mPlots; // by texel: the chart that has it for itself, or -1
};
}

Baked BakeAtlas(const Value& recipe, std::span<Shape> shapes)
{
    Baker baker(recipe["atlas"], false);
    const Occluders occluders(shapes, recipe["atlas"]["ground"].GetFlag(true));
    // Gives the corners their uv and charts, which Add and GetNeighbour read.
    baker.SetPlots(Unwrap(shapes, occluders, baker.GetSide()));
    for (size_t i = 0; i < shapes.size(); ++i)
    {
        // A shape with a picture or an original gets no texels here, though the occluders were
        // given it as well.
        if (shapes[i].picture.empty() && shapes[i].original < 0)
        {
            baker.Add(shapes[i], uint32_t(i));
        }
    }
    // The order is that of Baked::repainted: with a wreck and three looks, 0 is the wreck and 1
    // and 2 are the second and third look. Without a wreck the second look is 0.
    std::vector<Coat> others;
    if (recipe["wreck"])
    {
        others.emplace_back(recipe["wreck"]["paint"]);
    }
    const std::vector<Value> looks = recipe["looks"].GetList();
    for (size_t i = 1; i < looks.size(); ++i)
    {
        others.emplace_back(looks[i]["paint"]);
    }
    return baker.Bake(occluders, Coat(recipe["weather"]), others);
}

Baked BakePicture(const Value& picture)
{
    constexpr float oneLevel[] = {0};
    std::vector<Shape> shapes = MakeShapes(picture["shapes"], Rig(Value()), oneLevel);
    const Vector2f area = picture["area"].GetVector2();
    Baker baker(picture, true);
    for (size_t i = 0; i < shapes.size(); ++i)
    {
        Solid& solid = shapes[i].levels[0];
        for (Solid::Triangle& triangle : solid.triangles)
        {
            for (Solid::Corner& corner : triangle.corners)
            {
                const Vector3f& point = solid.points[corner.point];
                // The area is centred on the origin and fills the image, its top at v = 0. In an
                // area of 2 by 2, the point (0.5, 1) lands at (0.75, 0).
                corner.uv = {0.5f + point.x / area.x, 0.5f - point.y / area.y};
            }
        }
        baker.Add(shapes[i], uint32_t(i));
    }
    // No plots were set, so the colours at an outline may spread over the whole image.
    return baker.Bake(Occluders(shapes, false), Coat(picture["weather"]), {});
}
}
