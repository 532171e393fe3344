#include "tools/makedata/land/MapRecipe.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Exact.h"
#include "kits/calc/NearestName.h"
#include "kits/calc/Vector.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "tools/makedata/land/GroundKinds.h"
#include "tools/makedata/land/MapText.h"
#include "tools/makedata/pictures/Paint.h"

using Math::Vector2f;
using Modeller::Value;

namespace
{
constexpr uint32_t MostPlayers = 8;
constexpr float Deepest = 5.5f, Highest = 60;
constexpr float SameImage = 2; // metres: what lies on an axis is its own image

/// What scattered things of a kind need around them, in metres.
struct Needs
{
    std::vector<const char*> blueprints;
    float spacing;
    float road, start, point, house;
    float aboveWater, slope; // at least, at most
    float perHectare;
    uint32_t seed;
};

const Needs& GetNeeds(MapThing::Kind kind)
{
    static const Needs all[] = {
        {{"oak", "spruce", "oak", "birch", "spruce"}, 4.5f, 8, 34, 14, 12, 1, 0.8f, 21, 211},
        {{"rock", "rock_split", "rock_flat"}, 9, 7, 34, 14, 12, 1, 0.9f, 5, 101},
        {{"house", "farmhouse"}, 14, 8, 40, 15, 12, 1, 0.22f, 2, 307},
    };
    return all[kind];
}

/// The front of a house whose door shall look that way: models have it on their right side.
Vector2f TurnDoor(const Vector2f& way)
{
    return {-way.y, way.x};
}

bool IsNear(std::span<const Vector2f> places, const Vector2f& place, float distance)
{
    return std::ranges::any_of(places, [&](const Vector2f& other) {
        return Math::LengthSquared(other - place) < distance * distance;
    });
}

std::vector<std::string> ReadKinds(const Value& kind, const std::vector<const char*>& absent)
{
    if (kind.IsNil())
    {
        return {absent.begin(), absent.end()};
    }
    std::vector<std::string> kinds;
    for (const Value& one : kind.IsText() ? std::vector<Value>{kind} : kind.GetList())
    {
        kinds.push_back(one.GetText());
    }
    return kinds;
}

/// Of things, which the game knows by their blueprints.
std::vector<std::string> ReadBlueprints(const Value& kind, const std::vector<const char*>& absent)
{
    const std::vector<std::string> kinds = ReadKinds(kind, absent);
    for (const std::string& name : kind.IsNil() ? std::vector<std::string>() : kinds)
    {
        const std::string folder = "Data:Attrib/ebps/halvorn/";
        if (FilePath::GetFileType(folder + name + ".lua") == FilePlain)
        {
            continue;
        }
        NearestName nearest(name);
        for (const std::string& path : FilePath::FindFiles(folder + "*.lua", false, 2))
        {
            fs::PathParts parts;
            fs::SplitPath(path, parts);
            nearest.Offer(parts.name);
        }
        kind.Refuse("is no blueprint: " + name + nearest.Ask());
    }
    return kinds;
}

void RequirePlace(const Value& word)
{
    if (!word["at"])
    {
        word.Refuse("needs a place \"at\": { x, z }");
    }
}
}

MapRecipe::MapRecipe(const std::string& path) : mPath(path)
{
    const std::vector<MapWord> words = MapText::Read(path);
    if (words.empty() || words.front().name != "map")
    {
        throw std::runtime_error(MapText::GetName(path) + ".lua must begin with the word \"map\"");
    }
    ReadMap(words.front().fields);

    // scattered things keep away from what has its place, wherever that stands in the text
    const auto isScattered = [](const MapWord& word) {
        return word.name == "houses" || word.name == "rocks" || word.name == "wood";
    };
    for (const MapWord& word : std::span(words).subspan(1))
    {
        if (!isScattered(word))
        {
            Apply(word);
        }
    }
    mRelief->Apply([](const Vector2f&, float height) { return std::clamp(height, -Deepest, Highest); });
    if (mStarts.empty() || mStarts.size() > MostPlayers)
    {
        throw std::runtime_error(MapText::GetName(path) + ".lua has " + std::to_string(mStarts.size()) +
                                 " starts; it must have 1 to 8");
    }
    for (const char* name : {"houses", "rocks", "wood"})
    {
        for (const MapWord& word : words)
        {
            if (word.name == name)
            {
                Scatter(word.fields, word.name == "houses"  ? MapThing::House
                                     : word.name == "rocks" ? MapThing::Rock
                                                            : MapThing::Tree);
            }
        }
    }
}

