#include "gamemap/MapPainter.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string_view>

#include "gamemap/MapLayers.h"
#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Scopes.h"
#include "kits/host/Window.h"
#include "kits/pack/GameMapInterface.h"
#include "kits/panel/RenderProxy.h"
#include "renderanim/RenderParams.h"
#include "text/Font.h"

using Math::Vector2f;
using Math::Vector3f;

namespace
{
constexpr MathPrim::PackedColour Black = 0xFF000000, White = 0xFFFFFFFF;
constexpr int CircleCorners = 32;

const std::array<Vector2f, CircleCorners>& GetCircle()
{
    static const std::array<Vector2f, CircleCorners> circle = [] {
        std::array<Vector2f, CircleCorners> corners;
        for (int i = 0; i < CircleCorners; ++i)
        {
            const float angle = Math::TwoPi * float(i) / CircleCorners;
            corners[size_t(i)] = {std::cos(angle), std::sin(angle)};
        }
        return corners;
    }();
    return circle;
}

/// The horizontal plane through the focus. For a flat view it is tilted towards the camera, so that rays
/// above the horizon still hit it.
MathPrim::Planef GetSeenGround(const MathPrim::Camera& camera, const Vector3f& focus)
{
    constexpr float steep = 0.6283185f; // 36 degrees
    const Math::Vector4f &right = camera.transform.row[0], &ahead = camera.transform.row[2];
    Vector3f normal{0, 1, 0};
    const float slope = std::hypot(ahead.x, ahead.z); // cosine of the angle to the ground
    if (slope > std::cos(steep))
    {
        const float below = std::acos(std::clamp(slope, 0.0f, 1.0f));
        const float turn = ahead.y > 0 ? -(below + steep) : below - steep;
        // about the axis to the right, which is level
        normal = normal * std::cos(turn) +
                 Math::Cross(Vector3f{right.x, right.y, right.z}, normal) * std::sin(turn);
    }
    MathPrim::Planef plane{normal, -Math::Dot(normal, focus), {}, {}};
    plane.UpdateCornerSelectors();
    return plane;
}

/// Keeps an edge of the footprint wide enough to be seen on the map.
void Spread(Vector3f& a, Vector3f& b)
{
    constexpr float least = 20; // world units
    const Vector3f across = a - b;
    const float width = Math::Length(across);
    if (width >= least || width <= 0)
    {
        return;
    }
    const Vector3f middle = (a + b) * 0.5f, half = across * (least / 2 / width);
    a = middle + half;
    b = middle - half;
}
}

MapPainter::MapPainter()
{
    mScene.SetProjectionMode(1);
}

void MapPainter::SetPlace(const MathPrim::Rect2f& rect, float aspect, Vector half,
                          const MapTransform& transform)
{
    mRect = rect;
    mHalf = half;
    mTransform = transform;
    mWidth = float(Plat::Window::GetWidth());
    mHeight = float(Plat::Window::GetHeight());
    mPixel = {1 / mWidth, 1 / mHeight};
    mScene.SetViewMatrix(
        Math::Matrix4f{{{2 * aspect, 0, 0, 0}, {0, -2, 0, 0}, {0, 0, 1, 0}, {-aspect, 1, 0, 1}}});
    const auto cut = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    mScene.SetScissor({cut(rect.xmin), cut(rect.xmax), cut(rect.ymin), cut(rect.ymax)});
}

void MapPainter::UseHudShader(bool isUsed)
{
    mImageShader.SetShaderName(isUsed ? "minimap_hud" : "rendersimple");
}

void MapPainter::Begin()
{
    static const Dictionary::Key flat = KeyOf("nodepth");
    mScene.Begin();
    MarkMap();
    sp::Device::Instance()->PushTechnique(flat);
}

void MapPainter::End()
{
    sp::Device::Instance()->PopTechnique();
    mScene.End();
}

