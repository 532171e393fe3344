#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "frontend/core/FormRoles.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/online/automatch/AutoMatchMapListPanel.h"
#include "frontend/online/automatch/AutoMatchTeamEntry.h"
#include "frontend/online/automatch/AutomatchMessage.h"
#include "frontend/online/automatch/AutomatchTypes.h"
#include "frontend/panels/AutoMatchStatusPanel.h"
#include "frontend/panels/ChatHistoryPanel.h"
#include "frontend/panels/RankIconPanel.h"
#include "frontend/setup/SetupArbitrator.h"
#include "kits/host/Time.h"
#include "net/core/Listener.h"

/// The search for opponents. While it is set up the player is in a team, be it of one. The team's leader
/// chooses the type of match, the side and the maps, and searches for all; the other members tell him their
/// armies. The automatch feature seats the players who were found, and the form takes them into the match.
///
/// The lists hold the choices, and selecting in them has the same effects whether the player or the program
/// does it.
class AutoMatchForm final : public FrontEndForm,
                            public AutoMatchRole,
                            public ChatEntryRole,
                            private Net::AdvertisementListener,
                            private Net::AutomatchListener,
                            private Net::LeaderboardListener,
                            private Net::InvitationListener,
                            private Net::ChatListener
{
public:
    static constexpr const char* Name = "AutoMatch";

    AutoMatchForm() : FrontEndForm(Name) {}

    LocString GetTitle() const override;
    LocString GetSubtitle() const override;
    bool GetScreenTipId(int& title, int& text) const override;
    bool ShowsChat() const override { return mChatGroup.IsVisible(); }
    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

    void BeginAutomatchSetup(SetupMode mode, const std::vector<UserId>& invitees) override;
    void CancelAutoMatching() override;
    bool CanChangeSearch() const override;
    bool CanInterruptAutomatch() const override { return CanChangeSearch(); }
    bool IsSearchShown() const override { return mIsSearchShown; }
    int SmallestTeamMatchType(uint32_t teamSize) const override;
    void OnCustomizeArmyChanged() override;
    UI::EditText& GetChatEntry() override { return mChatEntry; }
    void AddSystemMessage(const LocString& text) override { mChatHistory.AddMessage(text); }

    // For the watchers, which work before the screen is shown.

    /// Makes a team unless there is one. Does nothing the second time.
    void SetupFormForAutomatching();
    void LeaveAutomatchParty();
    bool CanStartSearch() const;
    void StartAutoMatching();

    // For the rows of the team.

    int GetSelectedMatchType() const; // NoAutomatchType when no map is installed
    int GetMemberArmy(UserId user) const;
    uint16_t GetMemberFrameTime(UserId user) const; // milliseconds
    bool HasCustomizedArmy(UserId user) const;

private:
    using Members = std::vector<Net::AutomatchPartyMember>;

    /// What is forgotten whenever the screen opens.
    struct Visit
    {
        bool isCancelled = false; // the player is on his way out
        bool isRestartPending = false;
        bool isMatchConfigured = false; // all are found, and wait for the host
        bool isStarting = false, hasStartFailed = false;
        bool hasPlayedFoundSound = false;
        uint32_t acknowledgedRevision = 0;
    };

    static Net::AutomatchInterface& GetAutomatch();
    static Members GetMembers();
    static bool IsLeader() { return GetAutomatch().IsTeamLeader(); }

    // The choices: AutoMatchForm.cpp

    void Open();
    void RefreshMatchTypes();
    bool SelectMatchType(int matchType); // false when it isn't listed
    void OnMatchTypeSelectionChanged();
    void OnMapsFetched();
    void RefreshMapList();
    void OnMapSelectionChanged();
    void PopulateArmyListBox(int side);
    int AddArmyItem(const LocString& name, const std::string& flagTexture, int race);
    void SelectArmy(int race);
    int GetSelectedArmy() const;
    void OnArmySelectionChanged();
    void OnCustomizeArmy();
    void LoadSettings();
    void SaveSettings() const;
    void UpdateRanks();
    void UpdateControls();
    void OnLeaderboardEvent(const Net::LeaderboardEvent& event) override;

    // The team: AutoMatchFormTeam.cpp

    bool IsTeamMode() const;
    bool IsTeamReady() const;
    void RefreshTeamList();
    void ClearTeamList();
    static uint16_t GetMatchTypeFrameTime(int matchType);
    AutomatchMemberRequest MakeOwnRequest() const;
    AutomatchMemberRequest GetMemberRequest(UserId user) const;
    void UpdateMemberRequest(UserId user, const AutomatchRequestInfo& request);
    void RemoveMemberRequest(UserId user);
    void SendTeamInfo(bool force);
    void SendPendingTeamInfo();
    void SendRequestInfo();
    void SendSystemMessage(AutomatchSystemMessage::Type type, std::vector<Net::NamedUserID> targets);
    void OnPartyData(const Net::NamedUserID& sender, const ByteVector& payload);
    void OnRequestInfo(const Net::NamedUserID& sender, const AutomatchRequestInfo& request);
    void OnSystemMessage(const AutomatchSystemMessage& message);
    void ApplyLeadersInfo();
    void UpdateUIBasedOnAutomatchInfo(const TeamAutomatchUIInfo& info);
    void OnMemberAdded(const Net::NamedUserID& member);
    void OnMemberRemoved(const Net::NamedUserID& member, uint32_t reason);
    void OnPartyChanged(const Net::NamedUserID& member);
    void FitMatchTypeToParty();
    static int FindMatchTypeForPartySize(size_t size);
    void CheckPartyPings();
    void OnSendChat();
    void FlashGameTab() const;
    void OnInvitationEvent(const Net::InvitationEvent& event) override;
    void OnChatEvent(const Net::ChatEvent& event) override;

    // The search and the start: AutoMatchFormSearch.cpp

    void OnSearchClicked();
    static bool StopAutoMatching(); // true: there was a search
    void ResetSearchDisplay();
    void UpdateSearchTimes();
    void UpdateSearchProgress();
    void SetSearchProgress(int found, int joined, int ready, int total, int textId);
    void OnPollResult(const Net::AutomatchInfo& info);
    void OnMatchFound();
    void ConfigureMatchAsHost();
    void MonitorConfiguredMatch();
    void OnGameStarting(const MatchStartRecord& record);
    void OnAutomatchEvent(const Net::AutomatchEvent& event) override;
    void OnAdvertisementEvent(const Net::AdvertisementEvent& event) override;

    /// All players leave their teams as their match starts, and the service may tell of that before the
    /// host's start message is here. From then on, changes of the team mean nothing.
    bool IsLaunching() const;

    /// Ours, and that of the tab bar, which is seen on every tab.
    std::vector<AutoMatchStatusPanel*> GetStatusPanels();

    UI::Button mBack, mSearch, mTeamMatch, mCustomizeArmy, mSend;
    UI::CustomListBox mArmies, mTeamList;
    mutable UI::CustomComboBox mMatchTypes; // it lends its list only for changing
    UI::GenericWidget mTeamGroup, mChatGroup, mOverlay, mRankGroup, mSecondRankGroup;
    UI::EditText mChatEntry;
    AutoMatchMapListPanel mMaps;
    ChatHistoryPanel mChatHistory;
    std::array<RankIconPanel, 4> mRanks{RankIconPanel("Allied"), RankIconPanel("Axis"), // by army
                                        RankIconPanel("Allied_2"), RankIconPanel("Axis_2")};
    AutoMatchStatusPanel mStatus;
    std::vector<std::unique_ptr<AutoMatchTeamEntry>> mTeamEntries;

    Members mShownMembers;
    std::vector<AutomatchMemberRequest> mMemberRequests; // of all members; the leader keeps the others'
    std::optional<TeamAutomatchUIInfo> mTeamInfo;        // the last that the leader has made
    bool mIsTeamInfoPending = false;
    std::vector<UserId> mToldMismatches;

    std::unique_ptr<MatchSetupHelpers::SetupArbitrator> mArbitrator; // while the form is set up
    bool mAreSettingsApplied = false;         // the next activation keeps the choices that are made
    int mAcceptedMatchType = NoAutomatchType; // which armies and maps are listed for
    Visit mVisit;

    Plat::Timer mSearchTimer;
    int mEstimatedWait = -1; // seconds; negative: unknown
    bool mIsSearchShown = false;
};
