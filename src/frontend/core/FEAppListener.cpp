#include "frontend/core/FEAppListener.h"

#include "app/GameApp.h"
#include "frontend/core/FEHelpers.h"
#include "frontend/core/FormRoles.h"
#include "frontend/core/UIFrontEnd.h"
#include "kits/fault/Fault.h"
#include "kits/link/MatchType.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "net/features/AccountInterface.h"
#include "net/features/ChatInterface.h"
#include "net/features/LeaderboardInterface.h"
#include "ui/LastWhisper.h"

FEAppListener::~FEAppListener()
{
    dbTimeStampedTracefAux("~FEAppListener - Flushing queued online notifications");
}

void FEAppListener::FillRaceNames()
{
    DLLSetupInterface* setup = mRaceNames.empty() ? ModInterface::i()->SetupGet() : nullptr;
    for (uint32_t race = 0; setup && race < setup->GetRaceCount(); ++race)
    {
        mRaceNames.emplace(setup->GetRaceId(race), setup->GetRaceText(race));
    }
}

void FEAppListener::OnLeaderboardEvent(const Net::LeaderboardEvent& event)
{
    constexpr int rankedWin = 561774, rankedLoss = 561775, win = 561776, loss = 561777;
    constexpr int promoted = 561780, demoted = 561781;
    const auto* counted = event.As<Net::WinLossEvent>();
    if (!counted)
    {
        return;
    }
    dbTimeStampedTracefAux("FEAppListener - Processing win/loss notification");
    const Net::WinLossRecord& record = counted->record;
    const LocString matchType = FEHelpers::GetMatchTypeName(record.matchType);
    const bool isWon = record.result == Net::WinLossRecord::Result::Win;
    const bool isHosted = MatchType::IsHosted(int(record.matchType));
    mNotifications.push_back(
        Localizer::FormatText(isHosted ? (isWon ? win : loss) : (isWon ? rankedWin : rankedLoss), matchType));
    if (record.newLevel != record.oldLevel)
    {
        const bool isRankedByRace =
            FEHelpers::MatchTypeToCategory(record.matchType) == MatchCategory::Zezerereduv;
        const auto race = isRankedByRace ? mRaceNames.find(record.race) : mRaceNames.end();
        mNotifications.push_back(Localizer::FormatText(record.newLevel > record.oldLevel ? promoted : demoted,
                                                       race == mRaceNames.end() ? LocString() : race->second,
                                                       matchType));
    }
}

void FEAppListener::OnAccountEvent(const Net::AccountEvent& event)
{
    if (event.As<Net::AccountUsedRemotelyEvent>() && GameApp::Get()->GetState() != GameApp::InFrontEnd)
    {
        mIsLoggedOutElsewhere = true;
    }
}

/// The match shows whispers while it runs, and so does the chat screen in the menus. This keeps those that
/// arrive between the two.
void FEAppListener::OnChatEvent(const Net::ChatEvent& event)
{
    constexpr int whispers = 559111;
    const auto* whisper = event.As<Net::WhisperReceivedEvent>();
    const GameAppData& app = *GameAppData::Get();
    if (whisper && app.state != GameAppData::InFrontEnd && app.gameObj && !app.gameObj->IsLoading() &&
        app.gameObj->IsMatchOver())
    {
        LastWhisperPartner() = whisper->line.name;
        mNotifications.push_back(Localizer::FormatText(whispers, whisper->line.name, whisper->line.text));
    }
}

void FEAppListener::Flush(UIFrontEnd& frontEnd)
{
    auto* widget = frontEnd.FindForm<NotificationRole>("OnlineWidget");
    if (!widget)
    {
        return;
    }
    for (const LocString& text : std::exchange(mNotifications, {}))
    {
        widget->AddNotification(text);
    }
    if (std::exchange(mIsLoggedOutElsewhere, false))
    {
        frontEnd.LeaveToLogin(true);
    }
}
