#include "scene/FogOfWar.h"

#include <algorithm>
#include <utility>

#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "kits/fault/Format.h"

namespace
{
constexpr uint32_t Border = 2;        // cells
constexpr int Step = 32;              // a frame
constexpr uint32_t LargestMap = 4096; // cells along a side
std::unique_ptr<FoWTexture> currentFog;

/// Each cell with its neighbours at a distance of one and two strides. The first and last two strides stay.
void Blur(const std::vector<uint8_t>& from, std::vector<uint8_t>& to, size_t stride)
{
    to = from;
    const uint8_t* cell = from.data();
    for (size_t i = 2 * stride; i + 2 * stride < from.size(); ++i)
    {
        const int near = cell[i - stride] + cell[i + stride],
                  far = cell[i - 2 * stride] + cell[i + 2 * stride];
        to[i] = uint8_t((far + 4 * near + 6 * cell[i] + 8) / 16);
    }
}

uint8_t Approach(uint8_t from, uint8_t to)
{
    return uint8_t(std::clamp(int(to), from - Step, from + Step));
}
}

FogOfWarSettings& FogOfWarSettings::Get()
{
    static FogOfWarSettings settings;
    return settings;
}

FoWTexture::FoWTexture() = default;

FoWTexture::~FoWTexture()
{
    if (sp::Device* device = sp::Device::Instance())
    {
        device->SetGlobalTexture(KeyOf("FOWTexture"), nullptr);
    }
}

bool FoWTexture::Setup()
{
    if (currentFog)
    {
        return false;
    }
    currentFog.reset(new FoWTexture);
    return true;
}

void FoWTexture::Shutdown()
{
    currentFog.reset();
    FogOfWarSettings::Get() = {}; // what a mission has lifted must not lie open in the next match
}

FoWTexture* FoWTexture::Get()
{
    return currentFog.get();
}

void FoWTexture::Resize(uint32_t width, uint32_t height, float cellSize)
{
    if (width == 0 || height == 0 || width > LargestMap || height > LargestMap || !(cellSize > 0))
    {
        return;
    }
    mWidth = width + 2 * Border;
    mHeight = height + 2 * Border;
    mCells.assign(size_t(mWidth) * mHeight, FogOfWarSettings::Get().outside);
    mCellSize = cellSize;
    mIsNew = true;

    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    device->SetGlobalTexture(KeyOf("FOWTexture"), nullptr);
    for (int i = 0; i < 2; ++i)
    {
        mTextures[i].reset(device->CreateTexture());
        mTextures[i]->SetName(Fault::Format("Fog of War texture %d", i).c_str());
        mTextures[i]->Create({mWidth, mHeight, sp::Texture::FormatRed});
    }
    // the middle of the map is the middle of the texture
    const Math::Vector4f scaleOffset{1 / (float(mWidth) * cellSize), 1 / (float(mHeight) * cellSize), 0.5f,
                                     0.5f};
    device->SetGlobalVariable(KeyOf("FOWTextureWorldScaleOffset"), sp::ParamVector4f, &scaleOffset);
}

void FoWTexture::Update(const uint32_t* flags, uint32_t width, uint32_t height, uint32_t visibleMask,
                        uint32_t exploredMask)
{
    if (mCells.empty() || width + 2 * Border != mWidth || height + 2 * Border != mHeight)
    {
        return;
    }
    const FogOfWarSettings& settings = FogOfWarSettings::Get();
    bool isChanged = std::exchange(mIsNew, false);
    for (uint32_t row = 0; row < mHeight; ++row)
    {
        for (uint32_t column = 0; column < mWidth; ++column)
        {
            const uint32_t x = column - Border, y = row - Border; // wrap beyond the border
            uint8_t wanted = settings.outside;
            if (!settings.tint)
            {
                wanted = settings.visible;
            }
            else if (x < width && y < height)
            {
                const uint32_t seen = flags[size_t(y) * width + x];
                wanted = seen & visibleMask    ? settings.visible
                         : seen & exploredMask ? settings.visited
                                               : settings.unknown;
            }
            uint8_t& cell = mCells[size_t(row) * mWidth + column];
            isChanged |= cell != wanted;
            cell = Approach(cell, wanted);
        }
    }
    if (!isChanged)
    {
        return;
    }
    mCurrent = 1 - mCurrent;
    if (sp::Texture* texture = mTextures[mCurrent].get())
    {
        Soften();
        texture->Upload({}, mSoft.data(), int(mWidth));
        if (sp::Device* device = sp::Device::Instance())
        {
            device->SetGlobalTexture(KeyOf("FOWTexture"), texture);
        }
    }
}

/// The border is as wide as the blur, so that no row runs into the next one.
void FoWTexture::Soften()
{
    static_assert(Border == 2);
    std::vector<uint8_t> rows;
    Blur(mCells, rows, 1);
    Blur(rows, mSoft, mWidth);
}

uint8_t FoWTexture::GetShown(int column, int row) const
{
    return mCells.at(size_t(row + int(Border)) * mWidth + size_t(column + int(Border)));
}

bool FoWTexture::IsAnyInSight(const MathPrim::Rect2f& rect) const
{
    const auto toCell = [&](float place, uint32_t count) {
        return uint32_t(std::clamp(place / mCellSize + float(count) / 2, 0.0f, float(count - 1)));
    };
    if (mCells.empty())
    {
        return true;
    }
    for (uint32_t row = toCell(rect.ymin, mHeight); row <= toCell(rect.ymax, mHeight); ++row)
    {
        for (uint32_t column = toCell(rect.xmin, mWidth); column <= toCell(rect.xmax, mWidth); ++column)
        {
            if (mCells[size_t(row) * mWidth + column] == FogOfWarSettings::Get().visible)
            {
                return true;
            }
        }
    }
    return false;
}
