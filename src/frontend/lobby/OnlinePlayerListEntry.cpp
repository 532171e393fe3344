#include "frontend/lobby/OnlinePlayerListEntry.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/DynamicPopupMenu.h"
#include "frontend/core/dialogs/PlayerMenus.h"
#include "frontend/lobby/GameSetupForm.h"
#include "frontend/lobby/RaceSelectionPopup.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"

namespace
{
constexpr int OpenItem = 555003, CloseItem = 555004, MoveItem = 555005, AskToSwapItem = 555006;
constexpr uint8_t ComputerLevels = 4;

ScenarioDesc GetLobbyScenario()
{
    return Lobby::FindScenario(Lobby::GetMatchInfo().mapName);
}
}

LocString GetComputerPlayerText(const ScenarioDesc& scenario, uint8_t level)
{
    constexpr int withoutLevel = 563201, easy = 555035;
    if (scenario.areAIChangesDisallowed || scenario.areHumansLockedToSameTeam)
    {
        return Localizer::GetString(withoutLevel);
    }
    return Localizer::GetString(easy + (level < ComputerLevels ? level : 0));
}

OnlinePlayerListEntry::OnlinePlayerListEntry(GameSetupForm& lobby, uint32_t slot)
    : mLobby(lobby), mSlot(slot), mMetre(slot < Lobby::TeamSize ? "Team1" : "Team2")
{
    const std::pair<UI::WidgetProxy*, std::string> widgets[] = {{&mPlayer, "grpPlayer"},
                                                                {&mOtherModes, "grpOtherModes"},
                                                                {&mKick, "KickButton"},
                                                                {&mRace, "RaceButton"},
                                                                {&mReady, "btnReady"},
                                                                {&mNumber, "txtPlayerNumber"},
                                                                {&mState, "txtCloseOpenAI"},
                                                                {&mName, "txtName"},
                                                                {&mRank, "ArtRank"},
                                                                {&mLevel, "txtLevel"},
                                                                {&mPing, "txtPing"},
                                                                {&mFriend, "ArtFriend"},
                                                                {&mHighlight, "art_PlayerHighlight"},
                                                                {&mLocked, "art_Locked"},
                                                                {&mOpen, "art_Open"},
                                                                {&mComputer, "art_AI_icon"},
                                                                {&mHost, "art_Host_icon"},
                                                                {&mFlag, "Flag"},
                                                                {&mCustomized, "art_customize_on"},
                                                                {&mStandard, "art_customize_off"}};
    for (const auto& [proxy, name] : widgets)
    {
        RegisterProxy(*proxy, (slot < Lobby::TeamSize ? name : name + "_2").c_str());
    }
    mMetre.RegisterOn(*this);

    for (UI::Button* row : {&mPlayer, &mOtherModes})
    {
        row->BindButtonClicked([this](UI::Button*) { OnClickedSlot(); });
        row->BindButtonAlternateClicked([this](UI::Button*) { OnClickedSlot(); });
    }
    mKick.BindButtonClicked([this](UI::Button*) { OnClickedKick(); });
    mRace.BindButtonClicked([this](UI::Button*) { OnClickedRace(); });
    mReady.BindCheckButtonClickedByUser([](UI::CheckButton*, bool isChecked) { OnClickedReady(isChecked); });
}

// Drawing: each widget is set once, as one that is hidden in between would lose the pointer -----------------

void OnlinePlayerListEntry::UpdateFromSlot(const Net::MatchInfo& match, const ScenarioDesc& scenario,
                                           bool isArmyCustomizable)
{
    constexpr int closedText = 555010, openText = 555011;
    const Net::SlotInfo& slot = match.slots[mSlot];
    const bool isHuman = Lobby::HoldsHuman(slot), isOpen = Lobby::IsOpen(slot);
    const bool isComputer = slot.type == Net::SlotInfo::Type::Computer;
    const bool isClosed = slot.type == Net::SlotInfo::Type::Closed;

    mNumber.SetVisible(!isFixed);
    mPlayer.SetVisible(isHuman);
    mOtherModes.SetVisible(!isFixed && (isOpen || isClosed || isComputer));
    mMetre.GetGroup().SetVisible(isHuman);
    mOpen.SetVisible(isOpen);
    mLocked.SetVisible(isClosed);
    mComputer.SetVisible(isComputer);
    mState.SetText(isComputer ? GetComputerPlayerText(scenario, slot.rankLevel)
                              : Localizer::GetString(isClosed ? closedText : openText));
    ShowCustomization(slot, isArmyCustomizable);

    const int32_t category = mLobby.GetMatchCategory();
    const bool hasArmy = !isFixed && (isHuman || isComputer);
    const bool isChoiceFree = MatchCategory::IsBasic(category) || category == MatchCategory::Domination;
    const bool isOurs = isHuman ? Lobby::GetStationOf(slot.user).isLocal : Lobby::GetMatch().IsHost();
    mFlag.SetVisible(hasArmy);
    mRace.SetVisible(hasArmy);
    mRace.SetEnabled(isChoiceFree && isOurs);
    if (hasArmy)
    {
        const bool isSideOnly =
            FEHelpers::LookupRaceValue(scenario.operationMapType) == MatchCategory::Zezerereduv;
        mFlag.SetTexture(FEHelpers::GetTeamFlagTexture(slot.army, isSideOnly).c_str());
    }
    if (isHuman)
    {
        ShowHuman(match, slot);
    }
}