void MapRecipe::ReadMap(const Value& map)
{
    mSize = map["size"].GetNumber(256);
    if (mSize < 128 || mSize > 512 || int(mSize) % 32 != 0 || mSize != std::floor(mSize))
    {
        map["size"].Refuse("must be a multiple of 32 from 128 to 512");
    }
    mSeed = uint32_t(map["seed"].GetNumber(1));
    mLight = map["light"].GetText("noon");
    mSymmetry = Symmetry::Read(map);
    mRelief = std::make_unique<Relief>(mSymmetry, int(mSize), int(Surroundings), mSeed);

    // hills around the map, behind which the ground may end
    const float height = map["height"].GetNumber(4), rim = map["rim"].GetNumber(16);
    mRelief->Apply([&](const Vector2f& place, float) {
        const float beyond = std::max(std::abs(place.x), std::abs(place.y)) - mSize / 2;
        return beyond <= 10 ? height
                            : height + rim * Ease(10, Surroundings, beyond) *
                                           (0.6f + mSymmetry.GetNoise(place, 33, mSeed + 3, 2));
    });
}

void MapRecipe::Apply(const MapWord& word)
{
    const Value& fields = word.fields;
    if (mRelief->Apply(word))
    {
        if (word.name == "ramp" || word.name == "ford")
        {
            mPassages.push_back(Area::Read(fields, mSymmetry, mSeed, 0));
        }
        return;
    }
    if (word.name == "start")
    {
        AddStarts(fields);
    }
    else if (word.name == "point")
    {
        AddPoints(fields);
    }
    else if (word.name == "road" || word.name == "track")
    {
        AddRoad(fields, word.name == "track");
    }
    else if (word.name == "paint" || word.name == "grass")
    {
        AddCover(fields, word.name == "grass");
    }
    else if (word.name == "tree" || word.name == "rock" || word.name == "house")
    {
        AddThings(fields, word.name == "tree"   ? MapThing::Tree
                          : word.name == "rock" ? MapThing::Rock
                                                : MapThing::House);
    }
    else if (word.name == "wall" || word.name == "fence")
    {
        const Area line = Area::Read(fields, mSymmetry, mSeed, 0);
        for (const MapPath& path : line.GetPaths())
        {
            mWalls.push_back(
                {path, word.name == "fence" ? "fence" : "stone_wall", bool(fields["closed"]), word.place});
        }
    }
    else if (word.name == "crates")
    {
        RequirePlace(fields);
        for (const Vector2f& at : ReadPlaces(fields["at"]))
        {
            for (const Vector2f& image : GetImages(fields, at))
            {
                mHeaps.push_back({ReadKinds(fields["kind"], {"depot"}).front(), image, fields});
            }
        }
    }
    else if (word.name == "marker")
    {
        RequirePlace(fields);
        mMarkers.push_back({fields["name"].GetText(), ReadPlaces(fields["at"]).front(),
                            fields["radius"].GetVector2({10, 10}).x});
    }
    else
    {
        fields.Refuse("must stand at the beginning, once");
    }
}

std::vector<Vector2f> MapRecipe::GetImages(const Value& word, const Vector2f& place) const
{
    std::vector<Vector2f> images;
    for (size_t way = 0; way < (word["once"] ? 1 : mSymmetry.GetCount()); ++way)
    {
        const Vector2f image = mSymmetry.Apply(way, place);
        if (!IsNear(images, image, SameImage))
        {
            images.push_back(image);
        }
    }
    return images;
}

void MapRecipe::AddStarts(const Value& word)
{
    RequirePlace(word);
    const float level = word["level"].GetNumber(16), edge = word["edge"].GetNumber(20);
    for (const Vector2f& at : ReadPlaces(word["at"]))
    {
        const float height = word["height"].GetNumber(std::max(mRelief->GetHeight(at.x, at.y), 1.5f));
        for (const Vector2f& image : GetImages(word, at))
        {
            mStarts.push_back(image);
            mRelief->Level(image, height, level, edge);
        }
    }
}

void MapRecipe::AddPoints(const Value& word)
{
    RequirePlace(word);
    const float level = word["level"].GetNumber(5);
    for (const Vector2f& at : ReadPlaces(word["at"]))
    {
        const float height = std::max(mRelief->GetHeight(at.x, at.y), 0.7f);
        for (const Vector2f& image : GetImages(word, at))
        {
            mPoints.push_back(image);
            if (level > 0)
            {
                mRelief->Level(image, height, level, level * 2);
            }
        }
    }
}

void MapRecipe::AddRoad(const Value& word, bool isTrack)
{
    const float width = word["width"].GetNumber(isTrack ? 4 : RoadWidth),
                smooth = word["smooth"].GetNumber(8);
    if (!word["along"])
    {
        word.Refuse("needs a path \"along\" which it runs");
    }
    const Area line = Area::Read(word, mSymmetry, mSeed, 0, mSize / 2);
    for (const MapPath& path : line.GetPaths())
    {
        mRoads.push_back({path, width, isTrack});
        if (smooth > 0)
        {
            mRelief->LevelRoad(path, width, smooth);
        }
    }
}

