#include "tools/makedata/pictures/KeyArt.h"

#include <numbers>

#include "tools/makedata/pictures/Figures.h"

using namespace Paint;

const KeyArt::Light KeyArt::Dawn{"dawn",   0x1B2C3C, 0x5F6F78, 0xF0C184,
                                 0xFFF3D0, 0x9A8C7C, 0x080B0E, {1.1f, 0.44f}},
    KeyArt::Noon{"noon", 0x27343F, 0x5C6C74, 0xB9B9A6, 0xFFF8E0, 0x7C8A88, 0x090C0C, {1.2f, 0.22f}},
    KeyArt::Evening{"evening", 0x1A1626, 0x66303A, 0xE0683A, 0xFFC98A, 0x94423A, 0x09070B, {0.9f, 0.47f}},
    KeyArt::Dusk{"dusk", 0x14202C, 0x7A4A3C, 0xF29A45, 0xFFE3A6, 0xB5643C, 0x08090C, {1.02f, 0.455f}},
    KeyArt::Night{"night", 0x050912, 0x14253E, 0x45698C, 0xCFE0F0, 0x30506F, 0x03050A, {1.16f, 0.24f}};

namespace
{
constexpr float FullWidth = 16 / 9.0f;
constexpr int PatternSize = 256;
constexpr Point Fires[] = {{0.79f, 0.625f}, {0.665f, 0.63f}};

float Ease(float from, float to, float value)
{
    const float share = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return share * share * (3 - 2 * share);
}

float Chance(int index, uint32_t seed)
{
    return Noise(float(index), 0, seed);
}

/// How much of the dark lies over a place, so that texts can be read there.
float GetShade(float x, float y)
{
    const float corners = 0.45f * Ease(0.55f, 1.15f, std::hypot(x - 1.05f, (y - 0.45f) * 1.2f));
    return 1 - (1 - 0.72f * Ease(0.85f, 0.2f, x)) * (1 - corners);
}

/// Far to near, each layer darker than the last and paler at its foot.
class ValleyPainter
{
public:
    using Ridge = std::function<float(float x)>;

    ValleyPainter(const KeyArt::Light& light, Picture& picture, uint32_t variant)
        : mLight(light), mPicture(picture), mVariant(variant)
    {}

    void PaintDistance()
    {
        mPicture.Fill([this](float x, float y) { return GetSky(x, y); });
        const auto mountains = [](float height, float rise, float scale, uint32_t seed) {
            return [=](float x) { // they leave a gap for the low sun
                const float crest = 1 - std::abs(2 * Noise(x * scale, 0.5f, seed, 6) - 1);
                return height - rise * crest * (0.25f + Ease(0.05f, 0.75f, std::abs(x - 1.02f)));
            };
        };
        PaintLayer(Below(mountains(0.53f, 0.15f, 2.3f, 11 + mVariant)), 0.14f, 0.56f);
        PaintLayer(Below(mountains(0.565f, 0.11f, 1.7f, 23 + mVariant)), 0.3f, 0.6f);

        const Ridge woods = [](float x) { return 0.625f - 0.07f * Noise(x * 2.1f, 0.5f, 37, 3); };
        PaintLayer(Below(woods).Add(Forest(woods, 620, 0.02f, 5)), 0.46f, 0.66f);

        const Ridge village = [](float x) {
            return 0.64f + 0.03f * Ease(0.1f, 0.5f, std::abs(x - 0.76f)) + 0.012f * Noise(x * 6, 0.5f, 41, 3);
        };
        PaintLayer(Below(village).Add(Village(village)), 0.64f, 0.73f);
        for (const Point& fire : Fires)
        {
            PaintGlow(fire, 0.05f, Rgb(0xFF8A30, 0.7f));
        }

        const Ridge slope = [](float x) {
            return 0.76f - 0.1f * Ease(0.6f, 0, x) - 0.03f * Noise(x * 3, 0.5f, 53, 3);
        };
        PaintLayer(Below(slope).Add(Forest(slope, 210, 0.07f, 9 + mVariant)), 0.82f, 0.86f);
    }

