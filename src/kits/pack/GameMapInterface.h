#pragma once

#include <cstdint>
#include <vector>

#include "kits/calc/Camera.h"
#include "kits/calc/Types.h"

/// The view that a map marks.
class MapCameraSource
{
public:
    virtual ~MapCameraSource() = default;
    virtual const MathPrim::Camera& GetCamera() = 0;
    virtual Math::Vector3f GetFocus() = 0;
};

using MapVertex = MathPrim::Vertex;

struct FogGrid
{
    const uint32_t* cells;
    int width, height;
};

struct MapGrid
{
    const uint32_t* values;
    int stride;
};

/// A map on the screen with what the HUD draws on it. Marks of each kind stay until they are cleared.
/// 3D points are places in the world, 2D points lie on the map or on the screen.
class GameMapInterface
{
public:
    using V = const Math::Vector3f&;
    using C = const MathPrim::PackedColour&;
    using CV = MathPrim::PackedColour;

    virtual ~GameMapInterface() = default;

    virtual bool UpdateLayerTextures() = 0;
    virtual void Render() = 0;
    virtual void SetScreenRect(const MathPrim::Rect2f&, float aspect) = 0;
    virtual MathPrim::Rect2f GetScreenRect() = 0;
    virtual void LoadMapTexture(int cellsWide, int cellsHigh) = 0;
    virtual void SetFrameVisible(bool) = 0;
    virtual void SetCameraSource(MapCameraSource*) = 0;
    virtual void UseHudShader(bool) = 0;
    virtual void SetAspectCorrect(bool) = 0;
    virtual float GetZoom() = 0;
    virtual void SetZoom(float) = 0;
    virtual float GetRotation() = 0;
    virtual void SetRotation(float) = 0;
    virtual void GetPan(float&, float&) = 0;
    virtual void SetPan(float, float) = 0;

    /// In place; false outside the map.
    virtual bool ScreenToMap(float&, float&) = 0;
    virtual bool MapToScreen(float&, float&) = 0;
    virtual void MapToWorld(const Math::Vector2f&, Math::Vector3f&) = 0;
    virtual void WorldToMap(V, float&, float&) = 0;

    virtual void SetLowDetailImage(bool) = 0;
    virtual bool IsLowDetailImage() = 0;
    virtual void AddTrackedItem(void*) = 0;
    virtual void RemoveTrackedItem(void*) = 0;
    virtual bool HasTrackedItem(void*) = 0;
    virtual void UpdateFogOfWar(const FogGrid&, uint32_t visibleMask, uint32_t exploredMask) = 0;
    /// The land beyond the border gets as dark as explored land out of sight, or as unknown land.
    virtual void DarkenOutside(bool likeUnknown) = 0;
    virtual void RefreshTerrain() = 0;
    virtual uint32_t CreateLayer(int width, int height) = 0;
    virtual void DestroyLayer(uint32_t) = 0;

    virtual void ClearPoints() = 0;
    virtual void AddPoint(V, C, float size) = 0;
    virtual void AddPoint(V, C) = 0;
    virtual void AddIcon(V, C, float size) = 0;
    virtual void PointsReserved() = 0;

    virtual void ClearSprites() = 0;
    virtual void AddSprite(V, const char* texture, float scale, float angle, CV) = 0;
    virtual void SpritesReserved() = 0;

    virtual void ClearCircles() = 0;
    virtual void AddCircle(V, float radius, C, bool outlined, bool filled, bool worldUnits) = 0;
    virtual void CirclesReserved() = 0;

    virtual void ClearLines() = 0;
    virtual void AddLine2D(const Math::Vector2f&, const Math::Vector2f&, C, bool worldXZ) = 0;
    virtual void AddLine(V, V, C) = 0;
    virtual void LinesReserved() = 0;
    virtual void ClearUnderlayLines() = 0;
    virtual void AddUnderlayLine2D(const Math::Vector2f&, const Math::Vector2f&, C) = 0;
    virtual void AddUnderlayLine(V, V, C) = 0;
    virtual void UnderlayLinesReserved() = 0;

    virtual void SetHighlight(const std::vector<MapVertex>*, float, const char* texture) = 0;
    virtual void ClearHighlight() = 0;

    virtual void ClearQuads() = 0;
    virtual void AddQuad(V, const char* texture, CV) = 0;
    virtual void QuadsReserved() = 0;

    /// The caller keeps the text alive until it is cleared.
    virtual void ClearTexts() = 0;
    virtual void AddText(const char16_t*, V, C) = 0;
    virtual void TextsReserved() = 0;

    virtual void SetLayerVisible(uint32_t, bool) = 0;
    virtual void SelectGrid(uint32_t) = 0;
    virtual void SetGridCell(uint32_t column, uint32_t row, CV) = 0;
    virtual void FillGridRect(const MapGrid&, const MathPrim::Rect2i&) = 0;
    virtual void FillGrid(CV) = 0;
    virtual void ResetGrid() = 0;
};
