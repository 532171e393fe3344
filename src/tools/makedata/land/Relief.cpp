#include "tools/makedata/land/Relief.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Exact.h"
#include "kits/calc/Vector.h"
#include "tools/makedata/land/MapText.h"
#include "tools/makedata/pictures/Paint.h"

using Math::Vector2f;
using Modeller::Value;

namespace
{
constexpr float Wading = 0.3f;    // depth of fords, in metres
constexpr float LeastCliff = 4.5; // the path search looks at cells of 2 m: lower ones have gaps

/// How far a cliff of that height reaches from its foot to its edge.
float GetCliffWidth(float height)
{
    return std::clamp(std::abs(height) / 4, 1.0f, 3.0f);
}

void RefuseLowCliff(const Value& word, float height)
{
    if (std::abs(height) < LeastCliff)
    {
        word.Refuse("is a cliff of " + std::to_string(height).substr(0, 4) +
                    " m: only from 4.5 m on does it stop everybody");
    }
}
}

Relief::Relief(const Symmetry& symmetry, int size, int surroundings, uint32_t seed)
    : mSymmetry(symmetry), mSide(size + 2 * surroundings), mBorder(float(size) / 2), mSeed(seed),
      mHeights(size_t(mSide + 1) * size_t(mSide + 1))
{}

float Relief::GetHeight(float x, float z) const
{
    const float column = std::clamp(x + float(mSide) / 2, 0.0f, float(mSide) - 0.001f);
    const float row = std::clamp(z + float(mSide) / 2, 0.0f, float(mSide) - 0.001f);
    const float u = column - std::floor(column), v = row - std::floor(row);
    const float* at = mHeights.data() + size_t(row) * size_t(mSide + 1) + size_t(column);
    const float* above = at + mSide + 1;
    return (at[0] * (1 - u) + at[1] * u) * (1 - v) + (above[0] * (1 - u) + above[1] * u) * v;
}

float Relief::GetSlope(float x, float z) const
{
    const float dx = GetHeight(x + 1, z) - GetHeight(x - 1, z),
                dz = GetHeight(x, z + 1) - GetHeight(x, z - 1);
    return std::sqrt(dx * dx + dz * dz) / 2;
}

void Relief::Apply(const Change& change)
{
    for (int row = 0; row <= mSide; ++row)
    {
        for (int column = 0; column <= mSide; ++column)
        {
            float& height = mHeights[size_t(row) * size_t(mSide + 1) + size_t(column)];
            height = change({float(column) - float(mSide) / 2, float(row) - float(mSide) / 2}, height);
        }
    }
}

uint32_t Relief::GetSeed(const Value& word) const
{
    return mSeed + uint32_t(word["seed"].GetNumber(0)) * 131;
}

bool Relief::Apply(const MapWord& word)
{
    const Value& fields = word.fields;
    const std::pair<const char*, std::function<void()>> words[] = {
        {"hill", [&] { Raise(fields, fields["height"].GetNumber(6)); }},
        {"ridge", [&] { Raise(fields, fields["height"].GetNumber(6)); }},
        {"basin", [&] { Raise(fields, -fields["depth"].GetNumber(3)); }},
        {"noise", [&] { AddNoise(fields); }},
        {"swell", [&] { AddSwell(fields); }},
        {"plateau", [&] { AddPlateau(fields); }},
        {"terraces", [&] { CutTerraces(fields); }},
        {"cliff", [&] { AddCliff(fields); }},
        {"ramp", [&] { AddRamp(fields); }},
        {"river", [&] { AddRiver(fields); }},
        {"lake", [&] { AddLake(fields); }},
        {"ford", [&] { AddFord(fields); }},
        {"island", [&] { AddIsland(fields); }},
    };
    for (const auto& [name, apply] : words)
    {
        if (word.name == name)
        {
            apply();
            return true;
        }
    }
    return false;
}

void Relief::Raise(const Value& word, float height)
{
    const Area area = Area::Read(word, mSymmetry, mSeed, 0.15f);
    const float edge = std::max(word["edge"].GetNumber(area.GetReach()), 0.5f);
    Apply([&](const Vector2f& place, float ground) {
        return ground + height * Ease(0, edge, -area.GetDistance(place, 1));
    });
}

