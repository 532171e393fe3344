#pragma once

#include <memory>

#include "dca/CommandGroup.h"
#include "terrain/cover/TerrainDecalInterface.h"

namespace Dirt
{
struct GroundParts;

/// Keeps the decals of a map, in a list for each chunk. The newest manager is the one that the commands
/// "decal_attach" and "decal_orphan" work on.
class DecalManager final : public TerrainDecalInterface
{
public:
    /// Without any decal. The chunks of the parts get their lists.
    explicit DecalManager(const GroundParts& parts);
    ~DecalManager() override;

    /// Null while there is none.
    static DecalManager* GetCurrent();

    /// For those who may outlive it: the next manager can lie at the same address.
    std::weak_ptr<DecalManager> GetLink() const { return mLink; }

    // The persistent decals. Load throws Chunky::Exception.
    static std::unique_ptr<DecalManager> Load(Chunky& in, const GroundParts& parts);
    void Save(Chunky& out) const;

    /// Those to be drawn on the chunks in sight, the lowest first. Valid until a decal changes.
    void CollectVisible(const MathPrim::Frustum& frustum, std::vector<const DecalRecord*>& out) const;

    const char* GetTextureFolder() const override { return "art/scenarios/textures/splats"; }
    bool ReloadTextures() override;
    bool PrecacheTexture(const char* name) override;

    DecalHandle CreateDecal(const char* name, const Math::Vector2f& position, const Math::Vector2f& size,
                            float angle, bool flipX, bool flipY, MathPrim::PackedColour colour) override;
    bool DestroyDecal(const DecalHandle& decal) override;
    DecalHandle CloneDecal(const DecalHandle& decal) override;

    bool SetTexture(const DecalHandle& decal, const char* name) override;
    bool SetInfo(const DecalHandle& decal, const TT::SplatInfo& info) override;
    bool SizeToTexture(const DecalHandle& decal) override;
    bool BringToFront(const DecalHandle& decal) override { return Restack(decal, 1); }
    bool SendToBack(const DecalHandle& decal) override { return Restack(decal, -1); }
    bool AddFlags(const DecalHandle& decal, uint32_t flags) override;
    bool RemoveFlags(const DecalHandle& decal, uint32_t flags) override;

    // clang-format off
    bool SetPosition(const DecalHandle& d, const Math::Vector2f& to) override { return Set(d, &Info::position, to); }
    bool SetSize(const DecalHandle& d, const Math::Vector2f& to) override { return Set(d, &Info::size, to); }
    bool SetAngle(const DecalHandle& d, float to) override { return Set(d, &Info::angle, to); }
    bool SetColour(const DecalHandle& d, uint32_t to) override { return Set(d, &Info::colour, to); }
    bool SetDrawOrder(const DecalHandle& d, int32_t to) override { return Set(d, &Info::drawOrder, to); }
    bool SetFlipX(const DecalHandle& d, bool to) override { return Set(d, &Info::flipX, to); }
    bool SetFlipY(const DecalHandle& d, bool to) override { return Set(d, &Info::flipY, to); }
    bool SetFlags(const DecalHandle& d, uint32_t to) override { return Set(d, &Info::flags, to); }

    bool GetId(const DecalHandle& d, uint32_t& out) const override { return Get(d, &DecalRecord::id, out); }
    bool GetPosition(const DecalHandle& d, Math::Vector2f& out) const override { return Get(d, &Info::position, out); }
    bool GetSize(const DecalHandle& d, Math::Vector2f& out) const override { return Get(d, &Info::size, out); }
    bool GetAngle(const DecalHandle& d, float& out) const override { return Get(d, &Info::angle, out); }
    bool GetColour(const DecalHandle& d, uint32_t& out) const override { return Get(d, &Info::colour, out); }
    bool GetDrawOrder(const DecalHandle& d, int32_t& out) const override { return Get(d, &Info::drawOrder, out); }
    bool GetFlipX(const DecalHandle& d, bool& out) const override { return Get(d, &Info::flipX, out); }
    bool GetFlipY(const DecalHandle& d, bool& out) const override { return Get(d, &Info::flipY, out); }
    bool GetFlags(const DecalHandle& d, uint32_t& out) const override { return Get(d, &Info::flags, out); }
    // clang-format on
    bool GetInfo(const DecalHandle& decal, TT::SplatInfo& out) const override;
    const char* GetTextureName(const DecalHandle& decal) const override;

    DecalHandle FindById(uint32_t id) const override;
    bool HasAnyWith(uint32_t flags); // much cheaper than Enumerate
    void Enumerate(std::vector<DecalHandle>& out, const HandlePred& accepts) const override;
    void FindInVolume(const MathPrim::Frustum& volume, const HeightSampler& getHeight,
                      std::vector<DecalHandle>& out) const override;
    void FindAtPoint(const Math::Vector2f& point, std::vector<DecalHandle>& out) const override;

private:
    using Info = TT::SplatInfo;

    template<class T> bool Set(const DecalHandle& decal, T Info::*member, const T& value)
    {
        DecalRecord* record = mDecals.Get(decal);
        if (record && record->*member != value)
        {
            Unlink(decal);
            record->*member = value;
            Link(decal);
        }
        return record != nullptr;
    }
    template<class Member, class T> bool Get(const DecalHandle& decal, Member member, T& out) const
    {
        const DecalRecord* record = mDecals.Get(decal);
        if (record)
        {
            out = record->*member;
        }
        return record != nullptr;
    }

    bool FetchTexture(const char* name, Inv::ResourceRef& out) const;
    DecalHandle Add(const Info& info, uint32_t id, const Inv::ResourceRef& texture);
    void Link(const DecalHandle& decal);
    void Unlink(const DecalHandle& decal);
    bool Restack(const DecalHandle& decal, int direction);
    void ReadCells(Chunky& in, uint32_t columns);
    void ReadDecal(Chunky& in, bool hasId);

    const GroundParts& mParts;
    HandleList<DecalRecord> mDecals;
    TT::CellGrid<DecalHandle> mCells; // each list by ascending draw order
    uint32_t mNextId = 1;
    dca::CommandGroup mCommands;
    std::shared_ptr<DecalManager> mLink{this, [](DecalManager*) {}};
};
}
