#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "kits/pack/GuiInterface.h"
#include "kits/world/World.h"

namespace Halvorn
{
/// The squads that the local player commands now, and those that he keeps under a number. They are kept by
/// id: squads that are gone, or belong to somebody else by now, drop out by themselves.
class Selection final : public HudSelection
{
public:
    static constexpr size_t GroupCount = 10;
    using Squads = std::vector<Squad*>;

    void SetEnabled(bool on) override { mIsEnabled = on; }
    bool IsEnabled() const { return mIsEnabled; }

    /// Only squads of the player can be selected. add: to those that are; when all of them are already, they
    /// are taken out.
    void Select(const Player&, const std::vector<Entity*>&, bool add);
    void Clear() { mSelected.clear(); }
    Squads GetSquads(const Player&) const; // empty while switched off

    /// A building of his that was clicked; it takes the place of squads.
    Entity* GetBuilding(const Player&) const;

    void StoreGroup(size_t number);
    void RecallGroup(size_t number);

    /// One chunk of its own.
    void Save(Chunky&) const;
    void Load(Chunky&);

private:
    using Ids = std::vector<uint32_t>;

    bool mIsEnabled = true;
    Ids mSelected;
    uint32_t mBuilding = 0;
    std::array<Ids, GroupCount> mGroups;
};
}
