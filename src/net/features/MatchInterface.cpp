#include "net/features/MatchInterface.h"

namespace Net
{

void DefaultMoveSlotBehavior::MoveSlot(const SlotInfo*, const SlotInfo&, SlotPreferences& preferences)
{
    preferences = {};
}

void DefaultUpdateSlotRankBehavior::UpdateSlotRank(const SlotInfo& slot, const UserStats& stats,
                                                   uint8_t& level, uint8_t& matchType)
{
    if (slot.HasRank())
    {
        stats.FindEntryByRace(slot.army, level, matchType);
    }
}

}
