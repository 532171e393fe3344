#include "ui/DebugRenderProxyImp.h"

#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "kits/phrase/Localizer.h"
#include "text/Font.h"

namespace
{
using Math::Vector3f;
using MathPrim::PackedColour;
using MathPrim::Vertex;

constexpr size_t NameLength = 32;
constexpr int CircleParts = 16;
constexpr int LongestRun = 4095;      // vertices of a call
constexpr size_t LargestMesh = 15000; // vertices
constexpr const char* FontName = "DebugFixedFont";

void Append(std::vector<Vertex>& list, PackedColour colour, std::initializer_list<Vector3f> points)
{
    for (const Vector3f& p : points)
    {
        list.push_back({p.x, p.y, p.z, colour, 0, 0});
    }
}

/// As many whole shapes a call as it takes.
void Draw(int primitive, const std::vector<Vertex>& vertices, int verticesOfShape)
{
    const int run = LongestRun / verticesOfShape * verticesOfShape;
    for (int first = 0; first < int(vertices.size()); first += run)
    {
        sp::Device::Instance()->Draw(nullptr, primitive, vertices.data() + first,
                                     std::min(run, int(vertices.size()) - first));
    }
}

float CountLines(const std::string& text)
{
    return 1 + float(std::count(text.begin(), text.end(), '\n'));
}

TextLayoutStyle MakeTextStyle(PackedColour colour, TextVerticalAlign align, float x, float top, float bottom)
{
    TextLayoutStyle style;
    style.fontName = FontName;
    style.shadow = true;
    style.verticalAlign = align;
    style.positionBox = style.layoutBox = {x, 1, top, bottom};
    style.textTop = style.textBottom = colour;
    return style;
}

Math::Matrix4f ToMatrix4(const Math::Matrix43f& m)
{
    const Vector3f* rows = m.row;
    return {{{rows[0].x, rows[0].y, rows[0].z, 0},
             {rows[1].x, rows[1].y, rows[1].z, 0},
             {rows[2].x, rows[2].y, rows[2].z, 0},
             {rows[3].x, rows[3].y, rows[3].z, 1}}};
}
}

/// Everything that was recorded under one name.
struct DebugRenderProxyImp::DebugDisplay
{
    struct Shapes
    {
        std::vector<Vertex> points, lines, triangles;

        void Draw() const
        {
            ::Draw(sp::DrawPoints, points, 1);
            ::Draw(sp::DrawLines, lines, 2);
            ::Draw(sp::DrawTriangles, triangles, 3);
        }
    };
    struct Text
    {
        Vector3f position;
        std::string text;
        PackedColour colour;
    };
    struct DebugMesh
    {
        std::vector<Vertex> triangles;
        Math::Matrix4f transform;
    };

    bool shown = true, autoClear = true, global = false, alwaysInFront = false;
    Shapes world, flat;
    std::vector<DebugRender::Sphere> spheres;
    std::vector<Text> worldTexts, flatTexts;
    std::vector<DebugMesh> meshes;

    void Clear()
    {
        for (Shapes* shapes : {&world, &flat})
        {
            shapes->points.clear();
            shapes->lines.clear();
            shapes->triangles.clear();
        }
        spheres.clear();
        worldTexts.clear();
        flatTexts.clear();
        meshes.clear();
    }

    void Draw() const;
    void DrawSpheres() const;
    void DrawMeshes() const;
    void DrawWorldTexts() const;
    void DrawFlat() const;
};

DebugRenderProxyImp::DebugRenderProxyImp() = default;
DebugRenderProxyImp::~DebugRenderProxyImp() = default;

DebugRenderProxyImp::DebugDisplay& DebugRenderProxyImp::Get(N display)
{
    return mDisplays[std::string(display ? display : "").substr(0, NameLength)];
}

/// The first in the order of the map.
const DebugRenderProxyImp::DebugDisplay* DebugRenderProxyImp::Find(N display) const
{
    const std::string name = std::string(display ? display : "").substr(0, NameLength);
    for (const auto& [key, recorded] : mDisplays)
    {
        if (display && StrEqualNoCase(key, name))
        {
            return &recorded;
        }
    }
    return nullptr;
}

void DebugRenderProxyImp::Display()
{
    if (!sp::Device::Instance())
    {
        return;
    }
    for (const auto& [name, recorded] : mDisplays)
    {
        if (recorded.shown)
        {
            recorded.Draw();
        }
    }
}

