#include <array>

#include "dca/CommandDatabase.h"
#include "kits/fault/Format.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/world/Flat.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "mods/halvorn/Library.h"
#include "scene/SceneScenery.h"
#include "scene/weather/Atmosphere.h"
#include "simvis/walls/WallSplineManager.h"
#include "terrain/Terrain.h"
#include "terrain/TerrainIO.h"
#include "terrain/TerrainPainting.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/land/GroundKinds.h"
#include "tools/makedata/land/MapRecipe.h"
#include "tools/makedata/land/MapText.h"
#include "tools/makedata/land/MapWays.h"
#include "tools/makedata/maps/GroundCover.h"
#include "tools/makedata/maps/MapMarks.h"
#include "tools/makedata/maps/Props.h"
#include "tools/makedata/maps/Walls.h"
#include "tools/makedata/maps/Water.h"
#include "tools/makedata/pictures/MapPictures.h"
#include "tools/makedata/pictures/Paint.h"
#include "world/GEWorld.h"
#include "world/SimInterfaceImp.h"
#include "world/WorldManager.h"

namespace
{
/// Walls are written without the visuals that reading them would join.
class MapScenery final : public SceneScenery
{
    void SaveWallSplines(Chunky& out, WallSplineInterface& splines) override
    {
        dynamic_cast<WallSplineManager&>(splines).Save(out);
    }
};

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
        dca::CommandBPDatabase::Setup("Data:");
        WorldManager::Create();
        Dirt::TerrainIO::Register();
        WaterSurfaceSettings::Create();
        WorldScenery::Install(&mScenery);
    }
    ~Mod()
    {
        WorldScenery::Install(nullptr);
        WaterSurfaceSettings::Destroy();
        WorldManager::Destroy();
        dca::CommandBPDatabase::Shutdown();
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

private:
    MapScenery mScenery;
};

/// The masks of a chunk, a texel for each world unit and one more at each border.
std::unique_ptr<ColourImage> DrawMask(const std::vector<GroundKinds::Shares>& shares, int side, size_t first,
                                      const std::vector<size_t>& kinds)
{
    auto mask = std::make_unique<ColourImage>(uint32_t(side), uint32_t(side));
    for (size_t texel = 0; texel < shares.size(); ++texel)
    {
        uint32_t colour = 0;
        constexpr int shifts[] = {16, 8, 0, 24}; // red, green, blue, alpha
        for (size_t i = 0; i < 4 && first + i < kinds.size(); ++i)
        {
            colour |= uint32_t(std::lround(shares[texel][kinds[first + i]] * 255)) << shifts[i];
        }
        mask->data[texel] = colour;
    }
    return mask;
}

void PaintChunk(const MapRecipe& map, Dirt::TT::RenderCompositeTiles& tiles, const Dirt::TT::GroundGrid& grid,
                int column, int row)
{
    const int side = tiles.GetMaskSide();
    std::vector<GroundKinds::Shares> shares;
    GroundKinds::Shares most{};
    for (int i = 0; i < side * side; ++i)
    {
        const float x = grid.origin.x + float(column) * grid.chunkSize + float(i % side) - 0.5f;
        const float z = grid.origin.y + float(row) * grid.chunkSize + float(i / side) - 0.5f;
        shares.push_back(GroundKinds::GetShares(map, x, z));
        for (size_t kind = 0; kind < most.size(); ++kind)
        {
            most[kind] = std::max(most[kind], shares.back()[kind]);
        }
    }
    std::vector<size_t> kinds;
    std::vector<Dirt::TT::Tile> cell;
    for (size_t kind = 0; kind < most.size(); ++kind)
    {
        if (most[kind] > 0)
        {
            const GroundKinds::Kind& ground = GroundKinds::All[kind];
            kinds.push_back(kind);
            cell.push_back({ground.name, ground.scale, ground.scale, ground.angle});
        }
    }
    tiles.SetCellTiles(column, row, std::move(cell));
    for (size_t mask = 0; mask * 4 < kinds.size(); ++mask)
    {
        tiles.SetCellMask(column, row, mask, DrawMask(shares, side, mask * 4, kinds));
    }
}

void PaintGround(const MapRecipe& map, Dirt::Terrain& terrain)
{
    Dirt::TerrainParts& parts = terrain.GetParts();
    const Dirt::TT::GroundGrid grid = parts.layout.GetGroundGrid();
    Dirt::TT::RenderComposite& layers = Dirt::TerrainPainting::Create(parts, "default").GetComposite();
    for (int i = 0; i < grid.columns * grid.rows; ++i)
    {
        PaintChunk(map, layers.GetTileCompositor(), grid, i % grid.columns, i / grid.columns);
    }

    const uint32_t size = uint32_t(map.GetSize());
    parts.terrainMaterial = std::make_unique<Dirt::TerrainMaterial>(parts.mapSizeX, parts.mapSizeZ);
    Dirt::TerrainMaterial& materials = *parts.terrainMaterial;
    for (const GroundKinds::Kind& kind : GroundKinds::All)
    {
        materials.AddMaterial(kind.name);
    }
    materials.SetGridSize(size, size);
    for (uint32_t i = 0; i < size * size; ++i)
    {
        const float x = float(i % size) - map.GetSize() / 2 + 0.5f,
                    z = float(i / size) - map.GetSize() / 2 + 0.5f;
        const size_t main = GroundKinds::GetMain(GroundKinds::GetShares(map, x, z));
        materials.SetMaterialAtCell(i % size, i / size, uint8_t(main));
    }
    MapMarks::LayRoads(map, layers.GetStripCompositor());
    MapMarks::ScatterSplats(map, layers.GetSplatCompositor());
}