    void PaintForeground()
    {
        const Ridge ridge = [](float x) {
            return 0.865f - 0.215f * Ease(0.25f, 1.32f, x) + 0.012f * Noise(x * 9, 0.5f, 67, 4);
        };
        const auto stand = [&](const Path& figure, float x, float size, float degrees = 0) {
            return figure.Scaled(size, size).Turned(degrees).Moved(x, ridge(x) + 0.003f);
        };
        Path shapes = Below(ridge);
        // A tank behind its riflemen, a patrol out of the wood, or two tanks.
        const std::vector<Point> tanks[] = {
            {{1.335f, 0.37f}}, {}, {{1.44f, 0.27f}, {1.02f, 0.25f}}}; // x, size
        const std::vector<float> men[] = {
            {1.075f, 0.965f, 0.875f, 1.62f}, {1.4f, 1.27f, 1.19f, 1.04f, 0.92f}, {}};
        Path details;
        for (const auto& [x, size] : tanks[mVariant % 3])
        {
            const float tilt = 50 * (ridge(x + size / 3) - ridge(x - size / 3)) / (size / 1.5f);
            shapes.Add(stand(Figures::Tank(), x, size, tilt));
            details.Add(stand(Figures::TankDetails(), x, size, tilt));
        }
        constexpr float strides[] = {0.9f, -0.45f, 0.7f, -0.8f, 0.5f};
        const float* stride = strides;
        for (const float x : men[mVariant % 3])
        {
            shapes.Add(stand(Figures::Rifleman(*stride++), x, 0.1f + 0.03f * x, -3));
        }
        if (mVariant % 3 == 1)
        {
            shapes.Add(stand(Figures::Spruce(5), 1.53f, 0.46f)).Add(stand(Figures::Spruce(6), 1.62f, 0.33f));
        }
        shapes.Add(stand(Figures::TelegraphPole(), 1.715f, 0.4f, 5));
        shapes.Add(stand(Figures::Spruce(3), 0.06f, 0.56f)).Add(stand(Figures::Spruce(8), 0.16f, 0.4f));
        for (int i = 0; i < 1500; ++i) // grass
        {
            const float x = FullWidth * Chance(i, 71), y = ridge(x) + 0.003f;
            const float height = 0.004f + 0.03f * Chance(i, 72) * Ease(0.4f, 0.9f, Noise(x * 22, 0.5f, 73));
            shapes.Add(Path::Polygon(
                {{x - 0.0011f, y}, {x + height * (Chance(i, 74) - 0.7f), y - height}, {x + 0.0011f, y}}));
        }

        mPicture.Fill(shapes.Moved(-0.0008f, -0.0012f), [this](float x, float y) { // a rim of light
            Colour rim = Rgb(mLight.sun);
            rim.a = 0.8f * GetGlow(x, y, 0.4f);
            return rim;
        });
        mPicture.Fill(shapes, [&](float x, float y) {
            const float turf =
                Noise(x * 30, y * 110, 79, 3) * Ease(0.22f, 0, y - ridge(x)) * Ease(0, 0.02f, y - ridge(x));
            return Mix(Rgb(mLight.dark), Rgb(mLight.haze),
                       0.22f * GetGlow(x, y, 0.16f) + 0.2f * turf * GetGlow(x, y, 0.6f));
        });
        mPicture.Fill(details, Rgb(mLight.haze, 0.22f));
    }

    void PaintShade()
    {
        mPicture.Fill([this](float x, float y) { return Rgb(mLight.dark, GetShade(x, y)); });
    }

private:
    float GetGlow(float x, float y, float reach) const
    {
        return std::exp(-std::hypot(x - mLight.sunPlace.x, y - mLight.sunPlace.y) / reach);
    }

    Colour GetSky(float x, float y) const
    {
        const Colour sun = Rgb(mLight.sun), horizon = Rgb(mLight.horizon);
        const float low = y / 0.52f * (0.72f + 0.4f * GetGlow(x, y, 0.7f));
        Colour sky =
            Mix(Mix(Rgb(mLight.zenith), Rgb(mLight.sky), Ease(0, 0.62f, low)), horizon, Ease(0.42f, 1, low));
        const float dx = x - mLight.sunPlace.x, dy = y - mLight.sunPlace.y, distance = std::hypot(dx, dy);
        const float rays = Noise(dx / (distance + 0.01f) * 5, dy / (distance + 0.01f) * 5, 3, 2);
        sky = Mix(sky, sun, GetGlow(x, y, 0.11f) * 0.9f + 0.22f * rays * GetGlow(x, y, 0.3f));
        sky = Mix(sky, Lit(sun, 0.7f), Ease(0.036f, 0.03f, distance));

        // A ceiling of clouds in perspective. Where they thin out towards the sun, its light comes through.
        const auto clouds = [this](float across, float down) {
            const float depth = 1 / (0.68f - std::min(down, 0.6f));
            return Noise((across - 1) * depth * 1.3f + 9, depth * 3.6f, 17 + mVariant, 6);
        };
        const float here = clouds(x, y), nearer = clouds(x - dx * 0.02f, y + 0.008f);
        const float cover = Ease(0.46f, 0.66f, here) * Ease(0.5f, 0.3f, y);
        const Colour body = Mix(Lit(Rgb(mLight.zenith), -0.2f), Rgb(mLight.sky), low * 1.1f);
        const float edge = Ease(-0.02f, 0.09f, here - nearer) * (0.12f + 1.3f * GetGlow(x, y, 0.35f));
        return Mix(sky, Mix(body, Mix(horizon, sun, GetGlow(x, y, 0.2f)), edge), cover * 0.9f);
    }

