#include "frontend/online/Invitations.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/FormRoles.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/OnlineRoles.h"
#include "kits/fault/Fault.h"
#include "kits/panel/ScreenManager.h"
#include "net/features/AdvertisementInterface.h"
#include "net/features/MatchInterface.h"
#include "world/WorldManager.h"

namespace
{
constexpr int invitationTitle = 559073, invitationQuestion = 559074;

Net::AdvertisementInfo FindInvitingGame(const Net::InvitationInfo& invitation)
{
    Net::AdvertisementInfo game;
    FEOnline::Advertisements()->FindAdvertisement(invitation.context, game);
    return game;
}

bool IsMapInstalled(const std::u16string& name)
{
    return std::ranges::any_of(WorldManager::Get()->GetAllScenarios(), [&](const ScenarioDesc& scenario) {
        return Localizer::CompareEqual(name, scenario.baseName);
    });
}
}

MessageBoxManager& Invitations::GetBoxes() const
{
    return mForm.GetFrontEnd()->GetMessageBoxes();
}

void Invitations::CloseQuestion()
{
    GetBoxes().CloseMessageBox(std::exchange(mBox, MessageBoxManager::NoBox));
    mPendingInviter = UserId::None;
}

void Invitations::SendReply(const Invitation& invitation, Reply reply)
{
    FEOnline::Invitations()->ReplyToInvitation(invitation.kind, invitation.sender.id, reply);
}

void Invitations::OnInvitationEvent(const Net::InvitationEvent& event)
{
    const auto& told = static_cast<const Net::InvitationInfoEvent&>(event);
    const Invitation& invitation = told.invitation;
    const bool isJoinRequest = invitation.kind == Invitation::JoinRequest;
    switch (event.GetType())
    {
    case Net::ExtendInvitationEvent::Type:
        if (isJoinRequest)
        {
            OnJoinRequestSent(invitation, event.success);
        }
        break;
    case Net::CancelInvitationEvent::Type:
        if (isJoinRequest)
        {
            EndJoinRequest();
        }
        break;
    case Net::ExtendInvitationReceivedEvent::Type:
        OnReceived(invitation);
        break;
    case Net::CancelInvitationReceivedEvent::Type:
        if (invitation.sender.id == mRequestedHost && invitation.kind == Invitation::Game)
        {
            EndJoinRequest();
        }
        else if (invitation.sender.id == mPendingInviter)
        {
            CloseQuestion();
        }
        break;
    case Net::ReplyToInvitationReceivedEvent::Type:
        if (isJoinRequest && told.reply != Accept && invitation.recipient.id == mRequestedHost)
        {
            EndJoinRequest();
        }
        break;
    default:
        break;
    }
}

// The player's own request to join a game -------------------------------------------------------------------

void Invitations::OnJoinRequestSent(const Invitation& request, bool hasSucceeded)
{
    constexpr int title = 555049, waiting = 555050, notSent = 555051;
    if (hasSucceeded)
    {
        CloseQuestion();
        mRequestedHost = request.recipient.id;
        mRequestAge = 0;
        mPendingInviter = request.sender.id;
        mBox = GetBoxes().ShowSimpleMessageBox(Localizer::GetString(title),
                                               Localizer::FormatText(waiting, request.recipient.name),
                                               MessageBoxNone);
    }
    else if (auto* chat = UIFrontEnd::Find<ChatScreenRole>("OstraOnlineChat"))
    {
        chat->PostNotification(Localizer::FormatText(notSent, request.recipient.name));
    }
}

void Invitations::Update(float seconds)
{
    constexpr float patience = 45; // seconds: an unanswered request is withdrawn after 30
    if (mRequestedHost != UserId::None && (mRequestAge += seconds) > patience)
    {
        EndJoinRequest();
    }
}

void Invitations::EndJoinRequest()
{
    if (std::exchange(mRequestedHost, UserId::None) != UserId::None)
    {
        CloseQuestion();
    }
}

// What others send ------------------------------------------------------------------------------------------

void Invitations::OnReceived(const Invitation& invitation)
{
    constexpr int requestTitle = 559212, requestQuestion = 559213;
    const bool isAsking = mPendingInviter != UserId::None;
    if (UI::ScreenManager::i()->IsScreenActive("AppRestartingForm"))
    {
        SendReply(invitation, Restarting);
    }
    else if (invitation.kind == Invitation::Game)
    {
        OnGameInvitation(invitation);
    }
    else if (invitation.kind == Invitation::Party)
    {
        const bool isBusy = isAsking || FEOnline::IsInAutomatchTeam() || !FEOnline::IsMatchIdle();
        if (isBusy)
        {
            SendReply(invitation, Busy);
        }
        else
        {
            Ask(invitation, invitationTitle, invitationQuestion, &Invitations::JoinParty);
        }
    }
    else if (invitation.kind == Invitation::JoinRequest)
    {
        if (isAsking || !FEOnline::IsInMatch())
        {
            SendReply(invitation, isAsking ? Busy : NotInGame);
        }
        else
        {
            Ask(invitation, requestTitle, requestQuestion, &Invitations::InviteRequester);
        }
    }
}

