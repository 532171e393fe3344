#pragma once

#include <functional>
#include <optional>

#include "frontend/core/dialogs/MessageBoxManager.h"
#include "net/core/Listener.h"
#include "net/features/InvitationInterface.h"

class FrontEndForm;

/// Turns every invitation that reaches the player into a question, an answer or a join. One question is open
/// at a time; other invitations are answered with Busy meanwhile.
class Invitations final : Net::InvitationListener
{
public:
    enum Reply : uint32_t
    {
        Accept = 1,
        Decline = 2,
        Restarting = 3,
        Busy = 4,
        NoAnswer = 5,
        CannotJoin = 6, // another version, or the map is missing
        CalledOff = 7,
        NotInGame = 8
    };

    /// Of the form that it belongs to.
    explicit Invitations(const FrontEndForm& form) : mForm(form) {}

    /// Without an answer.
    void CloseQuestion();
    /// Ends the wait for an invitation that was promised and doesn't come.
    void Update(float seconds);

private:
    using Invitation = Net::InvitationInfo;
    using OnAccepted = void (Invitations::*)(const Invitation&);

    void OnInvitationEvent(const Net::InvitationEvent& event) override;
    void OnJoinRequestSent(const Invitation& request, bool hasSucceeded);
    void EndJoinRequest();

    void OnReceived(const Invitation& invitation);
    void OnGameInvitation(const Invitation& invitation);
    std::optional<Reply> FindObstacle(const Invitation& invitation) const;

    void Ask(const Invitation& invitation, int titleId, int questionId, OnAccepted onAccepted);
    void OnAnswer(Invitation::Kind kind, bool isAccepted, OnAccepted onAccepted);
    void JoinGame(const Invitation& invitation);
    void JoinParty(const Invitation& invitation);
    void InviteRequester(const Invitation& request);
    static void SendReply(const Invitation& invitation, Reply reply);

    MessageBoxManager& GetBoxes() const;

    const FrontEndForm& mForm;
    int mBox = MessageBoxManager::NoBox;
    UserId mPendingInviter = UserId::None; // the player himself while his own request to join waits
    UserId mRequestedHost = UserId::None;  // whom that request went to
    float mRequestAge = 0;                 // seconds
};