    static Path Below(const Ridge& ridge)
    {
        constexpr int steps = 600;
        std::vector<Point> outline{{FullWidth + 0.01f, 1.01f}, {-0.01f, 1.01f}};
        for (int i = -2; i <= steps + 2; ++i)
        {
            const float x = FullWidth * float(i) / steps;
            outline.push_back({x, ridge(x)});
        }
        return Path::Polygon(std::move(outline));
    }

    static Path Forest(const Ridge& ridge, int count, float height, uint32_t seed)
    {
        Path trees;
        for (int i = 0; i < count; ++i)
        {
            const float x = FullWidth * Chance(i, seed);
            const float size = height * (0.5f + 0.7f * Chance(i, seed + 1)) *
                               Ease(0.25f, 0.55f, Noise(x * 5, 0.5f, seed + 2)); // with clearings
            trees.Add(
                Figures::Spruce(uint32_t(i)).Scaled(size * 1.2f, size).Moved(x, ridge(x) + size * 0.1f));
        }
        return trees;
    }

    static Path Village(const Ridge& ridge)
    {
        const auto stand = [&](const Path& figure, float x, float size) {
            return figure.Scaled(size, size).Moved(x, ridge(x));
        };
        Path village = stand(Figures::Church(), 0.715f, 0.1f);
        int index = 0;
        for (const float x : {0.6f, 0.635f, 0.668f, 0.79f, 0.825f, 0.862f, 0.91f})
        {
            const float size = 0.02f + 0.008f * Chance(++index, 43);
            village.Add(
                stand(Figures::House(1.1f + 0.5f * Chance(index, 44), index == 3 || index == 4), x, size));
        }
        for (const float x : {0.42f, 0.45f, 0.53f, 0.565f, 0.888f, 0.95f, 0.975f, 1.06f})
        {
            ++index;
            village.Add(stand(Figures::Oak(uint32_t(index)), x, 0.026f + 0.018f * Chance(index, 45)));
        }
        return village;
    }

    /// Nearness 0 to 1; the foot is where the mist lies thickest.
    void PaintLayer(const Path& area, float nearness, float foot)
    {
        const Colour air = Rgb(mLight.haze), shadow = Mix(Rgb(mLight.dark), Rgb(mLight.zenith), 0.6f);
        mPicture.Fill(area, [&](float x, float y) {
            const float glow = GetGlow(x, y, 0.3f);
            const Colour lit = Mix(Mix(Rgb(mLight.sky), air, 0.3f + 2 * glow), Rgb(mLight.horizon), glow);
            const float mist = 0.16f * Ease(foot - 0.1f, foot, y);
            return Mix(lit, shadow, nearness + 0.2f * (1 - glow) * (1 - nearness) - mist);
        });
    }

    void PaintGlow(Point place, float radius, const Colour& colour)
    {
        mPicture.Fill(Path::Disc(place.x, place.y, radius), [&](float x, float y) {
            const float share = Ease(radius, 0, std::hypot(x - place.x, (y - place.y) * 1.4f));
            return Colour{colour.r, colour.g, colour.b, colour.a * share * share * share};
        });
    }

    const KeyArt::Light& mLight;
    Picture& mPicture;
    uint32_t mVariant;
};

void BlendPixel(MathPrim::PackedColour& pixel, MathPrim::PackedColour colour, float share)
{
    const auto weight = uint32_t(std::clamp(share, 0.0f, 1.0f) * 256);
    const auto mix = [&](uint32_t mask) {
        return ((pixel & mask) * (256 - weight) + (colour & mask) * weight) >> 8 & mask;
    };
    pixel = 0xFF000000 | mix(0xFF00FF) | mix(0x00FF00);
}
}

KeyArt::KeyArt(const Light& light, int width, int height, uint32_t variant) : mLight(light)
{
    Picture whole(width, height, 1), front(width, height, 1);
    ValleyPainter painter(light, whole, variant);
    painter.PaintDistance();
    painter.PaintForeground();
    painter.PaintShade();
    mStill = whole.Finish();
    ValleyPainter(light, front, variant).PaintForeground();
    AddVeils(*front.Finish());

    // Four copies of a noise, each fading out towards the edges where the others take over.
    constexpr float hills = 6;
    for (int i = 0; i < PatternSize * PatternSize; ++i)
    {
        const float u = float(i % PatternSize) / PatternSize, v = float(i / PatternSize) / PatternSize;
        const auto row = [u](float y) {
            return std::lerp(Noise((u + 1) * hills, y, 83, 4), Noise(u * hills, y, 83, 4), u);
        };
        mPattern.push_back(std::lerp(row((v + 1) * hills), row(v * hills), v));
    }
}

