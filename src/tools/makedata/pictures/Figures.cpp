#include "tools/makedata/pictures/Figures.h"

namespace Figures
{
namespace
{
using Paint::Point;

/// Thickness at the start and at the end.
Path Limb(Point from, Point to, float first, float last)
{
    const float length = std::hypot(to.x - from.x, to.y - from.y);
    const float x = (from.y - to.y) / length / 2, y = (to.x - from.x) / length / 2;
    return Path::Polygon({{from.x + x * first, from.y + y * first},
                          {to.x + x * last, to.y + y * last},
                          {to.x - x * last, to.y - y * last},
                          {from.x - x * first, from.y - y * first}})
        .Add(Path::Disc(from.x, from.y, first / 2))
        .Add(Path::Disc(to.x, to.y, last / 2));
}

/// With its helmet, around the origin, for a man of one unit.
Path Head()
{
    return Path::Disc(0, 0.012f, 0.052f)
        .Add(Path::Polygon({{-0.085f, 0.0f},
                            {-0.068f, -0.012f},
                            {-0.06f, -0.045f},
                            {-0.035f, -0.068f},
                            {0.005f, -0.076f},
                            {0.045f, -0.064f},
                            {0.066f, -0.035f},
                            {0.072f, 0.005f},
                            {0.082f, 0.026f},
                            {0.03f, 0.02f}}))
        .Add(Limb({0.008f, 0.03f}, {0.02f, 0.1f}, 0.06f, 0.07f));
}

constexpr float WheelPlaces[] = {-0.3f, -0.18f, -0.06f, 0.06f, 0.18f, 0.3f};
}

Path Tank()
{
    Path tank = Path::Line({{-0.44f, -0.2f},
                            {-0.49f, -0.175f},
                            {-0.5f, -0.135f},
                            {-0.475f, -0.1f},
                            {-0.33f, -0.01f},
                            {0.33f, -0.01f},
                            {0.47f, -0.09f},
                            {0.495f, -0.125f},
                            {0.485f, -0.165f},
                            {0.44f, -0.19f}},
                           0.02f);
    for (const float x : WheelPlaces)
    {
        tank.Add(Path::Disc(x, -0.066f, 0.05f));
    }
    tank.Add(Path::Disc(-0.44f, -0.148f, 0.055f)).Add(Path::Disc(0.435f, -0.135f, 0.052f));
    tank.Add(Path::Polygon({{-0.43f, -0.11f},
                            {-0.52f, -0.2f},
                            {-0.47f, -0.222f},
                            {-0.33f, -0.325f},
                            {0.16f, -0.33f},
                            {0.48f, -0.285f},
                            {0.51f, -0.2f},
                            {0.42f, -0.085f},
                            {-0.37f, -0.075f}}));
    tank.Add(Path::Polygon({{-0.2f, -0.32f},
                            {-0.235f, -0.36f},
                            {-0.225f, -0.425f},
                            {-0.17f, -0.462f},
                            {-0.05f, -0.478f},
                            {0.13f, -0.474f},
                            {0.215f, -0.45f},
                            {0.23f, -0.375f},
                            {0.16f, -0.35f},
                            {0.14f, -0.32f}}));
    tank.Add(Path::Box(-0.275f, -0.432f, 0.07f, 0.085f, 0.025f)); // the gun's shield
    tank.Add(Limb({-0.26f, -0.392f}, {-0.36f, -0.4f}, 0.044f, 0.038f));
    tank.Add(Limb({-0.36f, -0.4f}, {-0.74f, -0.43f}, 0.028f, 0.021f));
    tank.Add(Path::Box(-0.026f, -0.018f, 0.052f, 0.036f, 0.008f).Turned(4.5f).Moved(-0.75f, -0.431f));
    tank.Add(Limb({-0.4f, -0.265f}, {-0.47f, -0.27f}, 0.014f, 0.008f));

    // The commander in his open hatch, the aerial, and the crew's baggage.
    tank.Add(Path::Box(-0.01f, -0.5f, 0.125f, 0.04f, 0.01f));
    tank.Add(Limb({0.115f, -0.495f}, {0.14f, -0.575f}, 0.013f, 0.011f));
    tank.Add(Limb({0.052f, -0.49f}, {0.044f, -0.55f}, 0.058f, 0.056f));
    tank.Add(Head().Scaled(0.33f, 0.33f).Moved(0.036f, -0.602f));
    tank.Add(Path::Line({{0.04f, -0.56f}, {-0.005f, -0.548f}, {0.004f, -0.595f}}, 0.018f));
    tank.Add(Path::Box(-0.018f, -0.607f, 0.04f, 0.014f, 0.003f));
    tank.Add(Path::Line({{0.19f, -0.45f}, {0.2f, -0.6f}, {0.222f, -0.74f}, {0.255f, -0.85f}}, 0.0035f));
    tank.Add(Path::Box(0.27f, -0.37f, 0.1f, 0.08f, 0.006f)).Add(Path::Disc(0.405f, -0.322f, 0.033f));
    tank.Add(Path::Box(0.475f, -0.3f, 0.05f, 0.085f, 0.008f));
    return tank;
}

Path TankDetails()
{
    Path details = Path::Line({{-0.49f, -0.208f}, {0.49f, -0.208f}}, 0.005f);
    details.Add(Path::Line({{-0.19f, -0.33f}, {0.14f, -0.335f}}, 0.004f));
    details.Add(Path::Line({{-0.2f, -0.425f}, {-0.15f, -0.45f}, {0.12f, -0.46f}}, 0.004f));
    details.Add(Path::Star(-0.02f, -0.268f, 0.04f, 0.016f, 5));
    details.Add(Path::Ring(-0.44f, -0.148f, 0.042f, 0.004f)).Add(Path::Ring(0.435f, -0.135f, 0.04f, 0.004f));
    for (const float x : WheelPlaces)
    {
        details.Add(Path::Ring(x, -0.066f, 0.042f, 0.004f)).Add(Path::Disc(x, -0.066f, 0.009f));
    }
    return details;
}

Path Rifleman(float stride)
{
    const Point hip{0.03f, -0.5f}, shoulder{-0.025f, -0.765f};
    Path man = Head().Moved(-0.055f, -0.895f);
    man.Add(Limb(hip, shoulder, 0.16f, 0.155f));
    man.Add(Path::Box(0, -0.1f, 0.115f, 0.2f, 0.035f).Turned(-10).Moved(0.05f, -0.7f)); // pack
    man.Add(Path::Disc(0.085f, -0.825f, 0.038f)).Add(Path::Box(0.08f, -0.55f, 0.06f, 0.1f, 0.02f));
    for (const float swing : {stride, -stride})
    {
        const Point knee{hip.x - 0.035f - 0.105f * swing, -0.275f};
        const Point ankle{knee.x + (swing > 0 ? 0.03f - 0.06f * swing : 0.03f - 0.1f * swing),
                          -0.04f + 0.04f * std::min(swing, 0.0f)};
        man.Add(Limb(hip, knee, 0.135f, 0.092f)).Add(Limb(knee, ankle, 0.092f, 0.058f));
        man.Add(Limb(ankle, {ankle.x - 0.08f, -0.015f}, 0.062f, 0.04f));
    }
    const Point elbow{-0.06f, -0.61f}, hand{-0.215f, -0.6f};
    man.Add(Limb(shoulder, elbow, 0.085f, 0.066f)).Add(Limb(elbow, hand, 0.062f, 0.045f));
    const float rise = 0.06f * stride; // no two carry it alike
    man.Add(Limb({0.1f, -0.56f + rise}, {-0.32f, -0.635f - rise / 3}, 0.05f, 0.026f));
    return man.Add(Limb({-0.32f, -0.638f - rise / 3}, {-0.46f, -0.665f - rise * 0.8f}, 0.015f, 0.011f));
}

Path Spruce(uint32_t seed)
{
    constexpr int tiers = 9;
    std::vector<Point> outline{{0, -1}};
    for (const float side : {1.0f, -1.0f})
    {
        for (int i = 1; i <= tiers; ++i)
        {
            const float down = float(i) / tiers;
            const float reach = side * down * (0.13f + 0.12f * Paint::Noise(float(i), side, seed));
            outline.push_back({reach, down * 0.92f - 1});
            outline.push_back({reach * 0.45f, down * 0.92f - 1.015f});
        }
        outline.push_back({side * 0.02f, 0.1f});
        std::reverse(outline.begin(), outline.end());
    }
    return Path::Polygon(std::move(outline));
}

Path Oak(uint32_t seed)
{
    Path tree = Limb({0, 0.1f}, {0.02f, -0.5f}, 0.1f, 0.06f);
    for (int i = 0; i < 40; ++i)
    {
        const float angle = float(i) * 2.4f, reach = 0.36f * std::sqrt(float(i) / 40);
        const float size = 0.05f + 0.08f * Paint::Noise(float(i), 0, seed);
        tree.Add(Path::Star(std::cos(angle) * reach * 1.15f, std::sin(angle) * reach * 0.85f - 0.6f, size,
                            size * 0.8f, 6));
    }
    return tree;
}

Path House(float length, bool isRuin)
{
    const float x = length / 2;
    if (isRuin)
    {
        return Path::Polygon({{-x, 0.3f},
                              {-x, -0.6f},
                              {-x + 0.2f, -1},
                              {-x + 0.3f, -0.7f},
                              {-x + 0.34f, -0.42f},
                              {0, -0.5f},
                              {0.1f, -0.25f},
                              {x - 0.2f, -0.35f},
                              {x - 0.12f, -0.75f},
                              {x, -0.6f},
                              {x, 0.3f}})
            .Add(Path::Line({{-x + 0.2f, -0.9f}, {x - 0.3f, -0.55f}}, 0.04f));
    }
    return Path::Polygon({{-x, 0.3f},
                          {-x, -0.5f},
                          {-x - 0.08f, -0.5f},
                          {-x + 0.25f, -1},
                          {x - 0.25f, -1},
                          {x + 0.08f, -0.5f},
                          {x, -0.5f},
                          {x, 0.3f}})
        .Add(Path::Box(x - 0.5f, -1.18f, 0.12f, 0.3f));
}

Path Church()
{
    return Path::Polygon({{-0.075f, 0.1f},
                          {-0.075f, -0.55f},
                          {-0.095f, -0.55f},
                          {-0.04f, -0.66f},
                          {0, -0.96f},
                          {0.04f, -0.66f},
                          {0.095f, -0.55f},
                          {0.075f, -0.55f},
                          {0.075f, -0.38f},
                          {0.42f, -0.38f},
                          {0.52f, -0.2f},
                          {0.5f, 0.1f}})
        .Add(Path::Line({{0, -0.9f}, {0, -1.03f}}, 0.01f));
}

Path TelegraphPole()
{
    Path pole = Limb({0, 0.1f}, {0, -1}, 0.028f, 0.018f);
    for (const float y : {-0.93f, -0.83f})
    {
        pole.Add(Path::Box(-0.13f, y, 0.26f, 0.014f));
        for (const float x : {-0.12f, -0.06f, 0.05f, 0.11f})
        {
            pole.Add(Path::Box(x, y - 0.022f, 0.011f, 0.024f, 0.004f));
        }
    }
    return pole;
}
}
