#include "scene/LocalAOManager.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Vector.h"
#include "kits/core/Dictionary.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/world/SimTerrain.h"
#include "viz/Manager.h"
#include "viz/View.h"

namespace
{
std::unique_ptr<LocalAOManager> currentManager;

constexpr int MaskSide = 64;

constexpr float ShadeLift = 0.05f; // so that the ground's triangles don't come through

/// Across a shade: it rises, stays level over the core and falls, each in steps that can follow a crater.
struct Steps
{
    Steps(float core, float fade)
    {
        Add(-core - fade, 0);
        AddStretch(-core, 0.5f);
        AddStretch(core, 0.5f);
        AddStretch(core + fade, 1);
    }

    void AddStretch(float place, float texture)
    {
        constexpr float longestStep = 1.5f;
        const float from = places[count - 1], fromTexture = textures[count - 1];
        const int steps = std::clamp(int(std::ceil((place - from) / longestStep)), 1, MostInStretch);
        for (int i = 1; i <= steps; ++i)
        {
            const float share = float(i) / float(steps);
            Add(MathPrim::Lerpf(from, place, share), MathPrim::Lerpf(fromTexture, texture, share));
        }
    }

    void Add(float place, float texture)
    {
        places[count] = place;
        textures[count++] = texture;
    }

    static constexpr int MostInStretch = 4, Most = 3 * MostInStretch + 1;
    float places[Most], textures[Most];
    int count = 0;
};

/// Asks for the ground's height at one corner of each fourth quad, and each frame takes other quads: a crater
/// is noticed within four frames.
bool HasGroundMoved(const std::vector<MathPrim::Vertex>& triangles, const SimTerrain& ground, uint32_t frame)
{
    constexpr size_t turns = 4, verticesOfQuad = 6;
    for (size_t i = frame % turns * verticesOfQuad; i < triangles.size(); i += turns * verticesOfQuad)
    {
        if (std::abs(ground.GetHeight(triangles[i].x, triangles[i].z) + ShadeLift - triangles[i].y) > 0.01f)
        {
            return true;
        }
    }
    return false;
}

/// Whether nobody sees the difference between two boxes: a vehicle on its springs never rests quite.
bool IsAlike(const MathPrim::OBBf& a, const MathPrim::OBBf& b)
{
    constexpr float leastMove = 0.01f, leastTurn = 0.002f;
    const auto isNear = [](const Math::Vector3f& from, const Math::Vector3f& to, float distance) {
        return Math::LengthSquared(from - to) < distance * distance;
    };
    return isNear(a.centre, b.centre, leastMove) && isNear(a.half, b.half, leastMove) &&
           isNear(a.axes.row[0], b.axes.row[0], leastTurn) && isNear(a.axes.row[2], b.axes.row[2], leastTurn);
}
}

bool LocalAOManager::Initialize()
{
    if (!currentManager)
    {
        currentManager.reset(new LocalAOManager);
    }
    return true;
}

void LocalAOManager::Destroy()
{
    currentManager.reset();
}

LocalAOManager* LocalAOManager::Get()
{
    return currentManager.get();
}

LocalAOManager::LocalAOManager() : mShader("local_occlusion")
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->AddObserver(this);
        for (Viz::Object* object : manager->GetObjects())
        {
            OnObjectAdded(*object);
        }
    }
}

LocalAOManager::~LocalAOManager() = default;

void LocalAOManager::OnObjectAdded(Viz::Object& object)
{
    if (Viz::Manager::Get()->GetRecord(object.index).occludes)
    {
        mShades[&object];
    }
}

void LocalAOManager::OnObjectRemoved(Viz::Object& object)
{
    mShades.erase(&object);
}

void LocalAOManager::SetObjectVisible(Viz::Object* object, bool isVisible)
{
    const auto place = mShades.find(object);
    if (place != mShades.end())
    {
        place->second.isVisible = isVisible;
    }
}

void LocalAOManager::Dump() const
{
    size_t triangles = 0;
    for (const auto& [object, shade] : mShades)
    {
        triangles += shade.triangles.size() / 3;
    }
    dbTracef("LOCALAO -- %u objects, %u triangles on the ground, %u drawn last", mShades.size(), triangles,
             mVertices.size() / 3);
}

