#include "terrain/ground/TerrainMaterial.h"

#include <algorithm>
#include <cmath>

#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"

namespace Dirt
{
namespace
{
constexpr uint32_t MaterialsChunk = dbChannel("TMAT"), NamesChunk = dbChannel("MATS"),
                   MaterialGridChunk = dbChannel("GRID");
}

TerrainMaterial::TerrainMaterial(float worldSizeX, float worldSizeZ)
    : mWorldSizeX(worldSizeX), mWorldSizeZ(worldSizeZ)
{}

void TerrainMaterial::SetGridSize(uint32_t width, uint32_t height)
{
    mWidth = width;
    mHeight = height;
    mCells.assign(size_t(width) * height, None);
}

uint8_t TerrainMaterial::GetMaterialAtCell(uint32_t x, uint32_t y) const
{
    return x < mWidth && y < mHeight ? mCells[size_t(y) * mWidth + x] : None;
}

uint8_t TerrainMaterial::GetMaterialAt(float x, float z) const
{
    const auto find = [](float place, float size, uint32_t cells) {
        const float cell = std::floor((place + size * 0.5f) / (size / float(cells)));
        return cell >= 0 && cell < float(cells) ? uint32_t(cell) : cells;
    };
    return mCells.empty() ? None
                          : GetMaterialAtCell(find(x, mWorldSizeX, mWidth), find(z, mWorldSizeZ, mHeight));
}

void TerrainMaterial::SetMaterialAtCell(uint32_t x, uint32_t y, uint8_t material)
{
    if (x < mWidth && y < mHeight)
    {
        mCells[size_t(y) * mWidth + x] = material;
    }
}

uint8_t TerrainMaterial::FindMaterial(std::string_view name) const
{
    const dca::Key key = dca::GetKey(name);
    const auto found = std::find_if(mMaterials.begin(), mMaterials.end(),
                                    [&](const Material& material) { return material.key == key; });
    return found == mMaterials.end() ? None : uint8_t(found - mMaterials.begin());
}

uint8_t TerrainMaterial::AddMaterial(std::string_view name)
{
    const uint8_t known = FindMaterial(name);
    if (known != None || mMaterials.size() >= None)
    {
        return known;
    }
    mMaterials.push_back({std::string(name), dca::GetKey(name)});
    return uint8_t(mMaterials.size() - 1);
}

const char* TerrainMaterial::GetMaterialName(uint8_t material) const
{
    return material < mMaterials.size() ? mMaterials[material].name.c_str() : "";
}

dca::Key TerrainMaterial::GetMaterialKey(uint8_t material) const
{
    return material < mMaterials.size() ? mMaterials[material].key : dca::Key::INVALID;
}

void TerrainMaterial::Save(Chunky& out) const
{
    out.WriteFolderChunk(MaterialsChunk, 2000);
    out.WriteDataChunk(NamesChunk, 2000);
    out.WriteU32(uint32_t(mMaterials.size()));
    for (const Material& material : mMaterials)
    {
        out.WriteString(material.name);
    }
    out.PopChunk();
    out.WriteDataChunk(MaterialGridChunk, 2000);
    out.WriteU32(mWidth);
    out.WriteU32(mHeight);
    out.WriteArray(mCells.data(), mCells.size());
    out.PopChunk();
    out.PopChunk();
}

void TerrainMaterial::Load(Chunky& in)
{
    TerrainMaterial loaded(mWorldSizeX, mWorldSizeZ);
    in.ReadFolderChunk(MaterialsChunk, 2000);
    in.ReadDataChunk(NamesChunk, 2000);
    const uint32_t count = in.ReadCount(sizeof(uint32_t));
    if (count > None)
    {
        throw Chunky::Exception("too many materials on the ground", Chunky::Exception::BadData);
    }
    for (uint32_t i = 0; i < count; ++i)
    {
        std::string name;
        in.ReadString(name);
        loaded.mMaterials.push_back({name, dca::GetKey(name)});
    }
    in.PopChunk();
    in.ReadDataChunk(MaterialGridChunk, 2000);
    const uint32_t width = in.ReadU32(), height = in.ReadU32();
    if (uint64_t(width) * height != in.GetRemaining())
    {
        throw Chunky::Exception("map of materials without its size", Chunky::Exception::BadData);
    }
    loaded.SetGridSize(width, height);
    in.ReadArray(loaded.mCells.data(), loaded.mCells.size());
    in.PopChunk();
    in.PopChunk();
    *this = std::move(loaded);
}
}
