#include "gamemap/GameMap.h"

#include <algorithm>
#include <cmath>

#include "gamemap/MapPainter.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Window.h"
#include "kits/panel/ScreenManager.h"
#include "kits/world/World.h"
#include "renderanim/texture/TextureBuilder.h"
#include "scene/FogOfWar.h"

using Math::Vector2f;

namespace
{
constexpr uint32_t Channel = dbChannel("ART");

const SimTerrain* FindTerrain()
{
    const World* world = World::Current();
    return world ? world->GetTerrain() : nullptr;
}

const SimTerrain* GetTerrain()
{
    const SimTerrain* terrain = FindTerrain();
    if (!terrain)
    {
        dbWarningfAux(Channel, World::Current() ? "Terrain does not exist" : "World does not exist");
    }
    return terrain;
}

/// The ground at a glance: at most so many pixels along a side.
std::unique_ptr<sp::Texture> MakeLowDetailImage(sp::Texture& image)
{
    constexpr float longest = 32;
    const std::unique_ptr<ColourImage> pixels = TextureBuilder::ReadMipLevel(&image, 0);
    if (!pixels || pixels->count == 0)
    {
        return nullptr;
    }
    const float scale = longest / float(std::max(pixels->width, pixels->height));
    ColourImage small(std::max(uint32_t(float(pixels->width) * scale), 1u),
                      std::max(uint32_t(float(pixels->height) * scale), 1u));
    Image::Rescale(small, *pixels);
    return std::unique_ptr<sp::Texture>(TextureBuilder::CreateFromImage(small));
}
}

GameMap::GameMap(std::string scenario) : mScenario(std::move(scenario)) {}

GameMap::~GameMap() = default;

// Place and ground ------------------------------------------------------------------------------------------

void GameMap::SetScreenRect(const MathPrim::Rect2f& rect, float aspect)
{
    mScreenRect = rect;
    mAspect = aspect;
    if (rect.xmin < 0 || rect.xmax > 1 || rect.ymin < 0 || rect.ymax > 1)
    {
        dbWarningfAux(Channel,
                      "Minimap or tactical map is off screen [%f,%f,%f,%f] to [0,0,1,1].  Please adjust "
                      "widget to be on screen to prevent distortion.",
                      rect.xmin, rect.ymin, rect.xmax, rect.ymax);
    }
    mHalf = {(rect.xmax - rect.xmin) / 2, (rect.ymax - rect.ymin) / 2};
    if (const SimTerrain* terrain = GetTerrain())
    {
        Measure(*terrain);
    }
    UpdateTransform();
}

/// The longer side of the playable ground reaches from edge to edge, and the other keeps its proportion.
void GameMap::Measure(const SimTerrain& terrain)
{
    const float width = float(terrain.GetMapSizeX()), length = float(terrain.GetMapSizeZ());
    const float longest = std::max(width, length);
    if (!(width > 0) || !(length > 0))
    {
        return;
    }
    mProportion = {longest / width, longest / length};
    mWorldToMap = {2 * mHalf.x / longest, -2 * mHalf.y / longest};
}

void GameMap::LoadMapTexture(int cellsWide, int cellsHigh)
{
    mCellsWide = uint32_t(std::max(cellsWide, 0));
    mCellsHigh = uint32_t(std::max(cellsHigh, 0));
    mLayers.Clear();
    mImage = mLowDetailImage = 0;
    const SimTerrain* terrain = GetTerrain();
    if (!terrain)
    {
        return;
    }
    if (FoWTexture* fog = FoWTexture::Get(); fog && mCellsWide > 0)
    {
        fog->Resize(mCellsWide, mCellsHigh, float(terrain->GetMapSizeX()) / float(mCellsWide));
    }
    Measure(*terrain);

    std::unique_ptr<sp::Texture> image;
    try
    {
        for (const char* ending : {"_map", "_mm"})
        {
            if (!image)
            {
                image.reset(ra::LoadTexture((mScenario + ending).c_str(), ra::LoadAsStored));
            }
        }
    }
    catch (const std::runtime_error& error)
    {
        dbWarningfAux(Channel, "%s", error.what());
    }
    if (!image)
    {
        dbWarningfAux(Channel,
                      "No in game map texture for %s.  Please add an image with _map or _mm extension.",
                      mScenario);
        return;
    }
    std::unique_ptr<sp::Texture> lowDetail = MakeLowDetailImage(*image);
    mImage = mLayers.AddImage(std::move(image));
    mLowDetailImage = mLayers.AddImage(std::move(lowDetail));
}

