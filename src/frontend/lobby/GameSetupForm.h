#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "frontend/core/FormRoles.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/core/dialogs/MessageBoxManager.h"
#include "frontend/lobby/OnlineOptionsPanel.h"
#include "frontend/lobby/OnlinePlayerListPanel.h"
#include "frontend/panels/ChatHistoryPanel.h"
#include "frontend/panels/MapInfoPanel.h"
#include "frontend/setup/SetupArbitrator.h"
#include "match/setup/MatchSettings.h"
#include "net/features/MatchInterface.h"
#include "world/ScenarioDesc.h"

/// The lobby of one match. The host chooses kind, map and rules and starts it; all players choose their
/// seats and armies, and talk.
///
/// The form holds nothing of the match: it asks the host for every change, and redraws when the new
/// description arrives. Its functions lie in four files: this one's, ...Maps, ...Slots and ...Events.
class GameSetupForm final : public FrontEndForm,
                            public GameSetupRole,
                            public ChatEntryRole,
                            public Net::ChatListener,
                            public Net::AdvertisementListener,
                            public Net::MatchListener
{
public:
    static constexpr const char* Name = "OnlineGameSetup";

    GameSetupForm() : FrontEndForm(Name) {}

    LocString GetTitle() const override;
    LocString GetSubtitle() const override;
    bool GetScreenTipId(int& title, int& text) const override;
    bool ShowsChat() const override { return true; }

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;
    void OnTopMost(UI::Screen* screen, bool isTopMost) override;

    void SetMatchCategory(int category) override { mCategory = category; }
    void SendLocalPreferences() override;
    UI::EditText& GetChatEntry() override { return mChatEntry; }
    void AddSystemMessage(const LocString& text) override { mChatHistory.AddMessage(text); }

    void OnMatchEvent(const Net::MatchEvent& event) override;
    void OnAdvertisementEvent(const Net::AdvertisementEvent& event) override;
    void OnChatEvent(const Net::ChatEvent& event) override;

    /// The kinds of match that can be hosted; those without an installed map can't be chosen.
    static void ListCategories(UI::CustomComboBox& combo);

    // For the panels.
    int32_t GetMatchCategory() const { return mCategory; }
    bool IsCountingDown() const { return mArbitrator && mArbitrator->IsCountingDown(); }
    void OnSwapSides();

private:
    /// What a click on the start button does.
    enum class StartAction
    {
        StartNow,
        CountDown,
        Cancel,
        ToggleReady,
        StartAlone
    };

    /// All maps, then those for teams of one to four.
    static constexpr size_t SizeFilterCount = 5;

    struct MapRow : UI::CustomListBoxItem
    {
        UI::TextLabel text;
        UI::ArtLabel communityIcon, officialIcon;
    };

    void Open();
    void SetUpAsHost();
    void Close();
    void CloseBox(int& id);
    void FormatPanels(bool isHost);
    void ApplyMatchInfo(const Net::MatchInfo& match);
    void EnableCustomization(const ScenarioDesc& scenario);
    void OnInstructions();
    void ShowOperationInstructions(bool isForced);
    void ShowMapDescription();
    void OnCustomizeArmy();

    // Starting and leaving.
    void UpdateStartButton(bool checkDescription);
    void SetStartButton(StartAction action, const LocString& text, int tooltipId);
    void OnStartClicked();
    void OnGameStarting(const MatchStartRecord& record);
    void OnCountDownChanged(int32_t seconds);
    void OnLeave();
    void ShowLeavingBox();
    bool UpdateLeaving(); // true: the lobby has been left
    bool CheckHostMatch(const Net::MatchInfo& match);
    static LocString GetUnplayableNotice(const std::u16string& player, const Net::MatchInfo& match);
    void LeaveUnplayableMatch(int textId);

    // Kind and map, on the host.
    void BuildScenarioLists();
    void FillMapList(size_t filter);
    void AddMapItem(const ScenarioDesc& scenario, size_t position);
    const ScenarioDesc* GetListedMap(int item);
    void OnScrollMap(int step);
    void OnMapSelected(int item);
    /// Whether a map of this kind has room for all players.
    bool HasMapForAll(int32_t category) const;
    void OnCategorySelected(int item);
    void UpdateMatchType(bool countOpenSlots);
    void UpdateVisibility();
    std::u16string LoadLastPlayedMap() const;
    void SaveLastPlayedMap(const ScenarioDesc& scenario) const;

    // Seats.
    static void ResetSlots();
    /// keepsComputers: those that the host has put into seats that are open on this map, too.
    void ApplyMapSlots(const ScenarioDesc& scenario, bool keepsComputers);
    void ApplyDefaultSlots(const ScenarioDesc& scenario);
    void ApplyScenarioSlots(const ScenarioDesc& scenario, bool keepsComputers);
    void ApplyCategorySlots();
    static void ApplyClassicSlots();
    void ApplySkirmishSlots();
    void ReopenSkirmishSlots();
    static bool EnforceTeamSides(); // these two: true when all was right
    bool CheckLocalArmy();
    void AskForArmy(const Net::MatchInfo& match, const Net::SlotInfo& slot, uint8_t army);

    // What the others do.
    void OnPlayerCameOrWent(const LocString& notice);
    void OnMatchInfoUpdated(const Net::MatchInfo& previous, const Net::MatchInfo& current);
    void OnMatchChanged();
    void OnSwapRequest(const Net::SwapRequest& request);
    void OnSwapRequestAnswered(MessageBoxControls button);
    static void ReportMaxFrameTime();
    void FlashGameTab();
    void SendChat();

    UI::Button mBack, mStart, mSend, mNextMap, mPreviousMap, mSwapSides, mInstructions, mCustomizeArmy;
    UI::RadioButton mTalkToAll, mTalkToTeam;
    UI::EditText mChatEntry;
    UI::TextLabel mGameName, mAddressTitle, mAddress, mTalkToAllCaption, mTalkToTeamCaption;
    UI::CustomComboBox mMapList, mCategoryList;
    std::array<UI::RadioButton, SizeFilterCount> mSizeFilters;
    std::array<UI::TextLabel, SizeFilterCount> mSizeCaptions;
    std::vector<std::unique_ptr<MapRow>> mMapRows;

    OnlinePlayerListPanel mPlayerList{*this};
    ChatHistoryPanel mChatHistory;
    OnlineOptionsPanel mOptions{*this};
    MapInfoPanel mMapInfo;

    int32_t mCategory = MatchCategory::None;
    std::vector<ScenarioDesc> mScenarios;
    std::array<std::vector<size_t>, SizeFilterCount> mMapsBySize; // indices of mScenarios
    size_t mSizeFilter = 0;
    int mMapItem = 0, mCategoryItem = 0;  // selected last
    std::vector<uint32_t> mSkirmishSlots; // that a skirmish has given to computers, not the host

    StartAction mStartAction = StartAction::ToggleReady;
    std::unique_ptr<MatchSetupHelpers::SetupArbitrator> mArbitrator; // while the form is active
    int mLeavingBox = MessageBoxManager::NoBox;
    int mUnplayableBox = MessageBoxManager::NoBox;
    int mSwapBox = MessageBoxManager::NoBox;
    Net::SwapRequest mSwapRequest; // which that box asks about
    int mFarewellText = 0;         // why the player had to leave, shown in the browser; 0: he chose to

    /// The army that was asked for last, and the description that gave the reason: one answer is enough.
    std::optional<std::pair<uint8_t, uint32_t>> mArmyRequest;

    bool mIsRefreshPending = true;
    bool mIsSelectingCategory = false; // the form itself, not the player
    bool mIsHostSetUp = false;
    bool mWasHost = false; // when the match was left or started
    bool mCanSwapSides = true;
    bool mIsStarting = false; // the menus are about to end
};
