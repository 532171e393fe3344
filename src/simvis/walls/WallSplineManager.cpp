#include "simvis/walls/WallSplineManager.h"

#include <algorithm>

#include "kits/world/World.h"
#include "simvis/AnimatorVisual.h"
#include "viz/Manager.h"

namespace
{
constexpr uint32_t WallsChunk = dbChannel("WALS"), WallChunk = dbChannel("WALL"),
                   HasVisualChunk = dbChannel("VALD");

void WriteSpline(Chunky& out, const WallSpline& spline)
{
    out.WriteFolderChunk(WallChunk, 1);
    out.WriteDataChunk(DataChunkId, 1);
    out.WriteI32(spline.id);
    out.WriteU32(uint32_t(spline.sections.size()));
    for (const WallSpline::Section& section : spline.sections)
    {
        SaveEntity(out, section.entity.Get());
    }
    out.WriteBool(spline.followsTerrain);
    out.PopChunk();
    for (const WallSpline::Section& section : spline.sections)
    {
        out.WriteDataChunk(HasVisualChunk, 0);
        out.WriteBool(section.visual->Get());
        out.PopChunk();
        if (section.visual->Get())
        {
            Viz::WriteResourceRef(section.visual->Get(), out);
        }
    }
    out.PopChunk();
}
}

std::unique_ptr<WallSplineManager> WallSplineManager::Create(Chunky& in, World& world)
{
    auto manager = std::make_unique<WallSplineManager>();
    if (!in.ScanNextChunk(Chunky::FolderChunk, WallsChunk))
    {
        return manager;
    }
    in.ReadFolderChunk(WallsChunk, 0);
    in.ReadDataChunk(DataChunkId, 0);
    const uint32_t count = in.ReadU32();
    in.PopChunk();
    for (uint32_t i = 0; i < count; ++i)
    {
        manager->ReadSpline(in, world);
    }
    in.PopChunk();
    return manager;
}

void WallSplineManager::ReadSpline(Chunky& in, World& world)
{
    const bool hasVisuals = in.ReadFolderChunk(WallChunk, 1).GetVersion() > 0;
    const bool hasFlag = in.ReadDataChunk(DataChunkId, 1).GetVersion() > 0;
    mNextId = in.ReadU32();
    WallSpline& spline = CreateSpline();
    spline.sections.resize(in.ReadCount(sizeof(uint32_t)));
    for (WallSpline::Section& section : spline.sections)
    {
        section.entity = LoadEntity(in, &world);
    }
    spline.followsTerrain = !hasFlag || in.ReadBool();
    in.PopChunk();
    for (size_t i = 0; hasVisuals && i < spline.sections.size(); ++i)
    {
        in.ReadDataChunk(HasVisualChunk, 0);
        const bool hasVisual = in.ReadU8() == 1;
        in.PopChunk();
        spline.sections[i].visual->Set(hasVisual ? dynamic_cast<AnimatorVisual*>(Viz::ReadResourceRef(in))
                                                 : nullptr);
    }
    in.PopChunk();

    if (spline.followsTerrain && world.GetTerrain())
    {
        spline.ComputeSectionTransforms2(*world.GetTerrain());
    }
    else
    {
        spline.ComputeSectionTransforms();
    }
}

void WallSplineManager::Save(Chunky& out) const
{
    out.WriteFolderChunk(WallsChunk, 0);
    out.WriteDataChunk(DataChunkId, 0);
    out.WriteU32(uint32_t(mSplines.size()));
    out.PopChunk();
    for (const WallSpline& spline : mSplines)
    {
        WriteSpline(out, spline);
    }
    out.PopChunk();
}

WallSpline& WallSplineManager::CreateSpline()
{
    return mSplines.emplace_back(WallSpline{int(mNextId++)});
}

bool WallSplineManager::FindSection(Entity* entity, int& spline, int& section)
{
    spline = section = -1;
    for (const WallSpline& wall : mSplines)
    {
        const auto found = std::ranges::find(wall.sections, entity,
                                             [](const WallSpline::Section& one) { return one.entity.Get(); });
        if (entity && found != wall.sections.end())
        {
            spline = wall.id;
            section = int(found - wall.sections.begin());
            return true;
        }
    }
    return false;
}

bool WallSplineManager::GetSectionEntity(int spline, int section, Entity*& out)
{
    const auto wall = std::ranges::find(mSplines, spline, &WallSpline::id);
    const bool exists = wall != mSplines.end() && size_t(section) < wall->sections.size();
    out = exists ? wall->sections[size_t(section)].entity.Get() : nullptr;
    return exists;
}