std::unique_ptr<Dirt::Terrain> MakeTerrain(const MapRecipe& map)
{
    auto terrain = ShapeTerrain(map);
    PaintGround(map, *terrain);
    GroundCover::Add(map, *terrain);
    return terrain;
}

Entity& Place(World& world, const std::string& name, const Math::Vector2f& at, const Math::Vector2f& front)
{
    const std::string blueprint = "ebps\\halvorn\\" + name;
    Entity* entity = world.SpawnEntity(PropertyBagGroupManager::Instance()->GetGroup(blueprint.c_str()),
                                       nullptr, at, front);
    if (!entity)
    {
        throw std::runtime_error("there is no " + blueprint);
    }
    return *entity;
}

/// As if thrown there: nothing that stands beside each other looks the same way.
Math::Vector2f GetAnyFront(size_t number)
{
    return Flat::Normalised(
        {Paint::Noise(float(number), 0, 1) - 0.5f, Paint::Noise(float(number), 0, 2) - 0.5f}, {0, 1});
}

void PlaceThings(World& world, const MapRecipe& map, Dirt::Terrain& terrain)
{
    size_t number = 0;
    for (const Math::Vector2f& point : map.GetSupplyPoints())
    {
        Place(world, "point", point, GetAnyFront(number++));
    }
    for (const MapThing& thing : map.GetThings())
    {
        const Entity& entity =
            Place(world, thing.blueprint, thing.at, thing.front.value_or(GetAnyFront(number++)));
        if (thing.blueprint == "kiln")
        {
            GroundCover::AddSmoke(entity, terrain);
        }
    }
    GroundCover::AddWaterSounds(map, terrain);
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
    for (const MapRecipe::Marker& marker : map.GetMarkers())
    {
        add(marker.name, marker.at, marker.radius);
    }
}

/// The menus and the loader believe the `.info`.
ScenarioDesc ReadInfo(const MapRecipe& map)
{
    ScenarioDesc scenario;
    scenario.SetPath("data:" + map.GetPath() + ".sgb");
    if (WorldManager::Get()->ReadScenarioInfo(scenario) == 0)
    {
        throw std::runtime_error(scenario.path + ".info is missing or damaged");
    }
    const uint32_t size = uint32_t(map.GetSize());
    if (scenario.mapSize != std::array{size, size})
    {
        throw std::runtime_error(
            Fault::Format("%s.info must say mapsize = { %u, %u }", scenario.path, size, size));
    }
    if (scenario.maxPlayers != map.GetStarts().size())
    {
        throw std::runtime_error(Fault::Format("%s.info must say maxplayers = %u: the map has as many starts",
                                               scenario.path, map.GetStarts().size()));
    }
    return scenario;
}

void WriteMap(const MapRecipe& map)
{
    World& world = Mod::MakeWorld();
    const ScenarioDesc scenario = ReadInfo(map);
    GEWorld scene(&world, scenario.mapSize);
    scene.SetTerrain(MakeTerrain(map));
    WaterSurfaceSettings::Get()->SetLook(Water::GetLook());
    auto weather = std::make_shared<ra::Atmosphere>();
    if (!weather->Load("Data:Art/Scenarios/Presets/Atmosphere/day", 0))
    {
        throw std::runtime_error("the weather preset \"day\" can't be read");
    }
    scene.SetAtmosphere(std::move(weather));
    for (uint32_t i = 0; i < map.GetStarts().size(); ++i)
    {
        world.GetPlayerManager().AddPlayer(
            ModInterface::i()->SimInterface()->CreatePlayerObject(Player::Base_PlayerID + i));
    }
    PlaceThings(world, map, static_cast<Dirt::Terrain&>(*scene.GetTerrain()));
    PlaceWalls(map, scene);
    PlaceMarkers(world, map);
    const Props props(map, world);
    scene.SetWaypoints(std::make_unique<WaypointManager>());
    if (!WorldManager::Get()->SaveScenario(scenario, scene))
    {
        throw std::runtime_error(scenario.path + ".sgb can't be written");
    }
}

void CheckMap(const MapRecipe& map)
{
    ScenarioDesc scenario;
    const std::string path = "data:" + map.GetPath() + ".sgb";
    Mod::MakeWorld();
    if (!WorldManager::Get()->LoadSaveGameDesc(path, scenario) ||
        !WorldManager::Get()->LoadWorld(scenario, {}, {}))
    {
        throw std::runtime_error(path + " can't be read back");
    }
}

void RefuseFaults(const MapRecipe& map)
{
    std::string all;
    for (const std::string& fault : MapWays(map).FindFaults())
    {
        all += "\n  " + fault;
    }
    if (!all.empty())
    {
        throw std::runtime_error(map.GetPath() + ".lua:" + all);
    }
}
}

void MakeMaps(Arguments names)
{
    if (names.empty())
    {
        throw std::runtime_error("name the maps, whose texts lie beside their .info");
    }
    const Mod mod;
    for (const std::string& name : names)
    {
        const MapRecipe map(MapText::Find(name));
        RefuseFaults(map);
        MapPictures::Make(map);
        WriteMap(map);
        CheckMap(map);
    }
}
