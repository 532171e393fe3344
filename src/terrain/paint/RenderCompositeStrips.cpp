#include "terrain/paint/RenderCompositeStrips.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "kits/vault/Path.h"
#include "terrain/paint/SplatStamper.h"
#include "terrain/paint/pages/TextureMaterial.h"

namespace Dirt::TT
{
namespace
{
std::string MakeStripTextureName(const std::string& given)
{
    std::string name = given.substr(0, fs::MaxPath - 1);
    fs::BracketConvert(name);
    return name;
}

bool IsInTriangle(const Math::Vector2f& point, const LayerVertex* corners)
{
    const Math::Vector2f& first = corners[0].position;
    const MathPrim::Triangle2f triangle{first, corners[1].position - first, corners[2].position - first};
    return MathPrim::PointInTriangle2D(triangle, point);
}
}

RenderCompositeStrips::RenderCompositeStrips(const CompositeSettings& settings) : mSettings(settings)
{
    CreateDeviceObjects();
}

RenderCompositeStrips::~RenderCompositeStrips() = default;

void RenderCompositeStrips::SetChangeCallback(std::function<void(int column, int row)> callback)
{
    mChanged = std::move(callback);
}

void RenderCompositeStrips::ClearAllCells()
{
    ForEachCell(mCells.GetAll(), [this](int column, int row) { mCells.Fill(column, row); });
}

// Textures --------------------------------------------------------------------------------------------------

void RenderCompositeStrips::ApplyPackSizes(const PageSizeList* sizesByChannel)
{
    mMaterials.CreateChannels("Strip", GetTextureFolder(), sizesByChannel, mSettings);
    Rebuild(); // the old pages are gone
}

bool RenderCompositeStrips::Rebuild()
{
    std::vector<std::string> names;
    mStrips.ForEach([&](const StripRecord& strip) { names.push_back(strip.description.texture); });
    mMaterials.Clear();
    PreloadTextures(names);
    mStrips.ForEach([this](StripRecord& strip) {
        mMaterials.LookupOrAdd(MakeSplatPath(strip.description.texture), strip.fragments);
    });
    RebuildAllStrips();
    return true;
}

void RenderCompositeStrips::PreloadTextures(const std::vector<std::string>& names)
{
    std::unordered_set<std::string> seen;
    for (const std::string& name : names)
    {
        if (seen.insert(name).second)
        {
            mMaterials.AddTexture(MakeSplatPath(name), 0);
        }
    }
    if (!mMaterials.LookupOrAdd(TextureMaterial::DefaultSplat, mDefaultFragments) &&
        mMaterials.HasChannel(MaterialPackSet::Diffuse))
    {
        dbWarningfAux(ArtChannel, "Default Terrain Strip Texture '%s' could not be loaded!",
                      TextureMaterial::DefaultSplat);
    }
    mMaterials.Flush();
}

/// True where there are no packs: nothing is missing that could be drawn.
bool RenderCompositeStrips::LookUpTexture(const std::string& name, MaterialPackSet::Fragments& out)
{
    const uint32_t layout = mMaterials.GetLayoutVersion();
    const bool isThere = mMaterials.LookupOrAdd(MakeSplatPath(name), out);
    if (mMaterials.GetLayoutVersion() != layout)
    {
        RebuildAllStrips();
    }
    return isThere || !mMaterials.HasChannel(MaterialPackSet::Diffuse);
}

void RenderCompositeStrips::RebuildAllStrips()
{
    for (const StripHandle strip : SortByLinking(CollectAll()))
    {
        RefreshStrip(strip);
    }
    if (mChanged)
    {
        ForEachCell(mCells.GetAll(), mChanged);
    }
}

// Geometry and cells ----------------------------------------------------------------------------------------

void RenderCompositeStrips::ReleaseVertices(StripRecord& strip)
{
    for (const StripRecord::CellReference& reference : std::exchange(strip.references, {}))
    {
        mVertexPool.Free(reference.vertexRange);
    }
}

void RenderCompositeStrips::BuildGeometry(StripRecord& strip)
{
    uint32_t width = 0, height = 0;
    mMaterials.GetFragmentSize(strip.fragments, width, height);
    strip.vertices = BuildStripVertices(strip.description, width, height);
    strip.placement = mMaterials.GetPlacement(strip.fragments, mDefaultFragments);
    strip.bounds = MathPrim::Rect2f::Empty();
    ReleaseVertices(strip);

    std::map<std::pair<int, int>, size_t> referenceOfCell;
    for (size_t first = 0; first + 3 < strip.vertices.size(); first += 2)
    {
        MathPrim::Rect2f quad = MathPrim::Rect2f::Empty();
        for (const LayerVertex& vertex : std::span(strip.vertices).subspan(first, 4))
        {
            MathPrim::Rect::ExtendByPoint(vertex.position, quad);
            MathPrim::Rect::ExtendByPoint(vertex.position, strip.bounds);
        }
        ForEachCell(mCells.GetSpan(quad), [&](int column, int row) {
            const auto [entry, isNew] = referenceOfCell.try_emplace({column, row}, strip.references.size());
            if (isNew)
            {
                strip.references.push_back({column, row, first, first});
            }
            strip.references[entry->second].lastVertex = first + 3;
        });
    }
    for (StripRecord::CellReference& reference : strip.references)
    {
        const size_t count = reference.lastVertex - reference.firstVertex + 1;
        reference.vertexRange = mVertexPool.Allocate(int(count));
        LayerVertex::Write(std::span(strip.vertices).subspan(reference.firstVertex, count), strip.placement,
                           mVertexPool, reference.vertexRange);
    }
}

void RenderCompositeStrips::Link(StripHandle handle)
{
    StripRecord& strip = *mStrips.Get(handle);
    strip.cells = mCells.GetSpan(strip.bounds);
    strip.linkedAt = ++mLinkCount;
    if (mChanged)
    {
        ForEachCell(strip.cells, mChanged);
    }
    const auto getOrder = [this](const CellNode& node) { return mStrips.Get(node.strip)->description.order; };
    for (size_t i = 0; i < strip.references.size(); ++i)
    {
        if (std::vector<CellNode>* list = mCells.Find(strip.references[i].column, strip.references[i].row))
        {
            list->insert(std::ranges::lower_bound(*list, strip.description.order, {}, getOrder), {handle, i});
        }
    }
}

void RenderCompositeStrips::Unlink(StripHandle handle)
{
    ForEachCell(std::exchange(mStrips.Get(handle)->cells, NoCells), [&](int column, int row) {
        if (mChanged)
        {
            mChanged(column, row);
        }
        if (std::vector<CellNode>* list = mCells.Find(column, row))
        {
            std::erase_if(*list, [&](const CellNode& node) { return node.strip == handle; });
        }
    });
}

// Coming and going ------------------------------------------------------------------------------------------

StripHandle RenderCompositeStrips::Create(StripDescription description)
{
    StripRecord strip(std::move(description));
    if (!LookUpTexture(strip.description.texture, strip.fragments))
    {
        dbWarningfAux(ArtChannel, "SPLAT : texture '%s' not loaded",
                      MakeSplatPath(strip.description.texture));
    }
    BuildGeometry(strip);
    const StripHandle handle = mStrips.Allocate(std::move(strip));
    Link(handle);
    return handle;
}

StripHandle RenderCompositeStrips::AddStrip(std::span<const Math::Vector2f> points,
                                            const std::string& texture, float width)
{
    if (points.size() <= BSpline::Degree)
    {
        return {};
    }
    return Create({mNextStripId++, MakeStripTextureName(texture), StripSpline(points, width, 0)});
}

StripHandle RenderCompositeStrips::CloneStrip(StripHandle source)
{
    const StripRecord* original = mStrips.Get(source);
    if (!original)
    {
        return {};
    }
    StripDescription description = original->description;
    description.id = mNextStripId++;
    return Create(std::move(description));
}

bool RenderCompositeStrips::RemoveStrip(StripHandle strip)
{
    StripRecord* record = mStrips.Get(strip);
    if (!record)
    {
        return false;
    }
    Unlink(strip);
    ReleaseVertices(*record);
    return mStrips.Release(strip);
}

// Changes ---------------------------------------------------------------------------------------------------

template<class Edit>
bool RenderCompositeStrips::Change(StripHandle handle, bool needsGeometry, const Edit& edit)
{
    StripRecord* strip = mStrips.Get(handle);
    if (!strip)
    {
        return false;
    }
    Unlink(handle);
    edit(strip->description);
    if (needsGeometry)
    {
        BuildGeometry(*strip);
    }
    Link(handle);
    return true;
}

bool RenderCompositeStrips::SetTexture(StripHandle strip, const std::string& texture)
{
    StripRecord* record = mStrips.Get(strip);
    const std::string name = MakeStripTextureName(texture);
    if (!record || record->description.texture == name)
    {
        return record != nullptr;
    }
    MaterialPackSet::Fragments fragments;
    if (!LookUpTexture(name, fragments))
    {
        dbWarningfAux(ArtChannel, "STRIP : texture '%s' not loaded", MakeSplatPath(name));
    }
    record->fragments = fragments;
    return Change(strip, true, [&](StripDescription& description) { description.texture = name; });
}

bool RenderCompositeStrips::SetTiling(StripHandle strip, float tiling)
{
    float old = 0;
    return GetTiling(strip, old) && (old == tiling || Change(strip, true, [=](StripDescription& description) {
                                         description.tiling = tiling;
                                     }));
}

bool RenderCompositeStrips::SetOrder(StripHandle strip, int32_t order)
{
    return Change(strip, false, [=](StripDescription& description) { description.order = order; });
}

/// direction: 1 upwards, -1 downwards.
bool RenderCompositeStrips::MoveBeyondAll(StripHandle strip, int direction)
{
    std::vector<StripHandle> all;
    ListStrips(all);
    const auto getOrder = [this](StripHandle other) {
        return int64_t(mStrips.Get(other)->description.order);
    };
    const auto outermost =
        std::ranges::max_element(all, {}, [&](StripHandle other) { return getOrder(other) * direction; });
    if (outermost == all.end() || *outermost == strip)
    {
        return mStrips.IsValidHandle(strip);
    }
    return SetOrder(strip,
                    int32_t(std::clamp<int64_t>(getOrder(*outermost) + direction, INT32_MIN, INT32_MAX)));
}

bool RenderCompositeStrips::BringToFront(StripHandle strip)
{
    return MoveBeyondAll(strip, 1);
}

bool RenderCompositeStrips::SendToBack(StripHandle strip)
{
    return MoveBeyondAll(strip, -1);
}

bool RenderCompositeStrips::SetFlags(StripHandle strip, uint32_t flags)
{
    return Change(strip, false, [=](StripDescription& description) { description.flags = flags; });
}

bool RenderCompositeStrips::SetColours(StripHandle strip, const ColourGradient& colours)
{
    return Change(strip, true, [&](StripDescription& description) { description.colours = colours; });
}

bool RenderCompositeStrips::SetFlipAcross(StripHandle strip, bool flip)
{
    return Change(strip, true, [=](StripDescription& description) { description.flipAcross = flip; });
}

bool RenderCompositeStrips::SetFlipAlong(StripHandle strip, bool flip)
{
    return Change(strip, true, [=](StripDescription& description) { description.flipAlong = flip; });
}

StripSpline* RenderCompositeStrips::GetSpline(StripHandle strip)
{
    StripRecord* record = mStrips.Get(strip);
    return record ? &record->description.spline : nullptr;
}

bool RenderCompositeStrips::RefreshStrip(StripHandle strip)
{
    return Change(strip, true, [](StripDescription&) {});
}

// Questions -------------------------------------------------------------------------------------------------

template<class T>
bool RenderCompositeStrips::Get(StripHandle handle, T StripDescription::*member, T& out) const
{
    const StripRecord* strip = mStrips.Get(handle);
    if (strip)
    {
        out = strip->description.*member;
    }
    return strip != nullptr;
}

bool RenderCompositeStrips::GetId(StripHandle strip, int32_t& out) const
{
    return Get(strip, &StripDescription::id, out);
}

const char* RenderCompositeStrips::GetTextureName(StripHandle strip) const
{
    const StripRecord* record = mStrips.Get(strip);
    return record ? record->description.texture.c_str() : nullptr;
}

bool RenderCompositeStrips::GetTiling(StripHandle strip, float& out) const
{
    return Get(strip, &StripDescription::tiling, out);
}

bool RenderCompositeStrips::GetOrder(StripHandle strip, int32_t& out) const
{
    return Get(strip, &StripDescription::order, out);
}

bool RenderCompositeStrips::GetFlags(StripHandle strip, uint32_t& out) const
{
    return Get(strip, &StripDescription::flags, out);
}

bool RenderCompositeStrips::GetColours(StripHandle strip, ColourGradient& out) const
{
    return Get(strip, &StripDescription::colours, out);
}

bool RenderCompositeStrips::GetFlipAcross(StripHandle strip, bool& out) const
{
    return Get(strip, &StripDescription::flipAcross, out);
}

bool RenderCompositeStrips::GetFlipAlong(StripHandle strip, bool& out) const
{
    return Get(strip, &StripDescription::flipAlong, out);
}

const std::vector<LayerVertex>* RenderCompositeStrips::GetVertices(StripHandle strip) const
{
    const StripRecord* record = mStrips.Get(strip);
    return record ? &record->vertices : nullptr;
}

bool RenderCompositeStrips::GetTextureSize(StripHandle strip, uint32_t& width, uint32_t& height) const
{
    const StripRecord* record = mStrips.Get(strip);
    return record && mMaterials.GetFragmentSize(record->fragments, width, height);
}

std::vector<StripHandle> RenderCompositeStrips::CollectAll() const
{
    std::vector<StripHandle> all;
    std::unordered_set<const StripRecord*> seen;
    mCells.ForEachEntry(mCells.GetAll(), [&](const CellNode& node) {
        if (seen.insert(mStrips.Get(node.strip)).second)
        {
            all.push_back(node.strip);
        }
    });
    return all;
}

/// Linked again in this sequence, strips of the same order lie as they lay.
std::vector<StripHandle> RenderCompositeStrips::SortByLinking(std::vector<StripHandle> strips) const
{
    std::ranges::sort(strips, {}, [this](StripHandle strip) { return mStrips.Get(strip)->linkedAt; });
    return strips;
}

StripHandle RenderCompositeStrips::FindStrip(int32_t id) const
{
    const std::vector<StripHandle> all = CollectAll();
    const auto found =
        std::ranges::find(all, id, [this](StripHandle strip) { return mStrips.Get(strip)->description.id; });
    return found == all.end() ? StripHandle() : *found;
}

void RenderCompositeStrips::ListStrips(std::vector<StripHandle>& out) const
{
    out = CollectAll();
    std::erase_if(out,
                  [this](StripHandle strip) { return mStrips.Get(strip)->description.flags & MarkExcluded; });
}

void RenderCompositeStrips::PickStrips(const MathPrim::Frustum& shape, const HeightSource& getHeight,
                                       std::vector<StripHandle>& out, const Filter& accepts) const
{
    const auto lift = [&](const LayerVertex& vertex) {
        const auto [x, z] = vertex.position;
        return Math::Vector3f{x, getHeight(x, z), z};
    };
    out.clear();
    for (const StripHandle handle : CollectAll())
    {
        const StripRecord& strip = *mStrips.Get(handle);
        if ((accepts && !accepts(handle)) || strip.description.flags & MarkUnseen)
        {
            continue;
        }
        for (size_t i = 0; i + 1 < strip.vertices.size(); i += 2)
        {
            const Math::Vector3f left = lift(strip.vertices[i]);
            if (shape.IntersectsSegment({left, lift(strip.vertices[i + 1]) - left}))
            {
                out.push_back(handle);
                break;
            }
        }
    }
}

void RenderCompositeStrips::StripsAtPoint(const Math::Vector2f& point, std::vector<StripHandle>& out,
                                          const Filter& accepts) const
{
    out.clear();
    mCells.ForEachEntry(mCells.GetSpan({point.x, point.x, point.y, point.y}), [&](const CellNode& node) {
        const StripRecord& strip = *mStrips.Get(node.strip);
        if ((accepts && !accepts(node.strip)) || strip.description.flags & MarkUnseen ||
            !MathPrim::Rect::Contains(strip.bounds, point))
        {
            return;
        }
        const StripRecord::CellReference& run = strip.references[node.reference];
        for (size_t first = run.firstVertex; first + 2 <= run.lastVertex; ++first)
        {
            if (IsInTriangle(point, &strip.vertices[first]))
            {
                out.push_back(node.strip);
                return;
            }
        }
    });
}
}
