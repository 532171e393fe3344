#pragma once
#include <optional>
#include <vector>

#include "kits/fault/Fault.h"
#include "kits/world/Entity.h"

/// The panels of a building, which break where shots hit them. They are numbered face by face, row by row
/// from the top. All places are in the building's own space.
class BuildingExt : public EntityExtension
{
public:
    static constexpr uint32_t KindID = dbChannel("BLDG");

    enum State : uint8_t
    {
        Intact,
        Cracked,
        Broken // shots pass through
    };

    struct Hit
    {
        uint32_t panel;
        Math::Vector3f place;
    };

    explicit BuildingExt(const BuildingBag&);
    uint32_t GetKindID() const override { return KindID; }

    /// The first panel that stands in the way of origin + t * way, for t from 0 to `reach`.
    std::optional<Hit> Trace(const Math::Vector3f& origin, const Math::Vector3f& way, float reach) const;

    /// Other panels within the radius take less, the farther their middle lies.
    void Damage(const Hit&, float amount, float radius);

    uint32_t GetPanelCount() const { return uint32_t(mPanels.size()); }
    State GetState(uint32_t panel) const;
    Math::Vector3f GetMiddle(uint32_t panel) const { return mPanels[panel].middle; }
    Math::Vector3f GetNormal(uint32_t panel) const;

    /// Bits, from the lowest: above, below, next column, previous column, and the four corners, top ones and
    /// previous column first.
    uint8_t GetBrokenNeighbours(uint32_t panel) const;

    /// Changes whenever the state of a panel does.
    uint32_t GetRevision() const { return mRevision; }

    void SaveState(ByteStreamAdapter&) const override;
    void LoadState(ByteStreamAdapter&) override;

private:
    struct Panel
    {
        const BuildingFace* face;
        int column, row;
        Math::Vector3f middle;
        float damage = 0;
    };

    bool IsOnHull(const Math::Vector3f& place) const;

    const BuildingBag* mBag;
    std::vector<Panel> mPanels;
    uint32_t mRevision = 0;
};

/// Null for what has no panels.
BuildingExt* FindPanels(const Entity&);