void GameMap::UseHudShader(bool isUsed)
{
    mIsHudShaderUsed = isUsed;
}

void GameMap::SetZoom(float zoom)
{
    mZoom = std::clamp(zoom, LeastZoom, GreatestZoom);
    UpdateTransform();
}

void GameMap::SetRotation(float radians)
{
    mRotation = radians;
    UpdateTransform();
}

void GameMap::GetPan(float& x, float& y)
{
    x = mPan.x;
    y = mPan.y;
}

void GameMap::SetPan(float x, float y)
{
    mPan = {std::clamp(x, -mHalf.x, mHalf.x), std::clamp(y, -mHalf.y, mHalf.y)};
    UpdateTransform();
}

void GameMap::UpdateTransform()
{
    Vector2f scale{mZoom, mZoom};
    if (mIsAspectCorrected)
    {
        const float aspect = Plat::Window::GetAspectRatio();
        if (aspect > 1)
        {
            scale.x /= aspect;
        }
        else
        {
            scale.y *= aspect;
        }
    }
    const Vector2f centre{(mScreenRect.xmin + mScreenRect.xmax) / 2,
                          (mScreenRect.ymin + mScreenRect.ymax) / 2};
    mTransform = MapTransform::Make(mPan, mRotation, scale, centre);
}

bool GameMap::ScreenToMap(float& x, float& y)
{
    constexpr float rounding = 1e-5f; // the border belongs to the map
    const Vector2f place = mTransform.Revert({x, y});
    x = place.x;
    y = place.y;
    return std::fabs(x) <= mHalf.x + rounding && std::fabs(y) <= mHalf.y + rounding;
}

bool GameMap::MapToScreen(float& x, float& y)
{
    const Vector2f place = mTransform.Apply({x, y});
    x = place.x;
    y = place.y;
    return true;
}

void GameMap::MapToWorld(const Vector2f& point, Math::Vector3f& place)
{
    place.x = mWorldToMap.x != 0 ? point.x / mWorldToMap.x : 0;
    place.z = mWorldToMap.y != 0 ? point.y / mWorldToMap.y : 0;
    if (const SimTerrain* terrain = FindTerrain())
    {
        constexpr float margin = 0.5f; // the border itself has no height
        const float x = std::max(float(terrain->GetMapSizeX()) / 2 - margin, 0.0f);
        const float z = std::max(float(terrain->GetMapSizeZ()) / 2 - margin, 0.0f);
        place.x = std::clamp(place.x, -x, x);
        place.z = std::clamp(place.z, -z, z);
        place.y = terrain->GetSurfaceHeightAt(place.x, place.z);
    }
}

void GameMap::WorldToMap(V place, float& x, float& y)
{
    const Vector2f onMap = ToMap(place);
    x = onMap.x;
    y = onMap.y;
}

void GameMap::UpdateFogOfWar(const FogGrid& grid, uint32_t visibleMask, uint32_t exploredMask)
{
    if (FoWTexture* fog = FoWTexture::Get(); fog && grid.cells && grid.width > 0 && grid.height > 0)
    {
        fog->Update(grid.cells, uint32_t(grid.width), uint32_t(grid.height), visibleMask, exploredMask);
    }
}

void GameMap::DarkenOutside(bool likeUnknown)
{
    FogOfWarSettings& settings = FogOfWarSettings::Get();
    settings.outside = likeUnknown ? settings.unknown : settings.visited;
}

// Things ----------------------------------------------------------------------------------------------------

