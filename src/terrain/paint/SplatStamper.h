#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kits/calc/Rasterizer.h"
#include "terrain/paint/SplatInfo.h"

class Chunky;

namespace Dirt
{
class TerrainLayout;
class TerrainMaterial;
}

namespace Dirt::TT
{
inline constexpr const char* SplatFolder = "art/scenarios/textures/splats";

/// Of a file in that folder. Empty when it would be too long.
std::string MakeSplatPath(const std::string& name, const char* extension = "");

/// What splats need of the terrain. Both outlive them; the map may come later.
struct SplatContext
{
    const TerrainLayout& layout;
    const std::unique_ptr<TerrainMaterial>& materials;
};

/// Writes what a splat shows into the terrain's map of materials: the material is named by the first folder
/// of its texture, and lies where the ".tmm" file beside the texture has a bit set.
class SplatStamper
{
public:
    explicit SplatStamper(const SplatContext& context) : mContext(context) {}

    /// Reads the mask when it is first asked for. -1 without one, and for names that begin with "nm_".
    int MaskIndexOf(const std::string& name);

    /// Nothing happens without a mask, or when the splat is less than half opaque.
    void StampTerrainType(const SplatInfo& splat, int maskIndex);

    /// Told the cells of the height field that a stamp has reached, both ends included.
    using Listener = std::function<void(const MathPrim::Rect2i& cells)>;
    int AddListener(Listener listener);
    void RemoveListener(int id) { mListeners.erase(id); }

    /// The contents of a ".tmm" file.
    static void SaveMask(Chunky& out, const MathAlgo::BitGrid& mask);

private:
    void NotifyListeners(const SplatInfo& splat) const;

    SplatContext mContext;
    std::vector<MathAlgo::BitGrid> mMasks;
    std::map<std::string, int> mMaskIndices; // also of names without a mask
    std::map<int, Listener> mListeners;
    int mNextListener = 0;
};
}
