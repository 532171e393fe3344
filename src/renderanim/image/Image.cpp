#include "renderanim/image/Image.h"

#include "kits/draw/BlockImage.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "renderanim/image/BlockEncoder.h"
#include "renderanim/image/ImageFiles.h"

namespace
{
constexpr uint64_t MaxFileSize = uint64_t(2) << 30; // bytes

bool IsBlockType(uint32_t type)
{
    return type >= IT_DXT1 && type <= IT_DXT5;
}

/// The number that the render device has for the same blocks.
int GetBlockFormat(uint32_t type)
{
    return int(type) + 1;
}

uint32_t GetGrey(uint32_t colour)
{
    return ((colour >> 16 & 255) * 77 + (colour >> 8 & 255) * 150 + (colour & 255) * 29 + 128) >> 8;
}

uint32_t MakeGrey(uint32_t grey)
{
    return 0xFF000000u | grey * 0x010101u;
}

uint32_t Widen(uint32_t value, uint32_t bits)
{
    return value * 255 / ((1u << bits) - 1);
}

uint32_t Narrow(uint32_t value, uint32_t bits)
{
    return (value * ((1u << bits) - 1) + 127) / 255;
}

template<class T> T GetPixel(const uint8_t* row, uint32_t x)
{
    T pixel;
    std::memcpy(&pixel, row + x * sizeof(T), sizeof(T));
    return pixel;
}

template<class T> void PutPixel(uint8_t* row, uint32_t x, T pixel)
{
    std::memcpy(row + x * sizeof(T), &pixel, sizeof(T));
}

uint32_t ReadColour(const Image& image, const uint8_t* row, uint32_t x)
{
    switch (image.GetType())
    {
    case IT_Colour32:
        return GetPixel<uint32_t>(row, x);
    case IT_Grey8:
        return MakeGrey(row[x]);
    case IT_Alpha8:
        return uint32_t(row[x]) << 24 | 0xFFFFFF;
    case IT_Pal8:
        return static_cast<const PalettedImage&>(image).palette[row[x]];
    case IT_565:
    {
        const uint32_t p = GetPixel<uint16_t>(row, x);
        return 0xFF000000u | Widen(p >> 11, 5) << 16 | Widen(p >> 5 & 63, 6) << 8 | Widen(p & 31, 5);
    }
    case IT_1555:
    {
        const uint32_t p = GetPixel<uint16_t>(row, x);
        return (p >> 15) * 0xFF000000u | Widen(p >> 10 & 31, 5) << 16 | Widen(p >> 5 & 31, 5) << 8 |
               Widen(p & 31, 5);
    }
    case IT_4444:
    {
        const uint32_t p = GetPixel<uint16_t>(row, x);
        return (p >> 12) * 17 << 24 | (p >> 8 & 15) * 17 << 16 | (p >> 4 & 15) * 17 << 8 | (p & 15) * 17;
    }
    case IT_GreyAlpha:
    {
        const uint32_t p = GetPixel<uint16_t>(row, x);
        return (p >> 8) << 24 | (p & 255) * 0x010101u;
    }
    case IT_Float:
    {
        const float p = GetPixel<float>(row, x);
        return MakeGrey(p > 0 ? uint32_t(std::min(p, 1.0f) * 255 + 0.5f) : 0);
    }
    case IT_RGB24:
        return 0xFF000000u | uint32_t(row[x * 3]) << 16 | uint32_t(row[x * 3 + 1]) << 8 | row[x * 3 + 2];
    case IT_Luminance16:
        return MakeGrey(GetPixel<uint16_t>(row, x) >> 8);
    default:
        return 0;
    }
}

void WriteColour(uint32_t type, uint8_t* row, uint32_t x, uint32_t colour)
{
    const uint32_t a = colour >> 24, r = colour >> 16 & 255, g = colour >> 8 & 255, b = colour & 255;
    switch (type)
    {
    case IT_Colour32:
        return PutPixel(row, x, colour);
    case IT_Grey8:
        row[x] = uint8_t(GetGrey(colour));
        return;
    case IT_Alpha8:
        row[x] = uint8_t(a);
        return;
    case IT_565:
        return PutPixel(row, x, uint16_t(Narrow(r, 5) << 11 | Narrow(g, 6) << 5 | Narrow(b, 5)));
    case IT_1555:
        return PutPixel(row, x,
                        uint16_t((a >> 7) << 15 | Narrow(r, 5) << 10 | Narrow(g, 5) << 5 | Narrow(b, 5)));
    case IT_4444:
        return PutPixel(row, x,
                        uint16_t(Narrow(a, 4) << 12 | Narrow(r, 4) << 8 | Narrow(g, 4) << 4 | Narrow(b, 4)));
    case IT_GreyAlpha:
        return PutPixel(row, x, uint16_t(a << 8 | GetGrey(colour)));
    case IT_Float:
        return PutPixel(row, x, float(GetGrey(colour)) / 255);
    case IT_RGB24:
        return PutPixel(row, x, PixelRGB24{uint8_t(r), uint8_t(g), uint8_t(b)});
    case IT_Luminance16:
        return PutPixel(row, x, uint16_t(GetGrey(colour) * 257));
    default:
        return;
    }
}

/// 4x4 blocks as the graphics card reads them.
class BlockImage : public Image
{
public:
    explicit BlockImage(uint32_t type) : Image(type) {}

