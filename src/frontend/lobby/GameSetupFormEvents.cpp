// What the other players of the lobby do and say.

#include "frontend/core/UIFrontEnd.h"
#include "frontend/lobby/GameSetupForm.h"
#include "frontend/panels/OnlineChatHandler.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/calc/Text.h"
#include "match/PerformanceRecorder.h"
#include "net/features/ChatInterface.h"
#include "net/features/Queries.h"

namespace
{
/// Readiness and pings aside.
bool IsSameSeat(const Net::SlotInfo& a, const Net::SlotInfo& b)
{
    const auto fields = [](const Net::SlotInfo& slot) {
        return std::tie(slot.index, slot.type, slot.user, slot.name, slot.team, slot.side, slot.army,
                        slot.rankLevel, slot.rankMatchType, slot.customData);
    };
    return fields(a) == fields(b);
}

LocString GetDepartureNotice(const Net::RemovedPlayerInfo& player)
{
    constexpr int left = 555121, kicked = 555123;
    switch (player.reason)
    {
    case Net::RemovedPlayerInfo::Reason::Left:
        return Localizer::FormatText(left, player.name);
    case Net::RemovedPlayerInfo::Reason::Kicked:
        return Localizer::FormatText(kicked, player.name);
    default:
        return {};
    }
}

/// Tells the player why he was sent away; 0 when he has left by himself.
int GetDismissalText(Net::RemovedPlayerInfo::Reason reason)
{
    constexpr int kicked = 6214, noSeat = 6215;
    using enum Net::RemovedPlayerInfo::Reason;
    if (reason == Kicked)
    {
        return kicked;
    }
    if (reason == NoFreeSlot)
    {
        return noSeat;
    }
    return 0;
}
}

void GameSetupForm::OnMatchEvent(const Net::MatchEvent& event)
{
    constexpr int joined = 555120, hostHasLeft = 6213;
    if (!IsActive() || mIsStarting)
    {
        return;
    }
    if (const auto* added = event.As<Net::AddPlayerEvent>())
    {
        dbTimeStampedTracefAux("GameSetupForm - '%s' has joined", ToUtf8(added->player.name));
        OnPlayerCameOrWent(Localizer::FormatText(joined, added->player.name));
    }
    else if (const auto* removed = event.As<Net::RemovePlayerEvent>())
    {
        OnPlayerCameOrWent(GetDepartureNotice(removed->player));
        if (removed->player.user == mSwapRequest.sourceUser)
        {
            CloseBox(mSwapBox);
        }
        if (removed->player.user == Lobby::GetLocalUser().id && mFarewellText == 0)
        {
            mFarewellText = GetDismissalText(removed->player.reason);
        }
    }
    else if (const auto* swap = event.As<Net::SwapSlotRequestEvent>())
    {
        OnSwapRequest(swap->request);
    }
    else if (const auto* updated = event.As<Net::MatchInfoUpdatedEvent>())
    {
        OnMatchInfoUpdated(updated->previous, updated->current);
    }
    else if (event.As<Net::HostMigrationEvent>())
    {
        mFarewellText = hostHasLeft;
        Lobby::GetMatch().Disconnect();
    }
    else if (event.As<Net::MatchInfoAckEvent>())
    {
        mIsRefreshPending = true;
        if (IsCountingDown() && MatchSetupHelpers::AllPlayersReady())
        {
            UpdateMatchType(false);
            mArbitrator->StartNow();
        }
    }
}

void GameSetupForm::OnPlayerCameOrWent(const LocString& notice)
{
    mIsRefreshPending = true;
    OnMatchChanged();
    FlashGameTab();
    if (!notice.empty())
    {
        mChatHistory.AddMessage(notice);
    }
}

void GameSetupForm::OnMatchInfoUpdated(const Net::MatchInfo& previous, const Net::MatchInfo& current)
{
    mIsRefreshPending = true;
    if (const int32_t category = MatchSettings(current.settings).category;
        category != MatchSettings(previous.settings).category)
    {
        mCategory = category;
    }
    ApplyMatchInfo(current);
    mOptions.Refresh(current);

    const bool haveSeatsChanged = !std::ranges::equal(previous.slots, current.slots, IsSameSeat);
    if (!haveSeatsChanged && previous.mapName == current.mapName && previous.settings == current.settings &&
        CheckLocalArmy())
    {
        return;
    }
    OnMatchChanged();
    ReportMaxFrameTime();
    if (haveSeatsChanged)
    {
        const Net::SlotInfo own = Lobby::GetLocalPlayer().slot;
        dbTimeStampedTracefAux("GameSetupForm - seats have changed; ours is %d, with army %d", own.index,
                               own.army);
        SendLocalPreferences();
    }
    mPlayerList.UnreadyLocalPlayer();
    FlashGameTab();
}

void GameSetupForm::OnMatchChanged()
{
    if (!Lobby::GetMatch().IsHost())
    {
        return;
    }
    if (IsCountingDown())
    {
        mArbitrator->CancelCountDown();
    }
    UpdateMatchType(true);
}

