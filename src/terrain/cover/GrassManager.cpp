#include "terrain/cover/GrassManager.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/core/DataFile.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaRead.h"
#include "kits/vault/Chunky.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/cover/CoverSettings.h"
#include "terrain/cover/GroundParts.h"

namespace Dirt
{
namespace
{
constexpr uint32_t GrassManagerChunk = dbChannel("GMGR"), GrassInfoChunk = dbChannel("INFO"),
                   GrassTypesChunk = dbChannel("TYPS"), GrassTypeChunk = dbChannel("TYPE"),
                   OldBladesChunk = dbChannel("BLDS");
constexpr int LargestClearing = 127; // cells of radius
constexpr int JitterCount = 32;
constexpr int TypeCount = int(GrassSet::MaxTypes);

/// The types that files of one version had, whatever names they stored.
constexpr const char* BrokenGrassTypes[] = {"Sticks_01",      "reeds_01",        "reeds_02",
                                            "grass_burn_01",  "grass_dead_00",   "grass_dead_01",
                                            "marsh_medow_01", "grass_yellow_01", "grass_yellow_tall_01",
                                            "wheat_field_01", "grass_common_01", "grass_green_01"};

/// Half the width of each row of a disc, from its middle row outwards.
std::vector<int> GetDiscRows(int radius)
{
    std::vector<int> halves(size_t(radius) + 1);
    halves[0] = radius;
    for (int x = radius, y = 0, error = 1 - radius, step = 5 - 2 * radius; y < x;)
    {
        if (error < 0)
        {
            step += 2;
            error += 2 * y + 3;
        }
        else
        {
            --x;
            error += step;
            step += 4;
        }
        ++y;
        halves[size_t(y)] = x;
        halves[size_t(x)] = y;
    }
    return halves;
}

Random& Seeded(Random& random)
{
    random.SetRandomSeed();
    return random;
}
}

GrassManager::GrassManager(const GroundParts& parts)
    : mParts(parts), mTufts(Seeded(mRandom)), mRect(parts.layout.GetWorldRect()),
      mChunksX(parts.layout.chunksX), mChunksY(parts.layout.chunksY)
{
    ChooseCellSize();
}

template<class Work> void GrassManager::ForEachGrid(const Work& work) const
{
    mParts.chunkManager->ForEachIn(mParts.chunkManager->GetGridRect(), [&](ChunkRenderRecord& chunk) {
        if (chunk.grass)
        {
            ++chunk.grass->revision;
            work(chunk, *chunk.grass);
        }
    });
}

template<class Work> void GrassManager::ForEachCellIn(const MathPrim::Rect2f& rect, const Work& work) const
{
    const Math::Vector2f low = WorldToCells(rect.xmin, rect.ymin), high = WorldToCells(rect.xmax, rect.ymax);
    const auto limit = [&](float cell, uint32_t chunks) {
        return int(MathPrim::ClampMinMax(cell, float(int(chunks) * mSide), 0));
    };
    const int lastX = limit(high.x, mParts.layout.chunksX), lastZ = limit(high.y, mParts.layout.chunksY);
    for (int z = limit(low.y, mParts.layout.chunksY); z <= lastZ; ++z)
    {
        for (int x = limit(low.x, mParts.layout.chunksX); x <= lastX; ++x)
        {
            if (GrassCell* cell = FindCell(x, z); cell && cell->type != 0)
            {
                work(*cell, x, z);
            }
        }
    }
}

/// Files have a cell for each cell of the heights, or for each unit of the world. The first grid decides.
void GrassManager::ChooseCellSize()
{
    const int cells = mParts.layout.GetChunkCells();
    const float chunkSize = float(cells) * mParts.layout.spacing;
    int refused = 0;
    ForEachGrid([&](ChunkRenderRecord& chunk, const GrassGrid& grid) {
        const int side = int(grid.side);
        if (mSide == 0 && side > 0 && (side == cells || float(side) == std::floor(chunkSize)))
        {
            mSide = side;
        }
        if (side == 0 || side != mSide)
        {
            chunk.grass.reset();
            ++refused;
        }
    });
    if (refused > 0)
    {
        dbTimeStampedTracefAux("GRASS -- The cells of %d chunks don't fit the ground: they stay bare.",
                               refused);
    }
    mSide = mSide > 0 ? mSide : cells;
    mCellSize = chunkSize / float(mSide);
}

Math::Vector2f GrassManager::CellToWorld(int x, int z) const
{
    return mParts.layout.VertexToWorld(0, 0) + Math::Vector2f{float(x), float(z)} * mCellSize;
}

Math::Vector2f GrassManager::WorldToCells(float x, float z) const
{
    return (Math::Vector2f{x, z} - mParts.layout.VertexToWorld(0, 0)) / mCellSize;
}

GrassCell* GrassManager::FindCell(int x, int z) const
{
    const ChunkRenderRecord* chunk =
        x < 0 || z < 0 ? nullptr : mParts.chunkManager->Find(x / mSide, z / mSide);
    if (!chunk || !chunk->grass)
    {
        return nullptr;
    }
    ++chunk->grass->revision; // for what the caller does with it
    return &chunk->grass->cells[size_t(z % mSide * mSide + x % mSide)];
}

// Files -----------------------------------------------------------------------------------------------------

void GrassManager::Save(Chunky& out, const GrassManager* manager)
{
    out.WriteFolderChunk(GrassManagerChunk, 2001);
    out.WriteDataChunk(GrassInfoChunk, 2002);
    out.WriteBool(manager != nullptr);
    if (!manager)
    {
        dbTimeStampedTracefAux("GRASSMANAGER -- Save() called with grass disabled. Data lost.");
        out.PopChunk();
        out.PopChunk();
        return;
    }
    const MathPrim::Rect2f& rect = manager->mRect;
    for (const float side : {rect.xmin, rect.xmax, rect.ymin, rect.ymax})
    {
        out.WriteF32(side);
    }
    out.WriteU32(manager->mChunksX);
    out.WriteU32(manager->mChunksY);
    out.WriteU32(uint32_t(manager->mSet.GetTypes().size()));
    out.PopChunk();

    out.WriteFolderChunk(GrassTypesChunk, 2000);
    for (const GrassType& type : manager->mSet.GetTypes())
    {
        out.WriteDataChunk(GrassTypeChunk, 2000);
        out.WriteString(type.name);
        out.PopChunk();
    }
    out.PopChunk();
    out.PopChunk();
}

std::unique_ptr<GrassManager> GrassManager::Load(Chunky& in, const GroundParts& parts)
{
    const uint32_t version = in.ReadFolderChunk(GrassManagerChunk, 2001).GetVersion();
    const uint32_t infoVersion = in.ReadDataChunk(GrassInfoChunk, 2002).GetVersion();
    if (infoVersion > 2000 && !in.ReadBool())
    {
        in.PopChunk();
        in.PopChunk();
        return nullptr;
    }
    auto manager = std::make_unique<GrassManager>(parts);
    MathPrim::Rect2f& rect = manager->mRect;
    for (float* side : {&rect.xmin, &rect.xmax, &rect.ymin, &rect.ymax})
    {
        *side = in.ReadF32();
    }
    manager->mChunksX = in.ReadU32();
    manager->mChunksY = in.ReadU32();
    if (version <= 2000)
    {
        in.ReadU32(); // the number of blades
    }
    const uint32_t count = in.ReadU32();
    in.PopChunk();
    if (in.ScanNextChunk(Chunky::FolderChunk, OldBladesChunk))
    {
        in.SkipNextChunk();
    }
    manager->ReadTypes(in, count, infoVersion == 2001);
    in.PopChunk();
    manager->mSet.Reload();
    manager->ConvertOldGrids();
    return manager;
}

void GrassManager::ReadTypes(Chunky& in, uint32_t count, bool isBroken)
{
    const auto add = [&](std::string_view name) {
        const size_t before = mSet.GetTypes().size();
        if (!mSet.AddType(name))
        {
            dbTimeStampedTracefAux("TERRAIN LOAD -- Could not add grass type '%s'.", name);
        }
        if (mSet.GetTypes().size() == before)
        {
            mSet.AddEmptyType(name);
        }
    };
    if (isBroken)
    {
        dbTimeStampedTracefAux("GRASS -- This mission has broken grass. You will need to create a stamp of "
                               "the grass from an old "
                               "version of this mission and then remove all grass types from this version "
                               "and place the stamp with "
                               "absolute coordinates.");
        for (size_t i = 0; i < std::min<size_t>(count, GrassSet::MaxTypes); ++i)
        {
            add(BrokenGrassTypes[i < std::size(BrokenGrassTypes) ? i : 0]);
        }
        return;
    }
    in.ReadFolderChunk(GrassTypesChunk, 2000);
    for (std::string name; count > 0; --count)
    {
        in.ReadDataChunk(GrassTypeChunk, 2000);
        in.ReadString(name);
        in.PopChunk();
        add(name);
    }
    in.PopChunk();
}

void GrassManager::CreateForNewTerrain()
{
    std::vector<std::string> names;
    if (DataFile file(GrassSet::Folder + std::string("newterrain.lua")); file.IsLoaded())
    {
        LuaReadStringList(file, "grass_types", names);
        file.TellUnread();
    }
    names.resize(std::min(names.size(), GrassSet::MaxTypes));
    for (const std::string& name : names)
    {
        if (!mSet.AddType(name))
        {
            dbTimeStampedTracefAux("TERRAIN CREATE -- Could not add grass type '%s'.", name);
        }
    }
    mSet.Reload();
    ConvertOldGrids();
}

GrassCell GrassManager::ConvertOldCell(uint8_t oldType, uint32_t oldMask, int x, int z)
{
    GrassCell cell = MakeEmptyCell();
    if (oldType == 0 || oldMask == 0)
    {
        return cell;
    }
    cell.type = uint8_t((oldType - 1) % TypeCount + 1);
    cell.SetVariant((oldType - 1) / TypeCount);
    cell.density = 0;

    const Math::Vector2f centre = CellToWorld(x, z) + Math::Vector2f{mCellSize, mCellSize} / 2;
    Math::Vector3f n;
    cell.height = mParts.heightManager->GetHeightNormal(centre.x, centre.y, n);
    const float across = n.x * n.x + n.y * n.y;
    cell.slopeX = -n.x / std::sqrt(across);
    cell.slopeZ = -n.z * n.y / std::sqrt(n.z * n.z * across + across * across);

    if (cell.type <= mSet.GetTypes().size())
    {
        for (const GrassType::Entry& entry : mSet.GetTypes()[cell.type - 1u].entries)
        {
            constexpr int shifts[] = {16, 8, 0, 24}; // red, green, blue, alpha
            const uint8_t channel = uint8_t(oldMask >> shifts[std::clamp(entry.blade, 0, 3)]);
            cell.density =
                entry.blade >= 0 && !entry.heights.empty() && channel != 0 ? channel : cell.density;
        }
    }
    return cell;
}

void GrassManager::ConvertOldGrids()
{
    ForEachGrid([&](const ChunkRenderRecord& chunk, GrassGrid& grid) {
        for (int i = 0; i < int(grid.oldTypes.size()); ++i)
        {
            grid.cells[size_t(i)] =
                ConvertOldCell(grid.oldTypes[size_t(i)], grid.oldMask[size_t(i)],
                               chunk.column * mSide + i % mSide, chunk.row * mSide + i / mSide);
        }
        grid.oldTypes = {};
        grid.oldMask = {};
    });
    CountVertices();
}

// Types -----------------------------------------------------------------------------------------------------

void GrassManager::CountVertices()
{
    uint32_t needs[256] = {}; // by type number
    std::ranges::transform(mSet.GetTypes(), needs + 1, &GrassType::CountVertices);
    ForEachGrid([&](const ChunkRenderRecord&, GrassGrid& grid) {
        uint64_t count = 0;
        for (const GrassCell& cell : grid.cells)
        {
            count += cell.type <= mSet.GetTypes().size() ? needs[cell.type] : 1; // so that drawing finds it
        }
        grid.vertexCount = uint32_t(std::min<uint64_t>(count, UINT32_MAX));
    });
}

void GrassManager::ReloadBlades()
{
    if (CoverSettings::HasGrass())
    {
        mSet.Reload();
        CountVertices();
    }
}

void GrassManager::SaveTexturePage() const
{
    try
    {
        if (mSet.GetPage())
        {
            ra::SaveTextureToFile(mSet.GetPage(), "SCREEN:blade_tp.txq");
        }
    }
    catch (const std::runtime_error& error)
    {
        dbTimeStampedTracefAux("GRASS -- %s", error.what());
    }
}

bool GrassManager::AddType(std::string_view name)
{
    const bool isNew = mSet.FindType(name) < 0, isThere = mSet.AddType(name);
    if (isNew && isThere)
    {
        mSet.Reload();
        CountVertices();
    }
    return isThere;
}

void GrassManager::RemoveType(std::string_view name)
{
    const int index = mSet.FindType(name);
    if (index < 0)
    {
        dbTimeStampedTracefAux(
            "GRASS -- The grass type '%s' cannot be removed because it is not in the current set of types!",
            name);
        return;
    }
    mSet.RemoveType(size_t(index));
    mSet.Reload();
    ClearTypeFromCells(index + 1);
}

bool GrassManager::ReplaceType(std::string_view oldName, std::string_view newName)
{
    const int oldType = mSet.FindType(oldName) + 1;
    if (oldType == 0 || !AddType(newName))
    {
        return false;
    }
    const int newType = mSet.FindType(newName) + 1;
    ForEachGrid([&](const ChunkRenderRecord&, GrassGrid& grid) {
        for (GrassCell& cell : grid.cells)
        {
            if (cell.type == oldType)
            {
                const GrassCell fresh = MakeEmptyCell();
                const int variant = cell.GetVariant();
                cell.type = uint8_t(newType);
                cell.orientation = fresh.orientation;
                cell.look = fresh.look;
                cell.SetVariant(variant);
            }
        }
    });
    if (newType != oldType)
    {
        RemoveType(oldName);
    }
    return true;
}

void GrassManager::ClearTypeFromCells(int type)
{
    if (type < 1 || type > TypeCount)
    {
        return;
    }
    ForEachGrid([&](const ChunkRenderRecord&, GrassGrid& grid) {
        for (GrassCell& cell : grid.cells)
        {
            const int own = cell.type == 0 ? 0 : (cell.type - 1) % TypeCount + 1;
            if (own == type)
            {
                cell = MakeEmptyCell();
            }
            else if (own != 0)
            {
                cell.type = uint8_t(own > type ? own - 1 : own);
            }
        }
    });
    CountVertices();
}

// Cells -----------------------------------------------------------------------------------------------------

GrassCell GrassManager::MakeEmptyCell()
{
    return {.orientation = uint8_t(mRandom.GetMax(GrassTufts::Orientations)),
            .look = uint8_t(mRandom.GetMax(JitterCount))};
}

void GrassManager::Seat(GrassCell& cell, int x, int z) const
{
    const Math::Vector2f at = CellToWorld(x, z);
    const HeightManager& ground = *mParts.heightManager;
    cell.height = ground.GetHeight(at.x, at.y);
    const float reach = mCellSize / 2;
    const auto heightAt = [&](float dx, float dz) {
        return mParts.layout.IsInside(at.x + dx, at.y + dz) ? ground.GetHeight(at.x + dx, at.y + dz)
                                                            : cell.height;
    };
    cell.slopeX = (heightAt(reach, 0) - heightAt(-reach, 0)) / mCellSize;
    cell.slopeZ = (heightAt(0, reach) - heightAt(0, -reach)) / mCellSize;
}

void GrassManager::Plant(int x, int z, uint8_t type, uint8_t density)
{
    ChunkRenderRecord* chunk = x < 0 || z < 0 ? nullptr : mParts.chunkManager->Find(x / mSide, z / mSide);
    if (!chunk || type == 0 || type > mSet.GetTypes().size())
    {
        return;
    }
    if (!chunk->grass)
    {
        chunk->grass = std::make_unique<GrassGrid>();
        chunk->grass->side = uint32_t(mSide);
        chunk->grass->cells.resize(size_t(mSide) * size_t(mSide));
    }
    // By its place and not by chance: a map is the same bytes each time that it is made.
    Random random(uint32_t(z) * 65537 + uint32_t(x));
    GrassCell& cell = *FindCell(x, z);
    cell = {.type = type,
            .orientation = uint8_t(random.GetMax(GrassTufts::Orientations)),
            .density = density,
            .look = uint8_t(random.GetMax(JitterCount))};
    Seat(cell, x, z);
    chunk->grass->vertexCount += mSet.GetTypes()[type - 1u].CountVertices();
}

void GrassManager::OnTerrainDeformed(const MathPrim::Rect2f& rect)
{
    const float reach = mParts.layout.spacing + mCellSize; // slopes look at the neighbours
    ForEachCellIn({rect.xmin - reach, rect.xmax + reach, rect.ymin - reach, rect.ymax + reach},
                  [&](GrassCell& cell, int x, int z) { Seat(cell, x, z); });
}

void GrassManager::ClearGrass(const Math::Vector2f& position, float radius)
{
    const Math::Vector2f centre = WorldToCells(position.x, position.y);
    const float cells = std::floor(radius) / mCellSize;
    if (!(cells >= 1 && std::abs(centre.x) + std::abs(centre.y) < 1e6f))
    {
        return;
    }
    const int reach = int(std::min(cells, float(LargestClearing)));
    const int column = int(std::floor(centre.x)), row = int(std::floor(centre.y));
    const std::vector<int> halves = GetDiscRows(reach);
    for (int z = -reach; z <= reach; ++z)
    {
        const int half = halves[size_t(std::abs(z))];
        for (int x = -half; x <= half; ++x)
        {
            if (GrassCell* cell = FindCell(column + x, row + z))
            {
                cell->type = 0;
            }
        }
    }
}

void GrassManager::DamageGrass(const Math::Vector2f& position, float radius, Variant variant)
{
    if (!(radius > 0 && std::abs(position.x) + std::abs(position.y) < 1e6f))
    {
        return;
    }
    ForEachCellIn({position.x - radius, position.x + radius, position.y - radius, position.y + radius},
                  [&](GrassCell& cell, int x, int z) {
                      if (Math::Length(CellToWorld(x, z) - position) <= radius)
                      {
                          cell.SetVariant(std::max<int>(cell.GetVariant(), variant));
                      }
                  });
}
}
