#pragma once

#include <functional>
#include <vector>

#include "kits/calc/Camera.h"
#include "kits/calc/HandleList.h"
#include "kits/core/Inv.h"
#include "terrain/paint/CellGrid.h"
#include "terrain/paint/SplatInfo.h"

namespace Dirt
{
struct DecalRecord : TT::SplatInfo
{
    uint32_t id = 0;
    Inv::ResourceRef texture;
    Math::Vector4f xy2uv{0, 0, 0, 0}; // from the centre in the world to the centre of the texture
    MathPrim::Rect2f worldBounds = MathPrim::Rect2f::Empty();
    MathPrim::Rect2i cellSpan = TT::NoCells;
};
}

using DecalHandle = HandleList<Dirt::DecalRecord>::Handle;

/// Images that are drawn over the finished ground in each frame, and so follow its shape. Places are x and
/// z in the world, sizes whole extents. With a dead handle nothing happens, and the answer is false or null.
class TerrainDecalInterface
{
public:
    using HandlePred = std::function<bool(const DecalHandle&)>;
    using HeightSampler = std::function<float(float x, float z)>;

    virtual ~TerrainDecalInterface() = default;

    virtual const char* GetTextureFolder() const = 0;
    virtual bool ReloadTextures() = 0;
    virtual bool PrecacheTexture(const char* name) = 0;

    /// Null when the texture can't be loaded.
    virtual DecalHandle CreateDecal(const char* name, const Math::Vector2f& position,
                                    const Math::Vector2f& size, float angle, bool flipX, bool flipY,
                                    MathPrim::PackedColour colour) = 0;
    virtual bool DestroyDecal(const DecalHandle& decal) = 0;
    virtual DecalHandle CloneDecal(const DecalHandle& decal) = 0;

    /// False, and nothing changes, when it can't be loaded.
    virtual bool SetTexture(const DecalHandle& decal, const char* name) = 0;
    virtual bool SetPosition(const DecalHandle& decal, const Math::Vector2f& position) = 0;
    virtual bool SetSize(const DecalHandle& decal, const Math::Vector2f& size) = 0;
    virtual bool SetAngle(const DecalHandle& decal, float angle) = 0;
    virtual bool SetColour(const DecalHandle& decal, MathPrim::PackedColour colour) = 0;
    virtual bool SetDrawOrder(const DecalHandle& decal, int32_t order) = 0;
    virtual bool SetFlipX(const DecalHandle& decal, bool flip) = 0;
    virtual bool SetFlipY(const DecalHandle& decal, bool flip) = 0;
    virtual bool SetFlags(const DecalHandle& decal, uint32_t flags) = 0; // MarkFlags
    virtual bool AddFlags(const DecalHandle& decal, uint32_t flags) = 0;
    virtual bool RemoveFlags(const DecalHandle& decal, uint32_t flags) = 0;

    /// The texture that it is drawn with stays, whatever the name.
    virtual bool SetInfo(const DecalHandle& decal, const Dirt::TT::SplatInfo& info) = 0;

    /// 32 texels to the unit.
    virtual bool SizeToTexture(const DecalHandle& decal) = 0;

    // Among those that it overlaps; order 0 without any.
    virtual bool BringToFront(const DecalHandle& decal) = 0;
    virtual bool SendToBack(const DecalHandle& decal) = 0;

    virtual bool GetId(const DecalHandle& decal, uint32_t& out) const = 0;
    virtual bool GetPosition(const DecalHandle& decal, Math::Vector2f& out) const = 0;
    virtual bool GetSize(const DecalHandle& decal, Math::Vector2f& out) const = 0;
    virtual bool GetAngle(const DecalHandle& decal, float& out) const = 0;
    virtual bool GetColour(const DecalHandle& decal, MathPrim::PackedColour& out) const = 0;
    virtual bool GetDrawOrder(const DecalHandle& decal, int32_t& out) const = 0;
    virtual bool GetFlipX(const DecalHandle& decal, bool& out) const = 0;
    virtual bool GetFlipY(const DecalHandle& decal, bool& out) const = 0;
    virtual bool GetFlags(const DecalHandle& decal, uint32_t& out) const = 0;
    virtual bool GetInfo(const DecalHandle& decal, Dirt::TT::SplatInfo& out) const = 0;
    virtual const char* GetTextureName(const DecalHandle& decal) const = 0;

    virtual DecalHandle FindById(uint32_t id) const = 0;

    // These three replace the list.

    /// Without a predicate all that are not excluded.
    virtual void Enumerate(std::vector<DecalHandle>& out, const HandlePred& accepts) const = 0;
    virtual void FindInVolume(const MathPrim::Frustum& volume, const HeightSampler& getHeight,
                              std::vector<DecalHandle>& out) const = 0;

    /// A decal comes once for each cell near the point that lists it.
    virtual void FindAtPoint(const Math::Vector2f& point, std::vector<DecalHandle>& out) const = 0;
};