/// Notes in the stencil where the map lies, however it is turned.
void MapPainter::MarkMap()
{
    static const Dictionary::Key clear = KeyOf("stencil_set_zero"), mark = KeyOf("stencil_set_one");
    {
        const sp::TechniqueScope technique(*sp::Device::Instance(), clear);
        AddBox(Vector{mRect.xmin, mRect.ymin} - mPixel, Vector{mRect.xmax, mRect.ymax} + mPixel, Black);
        Flush(sp::DrawTriangles);
    }
    const sp::TechniqueScope technique(*sp::Device::Instance(), mark);
    const Vector corners[] = {mTransform.Apply(-mHalf), mTransform.Apply({mHalf.x, -mHalf.y}),
                              mTransform.Apply(mHalf), mTransform.Apply({-mHalf.x, mHalf.y})};
    for (const int corner : {0, 1, 2, 0, 2, 3})
    {
        Add(corners[corner], Black);
    }
    Flush(sp::DrawTriangles);
}

void MapPainter::AddBox(Vector from, Vector to, Colour colour)
{
    const Vector right{to.x, from.y}, below{from.x, to.y};
    for (const Vector& corner : {from, right, below, below, right, to})
    {
        Add(corner, colour);
    }
}

void MapPainter::Flush(int primitive, sp::Texture* texture)
{
    if (!mVertices.empty())
    {
        sp::Device::Instance()->Draw(texture, primitive, mVertices.data(), int(mVertices.size()));
        mVertices.clear();
    }
}

/// To the border of the pixel that the place lies in.
MapPainter::Vector MapPainter::Snap(Vector place) const
{
    const auto snap = [](float value, float pixel) {
        return (std::round(value / pixel + 0.50001f) - 1) * pixel;
    };
    return {snap(place.x, mPixel.x), snap(place.y, mPixel.y)};
}

// The ground ------------------------------------------------------------------------------------------------

void MapPainter::DrawLayer(const MapLayer& layer, Vector ground)
{
    static const Dictionary::Key tex0 = KeyOf("tex0");
    sp::Device& device = *sp::Device::Instance();
    sp::SimpleShader& shader = layer.isImage ? mImageShader : mCellShader;
    RenderParams::SetTexture(tex0, shader.GetDataBuffer(), layer.texture.get());
    const float x = ground.x, y = ground.y;
    const MathPrim::Vertex northWest{-x, -y, 1, White, 0, 1}, northEast{x, -y, 1, White, 1, 1},
        southWest{-x, y, 1, White, 0, 0}, southEast{x, y, 1, White, 1, 0};
    const MathPrim::Vertex corners[] = {northWest, northEast, southWest, southWest, northEast, southEast};
    const sp::TransformScope turned(device, sp::ViewTransform);
    device.MulTransform(sp::ViewTransform, mTransform.ToMatrix());
    device.Draw(shader, sp::DrawTriangles, corners, int(std::size(corners)));
}

void MapPainter::DrawHighlight(const std::vector<MathPrim::Vertex>& vertices, Vector worldToMap,
                               const Inv::ResourceRef& texture)
{
    static const Dictionary::Key parameter = KeyOf("borderCodeTexture");
    sp::Device& device = *sp::Device::Instance();
    auto* data = texture.Data<RenderProxy::RPTexture>();
    RenderParams::SetTexture(parameter, mHighlightShader.GetDataBuffer(),
                             data ? data->GetDeviceTexture() : nullptr);
    const sp::TransformScope turned(device, sp::WorldTransform);
    device.MulTransform(sp::WorldTransform, mTransform.ToMatrix());
    device.MulTransform(sp::WorldTransform,
                        {{{worldToMap.x, 0, 0, 0}, {0, 0, 0, 0}, {0, worldToMap.y, 0, 0}, {0, 0, 1, 1}}});
    device.Draw(mHighlightShader, sp::DrawTriangles, vertices.data(), int(vertices.size()));
}

// Marks -----------------------------------------------------------------------------------------------------

void MapPainter::DrawLines(const std::vector<MapLine>& lines)
{
    for (const MapLine& line : lines)
    {
        Add(line.isOnMap ? mTransform.Apply(line.from) : line.from, line.colour);
        Add(line.isOnMap ? mTransform.Apply(line.to) : line.to, line.colour);
    }
    Flush(sp::DrawLines);
}

