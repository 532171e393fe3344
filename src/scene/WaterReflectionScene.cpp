#include "scene/WaterReflectionScene.h"

#include <algorithm>

#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "kits/draw/Scopes.h"
#include "renderanim/ViewSwitches.h"
#include "scene/GameView.h"
#include "scene/RenderConfig.h"
#include "scene/WorldScene.h"
#include "scene/weather/SkyRenderer.h"
#include "viz/Ground.h"
#include "viz/Manager.h"

namespace
{

Math::Vector4f Mirror(const Math::Vector4f& v, float level)
{
    return {v.x, 2 * level * v.w - v.y, v.z, v.w};
}

/// Sees from below what the camera sees mirrored, with its head down: a mirrored camera is none.
MathPrim::Camera GetMirroredCamera(const MathPrim::Camera& camera, float level)
{
    MathPrim::Camera mirrored = camera;
    Math::Matrix4f transform = camera.transform;
    for (Math::Vector4f& row : transform.row)
    {
        row = Mirror(row, level);
    }
    transform.row[1] = transform.row[1] * -1;
    mirrored.SetWorldTransform(transform);
    return mirrored;
}

/// A projection that cuts off what lies below the water instead of what is too near.
Math::Matrix4f CutAtWater(const MathPrim::Camera& camera, float level)
{
    const Math::Matrix4f &eye = camera.transform, &projection = camera.projection;
    const Math::Vector4f plane{-eye.row[0].y, -eye.row[1].y, -eye.row[2].y, level - eye.row[3].y};
    // the corner of the view that lies deepest behind the plane keeps the depth 1
    const auto side = [](float value) { return value < 0 ? -1.0f : 1.0f; };
    const Math::Vector4f corner{(side(plane.x) - projection.row[2].x) / projection.row[0].x,
                                (side(plane.y) - projection.row[2].y) / projection.row[1].y, 1,
                                (1 - projection.row[2].z) / projection.row[3].z};
    const float reach = corner.x * plane.x + corner.y * plane.y + corner.z * plane.z + corner.w * plane.w;
    Math::Matrix4f cut = projection;
    cut.row[0].z = plane.x / reach;
    cut.row[1].z = plane.y / reach;
    cut.row[2].z = plane.z / reach;
    cut.row[3].z = plane.w / reach;
    return cut;
}

/// Tells which objects show in the water at all: most of an army on the bank is mirrored onto dry land.
class MirrorTest
{
public:
    /// The cells are filled when somebody asks for them, and stay so for the next frames.
    MirrorTest(const SimTerrain& terrain, const Math::Vector4f& eye, float level, std::vector<uint8_t>& cells)
        : mTerrain(terrain), mEye(eye), mLevel(level), mColumns(int(terrain.GetWorldSizeX() / CellSize)),
          mRows(int(terrain.GetWorldSizeZ() / CellSize)), mCells(cells)
    {
        mCells.resize(size_t(mColumns * mRows), Unknown);
    }

    bool Shows(const MathPrim::BoundingBox& box)
    {
        // The higher a point, the nearer to the eye its image lies on the surface.
        const auto getShare = [this](float y) {
            return (mEye.y - mLevel) / (mEye.y - mLevel + std::max(y - mLevel, 0.0f));
        };
        const float foot = getShare(box.min.y), top = getShare(box.max.y);
        const auto getCells = [&](float eye, float min, float max, int count) {
            const float from = eye + std::min((min - eye) * foot, (min - eye) * top) - Margin;
            const float to = eye + std::max((max - eye) * foot, (max - eye) * top) + Margin;
            return std::pair(from / CellSize + float(count) / 2, to / CellSize + float(count) / 2);
        };
        const auto [left, right] = getCells(mEye.x, box.min.x, box.max.x, mColumns);
        const auto [first, last] = getCells(mEye.z, box.min.z, box.max.z, mRows);
        if (!(0 <= left && left <= right && right < float(mColumns) && 0 <= first && first <= last &&
              last < float(mRows)))
        {
            return true; // nothing is known beyond the ground
        }
        for (int row = int(first); row <= int(last); ++row)
        {
            for (int column = int(left); column <= int(right); ++column)
            {
                if (IsWet(column, row))
                {
                    return true;
                }
            }
        }
        return false;
    }

private:
    static constexpr float CellSize = 2;
    static constexpr float Margin = 2; // for shores between the cells' middles, and for what ripples shift

    enum Cell : uint8_t
    {
        Unknown,
        Dry,
        Wet
    };

    bool IsWet(int column, int row)
    {
        uint8_t& cell = mCells[size_t(row * mColumns + column)];
        if (cell == Unknown)
        {
            const float x = float(2 * column + 1 - mColumns) * CellSize / 2;
            const float z = float(2 * row + 1 - mRows) * CellSize / 2;
            cell = mTerrain.GetSurfaceHeight(x, z) > mTerrain.GetHeight(x, z) ? Wet : Dry;
        }
        return cell == Wet;
    }

    const SimTerrain& mTerrain;
    const Math::Vector4f mEye;
    const float mLevel;
    const int mColumns, mRows;
    std::vector<uint8_t>& mCells;
};
}

WaterReflectionScene::WaterReflectionScene(GameView& owner)
    : Scene("WaterReflectionScene"), mOwner(owner), mView(Viz::View::Water)
{
    mView.SetActive(false);
}

