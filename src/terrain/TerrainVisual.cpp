#include "terrain/TerrainVisual.h"

#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/world/World.h"
#include "terrain/Terrain.h"
#include "viz/Manager.h"
#include "viz/View.h"

namespace
{
constexpr const char* GroundName = "[terrain]";
constexpr const char* WaterName = "[water]";

Dirt::Terrain* GetTerrain()
{
    const World* world = World::Current();
    return world ? dynamic_cast<Dirt::Terrain*>(world->GetTerrain()) : nullptr;
}
}

namespace Dirt
{
TerrainVisual::TerrainVisual(int index, Terrain& terrain, const char* name, bool isWater)
    : Object(index), mTerrain(terrain), mName(name), mIsWater(isWater)
{}

void TerrainVisual::Init()
{
    constexpr float highest = 64; // enough for the views: they ask IsInFrustum
    const MathPrim::Rect2f rect = mTerrain.GetParts().layout.GetWorldRect();
    box = {{rect.xmin, 0, rect.ymin}, {rect.xmax, highest, rect.ymax}};
    Viz::Manager& manager = *Viz::Manager::Get();
    manager.SetObjectBounds(this, box);
    Viz::Record& record = manager.GetRecord(index);
    record.depth = 10;
    record.renderMask = mIsWater ? Viz::Record::InWorld : Viz::Record::InWorld | Viz::Record::InReflections;
}

void TerrainVisual::Render(const Viz::View& view)
{
    if (view.GetViewClassification() == Viz::View::Shadow)
    {
        return;
    }
    if (mIsWater)
    {
        mTerrain.RenderWater(view);
    }
    else
    {
        mTerrain.Render(view);
    }
}

bool TerrainVisual::TestPoint(const MathPrim::Spheref& place) const
{
    const float height = mIsWater ? mTerrain.GetWaterHeight(place.centre.x, place.centre.z)
                                  : mTerrain.GetHeight(place.centre.x, place.centre.z);
    return place.centre.y - place.radius <= height;
}

bool TerrainVisual::IntersectRayDistance(const MathPrim::Segmentf& segment, float& distance, bool) const
{
    const float lengthSquared = Math::LengthSquared(segment.direction);
    const SimTerrainHit hit =
        mTerrain.TraceRayResult(segment.origin, segment.direction, mIsWater, lengthSquared);
    const uint32_t wanted = mIsWater ? HeightManager::Water : HeightManager::Ground;
    if (hit.type != wanted || !(lengthSquared > 0))
    {
        return false;
    }
    distance = Math::Length(hit.hit - segment.origin);
    return true;
}

TerrainVisualFactory::TerrainVisualFactory(const char* name, uint32_t chunkId, bool isWater)
    : mName(name), mChunkId(chunkId), mIsWater(isWater)
{}

Viz::Object* TerrainVisualFactory::CreateObject(const char* name, int index, int, const Math::Matrix43f&)
{
    Terrain* terrain = name == mName ? GetTerrain() : nullptr;
    return terrain ? new TerrainVisual(index, *terrain, name, mIsWater) : nullptr;
}

Viz::Object* TerrainVisualFactory::LoadObject(Chunky& in, int index)
{
    in.ReadDataChunk(mChunkId, 1);
    in.PopChunk();
    return CreateObject(mName.c_str(), index, 0, Math::Identity43);
}

void TerrainVisualFactory::SaveObject(Chunky& out, Viz::Object&)
{
    out.WriteDataChunk(mChunkId, 1);
    out.PopChunk();
}
}

void RegisterTerrainVisualFactories(Viz::Manager& manager)
{
    manager.RegisterFactory(new Dirt::TerrainVisualFactory(GroundName, dbChannel("TERR"), false), GroundName);
    manager.RegisterFactory(new Dirt::TerrainVisualFactory(WaterName, dbChannel("WATR"), true), WaterName);
}
