#include "scene/SceneScenery.h"

#include "kits/fault/Fault.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SmallInterfaces.h"
#include "renderanim/light/LightManager.h"
#include "renderanim/light/LightmapTexture.h"
#include "scene/PlainGround.h"
#include "scene/weather/Atmosphere.h"
#include "viz/Ground.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"

void SceneScenery::SavePrecache(Chunky& out)
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->SavePrecache(out);
    }
}

void SceneScenery::LoadPrecache(Chunky& in)
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->LoadPrecache(in);
    }
}

// Weather ---------------------------------------------------------------------------------------------------

std::shared_ptr<ra::Atmosphere> SceneScenery::MakeAtmosphere(AtmosphereObjInterface*)
{
    return std::make_shared<ra::Atmosphere>();
}

std::shared_ptr<ra::Atmosphere> SceneScenery::LoadAtmosphere(Chunky& in, AtmosphereObjInterface*)
{
    if (!in.ScanNextChunk(Chunky::FolderChunk, ra::Atmosphere::ChunkID))
    {
        return std::make_shared<ra::Atmosphere>();
    }
    return ra::Atmosphere::Read(in);
}

void SceneScenery::SaveAtmosphere(Chunky& out, const ra::Atmosphere& atmosphere)
{
    atmosphere.Write(out);
}

bool SceneScenery::LoadAtmospherePreset(ra::Atmosphere& atmosphere, const char* path, float blendSeconds)
{
    return atmosphere.Load(path, blendSeconds);
}

void SceneScenery::OnAtmosphereSet(GEWorld& world)
{
    // fetched anew for each question: the mod may be gone before the weather
    const auto ask = [](float (DLLWeatherInterface::*question)(float)) {
        return [question](float value) {
            DLLWeatherInterface* mod = ModInterface::i() ? ModInterface::i()->WeatherInterface() : nullptr;
            return mod ? (mod->*question)(value) : value;
        };
    };
    world.GetAtmosphere()->SetQueries(ask(&DLLWeatherInterface::QueryFirst),
                                      ask(&DLLWeatherInterface::QueryThird));
}

// Ground and objects ----------------------------------------------------------------------------------------

void* SceneScenery::OnTerrainSet(GEWorld& world)
{
    if (LightManager* lights = LightManager::Instance())
    {
        const SimTerrain& terrain = *world.GetTerrain();
        lights->GetPointLightMap().Create(terrain.GetWorldSizeX(), terrain.GetWorldSizeZ());
    }
    return nullptr;
}

void SceneScenery::SaveObjects(Chunky& out, GEWorld&)
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->Save(out);
    }
}

void SceneScenery::LoadObjects(Chunky& in, GEWorld& world)
{
    Viz::Manager* manager = Viz::Manager::Get();
    if (!manager)
    {
        return;
    }
    manager->Load(in);
    if (!dynamic_cast<Viz::Ground*>(world.GetTerrain()))
    {
        manager->CreateObject(PlainGround::Name, Math::Identity43);
    }
}

void SceneScenery::OnShutdown(GEWorld&)
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->DestroyAllObjects();
    }
}