    bool Resize(uint32_t width, uint32_t height, uint32_t levels) override
    {
        if (width > MaxSide || height > MaxSide)
        {
            return false;
        }
        mWidth = width;
        mHeight = height;
        mLevels.assign(std::clamp(levels, 1u, uint32_t(std::bit_width(std::max({width, height, 1u})))), {});
        for (uint32_t i = 0; i < mLevels.size(); ++i)
        {
            const Level level = GetLevel(i);
            mLevels[i].resize(size_t(level.pitch) * level.rows);
        }
        return true;
    }

    uint32_t GetLevelCount() const override { return uint32_t(mLevels.size()); }

    Level GetLevel(uint32_t level) const override
    {
        const uint32_t width = mWidth ? std::max(mWidth >> level, 1u) : 0;
        const uint32_t height = mHeight ? std::max(mHeight >> level, 1u) : 0;
        const uint32_t blockBytes = uint32_t(sp::GetBlockBytes(GetBlockFormat(GetType())));
        return {const_cast<uint8_t*>(mLevels[level].data()), width, height, (width + 3) / 4 * blockBytes,
                (height + 3) / 4};
    }

private:
    uint32_t mWidth = 0, mHeight = 0;
    std::vector<std::vector<uint8_t>> mLevels = std::vector<std::vector<uint8_t>>(1);
};

void DecodeLevel(const Image& image, const Image::Level& from, const Image::Level& to)
{
    if (IsBlockType(image.GetType()))
    {
        sp::DecodeBlocks(GetBlockFormat(image.GetType()), from.bytes, int(from.pitch), int(from.width),
                         int(from.height), to.bytes, int(to.pitch));
        return;
    }
    for (uint32_t y = 0; y < from.height; ++y)
    {
        const uint8_t* row = from.bytes + size_t(y) * from.pitch;
        uint8_t* target = to.bytes + size_t(y) * to.pitch;
        for (uint32_t x = 0; x < from.width; ++x)
        {
            PutPixel(target, x, ReadColour(image, row, x));
        }
    }
}

/// False when there are more colours than places in the palette.
bool EncodePaletted(PalettedImage& image, const Image::Level& from, const Image::Level& to,
                    std::unordered_map<uint32_t, uint8_t>& indices)
{
    for (uint32_t y = 0; y < from.height; ++y)
    {
        for (uint32_t x = 0; x < from.width; ++x)
        {
            const uint32_t colour = GetPixel<uint32_t>(from.bytes + size_t(y) * from.pitch, x);
            auto found = indices.find(colour);
            if (found == indices.end())
            {
                if (indices.size() == 256)
                {
                    return false;
                }
                image.palette[indices.size()] = colour;
                found = indices.emplace(colour, uint8_t(indices.size())).first;
            }
            to.bytes[size_t(y) * to.pitch + x] = found->second;
        }
    }
    return true;
}

void EncodeLevel(uint32_t type, const Image::Level& from, const Image::Level& to)
{
    if (IsBlockType(type))
    {
        ra::EncodeBlocks(GetBlockFormat(type), from.bytes, int(from.pitch), int(from.width), int(from.height),
                         to.bytes, int(to.pitch));
        return;
    }
    for (uint32_t y = 0; y < from.height; ++y)
    {
        const uint8_t* row = from.bytes + size_t(y) * from.pitch;
        uint8_t* target = to.bytes + size_t(y) * to.pitch;
        for (uint32_t x = 0; x < from.width; ++x)
        {
            WriteColour(type, target, x, GetPixel<uint32_t>(row, x));
        }
    }
}

/// How much each source pixel adds to one target pixel: a tent as wide as the step between target pixels.
struct FilterSpan
{
    uint32_t first;
    std::vector<float> weights;
};

std::vector<FilterSpan> MakeFilter(uint32_t from, uint32_t to)
{
    const float step = float(from) / float(to), radius = std::max(step, 1.0f);
    std::vector<FilterSpan> spans(to);
    for (uint32_t i = 0; i < to; ++i)
    {
        const float centre = (float(i) + 0.5f) * step - 0.5f;
        const int first = std::max(int(std::ceil(centre - radius)), 0);
        const int last = std::min(int(std::floor(centre + radius)), int(from) - 1);
        FilterSpan& span = spans[i];
        span.first = uint32_t(first);
        float sum = 0;
        for (int j = first; j <= last; ++j)
        {
            span.weights.push_back(std::max(0.0f, 1 - std::abs(float(j) - centre) / radius));
            sum += span.weights.back();
        }
        for (float& weight : span.weights)
        {
            weight /= sum;
        }
    }
    return spans;
}

struct FileKind
{
    const char* extension;
    std::unique_ptr<Image> (*read)(ImageFiles::Bytes);
    bool (*write)(const Image&, std::vector<uint8_t>&);
};

constexpr FileKind FileKinds[] = {
    {".tga", ImageFiles::ReadTga, ImageFiles::WriteTga},
    {".dds", ImageFiles::ReadDds, ImageFiles::WriteDds},
    {".jpg", ImageFiles::ReadJpeg, ImageFiles::WriteJpeg},
    {".bmp", ImageFiles::ReadBmp, ImageFiles::WriteBmp},
    {".bw", ImageFiles::ReadBw, ImageFiles::WriteBw},
};

std::unique_ptr<Image> LoadFile(const std::string& path, const FileKind& kind)
{
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
    if (!stream || stream->GetLength() > MaxFileSize)
    {
        return nullptr;
    }
    std::vector<uint8_t> file(size_t(stream->GetLength()));
    file.resize(stream->Read(file.data(), file.size()));
    std::unique_ptr<Image> image = kind.read(file);
    if (!image)
    {
        dbWarningfAux(ArtChannel, "Image '%s' is damaged or of an unknown kind", path);
        return nullptr;
    }
    image->SetName(path.c_str());
    return image;
}
}