void DebugRenderProxyImp::DebugDisplay::Draw() const
{
    const sp::OptionScope inFront(*sp::Device::Instance(), KeyOf("nodepth"), KeyOf("on"), alwaysInFront);
    world.Draw();
    DrawSpheres();
    DrawMeshes();
    DrawWorldTexts();
    DrawFlat();
}

/// A disc that faces the camera.
void DebugRenderProxyImp::DebugDisplay::DrawSpheres() const
{
    const Math::Matrix4f view = sp::Device::Instance()->GetTransform(sp::ViewTransform);
    const Vector3f right{view.row[0].x, view.row[1].x, view.row[2].x};
    const Vector3f up{view.row[0].y, view.row[1].y, view.row[2].y};
    std::vector<Vertex> discs;
    for (const DebugRender::Sphere& sphere : spheres)
    {
        const auto rim = [&](int part) {
            const float angle = Math::TwoPi * float(part) / CircleParts;
            return sphere.centre + (up * std::cos(angle) + right * std::sin(angle)) * sphere.radius;
        };
        for (int i = 0; i < CircleParts; ++i)
        {
            Append(discs, sphere.colour, {sphere.centre, rim(i), rim(i + 1)});
        }
    }
    ::Draw(sp::DrawTriangles, discs, 3 * CircleParts);
}

void DebugRenderProxyImp::DebugDisplay::DrawMeshes() const
{
    sp::Device& device = *sp::Device::Instance();
    const sp::OptionScope wireframe(device, KeyOf("wireframe"), KeyOf("on"));
    for (const DebugMesh& mesh : meshes)
    {
        const sp::TransformScope place(device, sp::WorldTransform);
        device.MulTransform(sp::WorldTransform, mesh.transform);
        device.Draw(nullptr, sp::DrawTriangles, mesh.triangles.data(), int(mesh.triangles.size()));
    }
}

void DebugRenderProxyImp::DebugDisplay::DrawWorldTexts() const
{
    if (worldTexts.empty())
    {
        return;
    }
    const sp::Device& device = *sp::Device::Instance();
    const Math::Matrix4f view = device.GetTransform(sp::ViewTransform),
                         projection = device.GetTransform(sp::ProjectionTransform);
    Font::BeginRender();
    const float height = Font::GetFontHeight(FontName); // of the viewport, which may be a part of the screen
    for (const Text& text : worldTexts)
    {
        const Math::Vector4f seen =
            Math::Vector4f{text.position.x, text.position.y, text.position.z, 1} * view;
        const Math::Vector4f clip = seen * projection;
        const float x = (clip.x / clip.w + 1) / 2, y = (1 - clip.y / clip.w) / 2;
        const float bottom = y + CountLines(text.text) * height;
        if (seen.z > 0 && x <= 1 && y <= 1 && bottom >= 0)
        {
            Font::DrawLayout(Localizer::String2LocString(text.text),
                             MakeTextStyle(text.colour, TextVerticalAlign::Bottom, x, y, bottom));
        }
    }
    Font::EndRender();
}

void DebugRenderProxyImp::DebugDisplay::DrawFlat() const
{
    {
        const sp::FlatScope matrices(*sp::Device::Instance());
        flat.Draw();
    }
    if (flatTexts.empty())
    {
        return;
    }
    Font::BeginRender();
    const float height = Font::GetFontHeight(FontName);
    for (const Text& text : flatTexts)
    {
        const float top = text.position.y - height / 2, bottom = top + CountLines(text.text) * height;
        if (text.position.x <= 1)
        {
            Font::DrawLayout(
                Localizer::String2LocString(text.text),
                MakeTextStyle(text.colour, TextVerticalAlign::Centre, text.position.x, top, bottom));
        }
    }
    Font::EndRender();
}

void DebugRenderProxyImp::AutoClear()
{
    for (auto& [name, recorded] : mDisplays)
    {
        if (recorded.autoClear && !recorded.global)
        {
            recorded.Clear();
        }
    }
}

void DebugRenderProxyImp::AutoClearGlobal()
{
    for (auto& [name, recorded] : mDisplays)
    {
        if (recorded.autoClear && recorded.global)
        {
            recorded.Clear();
        }
    }
}

