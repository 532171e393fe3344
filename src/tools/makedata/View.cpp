/*
 * Draws a land as a perspective picture from a fixed place on it, for a given hour. The hour sets
 * the colours of sky, sun and haze once. Then each column of fine pixels is filled from the near
 * ground up to the sky, and the distance of what each pixel shows is kept beside its colour.
 * Trees, rocks, houses and tanks are painted over this with the same projection, and those
 * distances decide where a hill hides them. So the columns must be complete before any thing is
 * drawn, and the darkening of the corners comes last.
 */
#include "tools/makedata/Land.h"
#include "tools/makedata/Scenery.h"
#include "tools/makedata/Shapes.h"

/// A landscape as somebody sees it who stands in it: the land column by column, then what stands on it from
/// far to near.
namespace
{
using Paint::Colour;
using Paint::Lit;
using Paint::Mix;
using Paint::Path;
using Paint::Rgb;

constexpr float Far = 340;      // where the sky begins
constexpr float Opening = 1.1f; // slope over the height of the picture

class View
{
public:
    // The lists are sized from members set just before them, so this relies on the order in which
    // the members are declared: mWidth and mHeight, then mColours, then mDistances. Distances
    // start at Far, which stays the value of each pixel that shows sky.
    View(const MapRecipe& map, const Land& land, int width, int height, int fineness, float hour)
        : mMap(map), mLand(land), mPicture(width, height, fineness), mWidth(width * fineness),
          mHeight(height * fineness), mColours(size_t(mWidth) * size_t(mHeight)),
          mDistances(mColours.size(), Far)
    {
        // 1 at 13 h, 0 at 6 h and 20 h and beyond. At 9.5 h it is 1 - 3.5 / 7 = 0.5, halfway
        // between the two colours of each pair below.
        const float day = 1 - std::min(std::abs(hour - 13) / 7, 1.0f); // 0 at dawn and dusk
        mHigh = Mix(Rgb(0x2B3A4E), Rgb(0x7E97A6), day);
        mLow = Mix(Rgb(0xD98B52), Rgb(0xD5D6C8), day);
        mSun = Mix(Rgb(0xFFC98A), Rgb(0xFFF6E0), day);
        // In the slopes that GetSky takes, to the right and up: left of the middle before 13 h,
        // right of it after, and from 0.1 above the horizon at dawn to 0.4 at 13 h.
        mSunPlace = {hour < 13 ? -0.35f : 0.35f, 0.1f + day * 0.3f};
        mDarkness = 0.3f * (1 - day);
        mEye = mLand.GetHeight(Place.x, Place.y) + 10;
    }

    std::unique_ptr<ColourImage> Draw()
    {
        for (int column = 0; column < mWidth; ++column)
        {
            DrawColumn(column);
        }
        // Copies the columns into the picture. DrawThings paints over them, and the last Fill
        // darkens towards the corners: its alpha is 0 in the middle, about 0.31 at the middle of
        // the left edge and the full 0.5 in a corner.
        mPicture.Fill([this](float x, float y) { return mColours[GetPixel(x, y)]; });
        DrawThings();
        mPicture.Fill([this](float x, float y) {
            const float dx = (x / mPicture.GetAspect() - 0.5f) * 1.5f, dy = (y - 0.5f) * 1.3f;
            return Colour{0.03f, 0.03f, 0.04f, std::clamp((dx * dx + dy * dy) * 0.8f - 0.14f, 0.0f, 0.5f)};
        });
        return mPicture.Finish();
    }

private:
    static constexpr float Pitch = 0.2f;             // the camera looks down by this slope
    // The root of one half, so that (Forward, Forward) has the length 1 and distances ahead are
    // true world units.
    static constexpr float Forward = 0.70710678f;    // it looks north-east, over the river
    static constexpr Math::Vector2f Place{-60, -68}; // x, z

    // Takes picture units, in which the height is 1 and the width is the aspect; hence x too is
    // multiplied by mHeight. Clamped, because shapes may reach over the edge of the picture.
    size_t GetPixel(float x, float y) const
    {
        const int column = std::clamp(int(x * float(mHeight)), 0, mWidth - 1);
        const int row = std::clamp(int(y * float(mHeight)), 0, mHeight - 1);
        return size_t(row) * size_t(mWidth) + size_t(column);
    }

