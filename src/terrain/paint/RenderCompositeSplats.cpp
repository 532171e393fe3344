#include "terrain/paint/RenderCompositeSplats.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "kits/calc/Geometry.h"
#include "kits/vault/Path.h"

namespace Dirt::TT
{
namespace
{
constexpr float UnitsPerTexel = 0.03125f;

int32_t AddToOrder(int32_t order, int step)
{
    return int32_t(std::clamp<int64_t>(int64_t(order) + step, INT32_MIN, INT32_MAX));
}
}

RenderCompositeSplats::RenderCompositeSplats(const SplatContext& context, const CompositeSettings& settings)
    : mSettings(settings), mStamper(context)
{
    CreateDeviceObjects();
}

RenderCompositeSplats::~RenderCompositeSplats()
{
    for (ChunkQuadtreeNode* node : mAreaGrid ? mAreaGrid->GetNodes() : std::vector<ChunkQuadtreeNode*>())
    {
        node->splatRecords.clear();
    }
}

void RenderCompositeSplats::SetChangeCallback(std::function<void(int column, int row)> callback)
{
    mCellChanged = std::move(callback);
}

// Cells -----------------------------------------------------------------------------------------------------

MathPrim::Rect2i RenderCompositeSplats::GetSpan(const SplatInfo& info) const
{
    return mCells.GetSpan(ComputeRotatedExtent(info.position, info.size, info.angle));
}

void RenderCompositeSplats::Link(SplatHandle handle)
{
    SplatRecord& splat = *mSplats.Get(handle);
    splat.cells = GetSpan(splat.info);
    splat.linkedAt = ++mLinkCount;
    mFlagsInUse |= splat.info.flags;
    const auto getOrder = [this](SplatHandle other) { return mSplats.Get(other)->info.drawOrder; };
    ForEachCell(splat.cells, [&](int column, int row) {
        if (mCellChanged)
        {
            mCellChanged(column, row);
        }
        if (std::vector<SplatHandle>* list = mCells.Find(column, row))
        {
            list->insert(std::ranges::lower_bound(*list, splat.info.drawOrder, {}, getOrder), handle);
        }
    });
    InsertRenderRecords(splat);
}

void RenderCompositeSplats::Unlink(SplatHandle handle)
{
    SplatRecord& splat = *mSplats.Get(handle);
    RemoveRenderRecords(splat);
    ForEachCell(std::exchange(splat.cells, NoCells), [&](int column, int row) {
        if (mCellChanged)
        {
            mCellChanged(column, row);
        }
        if (std::vector<SplatHandle>* list = mCells.Find(column, row))
        {
            std::erase(*list, handle);
        }
    });
}

int32_t RenderCompositeSplats::GetHighestOrder(const MathPrim::Rect2i& cells) const
{
    int32_t highest = 0;
    ForEachCell(cells, [&](int column, int row) {
        if (const std::vector<SplatHandle>* list = mCells.Find(column, row); list && !list->empty())
        {
            highest = std::max(highest, mSplats.Get(list->back())->info.drawOrder);
        }
    });
    return highest;
}

int32_t RenderCompositeSplats::GetLowestOrder(const MathPrim::Rect2i& cells) const
{
    int32_t lowest = 999999;
    ForEachCell(cells, [&](int column, int row) {
        if (const std::vector<SplatHandle>* list = mCells.Find(column, row); list && !list->empty())
        {
            lowest = std::min(lowest, mSplats.Get(list->front())->info.drawOrder);
        }
    });
    return lowest;
}

// Coming and going ------------------------------------------------------------------------------------------

SplatHandle RenderCompositeSplats::Create(uint32_t id, SplatInfo info, bool stamp)
{
    SplatRecord record{.id = id, .info = std::move(info)};
    LookUpTexture(record.info.textureName, record.fragments);
    record.maskIndex = mStamper.MaskIndexOf(record.info.textureName);
    const SplatHandle handle = mSplats.Allocate(record);
    BuildQuad(*mSplats.Get(handle));
    Link(handle);
    if (stamp)
    {
        mStamper.StampTerrainType(record.info, record.maskIndex);
    }
    return handle;
}

SplatHandle RenderCompositeSplats::CreateSplat(const std::string& name, bool stamp)
{
    return Create(mNextId++, {.textureName = name}, stamp);
}

SplatHandle RenderCompositeSplats::CreateSplatAt(const std::string& name, const Math::Vector2f& position,
                                                 const Math::Vector2f& size, float angle,
                                                 MathPrim::PackedColour colour, bool flipX, bool flipY,
                                                 bool onTop, bool stamp)
{
    SplatInfo info{name, position, size, angle, colour, 0, flipX, flipY};
    info.drawOrder = onTop ? AddToOrder(GetHighestOrder(GetSpan(info)), 1) : 0;
    return Create(mNextId++, std::move(info), stamp);
}

SplatHandle RenderCompositeSplats::CloneSplat(SplatHandle source)
{
    const SplatRecord* original = mSplats.Get(source);
    if (!original)
    {
        return {};
    }
    const SplatHandle handle =
        mSplats.Allocate(SplatRecord{mNextId++, original->info, original->fragments, original->maskIndex});
    BuildQuad(*mSplats.Get(handle));
    Link(handle);
    RenumberDrawOrder();
    return handle;
}

bool RenderCompositeSplats::DestroySplat(SplatHandle splat)
{
    const SplatRecord* record = mSplats.Get(splat);
    if (!record)
    {
        return false;
    }
    Unlink(splat);
    mVertexPool.Free(record->vertexRange);
    return mSplats.Release(splat);
}

// Changes ---------------------------------------------------------------------------------------------------

template<class Edit> bool RenderCompositeSplats::Change(SplatHandle handle, const Edit& edit)
{
    SplatRecord* splat = mSplats.Get(handle);
    if (!splat)
    {
        return false;
    }
    Unlink(handle);
    edit(splat->info);
    BuildQuad(*splat);
    Link(handle);
    return true;
}

bool RenderCompositeSplats::SetTexture(SplatHandle splat, const std::string& name)
{
    SplatRecord* record = mSplats.Get(splat);
    if (!record)
    {
        return false;
    }
    MaterialPackSet::Fragments fragments;
    LookUpTexture(name, fragments);
    record->fragments = fragments;
    return Change(splat, [&](SplatInfo& info) { info.textureName = name; });
}

bool RenderCompositeSplats::SetPosition(SplatHandle splat, float x, float y)
{
    return Change(splat, [=](SplatInfo& info) { info.position = {x, y}; });
}

bool RenderCompositeSplats::SetSize(SplatHandle splat, float width, float height)
{
    return Change(splat, [=](SplatInfo& info) { info.size = {width, height}; });
}

bool RenderCompositeSplats::SetAngle(SplatHandle splat, float radians)
{
    return Change(splat, [=](SplatInfo& info) { info.angle = radians; });
}

bool RenderCompositeSplats::SetColour(SplatHandle splat, MathPrim::PackedColour colour)
{
    return Change(splat, [=](SplatInfo& info) { info.colour = colour; });
}

bool RenderCompositeSplats::SetDrawOrder(SplatHandle splat, int32_t order)
{
    return Change(splat, [=](SplatInfo& info) { info.drawOrder = order; });
}

bool RenderCompositeSplats::SetFlipX(SplatHandle splat, bool flip)
{
    return Change(splat, [=](SplatInfo& info) { info.flipX = flip; });
}

bool RenderCompositeSplats::SetFlipY(SplatHandle splat, bool flip)
{
    return Change(splat, [=](SplatInfo& info) { info.flipY = flip; });
}

bool RenderCompositeSplats::SetFlags(SplatHandle splat, uint32_t flags)
{
    SplatRecord* record = mSplats.Get(splat);
    if (record && ((record->info.flags ^ flags) & ~MarkPersistent) == 0) // nothing that shows
    {
        record->info.flags = flags;
        mFlagsInUse |= flags;
        return true;
    }
    return Change(splat, [=](SplatInfo& info) { info.flags = flags; });
}

bool RenderCompositeSplats::AddFlags(SplatHandle splat, uint32_t bits)
{
    uint32_t flags;
    return GetFlags(splat, flags) && SetFlags(splat, flags | bits);
}

bool RenderCompositeSplats::RemoveFlags(SplatHandle splat, uint32_t bits)
{
    uint32_t flags;
    return GetFlags(splat, flags) && SetFlags(splat, flags & ~bits);
}

bool RenderCompositeSplats::SetInfo(SplatHandle splat, const SplatInfo& wanted)
{
    return Change(splat, [&](SplatInfo& info) {
        std::string name = std::move(info.textureName);
        info = wanted;
        info.textureName = std::move(name);
    });
}

bool RenderCompositeSplats::SizeToTexture(SplatHandle splat)
{
    const SplatRecord* record = mSplats.Get(splat);
    uint32_t width, height;
    return record && mPacks.GetFragmentSize(record->fragments, width, height) &&
           SetSize(splat, float(width) * UnitsPerTexel, float(width) * UnitsPerTexel);
}

bool RenderCompositeSplats::BringToFront(SplatHandle splat)
{
    const SplatRecord* record = mSplats.Get(splat);
    return record && SetDrawOrder(splat, AddToOrder(GetHighestOrder(record->cells), 1));
}

bool RenderCompositeSplats::SendToBack(SplatHandle splat)
{
    const SplatRecord* record = mSplats.Get(splat);
    return record && SetDrawOrder(splat, AddToOrder(GetLowestOrder(record->cells), -1));
}

void RenderCompositeSplats::RenumberDrawOrder()
{
    // in the order that all lists have already, so that they stay sorted
    std::vector<SplatHandle> all = CollectAll();
    std::ranges::sort(all, {}, [this](SplatHandle handle) {
        const SplatRecord& splat = *mSplats.Get(handle);
        return std::pair(splat.info.drawOrder, ~splat.linkedAt);
    });
    for (size_t i = 0; i < all.size(); ++i)
    {
        mSplats.Get(all[i])->info.drawOrder = int32_t(2 * i);
    }
}

// Questions -------------------------------------------------------------------------------------------------

template<class T> bool RenderCompositeSplats::Get(SplatHandle handle, T SplatInfo::*member, T& out) const
{
    const SplatRecord* splat = mSplats.Get(handle);
    if (splat)
    {
        out = splat->info.*member;
    }
    return splat != nullptr;
}

bool RenderCompositeSplats::GetId(SplatHandle splat, uint32_t& out) const
{
    const SplatRecord* record = mSplats.Get(splat);
    out = record ? record->id : out;
    return record != nullptr;
}

bool RenderCompositeSplats::GetPosition(SplatHandle splat, Math::Vector2f& out) const
{
    return Get(splat, &SplatInfo::position, out);
}

bool RenderCompositeSplats::GetSize(SplatHandle splat, Math::Vector2f& out) const
{
    return Get(splat, &SplatInfo::size, out);
}

Math::Vector2f RenderCompositeSplats::GetDisplaySize(const SplatRecord& splat) const
{
    uint32_t width, height;
    const bool isKnown = mPacks.GetFragmentSize(splat.fragments, width, height) && width > 0;
    return {splat.info.size.x, splat.info.size.y * (isKnown ? float(height) / float(width) : 1)};
}

bool RenderCompositeSplats::GetDisplaySize(SplatHandle splat, Math::Vector2f& out) const
{
    const SplatRecord* record = mSplats.Get(splat);
    if (record)
    {
        out = GetDisplaySize(*record);
    }
    return record != nullptr;
}

bool RenderCompositeSplats::GetAngle(SplatHandle splat, float& out) const
{
    return Get(splat, &SplatInfo::angle, out);
}

bool RenderCompositeSplats::GetColour(SplatHandle splat, MathPrim::PackedColour& out) const
{
    return Get(splat, &SplatInfo::colour, out);
}

bool RenderCompositeSplats::GetDrawOrder(SplatHandle splat, int32_t& out) const
{
    return Get(splat, &SplatInfo::drawOrder, out);
}

bool RenderCompositeSplats::GetFlipX(SplatHandle splat, bool& out) const
{
    return Get(splat, &SplatInfo::flipX, out);
}

bool RenderCompositeSplats::GetFlipY(SplatHandle splat, bool& out) const
{
    return Get(splat, &SplatInfo::flipY, out);
}

bool RenderCompositeSplats::GetFlags(SplatHandle splat, uint32_t& out) const
{
    return Get(splat, &SplatInfo::flags, out);
}

bool RenderCompositeSplats::GetInfo(SplatHandle splat, SplatInfo& out) const
{
    const SplatRecord* record = mSplats.Get(splat);
    if (record)
    {
        out = record->info;
    }
    return record != nullptr;
}

const char* RenderCompositeSplats::GetTextureName(SplatHandle splat) const
{
    const SplatRecord* record = mSplats.Get(splat);
    return record ? record->info.textureName.c_str() : nullptr;
}

std::vector<SplatHandle> RenderCompositeSplats::CollectAll() const
{
    std::vector<SplatHandle> all;
    std::unordered_set<const SplatRecord*> seen;
    mCells.ForEachEntry(mCells.GetAll(), [&](SplatHandle handle) {
        if (seen.insert(mSplats.Get(handle)).second)
        {
            all.push_back(handle);
        }
    });
    return all;
}

bool RenderCompositeSplats::HasAnyWith(uint32_t flags)
{
    if (mFlagsInUse & flags)
    {
        mFlagsInUse = 0;
        mSplats.ForEach([this](const SplatRecord& splat) { mFlagsInUse |= splat.info.flags; });
    }
    return mFlagsInUse & flags;
}

SplatHandle RenderCompositeSplats::FindById(uint32_t id) const
{
    const std::vector<SplatHandle> all = CollectAll();
    const auto found =
        std::ranges::find(all, id, [this](SplatHandle splat) { return mSplats.Get(splat)->id; });
    return found == all.end() ? SplatHandle() : *found;
}

void RenderCompositeSplats::Enumerate(std::vector<SplatHandle>& out, const HandlePred& accepts) const
{
    out = CollectAll();
    std::erase_if(out, [&](SplatHandle splat) {
        return accepts ? !accepts(splat) : (mSplats.Get(splat)->info.flags & MarkExcluded) != 0;
    });
}

void RenderCompositeSplats::FindInVolume(const MathPrim::Frustum& volume, const HeightSampler& getHeight,
                                         std::vector<SplatHandle>& out, const HandlePred& accepts) const
{
    Enumerate(out, [&](SplatHandle handle) {
        const SplatRecord& splat = *mSplats.Get(handle);
        if ((accepts && !accepts(handle)) || splat.info.flags & MarkUnseen)
        {
            return false;
        }
        const auto [x, z] = splat.info.position;
        const Math::Vector2f size = GetDisplaySize(splat);
        const float sine = std::sin(splat.info.angle), cosine = std::cos(splat.info.angle);
        Math::Vector3f corners[8];
        MathPrim::ComputeBoxCorners({{x, getHeight(x, z), z},
                                     {size.x / 2, 1, size.y / 2},
                                     {{{cosine, 0, -sine}, {0, 1, 0}, {sine, 0, cosine}}}},
                                    corners);
        return volume.ContainsCube(corners);
    });
}

void RenderCompositeSplats::FindAtPoint(const Math::Vector2f& point, std::vector<SplatHandle>& out,
                                        const HandlePred& accepts) const
{
    out.clear();
    mCells.ForEachEntry(mCells.GetSpan({point.x, point.x, point.y, point.y}), [&](SplatHandle handle) {
        const SplatRecord& splat = *mSplats.Get(handle);
        const float x = point.x - splat.info.position.x, y = point.y - splat.info.position.y;
        const float sine = std::sin(splat.info.angle), cosine = std::cos(splat.info.angle);
        const Math::Vector2f size = GetDisplaySize(splat);
        if ((!accepts || accepts(handle)) && !(splat.info.flags & MarkUnseen) &&
            std::abs(cosine * x - sine * y) <= size.x / 2 && std::abs(sine * x + cosine * y) <= size.y / 2)
        {
            out.push_back(handle);
        }
    });
}

bool RenderCompositeSplats::IsDesignerSplat(SplatHandle splat) const
{
    const char* name = GetTextureName(splat);
    return name && (fs::MatchesPattern(name, "ui/*") || fs::MatchesPattern(name, "ui\\*"));
}

void RenderCompositeSplats::ShowDesignerSplats(bool isVisible)
{
    std::vector<SplatHandle> all;
    Enumerate(all);
    for (const SplatHandle splat : all)
    {
        if (IsDesignerSplat(splat))
        {
            if (isVisible)
            {
                RemoveFlags(splat, MarkHidden);
            }
            else
            {
                AddFlags(splat, MarkHidden);
            }
        }
    }
}
}
