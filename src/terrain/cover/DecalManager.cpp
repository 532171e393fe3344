#include "terrain/cover/DecalManager.h"

#include <algorithm>
#include <set>

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "renderanim/texture/TextureSet.h"
#include "terrain/cover/DecalCommandFunction.h"
#include "terrain/cover/GroundParts.h"

namespace Dirt
{
namespace
{
constexpr uint32_t DecalsChunk = dbChannel("DECM"), DecalCellsChunk = dbChannel("EXST"),
                   DecalChunk = dbChannel("DECL");
constexpr float DecalUnitsPerTexel = 0.03125f;

DecalManager* currentDecals = nullptr;

/// Twice as large as the decal: what counts as near it.
MathPrim::Rect2f GetOverlapBox(const TT::SplatInfo& decal)
{
    const float cos = std::abs(std::cos(decal.angle)), sin = std::abs(std::sin(decal.angle));
    const float width = std::abs(decal.size.x), height = std::abs(decal.size.y);
    const float reachX = std::max(width * cos, height * sin), reachY = std::max(width * sin, height * cos);
    return {decal.position.x - reachX, decal.position.x + reachX, decal.position.y - reachY,
            decal.position.y + reachY};
}

bool IsPlaceable(const TT::SplatInfo& decal)
{
    return std::abs(decal.position.x) + std::abs(decal.position.y) + std::abs(decal.size.x) +
               std::abs(decal.size.y) + std::abs(decal.angle) <
           1e9f;
}
}

DecalManager::DecalManager(const GroundParts& parts) : mParts(parts)
{
    mCells.worldBounds = parts.layout.GetWorldRect();
    mCells.Resize(int(parts.layout.chunksX), int(parts.layout.chunksY));
    parts.chunkManager->ForEachIn(
        mCells.GetAll(), [&](const ChunkRenderRecord& chunk) { mCells.Fill(chunk.column, chunk.row); });
    RegisterDecalCommands(mCommands);
    currentDecals = this;
}

DecalManager::~DecalManager()
{
    if (currentDecals == this)
    {
        currentDecals = nullptr;
    }
    mCommands.Unregister();
}

DecalManager* DecalManager::GetCurrent()
{
    return currentDecals;
}

/// Without a device there is no texture to fail: the decal is kept for the files.
bool DecalManager::FetchTexture(const char* name, Inv::ResourceRef& out) const
{
    return !sp::Device::Instance() ||
           ra::LoadTextureSet((std::string("data:") + GetTextureFolder() + "/" + name).c_str(), out);
}

bool DecalManager::PrecacheTexture(const char* name)
{
    Inv::ResourceRef texture;
    return FetchTexture(name, texture);
}

bool DecalManager::ReloadTextures()
{
    std::set<Inv::Resource*> done;
    mDecals.ForEach([&](const DecalRecord& decal) {
        if (decal.texture && done.insert(decal.texture.Get()).second)
        {
            Inv::Warehouse::Reload(decal.texture, ra::TextureSetTypeInfo());
        }
    });
    return true;
}

// Changes ---------------------------------------------------------------------------------------------------

void DecalManager::Link(const DecalHandle& handle)
{
    DecalRecord& decal = *mDecals.Get(handle);
    if (!IsPlaceable(decal))
    {
        return;
    }
    decal.worldBounds = TT::ComputeRotatedExtent(
        decal.position, {std::abs(decal.size.x), std::abs(decal.size.y)}, decal.angle);
    decal.cellSpan = mCells.GetSpan(decal.worldBounds);
    if (decal.size.x != 0 && decal.size.y != 0)
    {
        const float cos = std::cos(decal.angle), sin = std::sin(decal.angle);
        const float width = decal.flipX ? -decal.size.x : decal.size.x;
        const float height = decal.flipY ? -decal.size.y : decal.size.y;
        decal.xy2uv = {cos / width, sin / height, -sin / width, cos / height};
    }
    TT::ForEachCell(decal.cellSpan, [&](int column, int row) {
        if (auto* list = mCells.Find(column, row))
        {
            const auto getOrder = [&](const DecalHandle& other) { return mDecals.Get(other)->drawOrder; };
            list->insert(std::ranges::lower_bound(*list, decal.drawOrder, {}, getOrder), handle);
        }
    });
}

void DecalManager::Unlink(const DecalHandle& handle)
{
    TT::ForEachCell(std::exchange(mDecals.Get(handle)->cellSpan, TT::NoCells), [&](int column, int row) {
        if (auto* list = mCells.Find(column, row))
        {
            std::erase(*list, handle);
        }
    });
}

DecalHandle DecalManager::Add(const Info& info, uint32_t id, const Inv::ResourceRef& texture)
{
    const DecalHandle handle = mDecals.Allocate(DecalRecord{info, id, texture});
    Link(handle);
    return handle;
}

DecalHandle DecalManager::CreateDecal(const char* name, const Math::Vector2f& position,
                                      const Math::Vector2f& size, float angle, bool flipX, bool flipY,
                                      MathPrim::PackedColour colour)
{
    const uint32_t id = mNextId++;
    Inv::ResourceRef texture;
    return FetchTexture(name, texture)
               ? Add({name, position, size, angle, colour, 0, flipX, flipY, 0}, id, texture)
               : DecalHandle{};
}

bool DecalManager::DestroyDecal(const DecalHandle& decal)
{
    if (mDecals.IsValidHandle(decal))
    {
        Unlink(decal);
    }
    return mDecals.Release(decal);
}

DecalHandle DecalManager::CloneDecal(const DecalHandle& decal)
{
    const DecalRecord* record = mDecals.Get(decal);
    return record ? Add(*record, mNextId++, record->texture) : DecalHandle{};
}

bool DecalManager::SetTexture(const DecalHandle& decal, const char* name)
{
    DecalRecord* record = mDecals.Get(decal);
    Inv::ResourceRef texture;
    if (!record || !FetchTexture(name, texture))
    {
        return false;
    }
    record->textureName = name;
    record->texture = texture;
    return true;
}

bool DecalManager::SetInfo(const DecalHandle& decal, const TT::SplatInfo& info)
{
    DecalRecord* record = mDecals.Get(decal);
    if (record)
    {
        Unlink(decal);
        static_cast<Info&>(*record) = info;
        Link(decal);
    }
    return record != nullptr;
}

bool DecalManager::SizeToTexture(const DecalHandle& decal)
{
    const DecalRecord* record = mDecals.Get(decal);
    const auto* set = record ? record->texture.Data<ra::TextureSet>() : nullptr;
    return set && SetSize(decal, Math::Vector2f{float(set->GetTexture()->GetWidth()),
                                                float(set->GetTexture()->GetHeight())} *
                                     DecalUnitsPerTexel);
}

bool DecalManager::AddFlags(const DecalHandle& decal, uint32_t flags)
{
    uint32_t present;
    return GetFlags(decal, present) && SetFlags(decal, present | flags);
}

bool DecalManager::RemoveFlags(const DecalHandle& decal, uint32_t flags)
{
    uint32_t present;
    return GetFlags(decal, present) && SetFlags(decal, present & ~flags);
}

/// direction: 1 to the front, -1 to the back.
bool DecalManager::Restack(const DecalHandle& decal, int direction)
{
    const DecalRecord* own = mDecals.Get(decal);
    if (!own || !IsPlaceable(*own))
    {
        return false;
    }
    const MathPrim::Rect2f box = GetOverlapBox(*own), none;
    int64_t steps = 0;
    mCells.ForEachEntry(mCells.GetAll(), [&](const DecalHandle& handle) {
        const DecalRecord& other = *mDecals.Get(handle);
        const MathPrim::Rect2f near = GetOverlapBox(other);
        if (handle != decal && box != none && near != none && near.xmin <= box.xmax &&
            near.xmax >= box.xmin && near.ymin <= box.ymax && near.ymax >= box.ymin)
        {
            steps = std::max({steps, int64_t(1), int64_t(other.drawOrder) * direction + 1});
        }
    });
    return SetDrawOrder(decal, int32_t(std::min<int64_t>(steps, INT32_MAX)) * direction);
}

// Questions -------------------------------------------------------------------------------------------------

bool DecalManager::GetInfo(const DecalHandle& decal, TT::SplatInfo& out) const
{
    const DecalRecord* record = mDecals.Get(decal);
    if (record)
    {
        out = *record;
    }
    return record != nullptr;
}

const char* DecalManager::GetTextureName(const DecalHandle& decal) const
{
    const DecalRecord* record = mDecals.Get(decal);
    return record ? record->textureName.c_str() : nullptr;
}

bool DecalManager::HasAnyWith(uint32_t flags)
{
    uint32_t all = 0;
    mDecals.ForEach([&](const DecalRecord& decal) { all |= decal.flags; });
    return all & flags;
}

DecalHandle DecalManager::FindById(uint32_t id) const
{
    std::vector<DecalHandle> found;
    Enumerate(found, [&](const DecalHandle& decal) { return mDecals.Get(decal)->id == id; });
    return found.empty() ? DecalHandle{} : found.front();
}

void DecalManager::Enumerate(std::vector<DecalHandle>& out, const HandlePred& accepts) const
{
    out.clear();
    std::set<const DecalRecord*> met;
    mCells.ForEachEntry(mCells.GetAll(), [&](const DecalHandle& handle) {
        const DecalRecord* decal = mDecals.Get(handle);
        if (met.insert(decal).second && (accepts ? accepts(handle) : !(decal->flags & TT::MarkExcluded)))
        {
            out.push_back(handle);
        }
    });
}

void DecalManager::FindInVolume(const MathPrim::Frustum& volume, const HeightSampler& getHeight,
                                std::vector<DecalHandle>& out) const
{
    Enumerate(out, [&](const DecalHandle& handle) {
        const DecalRecord& decal = *mDecals.Get(handle);
        const auto [x, z] = decal.position;
        Math::Vector3f corners[8];
        MathPrim::ComputeBoxCorners({{x, getHeight(x, z), z},
                                     {decal.size.x / 2, 1, decal.size.y / 2},
                                     Matrix3::RotationY(decal.angle)},
                                    corners);
        return !(decal.flags & TT::MarkUnseen) && volume.ContainsCube(corners);
    });
}

void DecalManager::FindAtPoint(const Math::Vector2f& point, std::vector<DecalHandle>& out) const
{
    out.clear();
    mCells.ForEachEntry(mCells.GetSpan({point.x, point.x, point.y, point.y}), [&](const DecalHandle& handle) {
        const DecalRecord& decal = *mDecals.Get(handle);
        const Math::Vector2f way = point - decal.position;
        const float cos = std::cos(decal.angle), sin = std::sin(decal.angle);
        if (!(decal.flags & TT::MarkUnseen) && std::abs(cos * way.x - sin * way.y) <= decal.size.x / 2 &&
            std::abs(sin * way.x + cos * way.y) <= decal.size.y / 2)
        {
            out.push_back(handle);
        }
    });
}

void DecalManager::CollectVisible(const MathPrim::Frustum& frustum,
                                  std::vector<const DecalRecord*>& out) const
{
    out.clear();
    TT::ForEachCell(mCells.GetAll(), [&](int column, int row) {
        const auto* list = mCells.Find(column, row);
        if (!list || list->empty() || !mParts.chunkManager->IsVisible(column, row, frustum))
        {
            return;
        }
        for (const DecalHandle& handle : *list)
        {
            if (const DecalRecord* decal = mDecals.Get(handle); !(decal->flags & TT::MarkUnseen))
            {
                out.push_back(decal);
            }
        }
    });
    // across the cells too, or which of two lies on top would change with the chunks in sight
    std::ranges::sort(out, {},
                      [](const DecalRecord* one) { return std::tuple(one->drawOrder, ~one->id, one); });
    out.erase(std::unique(out.begin(), out.end()), out.end());
}

// Files -----------------------------------------------------------------------------------------------------

void DecalManager::Save(Chunky& out) const
{
    std::vector<DecalHandle> saved;
    Enumerate(saved, [&](const DecalHandle& decal) {
        return (mDecals.Get(decal)->flags & (TT::MarkPersistent | TT::MarkExcluded)) == TT::MarkPersistent;
    });
    std::ranges::stable_sort(saved, {}, [&](const DecalHandle& decal) { return mDecals.Get(decal)->id; });

    out.WriteFolderChunk(DecalsChunk, 2000);
    out.WriteDataChunk(DataChunkId, 2001);
    out.WriteU32(uint32_t(saved.size()));
    out.WriteI32(mCells.GetColumnCount());
    out.WriteI32(mCells.GetRowCount());
    const MathPrim::Rect2f& bounds = mCells.worldBounds;
    for (const float side : {bounds.xmin, bounds.xmax, bounds.ymin, bounds.ymax})
    {
        out.WriteF32(side);
    }
    out.WriteU32(mNextId);
    out.PopChunk();

    out.WriteDataChunk(DecalCellsChunk, 2000);
    out.WriteI32(mCells.GetColumnCount() * mCells.GetRowCount());
    TT::ForEachCell(mCells.GetAll(), [&](int column, int row) { out.WriteBool(mCells.Find(column, row)); });
    out.PopChunk();

    for (const DecalHandle& handle : saved)
    {
        const DecalRecord& decal = *mDecals.Get(handle);
        TT::SaveSplatInfo(out, DecalChunk, decal.id, decal);
    }
    out.PopChunk();
}

void DecalManager::ReadCells(Chunky& in, uint32_t columns)
{
    const int rows = mCells.GetRowCount();
    mCells.Resize(0, 0);
    mCells.Resize(int(columns), rows);
    in.ReadDataChunk(DecalCellsChunk, 2000);
    for (uint32_t i = 0, count = in.ReadCount(1); i < count; ++i)
    {
        if (in.ReadBool())
        {
            mCells.Fill(int(i % columns), int(i / columns));
        }
    }
    in.PopChunk();
}

void DecalManager::ReadDecal(Chunky& in, bool hasId)
{
    uint32_t storedId = 0;
    const Info info = TT::LoadSplatInfo(in, DecalChunk, storedId);
    const uint32_t id = hasId ? storedId : mNextId++;
    if (Inv::ResourceRef texture;
        FetchTexture(info.textureName.c_str(), texture) || FetchTexture("default_splat", texture))
    {
        Add(info, id, texture);
        return;
    }
    dbTimeStampedTracefAux("DecalManager::Load - decal '%s' could not be created.\n", info.textureName);
}

std::unique_ptr<DecalManager> DecalManager::Load(Chunky& in, const GroundParts& parts)
{
    in.ReadFolderChunk(DecalsChunk, 2000);
    auto manager = std::make_unique<DecalManager>(parts);
    const bool hasIds = in.ReadDataChunk(DataChunkId, 2001).GetVersion() > 2000;
    const uint32_t count = in.ReadU32(), columns = in.ReadU32(), rows = in.ReadU32();
    MathPrim::Rect2f bounds;
    for (float* side : {&bounds.xmin, &bounds.xmax, &bounds.ymin, &bounds.ymax})
    {
        *side = in.ReadF32();
    }
    const float width = bounds.xmax - bounds.xmin, depth = bounds.ymax - bounds.ymin;
    manager->mNextId = hasIds ? in.ReadU32() : 1;
    in.PopChunk();
    if (columns == parts.layout.chunksX && rows == parts.layout.chunksY && width > 0 && depth > 0 &&
        std::isfinite(width + depth))
    {
        manager->mCells.worldBounds = bounds;
        manager->ReadCells(in, columns);
    }
    else // of another ground: they lie on this one, as far as it reaches
    {
        in.ReadDataChunk(DecalCellsChunk, 2000);
        in.PopChunk();
    }
    for (uint32_t i = 0; i < count; ++i)
    {
        manager->ReadDecal(in, hasIds);
    }
    in.PopChunk();
    return manager;
}
}
