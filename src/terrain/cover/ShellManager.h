#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "kits/calc/Types.h"

class LuaConfig;

namespace sp
{
class Texture;
class VertexSet;
}

namespace Dirt
{
struct GroundParts;
class LitShader;

/// Gives meadows a short fur: the ground is drawn again in thin layers above itself. Each material of the
/// ground may have one of four shell textures. Everything is made anew from a data file at each load.
class ShellManager
{
public:
    static constexpr int LayerCount = 5, TextureCount = 4;

    /// The parts must outlive it. No cell has shells before UpdateMaterialIDTexture has been there.
    explicit ShellManager(const GroundParts& parts);
    ~ShellManager();

    /// Reads the file and its textures. False, and shells are off, when they can't be had.
    bool Init(bool updateTexture);
    bool IsUsable() const { return mMaterialIds && !mMappings.empty(); }

    /// After the materials of cells have changed. The ends are not included.
    void UpdateMaterialIDTexture(const MathPrim::Rect2i& cells);

    // Around the pass that draws the layers.
    void SetShellParameters(LitShader& shader) const;
    void ClearShellParameters() const;

    /// One instance for each layer that is seen from so far away; null for none.
    sp::VertexSet* GetLayers(float distance) const;

    /// Each channel holds the share of one shell texture around a cell. May be null.
    sp::Texture* GetMaterialIDTexture() const { return mMaterialIds.get(); }

    bool anisotropic = true;

private:
    struct Mapping
    {
        std::string material;
        uint32_t shell;
    };

    bool CreateMaterialIDTexture();
    void ReadLook(LuaConfig& file);
    void ReadMappings(LuaConfig& file);
    void MapNewMaterials();
    void CreateLayers();
    uint32_t SampleCell(int column, int row) const;
    void Release();

    const GroundParts& mParts;
    std::vector<Mapping> mMappings;
    std::vector<int> mShellIds; // by material; -1: none
    std::unique_ptr<sp::Texture> mMaterialIds, mHeights;
    std::array<std::unique_ptr<sp::Texture>, TextureCount> mTextures;
    std::array<std::unique_ptr<sp::VertexSet>, LayerCount> mLayers; // all of them, one fewer, ...
    int mBorder;                                                    // texels around the playable map
    float mSpacing = 0.02f, mBlendFactor = 1;
    int32_t mBlendType = 0;
};
}
