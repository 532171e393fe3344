#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <string>

#include "frontend/core/FEHelpers.h"
#include "frontend/core/dialogs/DynamicPopupMenu.h"
#include "frontend/core/dialogs/MessageBoxManager.h"

/// What a popup of statistics shows.
struct ActivationData
{
    virtual ~ActivationData() = default;
    virtual const char* GetFormName() const = 0;

    /// Shows it again, without a new record.
    virtual void Activate() const = 0;
};

struct PlayerData final : ActivationData
{
    static constexpr const char* FormName = "OstraOnlineStatsPopup";

    PlayerData(std::u16string name, uint32_t shownPage) : playerName(std::move(name)), page(shownPage) {}
    const char* GetFormName() const override { return FormName; }
    void Activate() const override;

    std::u16string playerName;
    uint32_t page;
};

struct TeamData final : ActivationData
{
    static constexpr const char* FormName = "TeamStatsPopup";

    explicit TeamData(uint64_t key) : teamKey(key) {}
    const char* GetFormName() const override { return FormName; }
    void Activate() const override;

    uint64_t teamKey;
};

/// The subject of the last popup menu, and the state that its actions leave behind. The front end owns one.
struct PlayerActionContext
{
    enum class RelationshipChange
    {
        Ignore,
        Remove
    };
    struct Confirmation
    {
        std::u16string names;
        RelationshipChange change;
    };

    std::u16string playerName;
    uint64_t teamKey = 0;
    std::deque<std::unique_ptr<ActivationData>> statsHistory; // the last one is shown
    std::map<int, Confirmation> confirmations;                // by the id of their message box
};

/// The menu that opens on a player's name, wherever it stands.
namespace FEHelpers
{
/// Groups of items; they can be combined.
enum PlayerMenuItems : uint32_t
{
    ChatItems = 1, // ignore, whisper
    StatsItems = 2,
    FriendshipItems = 4,
    InviteItems = 0x10, // to the current game
    AutomatchTeamItems = 0x20,
    JoinItems = 0x40, // the player's game
    AllPlayerItems = 0x77
};

constexpr uint64_t NoTeamKey = ~uint64_t(0);

/// Only what can be done with this player just now; empty without a profile. Callers may add to it.
DynamicPopupMenu BuildPlayerPopupMenu(PlayerActionContext& context, const std::u16string& playerName,
                                      uint32_t items);

/// isLocal: it is the player himself, which his name doesn't tell on the local network.
DynamicPopupMenu BuildPlayerPopupMenu(PlayerActionContext& context, const std::u16string& playerName,
                                      uint32_t items, bool isLocal);

/// Empty for a team of one and for one without a key.
DynamicPopupMenu BuildTeamPopupMenu(const Members& members, PlayerActionContext& context, uint64_t teamKey,
                                    uint32_t items);

void ShowPlayerPopupMenu(const std::u16string& playerName, PlayerActionContext& context, uint32_t items);

/// That of the player where he is the whole team.
void ShowTeamPopupMenu(const Members& members, PlayerActionContext& context, uint64_t teamKey);
void ShowPlayerAndTeamPopupMenu(PlayerActionContext& context, const std::u16string& playerName,
                                uint64_t teamKey, const Members& members);

/// push: the player can come back to it from the next popup.
void ShowPlayerStats(const std::u16string& playerName, uint32_t page, bool push);
void ShowTeamStats(uint64_t teamKey, bool push);

/// The three newest are kept.
void PushStatsHistory(std::unique_ptr<ActivationData> data);

/// The result is the name of its form; empty when there was none.
std::string PopStatsHistory();

/// Asks first. Several names are separated by blanks.
void ConfirmRelationshipChange(const std::u16string& names, PlayerActionContext::RelationshipChange change);
void OnRelationshipConfirmed(int boxId, MessageBoxControls button);
}

/// Shows the newest popup of the history again.
void DataDeactivate();
