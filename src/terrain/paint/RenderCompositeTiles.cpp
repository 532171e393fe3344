#include "terrain/paint/RenderCompositeTiles.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "kits/fault/Format.h"
#include "kits/vault/Path.h"
#include "renderanim/RenderParams.h"
#include "renderanim/texture/TextureBuilder.h"
#include "renderanim/texture/TextureConfig.h"
#include "terrain/paint/pages/TextureMaterial.h"

namespace Dirt::TT
{
namespace
{
/// Its textures may all be missing.
std::unique_ptr<TextureMaterial> LoadDefaultTile()
{
    const std::string path = RenderCompositeTiles::MakeFullPath("default");
    const auto load = [](const std::string& file, const char* name) {
        std::unique_ptr<sp::Texture> texture = LoadOptionalTexture(file);
        if (texture)
        {
            texture->SetName(name);
        }
        return texture;
    };
    auto tile = std::make_unique<TextureMaterial>();
    tile->diffuse = load(path, "Default Tile Diffuse Texture");
    tile->specular = load(SpecularName(path), "Default Tile Specular Texture");
    tile->bump = load(NormalName(path), "Default Tile Bump Texture");
    return tile;
}

sp::Texture* Choose(const std::unique_ptr<sp::Texture> TextureMaterial::*texture,
                    const TextureMaterial* material, const TextureMaterial* fallback)
{
    if (material && (material->*texture).get())
    {
        return (material->*texture).get();
    }
    if (fallback)
    {
        return (fallback->*texture).get();
    }
    return nullptr;
}

/// Levels need sides that are powers of two, which the border denies a mask. Left to the builder, every mask
/// of the map would be complained of in the log.
sp::Texture* CreateMaskTexture(const ColourImage& mask, bool hasLevels)
{
    if (!hasLevels)
    {
        return TextureBuilder::CreateFromImage(mask, sp::Texture::FormatColour, false, false);
    }
    ColourImage scaled(std::bit_ceil(mask.Width()), std::bit_ceil(mask.Height()));
    Image::Rescale(scaled, mask);
    return TextureBuilder::CreateFromImage(scaled);
}
}

RenderCompositeTiles::RenderCompositeTiles(const CompositeSettings& settings)
    : mSettings(settings), mShader("terraintileblend")
{
    for (size_t i = 0; i < MaxTiles; ++i)
    {
        const std::string number = std::to_string(i);
        mParameters[i] = {KeyOf("diffuseBase" + number), KeyOf("specularBase" + number),
                          KeyOf("bumpBase" + number), KeyOf("diffuseBaseUVMatrix" + number)};
    }
}

RenderCompositeTiles::~RenderCompositeTiles() = default;

const char* RenderCompositeTiles::GetTextureFolder()
{
    return TextureMaterial::TileFolder;
}

std::string RenderCompositeTiles::MakeFullPath(const std::string& name)
{
    return Fault::Format("%s:%s/%s", "data", GetTextureFolder(), name);
}

bool RenderCompositeTiles::MakeRelativeName(std::string& path)
{
    std::string name = fs::HasAlias(path) ? path.substr(path.find(':') + 1) : path;
    if (!fs::SetExtension(name, "") || !fs::MakeRelative(name, GetTextureFolder()))
    {
        return false;
    }
    path = std::move(name);
    return true;
}

void RenderCompositeTiles::Resize(int columns, int rows)
{
    mColumns = columns;
    mRows = rows;
    mCells = std::vector<Cell>(size_t(columns) * size_t(rows));
}

void RenderCompositeTiles::FillCell(int column, int row)
{
    if (Cell* cell = FindCell(column, row))
    {
        *cell = {};
        cell->tiles.resize(1);
        SetCellTiles(column, row, {{mDefaultTileName}});
    }
}

void RenderCompositeTiles::SetChangeCallback(std::function<void(int column, int row)> callback)
{
    mChanged = std::move(callback);
}

RenderCompositeTiles::Cell* RenderCompositeTiles::FindCell(int column, int row)
{
    const bool isThere = unsigned(column) < unsigned(mColumns) && unsigned(row) < unsigned(mRows);
    return isThere ? &mCells[size_t(row) * size_t(mColumns) + size_t(column)] : nullptr;
}

const RenderCompositeTiles::Cell* RenderCompositeTiles::FindCell(int column, int row) const
{
    return const_cast<RenderCompositeTiles*>(this)->FindCell(column, row);
}

void RenderCompositeTiles::NotifyCellChanged(int column, int row) const
{
    if (mChanged)
    {
        mChanged(column, row);
    }
}

std::unique_ptr<ColourImage> RenderCompositeTiles::MakeBlankMask() const
{
    constexpr MathPrim::PackedColour firstTileOnly = 0xFFFF0000;
    const int rows = int(mBounds.ymax - mBounds.ymin) / mRows + 2;
    auto mask = std::make_unique<ColourImage>(uint32_t(GetMaskSide()), uint32_t(rows));
    std::fill_n(mask->data, mask->count, firstTileOnly);
    return mask;
}

void RenderCompositeTiles::SetCellTiles(int column, int row, std::vector<Tile> tiles)
{
    Cell* cell = FindCell(column, row);
    if (!cell || cell->tiles.empty())
    {
        return;
    }
    cell->tiles = std::move(tiles);
    cell->materials.clear();
    for (size_t i = 0; i < MaxMasks; ++i)
    {
        if (i * TilesOfMask >= cell->tiles.size())
        {
            cell->masks[i].reset();
            cell->maskTextures[i].reset();
        }
        else if (!cell->masks[i])
        {
            cell->masks[i] = MakeBlankMask();
        }
    }
    NotifyCellChanged(column, row);
}

const std::vector<Tile>& RenderCompositeTiles::GetCellTiles(int column, int row) const
{
    static const std::vector<Tile> none;
    const Cell* cell = FindCell(column, row);
    return cell ? cell->tiles : none;
}

void RenderCompositeTiles::SetCellMask(int column, int row, size_t mask, std::unique_ptr<ColourImage> image)
{
    Cell* cell = FindCell(column, row);
    if (cell && mask < MaxMasks)
    {
        cell->masks[mask] = std::move(image);
        cell->maskTextures[mask].reset();
        NotifyCellChanged(column, row);
    }
}

const ColourImage* RenderCompositeTiles::GetCellMask(int column, int row, size_t mask) const
{
    const Cell* cell = FindCell(column, row);
    return cell && mask < MaxMasks ? cell->masks[mask].get() : nullptr;
}

// Textures --------------------------------------------------------------------------------------------------

TextureMaterial* RenderCompositeTiles::GetMaterial(Cell& cell, size_t tile)
{
    if (cell.materials.size() != cell.tiles.size())
    {
        cell.materials.resize(cell.tiles.size());
        for (size_t i = 0; i < cell.tiles.size(); ++i)
        {
            Inv::ResourceRef::Load(MakeFullPath(cell.tiles[i].name).c_str(), cell.materials[i],
                                   TextureMaterialSetTypeInfo());
        }
    }
    return cell.materials[tile].Data<TextureMaterial>();
}

sp::Texture* RenderCompositeTiles::GetMaskTexture(Cell& cell, size_t mask)
{
    if (!cell.maskTextures[mask] && cell.masks[mask])
    {
        cell.maskTextures[mask].reset(CreateMaskTexture(*cell.masks[mask], mSettings.hasMaskLevels));
        if (cell.maskTextures[mask])
        {
            cell.maskTextures[mask]->SetName("Terrain Tile Mask Texture");
        }
    }
    return cell.maskTextures[mask].get();
}

void RenderCompositeTiles::GetCellTextures(int column, int row, bool secondPass,
                                           std::vector<sp::Texture*>& out)
{
    out.clear();
    Cell* cell = FindCell(column, row);
    for (size_t i = 0; cell && i < cell->tiles.size(); ++i)
    {
        const TextureMaterial* material = GetMaterial(*cell, i);
        if (secondPass)
        {
            out.push_back(material ? material->specular.get() : nullptr);
            out.push_back(material ? material->bump.get() : nullptr);
        }
        else
        {
            out.push_back(material ? material->diffuse.get() : nullptr);
        }
    }
}

std::vector<sp::Texture*> RenderCompositeTiles::GetAllTextures()
{
    std::vector<sp::Texture*> all, ofCell;
    for (int cell = 0; cell < mColumns * mRows; ++cell)
    {
        for (const bool secondPass : {false, true})
        {
            GetCellTextures(cell % mColumns, cell / mColumns, secondPass, ofCell);
            for (sp::Texture* texture : ofCell)
            {
                if (texture && std::ranges::find(all, texture) == all.end())
                {
                    all.push_back(texture);
                }
            }
        }
    }
    return all;
}

void RenderCompositeTiles::GetTileNames(std::vector<std::string>& names) const
{
    for (const Cell& cell : mCells)
    {
        for (const Tile& tile : cell.tiles)
        {
            if (std::ranges::find(names, tile.name) == names.end())
            {
                names.push_back(tile.name);
            }
        }
    }
}

void RenderCompositeTiles::GetCellMasks(int column, int row, std::vector<sp::Texture*>& out)
{
    out.clear();
    Cell* cell = FindCell(column, row);
    for (size_t i = 0; cell && i < MaxMasks; ++i)
    {
        if (sp::Texture* mask = GetMaskTexture(*cell, i))
        {
            out.push_back(mask);
        }
    }
}

void RenderCompositeTiles::LoadMaterials()
{
    if (!mDefault)
    {
        mDefault = LoadDefaultTile();
    }
    for (Cell& cell : mCells)
    {
        if (!cell.tiles.empty())
        {
            GetMaterial(cell, 0);
        }
    }
}

// Painting --------------------------------------------------------------------------------------------------

void RenderCompositeTiles::SetTile(size_t index, Cell& cell, int pass, const Math::Vector2f& textureSize,
                                   const MathPrim::Rect2f& covered)
{
    RunTimeStruct::Buffer& values = mShader.GetDataBuffer();
    const TileParameters& names = mParameters[index];
    const bool isUsed = index < cell.tiles.size();
    const TextureMaterial* material = isUsed ? GetMaterial(cell, index) : nullptr;
    const TextureMaterial* fallback = isUsed ? mDefault.get() : nullptr;
    const sp::Texture* diffuse = Choose(&TextureMaterial::diffuse, material, fallback);
    RenderParams::SetTexture(names.diffuse, values, pass == 0 ? diffuse : nullptr);
    RenderParams::SetTexture(names.specular, values,
                             pass == 1 ? Choose(&TextureMaterial::specular, material, fallback) : nullptr);
    RenderParams::SetTexture(names.bump, values,
                             pass == 1 ? Choose(&TextureMaterial::bump, material, fallback) : nullptr);
    if (!isUsed)
    {
        return;
    }

    // At scale 1 a texel of the tile's file covers one of the ground at full detail, whatever levels the
    // settings leave out of either.
    const Tile& tile = cell.tiles[index];
    const uint32_t dropped =
        TextureConfig::GetValue(TextureMaterial::TileFolder, TextureConfig::DroppedLevels);
    const float detail = std::ldexp(1.0f, mSettings.detailShift - int(std::min(dropped, 16u)));
    const auto getRepeats = [&](float texels, int side) { // across all the ground
        return side > 0 ? texels * detail / float(side) : 0;
    };
    const float u = getRepeats(textureSize.x, diffuse ? diffuse->GetWidth() : 0) * tile.scaleU;
    const float v = getRepeats(textureSize.y, diffuse ? diffuse->GetHeight() : 0) * tile.scaleV;
    const float sine = std::sin(tile.angle), cosine = std::cos(tile.angle);
    const float x = covered.xmin * u, width = (covered.xmax - covered.xmin) * u;
    const float y = covered.ymin * v, height = (covered.ymax - covered.ymin) * v;
    const auto dropWhole = [](float value) { return value - std::floor(value); }; // keeps precision far out
    const Math::Matrix4f matrix{{{width * cosine, width * sine, 0, 0},
                                 {-height * sine, height * cosine, 0, 0},
                                 {0, 0, 1, 0},
                                 {dropWhole(x * cosine - y * sine), dropWhole(x * sine + y * cosine), 0, 1}}};
    RunTimeStruct::Write({names.matrix, 1, RunTimeStruct::GetTypeInfo_Math_Matrix4f()}, values, matrix);
}

void RenderCompositeTiles::DrawCell(int column, int row, const Math::Vector2f& textureSize,
                                    const MathPrim::Rect2f& covered, int pass)
{
    static const Dictionary::Key maskNames[MaxMasks] = {KeyOf("diffuseMask0"), KeyOf("diffuseMask1")};
    static const Dictionary::Key maskMatrix = KeyOf("diffuseMaskUVMatrix");
    Cell* cell = FindCell(column, row);
    sp::Device* device = sp::Device::Instance();
    if (!mIsEnabled || (pass == 1 && !mSettings.specular) || !cell || cell->tiles.empty() || !device)
    {
        return;
    }
    RunTimeStruct::Buffer& values = mShader.GetDataBuffer();
    for (size_t i = 0; i < MaxMasks; ++i)
    {
        RenderParams::SetTexture(maskNames[i], values, GetMaskTexture(*cell, i));
    }
    const ColourImage* mask = cell->masks[0].get();
    const float texelU = mask ? 1 / float(mask->width) : 0, texelV = mask ? 1 / float(mask->height) : 0;
    const Math::Matrix4f inner{
        {{1 - 2 * texelU, 0, 0, 0}, {0, 1 - 2 * texelV, 0, 0}, {0, 0, 1, 0}, {texelU, texelV, 0, 1}}};
    RunTimeStruct::Write({maskMatrix, 1, RunTimeStruct::GetTypeInfo_Math_Matrix4f()}, values, inner);

    for (size_t i = 0; i < MaxTiles; ++i)
    {
        SetTile(i, *cell, pass, textureSize, covered);
    }

    const size_t count = std::min(cell->tiles.size(), MaxTiles);
    const sp::TechniqueScope layers(*device,
                                    KeyOf((pass == 0 ? "layers_" : "spec_layers_") + std::to_string(count)));
    constexpr uint32_t white = 0xFFFFFFFF;
    const sp::Vertex topLeft{-1, 1, 0, white, 0, 0}, topRight{1, 1, 0, white, 1, 0};
    const sp::Vertex lowLeft{-1, -1, 0, white, 0, 1}, lowRight{1, -1, 0, white, 1, 1};
    const sp::Vertex corners[] = {topLeft, topRight, lowRight, topLeft, lowRight, lowLeft};
    device->Draw(mShader, sp::DrawTriangles, corners, 6);
    if (pass == 1 && count == MaxTiles) // their textures are too many for one draw
    {
        const sp::TechniqueScope lowest(*device, KeyOf("lowest_gloss"));
        device->Draw(mShader, sp::DrawTriangles, corners, 6);
    }
}
}