void Relief::AddNoise(const Value& word)
{
    const Area area =
        Area::Read(word["at"] || word["along"] || word["within"] ? word : Value(), mSymmetry, mSeed, 0.15f);
    const float height = word["height"].GetNumber(1), size = word["size"].GetNumber(20),
                edge = word["edge"].GetNumber(20);
    const uint32_t seed = GetSeed(word);
    Apply([&](const Vector2f& place, float ground) {
        const float share = area.GetShare(place, edge);
        return share <= 0 ? ground
                          : ground + share * height * 2 * (mSymmetry.GetNoise(place, size, seed, 2) - 0.5f);
    });
}

void Relief::AddSwell(const Value& word)
{
    const float angle = word["towards"].GetNumber(0) * Math::Pi / 180;
    const Vector2f way = Vector2f{Calc::Sinf(angle), Calc::Cosf(angle)} *
                         (Math::TwoPi / std::max(word["length"].GetNumber(100), 1.0f));
    const float height = word["height"].GetNumber(2) / float(mSymmetry.GetCount());
    Apply([&](const Vector2f& place, float ground) {
        for (size_t image = 0; image < mSymmetry.GetCount(); ++image)
        {
            ground += height * Calc::Cosf(Math::Dot(way, mSymmetry.Apply(image, place)));
        }
        return ground;
    });
}

void Relief::AddPlateau(const Value& word)
{
    const bool isCliff = bool(word["cliff"]);
    const Area area = Area::Read(word, mSymmetry, mSeed, isCliff ? 0.08f : 0.15f);
    const Vector2f middle = area.GetMiddle();
    const float height = word["height"].GetNumber(GetHeight(middle.x, middle.y));
    float edge = word["edge"].GetNumber(12);
    if (isCliff)
    {
        RefuseLowCliff(word, height - GetHeight(middle.x, middle.y));
        edge = GetCliffWidth(height - GetHeight(middle.x, middle.y));
    }
    Apply([&](const Vector2f& place, float ground) {
        return ground + (height - ground) * area.GetShare(place, edge);
    });
}

void Relief::CutTerraces(const Value& word)
{
    const Area area = Area::Read(word, mSymmetry, mSeed, 0.15f);
    const float step = std::max(word["step"].GetNumber(3), 0.5f), edge = word["edge"].GetNumber(20);
    Apply([&](const Vector2f& place, float ground) {
        const float share = area.GetShare(place, edge), whole = std::floor(ground / step);
        const float stepped = step * (whole + Ease(0.55f, 1, ground / step - whole));
        return ground + (stepped - ground) * share;
    });
}

void Relief::AddCliff(const Value& word)
{
    const float height = word["height"].GetNumber(7), back = word["back"].GetNumber(50),
                width = GetCliffWidth(height);
    RefuseLowCliff(word, height);
    const Area line = Area::Read(word, mSymmetry, mSeed, 0);
    const float rough = word["rough"].GetNumber(1.5f);
    Apply([&](const Vector2f& place, float ground) {
        float most = 0;
        for (const MapPath& path : line.GetPaths())
        {
            const MapPath::Nearest nearest = path.Find(place, back);
            const float toEnd = std::min(nearest.along, path.GetLength() - nearest.along);
            if (toEnd > 0 && nearest.distance < back)
            {
                const float stray = rough * 2 * (mSymmetry.GetNoise(place, 9, mSeed + 501, 2) - 0.5f);
                const float above = nearest.distance * nearest.side + stray;
                // the ends run out gently: there one gets up
                most = std::max(most, Ease(-width / 2, width / 2, above) * Ease(back, 0, nearest.distance) *
                                          Ease(0, std::min(height * 3, path.GetLength() / 3), toEnd));
            }
        }
        return ground + height * most;
    });
}

void Relief::AddRamp(const Value& word)
{
    const Area area = Area::Read(word, mSymmetry, mSeed, 0);
    if (area.GetPaths().empty())
    {
        word.Refuse("needs a path \"along\" which it rises");
    }
    const float edge = word["edge"].GetNumber(4), rough = word["rough"].GetNumber(0);
    std::vector<std::pair<float, float>> ends;
    for (const MapPath& path : area.GetPaths())
    {
        const Vector2f first = path.GetPoint(0), last = path.GetPoint(path.GetLength());
        ends.emplace_back(GetHeight(first.x, first.y), GetHeight(last.x, last.y));
    }
    const float half = area.GetReach();
    Apply([&](const Vector2f& place, float ground) {
        const float stray = rough > 0 ? rough * mSymmetry.GetNoise(place, 7, mSeed + 601, 2) : 0;
        for (size_t i = 0; i < ends.size(); ++i)
        {
            const MapPath& path = area.GetPaths()[i];
            const MapPath::Nearest nearest = path.Find(place, half + edge + stray);
            const float share = nearest.along / path.GetLength();
            const float height = ends[i].first + (ends[i].second - ends[i].first) * share;
            // never narrower than it was asked for, nor longer: another ramp may begin at its end
            const float wider = stray * Ease(0, 0.25f, std::min(share, 1 - share));
            ground += (height - ground) * Ease(half + edge, half, nearest.distance - wider);
        }
        return ground;
    });
}

