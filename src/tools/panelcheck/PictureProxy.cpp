#include "tools/panelcheck/PictureProxy.h"
#include "kits/script/LuaConfig.h"
#include <fstream>
#include <zlib.h>

namespace
{
class TypefaceType : public Inv::ResourceTypeInfo
{
public:
    const char* GetTypeName() const override { return "Picture typeface"; }
    Inv::NamedResource* Load(const char*) override { return nullptr; }
};

TypefaceType& Typefaces()
{
    static TypefaceType* const type = new TypefaceType;
    return *type;
}

float Side(const UIPoint& a, const UIPoint& b, float x, float y)
{
    return (b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x);
}
}

PictureProxy::PictureProxy(int width, int height)
    : mWidth(width), mHeight(height), mPixels(static_cast<size_t>(width) * height, 0xFF000000),
      mCanvas(width * 2, 256)
{}

void PictureProxy::BeginFrame()
{
    std::fill(mPixels.begin(), mPixels.end(), 0xFF000000);
}

void PictureProxy::Blend(int x, int y, uint32_t colour, uint32_t coverage)
{
    uint32_t& pixel = mPixels[static_cast<size_t>(y) * mWidth + x];
    const uint32_t alpha = (colour >> 24) * coverage / 255;
    uint32_t mixed = 0xFF000000;
    for (int shift = 0; shift < 24; shift += 8)
        mixed |= (((colour >> shift & 255) * alpha + (pixel >> shift & 255) * (255 - alpha)) / 255) << shift;
    pixel = mixed;
}

void PictureProxy::DrawTriangle(RPTexture*, const UIPoint& a, const UIPoint& b, const UIPoint& c, uint32_t)
{
    UIPoint p[3] = {a, b, c};
    for (UIPoint& q : p)
    {
        q.x = PixelX(q.x);
        q.y *= static_cast<float>(mHeight);
    }
    float area = Side(p[0], p[1], p[2].x, p[2].y);
    if (area < 0)
    {
        std::swap(p[1], p[2]);
        area = -area;
    }
    if (area <= 0)
        return;
    const auto [left, right] = std::minmax({p[0].x, p[1].x, p[2].x});
    const auto [top, bottom] = std::minmax({p[0].y, p[1].y, p[2].y});
    // a border belongs to the triangle on one side of it only, or it would be blended twice
    const auto inside = [](float side, const UIPoint& from, const UIPoint& to) {
        return side > 0 || (side == 0 && (to.y < from.y || (to.y == from.y && to.x > from.x)));
    };
    for (int y = std::max(static_cast<int>(top), 0); y < std::min(static_cast<int>(bottom) + 1, mHeight); ++y)
        for (int x = std::max(static_cast<int>(left), 0); x < std::min(static_cast<int>(right) + 1, mWidth);
             ++x)
        {
            const float px = static_cast<float>(x) + 0.5f, py = static_cast<float>(y) + 0.5f;
            const float w[3] = {Side(p[1], p[2], px, py), Side(p[2], p[0], px, py), Side(p[0], p[1], px, py)};
            if (!inside(w[0], p[1], p[2]) || !inside(w[1], p[2], p[0]) || !inside(w[2], p[0], p[1]))
                continue;
            uint32_t colour = 0;
            for (int shift = 0; shift < 32; shift += 8)
            {
                float channel = 0;
                for (int i = 0; i < 3; ++i)
                    channel += static_cast<float>(p[i].colour >> shift & 255) * w[i] / area;
                colour |= static_cast<uint32_t>(std::clamp(channel, 0.0f, 255.0f)) << shift;
            }
            Blend(x, y, colour);
        }
}

Inv::ResourceRef PictureProxy::GetTypeface(const char* name)
{
    Inv::ResourceRef found = Inv::Warehouse::FindNamedResource(name, Typefaces());
    if (found)
        return found;
    auto* typeface = new RPTypeface;
    typeface->SetName(name);
    return Inv::Warehouse::AddResource(typeface, Typefaces());
}

const PictureProxy::Typeface& PictureProxy::FontOf(const UITextStyle& style)
{
    const auto* named = style.typeface.Data<RPTypeface>();
    const std::string name = named ? named->GetName() : "UI";
    if (const auto found = mTypefaces.find(name); found != mTypefaces.end())
        return found->second;

    LuaConfig file;
    double size = 13;
    std::string face;
    if (LuaConfigSave::LoadLua(file, "Data:Font/" + name + ".fnt") && file.PushTable("font"))
    {
        file.GetNumber("sizeDefault", size);
        file.GetString("file", face);
    }
    const bool bold = face.find("bold") != std::string::npos;
    const int height = std::max(static_cast<int>(std::lround(size * 1.164 * mHeight / 600)), 4);
    return mTypefaces.emplace(name, Typeface{Gdi::Font::Create(height, bold, "DejaVu Sans"), height})
        .first->second;
}

int PictureProxy::WidthOf(const Typeface& typeface, std::u16string_view text)
{
    mCanvas.Select(typeface.font.get());
    int sum = 0;
    for (const char16_t c : text)
    {
        int width = 0;
        mCanvas.GetCharWidth(c, width);
        sum += width;
    }
    return sum;
}

