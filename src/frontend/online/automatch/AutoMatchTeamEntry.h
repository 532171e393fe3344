#pragma once

#include "kits/panel/Widgets.h"
#include "net/features/AutomatchInterface.h"
#include "ui/players/PlayerPerformanceMetrePanel.h"

class AutoMatchForm;

/// A row of the team. Until it gets a member it is a free place, and a click on it offers the friends.
class AutoMatchTeamEntry final : public UI::CustomListBoxItem
{
public:
    explicit AutoMatchTeamEntry(const AutoMatchForm& form);

    void SetMember(const Net::AutomatchPartyMember& member);

private:
    void ShowArmy();
    void ShowConnection();

    void OnKickClicked() const;
    void OnPlayerClicked() const;
    void OnInviteClicked() const;

    const AutoMatchForm& mForm;
    Net::AutomatchPartyMember mMember;
    UI::Button mPlayer, mInvite, mKick;
    UI::TextLabel mRank, mName, mPing, mStatus;
    UI::ArtLabel mFriend, mFlag, mUnreachable, mCustomized, mStandard;
    PlayerPerformanceMetrePanel mMetre{"Team1"};
};