void Relief::AddRiver(const Value& word)
{
    if (!word["along"])
    {
        word.Refuse("needs a path \"along\" which it flows");
    }
    const Area area = Area::Read(word, mSymmetry, mSeed, 0, mBorder);
    const float half = area.GetReach(), depth = word["depth"].GetNumber(2.5f),
                banks = word["banks"].GetNumber(half * 2.2f), length = word["ford"].GetNumber(22);
    std::vector<Vector2f> fords;
    for (const Vector2f& ford : ReadPlaces(word["fords"]))
    {
        for (size_t way = 0; way < mSymmetry.GetCount(); ++way)
        {
            fords.push_back(mSymmetry.Apply(way, ford));
        }
    }
    Apply([&](const Vector2f& place, float ground) {
        const float reach = half + banks;
        const float distance = area.GetDistance(place, banks) + half;
        if (distance >= reach)
        {
            return ground;
        }
        float shallow = 0;
        for (const Vector2f& ford : fords)
        {
            shallow = std::max(shallow, Ease(length * 1.5f, length, Math::Length(place - ford)));
        }
        const float bed = -depth + (depth - Wading) * shallow;
        return bed + (ground - bed) * Ease(half * 0.5f, reach, distance);
    });
}

void Relief::AddLake(const Value& word)
{
    const Area area = Area::Read(word, mSymmetry, mSeed, 0.15f);
    const float depth = word["depth"].GetNumber(3), banks = word["banks"].GetNumber(20);
    const float shelf = std::min(area.GetReach(), depth * 4);
    Apply([&](const Vector2f& place, float ground) {
        const float distance = area.GetDistance(place, banks);
        const float bed = -depth * Ease(0, shelf, -distance);
        return bed + (ground - bed) * Ease(0, banks, distance);
    });
}

void Relief::AddFord(const Value& word)
{
    const Area area = Area::Read(word, mSymmetry, mSeed, 0.15f);
    const float depth = word["depth"].GetNumber(Wading), edge = word["edge"].GetNumber(8);
    Apply([&](const Vector2f& place, float ground) {
        return ground + std::max(-depth - ground, 0.0f) * area.GetShare(place, edge);
    });
}

void Relief::AddIsland(const Value& word)
{
    const Area area = Area::Read(word, mSymmetry, mSeed, 0.15f);
    const float height = word["height"].GetNumber(1), edge = word["edge"].GetNumber(6);
    Apply([&](const Vector2f& place, float ground) {
        return ground + std::max(height - ground, 0.0f) * area.GetShare(place, edge);
    });
}

void Relief::Level(const Vector2f& place, float height, float radius, float edge)
{
    Apply([&](const Vector2f& at, float ground) {
        return ground + (height - ground) * Ease(radius + edge, radius, Math::Length(at - place));
    });
}

void Relief::LevelRoad(const MapPath& path, float width, float smooth)
{
    constexpr float step = 2, edge = 6;
    std::vector<float> heights, even;
    for (float along = 0; along <= path.GetLength() + step; along += step)
    {
        const Vector2f at = path.GetPoint(along);
        heights.push_back(GetHeight(at.x, at.y));
    }
    const int reach = std::max(int(smooth / step), 0);
    for (int i = 0; i < int(heights.size()); ++i)
    {
        float sum = 0;
        for (int j = -reach; j <= reach; ++j)
        {
            sum += heights[size_t(std::clamp(i + j, 0, int(heights.size()) - 1))];
        }
        even.push_back(sum / float(2 * reach + 1));
    }
    Apply([&](const Vector2f& place, float ground) {
        const MapPath::Nearest nearest = path.Find(place, width / 2 + edge);
        const size_t i = std::min(size_t(nearest.along / step), even.size() - 2);
        const float height = even[i] + (even[i + 1] - even[i]) * (nearest.along / step - float(i));
        // rivers stay as they are
        return ground + (height - ground) * Ease(width / 2 + edge, width / 2, nearest.distance) *
                            Ease(0.3f, 1.5f, std::min(ground, height));
    });
}