void GameMap::AddTrackedItem(void* item)
{
    RemoveTrackedItem(item);
    mTrackedItems.push_back(item);
}

void GameMap::RemoveTrackedItem(void* item)
{
    std::erase(mTrackedItems, item);
}

bool GameMap::HasTrackedItem(void* item)
{
    return std::ranges::find(mTrackedItems, item) != mTrackedItems.end();
}

// Marks -----------------------------------------------------------------------------------------------------

void GameMap::ClearPoints()
{
    mMarks.points.clear();
    mMarks.icons.clear();
}

void GameMap::AddPoint(V place, C colour, float size)
{
    mMarks.points.push_back({ToMap(place), colour, size});
}

void GameMap::AddIcon(V place, C colour, float size)
{
    mMarks.icons.push_back({ToMap(place), colour, size});
}

void GameMap::AddCircle(V place, float radius, C colour, bool isOutlined, bool isFilled, bool inWorldUnits)
{
    const Vector2f size = inWorldUnits
                              ? Vector2f{std::fabs(radius * mWorldToMap.x), std::fabs(radius * mWorldToMap.y)}
                              : Vector2f{radius, radius};
    mMarks.circles.push_back({ToMap(place), size, colour, isOutlined, isFilled});
}

void GameMap::AddLine2D(const Vector2f& a, const Vector2f& b, C colour, bool isInWorld)
{
    if (isInWorld)
    {
        AddLine({a.x, 0, a.y}, {b.x, 0, b.y}, colour);
    }
    else
    {
        mMarks.lines.push_back({a, b, false, colour});
    }
}

void GameMap::AddLine(V a, V b, C colour)
{
    mMarks.lines.push_back({ToMap(a), ToMap(b), true, colour});
}

void GameMap::AddUnderlayLine2D(const Vector2f& a, const Vector2f& b, C colour)
{
    mMarks.underlayLines.push_back({a, b, false, colour});
}

void GameMap::AddUnderlayLine(V a, V b, C colour)
{
    mMarks.underlayLines.push_back({ToMap(a), ToMap(b), true, colour});
}

void GameMap::AddText(const char16_t* text, V place, C colour)
{
    mMarks.texts.push_back({text, ToMap(place), colour});
}

/// The size is that of the texture in pixels; 0 until it is loaded.
MapSprite GameMap::MakeSprite(V place, const char* texture, CV colour) const
{
    RenderProxy* proxy = UI::ScreenManager::i()->GetRenderProxy();
    MapSprite sprite{ToMap(place), {0, 0}, 0, {}, colour};
    if (proxy)
    {
        sprite.texture = proxy->GetTextureIfNamed(texture);
    }
    if (auto* data = sprite.texture.Data<RenderProxy::RPTexture>(); data && data->GetDeviceTexture())
    {
        int width = 0, height = 0;
        data->GetSize(width, height);
        sprite.size = {float(width), float(height)};
    }
    return sprite;
}

void GameMap::AddQuad(V place, const char* texture, CV colour)
{
    MapQuad quad = MakeSprite(place, texture, colour);
    quad.size = {std::max(quad.size.x - 1, 0.0f) / float(Plat::Window::GetWidth()),
                 std::max(quad.size.y - 1, 0.0f) / float(Plat::Window::GetHeight())};
    mMarks.quads.push_back(std::move(quad));
}

void GameMap::AddSprite(V place, const char* texture, float scale, float angle, CV colour)
{
    MapSprite sprite = MakeSprite(place, texture, colour);
    sprite.size = {sprite.size.x / float(Plat::Window::GetWidth()) * scale,
                   sprite.size.y / float(Plat::Window::GetHeight()) * scale};
    sprite.angle = angle;
    mMarks.sprites.push_back(std::move(sprite));
}

void GameMap::SetHighlight(const std::vector<MapVertex>* vertices, float, const char* texture)
{
    mHighlight = vertices;
    RenderProxy* proxy = UI::ScreenManager::i()->GetRenderProxy();
    mHighlightTexture = proxy ? proxy->GetTextureIfNamed(texture) : Inv::ResourceRef();
}

