#include "terrain/paint/SplatStamper.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Exact.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "terrain/ground/TerrainLayout.h"
#include "terrain/ground/TerrainMaterial.h"
#include "terrain/paint/CellGrid.h"

namespace Dirt::TT
{
namespace
{
constexpr uint32_t MaskInfoChunk = dbChannel("INFO");

class MaterialRasterizer : public MathAlgo::Rasterizer
{
public:
    MaterialRasterizer(TerrainMaterial& map, uint8_t material, const MathAlgo::BitGrid& mask)
        : mMap(map), mMaterial(material), mMask(mask)
    {
        xMin = yMin = 0;
        xMax = int32_t(map.GetGridWidth()) - 1;
        yMax = int32_t(map.GetGridHeight()) - 1;
    }

private:
    void Plot(int32_t column, int32_t row, float u, float v) override
    {
        const auto find = [](float place, uint32_t side) {
            const float texel = place * float(side) + 0.5f;
            return texel > 0 ? uint32_t(std::min(texel, float(side - 1))) : 0;
        };
        const uint32_t x = find(u, mMask.GetWidth()), y = find(v, mMask.GetHeight());
        if (mMask.GetWords()[size_t(y) * mMask.GetWordsPerRow() + x / 32] >> x % 32 & 1)
        {
            mMap.SetMaterialAtCell(uint32_t(column), uint32_t(row), mMaterial);
        }
    }

    TerrainMaterial& mMap;
    uint8_t mMaterial;
    const MathAlgo::BitGrid& mMask;
};

MathAlgo::BitGrid ReadMask(Chunky& in)
{
    constexpr uint32_t longestSide = 8192;
    in.ReadDataChunk(MaskInfoChunk, 2000);
    in.PopChunk();
    in.ReadDataChunk(DataChunkId, 2000);
    const uint32_t width = in.ReadU32(), height = in.ReadU32();
    if (std::min(width, height) == 0 || std::max(width, height) > longestSide ||
        uint64_t(height) * ((width + 31) / 32) * sizeof(uint32_t) > in.GetRemaining())
    {
        throw Chunky::Exception("mask of impossible measures", Chunky::Exception::BadData);
    }
    MathAlgo::BitGrid mask;
    mask.Resize(width, height);
    in.ReadArray(mask.GetWords().data(), mask.GetWords().size());
    in.PopChunk();
    return mask;
}
}

std::string MakeSplatPath(const std::string& name, const char* extension)
{
    std::string path;
    fs::MakePath(path, "data", SplatFolder, name, extension);
    return path;
}

void SplatStamper::SaveMask(Chunky& out, const MathAlgo::BitGrid& mask)
{
    out.WriteDataChunk(MaskInfoChunk, 2000);
    out.PopChunk();
    out.WriteDataChunk(DataChunkId, 2000);
    out.WriteU32(mask.GetWidth());
    out.WriteU32(mask.GetHeight());
    out.WriteArray(mask.GetWords().data(), mask.GetWords().size());
    out.PopChunk();
}

int SplatStamper::MaskIndexOf(const std::string& name)
{
    if (name.empty() || fs::MatchesPattern(name, "nm_*"))
    {
        return -1;
    }
    const auto [entry, isNew] = mMaskIndices.try_emplace(name, -1);
    const std::string path = isNew ? MakeSplatPath(name, "tmm") : "";
    if (std::unique_ptr<ByteStream> stream = path.empty() ? nullptr : FilePath::OpenStream(path, StreamRead))
    {
        try
        {
            Chunky in(*stream, 0, Chunky::AcceptNewer);
            mMasks.push_back(ReadMask(in));
            entry->second = int(mMasks.size()) - 1;
        }
        catch (const fs::StreamException& error)
        {
            dbWarningfAux(ArtChannel, "SPLAT : mask '%s' not loaded: %s", path, error.what());
        }
    }
    return entry->second;
}

void SplatStamper::StampTerrainType(const SplatInfo& splat, int maskIndex)
{
    TerrainMaterial* map = mContext.materials.get();
    if (maskIndex < 0 || splat.colour >> 24 < 128 || !map)
    {
        return;
    }
    std::string name = splat.textureName;
    fs::Canonicalize(name);
    const uint8_t material = map->AddMaterial(name.substr(0, name.find('\\')));
    if (material == TerrainMaterial::None)
    {
        return;
    }

    // the map has one cell a world unit, with its centre at whole numbers
    const float x = splat.position.x + float(map->GetGridWidth() / 2) - 0.5f;
    const float y = splat.position.y + float(map->GetGridHeight() / 2) - 0.5f;
    // exact functions: maps are stamped when they are built, and peers compare them
    const float sine = Calc::Sinf(splat.angle), cosine = Calc::Cosf(splat.angle);
    const auto getCorner = [&](float across, float along) {
        const float u = across * splat.size.x / 2, v = along * splat.size.y / 2;
        return MathAlgo::RasterVertex{x + u * cosine + v * sine, y - u * sine + v * cosine, 1,
                                      (across > 0) != splat.flipX ? 1.0f : 0.0f,
                                      (along > 0) != splat.flipY ? 1.0f : 0.0f};
    };
    MaterialRasterizer rasterizer(*map, material, mMasks[size_t(maskIndex)]);
    rasterizer.RasterizeTriangle({getCorner(-1, 1), getCorner(-1, -1), getCorner(1, 1)});
    rasterizer.RasterizeTriangle({getCorner(1, 1), getCorner(-1, -1), getCorner(1, -1)});
    NotifyListeners(splat);
}

void SplatStamper::NotifyListeners(const SplatInfo& splat) const
{
    const MathPrim::Rect2f bounds = ComputeRotatedExtent(splat.position, splat.size, splat.angle);
    MathPrim::Rect2i cells;
    if (!mContext.layout.PointToCell(bounds.xmin, bounds.ymin, cells.xmin, cells.ymin) ||
        !mContext.layout.PointToCell(bounds.xmax, bounds.ymax, cells.xmax, cells.ymax))
    {
        return;
    }
    for (const auto& [id, listener] : std::map(mListeners)) // they may come and go meanwhile
    {
        if (mListeners.contains(id))
        {
            listener(cells);
        }
    }
}

int SplatStamper::AddListener(Listener listener)
{
    mListeners[mNextListener] = std::move(listener);
    return mNextListener++;
}
}