void OnlinePlayerListEntry::ShowHuman(const Net::MatchInfo& match, const Net::SlotInfo& slot)
{
    const Net::StationInfo station = Lobby::GetStationOf(slot.user);
    mName.SetText(slot.name);
    mHost.SetVisible(station.isHost);
    mHighlight.SetVisible(station.isLocal);
    mReady.SetVisible(!station.isHost);
    mReady.SetEnabled(station.isLocal);
    mReady.SetChecked(slot.isReady);
    mKick.SetVisible(Lobby::GetMatch().IsHost() && !station.isLocal && !mLobby.IsCountingDown());
    SetPerformanceMetreSegments(slot.stationValue, slot.ping, mMetre);
    FEHelpers::SetPerformanceMeterTooltip(mMetre.GetGroup(), slot, station, match);
    ShowPing(mPing, slot.ping, slot.isPingEstimated);
    FEHelpers::SetRankWidgets(&mRank, &mLevel, slot.rankLevel, slot.army, slot.rankMatchType);
    FEHelpers::SetRelationshipIcon(mFriend, slot.user);
}

void OnlinePlayerListEntry::ShowCustomization(const Net::SlotInfo& slot, bool isArmyCustomizable)
{
    const bool isCustomized = MatchSetupHelpers::SlotHasArmyItems(slot.customData, slot.army);
    const bool isLocal = slot.user == Lobby::GetLocalUser().id;
    mCustomized.SetVisible(isArmyCustomizable && isCustomized);
    mStandard.SetVisible(isArmyCustomizable && !isCustomized);
    (isCustomized ? mCustomized : mStandard)
        .SetTextProperty("TooltipLabel", FEHelpers::GetPlayerTooltipText(isLocal, slot, isCustomized));
}

// The seat's menu -------------------------------------------------------------------------------------------

std::optional<Net::SlotInfo> OnlinePlayerListEntry::GetSlot() const
{
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    return mSlot < match.slots.size() ? std::optional(match.slots[mSlot]) : std::nullopt;
}

void OnlinePlayerListEntry::OnClickedSlot()
{
    constexpr int tooLateTitle = 555013, tooLateText = 555014;
    if (mLobby.IsCountingDown())
    {
        FEHelpers::ShowMessage(tooLateTitle, tooLateText);
        return;
    }
    const std::optional<Net::SlotInfo> slot = GetSlot();
    if (!slot)
    {
        return;
    }
    const ScenarioDesc scenario = GetLobbyScenario();
    const bool isHost = Lobby::GetMatch().IsHost(), isOpen = Lobby::IsOpen(*slot);
    DynamicPopupMenu menu;
    if (Lobby::HoldsHuman(*slot))
    {
        AddHumanItems(menu, *slot);
    }
    else if (isOpen || slot->type == Net::SlotInfo::Type::Closed)
    {
        if (isOpen)
        {
            menu.AddItem(Localizer::GetString(MoveItem), [this](uint32_t) { OnEnterSlot(); });
        }
        if (isHost)
        {
            if (isOpen)
            {
                AddTypeItem(menu, CloseItem, Net::SlotInfo::Type::Closed);
            }
            else
            {
                AddTypeItem(menu, OpenItem, Net::SlotInfo::Type::Human);
            }
        }
        if (isHost && !scenario.areAIPartnersDisallowed)
        {
            AddLevelItems(menu);
        }
    }
    else if (slot->type == Net::SlotInfo::Type::Computer && isHost && !scenario.areAIChangesDisallowed)
    {
        AddComputerItems(menu, scenario);
        menu.title = GetComputerPlayerText(scenario, slot->rankLevel).str();
    }
    mLobby.GetFrontEnd()->ShowPopupMenu(menu, mSlot);
}

void OnlinePlayerListEntry::AddHumanItems(DynamicPopupMenu& menu, const Net::SlotInfo& slot)
{
    const bool isLocal = Lobby::GetStationOf(slot.user).isLocal; // whatever name the lobby has given him
    menu = FEHelpers::BuildPlayerPopupMenu(
        mLobby.GetFrontEnd()->GetPlayerActionContext(), isLocal ? FEHelpers::GetLocalUserName() : slot.name,
        FEHelpers::ChatItems | FEHelpers::StatsItems | FEHelpers::FriendshipItems, isLocal);
    menu.title = slot.name;
    if (isLocal)
    {
        return;
    }
    const bool isHost = Lobby::GetMatch().IsHost();
    menu.AddItem(Localizer::GetString(isHost ? MoveItem : AskToSwapItem),
                 [this](uint32_t) { SwapWithHuman(); });
    if (isHost)
    {
        AddTypeItem(menu, CloseItem, Net::SlotInfo::Type::Closed);
    }
}

