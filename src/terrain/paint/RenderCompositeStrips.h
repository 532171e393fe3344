#pragma once

#include <functional>
#include <span>

#include "kits/calc/Camera.h"
#include "kits/calc/HandleList.h"
#include "kits/draw/IndexSet.h"
#include "kits/draw/Shader.h"
#include "kits/draw/Texture.h"
#include "terrain/paint/CellGrid.h"
#include "terrain/paint/StripGeometry.h"
#include "terrain/paint/pages/CompositeJob.h"
#include "terrain/paint/pages/CompositeSettings.h"

namespace Dirt::TT
{
struct StripRecord
{
    /// The run of the strip's vertices that comes near one chunk, and its copy in the pool.
    struct CellReference
    {
        int column, row;
        size_t firstVertex, lastVertex;
        int vertexRange = -1;
    };

    explicit StripRecord(StripDescription from) : description(std::move(from)) {}

    StripDescription description;
    MaterialPackSet::Fragments fragments = MaterialPackSet::NoFragments;
    MaterialPackSet::Placement placement;
    std::vector<LayerVertex> vertices;
    std::vector<CellReference> references;
    MathPrim::Rect2f bounds = MathPrim::Rect2f::Empty();
    MathPrim::Rect2i cells = NoCells; // around all references
    uint64_t linkedAt = 0;            // of strips with the same order the later one lies lower
};
using StripHandle = HandleList<StripRecord>::Handle;

/// The middle layer of the ground's paint: textured ribbons along curves, such as roads. Their vertices are
/// made when they change, not when they are drawn.
///
/// An operation on a handle that is not valid does nothing and answers false or null.
class RenderCompositeStrips
{
public:
    using Filter = std::function<bool(StripHandle)>; // may be empty: takes all
    using HeightSource = std::function<float(float x, float z)>;

    /// The settings must outlive it.
    explicit RenderCompositeStrips(const CompositeSettings& settings);
    ~RenderCompositeStrips();

    static const char* GetTextureFolder() { return "art\\scenarios\\textures\\splats"; }

    /// Packs the textures anew and builds every strip again.
    bool Rebuild();

    /// Null for fewer than four points.
    StripHandle AddStrip(std::span<const Math::Vector2f> points, const std::string& texture, float width);
    StripHandle CloneStrip(StripHandle source);
    bool RemoveStrip(StripHandle strip);

    StripHandle FindStrip(int32_t id) const;

    /// All but the excluded ones.
    void ListStrips(std::vector<StripHandle>& out) const;

    bool SetTexture(StripHandle strip, const std::string& texture);
    bool SetTiling(StripHandle strip, float tiling);
    bool SetOrder(StripHandle strip, int32_t order);
    bool BringToFront(StripHandle strip);
    bool SendToBack(StripHandle strip);
    bool SetFlags(StripHandle strip, uint32_t flags);
    bool SetColours(StripHandle strip, const ColourGradient& colours);
    bool SetFlipAcross(StripHandle strip, bool flip);
    bool SetFlipAlong(StripHandle strip, bool flip);

    /// May be edited in place; RefreshStrip makes that show.
    StripSpline* GetSpline(StripHandle strip);
    bool RefreshStrip(StripHandle strip);

    bool GetId(StripHandle strip, int32_t& out) const;
    const char* GetTextureName(StripHandle strip) const;
    bool GetTiling(StripHandle strip, float& out) const;
    bool GetOrder(StripHandle strip, int32_t& out) const;
    bool GetFlags(StripHandle strip, uint32_t& out) const;
    bool GetColours(StripHandle strip, ColourGradient& out) const;
    bool GetFlipAcross(StripHandle strip, bool& out) const;
    bool GetFlipAlong(StripHandle strip, bool& out) const;
    const std::vector<LayerVertex>* GetVertices(StripHandle strip) const;
    bool GetTextureSize(StripHandle strip, uint32_t& width, uint32_t& height) const;

