#pragma once

#include <cstdint>
#include <optional>

#include "net/features/MatchInfo.h"
#include "ui/players/PlayerPerformanceMetrePanel.h"

class GameSetupForm;
struct DynamicPopupMenu;
struct ScenarioDesc;

/// One seat of the lobby, and what can be done with it. Whatever is clicked becomes a request to the match.
class OnlinePlayerListEntry final : public UI::CustomListBoxItem
{
public:
    OnlinePlayerListEntry(GameSetupForm& lobby, uint32_t slot);

    /// The match has this seat.
    void UpdateFromSlot(const Net::MatchInfo& match, const ScenarioDesc& scenario, bool isArmyCustomizable);
    void SetNumber(const LocString& number) { mNumber.SetText(number); }

    bool isFixed = false;

private:
    void ShowHuman(const Net::MatchInfo& match, const Net::SlotInfo& slot);
    void ShowCustomization(const Net::SlotInfo& slot, bool isArmyCustomizable);

    /// As the match has it now.
    std::optional<Net::SlotInfo> GetSlot() const;

    void OnClickedSlot();
    void AddHumanItems(DynamicPopupMenu& menu, const Net::SlotInfo& slot);
    void AddComputerItems(DynamicPopupMenu& menu, const ScenarioDesc& scenario);
    void AddTypeItem(DynamicPopupMenu& menu, int textId, Net::SlotInfo::Type type, uint8_t level = 0);
    void AddLevelItems(DynamicPopupMenu& menu);

    void OnEnterSlot();
    void RequestSlot(bool isTeamLocked) const;
    void SwapWithHuman() const;
    void SwapWithComputer() const;
    void OnClickedKick() const;
    static void OnClickedReady(bool isReady);
    void OnClickedRace() const;

    GameSetupForm& mLobby;
    uint32_t mSlot;

    UI::Button mPlayer, mOtherModes, mKick, mRace;
    UI::CheckButton mReady;
    UI::TextLabel mNumber, mState, mName, mRank, mLevel, mPing;
    UI::ArtLabel mFriend, mHighlight, mLocked, mOpen, mComputer, mHost, mFlag, mCustomized, mStandard;
    PlayerPerformanceMetrePanel mMetre;
};

/// What a computer player is called on a seat.
LocString GetComputerPlayerText(const ScenarioDesc& scenario, uint8_t level);
