#pragma once

#include <vector>

#include "gamemap/MapMarks.h"
#include "gamemap/MapTransform.h"
#include "kits/draw/Scene.h"
#include "kits/draw/Shader.h"
#include "kits/draw/Texture.h"

class MapCameraSource;
struct MapLayer;

/// Draws a map, step by step. Marks of a kind go to the device together, but for circles.
class MapPainter
{
public:
    using Colour = MathPrim::PackedColour;
    using Vector = Math::Vector2f;

    MapPainter();

    /// Where everything lies: the window's part for the map, half of the map's size, and how it is turned.
    void SetPlace(const MathPrim::Rect2f& rect, float aspect, Vector half, const MapTransform& transform);

    /// Otherwise the image of the ground is drawn like any other.
    void UseHudShader(bool isUsed);

    void Begin();
    void End();

    /// ground: half of its width and length on the map.
    void DrawLayer(const MapLayer& layer, Vector ground);

    /// worldToMap: along x and z.
    void DrawHighlight(const std::vector<MathPrim::Vertex>& vertices, Vector worldToMap,
                       const Inv::ResourceRef& texture);
    void DrawLines(const std::vector<MapLine>& lines);
    void DrawQuads(const std::vector<MapQuad>& quads);
    void DrawPoints(const std::vector<MapPoint>& points);
    void DrawIcons(const std::vector<MapIcon>& icons);
    void DrawCircles(const std::vector<MapCircle>& circles);
    void DrawFrame();

    /// The ground that the camera sees.
    void DrawView(MapCameraSource& camera, Vector worldToMap);
    void DrawTexts(const std::vector<MapText>& texts);
    void DrawSprites(const std::vector<MapSprite>& sprites);

private:
    void MarkMap();
    void Add(Vector place, Colour colour) { mVertices.push_back({place.x, place.y, 0, colour, 0, 0}); }
    void AddBox(Vector from, Vector to, Colour colour);
    void AddSprite(const MapSprite& sprite, const Vector (&corners)[4]);
    void Flush(int primitive, sp::Texture* texture = nullptr);
    Vector Snap(Vector place) const;
    Vector GetRadius(const MapCircle& circle) const;
    Vector GetCorner(Vector centre, Vector radius, int i) const;
    void AddDisc(Vector centre, Vector radius, Colour colour);
    void AddRing(Vector centre, Vector radius, Colour colour);

    sp::Scene mScene;
    sp::SimpleShader mImageShader{"rendersimple"}, mCellShader{"minimap_hud_multiplicative"},
        mHighlightShader{"territory"};
    MathPrim::Rect2f mRect{0, 0, 0, 0};
    Vector mHalf{0, 0};
    MapTransform mTransform;
    Vector mPixel{0, 0};                     // as a share of the window
    float mWidth = 0, mHeight = 0;           // of the window, in pixels
    std::vector<MathPrim::Vertex> mVertices; // not yet drawn; keeps its room
    sp::Texture* mTexture = nullptr;         // of sprites that are not yet drawn
};
