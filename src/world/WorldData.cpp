#include "world/WorldData.h"

#include "kits/fault/Fault.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
#include "world/GEWorld.h"
#include "world/WorldIO.h"
#include "world/WorldScenery.h"

namespace
{
constexpr uint32_t WorldDataChunk = dbChannel("GEWD");
constexpr uint32_t PopulationChunk = dbChannel("SMEG");
constexpr uint32_t ModWorldChunk = dbChannel("WSTC");
constexpr uint32_t WaypointsChunk = dbChannel("WAYS");
constexpr uint32_t StoredCameraChunk = dbChannel("CMRS");

/// Passes over chunks that this program doesn't read, up to the next of these folders.
void SkipTo(Chunky& in, std::initializer_list<uint32_t> folders)
{
    auto isNext = [&](uint32_t id) { return in.ScanNextChunk(Chunky::FolderChunk, id); };
    while (std::none_of(folders.begin(), folders.end(), isNext) && in.SkipNextChunk())
    {
    }
}

class LoadingMark
{
public:
    explicit LoadingMark(World& world) : mWorld(world) { mWorld.SetLoading(true); }
    ~LoadingMark() { mWorld.SetLoading(false); }

private:
    World& mWorld;
};

class OrphansSuspended
{
public:
    explicit OrphansSuspended(bool wanted) : mIsOn(wanted)
    {
        if (mIsOn)
        {
            WorldScenery::Get().SuspendOrphans();
        }
    }
    ~OrphansSuspended()
    {
        if (mIsOn)
        {
            WorldScenery::Get().ResumeOrphans();
        }
    }

private:
    bool mIsOn;
};
}

void WorldData::Save(Chunky& out, GEWorld& world, bool savedGame)
{
    WorldScenery& scenery = WorldScenery::Get();
    Vesk& scripts = *world.GetWorld()->GetSimManager().GetVesk();
    out.WriteFolderChunk(WorldDataChunk, NewestScene);
    if (world.GetAtmosphere())
    {
        scenery.SaveAtmosphere(out, *world.GetAtmosphere());
    }
    if (world.GetTerrain())
    {
        scenery.SaveTerrain(out, *world.GetTerrain());
    }
    scenery.SaveObjects(out, world);
    WorldIO::Save(out, *world.GetWorld(), savedGame);
    scripts.GetEGroupManager()->Save(out);
    scripts.GetSGroupManager()->Save(out);
    scripts.GetMarkerManager()->SaveMarkers(out);
    if (world.GetWallSplines())
    {
        scenery.SaveWallSplines(out, *world.GetWallSplines());
    }
    if (world.GetWaypoints())
    {
        world.GetWaypoints()->Save(out);
    }
    world.cameraDefaults.Save(out);
    out.PopChunk();
}

void WorldData::Load(Chunky& in, GEWorld& world, bool savedGame, uint32_t sceneVersion)
{
    const bool isInFolder = sceneVersion > 2002;
    WorldScenery& scenery = WorldScenery::Get();
    World& simulation = *world.GetWorld();
    const LoadingMark loading(simulation);

    if (isInFolder)
    {
        SkipTo(in, {WorldDataChunk}); // blocks of the program that this caller doesn't want
        in.ReadFolderChunk(WorldDataChunk, sceneVersion > 2005 ? NewestScene : 2000);
        world.SetAtmosphere(scenery.LoadAtmosphere(in, world.GetAtmosphereInterface()));
    }
    else
    {
        world.SetAtmosphere(scenery.MakeAtmosphere(world.GetAtmosphereInterface()));
    }
    world.SetTerrain(scenery.LoadTerrain(in, world));
    {
        const OrphansSuspended orphans(sceneVersion > 2005);
        scenery.LoadObjects(in, world);
        SkipTo(in, {PopulationChunk, ModWorldChunk});
        if (sceneVersion <= 2003 || (sceneVersion <= 2005 && !savedGame))
        {
            in.ReadFolderChunk(ModWorldChunk, 2001);
            ModInterface::i()->SimInterface()->LoadWorldState(in);
            in.PopChunk();
        }
        SkipTo(in, {PopulationChunk});
        const World::RandomScope random(simulation);
        WorldIO::Load(in, simulation, savedGame);
    }
    Vesk& scripts = *simulation.GetSimManager().GetVesk();
    scripts.GetEGroupManager()->Load(in);
    scripts.GetSGroupManager()->Load(in);
    scripts.GetMarkerManager()->LoadMarkers(in, false);
    if (isInFolder)
    {
        world.SetWallSplines(scenery.LoadWallSplines(in, world));
        SkipTo(in, {WaypointsChunk, StoredCameraChunk});
        world.SetWaypoints(WaypointManager::Load(in));
        if (sceneVersion > 2003)
        {
            world.cameraDefaults.Load(in);
        }
        in.PopChunk();
    }
}
