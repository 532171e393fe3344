/*
 * Draws the signs, flags, badges, ranks, medals and mouse pointers as images. Each public function
 * opens a Picture, lays paths on it from back to front with Emboss or Fill, and hands the finished
 * image to the caller, who owns it. Coordinates are shares of the height: y runs down from 0 to 1
 * and x from 0 to the aspect, so the same shapes serve at any size. Colours are mostly computed
 * for each point by small functions, which put light, grain and folds into them.
 */
#include "tools/makedata/pictures/Emblems.h"

#include "tools/makedata/pictures/Shapes.h"

namespace Emblems
{
namespace
{
using Paint::Colour;
using Paint::Lit;
using Paint::Mix;
using Paint::Picture;
using Paint::Rgb;

constexpr uint32_t Ink = 0x12171C, Steel = 0x4A5863, Paper = 0xE9E3D2, Amber = 0xF0A83C;

struct ArmyColours
{
    uint32_t field, second, sign;
};

// The army's number picks the row, so the rows must keep the order of the enum, and a new army
// needs a row here. The table is static, so the reference stays valid after the call.
const ArmyColours& GetColours(Army army)
{
    static constexpr ArmyColours colours[] = {{0x2F4E6E, 0xD9D3C0, 0xE9E3D2},
                                              {0x55504A, 0x8E3B2C, 0xE0B04A},
                                              {0x7A3030, 0x2B3F57, 0xE9E3D2},
                                              {0x2E3338, 0xB8862F, 0xE9E3D2}};
    return colours[army];
}

/// The mark of an army in a square around (x, y).
Path GetSign(Army army, float x, float y, float radius)
{
    switch (army)
    {
    case Allies:
        return Path::Star(x, y, radius, radius * 0.42f, 5);
    case Axis:
    {
        // Each tooth is made upright above the origin, from 0.9 to 1.2 of the radius, then turned
        // and only then moved; moving first would swing it around the wrong point. With its teeth
        // the wheel is wider than `radius`, so leave room for that.
        Path path = Path::Ring(x, y, radius, radius * 0.2f); // a cog wheel
        for (int i = 0; i < 8; ++i)
        {
            path.Add(Path::Box(-radius * 0.13f, -radius * 1.2f, radius * 0.26f, radius * 0.3f)
                         .Turned(45 * float(i))
                         .Moved(x, y));
        }
        return path.Add(Path::Disc(x, y, radius * 0.36f));
    }
    case Dominion:
    {
        Path path;
        for (int i = 0; i < 3; ++i)
        {
            // Three chevrons that point up, half a radius apart. Their tips lie at -0.7, -0.2 and
            // 0.3 of the radius from y.
            path.Add(Path::Line({{x - radius * 0.8f, y - radius * (0.1f - 0.5f * float(i))},
                                 {x, y - radius * (0.7f - 0.5f * float(i))},
                                 {x + radius * 0.8f, y - radius * (0.1f - 0.5f * float(i))}},
                                radius * 0.24f));
        }
        return path;
    }
    // An arrowhead with a notch in its base. It also serves any army that has no case of its own.
    default:
        return Path::Polygon({{x, y - radius},
                              {x + radius * 0.7f, y + radius * 0.8f},
                              {x, y + radius * 0.35f},
                              {x - radius * 0.7f, y + radius * 0.8f}});
    }
}

// Note the order: y comes before x. The light falls from 0.22 at the top to -0.28 at the bottom,
// and the noise is ten times finer down than across, which looks like brushed metal. Without x the
// scratches are straight lines.
Colour Metal(uint32_t colour, float y, float x = 0)
{
    return Lit(Rgb(colour), 0.22f - 0.5f * y + 0.12f * (Paint::Noise(x * 9, y * 90, 4, 2) - 0.5f));
}

void DrawPlate(Picture& picture)
{
    const Path plate = Path::Box(0.05f, 0.05f, picture.GetAspect() - 0.1f, 0.9f, 0.12f);
    picture.Emboss(plate, [](float x, float y) { return Metal(Steel, y, x); },
                   {0.05f, 0.03f, 0, Rgb(Ink), 0.5f});
    const Path inner = Path::Box(0.12f, 0.12f, picture.GetAspect() - 0.24f, 0.76f, 0.07f);
    picture.Fill(inner, [](float x, float y) {
        // The brightest point lies above the middle. The farthest corner of a square plate is 0.65
        // away, so the mix gets to about 0.98 there and the gradient spans the whole plate.
        const float away = std::hypot(x - 0.5f, y - 0.35f);
        return Mix(Rgb(0x35414B), Rgb(0x161C22), away * 1.5f);
    });
}

// Scales about the centre of the unit square, for which the sign has to be moved to the origin and
// back. With 0.66 a sign that fills 0 to 1 ends up between 0.17 and 0.83.
Path FitSign(const Path& sign, float size)
{
    return sign.Moved(-0.5f, -0.5f).Scaled(size, size).Moved(0.5f, 0.5f);
}

/// One of `count` marks on a shield: chevrons and bars lie above each other, the others stand in a cluster.
Path GetRankMark(int grade, int index, int count)
{
    // Centres the stack on 0.45, with index 0 at the bottom: three marks lie at 0.595, 0.45 and
    // 0.305.
    const float y = 0.45f + 0.145f * (float(count - 1) / 2 - float(index));
    if (grade < 2)
    {
        return Path::Line({{0.27f, y - 0.08f}, {0.5f, y + 0.09f}, {0.73f, y - 0.08f}}, 0.08f);
    }
    if (grade == 2)
    {
        return Path::Box(0.27f, y - 0.06f, 0.46f, 0.095f, 0.02f);
    }
    // The half step puts two marks side by side, three as two above one, and four in a square.
    // `count` must not be 0.
    const float turn = 2 * std::numbers::pi_v<float> * (float(index) + 0.5f) / float(count);
    // A single mark sits in the middle and is larger; four need a wider circle than two or three.
    const float away = count == 1 ? 0 : count == 4 ? 0.21f : 0.17f, radius = count == 1 ? 0.28f : 0.17f;
    return Path::Star(0.5f + away * std::sin(turn), 0.43f - away * std::cos(turn), radius,
                      radius * (grade == 3 ? 0.55f : 0.42f), grade == 3 ? 4 : 5);
}
}

std::unique_ptr<ColourImage> DrawIcon(const Path& sign, uint32_t colour, int size)
{
    Picture picture(size, size);
    DrawPlate(picture);
    // The plate has to be there first, as the sign lies on it. Taking 0.05 from y makes the sign a
    // little brighter.
    picture.Emboss(FitSign(sign, 0.66f), [=](float x, float y) { return Metal(colour, y - 0.05f, x); },
                   {0.022f, 0.014f, 0.06f, Rgb(0x0A0D10), 0.5f});
    return picture.Finish();
}

std::unique_ptr<ColourImage> DrawSign(const Path& sign, uint32_t colour, int size)
{
    // There is no plate here, so the sign stands alone and may fill more of the square.
    Picture picture(size, size, 6);
    picture.Emboss(FitSign(sign, 0.84f), [=](float x, float y) { return Metal(colour, y - 0.1f, x); },
                   {0.05f, 0.06f, 0, Rgb(0x0A0D10), 0.4f});
    return picture.Finish();
}

std::unique_ptr<ColourImage> DrawFlag(Army army, int width, int height)
{
    Picture cloth(width, height);
    const ArmyColours& colours = GetColours(army);
    const float aspect = cloth.GetAspect();
    constexpr float rim = 0.1f;
    // waves run over the cloth and grow away from the pole
    const auto wave = [aspect](float x) {
        return std::sin(x / aspect * 8.5f - 0.6f) * 0.035f * (0.35f + x / aspect);
    };
    // Along the top from left to right and back along the bottom, so that the outline closes
    // without crossing itself.
    std::vector<Paint::Point> outline;
    for (int i = 0; i <= 40; ++i)
    {
        const float x = 0.05f + (aspect - 0.1f) * float(i) / 40;
        outline.push_back({x, rim + wave(x)});
    }
    for (int i = 40; i >= 0; --i)
    {
        const float x = 0.05f + (aspect - 0.1f) * float(i) / 40;
        outline.push_back({x, 1 - rim + wave(x)});
    }
    const auto pattern = [&](float x, float y) {
        // Takes the wave out again: v is 0 at the upper edge of the cloth and 1 at the lower,
        // wherever the cloth hangs. Stripes therefore follow the folds.
        const float u = x / aspect, v = (y - wave(x) - rim) / (1 - 2 * rim);
        switch (army)
        {
        case Allies:
            return std::abs(v - 0.5f) > 0.36f ? colours.second : colours.field;
        case Axis:
            return std::abs(v - 0.5f) < 0.3f ? colours.second : colours.field;
        case Dominion:
            return u < 0.36f ? colours.second : colours.field;
        default:
            // A slanted border: the second colour takes 0.52 of the length at the top and 0.02 at
            // the bottom.
            return u + v * 0.5f < 0.52f ? colours.second : colours.field;
        }
    };
    const auto light = [&](float x, float y) {
        // Nearly the slope of the wave, so one flank of each fold is lit and the other is dark.
        // The two noises below are stretched in opposite directions and make the threads of the
        // weave.
        const float fold = std::cos(x / aspect * 8.5f - 0.9f) * 0.26f;
        return fold - 0.1f + 0.12f * (Paint::Noise(x * 70, y * 8, 2) - 0.5f) +
               0.06f * (Paint::Noise(x * 9, y * 80, 8) - 0.5f);
    };
    cloth.Emboss(Path::Polygon(outline),
                 [&](float x, float y) { return Lit(Rgb(pattern(x, y)), light(x, y)); },
                 {0.015f, 0.018f, 0.05f, Rgb(Ink), 0.3f});
    // The sign stands about in the middle of what the second colour leaves free at half height.
    // Whoever changes the limits in `pattern` should move it, too.
    const float middle = army == Dominion ? aspect * 0.66f : army == Vanguard ? aspect * 0.64f : aspect / 2;
    cloth.Fill(GetSign(army, middle, 0.5f + wave(middle), 0.2f),
               [&](float x, float y) { return Lit(Rgb(colours.sign), light(x, y) * 0.5f + 0.05f); });
    return cloth.Finish();
}

std::unique_ptr<ColourImage> DrawBadge(Army army, int size)
{
    Picture picture(size, size);
    const ArmyColours& colours = GetColours(army);
    // The discs and the sign share one centre, or the metal rim would get uneven. Even the cog
    // wheel, which reaches 1.2 times its 0.21, stays within the field of 0.345.
    picture.Emboss(Path::Disc(0.49f, 0.48f, 0.43f), [](float x, float y) { return Metal(0xA98A4A, y, x); },
                   {0.05f, 0.012f, 0.05f, Rgb(Ink), 0.7f});
    picture.Emboss(Path::Disc(0.49f, 0.48f, 0.345f),
                   [&](float x, float y) {
                       return Lit(Rgb(colours.field), 0.1f - 0.5f * std::hypot(x - 0.42f, y - 0.38f));
                   },
                   {0.02f, 0.01f, 0, Rgb(Ink), -0.5f});
    picture.Emboss(GetSign(army, 0.49f, 0.48f, 0.21f),
                   [&](float x, float y) { return Metal(colours.sign, y, x); },
                   {0.025f, 0.01f, 0.04f, Rgb(Ink), 0.6f});
    return picture.Finish();
}

std::unique_ptr<ColourImage> DrawRank(int level, int size)
{
    constexpr int levelsOfGrade = 4;
    constexpr struct
    {
        uint32_t cloth, metal;
    } grades[] = {{0x515B42, 0xD9A546},
                  {0x3F4A52, 0xD5DCE0},
                  {0x2F4766, 0xD5DCE0},
                  {0x2F4766, 0xE8B84A},
                  {0x7A2E28, 0xF2C85A}};
    // Four levels make a grade: level 4 gives grade 0 with 4 marks, level 5 grade 1 with 1 mark,
    // level 20 grade 4 with 4 marks. 20 is the highest that the five rows above allow. Level 0
    // gets grade 0 and no marks, so the loop below does nothing and the question mark takes their
    // place.
    const int grade = std::max(level - 1, 0) / levelsOfGrade, marks = level - grade * levelsOfGrade;

    Picture picture(size, size);
    const Path shield =
        Path::Polygon({{0.14f, 0.08f}, {0.86f, 0.08f}, {0.86f, 0.62f}, {0.5f, 0.93f}, {0.14f, 0.62f}});
    picture.Emboss(shield, [&](float x, float y) { return Metal(grades[grade].cloth, y, x); },
                   {0.04f, 0.02f, 0, Rgb(Ink), 0.5f});
    const Picture::Relief relief{0.02f, 0.012f, 0.03f, Rgb(0x171B14), 0.5f};
    if (level == 0)
    {
        picture.Emboss(Path::Text("?", 0.5f, 0.44f, 0.42f), Rgb(0xA8A694), relief);
    }
    for (int i = 0; i < marks; ++i)
    {
        picture.Emboss(
            GetRankMark(grade, i, marks), [&](float x, float y) { return Metal(grades[grade].metal, y, x); },
            relief);
    }
    return picture.Finish();
}

std::unique_ptr<ColourImage> DrawMedal(const Medal& medal, bool won, int size)
{
    Picture picture(size, size);
    // A medal that isn't won keeps a trace of its colours in dark grey. Every colour but the ink
    // of the relief goes through here.
    const auto tint = [won](uint32_t colour) {
        return won ? Rgb(colour) : Mix(Rgb(0x3A4249), Rgb(colour), 0.15f);
    };
    picture.Emboss(
        Path::Polygon({{0.32f, 0.05f}, {0.68f, 0.05f}, {0.68f, 0.36f}, {0.5f, 0.46f}, {0.32f, 0.36f}}),
        [&](float x, float y) {
            // A stripe in the middle and one along each edge; the ribbon is 0.18 wide on either
            // side of 0.5, so the outer ones are 0.045 wide.
            const bool stripe = std::abs(x - 0.5f) < 0.05f || std::abs(x - 0.5f) > 0.135f;
            return Lit(tint(stripe ? Paper : medal.ribbon),
                       0.08f - 0.25f * y + 0.1f * (Paint::Noise(x * 8, y * 90, 6) - 0.5f));
        },
        {0.015f, 0.01f, 0.04f, Rgb(Ink), 0.35f});
    const Picture::Relief relief{0.09f, 0.012f, 0.05f, Rgb(Ink), 0.7f};
    // After the ribbon, because the star's upper point at 0.39 covers the ribbon's tip at 0.46.
    picture.Emboss(
        Path::Star(0.5f, 0.67f, 0.28f, 0.14f, medal.points),
        [&](float, float y) { return Lit(tint(medal.metal), 0.5f - 0.7f * y); }, relief);
    // Smaller than the inner radius of the star, 0.14, so it stays within the star. It gets 0.2
    // more light to stand out from it.
    picture.Emboss(Path::Disc(0.5f, 0.67f, 0.085f),
                   [&](float, float y) { return Lit(tint(medal.metal), 0.7f - 0.7f * y); },
                   {0.03f, 0.008f, 0, Rgb(Ink), 0.6f});
    return picture.Finish();
}

std::unique_ptr<ColourImage> DrawMissing(int size)
{
    Picture picture(size, size);
    picture.Fill([](float x, float y) {
        // Slanted stripes, as x + y is constant along them. The sum is never negative here, which
        // fmod needs for an even pattern.
        const bool stripe = std::fmod(x + y, 0.25f) < 0.125f;
        return Lit(Rgb(stripe ? 0x2B333A : 0x20272D), 0.1f * (Paint::Noise(x * 30, y * 30, 3, 2) - 0.5f));
    });
    Path frame = Path::Box(0, 0, 1, 1);
    // Turned round, the outer outline runs against the inner one, so the two cancel out in the
    // middle and only a border 0.04 wide is filled. Otherwise the colour would cover the stripes.
    std::reverse(frame.outlines[0].begin(), frame.outlines[0].end());
    picture.Fill(frame.Add(Path::Box(0.04f, 0.04f, 0.92f, 0.92f)), Rgb(Amber, 0.8f));
    picture.Emboss(Path::Text("?", 0.5f, 0.5f, 0.5f), [](float x, float y) { return Metal(Amber, y, x); },
                   {0.03f, 0.02f, 0.05f, Rgb(Ink), 0.5f});
    return picture.Finish();
}

std::unique_ptr<ColourImage> DrawPointer()
{
    Picture picture(32, 32, 8);
    // The tip comes first and lies at about pixel (1.6, 1.3), close to the upper left corner.
    // Moving it moves the point that the player aims with.
    const Path arrow = Path::Polygon({{0.05f, 0.04f},
                                      {0.05f, 0.72f},
                                      {0.21f, 0.57f},
                                      {0.33f, 0.84f},
                                      {0.45f, 0.78f},
                                      {0.33f, 0.53f},
                                      {0.55f, 0.51f}});
    picture.Emboss(arrow, [](float, float y) { return Mix(Rgb(0xF4EFE0), Rgb(0xB9AF95), y); },
                   {0.05f, 0.035f, 0.08f, Rgb(Ink), 0.5f});
    return picture.Finish();
}

std::unique_ptr<ColourImage> DrawWaitingPointer()
{
    Picture picture(32, 32, 8);
    Path glass = Path::Polygon({{0.28f, 0.14f},
                                {0.72f, 0.14f},
                                {0.69f, 0.32f},
                                {0.54f, 0.5f},
                                {0.69f, 0.68f},
                                {0.72f, 0.86f},
                                {0.28f, 0.86f},
                                {0.31f, 0.68f},
                                {0.46f, 0.5f},
                                {0.31f, 0.32f}});
    picture.Emboss(glass, Rgb(0x9FB2B8), {0.04f, 0.035f, 0.06f, Rgb(Ink), 0.5f});
    // The sand: what is left ends just above the neck at 0.5, and a heap lies below it.
    picture.Fill(Path::Polygon({{0.37f, 0.3f}, {0.63f, 0.3f}, {0.5f, 0.48f}}), Rgb(Amber));
    picture.Fill(Path::Polygon({{0.35f, 0.82f}, {0.5f, 0.62f}, {0.65f, 0.82f}}), Rgb(Amber));
    const Picture::Relief relief{0.04f, 0.03f, 0, Rgb(Ink), 0.5f};
    // The caps come last, to cover the ends of the glass at 0.14 and 0.86.
    picture.Emboss(Path::Box(0.2f, 0.07f, 0.6f, 0.1f, 0.03f), Rgb(Paper), relief);
    picture.Emboss(Path::Box(0.2f, 0.83f, 0.6f, 0.1f, 0.03f), Rgb(Paper), relief);
    return picture.Finish();
}

std::unique_ptr<ColourImage> DrawAttackPointer()
{
    Picture picture(32, 32, 8);
    // Scaling keeps the centre in place, so this one aims with its middle and not with a corner as
    // the arrow does.
    picture.Emboss(FitSign(Shapes::Target(), 0.96f),
                   [](float, float y) { return Mix(Rgb(0xE2573B), Rgb(0xA52F1F), y); },
                   {0.03f, 0.035f, 0.05f, Rgb(Ink), 0.5f});
    return picture.Finish();
}
}