namespace ImageFiles
{
const Image* As(const Image& image, uint32_t type, std::unique_ptr<Image>& storage)
{
    if (image.GetType() == type)
    {
        return &image;
    }
    storage = Image::Convert(image, type);
    return storage.get();
}
}

Image::~Image() = default;

void Image::SetName(const char* name)
{
    mName = name ? name : "";
}

std::unique_ptr<Image> Image::Load(const char* path, uint32_t type)
{
    std::unique_ptr<Image> image;
    fs::PathParts parts;
    if (!path || !fs::SplitPath(path, parts))
    {
        return nullptr;
    }
    for (const FileKind& kind : FileKinds)
    {
        std::string full = path;
        if (parts.extension.empty() ? fs::SetExtension(full, kind.extension)
                                    : fs::HasExtension(full, kind.extension))
        {
            image = LoadFile(full, kind);
            if (image)
            {
                break;
            }
        }
    }
    if (image && type != IT_KeepFileType && image->GetType() != type)
    {
        image = Convert(*image, type);
    }
    return image;
}

std::unique_ptr<Image> Image::Create(uint32_t type)
{
    switch (type)
    {
    case IT_Colour32:
        return std::make_unique<ColourImage>();
    case IT_Grey8:
        return std::make_unique<Image_Pixelmap<uint8_t, IT_Grey8>>();
    case IT_Alpha8:
        return std::make_unique<Image_Pixelmap<uint8_t, IT_Alpha8>>();
    case IT_Pal8:
        return std::make_unique<PalettedImage>();
    case IT_565:
        return std::make_unique<Image_Pixelmap<uint16_t, IT_565>>();
    case IT_1555:
        return std::make_unique<Image_Pixelmap<uint16_t, IT_1555>>();
    case IT_4444:
        return std::make_unique<Image_Pixelmap<uint16_t, IT_4444>>();
    case IT_GreyAlpha:
        return std::make_unique<Image_Pixelmap<uint16_t, IT_GreyAlpha>>();
    case IT_Float:
        return std::make_unique<Image_Pixelmap<float, IT_Float>>();
    case IT_RGB24:
        return std::make_unique<Image_Pixelmap<PixelRGB24, IT_RGB24>>();
    case IT_Luminance16:
        return std::make_unique<Image_Pixelmap<uint16_t, IT_Luminance16>>();
    case IT_DXT1:
    case IT_DXT3:
    case IT_DXT5:
        return std::make_unique<BlockImage>(type);
    default:
        dbFatal(__FILE__, __LINE__, "Invalid image type specified");
    }
}

