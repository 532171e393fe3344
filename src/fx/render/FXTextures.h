#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "kits/calc/Types.h"

namespace ra
{
class TexturePack;
}

namespace sp
{
class Texture;
}

/// Where a texture lies in the pack.
struct FXFragment
{
    Math::Vector4f rect{0, 0, 1, 1}; // left, top, right, bottom
    float page = 0, spare = 0;
};

/// The textures of all effects, on one page or two, so that they can be drawn together. The effect manager
/// owns the only one. Main thread.
class FXTextures
{
public:
    FXTextures();
    ~FXTextures();
    static FXTextures* Instance() { return sInstance; } // may be null

    /// An empty pack in place of the old one, whose indexes are void. Answers the size of a texel.
    float CreatePack(int fidelity);
    ra::TexturePack* GetPack(); // with everything placed; null before CreatePack

    /// -1 for a missing file.
    int AddTexture(const std::string& path, uint32_t priority);

    /// False, and `out` stays, when not even the default texture is there.
    bool GetTextureUV(int index, FXFragment& out);

    // Null when there is none.
    sp::Texture* GetPage(int page);
    sp::Texture* GetPageOf(int index);

    /// Changes with every new pack.
    uint32_t GetGeneration() const { return mGeneration; }

    /// Changes whenever places or pages may have.
    uint32_t GetVersion() const { return mVersion; }

    /// Whether a texture was missing since the last call.
    bool TakeLoadError();

private:
    static inline FXTextures* sInstance = nullptr;

    std::unique_ptr<ra::TexturePack> mPack;
    uint32_t mGeneration = 0, mVersion = 0;
    bool mHasLoadError = false;
};
