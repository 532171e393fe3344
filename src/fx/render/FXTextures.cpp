#include "fx/render/FXTextures.h"

#include "fx/data/FXBase.h"
#include "kits/draw/Texture.h"
#include "kits/fault/Assert.h"
#include "kits/host/Options.h"
#include "renderanim/texture/TextureConfig.h"
#include "renderanim/texture/TexturePack.h"

FXTextures::FXTextures()
{
    Assert(!sInstance);
    sInstance = this;
}

FXTextures::~FXTextures()
{
    sInstance = nullptr;
}

float FXTextures::CreatePack(int fidelity)
{
    constexpr uint32_t fullSize = 2048, mostShift = 5;
    uint32_t shift = TextureConfig::GetValue(fx::RootFolder, TextureConfig::DroppedLevels);
    const bool hasTwoPages = fidelity == 3;
    const bool isLonePageLarger = !hasTwoPages && shift > 0;
    const uint32_t size = fullSize >> std::min(shift - isLonePageLarger, mostShift);

    ra::TexturePack::Desc description;
    description.name = "fx manager pack";
    description.pages.push_back({"FX Tex1", size, size, sp::Texture::FormatDxt5});
    if (hasTwoPages)
    {
        description.pages.push_back({"FX Tex2", size, size, sp::Texture::FormatDxt5});
    }
    description.options[0] = !hasTwoPages && !isLonePageLarger;
    description.folder = fx::RootFolder;
    description.defaultTexture = fx::MakePath("fx_invisible");

    mPack.reset();
    mPack = std::make_unique<ra::TexturePack>(description);
    ++mGeneration;
    ++mVersion;
    return 1 / float(size);
}

ra::TexturePack* FXTextures::GetPack()
{
    if (mPack)
    {
        mPack->Flush();
    }
    return mPack.get();
}

int FXTextures::AddTexture(const std::string& path, uint32_t priority)
{
    AssertMainThread();
    static const bool loadsAtOnce = Plat::Options::Exist("fxloadimmediate");
    const int index = mPack ? mPack->AddTexture(path.c_str(), priority, loadsAtOnce) : -1;
    mHasLoadError = mHasLoadError || index < 0;
    ++mVersion;
    return index;
}

bool FXTextures::GetTextureUV(int index, FXFragment& out)
{
    ra::TextureRect rect;
    uint32_t page = 0, spare = 0;
    if (!GetPack() || !mPack->GetFragmentUV(index, rect, page, spare))
    {
        return false;
    }
    out = {{rect.left, rect.top, rect.left + rect.width, rect.top + rect.height}, float(page), float(spare)};
    return true;
}

sp::Texture* FXTextures::GetPage(int page)
{
    return GetPack() && size_t(page) < mPack->GetPages().size() ? mPack->GetPages()[size_t(page)] : nullptr;
}

sp::Texture* FXTextures::GetPageOf(int index)
{
    return GetPack() ? mPack->GetTexture(index) : nullptr;
}

bool FXTextures::TakeLoadError()
{
    return std::exchange(mHasLoadError, false);
}