/// The answer to the player's own request needs no question.
void Invitations::OnGameInvitation(const Invitation& invitation)
{
    const bool wasRequested = invitation.sender.id == mRequestedHost;
    if (wasRequested)
    {
        EndJoinRequest();
    }
    if (const std::optional<Reply> obstacle = FindObstacle(invitation))
    {
        SendReply(invitation, *obstacle);
    }
    else if (wasRequested)
    {
        JoinGame(invitation);
    }
    else
    {
        Ask(invitation, invitationTitle, invitationQuestion, &Invitations::JoinGame);
    }
}

/// Tells the player of a game that he can't join.
std::optional<Invitations::Reply> Invitations::FindObstacle(const Invitation& invitation) const
{
    constexpr int title = 559123, mapMissing = 559124, otherVersion = 559125;
    if (mPendingInviter != UserId::None || !FEOnline::IsMatchIdle())
    {
        return Busy;
    }
    const Net::AdvertisementInfo game = FindInvitingGame(invitation);
    if (game.IsCompatible() && !WorldManager::Get())
    {
        dbTimeStampedTracefAux(
            "OstraOnlineTabs::OnInvitationEvent - replied to invitation, we're busy (no worldmanager). ");
        return Busy;
    }
    if (game.IsCompatible() && IsMapInstalled(game.mapName))
    {
        return std::nullopt;
    }
    FEHelpers::ShowMessage(title, Localizer::FormatText(game.IsCompatible() ? mapMissing : otherVersion,
                                                        invitation.sender.name));
    return CannotJoin;
}

void Invitations::Ask(const Invitation& invitation, int titleId, int questionId, OnAccepted onAccepted)
{
    mPendingInviter = invitation.sender.id;
    mBox = GetBoxes().ShowMessageBox(
        Localizer::GetString(titleId), Localizer::FormatText(questionId, invitation.sender.name),
        MessageBoxYes | MessageBoxNo, nullptr,
        [this, kind = invitation.kind, onAccepted](int, MessageBoxControls button) {
            OnAnswer(kind, button == MessageBoxYes, onAccepted);
        });
}

/// The invitation may have been withdrawn or renewed while the player thought about it.
void Invitations::OnAnswer(Invitation::Kind kind, bool isAccepted, OnAccepted onAccepted)
{
    const UserId inviter = mPendingInviter;
    CloseQuestion();
    std::vector<Invitation> received;
    FEOnline::Invitations()->GetReceivedInvitations(kind, Net::LocalController, received);
    const auto found = std::ranges::find_if(received, [=](const Invitation& invitation) {
        return invitation.kind == kind && invitation.sender.id == inviter;
    });
    if (found != received.end())
    {
        if (isAccepted)
        {
            (this->*onAccepted)(*found);
        }
        else
        {
            SendReply(*found, Decline);
        }
    }
}

void Invitations::JoinGame(const Invitation& invitation)
{
    SendReply(invitation, Accept);
    FEOnline::BlockDownloads(true);
    const Net::AdvertisementInfo game = FindInvitingGame(invitation);
    if (invitation.text.empty())
    {
        FEOnline::Advertisements()->Join(game);
    }
    else
    {
        FEOnline::Advertisements()->JoinWithPassword(game, invitation.text);
    }
    mForm.GetFrontEnd()->SetRequest(UIFrontEnd::ShowGames);
}

void Invitations::JoinParty(const Invitation& invitation)
{
    SendReply(invitation, Accept);
    if (auto* automatch = UIFrontEnd::Find<AutoMatchRole>("AutoMatch"))
    {
        automatch->BeginAutomatchSetup(AutoMatchRole::JoinParty, {});
    }
}

void Invitations::InviteRequester(const Invitation& request)
{
    constexpr uint32_t answersJoinRequest = 2; // InvitationInfo::detail
    Net::MatchInfo match;
    if (!FEOnline::IsInMatch() || !FEOnline::Match()->GetMatchInfo(match))
    {
        SendReply(request, NotInGame);
        return;
    }
    SendReply(request, Accept);
    FEOnline::Invitations()->ExtendInvitation(Invitation::Game, match.matchId, request.sender.id,
                                              match.password, answersJoinRequest);
}