    // Both arguments are slopes: sideways or upwards per unit ahead, with 0 at the horizon. Below
    // the horizon the pow would get a negative base, so up is held at 0 there.
    Colour GetSky(float right, float up) const
    {
        Colour colour = Mix(mLow, mHigh, std::pow(std::max(up, 0.0f) * 1.7f, 0.7f));
        // The fraction changes fastest near the horizon and flattens higher up, so clouds look
        // squashed far away and tall overhead. The seed of the map shifts them sideways.
        const float clouds = Paint::Noise(right * 2.2f + 3 + float(mMap.seed), up * 9 / (0.35f + up), 31, 5);
        colour = Mix(colour, Lit(mLow, 0.25f), std::clamp(clouds * 3 - 1.5f, 0.0f, 0.55f));
        const float away = std::hypot(right - mSunPlace.x, up - mSunPlace.y);
        // A wide glow that has halved about 0.1 away from the sun, plus a disc: full up to about
        // 0.033, gone at 0.036, which gives it a soft rim.
        return Mix(colour, mSun,
                   std::exp(-away * 7) * 0.8f + std::clamp((0.036f - away) * 300, 0.0f, 1.0f) * 0.6f);
    }

    Colour Fog(const Colour& colour, float distance) const
    {
        // Darkens first and adds the haze after, so that the haze keeps its own brightness. The
        // share of haze is about 63% at 210 units and 80% at Far; the limit of 0.92 takes effect
        // only from about 530.
        return Mix(Lit(colour, -mDarkness), Mix(mLow, mHigh, 0.2f),
                   std::clamp(1 - std::exp(-distance / 210), 0.0f, 0.92f));
    }

    Colour GetGround(float x, float z, float height, float right, float slope, bool outside) const
    {
        if (height >= MapRecipe::WaterHeight)
        {
            const float blades = Paint::Noise(x * 5, z * 5, 15, 3) - 0.5f; // of grass
            return Lit(outside ? Rgb(0x4D5540) : mLand.GetColour(x, z), blades * 0.55f);
        }
        const float ripple = Paint::Noise(x * 1.2f, z * 1.2f, 3, 2) - 0.5f;
        // Water shows the sky at the slope under which it is seen, turned upwards: looking down by
        // 0.1 reads the sky at 0.18, give or take the ripple.
        const Colour mirrored = GetSky(right, -slope * 1.4f + 0.04f + ripple * 0.08f);
        return Mix(Lit(mirrored, 0.1f), Rgb(0x27414A), 0.4f + ripple * 0.5f);
    }

    /// Goes away from the eye; what rises above all that came before is seen.
    void DrawColumn(int column)
    {
        // The slope to the right of the middle of this column. The ray below goes on by exactly 1
        // ahead for each unit of distance, whatever its slope to the side. Distance is therefore
        // depth, not length along the ray, and agrees with what DrawThings computes.
        const float right = (float(column) + 0.5f - float(mWidth) / 2) / float(mHeight) * Opening;
        const float dx = Forward * (1 + right), dz = Forward * (1 - right);
        int lowest = mHeight;
        Colour last{};
        // Steps grow with the distance, from 0.016 at the start to about 1.4 at Far, since far
        // land covers fewer rows. That makes about 1100 steps, fewer when the land reaches the top
        // of the picture.
        for (float distance = 4; distance < Far && lowest > 0; distance *= 1.004f)
        {
            const float x = Place.x + dx * distance, z = Place.y + dz * distance;
            const bool outside = std::abs(x) > MapRecipe::Size / 2 || std::abs(z) > MapRecipe::Size / 2;
            // beyond the border hills go on
            const float height =
                outside ? MapRecipe::WaterHeight + 5 + 18 * Paint::Noise(x * 0.016f, z * 0.016f, 77, 3)
                        : mLand.GetHeight(x, z);
            // Below the water line the surface counts, not the bed, so that lakes are flat.
            const float slope = (std::max(height, MapRecipe::WaterHeight) - mEye) / distance;
            // A slope of 0, the horizon, lands at 0.5 - 0.2 / 1.1 = 0.32 of the height from the
            // top. DrawThing uses the same projection, and both must change together.
            const int row = std::max(int((0.5f - (slope + Pitch) / Opening) * float(mHeight)), 0);
            // Row numbers grow downwards: this land is no higher in the picture than nearer land,
            // so it is hidden.
            if (row >= lowest)
            {
                continue;
            }
            const Colour colour = Fog(GetGround(x, z, height, right, slope, outside), distance);
            const int rows = lowest - row;
            for (int i = 0; i < rows; ++i)
            {
                const size_t pixel = size_t(lowest - 1 - i) * size_t(mWidth) + size_t(column);
                // One step may uncover several rows; they blend from the last seen colour to this
                // one, or bands would show. The lowest strip has nothing before it and takes its
                // colour plain.
                mColours[pixel] = lowest == mHeight ? colour : Mix(last, colour, float(i + 1) / float(rows));
                mDistances[pixel] = distance;
            }
            last = colour;
            lowest = row;
        }
        for (int row = 0; row < lowest; ++row)
        {
            // The projection of the land backwards, from a row to the slope of its middle.
            const float up = (0.5f - (float(row) + 0.5f) / float(mHeight)) * Opening - Pitch;
            mColours[size_t(row) * size_t(mWidth) + size_t(column)] = GetSky(right, up + 0.02f);
        }
    }

