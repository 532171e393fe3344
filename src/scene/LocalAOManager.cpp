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
std::unique_ptr<LocalAOManager> current;

constexpr int MaskSide = 64;

/// Across an object: beyond it, its borders, and between them as often as the ground may bend.
struct Steps
{
    Steps(float half, float margin)
    {
        constexpr float longestStep = 2.5f;
        const int inside = std::clamp(int(std::ceil(2 * half / longestStep)), 1, MaxInside);
        Add(-half - margin, 0);
        for (int i = 0; i <= inside; ++i)
        {
            Add(-half + 2 * half * float(i) / float(inside), 0.5f);
        }
        Add(half + margin, 1);
    }

    void Add(float place, float texture)
    {
        places[count] = place;
        textures[count++] = texture;
    }

    static constexpr int MaxInside = 6;
    float places[MaxInside + 3], textures[MaxInside + 3];
    int count = 0;
};

bool IsSame(const MathPrim::OBBf& a, const MathPrim::OBBf& b)
{
    return a.centre == b.centre && a.half == b.half && a.axes.row[0] == b.axes.row[0] &&
           a.axes.row[2] == b.axes.row[2];
}
}

bool LocalAOManager::Initialize()
{
    if (!current)
    {
        current.reset(new LocalAOManager);
    }
    return true;
}

void LocalAOManager::Destroy()
{
    current.reset();
}

LocalAOManager* LocalAOManager::Get()
{
    return current.get();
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
        pixels[size_t(i)] = uint8_t(255 * (1 - away) * (1 - away));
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
    constexpr float lift = 0.05f; // so that the ground's triangles don't come through
    const MathPrim::OBBf& shape = shade.shape;
    const float height = 2 * shape.half.y;
    const float gap = shape.centre.y - shape.half.y - ground.GetHeight(shape.centre.x, shape.centre.z);
    const float margin = std::clamp(height * 0.6f, 0.4f, 3.0f);
    const float darkness =
        (0.35f + 0.3f * std::min(height / 4, 1.0f)) * std::clamp(1 - gap / margin, 0.0f, 1.0f);
    shade.triangles.clear();
    if (!(darkness > 0))
    {
        return;
    }
    const Steps across(shape.half.x, margin), along(shape.half.z, margin);
    const auto getCorner = [&](int column, int row) -> MathPrim::Vertex {
        const Math::Vector3f place =
            shape.centre + shape.axes.row[0] * across.places[column] + shape.axes.row[2] * along.places[row];
        const float level = ground.GetHeight(place.x, place.z);
        const bool isDry = !(ground.GetWaterHeight(place.x, place.z) > level);
        return {place.x,
                level + lift,
                place.z,
                MathPrim::Colour::FromFloats(0, 0, 0, isDry ? darkness : 0),
                across.textures[column],
                along.textures[row]};
    };
    for (int row = 0; row + 1 < along.count; ++row)
    {
        for (int column = 0; column + 1 < across.count; ++column)
        {
            const MathPrim::Vertex corners[4] = {getCorner(column, row), getCorner(column + 1, row),
                                                 getCorner(column, row + 1), getCorner(column + 1, row + 1)};
            for (const int i : {0, 1, 2, 2, 1, 3})
            {
                shade.triangles.push_back(corners[i]);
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
    for (const Viz::Object* object : view.GetVisibleObjects())
    {
        const auto place = mShades.find(object);
        if (place == mShades.end() || !place->second.isVisible || object->viewDistance > farthest)
        {
            continue;
        }
        Shade& shade = place->second;
        const MathPrim::OBBf shape = object->GetShape();
        if (areAllOld || !shade.isCurrent || !IsSame(shape, shade.shape))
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
