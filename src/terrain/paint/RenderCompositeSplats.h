#pragma once

#include <functional>
#include <span>

#include "kits/calc/Camera.h"
#include "kits/calc/HandleList.h"
#include "kits/draw/IndexSet.h"
#include "kits/draw/Shader.h"
#include "terrain/mesh/ChunkQuadtree.h"
#include "terrain/paint/CellGrid.h"
#include "terrain/paint/SplatCommands.h"
#include "terrain/paint/SplatStamper.h"
#include "terrain/paint/pages/CompositeJob.h"
#include "terrain/paint/pages/CompositeSettings.h"
#include "terrain/paint/pages/MaterialPackSet.h"
#include "terrain/paint/pages/VertexRangePool.h"

namespace Dirt::TT
{
struct SplatRecord
{
    uint32_t id = 0;
    SplatInfo info;
    MaterialPackSet::Fragments fragments = MaterialPackSet::NoFragments;
    int maskIndex = -1;
    int vertexRange = -1;
    MathPrim::Rect2i cells = NoCells; // that it is linked into
    uint64_t linkedAt = 0;            // of splats with the same order the later one lies lower
};
using SplatHandle = HandleList<SplatRecord>::Handle;

/// The highest layer of the ground's paint: textured quads that lie anywhere. A change repaints the chunks
/// within half a chunk of the splat.
///
/// An operation on a handle that is not valid does nothing and answers false or null. A splat whose chunks
/// all lack a list (FillCell) is neither drawn, listed nor saved.
class RenderCompositeSplats
{
public:
    using HandlePred = std::function<bool(SplatHandle)>; // may be empty: takes all
    using HeightSampler = std::function<float(float x, float z)>;

    /// The settings must outlive it. "splat_attach" and "splat_orphan" work on the newest compositor.
    RenderCompositeSplats(const SplatContext& context, const CompositeSettings& settings);
    ~RenderCompositeSplats();

    static const char* GetTextureFolder() { return SplatFolder; }

    /// Packs the textures of all splats anew, the most used first.
    bool ReloadTextures();
    bool PrecacheTexture(const std::string& name);
    void GetPackPages(std::vector<sp::Texture*>& out) const;

    /// There is one way of painting only: nothing to choose.
    void Refresh(bool) {}

    /// Told about stamps into the map of materials.
    int AddListener(SplatStamper::Listener listener) { return mStamper.AddListener(std::move(listener)); }
    void RemoveListener(int id) { mStamper.RemoveListener(id); }

    // stamp: writes the splat's material into the terrain's map, where it stays when the splat goes.
    SplatHandle CreateSplat(const std::string& name, bool stamp);
    SplatHandle CreateSplatAt(const std::string& name, const Math::Vector2f& position,
                              const Math::Vector2f& size, float angle, MathPrim::PackedColour colour,
                              bool flipX, bool flipY, bool onTop, bool stamp);
    SplatHandle CloneSplat(SplatHandle source);
    bool DestroySplat(SplatHandle splat);

    bool SetTexture(SplatHandle splat, const std::string& name); // keeps the mask of the old one
    bool SetPosition(SplatHandle splat, float x, float y);
    bool SetSize(SplatHandle splat, float width, float height);
    bool SetAngle(SplatHandle splat, float radians);
    bool SetColour(SplatHandle splat, MathPrim::PackedColour colour);
    bool SetDrawOrder(SplatHandle splat, int32_t order);
    bool SetFlipX(SplatHandle splat, bool flip);
    bool SetFlipY(SplatHandle splat, bool flip);
    bool SetFlags(SplatHandle splat, uint32_t flags);
    bool AddFlags(SplatHandle splat, uint32_t bits);
    bool RemoveFlags(SplatHandle splat, uint32_t bits);
    bool SetInfo(SplatHandle splat, const SplatInfo& info); // all but the name

    /// 32 texels a world unit.
    bool SizeToTexture(SplatHandle splat);

    // Among the splats that share a chunk with it.
    bool BringToFront(SplatHandle splat);
    bool SendToBack(SplatHandle splat);

    /// 0, 2, 4 and so on; the paint stays as it is.
    void RenumberDrawOrder();

