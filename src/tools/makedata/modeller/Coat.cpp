#include "tools/makedata/modeller/Coat.h"

#include "tools/makedata/pictures/Paint.h"

namespace Modeller
{
namespace
{
Vector3f Divide(const Vector3f& a, const Vector3f& b)
{
    return {a.x / b.x, a.y / b.y, a.z / b.z};
}

/// Negative inside. Outlines inside each other make holes.
float GetOutlineDistance(const std::vector<std::vector<Vector2f>>& outlines, const Vector2f& p)
{
    float nearest = 1e9f;
    bool isInside = false;
    for (const std::vector<Vector2f>& outline : outlines)
    {
        for (size_t i = 0, before = outline.size() - 1; i < outline.size(); before = i++)
        {
            const Vector2f &a = outline[before], &b = outline[i], way = b - a;
            const float share = Math::Dot(p - a, way) / std::max(Math::LengthSquared(way), 1e-12f);
            nearest = std::min(nearest, Math::LengthSquared(p - a - way * std::clamp(share, 0.0f, 1.0f)));
            isInside ^= (a.y > p.y) != (b.y > p.y) && p.x < a.x + (p.y - a.y) / way.y * way.x;
        }
    }
    return isInside ? -std::sqrt(nearest) : std::sqrt(nearest);
}
}

Coat::Coat(const Value& layers)
{
    Add(layers);
}

void Coat::Add(const Value& from)
{
    if (!from["pattern"])
    {
        for (const Value& inner : from.GetList())
        {
            Add(inner);
        }
        return;
    }
    constexpr std::string_view names[] = {"fill", "blotches", "grain", "bricks", "cells", "rivets", "decal"};
    const auto name = std::find(std::begin(names), std::end(names), from["pattern"].GetText());
    if (name == std::end(names))
    {
        from["pattern"].Refuse("is no pattern");
    }
    const auto read = [&](const char* field, auto get) {
        return from[field].IsNil() ? std::nullopt : std::optional(get(from[field]));
    };
    const auto ramp = [](const Value& value) { return value.GetVector2(); };
    const auto colour = [](const Value& value) { return value.GetColour(); };
    const auto number = [](const Value& value) { return value.GetNumber(); };

    Layer layer{};
    layer.pattern = Pattern(name - std::begin(names));
    layer.seed = uint32_t(from["seed"].GetCount(int(mLayers.size()) * 7, 0));
    layer.size = from["size"].GetVector({1, 1, 1});
    if (std::min({layer.size.x, layer.size.y, layer.size.z}) < 1e-4f)
    {
        from["size"].Refuse("is too small");
    }
    layer.octaves = from["octaves"].GetCount(3);
    layer.cover = from["cover"].GetNumber(0.5f);
    layer.soft = from["soft"].GetNumber(0.1f);
    layer.joint = from["joint"].GetNumber(0.01f);
    layer.stagger = from["stagger"].GetNumber(0.5f);
    layer.slope = from["slope"].GetNumber(0);
    layer.arch = from["arch"].GetNumber(0);
    layer.inset = from["inset"].GetNumber(0.05f);
    layer.isTurned = bool(from["upright"]);
    layer.isThick = bool(from["thick"]);
    layer.low = read("height", ramp);
    layer.up = read("up", ramp);
    layer.hollow = read("hollow", ramp);
    layer.ridge = read("edge", ramp);
    layer.inside = read("inside", [](const Value& box) {
        return MathPrim::BoundingBox{box.At(0).GetVector(), box.At(1).GetVector()};
    });
    layer.isMirrored = bool(from["mirror"]);
    layer.colour = read("colour", colour);
    layer.other = read("other", colour);
    layer.shine = read("shine", number);
    layer.glow = read("glow", number);
    layer.team = read("team", number);
    layer.opacity = from["opacity"].GetNumber(1);
    layer.shade = from["shade"].GetNumber(0);
    layer.vary = from["vary"].GetNumber(0);
    layer.raise = from["raise"].GetNumber(0);
    if (layer.pattern == Decal)
    {
        ReadDecal(from, layer);
    }
    mLayers.push_back(std::move(layer));
}

void Coat::ReadDecal(const Value& from, Layer& layer)
{
    if (from["text"])
    {
        layer.outlines = Paint::Path::Text(from["text"].GetText().c_str(), 0, 0, 1).Scaled(1, -1).outlines;
    }
    else
    {
        layer.outlines.emplace_back();
        for (const Value& point : from["outline"].GetList())
        {
            layer.outlines[0].push_back(point.GetVector2());
        }
    }
    for (std::vector<Vector2f>& outline : layer.outlines)
    {
        for (Vector2f& point : outline)
        {
            point = {point.x * layer.size.x, point.y * layer.size.y};
            layer.reach = std::max(layer.reach, Math::Length(point));
        }
    }
    layer.size.z = from["depth"].GetNumber(0.25f);
    layer.line = from["line"].GetNumber(0);
    layer.soft = from["soft"].GetNumber(0);
    layer.toDecal = Matrix43::InvertAffine(from.GetPlacement());
}

float Coat::GetPresence(const Layer& layer, const Spot& spot)
{
    if (layer.inside)
    {
        const Vector3f p{layer.isMirrored ? std::abs(spot.place.x) : spot.place.x, spot.place.y,
                         spot.place.z};
        const Vector3f &min = layer.inside->min, &max = layer.inside->max;
        if (p.x < min.x || p.y < min.y || p.z < min.z || p.x > max.x || p.y > max.y || p.z > max.z)
        {
            return 0;
        }
    }
    const auto ramp = [](const std::optional<Vector2f>& ends, float value) {
        return ends ? Ease(ends->y, ends->x, value) : 1;
    };
    return ramp(layer.low, spot.place.y) * ramp(layer.up, spot.normal.y) * ramp(layer.hollow, spot.hollow) *
           ramp(layer.ridge, spot.ridge);
}

Coat::Mark Coat::GetBrick(const Layer& layer, const Spot& spot)
{
    const Vector2f at = layer.isTurned ? Vector2f{spot.surface.y, spot.surface.x} : spot.surface;
    const float rows = at.y / layer.size.y, row = std::floor(rows);
    const float columns = at.x / layer.size.x + row * layer.stagger, column = std::floor(columns);
    const float u = columns - column, v = rows - row;
    const float border = std::min(std::min(u, 1 - u) * layer.size.x, std::min(v, 1 - v) * layer.size.y);
    const float blur = spot.size * 0.6f; // a joint finer than a texel becomes paler, not thinner
    const float share =
        1 - Ease(layer.joint / 2 + blur, layer.joint / 2 - blur, border) * std::min(layer.joint / blur, 1.0f);
    const float random = Hash(uint32_t(int(column)), uint32_t(int(row)), layer.seed + spot.shape);
    return {share, random,
            share * (0.8f + 0.4f * random) + layer.slope * (1 - v) + layer.arch * std::sin(u * Math::Pi)};
}

/// It is looked at along its own z, and sticks to what faces the eye.
Coat::Mark Coat::GetDecal(const Layer& layer, const Spot& spot)
{
    const float side = layer.isMirrored && spot.place.x < 0 ? -1 : 1;
    const Vector3f p =
        MathPrim::TransformPoint({spot.place.x * side, spot.place.y, spot.place.z}, layer.toDecal);
    const float blur = spot.size * 0.6f + layer.soft, reach = layer.reach + layer.line + blur;
    if (std::abs(p.z) > layer.size.z || p.x * p.x + p.y * p.y > reach * reach ||
        MathPrim::RotateVector({spot.normal.x * side, spot.normal.y, spot.normal.z}, layer.toDecal).z > -0.1f)
    {
        return {};
    }
    const float distance = GetOutlineDistance(layer.outlines, {p.x, p.y});
    const float share = Ease(blur, -blur, layer.line > 0 ? std::abs(distance) - layer.line / 2 : distance);
    return {share, 0.5f, share};
}

Coat::Mark Coat::GetMark(const Layer& layer, const Spot& spot, float presence)
{
    Mark mark;
    switch (layer.pattern)
    {
    case Fill:
        mark = {1, Hash(spot.shape, layer.seed), 1};
        break;
    case Blotches:
    {
        // they thin out rather than fade where the layer ends
        const float noise = Noise(Divide(spot.place, layer.size), layer.seed, layer.octaves);
        const float level = layer.cover * presence * (1 + 2 * layer.soft) - layer.soft;
        const float share = Ease(level + layer.soft, level - layer.soft, noise);
        return {share, noise, share};
    }
    case Grain:
    {
        const float noise = Noise(Divide(spot.own, layer.size), layer.seed + spot.shape, layer.octaves);
        mark = {1, noise, noise};
        break;
    }
    case Bricks:
        mark = GetBrick(layer, spot);
        break;
    case Cells:
    {
        const Cell cell = FindCell(Divide(spot.place, layer.size), layer.seed);
        const float border = cell.border * layer.size.y, blur = spot.size * 0.6f;
        mark = {Ease(layer.joint / 2 - blur, layer.joint / 2 + blur, border), cell.random,
                Ease(0, layer.joint * 2.5f, border) * (0.6f + 0.8f * cell.random)};
        break;
    }
    case Rivets:
    {
        const float along = spot.alongRidge - std::round(spot.alongRidge / layer.size.x) * layer.size.x;
        const float share = Ease(layer.joint + spot.size, layer.joint * 0.4f,
                                 Math::Length(Vector2f{along, spot.ridge - layer.inset}));
        mark = {share, 0.5f, share};
        break;
    }
    case Decal:
        mark = GetDecal(layer, spot);
        break;
    }
    return {mark.share * presence, mark.random, mark.relief * presence};
}

void Coat::Apply(const Spot& spot, Finish& finish) const
{
    for (const Layer& layer : mLayers)
    {
        const float presence = GetPresence(layer, spot);
        if (presence <= 0)
        {
            continue;
        }
        const Mark mark = GetMark(layer, spot, presence);
        const float share = mark.share * layer.opacity;
        finish.height = finish.height * (layer.isThick ? 1 - share : 1) + layer.raise * mark.relief;
        if (layer.colour)
        {
            const Vector3f colour =
                Vector3f::Lerp(*layer.colour, layer.other.value_or(*layer.colour), mark.random);
            finish.colour = Vector3f::Lerp(finish.colour, colour, share);
        }
        finish.colour *= 1 + share * (layer.shade + layer.vary * (2 * mark.random - 1));
        if (layer.colour || layer.team) // what is painted over is no longer the player's
        {
            finish.team = MathPrim::Lerpf(finish.team, layer.team.value_or(0), share);
        }
        finish.glow = MathPrim::Lerpf(finish.glow, layer.glow.value_or(finish.glow), share);
        finish.shine = MathPrim::Lerpf(finish.shine, layer.shine.value_or(finish.shine), share);
    }
}
}
