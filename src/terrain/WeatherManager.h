#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kits/core/Inv.h"
#include "kits/draw/Texture.h"

class Chunky;

namespace Dirt
{
/// Says where rain gathers on the ground: the red of a texture that covers the map, half for as usual. All
/// shaders see it as "wetTexture".
class WeatherManager
{
public:
    WeatherManager(uint32_t vertsX, uint32_t vertsY);

    /// Empty for the same wetness everywhere, which is also what a missing texture gives. False for that.
    bool SetWetMap(const std::string& name);

    /// All of the ground is as wet as the middle of the map.
    void SetUniformWetness(bool isUniform);
    bool IsUniform() const { return mIsUniform; }

    void Save(Chunky& out) const;

    /// Throws Chunky::Exception for a damaged file.
    void Load(Chunky& in);

private:
    void SetShaderTexture(sp::Texture* texture) const;

    uint32_t mVertsX, mVertsY;
    std::unique_ptr<sp::Texture> mDefaultWetMap;
    Inv::ResourceRef mWetMap;
    std::string mWetMapName;
    bool mIsUniform = false;
};
}
