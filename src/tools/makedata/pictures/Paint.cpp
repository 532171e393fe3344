#include "tools/makedata/pictures/Paint.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace Paint
{
namespace
{
constexpr float Pi = 3.14159265f;

Point Add(const Point& a, const Point& b)
{
    return {a.x + b.x, a.y + b.y};
}

float Hash(int x, int y, uint32_t seed)
{
    uint32_t h = uint32_t(x) * 0x8DA6B343u + uint32_t(y) * 0xD8163841u + seed * 0xCB1AB31Fu;
    h = (h ^ h >> 13) * 0x5BD1E995u;
    h = (h ^ h >> 15) * 0x27D4EB2Du;
    return float(h >> 8 & 0xFFFF) / 65535;
}

float NoiseOctave(float x, float y, uint32_t seed)
{
    const float left = std::floor(x), top = std::floor(y);
    const auto ease = [](float t) { return t * t * (3 - 2 * t); };
    const float u = ease(x - left), v = ease(y - top);
    const int ix = int(left), iy = int(top);
    const float above = Hash(ix, iy, seed) * (1 - u) + Hash(ix + 1, iy, seed) * u;
    const float below = Hash(ix, iy + 1, seed) * (1 - u) + Hash(ix + 1, iy + 1, seed) * u;
    return above * (1 - v) + below * v;
}

/// Squared distance to the nearest place where the function is 0, along one line: the lower envelope of
/// parabolas.
void TransformLine(float* values, int count, int step)
{
    constexpr float far = 1e10f;
    const auto size = size_t(count);
    std::vector<float> f(size), bounds(size + 1);
    std::vector<int> places(size);
    for (int i = 0; i < count; ++i)
    {
        f[size_t(i)] = values[i * step];
    }
    int last = 0;
    bounds[0] = -far;
    bounds[1] = far;
    for (int q = 1; q < count; ++q)
    {
        float cross;
        for (;;)
        {
            const int p = places[size_t(last)];
            cross = ((f[size_t(q)] + float(q * q)) - (f[size_t(p)] + float(p * p))) / float(2 * q - 2 * p);
            if (cross > bounds[size_t(last)] || last == 0)
            {
                break;
            }
            --last;
        }
        last = cross > bounds[size_t(last)] ? last + 1 : last;
        places[size_t(last)] = q;
        bounds[size_t(last)] = cross;
        bounds[size_t(last) + 1] = far;
    }
    for (int q = 0, k = 0; q < count; ++q)
    {
        while (bounds[size_t(k) + 1] < float(q))
        {
            ++k;
        }
        const int p = places[size_t(k)];
        values[q * step] = float((q - p) * (q - p)) + f[size_t(p)];
    }
}

/// In pixels, positive inside, negative outside.
Mask GetDistances(const Mask& cover)
{
    constexpr float far = 1e8f;
    Mask inside(cover.width, cover.height), outside(cover.width, cover.height);
    for (size_t i = 0; i < cover.values.size(); ++i)
    {
        const bool covered = cover.values[i] >= 0.5f;
        inside.values[i] = covered ? far : 0;
        outside.values[i] = covered ? 0 : far;
    }
    for (Mask* mask : {&inside, &outside})
    {
        for (int x = 0; x < mask->width; ++x)
        {
            TransformLine(&mask->At(x, 0), mask->height, mask->width);
        }
        for (int y = 0; y < mask->height; ++y)
        {
            TransformLine(&mask->At(0, y), mask->width, 1);
        }
    }
    for (size_t i = 0; i < inside.values.size(); ++i)
    {
        inside.values[i] = std::sqrt(inside.values[i]) - std::sqrt(outside.values[i]);
    }
    return inside;
}

void Blur(Mask& mask, int radius)
{
    const auto blurLine = [radius](float* values, int count, int step) {
        std::vector<float> line(static_cast<size_t>(count));
        float sum = values[0] * float(radius);
        for (int i = 0; i <= radius; ++i)
        {
            sum += values[std::min(i, count - 1) * step];
        }
        for (int i = 0; i < count; ++i)
        {
            line[size_t(i)] = sum / float(2 * radius + 1);
            sum +=
                values[std::min(i + radius + 1, count - 1) * step] - values[std::max(i - radius, 0) * step];
        }
        for (int i = 0; i < count; ++i)
        {
            values[i * step] = line[size_t(i)];
        }
    };
    for (int pass = 0; pass < 3 && radius > 0; ++pass)
    {
        for (int y = 0; y < mask.height; ++y)
        {
            blurLine(&mask.At(0, y), mask.width, 1);
        }
        for (int x = 0; x < mask.width; ++x)
        {
            blurLine(&mask.At(x, 0), mask.height, mask.width);
        }
    }
}

FT_Face LoadFace(const char* file)
{
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    if (FT_Init_FreeType(&library) || FT_New_Face(library, file, 0, &face))
    {
        throw std::runtime_error(std::string("the font for lettering is missing: ") + file);
    }
    FT_Set_Char_Size(face, 0, 64 * 64, 72, 72);
    return face;
}

struct OutlineReader
{
    Path& path;
    float x; // of the letter, in font units

    Point Convert(const FT_Vector* v) const { return {x + float(v->x), -float(v->y)}; }

    static int Move(const FT_Vector* to, void* user)
    {
        auto& reader = *static_cast<OutlineReader*>(user);
        reader.path.outlines.push_back({reader.Convert(to)});
        return 0;
    }
    static int Line(const FT_Vector* to, void* user)
    {
        auto& reader = *static_cast<OutlineReader*>(user);
        reader.path.outlines.back().push_back(reader.Convert(to));
        return 0;
    }
    static int Curve(const FT_Vector* control, const FT_Vector* to, void* user)
    {
        auto& reader = *static_cast<OutlineReader*>(user);
        std::vector<Point>& outline = reader.path.outlines.back();
        const Point a = outline.back(), b = reader.Convert(control), c = reader.Convert(to);
        for (int i = 1; i <= 6; ++i)
        {
            const float t = float(i) / 6, s = 1 - t;
            outline.push_back(
                {a.x * s * s + 2 * b.x * s * t + c.x * t * t, a.y * s * s + 2 * b.y * s * t + c.y * t * t});
        }
        return 0;
    }
    static int Cubic(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* user)
    {
        auto& reader = *static_cast<OutlineReader*>(user);
        std::vector<Point>& outline = reader.path.outlines.back();
        const Point a = outline.back(), b = reader.Convert(first), c = reader.Convert(second),
                    d = reader.Convert(to);
        for (int i = 1; i <= 8; ++i)
        {
            const float t = float(i) / 8, s = 1 - t;
            const auto blend = [&](float Point::*axis) {
                return s * s * (a.*axis * s + 3 * b.*axis * t) + t * t * (3 * c.*axis * s + d.*axis * t);
            };
            outline.push_back({blend(&Point::x), blend(&Point::y)});
        }
        return 0;
    }
};

float GetArea(const std::vector<Point>& outline)
{
    float area = 0;
    for (size_t i = 0; i < outline.size(); ++i)
    {
        const Point &a = outline[i], &b = outline[(i + 1) % outline.size()];
        area += a.x * b.y - b.x * a.y;
    }
    return area;
}
}

Colour Rgb(uint32_t rgb, float alpha)
{
    return {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255, alpha};
}

Colour Mix(const Colour& from, const Colour& to, float share)
{
    return Colour::Lerp(from, to, std::clamp(share, 0.0f, 1.0f));
}

Colour Lit(const Colour& colour, float light)
{
    const Colour end = light > 0 ? Colour{1, 1, 1, colour.a} : Colour{0, 0, 0, colour.a};
    return Mix(colour, end, std::abs(light));
}

float Noise(float x, float y, uint32_t seed, int octaves)
{
    float sum = 0, weight = 1, total = 0;
    for (int i = 0; i < octaves; ++i)
    {
        sum += weight * NoiseOctave(x, y, seed + uint32_t(i));
        total += weight;
        weight /= 2;
        x *= 2.03f;
        y *= 2.03f;
    }
    return sum / total;
}

Path Path::Polygon(std::vector<Point> points)
{
    // All areas turn the same way, so that those lying on each other add up.
    if (GetArea(points) < 0)
    {
        std::reverse(points.begin(), points.end());
    }
    Path path;
    path.outlines.push_back(std::move(points));
    return path;
}

Path Path::Box(float x, float y, float width, float height, float rounding)
{
    std::vector<Point> points;
    const Point centres[] = {{x + width - rounding, y + rounding},
                             {x + width - rounding, y + height - rounding},
                             {x + rounding, y + height - rounding},
                             {x + rounding, y + rounding}};
    for (int corner = 0; corner < 4; ++corner)
    {
        for (int i = 0; i <= (rounding > 0 ? 6 : 0); ++i)
        {
            const float angle = (float(corner) - 1 + float(i) / 6) * Pi / 2;
            points.push_back(
                Paint::Add(centres[corner], {std::cos(angle) * rounding, std::sin(angle) * rounding}));
        }
    }
    return Polygon(std::move(points));
}

Path Path::Disc(float x, float y, float radius)
{
    return Star(x, y, radius, radius, 24);
}

Path Path::Ring(float x, float y, float radius, float thickness)
{
    Path path = Disc(x, y, radius);
    std::vector<Point> hole = Disc(x, y, radius - thickness).outlines[0];
    std::reverse(hole.begin(), hole.end());
    path.outlines.push_back(std::move(hole));
    return path;
}

Path Path::Star(float x, float y, float radius, float innerRadius, int points)
{
    std::vector<Point> outline;
    for (int i = 0; i < points * 2; ++i)
    {
        const float angle = Pi * (float(i) / float(points) - 0.5f), r = i % 2 ? innerRadius : radius;
        outline.push_back({x + std::cos(angle) * r, y + std::sin(angle) * r});
    }
    return Polygon(std::move(outline));
}

Path Path::Line(const std::vector<Point>& points, float thickness)
{
    Path path;
    for (size_t i = 0; i < points.size(); ++i)
    {
        path.Add(Disc(points[i].x, points[i].y, thickness / 2));
        if (i > 0)
        {
            const Point &a = points[i - 1], &b = points[i];
            const float length = std::max(std::hypot(b.x - a.x, b.y - a.y), 1e-6f);
            const float dx = (b.x - a.x) / length * thickness / 2, dy = (b.y - a.y) / length * thickness / 2;
            path.Add(Polygon(
                {{a.x - dy, a.y + dx}, {b.x - dy, b.y + dx}, {b.x + dy, b.y - dx}, {a.x + dy, a.y - dx}}));
        }
    }
    return path;
}

Path Path::Text(const char* text, float x, float y, float size, Face kind)
{
    const FT_Outline_Funcs functions{
        OutlineReader::Move, OutlineReader::Line, OutlineReader::Curve, OutlineReader::Cubic, 0, 0};
    static std::mutex mutex; // the face remembers the letter that was loaded last
    const std::lock_guard lock(mutex);
    static const FT_Face faces[] = {LoadFace(HVN_LETTERING_FONT), LoadFace(HVN_TITLE_FONT)};
    const FT_Face face = faces[kind];
    Path path;
    float width = 0;
    for (const char* letter = text; *letter; ++letter)
    {
        if (FT_Load_Char(face, FT_ULong(static_cast<unsigned char>(*letter)),
                         FT_LOAD_NO_BITMAP | FT_LOAD_NO_HINTING) == 0)
        {
            OutlineReader reader{path, width};
            FT_Outline_Decompose(&face->glyph->outline, &functions, &reader);
            width += float(face->glyph->advance.x);
        }
    }
    const float capital = (kind == Wide ? 0.729f : 0.7f) * 64 * 64; // the height of one
    const float scale = size / capital;
    return path.Moved(-width / 2, capital / 2).Scaled(scale, scale).Moved(x, y);
}

Path& Path::Add(const Path& other)
{
    outlines.insert(outlines.end(), other.outlines.begin(), other.outlines.end());
    return *this;
}

Path Path::Moved(float x, float y) const
{
    Path path = *this;
    for (std::vector<Point>& outline : path.outlines)
    {
        for (Point& point : outline)
        {
            point = Paint::Add(point, {x, y});
        }
    }
    return path;
}

Path Path::Scaled(float x, float y) const
{
    Path path = *this;
    for (std::vector<Point>& outline : path.outlines)
    {
        for (Point& point : outline)
        {
            point = {point.x * x, point.y * y};
        }
        if (x * y < 0)
        {
            std::reverse(outline.begin(), outline.end());
        }
    }
    return path;
}

Path Path::Turned(float degrees) const
{
    const float c = std::cos(degrees * Pi / 180), s = std::sin(degrees * Pi / 180);
    Path path = *this;
    for (std::vector<Point>& outline : path.outlines)
    {
        for (Point& point : outline)
        {
            point = {point.x * c - point.y * s, point.x * s + point.y * c};
        }
    }
    return path;
}

Mask::Mask(int w, int h, float value) : width(w), height(h), values(size_t(w) * size_t(h), value) {}

Picture::Picture(int width, int height, int fineness)
    : mWidth(width), mHeight(height), mFineness(fineness), mFineWidth(width * fineness),
      mFineHeight(height * fineness), mPixels(size_t(mFineWidth) * size_t(mFineHeight), Colour{0, 0, 0, 0})
{}

/// Each edge adds the area to its right, so that a running sum over a row gives the coverage.
Picture::Part Picture::Cover(const Path& area, float margin) const
{
    const float scale = float(mFineHeight);
    Point low{1e6f, 1e6f}, high{-1e6f, -1e6f};
    for (const std::vector<Point>& outline : area.outlines)
    {
        for (const Point& point : outline)
        {
            low = {std::min(low.x, point.x), std::min(low.y, point.y)};
            high = {std::max(high.x, point.x), std::max(high.y, point.y)};
        }
    }
    const auto limit = [&](float value, int size) {
        return std::clamp(int(std::floor(value * scale)), 0, size);
    };
    const int left = limit(low.x - margin, mFineWidth), top = limit(low.y - margin, mFineHeight);
    const int right = limit(high.x + margin + 1 / scale, mFineWidth);
    const int bottom = limit(high.y + margin + 1 / scale, mFineHeight);
    Part part{left, top, Mask(std::max(right - left, 0), std::max(bottom - top, 0))};
    Mask& mask = part.mask;
    if (mask.values.empty())
    {
        return part;
    }

    const float width = float(mask.width);
    std::vector<float> row(size_t(mask.width) + 2);
    std::vector<std::array<Point, 3>> edges; // from top to bottom; then the sign
    for (const std::vector<Point>& outline : area.outlines)
    {
        for (size_t i = 0; i < outline.size(); ++i)
        {
            Point a = outline[i], b = outline[(i + 1) % outline.size()];
            a = {a.x * scale - float(left), a.y * scale - float(top)};
            b = {b.x * scale - float(left), b.y * scale - float(top)};
            if (a.y != b.y)
            {
                edges.push_back(a.y < b.y ? std::array{a, b, Point{-1, 0}} : std::array{b, a, Point{1, 0}});
            }
        }
    }
    for (int y = 0; y < mask.height; ++y)
    {
        std::fill(row.begin(), row.end(), 0.0f);
        for (const auto& [a, b, sign] : edges)
        {
            const float from = std::max(a.y, float(y)), to = std::min(b.y, float(y + 1));
            if (from >= to)
            {
                continue;
            }
            const float slope = (b.x - a.x) / (b.y - a.y);
            const int pieces = 1 + int(std::min(std::abs(slope * (to - from)), width)); // flat edges are long
            const float step = (to - from) / float(pieces);
            for (int piece = 0; piece < pieces; ++piece)
            {
                const float x =
                    std::clamp(a.x + (from + step * (float(piece) + 0.5f) - a.y) * slope, 0.0f, width);
                const float height = step * sign.x, share = x - std::floor(x);
                row[size_t(x)] += height * (1 - share);
                row[size_t(x) + 1] += height * share;
            }
        }
        float sum = 0;
        for (int x = 0; x < mask.width; ++x)
        {
            sum += row[size_t(x)];
            mask.At(x, y) = std::min(std::abs(sum), 1.0f);
        }
    }
    return part;
}

void Picture::Blend(int x, int y, const Colour& colour, float coverage)
{
    Colour& pixel = mPixels[size_t(y) * size_t(mFineWidth) + size_t(x)];
    const float alpha = colour.a * coverage;
    pixel = {pixel.r * (1 - alpha) + colour.r * alpha, pixel.g * (1 - alpha) + colour.g * alpha,
             pixel.b * (1 - alpha) + colour.b * alpha, pixel.a * (1 - alpha) + alpha};
}

void Picture::Fill(const Path& area, const Colour& colour)
{
    Fill(area, [&](float, float) { return colour; });
}

void Picture::Fill(const Path& area, const Ink& ink)
{
    const Part part = Cover(area);
    const float scale = float(mFineHeight);
    for (int y = 0; y < part.mask.height; ++y)
    {
        for (int x = 0; x < part.mask.width; ++x)
        {
            if (const float coverage = part.mask.At(x, y); coverage > 0)
            {
                const int column = part.left + x, row = part.top + y;
                Blend(column, row, ink((float(column) + 0.5f) / scale, (float(row) + 0.5f) / scale),
                      coverage);
            }
        }
    }
}

void Picture::Fill(const Ink& ink)
{
    Fill(Path::Box(0, 0, GetAspect(), 1), ink);
}

void Picture::Emboss(const Path& area, const Colour& colour, const Relief& relief)
{
    Emboss(
        area, [&](float, float) { return colour; }, relief);
}

void Picture::Emboss(const Path& area, const Ink& ink, const Relief& relief)
{
    const float scale = float(mFineHeight);
    const Part part = Cover(area, relief.outline + relief.shadow * 2);
    const int width = part.mask.width, height = part.mask.height;
    if (part.mask.values.empty())
    {
        return;
    }
    const Mask distances = GetDistances(part.mask);
    const float bevel = std::max(relief.bevel * scale, 1.0f), outline = relief.outline * scale;

    Mask shadow(width, height), heights(width, height);
    const int drop = int(relief.shadow * scale * 0.6f);
    for (int y = 0; y < height; ++y)
    {
        for (int x = 0; x < width; ++x)
        {
            const float inside = std::clamp(distances.At(x, y) / bevel, 0.0f, 1.0f);
            heights.At(x, y) = std::sqrt(1 - (1 - inside) * (1 - inside)) * bevel;
            if (x >= drop && y >= drop && distances.At(x - drop, y - drop) > -outline)
            {
                shadow.At(x, y) = 1;
            }
        }
    }
    Blur(shadow, int(relief.shadow * scale * 0.4f));
    Blur(heights, std::max(int(bevel / 6), 1));
    for (int y = 0; y < height; ++y)
    {
        for (int x = 0; x < width; ++x)
        {
            const int column = part.left + x, row = part.top + y;
            if (relief.shadow > 0)
            {
                Blend(column, row, {0, 0, 0, 0.6f}, shadow.At(x, y));
            }
            const float distance = distances.At(x, y);
            if (outline > 0)
            {
                Blend(column, row, relief.edge, std::clamp(distance + outline + 0.5f, 0.0f, 1.0f));
            }
            if (distance > -1)
            {
                const float dx =
                    heights.At(std::max(x - 1, 0), y) - heights.At(std::min(x + 1, width - 1), y);
                const float dy =
                    heights.At(x, std::max(y - 1, 0)) - heights.At(x, std::min(y + 1, height - 1));
                const float light =
                    -(dx * 0.6f + dy * 0.8f) / std::sqrt(dx * dx + dy * dy + 4) * relief.strength * 1.6f;
                const Colour colour = ink((float(column) + 0.5f) / scale, (float(row) + 0.5f) / scale);
                Blend(column, row, Lit(colour, std::clamp(light, -0.9f, 0.9f)),
                      std::clamp(distance + 0.5f, 0.0f, 1.0f));
            }
        }
    }
}

std::unique_ptr<ColourImage> Picture::Finish() const
{
    auto image = std::make_unique<ColourImage>(uint32_t(mWidth), uint32_t(mHeight));
    const float share = 1 / float(mFineness * mFineness);
    for (int y = 0; y < mHeight; ++y)
    {
        for (int x = 0; x < mWidth; ++x)
        {
            Colour sum{0, 0, 0, 0};
            for (int i = 0; i < mFineness * mFineness; ++i)
            {
                const Colour& pixel = mPixels[size_t(y * mFineness + i / mFineness) * size_t(mFineWidth) +
                                              size_t(x * mFineness + i % mFineness)];
                sum = {sum.r + pixel.r, sum.g + pixel.g, sum.b + pixel.b, sum.a + pixel.a};
            }
            const float scale = sum.a > 0 ? 1 / sum.a : 0;
            image->data[size_t(y) * image->width + size_t(x)] =
                Colour{sum.r * scale, sum.g * scale, sum.b * scale, sum.a * share}.ToPacked();
        }
    }

    // What is wholly transparent takes the colour beside it, or filtering would draw a dark rim.
    for (int pass = 0; pass < 4; ++pass)
    {
        const std::vector<uint32_t> before(image->data, image->data + image->count);
        for (int i = 0; i < int(image->count); ++i)
        {
            const int x = i % mWidth;
            for (const int other : {x > 0 ? i - 1 : i, x < mWidth - 1 ? i + 1 : i, i - mWidth, i + mWidth})
            {
                if (before[size_t(i)] == 0 && other >= 0 && other < int(image->count) &&
                    before[size_t(other)] != 0)
                {
                    image->data[i] = before[size_t(other)] & 0xFFFFFF;
                }
            }
        }
    }
    return image;
}
}