void GameSetupForm::ReportMaxFrameTime()
{
    if (const ScenarioDesc scenario = Lobby::FindScenario(Lobby::GetMatchInfo().mapName); !scenario.IsNull())
    {
        const float milliseconds = GetMaxFrameTimeFromProfile(int(scenario.maxPlayers)) * 1000;
        Lobby::GetMatch().ReportStationValue(
            uint16_t(milliseconds > 0 ? std::min(milliseconds, 65535.f) : 0));
    }
}

void GameSetupForm::FlashGameTab()
{
    UIFrontEnd& frontEnd = *GetFrontEnd();
    if (frontEnd.IsTabMode() && frontEnd.GetCurrentTab() != TabBarForm::Games && frontEnd.GetTabBar())
    {
        frontEnd.GetTabBar()->FlashTab(TabBarForm::Games);
    }
}

// Swapping seats --------------------------------------------------------------------------------------------

void GameSetupForm::OnSwapRequest(const Net::SwapRequest& request)
{
    constexpr int title = 555015, question = 555016;
    if (mSwapBox != MessageBoxManager::NoBox)
    {
        Lobby::GetMatch().ReplyToSwap(request.id, Net::SwapReply::Busy);
        return;
    }
    mSwapRequest = request;
    mSwapBox = GetFrontEnd()->GetMessageBoxes().ShowMessageBox(
        Localizer::GetString(title), Localizer::FormatText(question, request.sourceName),
        MessageBoxYes | MessageBoxNo, nullptr,
        [this](int, MessageBoxControls button) { OnSwapRequestAnswered(button); });
}

void GameSetupForm::OnSwapRequestAnswered(MessageBoxControls button)
{
    const Net::SwapRequest request = std::exchange(mSwapRequest, {});
    CloseBox(mSwapBox);
    if (button != MessageBoxYes)
    {
        Lobby::GetMatch().ReplyToSwap(request.id, Net::SwapReply::Decline);
        return;
    }
    // Within a team the player keeps his army.
    Net::SlotPreferences preferences;
    const std::vector<Net::SlotInfo> slots = Lobby::GetMatchInfo().slots;
    if (request.sourceSlot < slots.size() && request.targetSlot < slots.size() &&
        slots[request.sourceSlot].team == slots[request.targetSlot].team)
    {
        preferences.army = slots[request.targetSlot].army;
        preferences.customData = slots[request.targetSlot].customData;
    }
    Lobby::GetMatch().ReplyToSwap(request.id, Net::SwapReply::Accept, preferences);
}

// Talk ------------------------------------------------------------------------------------------------------

void GameSetupForm::OnAdvertisementEvent(const Net::AdvertisementEvent& event)
{
    constexpr int cannotConnect = 561784;
    const auto* failure = event.As<Net::NATFailureEvent>();
    if (!failure || !IsActive())
    {
        return;
    }
    std::u16string names;
    for (const Net::NamedUserID& user : failure->unreachable)
    {
        names += (names.empty() ? u"" : u", ") + user.name;
    }
    mChatHistory.AddChatEntry(Localizer::FormatText(cannotConnect, failure->user.name, names), {},
                              ChatHistoryPanel::Notice);
}

void GameSetupForm::OnChatEvent(const Net::ChatEvent& event)
{
    if (!IsActive())
    {
        return;
    }
    if (const auto* said = event.As<Net::SessionChatMessageEvent>())
    {
        Net::PlayerInfo sender;
        Lobby::GetMatch().GetPlayer(said->line.user, sender);
        dbTimeStampedTracefAux("GameSetupForm - '%s' has said something", ToUtf8(sender.name));
        if (said->kind == Net::MatchChatKind::Notice) // in our own words, or he could speak as the system
        {
            mChatHistory.AddMessage(GetUnplayableNotice(sender.name, Lobby::GetMatchInfo()));
        }
        else
        {
            const bool isForTeam = said->kind == Net::MatchChatKind::Team;
            mChatHistory.AddChatEntry(said->line.text, sender.name,
                                      isForTeam ? ChatHistoryPanel::ToTeam : ChatHistoryPanel::ToEveryone);
        }
        FlashGameTab();
    }
    else if (const auto* sent = event.As<Net::WhisperSentEvent>(); sent && sent->success)
    {
        mChatHistory.AddChatEntry(sent->line.text, sent->line.name, ChatHistoryPanel::WhisperSent);
    }
    else if (const auto* received = event.As<Net::WhisperReceivedEvent>())
    {
        mChatHistory.AddChatEntry(received->line.text, received->line.name,
                                  ChatHistoryPanel::WhisperReceived);
    }
}

void GameSetupForm::SendChat()
{
    const std::u16string line = TrimSpaces(OnlineChatHandler::TakeLine(mChatEntry, mChatHistory));
    if (line.empty())
    {
        return;
    }
    const bool isForTeam = mTalkToTeam.IsChecked();
    if (isForTeam)
    {
        Net::SendTeamChat(line);
    }
    else
    {
        Lobby::GetChat().SendMatchText(Net::MatchChatKind::Everybody, line);
    }
    mChatHistory.AddChatEntry(line, Lobby::GetLocalPlayer().name,
                              isForTeam ? ChatHistoryPanel::ToTeam : ChatHistoryPanel::ToEveryone);
}
