#include "tools/makedata/maps/Props.h"

#include <cfloat>

#include "kits/calc/Vector.h"
#include "kits/world/SimTerrain.h"
#include "kits/world/World.h"
#include "simvis/AnimatorChunk.h"
#include "tools/makedata/land/MapRecipe.h"
#include "viz/Manager.h"

namespace
{
constexpr const char* PropFolder = "art\\models\\halvorn\\";

/// Only a name and a place: the game makes the model of them.
struct Prop final : Viz::Object
{
    Prop(int index, const char* name, const Math::Matrix43f& place) : Object(index), name(name), place(place)
    {}

    const std::string name;
    const Math::Matrix43f place;
};

class PropFactory final : public Viz::Factory
{
    Viz::Object* CreateObject(const char* name, int index, int, const Math::Matrix43f& place) override
    {
        return new Prop(index, name, place);
    }
    void DestroyObject(Viz::Object* object) override { delete object; }
    bool IsSaved() const override { return true; }
    uint32_t GetChunkId() const override { return AnimatorChunk::Id; }

    void SaveObject(Chunky& out, Viz::Object& object) override
    {
        AnimatorChunk::Write(out, static_cast<Prop&>(object).name, static_cast<Prop&>(object).place);
    }

    bool GetBlueprintName(Viz::Object& object, std::string& out) const override
    {
        out = static_cast<Prop&>(object).name;
        return true;
    }
};

/// In the frame of its heap.
struct Piece
{
    const char* model;
    Math::Vector3f at;
    float degrees;
};

constexpr Piece Depot[] = {{"crate", {-0.55f, 0, 0}, 3},      {"crate", {0.55f, 0, 0.05f}, -4},
                           {"crate", {0, 0.81f, 0}, 12},      {"crate", {-0.3f, 0, -1.05f}, -9},
                           {"crate", {2.3f, 0, -1.3f}, 38},   {"barrel", {-1.7f, 0, 0.1f}, 0},
                           {"barrel", {-1.9f, 0, -0.6f}, 70}, {"barrel", {1.6f, 0, 0.5f}, 160}};
constexpr Piece Yard[] = {
    {"gate", {0, 0, 0}, 0}, {"barrel", {2.4f, 0, -0.5f}, 20}, {"crate", {-2.7f, 0, -0.6f}, 75}};
constexpr Piece Farmyard[] = {Yard[0], Yard[1], Yard[2], {"clutter", {4.6f, 0, -2}, 35}};
constexpr Piece Woodyard[] = {
    {"woodpile", {0, 0, 0}, 80}, {"woodpile", {0.3f, 0, -1.3f}, 94}, {"barrel", {-1.3f, 0, 0.5f}, 30}};
constexpr Piece Market[] = {{"cart", {0, 0, 0}, 205}, {"crate", {-1.6f, 0, -0.9f}, 24}};
constexpr Piece Barrels[] = {{"barrel", {0, 0, 0}, 10},
                             {"barrel", {0.65f, 0, 0.15f}, 130},
                             {"barrel", {0.2f, 0, -0.65f}, 250},
                             {"woodpile", {-2.6f, 0, -0.3f}, 12}};
constexpr Piece Pasture[] = {{"gate", {0, 0, 0}, 0}, {"woodpile", {2.1f, 0, -0.8f}, -75}};
constexpr Piece Stable[] = {
    {"crate", {0, 0, 0}, 8}, {"crate", {0.2f, 0, 0.95f}, -14}, {"cart", {3, 0, 0.4f}, -50}};
constexpr std::span<const Piece> Farmyards[] = {Woodyard, Farmyard, Barrels, Market, Pasture, Stable};

bool IsTaken(const Math::Vector3f& place)
{
    constexpr float room = 3.5f;
    return std::ranges::any_of(Viz::Manager::Get()->GetObjects(), [&](const Viz::Object* object) {
        const auto* prop = dynamic_cast<const Prop*>(object);
        return prop && std::hypot(prop->place.row[3].x - place.x, prop->place.row[3].z - place.z) < room;
    });
}

/// Trees and walls are in the way, too.
bool IsOvergrown(const MapRecipe& map, const Math::Vector3f& place)
{
    constexpr float fromThings = 2.2f, fromWalls = 1.6f;
    const Math::Vector2f at{place.x, place.z};
    return std::ranges::any_of(
               map.GetThings(),
               [&](const MapThing& thing) { return Math::Length(thing.at - at) < fromThings; }) ||
           std::ranges::any_of(map.GetWalls(), [&](const MapRecipe::Wall& wall) {
               return wall.path.Find(at, fromWalls).distance < fromWalls;
           });
}

/// At a distance from a place, on a side where the ground is dry and level. Several sides often are: `choice`
/// says with which the search begins. False: no side is.
bool PlaceHeap(const MapRecipe& map, const SimTerrain& terrain, const Math::Vector2f& centre, float distance,
               std::span<const Piece> pieces, int choice = 0)
{
    constexpr int sides = 12, stride = 5; // sides that follow each other don't lie side by side
    constexpr float level = 0.4f;         // less rise is no better
    constexpr float mostRise = 1.2f; // under and around the heap; where no side is that level, there is none
    constexpr Math::Vector2f around[] = {{-1.5f, 0}, {1.5f, 0}, {0, -1.5f}, {0, 1.5f}};
    constexpr float clearOfRoad = 5, clearOfWater = 0.5f, clearOfHouses = 6;
    std::optional<Math::Matrix43f> best;
    float leastRise = mostRise;
    for (int i = 0; i < sides; ++i)
    {
        const int side = (choice + i) * stride % sides;
        const Math::Matrix43f frame = Matrix43::FromTranslation({0, 0, distance}) *
                                      Matrix43::RotationY(Math::TwoPi * float(side) / sides) *
                                      Matrix43::FromTranslation({centre.x, 0, centre.y});
        const Math::Vector3f& middle = frame.row[3];
        float lowest = FLT_MAX, highest = -FLT_MAX;
        bool isTaken = false, isWet = false;
        for (const Piece& piece : pieces)
        {
            const Math::Vector3f at = MathPrim::TransformPoint(piece.at, frame);
            isTaken |= IsTaken(at) || (distance > 0 && IsOvergrown(map, at));
            isWet |= terrain.GetHeight(at.x, at.z) <= MapRecipe::WaterHeight + clearOfWater;
            for (const Math::Vector2f& step : around)
            {
                const float height = terrain.GetHeight(at.x + step.x, at.z + step.y);
                lowest = std::min(lowest, height);
                highest = std::max(highest, height);
            }
        }
        const bool isFree =
            !isTaken && !isWet && map.GetRoadDistance(middle.x, middle.z) > clearOfRoad &&
            std::ranges::none_of(map.GetPlaces(MapThing::House), [&](const Math::Vector2f& house) {
                return Math::Length(house - Math::Vector2f{middle.x, middle.z}) < clearOfHouses;
            });
        const float rise = std::max(highest - lowest, level);
        if (isFree && rise < leastRise)
        {
            leastRise = rise;
            best = frame;
        }
    }
    for (const Piece& piece : best ? pieces : std::span<const Piece>())
    {
        Math::Matrix43f place =
            Matrix43::RotationY(piece.degrees * Math::Pi / 180) * Matrix43::FromTranslation(piece.at) * *best;
        place.row[3].y += terrain.GetHeight(place.row[3].x, place.row[3].z);
        Viz::Manager::Get()->CreateObject((std::string(PropFolder) + piece.model).c_str(), place);
    }
    return best.has_value();
}

void PlaceHeap(const MapRecipe& map, const SimTerrain& terrain, const MapRecipe::Heap& heap)
{
    const std::pair<const char*, std::span<const Piece>> kinds[] = {
        {"depot", Depot}, {"yard", Yard}, {"farmyard", Farmyard}};
    const auto kind = std::ranges::find(kinds, heap.kind, [](const auto& one) { return one.first; });
    if (kind == std::end(kinds))
    {
        heap.word["kind"].Refuse("is none of depot, yard and farmyard");
    }
    if (!PlaceHeap(map, terrain, heap.at, 0, kind->second))
    {
        heap.word.Refuse("finds no level, dry and free ground there");
    }
}
}

Props::Props(const MapRecipe& map, const World& world)
{
    Viz::Manager::Create();
    Viz::Manager::Get()->RegisterFactory(new PropFactory, "art\\models");
    for (const Math::Vector2f& point : map.GetSupplyPoints())
    {
        PlaceHeap(map, *world.GetTerrain(), point, 5, Depot);
        PlaceHeap(map, *world.GetTerrain(), point, 9.5f, Yard);
    }
    int number = 0;
    for (const Math::Vector2f& house : map.GetPlaces(MapThing::House))
    {
        PlaceHeap(map, *world.GetTerrain(), house, 7, Farmyards[size_t(number) % std::size(Farmyards)],
                  number);
        ++number;
    }
    for (const MapRecipe::Heap& heap : map.GetHeaps())
    {
        PlaceHeap(map, *world.GetTerrain(), heap);
    }
}

Props::~Props()
{
    Viz::Manager::Destroy();
}
