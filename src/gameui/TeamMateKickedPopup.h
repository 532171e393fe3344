#pragma once

#include <cstdint>

#include "gameui/MatchDialog.h"
#include "kits/panel/Widgets.h"

/// Asks the player how to go on after a team mate was sent away, and tells his other team mates. The messages
/// of the match open it.
class TeamMateKickedPopup final : public MatchDialog
{
public:
    explicit TeamMateKickedPopup(GameUI& ui);

private:
    enum Answer : std::uint8_t
    {
        PlayOn = 0,
        Resign = 1,
        Dispute = 2
    };

    void OnAnswer(Answer answer);
    void TellTeamMates(Answer answer);
    void LeaveMatch(Answer answer);

    UI::Button mPlayOn, mResign, mDispute;
};