/// Corners: top left, top right, bottom left, bottom right. Sprites of one texture are drawn together.
void MapPainter::AddSprite(const MapSprite& sprite, const Vector (&corners)[4])
{
    auto* data = sprite.texture.Data<RenderProxy::RPTexture>();
    sp::Texture* texture = data ? data->GetDeviceTexture() : nullptr;
    if (!texture)
    {
        return;
    }
    if (texture != mTexture)
    {
        Flush(sp::DrawTriangles, mTexture);
        mTexture = texture;
    }
    float uv[4];
    data->GetUV(uv);
    for (const int corner : {0, 1, 2, 2, 1, 3})
    {
        mVertices.push_back({corners[corner].x, corners[corner].y, 1, sprite.colour,
                             uv[0] + (corner % 2 ? uv[2] : 0), uv[1] + (corner / 2 ? uv[3] : 0)});
    }
}

void MapPainter::DrawQuads(const std::vector<MapQuad>& quads)
{
    for (const MapQuad& quad : quads)
    {
        const Vector from = mTransform.Apply(quad.place) - quad.size * 0.5f, to = from + quad.size;
        AddSprite(quad, {from, {to.x, from.y}, {from.x, to.y}, to});
    }
    Flush(sp::DrawTriangles, std::exchange(mTexture, nullptr));
}

/// The corners lie on the ellipse around the size, so that a sprite is drawn larger than a quad.
void MapPainter::DrawSprites(const std::vector<MapSprite>& sprites)
{
    for (const MapSprite& sprite : sprites)
    {
        const Vector centre = mTransform.Apply(sprite.place);
        const auto corner = [&](int eighth) -> Vector {
            const float angle = sprite.angle + float(eighth) * Math::Pi / 4;
            return {centre.x + std::cos(angle) * sprite.size.x, centre.y - std::sin(angle) * sprite.size.y};
        };
        AddSprite(sprite, {corner(3), corner(1), corner(5), corner(7)});
    }
    Flush(sp::DrawTriangles, std::exchange(mTexture, nullptr));
}

/// The place is the top left corner. All borders lie below all points.
void MapPainter::DrawPoints(const std::vector<MapPoint>& points)
{
    const float side = std::max(mWidth * 0.003f, 2.0f); // pixels
    for (const bool isBorder : {true, false})
    {
        for (const MapPoint& point : points)
        {
            const Vector from = Snap(mTransform.Apply(point.place)), to = from + mPixel * (side * point.size);
            if (isBorder)
            {
                AddBox(from - mPixel, to + mPixel, Black);
            }
            else
            {
                AddBox(from, to, point.colour);
            }
        }
    }
    Flush(sp::DrawTriangles);
}

/// Triangles with the tip at the place.
void MapPainter::DrawIcons(const std::vector<MapIcon>& icons)
{
    const float width = std::max(mWidth * 0.004f, 2.0f), height = std::max(mWidth * 0.004f, 5.0f); // pixels
    for (const bool isOutline : {false, true})
    {
        for (const MapIcon& icon : icons)
        {
            const Vector tip = Snap(mTransform.Apply(icon.place));
            const Vector half{width * mPixel.x * icon.size, height * mPixel.y * icon.size};
            const Vector corners[] = {tip, tip + half, tip + Vector{-half.x, half.y}};
            for (int i = 0; i < 3; ++i)
            {
                Add(corners[i], isOutline ? Black : icon.colour);
                if (isOutline)
                {
                    Add(corners[(i + 1) % 3], Black);
                }
            }
        }
        Flush(isOutline ? sp::DrawLines : sp::DrawTriangles);
    }
}