    enum Kind
    {
        Tree,
        Rock,
        House,
        Tank
    };
    struct Thing
    {
        Kind kind;
        Math::Vector2f place;
        float distance, right; // ahead of the eye, to its right
    };

    void DrawThings()
    {
        std::vector<Thing> things;
        const auto add = [&](Kind kind, std::span<const Math::Vector2f> places) {
            for (const Math::Vector2f& place : places)
            {
                const float x = place.x - Place.x, z = place.y - Place.y;
                // The depth ahead and the slope to the side, as in DrawColumn. The tank at (-37,
                // -36) is 23 and 32 from the eye, so 55 * 0.707 = 39 ahead and -0.16 to the right,
                // which is left of the middle.
                const float distance = (x + z) * Forward;
                things.push_back({kind, place, distance, (x - z) * Forward / std::max(distance, 1.0f)});
            }
        };
        add(Tree, mMap.GetTrees());
        add(Rock, mMap.GetRocks());
        add(House, mMap.GetHouses());
        const Math::Vector2f tanks[] = {{-37, -36}, {-18, -30}, {-36, -12}};
        add(Tank, tanks);
        // Things hide one another only by this order; the kept distances know the land alone.
        std::sort(things.begin(), things.end(),
                  [](const Thing& a, const Thing& b) { return a.distance > b.distance; });
        for (const Thing& thing : things)
        {
            // Drops what is behind the eye or so close that it would fill the picture. Trees need
            // more room. This also keeps the division by the distance in DrawThing away from 0.
            if (thing.distance > (thing.kind == Tree ? 26.0f : 10.0f))
            {
                DrawThing(thing);
            }
        }
    }

    void DrawThing(const Thing& thing)
    {
        // At 39 units this is 0.023, so a tank 8.5 long covers a fifth of the height of the
        // picture.
        const float scale = 1 / (thing.distance * Opening); // picture units a world unit
        const float ground = mLand.GetHeight(thing.place.x, thing.place.y);
        const float x = mPicture.GetAspect() / 2 + thing.right / Opening;
        const float y = 0.5f - ((ground - mEye) / thing.distance + Pitch) / Opening;
        // Goes through int because a negative float must not be converted to an unsigned type
        // directly. Taken from the place, it gives a tree the same shape in each picture.
        const uint32_t seed = uint32_t(int(thing.place.x * 13 + thing.place.y * 7));
        // A flat shadow, drawn first so that the thing stands on it. The shapes below are in world
        // units with the foot at 0 and negative numbers upwards.
        mPicture.Fill(Path::Disc(0, 0, 1).Scaled(3.4f * scale, 0.7f * scale).Moved(x + scale, y),
                      Shade(thing, Rgb(0x14170F, 0.55f)));
        switch (thing.kind)
        {
        case Tree:
            return DrawTree(thing, x, y, scale, seed);
        case Rock:
            mPicture.Fill(
                Path::Polygon(
                    {{-1.8f, 0}, {-1.4f, -1}, {-0.4f, -1.7f}, {0.7f, -1.4f}, {1.7f, -0.5f}, {1.9f, 0.1f}})
                    .Scaled(scale, scale)
                    .Moved(x, y),
                Shade(thing, Rgb(0x6B6860)));
            mPicture.Fill(Path::Polygon({{-1.4f, -1}, {-0.4f, -1.7f}, {0.1f, -1.5f}, {-0.5f, -0.5f}})
                              .Scaled(scale, scale)
                              .Moved(x, y),
                          Shade(thing, Rgb(0x96917F)));
            return;
        case House:
            mPicture.Fill(Path::Box(-3.4f, -3.2f, 6.8f, 3.4f).Scaled(scale, scale).Moved(x, y),
                          Shade(thing, Rgb(0xA89C84)));
            mPicture.Fill(Path::Polygon({{-4, -3}, {-2.6f, -5.6f}, {2.6f, -5.6f}, {4, -3}})
                              .Scaled(scale, scale)
                              .Moved(x, y),
                          Shade(thing, Rgb(0x7A4A38)));
            mPicture.Fill(Path::Box(-2.4f, -2.2f, 1, 1.1f)
                              .Add(Path::Box(1.2f, -2.2f, 1, 1.1f))
                              .Add(Path::Box(-0.6f, -2, 1.1f, 2.2f))
                              .Scaled(scale, scale)
                              .Moved(x, y),
                          Shade(thing, Rgb(0x2E2A26)));
            return;
        case Tank:
            return DrawTank(thing, x, y, scale);
        }
    }