void DebugRenderProxyImp::GetDisplayNames(std::vector<std::string>& names)
{
    names.clear();
    for (const auto& [name, recorded] : mDisplays)
    {
        names.push_back(name);
    }
}

void DebugRenderProxyImp::SetDisplay(N display, bool shown)
{
    Get(display).shown = shown;
}

bool DebugRenderProxyImp::GetDisplay(N display)
{
    const DebugDisplay* recorded = Find(display);
    return recorded && recorded->shown;
}

void DebugRenderProxyImp::SetAutoClear(N display, bool autoClear)
{
    Get(display).autoClear = autoClear;
}

bool DebugRenderProxyImp::GetAutoClear(N display)
{
    const DebugDisplay* recorded = Find(display);
    return recorded && recorded->autoClear;
}

void DebugRenderProxyImp::SetAlwaysInFront(N display, bool inFront)
{
    Get(display).alwaysInFront = inFront;
}

bool DebugRenderProxyImp::GetAlwaysInFront(N display)
{
    const DebugDisplay* recorded = Find(display);
    return recorded && recorded->alwaysInFront;
}

void DebugRenderProxyImp::SetGlobal(N display, bool global)
{
    Get(display).global = global;
}

bool DebugRenderProxyImp::GetGlobal(N display)
{
    const DebugDisplay* recorded = Find(display);
    return recorded && recorded->global;
}

void DebugRenderProxyImp::Clear(N display)
{
    const std::string name = std::string(display ? display : "").substr(0, NameLength);
    for (auto& [key, recorded] : mDisplays)
    {
        if (display && StrEqualNoCase(key, name))
        {
            recorded.Clear();
        }
    }
}

float DebugRenderProxyImp::GetTextHeight()
{
    return Font::GetFontHeight(FontName);
}

float DebugRenderProxyImp::GetTextWidth(const char* text)
{
    const TextLayoutStyle style = MakeTextStyle(0, TextVerticalAlign::Top, 0, 0, 1);
    const MathPrim::Rect2f bounds =
        Font::LayoutText(Localizer::String2LocString(text ? text : "null"), style);
    return bounds.xmax - bounds.xmin;
}

/// A square seen from both sides, on the plane normal * p + distance = 0.
void DebugRenderProxyImp::DrawPlane(const DebugRender::Plane& plane, N display)
{
    const Math::Matrix3f basis = Matrix3::FromDirection(plane.direction);
    const auto corner = [&](float x, float y) {
        const Vector3f local = Vector3f{x * plane.half, y * plane.half, -plane.distance} * basis;
        const Math::Matrix43f& t = plane.transform;
        return local.x * t.row[0] + local.y * t.row[1] + local.z * t.row[2] + t.row[3];
    };
    const Vector3f a = corner(-1, 1), b = corner(1, 1), c = corner(1, -1), d = corner(-1, -1);
    std::vector<Vertex>& triangles = Get(display).world.triangles;
    Append(triangles, plane.first, {a, b, c, a, c, d});
    Append(triangles, plane.second, {a, c, b, a, d, c});
}

void DebugRenderProxyImp::DrawMesh(const DebugRender::Mesh& mesh, N display)
{
    if (!mesh.vertices || !mesh.indices)
    {
        return;
    }
    DebugDisplay::DebugMesh copy{{}, ToMatrix4(mesh.transform)};
    const std::vector<uint16_t>& indices = *mesh.indices;
    for (size_t i = 0; i + 2 < std::min(indices.size(), LargestMesh); i += 3)
    {
        if (std::max({indices[i], indices[i + 1], indices[i + 2]}) < mesh.vertices->size())
        {
            Append(copy.triangles, mesh.colour,
                   {(*mesh.vertices)[indices[i]], (*mesh.vertices)[indices[i + 1]],
                    (*mesh.vertices)[indices[i + 2]]});
        }
    }
    Get(display).meshes.push_back(std::move(copy));
}

void DebugRenderProxyImp::DrawText3D(const DebugRender::Text3D& text, N display)
{
    Get(display).worldTexts.push_back({text.position, text.text ? text.text : "null", text.colour});
}

void DebugRenderProxyImp::DrawText2D(const DebugRender::Text2D& text, N display)
{
    Get(display).flatTexts.push_back({{text.x, text.y, 0}, text.text ? text.text : "null", text.colour});
}