void MapPainter::DrawCircles(const std::vector<MapCircle>& circles)
{
    static const Dictionary::Key insideMap = KeyOf("nodepth_stencil_test_one");
    if (circles.empty())
    {
        return;
    }
    const sp::TechniqueScope technique(*sp::Device::Instance(), insideMap);
    for (const MapCircle& circle : circles)
    {
        const Vector centre = Snap(circle.place), radius = GetRadius(circle);
        if (circle.isFilled)
        {
            AddDisc(centre, radius, circle.colour);
            Flush(sp::DrawTriangles);
        }
        else
        {
            AddRing(centre, radius, circle.colour);
        }
        if (circle.isOutlined)
        {
            const bool isAround = !circle.isFilled && circle.radius.x != 0 && circle.radius.y != 0;
            AddRing(centre, isAround ? radius + mPixel : radius, Black);
        }
        Flush(sp::DrawLines);
    }
}

MapPainter::Vector MapPainter::GetRadius(const MapCircle& circle) const
{
    if (circle.radius.x != 1)
    {
        return circle.radius;
    }
    // a dot
    return {std::max(mWidth * 0.002f, 2.0f) * mPixel.x,
            std::max(mHeight * 0.002f, 2.0f) * mPixel.y * circle.radius.y};
}

MapPainter::Vector MapPainter::GetCorner(Vector centre, Vector radius, int i) const
{
    const Vector& unit = GetCircle()[size_t(i % CircleCorners)];
    return mTransform.Apply(centre + Vector{unit.x * radius.x, unit.y * radius.y});
}

void MapPainter::AddDisc(Vector centre, Vector radius, Colour colour)
{
    for (int i = 0; i < CircleCorners; ++i)
    {
        Add(mTransform.Apply(centre), colour);
        Add(GetCorner(centre, radius, i), colour);
        Add(GetCorner(centre, radius, i + 1), colour);
    }
}

void MapPainter::AddRing(Vector centre, Vector radius, Colour colour)
{
    for (int i = 0; i < CircleCorners; ++i)
    {
        Add(GetCorner(centre, radius, i), colour);
        Add(GetCorner(centre, radius, i + 1), colour);
    }
}

void MapPainter::DrawFrame()
{
    const Vector corners[] = {-mHalf, {mHalf.x, -mHalf.y}, mHalf, {-mHalf.x, mHalf.y}};
    for (int i = 0; i < 4; ++i)
    {
        Add(mTransform.Apply(corners[i]), White);
        Add(mTransform.Apply(corners[(i + 1) % 4]), White);
    }
    Flush(sp::DrawLines);
}

void MapPainter::DrawView(MapCameraSource& source, Vector worldToMap)
{
    const MathPrim::Camera& camera = source.GetCamera();
    const MathPrim::Planef ground = GetSeenGround(camera, source.GetFocus());
    const MathPrim::Rect2f& view = camera.viewport;
    const Vector corners[] = {
        {view.xmin, view.ymax}, {view.xmax, view.ymax}, {view.xmin, view.ymin}, {view.xmax, view.ymin}};
    Vector3f seen[4];
    for (int i = 0; i < 4; ++i)
    {
        MathPrim::Rayf ray;
        camera.ScreenToRay(view, corners[i], camera.aspectBase, ray);
        if (!MathPrim::IntersectLinePlane(ray, ground, seen[i]))
        {
            seen[i] = ray.origin + ray.direction;
        }
    }
    Spread(seen[0], seen[1]);
    Spread(seen[2], seen[3]);
    for (const int corner : {0, 1, 3, 2, 0})
    {
        Add(mTransform.Apply({seen[corner].x * worldToMap.x, seen[corner].z * worldToMap.y}), White);
    }
    Flush(sp::DrawLineStrip);
}

void MapPainter::DrawTexts(const std::vector<MapText>& texts)
{
    if (texts.empty())
    {
        return;
    }
    Font::BeginRender();
    for (const MapText& text : texts)
    {
        const Vector place = mTransform.Apply(text.place);
        if (!text.text || place.x >= 1 || place.y >= 1)
        {
            continue;
        }
        TextLayoutStyle style;
        style.fontName = "Trebuchet MS Regular 16";
        style.positionBox = style.layoutBox = {place.x, 1, place.y, 1};
        style.textTop = style.textBottom = text.colour;
        Font::DrawLayout(text.text, style);
    }
    Font::EndRender();
}
