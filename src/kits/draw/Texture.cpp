/*
 * Keeps an ordinary texture as one byte array plus a table of surfaces, one for each level of each
 * face or slice. Writers find their surface, change the bytes and widen its dirty rectangle, from
 * which the renderer can tell what the card lacks. When the card holds the newer picture, the
 * bytes are fetched before they are read or partly overwritten. Render targets have neither bytes
 * nor surfaces, so their copies, mips and reads go through the renderer and fail without one.
 */
#include "kits/draw/Texture.h"

#include "kits/draw/BlockImage.h"
#include "kits/draw/gl/Renderer.h"

namespace sp
{
namespace
{
bool IsKnownFormat(int format)
{
    return (format >= 0 && format <= 6 && format != 3) ||
           (format >= Texture::FormatDxt1 && format <= Texture::FormatDxt5) ||
           format == Texture::FormatDepth || format == Texture::FormatHalf4;
}

// Formats that Create accepts only together with renderTarget.
bool IsTargetFormat(int format)
{
    return format == Texture::FormatDepth || format == Texture::FormatHalf4;
}

// Averages 2x2 source pixels into one, byte by byte, so the channel order does not matter.
// Clamping to the last row and column lets a side of 1 count twice: from 4x1 to 2x1, both source
// rows are row 0.
void HalveSurface(const uint8_t* from, int fromWidth, int fromHeight, int fromPitch, uint8_t* to, int toWidth,
                  int toHeight, int toPitch, int channels)
{
    for (int y = 0; y < toHeight; ++y)
    {
        const uint8_t* above = from + size_t(std::min(2 * y, fromHeight - 1)) * fromPitch;
        const uint8_t* below = from + size_t(std::min(2 * y + 1, fromHeight - 1)) * fromPitch;
        for (int x = 0; x < toWidth; ++x)
        {
            const int left = std::min(2 * x, fromWidth - 1) * channels;
            const int right = std::min(2 * x + 1, fromWidth - 1) * channels;
            for (int c = 0; c < channels; ++c)
            {
                const int sum = above[left + c] + above[right + c] + below[left + c] + below[right + c];
                // Adding 2 rounds to the nearest value: a sum of 7 gives 2, not 1.
                to[size_t(y) * toPitch + x * channels + c] = uint8_t((sum + 2) / 4);
            }
        }
    }
}
}

// A kind that is not listed gives a plain colour texture. The pointer must not be null, since a
// string_view is built from it.
Texture::Format Texture::MakeFormat(const char* kind, uint32_t width, uint32_t height)
{
    const std::string_view name = kind;
    Format format{width, height};
    format.format = name == "glyph" ? 4 : name == "movie" ? 6 : int32_t(FormatColour);
    format.renderTarget = name == "target";
    return format;
}

Texture::Texture() : Object(KindTexture) {}

Texture::~Texture() = default;

bool Texture::IsBlockFormat() const
{
    return mFormat.format >= FormatDxt1 && mFormat.format <= FormatDxt5;
}

// Checks a copy of the wanted format completely before it touches a member, so a refusal leaves
// the old texture whole. Success discards the old contents, and pointers from earlier locks are no
// longer valid.
bool Texture::Create(const Format& wanted, int)
{
    Format format = wanted;
    format.depth = std::max(format.depth, 1);
    // A depth above 1 makes it a volume even if the caller did not say so. The test below then
    // keeps cubes and slices apart, which the index in FindSurface relies on.
    format.volume |= format.depth > 1;
    if (format.volume && (format.format != FormatColour || format.cube || format.renderTarget))
    {
        return false;
    }
    const bool empty = format.width == 0 || format.height == 0;
    if (!IsKnownFormat(format.format) || format.width > MaxSide || format.height > MaxSide ||
        format.depth > MaxDepth || format.levels < 0 ||
        (IsTargetFormat(format.format) && !format.renderTarget) ||
        (format.renderTarget &&
         (format.format == FormatRed || (format.format >= 13 && format.format <= 15))) ||
        (format.cube && format.width != format.height))
    {
        return false;
    }

    // The bit width of the longer side is the number of levels down to 1x1: 256x64 gives 9. A
    // request for 0 takes them all, and a larger request is cut to this number.
    const int fullChain = empty ? 1 : int(std::bit_width(std::max(format.width, format.height)));
    format.levels = format.levels == 0 ? fullChain : std::min(format.levels, fullChain);
    // Must be set before the layout below, because GetLayerCount and IsBlockFormat read mFormat.
    mFormat = format;
    mBytes.clear();
    mSurfaces.clear();
    mGpu.Release();
    mDirty = mNewerOnCard = false;
    mContentsLost = format.renderTarget;
    // No surfaces are made for these two, which is how FindSurface later refuses them.
    if (empty || format.renderTarget)
    {
        return true;
    }

    size_t size = 0;
    for (int layer = 0; layer < GetLayerCount(); ++layer)
    {
        for (int level = 0; level < format.levels; ++level)
        {
            Surface surface{};
            surface.width = std::max(1, int(format.width) >> level);
            surface.height = std::max(1, int(format.height) >> level);
            // For block formats, rows and pitch count 4x4 blocks, rounded up: a 5x5 level takes 2
            // rows of 2 blocks, and a 1x1 level still takes one block.
            surface.rows = IsBlockFormat() ? (surface.height + 3) / 4 : surface.height;
            surface.pitch = IsBlockFormat() ? (surface.width + 3) / 4 * GetBlockBytes(format.format)
                                            : surface.width * (format.format == FormatRed ? 1 : 4);
            surface.offset = size;
            // Rounds up to a multiple of 8 so that the next surface starts aligned: 25 bytes take
            // 32.
            size += (size_t(surface.pitch) * surface.rows + 7) & ~size_t(7);
            mSurfaces.push_back(surface);
        }
    }
    // The array was emptied above, so all bytes start as zero.
    mBytes.resize(size);
    return true;
}

int64_t Texture::GetByteCount() const
{
    if (!mFormat.renderTarget)
    {
        return int64_t(mBytes.size());
    }
    // A target has no bytes here, so the size of its top level is worked out instead: 1024x1024 in
    // FormatHalf4 is 8 MB.
    return int64_t(mFormat.width) * mFormat.height * (mFormat.format == FormatHalf4 ? 8 : 4) *
           (mFormat.cube ? 6 : 1);
}

// Returns the surface of a region, or null if the region is not valid. The region with its real
// size goes to whole, which callers must use from then on, since the wanted one may hold zeros.
Texture::Surface* Texture::FindSurface(const Region& region, Region& whole)
{
    const int faces = mFormat.cube ? 6 : 1;
    if (mSurfaces.empty() || region.level < 0 || region.level >= mFormat.levels || region.face < 0 ||
        region.face >= faces || region.slice < 0 || region.slice >= mFormat.depth)
    {
        return nullptr;
    }
    // Face or slice is 0 here, so their sum is the layer. With 9 levels, face 2 at level 3 is
    // surface 2 * 9 + 3 = 21.
    Surface& surface = mSurfaces[size_t((region.face + region.slice) * mFormat.levels + region.level)];
    whole = region;
    if (region.width == 0 && region.height == 0)
    {
        whole.x = whole.y = 0;
        whole.width = surface.width;
        whole.height = surface.height;
    }
    // Subtracting x from the surface's width, rather than adding it to the region's, cannot
    // overflow for huge values.
    if (whole.x < 0 || whole.y < 0 || whole.width <= 0 || whole.height <= 0 ||
        whole.width > surface.width - whole.x || whole.height > surface.height - whole.y)
    {
        return nullptr;
    }
    // A region must start on a block and may end inside one only at the edge of the level: in a
    // width of 10, start 8 with length 2 passes, start 4 with length 2 does not.
    const auto cutsBlocks = [](int start, int length, int side) {
        return start % 4 != 0 || (length % 4 != 0 && start + length != side);
    };
    if (IsBlockFormat() && (cutsBlocks(whole.x, whole.width, surface.width) ||
                            cutsBlocks(whole.y, whole.height, surface.height)))
    {
        return nullptr;
    }
    return &surface;
}

// In block formats this is the start of the block that holds the pixel.
uint8_t* Texture::GetPixel(const Surface& surface, int x, int y)
{
    uint8_t* start = mBytes.data() + surface.offset;
    if (IsBlockFormat())
    {
        return start + size_t(y / 4) * surface.pitch + size_t(x / 4) * GetBlockBytes(mFormat.format);
    }
    return start + size_t(y) * surface.pitch + size_t(x) * (mFormat.format == FormatRed ? 1 : 4);
}

void Texture::MarkDirty(Surface& surface, const Region& region)
{
    const int right = region.x + region.width, bottom = region.y + region.height;
    // A right edge of 0 means that nothing is dirty, as real regions are at least one pixel wide.
    // Later regions grow a single rectangle, so two distant corners mark what lies between them
    // too.
    if (surface.dirtyRight == 0)
    {
        surface.dirtyLeft = region.x;
        surface.dirtyTop = region.y;
        surface.dirtyRight = right;
        surface.dirtyBottom = bottom;
    }
    else
    {
        surface.dirtyLeft = std::min(surface.dirtyLeft, region.x);
        surface.dirtyTop = std::min(surface.dirtyTop, region.y);
        surface.dirtyRight = std::max(surface.dirtyRight, right);
        surface.dirtyBottom = std::max(surface.dirtyBottom, bottom);
    }
    mDirty = true;
}

// Brings only the first surface up to date. Callers must have found a surface first, because its
// pitch is read here.
void Texture::FetchFromCard()
{
    if (mNewerOnCard)
    {
        mNewerOnCard = false;
        if (Renderer* renderer = Renderer::Get())
        {
            renderer->ReadTexture(*this, 0, 0, 0, 0, GetWidth(), GetHeight(), mBytes.data(),
                                  mSurfaces[0].pitch);
        }
    }
}

bool Texture::LockRegion(const Region& wanted, int mode, Locked& locked)
{
    Region region;
    Surface* surface = FindSurface(wanted, region);
    if (!surface)
    {
        return false;
    }
    FetchFromCard();
    locked = {GetPixel(*surface, region.x, region.y), surface->pitch};
    // Marked at the lock, since Unlock does nothing. The caller must finish writing before the
    // texture is next sent to the card.
    if (mode != 0)
    {
        MarkDirty(*surface, region);
    }
    return true;
}

void Texture::Unlock() {}

bool Texture::Upload(const Region& wanted, const void* pixels, int pitch)
{
    Region region;
    Surface* surface = FindSurface(wanted, region);
    if (!surface || !pixels)
    {
        return false;
    }
    // Needed even for a write: a region may cover only part of the picture, and a later fetch
    // would overwrite the new pixels.
    FetchFromCard();
    const bool blocks = IsBlockFormat();
    const size_t rowBytes = blocks ? size_t((region.width + 3) / 4) * GetBlockBytes(mFormat.format)
                                   : size_t(region.width) * (mFormat.format == FormatRed ? 1 : 4);
    const int rows = blocks ? (region.height + 3) / 4 : region.height;
    uint8_t* to = GetPixel(*surface, region.x, region.y);
    for (int row = 0; row < rows; ++row)
    {
        // Copies only the region's bytes, so neighbouring pixels survive. The signed offset allows
        // a negative pitch, for images stored bottom row first.
        std::memcpy(to + size_t(row) * surface->pitch,
                    static_cast<const uint8_t*>(pixels) + ptrdiff_t(row) * pitch, rowBytes);
    }
    MarkDirty(*surface, region);
    return true;
}

bool Texture::CopyRegion(Texture& source, const Region& region)
{
    return CopyRegion(source, region, region);
}

bool Texture::CopyRegion(Texture& source, const Region& from, const Region& to)
{
    Renderer* renderer = Renderer::Get();
    // One target is enough to send the copy to the renderer, which gets both regions unchecked.
    if (source.mFormat.renderTarget || mFormat.renderTarget)
    {
        return renderer && renderer->CopyTexture(source, from, *this, to);
    }
    Region fromWhole, toWhole;
    Surface* fromSurface = source.FindSurface(from, fromWhole);
    // Nothing is scaled here, so the sizes must match. Formats 0, 1, 2, 4 and 6 share one layout
    // and may be mixed.
    if (!fromSurface || !FindSurface(to, toWhole) || fromWhole.width != toWhole.width ||
        fromWhole.height != toWhole.height ||
        (source.mFormat.format != mFormat.format && !(source.IsColour() && IsColour())))
    {
        return false;
    }
    // Only the source is fetched here; Upload does it for this texture.
    source.FetchFromCard();
    return Upload(to, source.GetPixel(*fromSurface, fromWhole.x, fromWhole.y), fromSurface->pitch);
}

bool Texture::GenerateMips()
{
    if (mFormat.renderTarget)
    {
        Renderer* renderer = Renderer::Get();
        return renderer && renderer->GenerateMips(*this);
    }
    if (mSurfaces.empty() || IsBlockFormat())
    {
        return false;
    }
    FetchFromCard();
    // Goes upwards because each level is made from the one before it. With a single level nothing
    // is left to do, and the call still succeeds.
    for (size_t i = 1; i < mSurfaces.size(); ++i)
    {
        if (i % size_t(mFormat.levels) == 0)
        {
            continue; // the top level of the next face or slice
        }
        const Surface& above = mSurfaces[i - 1];
        Surface& surface = mSurfaces[i];
        HalveSurface(mBytes.data() + above.offset, above.width, above.height, above.pitch,
                     mBytes.data() + surface.offset, surface.width, surface.height, surface.pitch,
                     mFormat.format == FormatRed ? 1 : 4);
        MarkDirty(surface, {0, 0, surface.width, surface.height});
    }
    return true;
}

bool Texture::ReadPixels(int level, void* out, int pitch)
{
    if (mFormat.renderTarget)
    {
        Renderer* renderer = Renderer::Get();
        return renderer && level >= 0 && level < mFormat.levels &&
               renderer->ReadTexture(*this, level, 0, 0, 0, std::max(1, GetWidth() >> level),
                                     std::max(1, GetHeight() >> level), out, pitch);
    }
    Region whole;
    // The region has no size, so the whole level is taken, of face 0 and slice 0.
    const Surface* surface = FindSurface({.level = level}, whole);
    if (!surface)
    {
        return false;
    }
    FetchFromCard();
    const uint8_t* from = mBytes.data() + surface->offset;
    uint8_t* to = static_cast<uint8_t*>(out);
    if (IsBlockFormat())
    {
        DecodeBlocks(mFormat.format, from, surface->pitch, surface->width, surface->height, to, pitch);
        return true;
    }
    for (int y = 0; y < surface->height; ++y, from += surface->pitch, to += pitch)
    {
        if (mFormat.format != FormatRed)
        {
            // A colour row has no padding, so its pitch is exactly the 4 bytes a pixel that out
            // receives.
            std::memcpy(to, from, size_t(surface->pitch));
            continue;
        }
        for (int x = 0; x < surface->width; ++x)
        {
            // The value becomes red with full alpha: 0x80 gives 0xFF800000, with green and blue 0.
            const uint32_t pixel = 0xFF000000u | uint32_t(from[x]) << 16;
            std::memcpy(to + x * 4, &pixel, 4);
        }
    }
    return true;
}

bool Texture::ContentsLost() const
{
    // Asking clears the flag, even through a const texture, so a second caller gets false.
    return std::exchange(mContentsLost, false);
}

Texture::PixelLayout Texture::GetPixelLayout(int format)
{
    if (format == FormatRed)
    {
        return {8, {8, 0, 0, 0}, {0, 0, 0, 0}};
    }
    // Also catches the depth and half formats, whose numbers are higher; they report zeros like
    // the block formats.
    if (format >= FormatDxt1)
    {
        return {0, {0, 0, 0, 0}, {0, 0, 0, 0}};
    }
    return {32, {8, 8, 8, 8}, {16, 8, 0, 24}};
}
}