WaterReflectionScene::~WaterReflectionScene()
{
    if (sp::Device* device = sp::Device::Instance())
    {
        device->ClearOption(KeyOf("water_reflection"));
        device->SetGlobalTexture(KeyOf("WaterReflection_Picture"), nullptr);
    }
}

void WaterReflectionScene::Prepare(float)
{
    mCamera = mOwner.GetWorldScene()->ChooseCamera();
    const auto* ground = dynamic_cast<const Viz::Ground*>(mOwner.GetTerrain());
    Viz::Ground::WaterInSight water;
    const sp::Device* device = sp::Device::Instance();
    const bool isSeen = RenderConfig::Get().waterReflection && device && !device->IsNull() && ground &&
                        ground->FindWater(mCamera, water) && mCamera.transform.row[3].y > water.level;
    mView.SetActive(isSeen);
    if (isSeen)
    {
        mLevel = water.level;
        mOnScreen = water.onScreen;
        mView.SetCamera(GetMirroredCamera(mCamera, mLevel));
    }
}

bool WaterReflectionScene::MakeTextures(int width, int height)
{
    if (mReflection && mReflection->GetWidth() == width && mReflection->GetHeight() == height)
    {
        return true;
    }
    sp::Device& device = *sp::Device::Instance();
    const auto make = [&](const char* name, int32_t format) {
        std::unique_ptr<sp::Texture> texture(device.CreateTexture());
        texture->SetName(name);
        const bool isMade = texture->Create(
            {.width = uint32_t(width), .height = uint32_t(height), .format = format, .renderTarget = true});
        return isMade ? std::move(texture) : nullptr;
    };
    mReflection = make("Reflections on water", sp::Texture::FormatColour);
    mDepth = make("Depths of the reflections on water", sp::Texture::FormatDepth);
    return mReflection && mDepth;
}

void WaterReflectionScene::Render()
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    const uint32_t level = ViewSwitches::Get().reflectionLevel;
    const int share = level == 2 ? 1 : 2;
    int width = 0, height = 0;
    device->GetTargetSize(width, height);
    const bool isDrawn =
        mView.IsActive() && MakeTextures(std::max(width / share, 1), std::max(height / share, 1));
    RenderConfig::ApplyWaterReflection(level, isDrawn);
    if (!isDrawn)
    {
        return;
    }
    sp::RenderTarget target;
    target.AddTarget(mReflection.get());
    target.depth = mDepth.get();
    const sp::Device::TargetState before = device->SaveTargets();
    if (device->BeginTarget(target))
    {
        device->Clear(sp::ClearDepth | sp::ClearColour, 0xFF000000, 1, 0);
        DrawMirrored();
        device->RestoreTargets(before);
    }
    device->SetGlobalTexture(KeyOf("WaterReflection_Picture"), mReflection.get());
}

void WaterReflectionScene::DrawMirrored()
{
    if (auto* ground = dynamic_cast<Viz::Ground*>(mOwner.GetTerrain()))
    {
        constexpr float coarseness = 4; // nobody sees single triangles in moving water
        ground->BuildChunks(mView, float(mReflection->GetHeight()) / coarseness);
    }
    const Math::Matrix4f mirror{{{1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 1, 0}, {0, 2 * mLevel, 0, 1}}};
    const MathPrim::Rect2f& place = mCamera.viewport;
    const auto within = [](float from, float to, float share) { return from + (to - from) * share; };
    SetProjectionMode(0);
    SetViewMatrix(mirror * mCamera.view);
    SetProjection(CutAtWater(mCamera, mLevel));
    SetViewport(place);
    SetScissor(
        {within(place.xmin, place.xmax, mOnScreen.xmin), within(place.xmin, place.xmax, mOnScreen.xmax),
         within(place.ymin, place.ymax, mOnScreen.ymin), within(place.ymin, place.ymax, mOnScreen.ymax)});
    Begin();
    SkyRenderer().Draw();
    DrawObjects();
    End();
}

void WaterReflectionScene::DrawObjects()
{
    sp::Device& device = *sp::Device::Instance();
    const sp::TechniqueScope dull(device, KeyOf("nospecular"));
    const sp::OptionScope noFog(device, KeyOf("FOW"), KeyOf("off")); // the water itself lies in the fog
    const Viz::Manager* manager = Viz::Manager::Get();
    constexpr int framesKept = 30; // after so many craters may have changed the shore
    if (++mCellAge >= framesKept)
    {
        mCells.clear();
        mCellAge = 0;
    }
    MirrorTest water(*mOwner.GetTerrain(), mCamera.transform.row[3], mLevel, mCells);
    mMirrored.clear();
    const std::vector<Viz::Object*>& objects = mView.GetVisibleObjects();
    for (size_t i = 0; i < objects.size(); ++i)
    {
        constexpr size_t ahead = 8;
        Prefetch(objects[std::min(i + ahead, objects.size() - 1)], sizeof(Viz::Object));
        if (!manager->GetRecord(objects[i]->index).removed && water.Shows(objects[i]->box))
        {
            mMirrored.push_back(objects[i]);
        }
    }
    for (size_t i = 0; i < mMirrored.size(); ++i)
    {
        Viz::View::FetchAhead(mMirrored, i);
        mMirrored[i]->RenderCaster(mView);
    }
}
