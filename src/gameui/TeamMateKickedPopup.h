#pragma once

#include "gameui/MatchDialog.h"
#include "kits/panel/Widgets.h"
#include "match/MatchPeers.h"

/// Asks the player how to go on after a team mate was sent away, and tells his other team mates. The messages
/// of the match open it.
class TeamMateKickedPopup final : public MatchDialog
{
public:
    explicit TeamMateKickedPopup(GameUI& ui);

private:
    void OnAnswer(TeamMateAnswer answer);
    void LeaveMatch(TeamMateAnswer answer);

    UI::Button mPlayOn, mResign, mDispute;
};