void MapRecipe::AddCover(const Value& word, bool isGrass)
{
    Cover cover{Area::Read(word, mSymmetry, mSeed, 0.15f),
                ReadKinds(word[isGrass ? "kind" : "ground"], {isGrass ? "meadow" : "dirt"}).front(),
                word["share"].GetNumber(1),
                word["edge"].GetNumber(3),
                word["above"].GetVector2({-100, 100}),
                word["slope"].GetVector2({0, 100}),
                word["shore"].GetNumber(0)};
    if (!isGrass &&
        std::ranges::find(GroundKinds::All, cover.kind, &GroundKinds::Kind::name) == GroundKinds::All.end())
    {
        word["ground"].Refuse("is none of road, gravel, sand, rock, dirt, drygrass and grass");
    }
    constexpr const char* grasses[] = {"meadow", "dry", "flowers", "reeds", "none"};
    if (isGrass && !std::ranges::count(grasses, cover.kind))
    {
        word["kind"].Refuse("is none of meadow, dry, flowers, reeds and none");
    }
    (isGrass ? mGrasses : mGrounds).push_back(std::move(cover));
}

float MapRecipe::GetShare(const Cover& cover, float x, float z) const
{
    const float share = cover.share * cover.area.GetShare({x, z}, cover.edge);
    if (share <= 0)
    {
        return 0;
    }
    const float height = mRelief->GetHeight(x, z), slope = GetSlope(x, z);
    const auto suits = [](const Vector2f& range, float value, float soft) {
        return Ease(range.x - soft, range.x, value) * Ease(range.y + soft, range.y, value);
    };
    return share * suits(cover.above, height, 0.5f) * suits(cover.slope, slope, 0.1f) *
           (cover.shore > 0 ? GetWetness({x, z}, cover.shore) : 1);
}

float MapRecipe::GetWetness(const Vector2f& place, float shore) const
{
    constexpr Vector2f ways[] = {{1, 0},  {0.7f, 0.7f},   {0, 1},  {-0.7f, 0.7f},
                                 {-1, 0}, {-0.7f, -0.7f}, {0, -1}, {0.7f, -0.7f}};
    float wet = 0;
    for (const Vector2f& way : ways)
    {
        for (const float distance : {shore * 0.35f, shore * 0.7f, shore})
        {
            const Vector2f at = place + way * distance;
            wet += mRelief->GetHeight(at.x, at.y) < 0 ? 1.0f : 0;
        }
    }
    return Ease(0, 3, wet);
}

float MapRecipe::GetRoadDistance(float x, float z, bool withTracks) const
{
    float nearest = FarFromRoads;
    for (const Road& road : mRoads)
    {
        if (withTracks || !road.isTrack)
        {
            const float wider = (road.width - RoadWidth) / 2;
            nearest =
                std::min(nearest, std::max(road.path.Find({x, z}, nearest + wider).distance - wider, 0.0f));
        }
    }
    return nearest;
}

float MapRecipe::GetDirt(float x, float z) const
{
    float dirt = Ease(0.56f, 0.7f, mSymmetry.GetNoise({x, z}, 1 / 0.06f, mSeed + 5, 3));
    dirt = std::max(dirt, Ease(5, 2.5f, GetRoadDistance(x, z)));
    for (const auto* places : {&mStarts, &mPoints})
    {
        for (const Vector2f& place : *places)
        {
            dirt = std::max(dirt, Ease(16, 6, Math::Length(Vector2f{x, z} - place)));
        }
    }
    return dirt;
}

std::vector<Vector2f> MapRecipe::GetPlaces(MapThing::Kind kind) const
{
    std::vector<Vector2f> places;
    for (const MapThing& thing : mThings)
    {
        if (thing.kind == kind)
        {
            places.push_back(thing.at);
        }
    }
    return places;
}

std::optional<Vector2f> MapRecipe::FaceRoad(const Vector2f& place) const
{
    constexpr float near = 25;
    MapPath::Nearest nearest{near};
    std::optional<Vector2f> front;
    for (const Road& road : mRoads)
    {
        const MapPath::Nearest found = road.path.Find(place, nearest.distance);
        if (found.distance < nearest.distance)
        {
            nearest = found;
            front = TurnDoor(Math::Normalize(road.path.GetPoint(found.along) - place));
        }
    }
    return front;
}

