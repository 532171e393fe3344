#include "tools/makedata/maps/GroundCover.h"

#include <algorithm>

#include "dca/Action.h"
#include "kits/calc/Vector.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "kits/world/World.h"
#include "terrain/Terrain.h"
#include "terrain/TerrainActionInterface.h"
#include "terrain/cover/GrassManager.h"
#include "terrain/cover/TerrainDecalInterface.h"
#include "tools/makedata/land/GroundKinds.h"
#include "tools/makedata/pictures/Paint.h"

namespace
{
constexpr float GrassBeyondBorder = 32; // units that the camera looks over it
constexpr float ChimneyHeight = 4.3f;   // of the model "kiln"

struct Growth
{
    std::string type; // "": none
    float size = 0;   // 0 to 1
};

Growth ChooseWildGrowth(const MapRecipe& map, float x, float z, float chance)
{
    const float aboveWater = map.GetHeight(x, z) - MapRecipe::WaterHeight;
    const float patches = Paint::Noise(x * 0.13f, z * 0.13f, map.GetSeed() + 71, 3);
    if (aboveWater < 0.6f)
    {
        const bool hasReeds = aboveWater > -0.15f && patches > 0.56f && map.GetRoadDistance(x, z) > 9;
        return hasReeds ? Growth{"reeds", 0.7f + 0.3f * chance} : Growth{};
    }
    // of the kinds of ground the last two are meadows, and the others lie over them
    const GroundKinds::Shares shares = GroundKinds::GetShares(map, x, z);
    float meadow = std::clamp((map.GetRoadDistance(x, z) - 4) / 2, 0.0f, 1.0f);
    std::for_each(shares.begin(), shares.end() - 2, [&](float share) { meadow *= 1 - share; });
    const float vigour = meadow * std::clamp((patches - 0.3f) * 4, 0.0f, 1.0f);
    if (vigour < 0.25f + 0.5f * chance)
    {
        return {};
    }
    const bool isDry = shares.end()[-2] > 0.4f + 0.35f * chance;
    const bool flowers = Paint::Noise(x * 0.21f, z * 0.21f, map.GetSeed() + 72, 2) > 0.68f + 0.2f * chance;
    return {isDry ? "dry" : flowers ? "flowers" : "meadow", 0.45f + 0.3f * vigour + 0.25f * chance};
}

/// What the text asks for, or what grows by itself.
Growth ChooseGrowth(const MapRecipe& map, float x, float z, float chance)
{
    Growth growth = ChooseWildGrowth(map, x, z, chance);
    for (const MapRecipe::Cover& cover : map.GetGrasses())
    {
        if (map.GetShare(cover, x, z) > chance)
        {
            growth = cover.kind == "none" ? Growth{} : Growth{cover.kind, 0.55f + 0.4f * chance};
        }
    }
    return growth;
}

void PlantGrass(const MapRecipe& map, Dirt::TerrainParts& parts)
{
    parts.grassManager = std::make_unique<Dirt::GrassManager>(parts);
    Dirt::GrassManager& grass = *parts.grassManager;
    grass.CreateForNewTerrain();
    const float reach = map.GetSize() / 2 + GrassBeyondBorder;
    const Math::Vector2f low = grass.WorldToCells(-reach, -reach), high = grass.WorldToCells(reach, reach);
    Random random(map.GetSeed());
    for (int z = int(low.y); z < int(high.y); ++z)
    {
        for (int x = int(low.x); x < int(high.x); ++x)
        {
            const Math::Vector2f place = grass.CellToWorld(x, z);
            const Growth growth = ChooseGrowth(map, place.x, place.y, random.GetUnitInclusive());
            const int type = growth.type.empty() ? 0 : grass.GetSet().FindType(growth.type.c_str()) + 1;
            if (!growth.type.empty() && type == 0)
            {
                throw std::runtime_error("there is no grass of the type " + growth.type);
            }
            grass.Plant(x, z, uint8_t(type), uint8_t(growth.size * 255));
        }
    }
    for (const Math::Vector2f& house : map.GetPlaces(MapThing::House))
    {
        grass.ClearGrass(house, 5);
    }
}

/// Keeps an action of data/Art/actions/scenery.lua running there.
void KeepRunning(const char* name, const Math::Vector3f& place, Dirt::Terrain& terrain)
{
    Chunky file(FilePath::OpenStream(Fault::Format("Data:art\\actions\\%s.action", name), StreamRead));
    dca::Action action;
    action.Load(file);
    TerrainActionInterface& actions = *terrain.GetTerrainActionManager();
    action.SetName(dca::GetKey(actions.NextName()));
    actions.AddAction(action, place, Math::Identity3);
}
}

void GroundCover::Add(const MapRecipe& map, Dirt::Terrain& terrain)
{
    PlantGrass(map, terrain.GetParts());
    TerrainDecalInterface& decals = *terrain.GetDecalManager();
    for (const Math::Vector2f& point : map.GetSupplyPoints())
    {
        const DecalHandle decal =
            decals.CreateDecal("supply_point", point, {9, 9}, point.x + point.y, false, false, 0xFFFFFFFF);
        if (!decals.AddFlags(decal, Dirt::TT::MarkPersistent))
        {
            throw std::runtime_error("the decal \"supply_point\" is missing");
        }
    }
}

void GroundCover::AddSmoke(const Entity& kiln, Dirt::Terrain& terrain)
{
    KeepRunning("kiln_smoke", kiln.GetPosition() + Math::Vector3f{0, ChimneyHeight, 0}, terrain);
}

void GroundCover::AddWaterSounds(const MapRecipe& map, Dirt::Terrain& terrain)
{
    constexpr float step = 8, shore = 12, apart = 40;
    const auto isWet = [&map](float x, float z) {
        return map.GetHeight(x, z) < MapRecipe::WaterHeight - 0.1f;
    };
    const float border = map.GetSize() / 2;
    std::vector<Math::Vector2f> places;
    for (float z = step / 2 - border; z < border; z += step)
    {
        for (float x = step / 2 - border; x < border; x += step)
        {
            const bool isShore = isWet(x, z) && !(isWet(x - shore, z) && isWet(x + shore, z) &&
                                                  isWet(x, z - shore) && isWet(x, z + shore));
            const auto isNear = [=](const Math::Vector2f& other) {
                return std::hypot(other.x - x, other.y - z) < apart;
            };
            if (isShore && std::none_of(places.begin(), places.end(), isNear))
            {
                places.push_back({x, z});
                KeepRunning("water_sound", {x, MapRecipe::WaterHeight, z}, terrain);
            }
        }
    }
}