void OnlinePlayerListEntry::AddComputerItems(DynamicPopupMenu& menu, const ScenarioDesc& scenario)
{
    constexpr int swapSidesItem = 555163;
    if (scenario.areHumansLockedToSameTeam)
    {
        menu.AddItem(Localizer::GetString(swapSidesItem), [this](uint32_t) { mLobby.OnSwapSides(); });
        return;
    }
    AddTypeItem(menu, OpenItem, Net::SlotInfo::Type::Human);
    AddTypeItem(menu, CloseItem, Net::SlotInfo::Type::Closed);
    menu.AddItem(Localizer::GetString(MoveItem), [this](uint32_t) { SwapWithComputer(); });
    AddLevelItems(menu);
}

void OnlinePlayerListEntry::AddTypeItem(DynamicPopupMenu& menu, int textId, Net::SlotInfo::Type type,
                                        uint8_t level)
{
    menu.AddItem(Localizer::GetString(textId), [this, type, level](uint32_t) {
        if (const std::optional<Net::SlotInfo> slot = GetSlot())
        {
            Lobby::SetSlotType(*slot, type, level);
        }
    });
}

void OnlinePlayerListEntry::AddLevelItems(DynamicPopupMenu& menu)
{
    constexpr int easyItem = 555026;
    for (uint8_t level = 0; level < ComputerLevels; ++level)
    {
        AddTypeItem(menu, easyItem + level, Net::SlotInfo::Type::Computer, level);
    }
}

// Actions ---------------------------------------------------------------------------------------------------

void OnlinePlayerListEntry::OnEnterSlot()
{
    dbTimeStampedTracefAux("OnlinePlayerListEntry::OnEnterSlot - Slot %d selected...", mSlot);
    RequestSlot(GetLobbyScenario().areHumansLockedToSameTeam);
}

void OnlinePlayerListEntry::RequestSlot(bool isTeamLocked) const
{
    const std::optional<Net::SlotInfo> slot = GetSlot();
    const Net::PlayerInfo player = Lobby::GetLocalPlayer();
    if (!slot || (isTeamLocked && slot->team != player.slot.team))
    {
        return;
    }
    Net::SlotPreferences preferences;
    if (slot->team == player.slot.team)
    {
        preferences.army = player.slot.army;
    }
    Lobby::GetMatch().RequestSlot(player.user, mSlot, preferences);
}

void OnlinePlayerListEntry::SwapWithHuman() const
{
    if (Lobby::GetMatch().IsHost())
    {
        Lobby::GetMatch().SwapSlots(Lobby::GetLocalPlayer().slot.index, mSlot);
    }
    else
    {
        RequestSlot(false);
    }
}

void OnlinePlayerListEntry::SwapWithComputer() const
{
    const std::optional<Net::SlotInfo> theirs = GetSlot();
    const Net::SlotInfo ours = Lobby::GetLocalPlayer().slot;
    if (!theirs || (theirs->team != ours.team && GetLobbyScenario().areHumansLockedToSameTeam))
    {
        return;
    }
    // An army stays on its side.
    const bool isSameTeam = theirs->team == ours.team;
    Net::MatchInterface& match = Lobby::GetMatch();
    Lobby::SetSlotType(*theirs, Net::SlotInfo::Type::Human);
    match.RequestSlot(ours.user, mSlot,
                      {theirs->team, theirs->side, isSameTeam ? ours.army : theirs->army, {}});
    match.SetSlot(ours.index, Net::SlotInfo::Type::Computer, ours.team, ours.side,
                  isSameTeam ? theirs->army : ours.army, theirs->rankLevel);
}

void OnlinePlayerListEntry::OnClickedKick() const
{
    if (const std::optional<Net::SlotInfo> slot = GetSlot())
    {
        Lobby::GetMatch().KickStation(Lobby::GetStationOf(slot->user).id, 0,
                                      "OnlinePlayerListEntry::OnClickedKick");
    }
}

void OnlinePlayerListEntry::OnClickedReady(bool isReady)
{
    Lobby::GetMatch().SetReady(Lobby::GetLocalUser().id, isReady);
}

void OnlinePlayerListEntry::OnClickedRace() const
{
    auto* popup = mLobby.GetFrontEnd()->FindForm<RaceSelectionPopup>(RaceSelectionPopup::Name);
    const std::optional<Net::SlotInfo> slot = GetSlot();
    if (popup && slot)
    {
        if (popup->IsActive())
        {
            popup->Close();
        }
        else
        {
            popup->Show(*slot);
        }
    }
}
