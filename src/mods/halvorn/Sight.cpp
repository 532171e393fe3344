#include "mods/halvorn/Sight.h"

#include <algorithm>
#include <cmath>

#include "kits/fault/Fault.h"
#include "kits/world/Appearance.h"
#include "kits/world/Extensions.h"

namespace Halvorn
{
namespace
{
constexpr uint32_t DataChunk = dbChannel("HVNS");
constexpr int MaxCells = 2048; // along a side

int CountCells(float size)
{
    return std::clamp(int(std::ceil(size / Sight::CellSize)), 1, MaxCells);
}

/// Column or row of a place, from the middle of the map.
int GetCell(float place, int count)
{
    return int(std::floor(place / Sight::CellSize + float(count) / 2));
}

Appearance::Outline ChooseOutline(const World& world, const Entity& entity, const Player* viewer)
{
    if (CaptureExt::Find(entity))
        return Appearance::NoOutline; // a flag pole hides nothing
    if (!entity.CanMove())
        return Appearance::Environment;
    if (!entity.IsAlive() || !entity.GetOwner())
        return Appearance::NoOutline;
    if (entity.GetOwner() == viewer)
        return Appearance::Self;
    return world.AreEnemies(viewer, entity.GetOwner()) ? Appearance::Enemy : Appearance::Ally;
}
}

void Sight::Start(const World& world, bool isLandKnown)
{
    const SimTerrain* terrain = world.GetTerrain();
    mWidth = CountCells(terrain ? float(terrain->GetMapSizeX()) : 512);
    mHeight = CountCells(terrain ? float(terrain->GetMapSizeZ()) : 512);
    mCells.resize(size_t(mWidth) * size_t(mHeight), Anywhere | (isLandKnown ? uint32_t(Explored) : 0));
    mFrame = ~0u;
}

void Sight::Update(World& world, const Player* viewer)
{
    const uint32_t viewerId = viewer ? viewer->GetID() : 0;
    if (world.GetCurrentFrame() == mFrame && viewerId == mViewerId)
        return;
    mFrame = world.GetCurrentFrame();
    mViewerId = viewerId;
    if (viewer)
    {
        for (uint32_t& cell : mCells)
            cell &= ~uint32_t(Seen);
        for (const Entity* entity : world.GetEntities())
        {
            if (entity->GetOwner() && entity->IsAlive() && !world.AreEnemies(viewer, entity->GetOwner()))
                LookAround(*entity);
        }
    }
    else
        std::fill(mCells.begin(), mCells.end(), Seen | Explored | Anywhere);
    Shade();
    ++mVersion;
    ShowEntities(world, viewer);
}

void Sight::LookAround(const Entity& entity)
{
    const auto* info = entity.GetBlueprint() ? entity.GetBlueprint()->FindBag<EntityExtInfo>() : nullptr;
    const float radius = info ? info->sight / CellSize : 0;
    const Math::Vector3f place = entity.GetPosition();
    const int column = GetCell(place.x, mWidth), row = GetCell(place.z, mHeight);
    const int reach = int(std::min(radius, float(MaxCells)));
    for (int y = std::max(row - reach, 0); y <= std::min(row + reach, mHeight - 1); ++y)
    {
        const float away = float(y - row);
        const int half = int(std::sqrt(std::max(radius * radius - away * away, 0.0f)));
        uint32_t* cells = mCells.data() + size_t(y) * size_t(mWidth);
        for (int x = std::max(column - half, 0); x <= std::min(column + half, mWidth - 1); ++x)
            cells[x] |= Seen | Explored;
    }
}

void Sight::Shade()
{
    constexpr MathPrim::PackedColour unknown = 0xB0080A0C, explored = 0x68080A0C;
    mShades.resize(mCells.size());
    std::transform(mCells.begin(), mCells.end(), mShades.begin(), [](uint32_t cell) {
        return cell & Seen ? 0 : cell & Explored ? explored : unknown;
    });
}

/// Hides the enemies out of sight, and lets units show through what stands in front of them.
void Sight::ShowEntities(const World& world, const Player* viewer) const
{
    for (const Entity* entity : world.GetEntities())
    {
        Appearance* appearance = entity->GetAppearance();
        if (!appearance)
            continue;
        if (entity->GetOwner())
            entity->GetActor()->SetVisible(Sees(*entity));
        appearance->ShowOutline(ChooseOutline(world, *entity, viewer));
    }
}

void Sight::ShowAll(const World& world)
{
    for (const Entity* entity : world.GetEntities())
    {
        Appearance* appearance = entity->GetAppearance();
        if (!appearance)
            continue;
        if (entity->GetOwner())
            entity->GetActor()->SetVisible(true);
        appearance->ShowOutline(Appearance::NoOutline);
    }
    mFrame = ~0u;
}

bool Sight::SeesPlace(Math::Vector2f place) const
{
    const int column = GetCell(place.x, mWidth), row = GetCell(place.y, mHeight);
    return column >= 0 && row >= 0 && column < mWidth && row < mHeight &&
           mCells[size_t(row) * size_t(mWidth) + size_t(column)] & Seen;
}

bool Sight::Sees(const Entity& entity) const
{
    World* world = World::Current();
    const Player* viewer =
        world && mViewerId ? world->GetPlayerManager().GetPlayerFromID(mViewerId) : nullptr;
    // the owners of supply points are known to all
    if (!viewer || entity.GetMaxHealth() <= 0 || !world->AreEnemies(viewer, entity.GetOwner()))
        return true;
    const Math::Vector3f place = entity.GetPosition();
    return SeesPlace({place.x, place.z});
}

void Sight::Save(Chunky& out) const
{
    std::vector<uint8_t> bits((mCells.size() + 7) / 8);
    for (size_t i = 0; i < mCells.size(); ++i)
        bits[i / 8] |= uint8_t((mCells[i] & Explored ? 1 : 0) << i % 8);
    out.WriteDataChunk(DataChunk, 1);
    out.WriteU32(uint32_t(mWidth));
    out.WriteU32(uint32_t(mHeight));
    out.WriteU32(uint32_t(bits.size()));
    out.WriteArray(bits.data(), bits.size());
    out.PopChunk();
}

void Sight::Load(Chunky& in)
{
    in.ReadDataChunk(DataChunk, 1);
    const uint32_t width = in.ReadU32(), height = in.ReadU32();
    std::vector<uint8_t> bits(in.ReadCount(1));
    in.ReadArray(bits.data(), bits.size());
    in.PopChunk();
    if (width != uint32_t(mWidth) || height != uint32_t(mHeight) || bits.size() < (mCells.size() + 7) / 8)
        return; // of another map: this one is explored anew
    for (size_t i = 0; i < mCells.size(); ++i)
        mCells[i] = Anywhere | (bits[i / 8] >> i % 8 & 1 ? uint32_t(Explored) : 0);
    mFrame = ~0u;
}
}
