#pragma once

#include <memory>
#include <string>

#include "gamemap/MapLayers.h"
#include "gamemap/MapMarks.h"
#include "gamemap/MapTransform.h"
#include "kits/pack/GameMapInterface.h"

class MapPainter;
class SimTerrain;

/// A map of the match on the screen. The HUD places it, puts marks on it and has it drawn; the small map in
/// the corner and the large one are two of these. North is up until the map is turned. Main thread.
///
/// Map coordinates are fractions of the window, measured from the middle of the map's place, before the map
/// is moved, turned and scaled.
class GameMap final : public GameMapInterface
{
public:
    static constexpr float LeastZoom = 0.5f, GreatestZoom = 2.5f;

    /// scenario: path of its files without extension. The image of the ground lies beside them, with "_map"
    /// or "_mm" behind the name.
    explicit GameMap(std::string scenario);
    ~GameMap() override;

    bool UpdateLayerTextures() override;
    void Render() override;
    void SetScreenRect(const MathPrim::Rect2f& rect, float aspect) override;
    MathPrim::Rect2f GetScreenRect() override { return mScreenRect; }
    void LoadMapTexture(int cellsWide, int cellsHigh) override;
    void SetFrameVisible(bool isVisible) override { mIsFrameVisible = isVisible; }
    void SetCameraSource(MapCameraSource* source) override { mCameraSource = source; }
    void UseHudShader(bool isUsed) override;

    /// For places that are as wide as high in fractions of the window: shows them as squares.
    void SetAspectCorrect(bool isCorrected) override { mIsAspectCorrected = isCorrected; }
    float GetZoom() override { return mZoom; }
    void SetZoom(float zoom) override;
    float GetRotation() override { return mRotation; }
    void SetRotation(float radians) override;
    void GetPan(float& x, float& y) override;
    void SetPan(float x, float y) override;

    bool ScreenToMap(float& x, float& y) override;
    bool MapToScreen(float& x, float& y) override;

    /// The nearest place on the ground.
    void MapToWorld(const Math::Vector2f& point, Math::Vector3f& place) override;
    void WorldToMap(V place, float& x, float& y) override;

    void SetLowDetailImage(bool isLow) override { mIsLowDetail = isLow; }
    bool IsLowDetailImage() override { return mIsLowDetail; }

    // Things that the HUD wants to find again. The map only keeps the list.
    void AddTrackedItem(void* item) override;
    void RemoveTrackedItem(void* item) override;
    bool HasTrackedItem(void* item) override;

    /// For the ground in the world; this map keeps nothing of it.
    void UpdateFogOfWar(const FogGrid& grid, uint32_t visibleMask, uint32_t exploredMask) override;
    void DarkenOutside(bool likeUnknown) override;
    void RefreshTerrain() override {}

    uint32_t CreateLayer(int width, int height) override;
    void DestroyLayer(uint32_t key) override { mLayers.Remove(key); }

    void ClearPoints() override;
    void AddPoint(V place, C colour, float size) override;
    void AddPoint(V place, C colour) override { AddPoint(place, colour, 1); }
    void AddIcon(V place, C colour, float size) override;
    void PointsReserved() override {}

    void ClearSprites() override { mMarks.sprites.clear(); }
    void AddSprite(V place, const char* texture, float scale, float angle, CV colour) override;
    void SpritesReserved() override {}

    void ClearCircles() override { mMarks.circles.clear(); }
    void AddCircle(V place, float radius, C colour, bool isOutlined, bool isFilled,
                   bool inWorldUnits) override;
    void CirclesReserved() override {}

    void ClearLines() override { mMarks.lines.clear(); }
    void AddLine2D(const Math::Vector2f& a, const Math::Vector2f& b, C colour, bool isInWorld) override;
    void AddLine(V a, V b, C colour) override;
    void LinesReserved() override {}
    void ClearUnderlayLines() override { mMarks.underlayLines.clear(); }
    void AddUnderlayLine2D(const Math::Vector2f& a, const Math::Vector2f& b, C colour) override;
    void AddUnderlayLine(V a, V b, C colour) override;
    void UnderlayLinesReserved() override {}

    void SetHighlight(const std::vector<MapVertex>* vertices, float, const char* texture) override;
    void ClearHighlight() override { mHighlight = nullptr; }

    void ClearQuads() override { mMarks.quads.clear(); }
    void AddQuad(V place, const char* texture, CV colour) override;
    void QuadsReserved() override {}

    void ClearTexts() override { mMarks.texts.clear(); }
    void AddText(const char16_t* text, V place, C colour) override;
    void TextsReserved() override {}

    // Cells of the chosen layer. Whatever lies outside of it changes nothing.
    void SetLayerVisible(uint32_t key, bool isVisible) override;
    void SelectGrid(uint32_t key) override { mSelectedLayer = key; }
    void SetGridCell(uint32_t column, uint32_t row, CV colour) override;
    void FillGridRect(const MapGrid& source, const MathPrim::Rect2i& rect) override;
    void FillGrid(CV colour) override;
    void ResetGrid() override { mSelectedLayer = 0; }

private:
    void Measure(const SimTerrain& terrain);
    Math::Vector2f ToMap(V place) const { return {place.x * mWorldToMap.x, place.z * mWorldToMap.y}; }
    MapLayer* FindGrid();
    MapSprite MakeSprite(V place, const char* texture, CV colour) const;
    void UpdateTransform();

    std::string mScenario;
    MapLayers mLayers;
    MapMarks mMarks;
    std::unique_ptr<MapPainter> mPainter; // from the first frame on

    MathPrim::Rect2f mScreenRect{0, 0, 0, 0};
    float mAspect = 1;
    Math::Vector2f mHalf{0, 0}; // of the map's place
    MapTransform mTransform;
    float mZoom = 1, mRotation = 0;
    Math::Vector2f mPan{0, 0};
    Math::Vector2f mWorldToMap{0, 0}; // along x and z
    Math::Vector2f mProportion{1, 1}; // of the terrain: the shorter side has more than 1
    uint32_t mCellsWide = 0, mCellsHigh = 0;

    uint32_t mImage = 0, mLowDetailImage = 0; // keys of layers
    uint32_t mSelectedLayer = 0;
    bool mIsLowDetail = false, mIsFrameVisible = false, mIsAspectCorrected = false, mIsHudShaderUsed = false;
    MapCameraSource* mCameraSource = nullptr;
    const std::vector<MapVertex>* mHighlight = nullptr;
    Inv::ResourceRef mHighlightTexture;
    std::vector<void*> mTrackedItems;
};