// Cells -----------------------------------------------------------------------------------------------------

bool GameMap::UpdateLayerTextures()
{
    mLayers.UpdateTextures();
    return false;
}

uint32_t GameMap::CreateLayer(int width, int height)
{
    constexpr int most = sp::Texture::MaxSide;
    return mLayers.AddCells(width > 0 ? uint32_t(std::min(width, most)) : mCellsWide,
                            height > 0 ? uint32_t(std::min(height, most)) : mCellsHigh);
}

void GameMap::SetLayerVisible(uint32_t key, bool isVisible)
{
    if (MapLayer* layer = mLayers.Find(key))
    {
        layer->isVisible = isVisible;
    }
}

/// The cells about to be changed.
MapLayer* GameMap::FindGrid()
{
    MapLayer* layer = mLayers.Find(mSelectedLayer);
    if (!layer || !layer->cells)
    {
        return nullptr;
    }
    layer->isChanged = true;
    return layer;
}

void GameMap::SetGridCell(uint32_t column, uint32_t row, CV colour)
{
    const MapLayer* layer = FindGrid();
    if (layer && column < layer->cells->width && row < layer->cells->height)
    {
        layer->cells->data[size_t(row) * layer->cells->width + column] = colour;
    }
}

void GameMap::FillGridRect(const MapGrid& source, const MathPrim::Rect2i& rect)
{
    const MapLayer* layer = FindGrid();
    if (!layer || !source.values)
    {
        return;
    }
    const int width = int(layer->cells->width), height = int(layer->cells->height);
    const int left = std::max(rect.xmin, 0), right = std::min(rect.xmax + 1, width);
    for (int row = std::max(rect.ymin, 0); row < std::min(rect.ymax + 1, height) && left < right; ++row)
    {
        std::copy_n(source.values + ptrdiff_t(row) * source.stride + left, right - left,
                    layer->cells->data + ptrdiff_t(row) * width + left);
    }
}

void GameMap::FillGrid(CV colour)
{
    if (const MapLayer* layer = FindGrid())
    {
        std::fill_n(layer->cells->data, layer->cells->count, colour);
    }
}

// Drawing ---------------------------------------------------------------------------------------------------

void GameMap::Render()
{
    AssertMainThread();
    UpdateTransform(); // the window may have another shape by now
    if (!sp::Device::Instance() || mHalf.x <= 0 || mHalf.y <= 0)
    {
        return;
    }
    if (!mPainter)
    {
        mPainter = std::make_unique<MapPainter>();
    }
    MapPainter& painter = *mPainter;
    painter.UseHudShader(mIsHudShaderUsed);
    painter.SetPlace(mScreenRect, mAspect, mHalf, mTransform);
    SetLayerVisible(mImage, !mIsLowDetail);
    SetLayerVisible(mLowDetailImage, mIsLowDetail);

    painter.Begin();
    const Vector2f ground{mHalf.x / mProportion.x, mHalf.y / mProportion.y};
    for (const MapLayer& layer : mLayers.GetAll())
    {
        if (layer.isVisible && layer.texture)
        {
            painter.DrawLayer(layer, ground);
        }
    }
    if (mHighlight && !mHighlight->empty())
    {
        painter.DrawHighlight(*mHighlight, mWorldToMap, mHighlightTexture);
    }
    painter.DrawLines(mMarks.underlayLines);
    painter.DrawQuads(mMarks.quads);
    painter.DrawPoints(mMarks.points);
    painter.DrawIcons(mMarks.icons);
    painter.DrawCircles(mMarks.circles);
    painter.DrawLines(mMarks.lines);
    if (mIsFrameVisible)
    {
        painter.DrawFrame();
    }
    if (mCameraSource)
    {
        painter.DrawView(*mCameraSource, mWorldToMap);
    }
    painter.DrawTexts(mMarks.texts);
    painter.DrawSprites(mMarks.sprites);
    painter.End();
}
