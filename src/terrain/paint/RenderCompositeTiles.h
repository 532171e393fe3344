#pragma once

#include <algorithm>
#include <array>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "kits/core/Inv.h"
#include "kits/draw/Shader.h"
#include "kits/draw/Texture.h"
#include "renderanim/image/Image.h"
#include "terrain/paint/pages/CompositeSettings.h"

class Chunky;

namespace Dirt
{
class TextureMaterial;
}

namespace Dirt::TT
{
/// A material on one chunk of the ground.
struct Tile
{
    std::string name; // of the material's texture, below the tile folder
    float scaleU = 1, scaleV = 1;
    float angle = 0; // radians
};

/// The lowest layer of the ground's paint: up to eight materials on each chunk, mixed by masks.
///
/// A mask has one texel a world unit and one more at each border, which repeats the neighbour's, so that no
/// line shows between chunks. Its red, green, blue and alpha belong to tiles 0 to 3, those of the second mask
/// to tiles 4 to 7: they say how much of what lies below the tile covers. The last tile lies at the bottom.
class RenderCompositeTiles
{
public:
    static constexpr size_t MaxTiles = 8, MaxMasks = 2, TilesOfMask = MaxTiles / MaxMasks;

    /// The settings must outlive it. Without cells at first.
    explicit RenderCompositeTiles(const CompositeSettings& settings);
    ~RenderCompositeTiles();

    void SetWorldBounds(const MathPrim::Rect2f& bounds) { mBounds = bounds; }

    /// All cells are empty afterwards.
    void Resize(int columns, int rows);
    int GetColumnCount() const { return mColumns; }
    int GetRowCount() const { return mRows; }

    static const char* GetTextureFolder();
    static std::string MakeFullPath(const std::string& name);

    /// From a path to the name of its tile. False, and nothing changes, when it lies outside the folder.
    static bool MakeRelativeName(std::string& path);

    /// Covers the chunk with the default tile alone. The world's bounds must be known.
    void FillCell(int column, int row);
    void SetDefaultTileName(std::string name) { mDefaultTileName = std::move(name); }

    /// A disabled compositor draws nothing.
    void SetEnabled(bool isEnabled) { mIsEnabled = isEnabled; }

    /// There is one way of painting only: nothing to choose.
    void Refresh(bool) {}
    bool MaskOption() const { return false; }

    /// Told about each chunk that looks different now.
    void SetChangeCallback(std::function<void(int column, int row)> callback);

    // Questions about chunks beyond the ground find nothing; changes of them do nothing.

    /// For a chunk that has tiles. It gets one mask for each four: those that it has keep their weights, a
    /// new one shows its first tile alone.
    void SetCellTiles(int column, int row, std::vector<Tile> tiles);
    const std::vector<Tile>& GetCellTiles(int column, int row) const;

    /// Of any size; null for none, which shows the first tile alone.
    void SetCellMask(int column, int row, size_t mask, std::unique_ptr<ColourImage> image);
    const ColourImage* GetCellMask(int column, int row, size_t mask) const;
    int GetMaskSide() const { return int(mBounds.xmax - mBounds.xmin) / std::max(mColumns, 1) + 2; }

    /// Texels of all masks side by side, without their borders.
    int GetMaskWidth() const
    {
        return mColumns > 0 ? int(mBounds.xmax - mBounds.xmin) / mColumns * mColumns : 0;
    }
    int GetMaskHeight() const { return mRows > 0 ? int(mBounds.ymax - mBounds.ymin) / mRows * mRows : 0; }

    /// Each once, of all chunks. The names are added to those that are there.
    std::vector<sp::Texture*> GetAllTextures();
    void GetTileNames(std::vector<std::string>& names) const;

    /// The textures that DrawCell takes. second pass: gloss and bumps instead of colours.
    void GetCellTextures(int column, int row, bool secondPass, std::vector<sp::Texture*>& out);
    void GetCellMasks(int column, int row, std::vector<sp::Texture*>& out);

    /// Loads what is needed for painting, so that the first frame doesn't have to wait.
    void LoadMaterials();

    /// Paints a chunk into the viewport. Texture size: texels of all the ground; covered: the fractions of it
    /// that the viewport shows.
    void DrawCell(int column, int row, const Math::Vector2f& textureSize, const MathPrim::Rect2f& covered,
                  int pass);

    /// Throws Chunky::Exception for a damaged file.
    void Load(Chunky& in);
    void Save(Chunky& out) const;

private:
    struct Cell
    {
        std::vector<Tile> tiles;
        std::vector<Inv::ResourceRef> materials; // of the tiles, once they were needed
        std::unique_ptr<ColourImage> masks[MaxMasks];
        std::unique_ptr<sp::Texture> maskTextures[MaxMasks]; // as above
    };

    /// The names under which the shader knows a tile.
    struct TileParameters
    {
        Dictionary::Key diffuse, specular, bump, matrix;
    };

    Cell* FindCell(int column, int row);
    const Cell* FindCell(int column, int row) const;
    TextureMaterial* GetMaterial(Cell& cell, size_t tile);
    sp::Texture* GetMaskTexture(Cell& cell, size_t mask);
    void SetTile(size_t index, Cell& cell, int pass, const Math::Vector2f& textureSize,
                 const MathPrim::Rect2f& covered);
    std::unique_ptr<ColourImage> MakeBlankMask() const;
    void NotifyCellChanged(int column, int row) const;
    void LoadCell(Chunky& in, Cell& cell);
    static void SaveCell(Chunky& out, const Cell& cell);

    const CompositeSettings& mSettings;
    MathPrim::Rect2f mBounds = MathPrim::Rect2f::Empty();
    int mColumns = 0, mRows = 0;
    std::string mDefaultTileName;
    bool mIsEnabled = true;
    std::vector<Cell> mCells;
    std::function<void(int, int)> mChanged;
    sp::SimpleShader mShader;
    std::array<TileParameters, MaxTiles> mParameters;
    std::unique_ptr<TextureMaterial> mDefault; // for what a material lacks
};
}