void KeyArt::AddVeils(const ColourImage& foreground)
{
    const Colour soot = Mix(Rgb(mLight.dark), Rgb(mLight.sky), 0.3f);
    const Colour mist = Mix(Rgb(mLight.haze), Rgb(mLight.horizon), 0.35f);
    for (uint32_t i = 0; i < foreground.count; ++i)
    {
        const float x = float(i % foreground.width) / float(foreground.height);
        const float y = float(i / foreground.width) / float(foreground.height);
        const float open = 1 - float(foreground.data[i] >> 24) / 255;
        const auto shaded = [&](const Colour& colour) {
            return Mix(colour, Rgb(mLight.dark), GetShade(x, y)).ToPacked();
        };
        float size = 1;
        for (const Point& fire : Fires)
        {
            const float up = (fire.y - y) / size, width = 0.006f + 0.2f * std::max(up, 0.0f);
            const float across = (x - fire.x + size * (0.1f * up + 0.9f * up * up)) / (width * size);
            const float density =
                Ease(1.3f, 0.1f, std::abs(across)) * Ease(0, 0.015f, up) * Ease(0.55f, 0.05f, up);
            if (density * open > 0.01f)
            {
                const Colour colour = Mix(soot, Rgb(0xE8742A), 0.8f * Ease(0.06f, 0, up));
                mSmoke.push_back(
                    {i, across * 0.13f + size, std::log(width) * 0.62f, density * open, shaded(colour)});
            }
            size *= 0.6f;
        }
        const float density = 0.42f * Ease(0.075f, 0, std::abs(y - 0.69f)) * open;
        if (density > 0.01f)
        {
            mMist.push_back({i, x * 1.6f, y * 7, density, shaded(mist)});
        }
    }
}

float KeyArt::GetPattern(float u, float v) const
{
    const float x = (u + 8) * PatternSize, y = (v + 8) * PatternSize;
    const auto at = [&](int right, int down) {
        return mPattern[size_t((int(y) + down) % PatternSize * PatternSize + (int(x) + right) % PatternSize)];
    };
    const float right = x - float(int(x)), down = y - float(int(y));
    const float above = at(0, 0) + (at(1, 0) - at(0, 0)) * right,
                below = at(0, 1) + (at(1, 1) - at(0, 1)) * right;
    return above + (below - above) * down;
}

std::unique_ptr<ColourImage> KeyArt::Draw(float turn) const
{
    auto image = std::make_unique<ColourImage>(mStill->width, mStill->height);
    std::copy_n(mStill->data, mStill->count, image->data);
    for (const Veil& veil : mSmoke)
    {
        const float billow = GetPattern(veil.u, veil.v - turn);
        BlendPixel(image->data[veil.index], veil.colour,
                   0.85f * Ease(0, 0.75f, veil.density * (billow * 2.6f - 0.55f)));
    }
    for (const Veil& veil : mMist)
    {
        BlendPixel(image->data[veil.index], veil.colour,
                   veil.density * Ease(0.3f, 0.75f, GetPattern(veil.u + turn, veil.v)));
    }
    DrawSparks(*image, turn);
    return image;
}

void KeyArt::DrawSparks(ColourImage& image, float turn) const
{
    constexpr float circle = 2 * std::numbers::pi_v<float>;
    const float scale = float(image.height);
    for (int i = 0; i < 46; ++i)
    {
        const float age = std::fmod(turn * float(1 + i % 2) + Chance(i, 91), 1.0f);
        const float sway = 0.015f * std::sin(circle * (age * 2 + Chance(i, 92)));
        const float x = scale * (0.7f + 1.2f * Chance(i, 93) - 0.35f * age + sway);
        const float y = scale * (1 - 0.25f * Chance(i, 94) - 0.42f * age);
        const float radius = scale * (0.0018f + 0.0022f * Chance(i, 95));
        const float brightness = std::sin(age * circle / 2) * (0.6f + 0.3f * std::sin(age * 40 + float(i)));
        for (int row = int(y - radius); row <= int(y + radius) + 1; ++row)
        {
            for (int column = int(x - radius); column <= int(x + radius) + 1; ++column)
            {
                if (uint32_t(row) < image.height && uint32_t(column) < image.width)
                {
                    BlendPixel(image.data[uint32_t(row) * image.width + uint32_t(column)], 0xFFB050,
                               brightness * Ease(radius, 0, std::hypot(float(column) - x, float(row) - y)));
                }
            }
        }
    }
}