std::unique_ptr<Image> Image::Convert(const Image& image, uint32_t type)
{
    const uint32_t levels = image.GetLevelCount();
    std::unique_ptr<Image> result = Create(type);
    result->SetName(image.GetName());
    if (!result->Resize(image.Width(), image.Height(), levels))
    {
        return nullptr;
    }
    std::unordered_map<uint32_t, uint8_t> indices;
    for (uint32_t i = 0; i < levels; ++i)
    {
        const Level from = image.GetLevel(i), to = result->GetLevel(i);
        if (type == image.GetType())
        {
            std::memcpy(to.bytes, from.bytes, size_t(to.pitch) * to.rows);
            continue;
        }
        ColourImage scratch;
        Level colours = from;
        if (image.GetType() != IT_Colour32)
        {
            if (type != IT_Colour32)
            {
                scratch.Resize(from.width, from.height);
            }
            colours = type == IT_Colour32 ? to : scratch.GetLevel(0);
            DecodeLevel(image, from, colours);
        }
        if (type == IT_Pal8 && !EncodePaletted(static_cast<PalettedImage&>(*result), colours, to, indices))
        {
            return nullptr;
        }
        if (type != IT_Pal8 && type != IT_Colour32)
        {
            EncodeLevel(type, colours, to);
        }
    }
    if (type == IT_Pal8 && image.GetType() == IT_Pal8)
    {
        std::copy_n(static_cast<const PalettedImage&>(image).palette, 256,
                    static_cast<PalettedImage&>(*result).palette);
    }
    return result;
}

void Image::Rescale(Image& target, const Image& source)
{
    if (target.GetType() != IT_Colour32 || source.GetType() != IT_Colour32)
    {
        dbFatal(__FILE__, __LINE__, "Rescale not handled");
    }
    const Level from = source.GetLevel(0), to = target.GetLevel(0);
    if (from.width == 0 || from.height == 0 || to.width == 0 || to.height == 0)
    {
        return;
    }

    // first across, then down
    const std::vector<FilterSpan> across = MakeFilter(from.width, to.width);
    const std::vector<FilterSpan> down = MakeFilter(from.height, to.height);
    std::vector<float> rows(size_t(to.width) * from.height * 4);
    float* out = rows.data();
    for (uint32_t y = 0; y < from.height; ++y)
    {
        const uint8_t* row = from.bytes + size_t(y) * from.pitch;
        for (const FilterSpan& span : across)
        {
            const uint8_t* pixel = row + size_t(span.first) * 4;
            for (const float weight : span.weights)
            {
                for (int c = 0; c < 4; ++c)
                {
                    out[c] += weight * pixel[c];
                }
                pixel += 4;
            }
            out += 4;
        }
    }
    const size_t rowLength = size_t(to.width) * 4;
    std::vector<float> sum(rowLength);
    for (uint32_t y = 0; y < to.height; ++y)
    {
        std::fill(sum.begin(), sum.end(), 0.5f);
        const float* row = rows.data() + down[y].first * rowLength;
        for (const float weight : down[y].weights)
        {
            for (size_t i = 0; i < rowLength; ++i)
            {
                sum[i] += weight * row[i];
            }
            row += rowLength;
        }
        uint8_t* pixel = to.bytes + size_t(y) * to.pitch;
        for (size_t i = 0; i < rowLength; ++i)
        {
            pixel[i] = uint8_t(std::min(sum[i], 255.0f));
        }
    }
}