    bool GetId(SplatHandle splat, uint32_t& out) const;
    bool GetPosition(SplatHandle splat, Math::Vector2f& out) const;
    bool GetSize(SplatHandle splat, Math::Vector2f& out) const;
    bool GetDisplaySize(SplatHandle splat, Math::Vector2f& out) const; // in the texture's proportions
    bool GetAngle(SplatHandle splat, float& out) const;
    bool GetColour(SplatHandle splat, MathPrim::PackedColour& out) const;
    bool GetDrawOrder(SplatHandle splat, int32_t& out) const;
    bool GetFlipX(SplatHandle splat, bool& out) const;
    bool GetFlipY(SplatHandle splat, bool& out) const;
    bool GetFlags(SplatHandle splat, uint32_t& out) const;
    bool GetInfo(SplatHandle splat, SplatInfo& out) const;
    const char* GetTextureName(SplatHandle splat) const;

    SplatHandle FindById(uint32_t id) const;
    bool HasAnyWith(uint32_t flags); // much cheaper than Enumerate

    /// Each splat once, chunk by chunk. Without a predicate all but the excluded ones.
    void Enumerate(std::vector<SplatHandle>& out, const HandlePred& accepts = {}) const;

    // Of those that are drawn. At a point a splat is found once for each chunk near by that lists it.
    void FindInVolume(const MathPrim::Frustum& volume, const HeightSampler& getHeight,
                      std::vector<SplatHandle>& out, const HandlePred& accepts = {}) const;
    void FindAtPoint(const Math::Vector2f& point, std::vector<SplatHandle>& out,
                     const HandlePred& accepts = {}) const;

    /// Notes of the map's makers: their textures lie in the folder "ui".
    bool IsDesignerSplat(SplatHandle splat) const;
    void ShowDesignerSplats(bool isVisible);

    // For the composite ---

    /// Before the first splat; it must outlive the compositor.
    void SetAreaGrid(ChunkQuadtree& areas) { mAreaGrid = &areas; }
    void SetWorldBounds(const MathPrim::Rect2f& bounds) { mCells.worldBounds = bounds; }
    void SetChangeCallback(std::function<void(int column, int row)> callback);
    void Resize(int columns, int rows) { mCells.Resize(columns, rows); }
    void FillCell(int column, int row) { mCells.Fill(column, row); }
    void BuildPacks(const PageSizeList* sizesByChannel);

    /// Into the target that is bound.
    void DrawBatch(std::span<const CompositeJob> jobs, const Math::Vector2f& worldSize, int pass,
                   PaintCounts::Layer& counts);

    /// The persistent splats. Throws Chunky::Exception for a damaged file.
    void Load(Chunky& in);
    void Save(Chunky& out) const;

private:
    SplatHandle Create(uint32_t id, SplatInfo info, bool stamp);
    template<class Edit> bool Change(SplatHandle handle, const Edit& edit);
    template<class T> bool Get(SplatHandle handle, T SplatInfo::*member, T& out) const;
    std::vector<SplatHandle> CollectAll() const;
    Math::Vector2f GetDisplaySize(const SplatRecord& splat) const;
    MathPrim::Rect2i GetSpan(const SplatInfo& info) const;
    int32_t GetHighestOrder(const MathPrim::Rect2i& cells) const;
    int32_t GetLowestOrder(const MathPrim::Rect2i& cells) const;
    void Link(SplatHandle handle);
    void Unlink(SplatHandle handle);

    bool LookUpTexture(const std::string& name, MaterialPackSet::Fragments& out);
    void PreloadTextures(const std::vector<std::string>& names);
    void RebuildAll();
    void CreateDeviceObjects();
    void BuildQuad(SplatRecord& splat);
    void InsertRenderRecords(const SplatRecord& splat);
    void RemoveRenderRecords(const SplatRecord& splat);
    void Flush(const SplatRenderRecord& state, const Math::Vector4f& window, int pass,
               PaintCounts::Layer& counts);

    const CompositeSettings& mSettings;
    ChunkQuadtree* mAreaGrid = nullptr;
    CellGrid<SplatHandle> mCells; // each list from the lowest splat to the highest
    std::function<void(int, int)> mCellChanged;
    HandleList<SplatRecord> mSplats;
    uint32_t mNextId = 1;
    uint64_t mLinkCount = 0;
    uint32_t mFlagsInUse = 0; // by any splat, and maybe by some that are gone
    sp::SimpleShader mShader{"terrainsplatblend"};
    MaterialPackSet mPacks;
    MaterialPackSet::Fragments mDefaultFragments = MaterialPackSet::NoFragments;
    SplatStamper mStamper;
    VertexRangePool mVertexPool;
    std::unique_ptr<sp::IndexSet> mIndexBuffer;
    std::vector<uint16_t> mIndexScratch; // the first vertex of each quad of the batch
    SplatCommands mCommands{*this};      // last: gone before anything else is
};
}
