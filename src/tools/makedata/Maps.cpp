#include <array>

#include "kits/fault/Format.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/world/Flat.h"
#include "kits/world/Vesk.h"
#include "kits/world/World.h"
#include "mods/halvorn/Library.h"
#include "terrain/Terrain.h"
#include "terrain/TerrainIO.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/MapRecipe.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"
#include "world/WorldManager.h"

namespace
{
/// The mod is open while this lives.
class Mod
{
public:
    Mod()
    {
        RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
        ModInterface::Create(u"english");
        if (!ModInterface::i()->Initialize(u"OstraHvn", {}, false))
        {
            throw std::runtime_error("the mod can't be opened");
        }
        WorldManager::Create();
        Dirt::TerrainIO::Register();
    }
    ~Mod()
    {
        WorldManager::Destroy();
        ModInterface::i()->Shutdown(false);
        SimInterfaceImp::Instance().DestroyFactories();
    }

    /// An empty world.
    static World& MakeWorld()
    {
        SimInterfaceImp::Instance().CreateFactories();
        ModInterface::i()->SetupBegin(true);
        ModInterface::i()->SetupEnd();
        ModInterface::i()->CreateGame(&SimInterfaceImp::Instance(), u"");
        return *ModInterface::i()->SimInterface()->GetWorld();
    }
};

std::unique_ptr<Dirt::Terrain> MakeTerrain(const MapRecipe& map)
{
    constexpr uint32_t verts = uint32_t(MapRecipe::Size) + 1, chunks = uint32_t(MapRecipe::Size) / 32;
    auto terrain = Dirt::Terrain::Create(verts, verts, 1, chunks, chunks);
    const Dirt::TerrainLayout& layout = terrain->GetParts().layout;
    Dirt::HeightManager& heights = *terrain->GetParts().heightManager;
    for (int y = 0; y < int(verts); ++y)
    {
        for (int x = 0; x < int(verts); ++x)
        {
            const Math::Vector2f place = layout.VertexToWorld(x, y);
            heights.grid.SetHeightAt(x, y, map.GetHeight(place.x, place.y));
        }
    }
    for (int i = 0; i < int(chunks * chunks); ++i)
    {
        const int column = i % int(chunks), row = i / int(chunks);
        if (heights.grid.GetRange(layout.GetChunkRect(column, row)).min < MapRecipe::WaterHeight)
        {
            const uint32_t side = uint32_t(layout.chunkVerts);
            heights.water.Set(
                column, row,
                std::make_unique<Dirt::HeightGrid>(side, side, layout.spacing, MapRecipe::WaterHeight));
        }
    }
    terrain->Rebuild();
    return terrain;
}

void Place(World& world, const char* blueprint, std::span<const Math::Vector2f> places)
{
    PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(blueprint);
    for (const Math::Vector2f& place : places)
    {
        // as if thrown there: nothing that stands beside each other looks the same way
        const Math::Vector2f front = Flat::Normalised({place.y - 31, place.x + 17}, {0, 1});
        if (!world.SpawnEntity(group, nullptr, place, front))
        {
            throw std::runtime_error(std::string("there is no ") + blueprint);
        }
    }
}

void PlaceMarkers(World& world, const MapRecipe& map)
{
    MarkerManager& markers = *world.GetSimManager().GetVesk()->GetMarkerManager();
    auto add = [&](const std::string& name, const Math::Vector2f& place, float radius) {
        markers.AddMarker(name.c_str(), {place.x, world.GetTerrainHeight(place.x, place.y), place.y}, radius);
    };
    auto addAll = [&](const char* name, std::span<const Math::Vector2f> places, float radius) {
        for (size_t i = 0; i < places.size(); ++i)
        {
            add(Fault::Format("%s_%u", name, i + 1), places[i], radius);
        }
    };
    addAll("start", map.GetStarts(), 20);
    addAll("point", map.GetSupplyPoints(), 8);
    if (map.village)
    {
        Math::Vector2f village{0, 0};
        for (const Math::Vector2f& house : map.GetHouses())
        {
            village = Flat::Add(village, Flat::Scale(house, 1.0f / float(map.GetHouses().size())));
        }
        add("village", village, 25);
        add("wave", Flat::Scale(map.GetStarts()[1], 0.8f), 10); // in front of the enemy's camp
    }
}

void WriteMap(const MapRecipe& map)
{
    World& world = Mod::MakeWorld();
    constexpr uint32_t size = uint32_t(MapRecipe::Size);
    GEWorld scene(&world, {size, size});
    scene.SetTerrain(MakeTerrain(map));
    for (uint32_t i = 0; i < map.players; ++i)
    {
        world.GetPlayerManager().AddPlayer(
            ModInterface::i()->SimInterface()->CreatePlayerObject(Player::Base_PlayerID + i));
    }
    Place(world, "ebps\\halvorn\\point", map.GetSupplyPoints());
    Place(world, "ebps\\halvorn\\house", map.GetHouses());
    Place(world, "ebps\\halvorn\\rock", map.GetRocks());
    PlaceMarkers(world, map);
    scene.SetWaypoints(std::make_unique<WaypointManager>());

    ScenarioDesc scenario;
    scenario.SetPath(std::string("data:") + map.path + ".sgb");
    if (WorldManager::Get()->ReadScenarioInfo(scenario) == 0)
    {
        throw std::runtime_error(scenario.path + ".info is missing or damaged");
    }
    if (!WorldManager::Get()->SaveScenario(scenario, scene))
    {
        throw std::runtime_error(scenario.path + ".sgb can't be written");
    }
}

void CheckMap(const MapRecipe& map)
{
    ScenarioDesc scenario;
    const std::string path = std::string("data:") + map.path + ".sgb";
    Mod::MakeWorld();
    if (!WorldManager::Get()->LoadSaveGameDesc(path, scenario) ||
        !WorldManager::Get()->LoadWorld(scenario, {}, {}))
    {
        throw std::runtime_error(path + " can't be read back");
    }
}
}

void MakeMaps()
{
    const Mod mod;
    for (const MapRecipe& map : MapRecipe::GetAll())
    {
        WriteMap(map);
        CheckMap(map);
    }
}