/// Dark in the middle, nothing at the border.
void LocalAOManager::PaintMask()
{
    std::vector<uint8_t> pixels(MaskSide * MaskSide);
    for (int i = 0; i < MaskSide * MaskSide; ++i)
    {
        const float x = (float(i % MaskSide) + 0.5f) / MaskSide * 2 - 1,
                    y = (float(i / MaskSide) + 0.5f) / MaskSide * 2 - 1;
        const float away = std::min(std::hypot(x, y), 1.0f);
        pixels[size_t(i)] = uint8_t(255 * (1 - away) * (1 - away) * (1 + 2 * away));
    }
    if (!mMask)
    {
        mMask.reset(sp::Device::Instance()->CreateTexture());
        mMask->SetName("Shade on the ground");
        mMask->Create({.width = MaskSide, .height = MaskSide, .format = sp::Texture::FormatRed});
        const RunTimeStruct::Ref mask(Dictionary::Instance().GetKey("mask"), 1,
                                      RunTimeStruct::GetTypeInfo_sp_Texture());
        if (void* place = mShader.GetDataBuffer().GetVoidPtr(mask))
        {
            *static_cast<uint64_t*>(place) = mMask->GetHandle();
        }
    }
    mMask->Upload({}, pixels.data(), MaskSide);
}

void LocalAOManager::LayOnGround(Shade& shade, const SimTerrain& ground)
{
    const MathPrim::OBBf& shape = shade.shape;
    const float gap = shape.centre.y - shape.half.y - ground.GetHeight(shape.centre.x, shape.centre.z);
    const float height = 2 * shape.half.y + std::min(gap, 0.0f); // what is buried keeps no light away
    const float margin = std::clamp(height * 0.5f, 0.4f, 3.0f);
    const float darkness =
        (0.35f + 0.25f * std::min(height / 4, 1.0f)) * std::clamp(1 - gap / margin, 0.0f, 1.0f);
    shade.triangles.clear();
    if (!(darkness > 0 && height > 0))
    {
        return;
    }
    // Few things fill their box: the shade starts to fade well inside it, which also rounds its corners.
    const float inset = std::min(0.7f * std::min(shape.half.x, shape.half.z), 1.5f);
    const Steps across(shape.half.x - inset, inset + margin), along(shape.half.z - inset, inset + margin);
    const auto getCorner = [&](int column, int row) -> MathPrim::Vertex {
        const Math::Vector3f place =
            shape.centre + shape.axes.row[0] * across.places[column] + shape.axes.row[2] * along.places[row];
        const float level = ground.GetHeight(place.x, place.z);
        const bool isDry = !(ground.GetWaterHeight(place.x, place.z) > level);
        return {place.x,
                level + ShadeLift,
                place.z,
                MathPrim::Colour::FromFloats(0, 0, 0, isDry ? darkness : 0),
                across.textures[column],
                along.textures[row]};
    };
    MathPrim::Vertex corners[Steps::Most][Steps::Most];
    for (int row = 0; row < along.count; ++row)
    {
        for (int column = 0; column < across.count; ++column)
        {
            corners[row][column] = getCorner(column, row);
            if (row == 0 || column == 0)
            {
                continue;
            }
            for (const int corner : {0, 1, 2, 2, 1, 3})
            {
                shade.triangles.push_back(corners[row - 1 + corner / 2][column - 1 + corner % 2]);
            }
        }
    }
}

void LocalAOManager::Draw(const Viz::View& view, const SimTerrain& ground)
{
    sp::Device* device = sp::Device::Instance();
    if (!device || device->IsNull())
    {
        return;
    }
    if (!mMask || std::exchange(refresh[0], false))
    {
        PaintMask();
    }
    const bool areAllOld = std::exchange(refresh[1], false);
    constexpr float farthest = 150; // units; the shader fades them out before
    mVertices.clear();
    ++mFrame;
    const Viz::Manager& manager = *Viz::Manager::Get();
    for (const Viz::Object* object : view.GetVisibleObjects())
    {
        if (!manager.GetRecord(object->index).occludes)
        {
            continue;
        }
        const auto place = mShades.find(object);
        if (place == mShades.end() || !place->second.isVisible || object->viewDistance > farthest)
        {
            continue;
        }
        Shade& shade = place->second;
        const MathPrim::OBBf shape = object->GetShape();
        if (areAllOld || !shade.isCurrent || !IsAlike(shape, shade.shape) ||
            HasGroundMoved(shade.triangles, ground, mFrame))
        {
            shade.shape = shape;
            shade.isCurrent = true;
            LayOnGround(shade, ground);
        }
        mVertices.insert(mVertices.end(), shade.triangles.begin(), shade.triangles.end());
    }
    if (!mVertices.empty())
    {
        device->Draw(mShader, sp::DrawTriangles, mVertices.data(), int(mVertices.size()));
    }
}