    /// One colour in the air of its distance; nothing where the land is nearer.
    Paint::Picture::Ink Shade(const Thing& thing, const Colour& colour) const
    {
        const Colour seen = Fog(colour, thing.distance);
        // The 3 units of play keep the ground around its foot from cutting into a thing: at 60,
        // land at 58 leaves it visible and a ridge at 50 hides it. The ink refers to this View and
        // must not outlive it.
        return [this, seen, distance = thing.distance, alpha = colour.a](float x, float y) {
            return Colour{seen.r, seen.g, seen.b, mDistances[GetPixel(x, y)] < distance - 3 ? 0 : alpha};
        };
    }

    /// Many round tufts, the lit ones last and nearer to the light.
    void DrawTree(const Thing& thing, float x, float y, float scale, uint32_t seed)
    {
        const bool slim = seed % 3 == 0;
        mPicture.Fill(Path::Polygon({{-0.25f, 0}, {-0.15f, -3}, {0.15f, -3}, {0.3f, 0}})
                          .Scaled(scale, scale)
                          .Moved(x, y),
                      Shade(thing, Rgb(0x30281E)));
        constexpr uint32_t greens[] = {0x232C1B, 0x35422A, 0x4C5A36, 0x6A7346};
        for (int layer = 0; layer < 4; ++layer)
        {
            const float heart = 1.3f - 0.3f * float(layer); // holds the tufts together
            const float middle = slim ? -5.2f : -4.4f;
            Path tufts = Path::Disc(0, 0, heart)
                             .Scaled(slim ? 0.7f : 1.2f, slim ? 2 : 1)
                             .Moved(-0.28f * float(layer), middle);
            for (int i = 0; i < 16; ++i)
            {
                // The layer takes no part, so all four layers use the same 16 random places and
                // sizes, and each bright tuft lies on its dark ones.
                const auto random = [&](int part) {
                    return Paint::Noise(float(i * 3 + part), 0, seed + 3) * 2 - 1;
                };
                // Each layer is drawn closer together, and moved up and to the left. The last one
                // has 0.49 of the spread and a shift of 0.84.
                const float spread = 1 - 0.17f * float(layer), lit = 0.28f * float(layer);
                const float dx = random(0) * (slim ? 0.8f : 2) * spread - lit,
                            dy = random(1) * (slim ? 3.4f : 1.9f) * spread - lit;
                tufts.Add(
                    Path::Disc(dx, dy + middle, (0.95f - 0.19f * float(layer)) * (1 + 0.3f * random(2))));
            }
            mPicture.Fill(tufts.Scaled(scale, scale).Moved(x, y), Shade(thing, Rgb(greens[layer])));
        }
    }

    void DrawTank(const Thing& thing, float x, float y, float scale)
    {
        constexpr float length = 8.5f;
        const Path tank =
            Shapes::Tank().Moved(-0.44f, -0.75f).Scaled(length * scale, length * scale).Moved(x, y);
        const auto paint = Shade(thing, Rgb(0x5E5F42)), mud = Shade(thing, Rgb(0x3A3427));
        mPicture.Emboss(tank,
                        [&](float px, float py) {
                            const float height =
                                (y - py) / (length * scale); // above the ground, in lengths of the tank
                            // From mud to paint: the share is 0 at 0.1 lengths above the ground
                            // and 1 at about 0.27, so roughly from 0.85 to 2.3 units up.
                            const Colour colour = Mix(mud(px, py), paint(px, py), height * 6 - 0.6f);
                            return Lit(colour, 0.15f * (Paint::Noise(px * 40, py * 40, 3, 2) - 0.5f));
                        },
                        {0.25f * scale, 0.03f * scale, 0, Fog(Rgb(0x16170F), thing.distance), 0.55f});
        // dust behind the tracks
        for (int i = 0; i < 14; ++i)
        {
            // The puffs start near the left end of the tank and grow, rise and fade as they go
            // further left.
            const float away = float(i) / 14;
            mPicture.Fill(Path::Disc(x - (3.4f + away * 6) * scale, y - (0.3f + away * 0.9f) * scale,
                                     (0.5f + away * 1.2f) * scale),
                          Shade(thing, Rgb(0xA89878, 0.13f * (1 - away))));
        }
    }

    // Both are only referred to, so map and land must outlive the View.
    const MapRecipe& mMap;
    const Land& mLand;
    Paint::Picture mPicture;
    int mWidth, mHeight; // in fine pixels
    std::vector<Colour> mColours;
    std::vector<float> mDistances; // of what each pixel shows
    Colour mHigh, mLow, mSun;
    Paint::Point mSunPlace;
    float mDarkness, mEye;
};
}

std::unique_ptr<ColourImage> Scenery::DrawView(int width, int height, float hour) const
{
    // With 2, each pixel of the finished picture is computed from four fine ones.
    const int fineness = width > 600 ? 1 : 2; // big pictures are seen from further away
    return View(mMap, mBare, width, height, fineness, hour).Draw();
}