bool Image::Save(const char* path, const Image& image)
{
    for (const FileKind& kind : FileKinds)
    {
        std::vector<uint8_t> file;
        if (path && fs::HasExtension(path, kind.extension))
        {
            if (!kind.write(image, file))
            {
                return false;
            }
            const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamWrite);
            return stream && stream->Write(file.data(), file.size()) == file.size() && stream->Close();
        }
    }
    return false;
}

bool Image::SaveJpeg(const Image& image, std::vector<uint8_t>& bytes)
{
    bytes.clear();
    return ImageFiles::WriteJpeg(image, bytes);
}

void Image::SaveChunky(Chunky& chunky, const Image& image)
{
    const Level level = image.GetLevel(0);
    chunky.WriteFolderChunkName(dbChannel("IMAG"), 1, image.GetName());
    chunky.WriteDataChunk(dbChannel("ATTR"), 1);
    chunky.WriteU32(image.GetType());
    chunky.WriteU32(level.width);
    chunky.WriteU32(level.height);
    chunky.PopChunk();
    chunky.WriteDataChunk(dbChannel("DATA"), 1);
    chunky.WriteGenericStruct(level.bytes, size_t(level.pitch) * level.rows);
    chunky.PopChunk();
    if (image.GetType() == IT_Pal8)
    {
        chunky.WriteDataChunk(dbChannel("PAL8"), 1);
        chunky.WriteArray(static_cast<const PalettedImage&>(image).palette, 256);
        chunky.PopChunk();
    }
    chunky.PopChunk();
}

std::unique_ptr<Image> Image::LoadChunky(Chunky& chunky)
{
    const Chunky::ChunkHeader folder = chunky.ReadFolderChunk(dbChannel("IMAG"), 1);
    chunky.ReadDataChunk(dbChannel("ATTR"), 1);
    const uint32_t type = chunky.ReadU32(), width = chunky.ReadU32(), height = chunky.ReadU32();
    chunky.PopChunk();
    if (type == 3 || type > IT_DXT5 || width > MaxSide || height > MaxSide)
    {
        throw Chunky::Exception("image of an unknown type or size", Chunky::Exception::BadData);
    }

    const uint64_t size = chunky.ReadDataChunk(dbChannel("DATA"), 1).GetSize();
    std::unique_ptr<Image> image = Create(type);
    image->Resize(1, 1);
    const uint64_t unit = image->GetLevel(0).pitch; // bytes of a pixel or block
    const uint32_t side = IsBlockType(type) ? 4 : 1;
    if (size != (width + side - 1) / side * unit * ((height + side - 1) / side))
    {
        throw Chunky::Exception("image whose pixels don't have its size", Chunky::Exception::BadData);
    }
    image->Resize(width, height);
    chunky.ReadGenericStruct(image->GetLevel(0).bytes, size_t(size));
    chunky.PopChunk();
    if (type == IT_Pal8)
    {
        chunky.ReadDataChunk(dbChannel("PAL8"), 1);
        chunky.ReadArray(static_cast<PalettedImage&>(*image).palette, 256);
        chunky.PopChunk();
    }
    chunky.PopChunk();
    image->SetName(folder.GetName());
    return image;
}

template<class Pixel, uint32_t Type> Image_Pixelmap<Pixel, Type>::Image_Pixelmap() : Image(Type) {}

template<class Pixel, uint32_t Type>
Image_Pixelmap<Pixel, Type>::Image_Pixelmap(uint32_t w, uint32_t h) : Image(Type)
{
    Resize(w, h);
}

template<class Pixel, uint32_t Type> Image_Pixelmap<Pixel, Type>::~Image_Pixelmap()
{
    if (ownsPixels)
    {
        std::free(owned);
    }
}

template<class Pixel, uint32_t Type>
bool Image_Pixelmap<Pixel, Type>::Resize(uint32_t w, uint32_t h, uint32_t levels)
{
    if (w > MaxSide || h > MaxSide)
    {
        return false;
    }
    levels = std::clamp(levels, 1u, uint32_t(std::bit_width(std::max({w, h, 1u}))));
    size_t pixels = 0;
    for (uint32_t i = 0; i < levels; ++i)
    {
        pixels += size_t(std::max(w >> i, 1u)) * std::max(h >> i, 1u);
    }
    auto* room = static_cast<Pixel*>(std::malloc(pixels * sizeof(Pixel)));
    if (!room)
    {
        return false;
    }
    Attach(room, w, h);
    ownsPixels = true;
    mLevels = levels;
    return true;
}

