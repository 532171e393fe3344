#include "terrain/TerrainIO.h"

#include "dca/CommandDatabase.h"
#include "kits/core/StatGraph.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "terrain/TChunkManagerIO.h"
#include "terrain/Terrain.h"
#include "terrain/TerrainActionManager.h"
#include "terrain/TerrainPainting.h"
#include "terrain/WaterSurfaceSettings.h"
#include "terrain/cover/CoverSettings.h"
#include "terrain/cover/DecalManager.h"
#include "terrain/cover/GrassManager.h"
#include "terrain/ground/HeightGridChunk.h"
#include "world/WorldScenery.h"

namespace Dirt
{
namespace
{
constexpr uint32_t TerrainChunk = dbChannel("TERR"), InfoChunk = dbChannel("INFO"),
                   HeightManagerChunk = dbChannel("HMAN"), WaterHeightsChunk = dbChannel("H2OH"),
                   SurfacesChunk = dbChannel("ALLC"), SurfaceChunk = dbChannel("CHNK"),
                   PlaceChunk = dbChannel("COOR"), ChunksChunk = dbChannel("TCHM"),
                   TextureChunk = dbChannel("TTEX"), MaterialChunk = dbChannel("TMAT"),
                   WeatherManagerChunk = dbChannel("TWMM");
constexpr uint32_t GrassPart = dbChannel("GMGR"), DecalsPart = dbChannel("DECM"),
                   ActionsPart = dbChannel("TACT"), MaskPart = dbChannel("DMSK"),
                   ShellsPart = dbChannel("SHLM"), LitterPart = dbChannel("TOLM");
constexpr uint32_t TerrainVersion = 2012, InfoVersion = 2009;
constexpr size_t MaxName = 260; // with the end

[[noreturn]] void Fail(const char* reason)
{
    throw Chunky::Exception(reason, Chunky::Exception::BadData);
}

// Measures and water ----------------------------------------------------------------------------------------

struct Info
{
    uint32_t vertsX, vertsY, chunksX = 0, chunksY = 0;
    float spacing, mapSizeX = 0, mapSizeZ = 0;
    bool visualFlag = false;
    WaterSurfaceSettings::Look water;
};

void SaveInfo(Chunky& out, const Terrain& terrain)
{
    const TerrainParts& parts = terrain.GetParts();
    const WaterSurfaceSettings* settings = WaterSurfaceSettings::Get();
    const WaterSurfaceSettings::Look water = settings ? settings->GetLook() : WaterSurfaceSettings::Look{};
    out.WriteDataChunk(InfoChunk, InfoVersion);
    out.WriteU32(parts.layout.vertsX);
    out.WriteU32(parts.layout.vertsY);
    out.WriteF32(parts.layout.spacing);
    out.WriteU32(0);
    out.WriteF32(parts.mapSizeX);
    out.WriteF32(parts.mapSizeZ);
    out.WriteU32(parts.layout.chunksX);
    out.WriteU32(parts.layout.chunksY);
    out.WriteString(water.normalMap);
    out.WriteString(water.windColourTexture);
    out.WriteF32(water.bumpiness);
    out.WriteF32(water.surfaceSpeed);
    out.WriteString(water.foamMap);
    out.WriteBool(terrain.visualFlag);
    out.WriteBool(water.ocean);
    out.WriteF32(water.reflectionMargin);
    out.PopChunk();
}

std::string ReadName(Chunky& in)
{
    char name[MaxName];
    in.ReadString(name, sizeof(name));
    return name;
}

Info LoadInfo(Chunky& in, uint32_t terrainVersion)
{
    Info info;
    const uint32_t version = in.ReadDataChunk(InfoChunk, InfoVersion).GetVersion();
    info.vertsX = in.ReadU32();
    info.vertsY = in.ReadU32();
    info.spacing = in.ReadF32();
    in.ReadU32();
    if (terrainVersion > 2000 || version > 2000)
    {
        const float x = in.ReadF32(), z = in.ReadF32();
        if (terrainVersion > 2000) // earlier they were something else
        {
            info.mapSizeX = x;
            info.mapSizeZ = z;
        }
    }
    if (version >= 2006 || (terrainVersion <= 2000 && version > 2001))
    {
        info.chunksX = in.ReadU32();
        info.chunksY = in.ReadU32();
    }
    if (version >= 2004)
    {
        info.water.normalMap = ReadName(in);
        info.water.windColourTexture = ReadName(in);
        info.water.bumpiness = in.ReadF32();
        info.water.surfaceSpeed = in.ReadF32();
    }
    if (version >= 2005)
    {
        info.water.foamMap = ReadName(in);
    }
    info.visualFlag = version >= 2007 && in.ReadBool();
    info.water.ocean = version >= 2008 && in.ReadBool();
    if (version >= 2009)
    {
        info.water.reflectionMargin = in.ReadF32();
    }
    in.PopChunk();
    return info;
}

void TakeMeasures(const Info& info, TerrainParts& parts)
{
    if (!parts.layout.Init(info.vertsX, info.vertsY, info.spacing, info.chunksX, info.chunksY))
    {
        Fail("ground of impossible measures");
    }
    const auto limit = [](float size, float whole) { return size > 0 && size < whole ? size : whole; };
    parts.mapSizeX = limit(info.mapSizeX, parts.layout.GetWorldSizeX());
    parts.mapSizeZ = limit(info.mapSizeZ, parts.layout.GetWorldSizeZ());
    parts.heightManager = std::make_unique<HeightManager>(parts.layout, parts.chunkHeightBounds);
}

// Heights ---------------------------------------------------------------------------------------------------

void SaveHeights(Chunky& out, const TerrainParts& parts)
{
    out.WriteFolderChunk(HeightManagerChunk, 1000);
    HeightGridChunk::Save(out, parts.heightManager->grid);

    out.WriteFolderChunk(WaterHeightsChunk, 1000);
    out.WriteDataChunk(DataChunkId, 1000);
    out.WriteU32(parts.layout.chunksX);
    out.WriteU32(parts.layout.chunksY);
    out.PopChunk();
    out.WriteFolderChunk(SurfacesChunk, 1000);
    for (int row = 0; row < int(parts.layout.chunksY); ++row)
    {
        for (int column = 0; column < int(parts.layout.chunksX); ++column)
        {
            if (const HeightGrid* surface = parts.heightManager->water.Find(column, row))
            {
                out.WriteFolderChunk(SurfaceChunk, 1000);
                out.WriteDataChunk(PlaceChunk, 1000);
                out.WriteU32(uint32_t(column));
                out.WriteU32(uint32_t(row));
                out.PopChunk();
                HeightGridChunk::Save(out, *surface);
                out.PopChunk();
            }
        }
    }
    out.PopChunk();
    out.PopChunk();
    out.PopChunk();
}

void LoadHeights(Chunky& in, TerrainParts& parts)
{
    HeightManager& heights = *parts.heightManager;
    in.ReadFolderChunk(HeightManagerChunk, 1000);
    heights.grid = HeightGridChunk::Load(in, parts.layout.vertsX, parts.layout.vertsY);
    if (heights.grid.GetSpacing() != parts.layout.spacing)
    {
        Fail("heights of another ground");
    }

    in.ReadFolderChunk(WaterHeightsChunk, 1000);
    in.ReadDataChunk(DataChunkId, 1000);
    in.PopChunk(); // the size of the grid is known
    in.ReadFolderChunk(SurfacesChunk, 1000);
    while (in.ScanNextChunk(Chunky::FolderChunk, SurfaceChunk))
    {
        in.ReadFolderChunk(SurfaceChunk, 1000);
        in.ReadDataChunk(PlaceChunk, 1000);
        const uint32_t column = in.ReadU32(), row = in.ReadU32();
        in.PopChunk();
        const uint32_t verts = uint32_t(parts.layout.chunkVerts);
        auto surface = std::make_unique<HeightGrid>(HeightGridChunk::Load(in, verts, verts));
        in.PopChunk();
        if (column >= parts.layout.chunksX || row >= parts.layout.chunksY)
        {
            Fail("water beyond the ground");
        }
        heights.water.Set(int(column), int(row), std::move(surface));
    }
    in.PopChunk();
    in.PopChunk();
    in.PopChunk();
}

// ---------------------------------------------------------------------------------------------------------

/// Of a part that is made anew at each load.
void SaveEmptyFolder(Chunky& out, uint32_t id)
{
    out.WriteFolderChunk(id, 2000);
    out.PopChunk();
}

void SaveGrass(Chunky& out, const TerrainParts& parts)
{
    if (parts.unreadGrass.IsEmpty())
    {
        GrassManager::Save(out, parts.grassManager.get());
    }
    parts.unreadGrass.Write(out);
}

void SaveDeformation(Chunky& out, const Terrain& terrain)
{
    out.WriteFolderChunk(MaskPart, 1000);
    terrain.GetParts().deformationMask->Save(out);
    terrain.GetDeformation().SaveOffsets(out);
    out.PopChunk();
}

void LoadDeformation(Chunky& in, Terrain& terrain)
{
    TerrainParts& parts = terrain.GetParts();
    in.ReadFolderChunk(MaskPart, 1000);
    parts.deformationMask = std::make_unique<DeformationMask>(parts.layout.vertsX, parts.layout.vertsY);
    parts.deformationMask->Load(in);
    terrain.GetDeformationInterface()->ClearOffsets();
    terrain.GetDeformationInterface()->LoadOffsets(in);
    in.PopChunk();
}

/// What lies on the ground. False, and nothing is read, for another id.
bool LoadCover(Chunky& in, uint32_t id, Terrain& terrain)
{
    TerrainParts& parts = terrain.GetParts();
    if ((id == GrassPart || id == DecalsPart) && !parts.chunkManager)
    {
        Fail("ground without chunks");
    }
    switch (id)
    {
    case GrassPart:
        if (!CoverSettings::HasGrass())
        {
            return parts.unreadGrass.Keep(in);
        }
        parts.grassManager = GrassManager::Load(in, parts);
        return true;
    case DecalsPart:
        parts.decalManager = DecalManager::Load(in, parts);
        return true;
    case ActionsPart:
        if (!dca::CommandBPDatabase::Instance())
        {
            return parts.unreadActions.Keep(in);
        }
        terrain.GetActions().Load(in);
        return true;
    case MaskPart:
        LoadDeformation(in, terrain);
        return true;
    case ShellsPart:
    case LitterPart:
        in.ReadFolderChunk(id, 2000);
        in.PopChunk();
        return true;
    default:
        return false;
    }
}

/// False, and the reader stands where it stood, when there is no ground among the next chunks.
bool FindTerrain(Chunky& in)
{
    const uint64_t start = in.GetStream().GetPosition();
    while (!in.ScanNextChunk(Chunky::FolderChunk, TerrainChunk))
    {
        if (!in.SkipNextChunk())
        {
            in.GetStream().SetPosition(start);
            return false;
        }
    }
    return true;
}
}

void TerrainIO::Save(Chunky& out, const Terrain& terrain)
{
    const TerrainParts& parts = terrain.GetParts();
    const auto saveOthers = [&](uint32_t id) {
        if (const auto others = parts.otherParts.find(id); others != parts.otherParts.end())
        {
            others->second.Write(out);
        }
    };
    PerfBlock timer;
    const auto savePart = [&](uint32_t id, const char* took, const auto& save) {
        timer.Start();
        save(out, parts);
        timer.Stop();
        dbTimeStampedTracefAux(took, timer.GetLastTime());
        saveOthers(id);
    };
    dbTimeStampedTracefAux("Saving Terrain....\n");
    out.WriteFolderChunkName(TerrainChunk, TerrainVersion, "Terrain");
    SaveInfo(out, terrain);
    saveOthers(InfoChunk);
    savePart(HeightManagerChunk, "    HeightManager::Save took %g seconds\n", SaveHeights);
    savePart(ChunksChunk, "    TChunkManagerIO::Save took %g seconds\n", TChunkManagerIO::Save);
    savePart(GrassPart, "    GrassManager::Save took %g seconds\n", SaveGrass);
    savePart(TextureChunk, "    TerrainTextureLoad::Save took %g seconds\n", TerrainPainting::Save);
    savePart(DecalsPart, "    DecalManager::Save took %g seconds\n",
             [](Chunky& to, const TerrainParts& from) { from.decalManager->Save(to); });
    savePart(MaterialChunk, "    TerrainMaterial::Save took %g seconds\n",
             [](Chunky& to, const TerrainParts& from) { from.terrainMaterial->Save(to); });
    if (parts.unreadActions.IsEmpty())
    {
        terrain.GetActions().Save(out);
    }
    else
    {
        parts.unreadActions.Write(out);
    }
    saveOthers(ActionsPart);
    savePart(MaskPart, "    DeformationMask::Save took %g seconds\n",
             [&](Chunky& to, const TerrainParts&) { SaveDeformation(to, terrain); });
    savePart(ShellsPart, "    ShellManager::Save took %g seconds\n",
             [](Chunky& to, const TerrainParts&) { SaveEmptyFolder(to, ShellsPart); });
    savePart(LitterPart, "    LitterManager::Save took %g seconds\n",
             [](Chunky& to, const TerrainParts&) { SaveEmptyFolder(to, LitterPart); });
    savePart(WeatherManagerChunk, "    WeatherManager::Save took %g seconds\n",
             [](Chunky& to, const TerrainParts& from) { from.weatherManager->Save(to); });
    out.PopChunk();
}

void TerrainIO::Register()
{
    WorldScenery::InstallTerrain({[](Chunky& in) -> std::unique_ptr<SimTerrain> { return Load(in); },
                                  [](Chunky& out, const SimTerrain& ground) {
                                      if (const auto* terrain = dynamic_cast<const Terrain*>(&ground))
                                      {
                                          Save(out, *terrain);
                                      }
                                  }});
}

std::unique_ptr<Terrain> TerrainIO::Load(Chunky& in)
{
    if (!FindTerrain(in))
    {
        return nullptr;
    }
    auto terrain = std::make_unique<Terrain>();
    TerrainParts& parts = terrain->GetParts();
    const uint32_t version = in.ReadFolderChunk(TerrainChunk, TerrainVersion).GetVersion();
    const Info info = LoadInfo(in, version);
    TakeMeasures(info, parts);
    terrain->visualFlag = info.visualFlag;

    Chunky::ChunkHeader next;
    uint32_t lastKnown = InfoChunk;
    while (in.PeekNextChunk(next))
    {
        const uint32_t id = next.GetID();
        switch (id)
        {
        case HeightManagerChunk:
            LoadHeights(in, parts);
            break;
        case ChunksChunk:
            if (parts.chunkManager) // others point into it by now
            {
                Fail("ground with two sets of chunks");
            }
            TChunkManagerIO::Load(in, parts);
            break;
        case TextureChunk:
            TerrainPainting::Load(in, parts);
            break;
        case MaterialChunk:
            parts.terrainMaterial = std::make_unique<TerrainMaterial>(parts.mapSizeX, parts.mapSizeZ);
            parts.terrainMaterial->Load(in);
            break;
        case WeatherManagerChunk:
            parts.weatherManager = std::make_unique<WeatherManager>(parts.layout.vertsX, parts.layout.vertsY);
            parts.weatherManager->Load(in);
            break;
        default:
            if (!LoadCover(in, id, *terrain))
            {
                parts.otherParts[lastKnown].Keep(in);
                continue;
            }
        }
        lastKnown = id;
    }
    in.PopChunk();
    if (!parts.chunkManager)
    {
        Fail("ground without chunks");
    }
    if (version < 2003 && CoverSettings::HasGrass())
    {
        parts.grassManager = std::make_unique<GrassManager>(parts);
        parts.grassManager->CreateForNewTerrain();
    }
    parts.chunkBoundsReady = version >= 2009; // older levels are of another kind
    terrain->Init();
    if (WaterSurfaceSettings* water = WaterSurfaceSettings::Get())
    {
        water->SetLook(info.water);
    }
    return terrain;
}
}