std::vector<std::u16string> PictureProxy::Lines(const UITextStyle& style, const std::u16string& text,
                                                int maxWidth)
{
    const Typeface& typeface = FontOf(style);
    std::vector<std::u16string> lines(1);
    std::u16string word;
    const auto place = [&] {
        if (style.wrap && !lines.back().empty() && WidthOf(typeface, lines.back() + word) > maxWidth)
            lines.emplace_back();
        lines.back() += word;
        word.clear();
    };
    for (const char16_t c : text)
    {
        if (c != u'\n')
            word += c;
        if (c == u' ' || c == u'\n')
            place();
        if (c == u'\n')
            lines.emplace_back();
    }
    place();
    return lines;
}

void PictureProxy::DrawLine(const Typeface& typeface, const std::u16string& text, int x, int y,
                            uint32_t colour, const Rect2f& clip)
{
    mCanvas.Select(typeface.font.get());
    mCanvas.TextOut(0, 0, text + u"  "); // the blanks clear what an earlier text left there
    const int width = std::min(WidthOf(typeface, text) + 2, mCanvas.GetWidth());
    const int left = std::max(static_cast<int>(PixelX(clip.xmin)), 0);
    const int right = std::min(static_cast<int>(PixelX(clip.xmax)) + 1, mWidth);
    const int top = std::max(static_cast<int>(clip.ymin * mHeight), 0);
    const int bottom = std::min(static_cast<int>(clip.ymax * mHeight) + 1, mHeight);
    for (int row = std::max(y, top); row < std::min(y + typeface.lineHeight, bottom); ++row)
        for (int column = std::max(x, left); column < std::min(x + width, right); ++column)
            Blend(column, row, colour, mCanvas.GetPixel(column - x, row - y) & 255);
}

void PictureProxy::DrawText(const UITextStyle& style, const Rect2f& position, const Rect2f& layout,
                            const std::u16string& text, const std::vector<UIColourRange>*, bool, uint32_t,
                            int, int)
{
    const Typeface& typeface = FontOf(style);
    const float left = PixelX(layout.xmin), width = PixelX(layout.xmax) - left;
    const auto lines = Lines(style, text, static_cast<int>(width));
    const float height = static_cast<float>(typeface.lineHeight) * static_cast<float>(lines.size());
    const float free = std::max((layout.ymax - layout.ymin) * static_cast<float>(mHeight) - height, 0.0f);
    float y = layout.ymin * static_cast<float>(mHeight) + free * static_cast<float>(style.vAlign) / 2;
    for (const std::u16string& line : lines)
    {
        const float spare = width - static_cast<float>(WidthOf(typeface, line));
        const int x = static_cast<int>(left + spare * static_cast<float>(style.hAlign) / 2);
        if (style.shadow)
            DrawLine(typeface, line, x + 1, static_cast<int>(y) + 1, style.textTop & 0xFF000000, position);
        DrawLine(typeface, line, x, static_cast<int>(y), style.textTop, position);
        y += static_cast<float>(typeface.lineHeight);
    }
}

RenderProxy::Point PictureProxy::MeasureText(const UITextStyle& style, const std::u16string& text,
                                             float maxWidth, float s)
{
    const auto lines = Lines(style, text, static_cast<int>(maxWidth * s * static_cast<float>(mWidth)));
    int widest = 0;
    for (const std::u16string& line : lines)
        widest = std::max(widest, WidthOf(FontOf(style), line));
    return {static_cast<float>(widest) / static_cast<float>(mWidth) / s,
            static_cast<float>(FontOf(style).lineHeight) * static_cast<float>(lines.size()) /
                static_cast<float>(mHeight)};
}

RenderProxy::Point PictureProxy::MeasureTextLine(const UITextStyle& style, const std::u16string& text,
                                                 float s)
{
    return MeasureText(style, text, 1e6f, s);
}

bool PictureProxy::SavePng(const std::string& path) const
{
    std::string rows;
    for (int y = 0; y < mHeight; ++y)
    {
        rows += '\0'; // no filter
        for (int x = 0; x < mWidth; ++x)
            for (int shift = 16; shift >= 0; shift -= 8)
                rows += static_cast<char>(mPixels[static_cast<size_t>(y) * mWidth + x] >> shift);
    }
    uLongf size = compressBound(rows.size());
    std::string packed(size, '\0');
    compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(rows.data()),
             rows.size());
    packed.resize(size);

    const auto bigEndian = [](uint32_t v) {
        return std::string{static_cast<char>(v >> 24), static_cast<char>(v >> 16), static_cast<char>(v >> 8),
                           static_cast<char>(v)};
    };
    std::ofstream file(path, std::ios::binary);
    const auto chunk = [&](const std::string& type, const std::string& data) {
        const std::string body = type + data;
        const auto sum =
            crc32(0, reinterpret_cast<const Bytef*>(body.data()), static_cast<uInt>(body.size()));
        file << bigEndian(static_cast<uint32_t>(data.size())) << body
             << bigEndian(static_cast<uint32_t>(sum));
    };
    file << "\x89PNG\r\n\x1A\n";
    chunk("IHDR", bigEndian(mWidth) + bigEndian(mHeight) + std::string("\x08\x02\0\0\0", 5));
    chunk("IDAT", packed);
    chunk("IEND", "");
    return file.good();
}