template<class Pixel, uint32_t Type>
void Image_Pixelmap<Pixel, Type>::Attach(Pixel* pixels, uint32_t w, uint32_t h)
{
    if (ownsPixels)
    {
        std::free(owned);
    }
    width = w;
    height = h;
    count = w * h;
    bytes = count * uint32_t(sizeof(Pixel));
    data = pixels;
    owned = pixels;
    ownsPixels = false;
    mLevels = 1;
}

template<class Pixel, uint32_t Type>
bool Image_Pixelmap<Pixel, Type>::CopyRect(const Image& source, MathPrim::Rect2i from, int toX, int toY)
{
    const Level level = source.GetLevel(0);
    const int64_t w = int64_t(from.xmax) - from.xmin + 1, h = int64_t(from.ymax) - from.ymin + 1;
    if (source.GetType() != Type || w <= 0 || h <= 0 || from.xmin < 0 || from.ymin < 0 || toX < 0 ||
        toY < 0 || from.xmax >= int64_t(level.width) || from.ymax >= int64_t(level.height) ||
        toX + w > width || toY + h > height)
    {
        return false;
    }
    for (int64_t y = 0; y < h; ++y)
    {
        std::memmove(data + size_t(toY + y) * width + toX,
                     level.bytes + size_t(from.ymin + y) * level.pitch + size_t(from.xmin) * sizeof(Pixel),
                     size_t(w) * sizeof(Pixel));
    }
    return true;
}

template<class Pixel, uint32_t Type> bool Image_Pixelmap<Pixel, Type>::CreateMipMap()
{
    if constexpr (Type != IT_Colour32)
    {
        return false;
    }
    else
    {
        const uint32_t toWidth = (width + 1) / 2, toHeight = (height + 1) / 2;
        const auto* from = reinterpret_cast<const uint8_t*>(data);
        auto* out = reinterpret_cast<uint8_t*>(data); // never ahead of what is still read
        for (uint32_t y = 0; y < toHeight; ++y)
        {
            const size_t above = size_t(2 * y) * width,
                         below = size_t(std::min(2 * y + 1, height - 1)) * width;
            for (uint32_t x = 0; x < toWidth; ++x)
            {
                const size_t left = 2 * x, right = std::min(2 * x + 1, width - 1);
                uint8_t pixel[4];
                for (size_t c = 0; c < 4; ++c)
                {
                    pixel[c] = uint8_t((from[(above + left) * 4 + c] + from[(above + right) * 4 + c] +
                                        from[(below + left) * 4 + c] + from[(below + right) * 4 + c] + 2) /
                                       4);
                }
                std::memcpy(out, pixel, 4);
                out += 4;
            }
        }
        width = toWidth;
        height = toHeight;
        count = width * height;
        bytes = count * 4;
        mLevels = 1;
        return true;
    }
}

template<class Pixel, uint32_t Type> Image::Level Image_Pixelmap<Pixel, Type>::GetLevel(uint32_t level) const
{
    size_t offset = 0;
    for (uint32_t i = 0; i < level; ++i)
    {
        offset += size_t(std::max(width >> i, 1u)) * std::max(height >> i, 1u);
    }
    const uint32_t w = width ? std::max(width >> level, 1u) : 0,
                   h = height ? std::max(height >> level, 1u) : 0;
    return {reinterpret_cast<uint8_t*>(data + offset), w, h, w * uint32_t(sizeof(Pixel)), h};
}

template class Image_Pixelmap<MathPrim::PackedColour, IT_Colour32>;
template class Image_Pixelmap<uint8_t, IT_Grey8>;
template class Image_Pixelmap<uint8_t, IT_Alpha8>;
template class Image_Pixelmap<uint8_t, IT_Pal8>;
template class Image_Pixelmap<uint16_t, IT_565>;
template class Image_Pixelmap<uint16_t, IT_1555>;
template class Image_Pixelmap<uint16_t, IT_4444>;
template class Image_Pixelmap<uint16_t, IT_GreyAlpha>;
template class Image_Pixelmap<float, IT_Float>;
template class Image_Pixelmap<PixelRGB24, IT_RGB24>;
template class Image_Pixelmap<uint16_t, IT_Luminance16>;