void DebugRenderProxyImp::DrawSphere(const DebugRender::Sphere& sphere, N display)
{
    Get(display).spheres.push_back(sphere);
}

void DebugRenderProxyImp::DrawCircle(const DebugRender::Circle& circle, N display)
{
    const Vector3f axis = Math::Normalize(circle.axis);
    Vector3f first = Math::Cross(axis, {0, 1, 0});
    if (Math::LengthSquared(first) < 1e-6f)
    {
        first = Math::Cross(axis, {1, 0, 0});
    }
    first = Math::Normalize(first) * circle.radius;
    const Vector3f second = Math::Cross(axis, first);
    const auto at = [&](int part) {
        const float angle = Math::TwoPi * float(part) / CircleParts;
        return circle.centre + first * std::cos(angle) + second * std::sin(angle);
    };
    for (int i = 0; i < CircleParts; ++i)
    {
        Append(Get(display).world.lines, circle.colour, {at(i), at(i + 1)});
    }
}

void DebugRenderProxyImp::DrawHorizontalCircle(const DebugRender::HorizontalCircle& circle, N display)
{
    DrawCircle({circle.centre, {0, 1, 0}, circle.radius, circle.colour}, display);
}

void DebugRenderProxyImp::DrawBox(const DebugRender::Cube& box, N display)
{
    static constexpr int Edges[] = {0, 1, 0, 3, 2, 1, 2, 3, 4, 5, 4, 7, 6, 5, 6, 7, 0, 4, 1, 5, 2, 6, 3, 7};
    static constexpr int Faces[] = {0, 2, 1, 0, 3, 2, 1, 2, 6, 1, 6, 5, 7, 6, 2, 7, 2, 3,
                                    0, 5, 4, 0, 1, 5, 7, 5, 6, 7, 4, 5, 7, 3, 0, 7, 0, 4};
    DebugDisplay::Shapes& shapes = Get(display).world;
    const std::span<const int> corners =
        box.filled ? std::span<const int>(Faces) : std::span<const int>(Edges);
    for (const int corner : corners)
    {
        Append(box.filled ? shapes.triangles : shapes.lines, box.colour, {box.corners[corner]});
    }
}

void DebugRenderProxyImp::DrawTriangle(const DebugRender::Tri& triangle, N display)
{
    Append(Get(display).world.triangles, triangle.colour, {triangle.a, triangle.b, triangle.c});
}

void DebugRenderProxyImp::DrawLine(const DebugRender::Line& line, N display)
{
    Append(Get(display).world.lines, line.colour, {line.from, line.to});
}

void DebugRenderProxyImp::DrawPoint(const DebugRender::Point& point, N display)
{
    Append(Get(display).world.points, point.colour, {point.position});
}

void DebugRenderProxyImp::DrawCircle2D(const DebugRender::Circle2D& circle, N display)
{
    const auto at = [&](int part) {
        const float angle = Math::TwoPi * float(part) / CircleParts;
        return Vector3f{circle.x + circle.rx * std::sin(angle), circle.y + circle.ry * std::cos(angle), 1};
    };
    for (int i = 0; i < CircleParts; ++i)
    {
        Append(Get(display).flat.lines, circle.colour, {at(i), at(i + 1)});
    }
}

void DebugRenderProxyImp::DrawRect2D(const DebugRender::Rect2D& r, N display)
{
    const Vector3f a{r.x0, r.y0, 1}, b{r.x1, r.y0, 1}, c{r.x0, r.y1, 1}, d{r.x1, r.y1, 1};
    Append(Get(display).flat.lines, r.colour, {a, b, a, c, b, d, c, d});
}

void DebugRenderProxyImp::DrawTriangle2D(const DebugRender::Tri2D& t, N display)
{
    Append(Get(display).flat.triangles, t.colour, {{t.x0, t.y0, 1}, {t.x1, t.y1, 1}, {t.x2, t.y2, 1}});
}

void DebugRenderProxyImp::DrawLine2D(const DebugRender::Line2D& line, N display)
{
    Append(Get(display).flat.lines, line.colour, {{line.x0, line.y0, 1}, {line.x1, line.y1, 1}});
}

void DebugRenderProxyImp::DrawPoint2D(const DebugRender::Point2D& point, N display)
{
    Append(Get(display).flat.points, point.colour, {{point.x, point.y, 1}});
}