    // Of those that are drawn. The first takes strips with a sample inside the shape; at a point a strip is
    // found once for each chunk near by that lists it.
    void PickStrips(const MathPrim::Frustum& shape, const HeightSource& getHeight,
                    std::vector<StripHandle>& out, const Filter& accepts = {}) const;
    void StripsAtPoint(const Math::Vector2f& point, std::vector<StripHandle>& out,
                       const Filter& accepts = {}) const;

    // For the composite ---

    void SetWorldBounds(const MathPrim::Rect2f& bounds) { mCells.worldBounds = bounds; }
    void SetChangeCallback(std::function<void(int column, int row)> callback);
    void Resize(int columns, int rows) { mCells.Resize(columns, rows); }
    void FillCell(int column, int row) { mCells.Fill(column, row); }
    void ClearAllCells();
    void ApplyPackSizes(const PageSizeList* sizesByChannel);

    /// Into the target that is bound, whose size is in texels.
    void DrawBatch(std::span<const CompositeJob> jobs, const Math::Vector2f& worldSize,
                   const Math::Vector2f& targetSize, int pass, PaintCounts::Layer& counts);

    /// Throws Chunky::Exception for a damaged file.
    void Load(Chunky& in);
    void Save(Chunky& out) const;

private:
    struct CellNode
    {
        StripHandle strip;
        size_t reference; // the strip's for this cell
    };

    /// What the pieces of one draw share.
    struct DrawState
    {
        sp::VertexSet *vertices = nullptr, *slots = nullptr;
        sp::Texture *texture0 = nullptr, *texture1 = nullptr, *mask = nullptr;
        bool operator==(const DrawState&) const = default;
    };

    /// The pieces of one draw. Each chunk has a slot in the shader's arrays, which its vertices name.
    struct Batch
    {
        struct Run
        {
            int firstVertex, vertexCount;
            size_t slot;
        };
        DrawState state;
        std::vector<Run> runs;
        int indexCount = 0;
        std::vector<Math::Vector4f> viewports, windows; // by slot
    };

    StripHandle Create(StripDescription description);
    template<class Edit> bool Change(StripHandle handle, bool needsGeometry, const Edit& edit);
    template<class T> bool Get(StripHandle handle, T StripDescription::*member, T& out) const;
    std::vector<StripHandle> CollectAll() const;
    std::vector<StripHandle> SortByLinking(std::vector<StripHandle> strips) const;
    bool MoveBeyondAll(StripHandle strip, int direction);
    void BuildGeometry(StripRecord& strip);
    void ReleaseVertices(StripRecord& strip);
    void Link(StripHandle handle);
    void Unlink(StripHandle handle);

    bool LookUpTexture(const std::string& name, MaterialPackSet::Fragments& out);
    void PreloadTextures(const std::vector<std::string>& names);
    void RebuildAllStrips();
    void CreateDeviceObjects();
    void DrawCell(const std::vector<CellNode>& nodes, const Math::Vector4f& viewport,
                  const Math::Vector4f& window, int pass, PaintCounts::Layer& counts);
    void Flush(int pass, PaintCounts::Layer& counts);

    const CompositeSettings& mSettings;
    CellGrid<CellNode> mCells; // each list from the lowest strip to the highest
    HandleList<StripRecord> mStrips;
    std::function<void(int, int)> mChanged;
    int32_t mNextStripId = 0;
    uint64_t mLinkCount = 0;
    sp::SimpleShader mShader{"terrainstripblend"};
    MaterialPackSet mMaterials;
    MaterialPackSet::Fragments mDefaultFragments = MaterialPackSet::NoFragments;
    VertexRangePool mVertexPool;
    std::unique_ptr<sp::IndexSet> mIndexBuffer;
    std::unique_ptr<sp::Texture> mClipTexture; // opaque inside a chunk, clear around it
    Batch mBatch;
};
}
