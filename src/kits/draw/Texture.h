#pragma once

#include <cstdint>
#include <vector>

#include "kits/draw/Object.h"
#include "kits/draw/gl/GpuName.h"

namespace sp
{
/// An image for shaders. Ordinary textures keep their bytes in system memory and reach the card at the next
/// draw that needs them, so they work the same on the null device. Render targets live on the card only.
/// Row 0 is the top row everywhere.
class Texture : public Object
{
public:
    static constexpr int MaxSide = 8192; // pixels
    static constexpr int MaxDepth = 256; // slices

    /// The numbers are stored in texture files.
    enum : int32_t
    {
        FormatColour = 2, // 32 bits, bytes B, G, R, A; 0, 1, 4 and 6 are the same here
        FormatRed = 5,    // 8 bits
        FormatDxt1 = 13,
        FormatDxt3 = 14,
        FormatDxt5 = 15,
        FormatDepth = 20, // targets only; sampled as a comparison
        FormatHalf4 = 21  // targets only
    };

    struct Format
    {
        uint32_t width, height;
        int32_t format = FormatColour;
        int32_t levels = 1; // 0: down to 1x1
        int32_t depth = 1;  // slices of a volume
        int32_t kind = 0;
        bool renderTarget = false, systemMemory = false, cube = false;

        /// A stack of slices of 32 bits, also implied by a depth above 1. Lower levels keep all slices, and
        /// shaders read one slice at a time. Never a target.
        bool volume = false;
    };
    /// kind: "glyph" (a page of letters), "movie" (a frame that changes) or "target" (a colour target).
    static Format MakeFormat(const char* kind, uint32_t width, uint32_t height);

    /// Width and height 0 mean the whole level.
    struct Region
    {
        int x = 0, y = 0, width = 0, height = 0;
        int level = 0, face = 0, slice = 0;
    };
    struct Locked
    {
        uint8_t* data;
        int pitch; // bytes from one row, or row of 4x4 blocks, to the next
    };

    Texture();
    ~Texture() override;

    /// False, and nothing changes, for an unknown format or too large a size. 0x0 succeeds and draws as none.
    bool Create(const Format&, int unused = 0);
    const Format& GetDescription() const { return mFormat; }
    int GetWidth() const { return int(mFormat.width); }
    int GetHeight() const { return int(mFormat.height); }
    int GetLevelCount() const { return mFormat.levels; }
    int64_t GetByteCount() const;

    /// mode 1: all of the region gets new contents; 2: what is not written stays. False for targets, for
    /// regions outside, and in block formats for regions that cut through blocks.
    bool LockRegion(const Region&, int mode, Locked&);
    void Unlock();
    bool Upload(const Region&, const void* pixels, int pitch);

    /// Copies between textures of one format, and from or to targets of 32 bits.
    bool CopyRegion(Texture& source, const Region&);
    bool CopyRegion(Texture& source, const Region& from, const Region& to);

    /// Fills the lower levels from the top one. False for block formats.
    bool GenerateMips();

    /// Bytes B, G, R, A, top row first, whatever the format. Targets: false on the null device.
    bool ReadPixels(int level, void* out, int pitch);

    /// True once after a target was made or made anew: it must be drawn again.
    bool ContentsLost() const;

    struct PixelLayout
    {
        int bitsPerPixel;
        int bits[4], shift[4]; // red, green, blue, alpha
    };
    static PixelLayout GetPixelLayout(int format);

private:
    friend class Renderer;

    /// One level of one face inside mBytes. Dirty: what the card does not have yet.
    struct Surface
    {
        int width, height, pitch, rows;
        size_t offset;
        int dirtyLeft, dirtyTop, dirtyRight, dirtyBottom;
    };

    int GetLayerCount() const { return mFormat.cube ? 6 : mFormat.depth; } // faces or slices
    bool IsBlockFormat() const;
    bool IsColour() const { return mFormat.format < FormatRed || mFormat.format == 6; }
    Surface* FindSurface(const Region&, Region& whole);
    uint8_t* GetPixel(const Surface&, int x, int y);
    void MarkDirty(Surface&, const Region&);
    void FetchFromCard();

    Format mFormat{0, 0};
    std::vector<uint8_t> mBytes;
    std::vector<Surface> mSurfaces; // layer by layer, each from level 0 down
    GpuName mGpu;
    bool mDirty = false;       // some surface is
    bool mNewerOnCard = false; // the screen was copied into it
    mutable bool mContentsLost = false;
};
}