void MapRecipe::AddThings(const Value& word, MapThing::Kind kind)
{
    RequirePlace(word);
    const std::vector<std::string> kinds = ReadBlueprints(word["kind"], GetNeeds(kind).blueprints);
    size_t number = 0;
    for (const Vector2f& at : ReadPlaces(word["at"]))
    {
        const std::string& blueprint = kinds[number++ % kinds.size()];
        std::vector<Vector2f> images;
        for (size_t way = 0; way < (word["once"] ? 1 : mSymmetry.GetCount()); ++way)
        {
            const Vector2f image = mSymmetry.Apply(way, at);
            if (IsNear(images, image, SameImage))
            {
                continue;
            }
            images.push_back(image);
            std::optional<Vector2f> front = kind == MapThing::House ? FaceRoad(image) : std::nullopt;
            if (word["facing"])
            {
                const float angle = word["facing"].GetNumber() * Math::Pi / 180;
                front = mSymmetry.Apply(way, {Calc::Sinf(angle), Calc::Cosf(angle)});
                front = kind == MapThing::House ? TurnDoor(*front) : front;
            }
            mThings.push_back({kind, blueprint, image, front});
        }
    }
}

bool MapRecipe::IsFree(const Vector2f& place, MapThing::Kind kind, float spacing) const
{
    constexpr float fromRocks = 5, fromWalls = 3;
    const Needs& needs = GetNeeds(kind);
    const float border = mSize / 2 - SafeMargin;
    return std::max(std::abs(place.x), std::abs(place.y)) <= border &&
           mRelief->GetHeight(place.x, place.y) > needs.aboveWater &&
           GetSlope(place.x, place.y) < needs.slope && !IsNear(mStarts, place, needs.start) &&
           !IsNear(mPoints, place, needs.point) && GetRoadDistance(place.x, place.y) > needs.road &&
           std::ranges::none_of(mThings,
                                [&](const MapThing& thing) {
                                    const float room = thing.kind == kind              ? spacing
                                                       : thing.kind == MapThing::House ? needs.house
                                                                                       : fromRocks;
                                    return Math::LengthSquared(thing.at - place) < room * room;
                                }) &&
           std::ranges::none_of(mPassages,
                                [&](const Area& passage) {
                                    return !passage.IsEverything() && passage.GetDistance(place, 2) < 2;
                                }) &&
           std::ranges::none_of(mWalls, [&](const Wall& wall) {
               return wall.path.Find(place, fromWalls).distance < fromWalls;
           });
}

void MapRecipe::Scatter(const Value& word, MapThing::Kind kind)
{
    const Needs& needs = GetNeeds(kind);
    const Area area = Area::Read(word, mSymmetry, mSeed, 0.15f);
    const std::vector<std::string> kinds = ReadBlueprints(word["kind"], needs.blueprints);
    const float spacing = std::max(word["spacing"].GetNumber(needs.spacing), 2.0f);
    const float groves = word["groves"].GetNumber(area.IsEverything() && kind == MapThing::Tree ? 22 : 0);
    const float border = mSize / 2 - SafeMargin;
    const Vector2f low{std::max(area.GetLow().x, -border), std::max(area.GetLow().y, -border)},
        high{std::min(area.GetHigh().x, border), std::min(area.GetHigh().y, border)};
    const Vector2f from = area.IsEverything() ? Vector2f{-border, -border} : low,
                   room = area.IsEverything() ? Vector2f{border * 2, border * 2} : high - low;
    if (!(room.x > 0 && room.y > 0))
    {
        word.Refuse("lies beyond the border of the map");
    }
    // the whole map gets as many as leave room to fight, a part of it as many as fit
    const float usual = area.IsEverything() ? needs.perHectare * mSize * mSize / 10000 : 4096;
    const int count = word["count"].GetCount(std::min(int(usual), 4096)),
              attempts = std::min(int(6 * room.x * room.y / (spacing * spacing)) + 200, 40000);
    const uint32_t seed = needs.seed + mSeed + uint32_t(word["seed"].GetNumber(0)) * 131 + 17 * mScattered++;
    int placed = 0;
    size_t number = 0;
    for (int attempt = 0; placed < count && attempt < attempts; ++attempt)
    {
        const auto random = [&](int part) { return Paint::Noise(float(attempt * 2 + part), 0, seed); };
        const Vector2f place = from + Vector2f{random(0) * room.x, random(1) * room.y};
        if (area.GetDistance(place, 1) > 0 ||
            (groves > 0 && mSymmetry.GetNoise(place, groves, mSeed + 9, 1) < 0.56f))
        {
            continue;
        }
        const std::vector<Vector2f> images = GetImages(word, place);
        if (!std::ranges::all_of(images, [&](const Vector2f& image) { return IsFree(image, kind, spacing); }))
        {
            continue;
        }
        const std::string& blueprint = kinds[number++ % kinds.size()];
        for (const Vector2f& image : images)
        {
            mThings.push_back(
                {kind, blueprint, image, kind == MapThing::House ? FaceRoad(image) : std::nullopt});
            ++placed;
        }
    }
}
