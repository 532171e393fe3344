#pragma once

#include "ui/RenderProxyImp.h"

/// An image of the interface: a place in the shared texture pack.
class RenderProxyImp::TextureImp : public RenderProxy::RPTexture
{
public:
    /// Higher priorities get their place in the pack first.
    TextureImp(const char* path, uint32_t priority);
    ~TextureImp() override;

    /// False: there is no such file, so the missing texture is shown instead.
    bool Exists() const { return mFragment >= 0; }

    void GetSize(int& width, int& height) override;
    bool GetPageSize(int& width, int& height) override;
    void GetUV(float (&uvwh)[4]) override;
    bool IsReady() override;
    sp::Texture* GetDeviceTexture() override;

private:
    int mFragment = -1;
};

/// Only the name of a typeface of the font database.
class RenderProxyImp::TypefaceImp : public RenderProxy::RPTypeface
{};

/// The two kinds of resources that widgets refer to.
namespace UIResources
{
Inv::ResourceTypeInfo& GetTextureType();
Inv::ResourceTypeInfo& GetTypefaceType();

/// Puts all textures of the folders that "DATA:Art\UI\precache.lua" names into the pack, so that the first
/// screens need not load them one by one.
void PrecacheTextures(uint32_t level);

/// Lets go of the textures that nothing refers to. They are loaded again when they are asked for.
void FlushUnusedTextures();
}
