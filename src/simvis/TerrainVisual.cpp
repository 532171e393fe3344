#include "simvis/TerrainVisual.h"

#include <cstring>

#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "simvis/MaterialManager.h"
#include "simvis/dispatch/TerrainAnimatorImp.h"
#include "terrain/Terrain.h"
#include "terrain/TerrainActionInterface.h"
#include "viz/Manager.h"
#include "viz/View.h"

namespace
{
constexpr struct
{
    const char* name;
    uint32_t chunkId;
    int layer;
} TerrainKinds[] = {{"[terrain]", dbChannel("TERR"), 5},
                    {"[water]", dbChannel("WATR"), 6},
                    {"[terrainshells]", dbChannel("SHEL"), 7}};

Dirt::Terrain* terrainToShow = nullptr;
}

TerrainVisual::TerrainVisual(int index, Dirt::Terrain& terrain, Kind kind)
    : Object(index), mTerrain(terrain), mKind(kind)
{}

void TerrainVisual::Init()
{
    using Viz::Record;
    constexpr float highest = 64; // enough for the views: they ask IsInFrustum
    const MathPrim::Rect2f rect = mTerrain.GetParts().layout.GetWorldRect();
    box = {{rect.xmin, 0, rect.ymin}, {rect.xmax, highest, rect.ymax}};
    Viz::Manager& manager = *Viz::Manager::Get();
    manager.SetObjectBounds(this, box);
    Record& record = manager.GetRecord(index);
    record.depth = Record::Ground;
    record.requests = Record::UpdateMarkers;
    record.renderMask = mKind == Ground ? Record::InWorld | Record::InReflections : Record::InWorld;
    if (mKind == Ground)
    {
        manager.AddForcedUpdate(this); // its actions must also end while no view is drawn
    }
}

void TerrainVisual::UpdateMarkers()
{
    const float seconds = std::exchange(mStep, 0.0f);
    if (mKind != Ground)
    {
        return;
    }
    MaterialManager* materials = MaterialManager::Get();
    if (TerrainAnimatorImp* animator = TerrainAnimatorImp::Get())
    {
        animator->GetContext().Update(seconds);
        if (materials && seconds > 0)
        {
            materials->UpdateWeatherEffects(*animator); // last: what it starts begins with this frame
        }
    }
    mTerrain.GetTerrainActionManager()->Update(seconds, materials ? materials->weather : nullptr);
}

void TerrainVisual::Render(const Viz::View& view)
{
    if (view.GetViewClassification() == Viz::View::Shadow)
    {
        return;
    }
    if (mKind == Water)
    {
        mTerrain.RenderSecondPass(view);
    }
    else if (mKind == Shells)
    {
        mTerrain.RenderShells(view);
    }
    else
    {
        mTerrain.Render(view);
        if (TerrainAnimatorImp* animator = TerrainAnimatorImp::Get(); animator && animator->showActions)
        {
            std::string withoutPlace;
            animator->GetContext().DescribeActions(withoutPlace);
        }
    }
}

bool TerrainVisual::TestPoint(const MathPrim::Spheref& place) const
{
    const auto [x, y, z] = place.centre;
    return mKind != Shells &&
           y - place.radius <= (mKind == Water ? mTerrain.GetWaterHeight(x, z) : mTerrain.GetHeight(x, z));
}

bool TerrainVisual::IntersectRayDistance(const MathPrim::Segmentf& segment, float& distance, bool) const
{
    const float lengthSquared = Math::LengthSquared(segment.direction);
    if (mKind == Shells || !(lengthSquared > 0))
    {
        return false;
    }
    const SimTerrainHit hit =
        mTerrain.TraceRayResult(segment.origin, segment.direction, mKind == Water, lengthSquared);
    if (hit.type != (mKind == Water ? Dirt::HeightManager::Water : Dirt::HeightManager::Ground))
    {
        return false;
    }
    distance = Math::Length(hit.hit - segment.origin);
    return true;
}

const char* TerrainVisual::GetName() const
{
    return TerrainKinds[mKind].name;
}

int TerrainVisual::GetLayer(int) const
{
    return TerrainKinds[mKind].layer;
}

void TerrainVisual::SetRainSplashes(ra::RainSplashesIntersectionInterface* splashes)
{
    mTerrain.SetSurfaceClients(splashes);
}

// The factory -----------------------------------------------------------------------------------------------

void TerrainVisualFactory::RegisterTerrainVisualFactories(Viz::Manager* manager)
{
    for (size_t kind = 0; manager && kind < std::size(TerrainKinds); ++kind)
    {
        manager->RegisterFactory(new TerrainVisualFactory(TerrainVisual::Kind(kind)),
                                 TerrainKinds[kind].name);
    }
}

void TerrainVisualFactory::EnsureTerrainVisuals(Viz::Manager* manager)
{
    for (size_t kind = 0; manager && kind < std::size(TerrainKinds); ++kind)
    {
        manager->CreateObject(TerrainKinds[kind].name, Math::Identity43);
    }
}

void TerrainVisualFactory::SetSimTerrain(SimTerrain* terrain)
{
    terrainToShow = dynamic_cast<Dirt::Terrain*>(terrain);
}

Viz::Object* TerrainVisualFactory::CreateObject(const char* name, int index, int, const Math::Matrix43f&)
{
    if (std::strcmp(name, TerrainKinds[mKind].name) != 0)
    {
        return nullptr;
    }
    if (!mVisual && terrainToShow)
    {
        mVisual = new TerrainVisual(index, *terrainToShow, mKind);
    }
    return mVisual;
}

void TerrainVisualFactory::DestroyObject(Viz::Object* object)
{
    if (!dynamic_cast<TerrainVisual*>(object))
    {
        dbFatalfAux("non-TerrainVisual passed to TerrainVisualFactory::DestroyObject()");
    }
    delete std::exchange(mVisual, nullptr);
}

uint32_t TerrainVisualFactory::GetChunkId() const
{
    return TerrainKinds[mKind].chunkId;
}

Viz::Object* TerrainVisualFactory::LoadObject(Chunky& in, int index)
{
    in.ReadDataChunk(GetChunkId(), 1);
    in.PopChunk();
    return CreateObject(TerrainKinds[mKind].name, index, 0, Math::Identity43);
}

void TerrainVisualFactory::SaveObject(Chunky& out, Viz::Object&)
{
    if (IsSaved())
    {
        out.WriteDataChunk(GetChunkId(), 1);
        out.PopChunk();
    }
}
