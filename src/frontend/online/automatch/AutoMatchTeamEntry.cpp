#include "frontend/online/automatch/AutoMatchTeamEntry.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/automatch/AutoMatchForm.h"
#include "match/setup/MatchSettings.h"

AutoMatchTeamEntry::AutoMatchTeamEntry(const AutoMatchForm& form) : mForm(form)
{
    RegisterProxy(mRank, "TeamRankLabel");
    RegisterProxy(mFriend, "TeamFriendIcon");
    RegisterProxy(mName, "TeamPlayerName");
    RegisterProxy(mFlag, "Flag");
    RegisterProxy(mPing, "txtPing");
    mMetre.RegisterOn(*this);
    RegisterProxy(mStatus, "TeamPlayerStatus");
    RegisterProxy(mKick, "TeamKickButton");
    RegisterProxy(mUnreachable, "RedX");
    RegisterProxy(mPlayer, "TeamPlayerGroup");
    RegisterProxy(mInvite, "TeamInviteGroup");
    RegisterProxy(mCustomized, "art_customize_on");
    RegisterProxy(mStandard, "art_customize_off");

    mKick.BindButtonClicked([this](UI::Button*) { OnKickClicked(); });
    mPlayer.BindButtonClicked([this](UI::Button*) { OnPlayerClicked(); });
    mInvite.BindButtonClicked([this](UI::Button*) { OnInviteClicked(); });
    mInvite.Show();
    mPlayer.Hide();
}

void AutoMatchTeamEntry::SetMember(const Net::AutomatchPartyMember& member)
{
    mMember = member;
    mInvite.Hide();
    mPlayer.Show();
    mName.SetText(member.name);
    mName.SetEnabled(member.hasJoined);
    FEHelpers::SetRelationshipIcon(mFriend, member.user);
    mKick.SetVisible(FEOnline::Automatch()->IsTeamLeader() && member.user != FEOnline::GetLocalUserId());
    ShowPlayerRank(mRank, member.user);
    ShowArmy();
    ShowConnection();
}

void AutoMatchTeamEntry::ShowArmy()
{
    const int army = mForm.GetMemberArmy(mMember.user);
    const int category = FEHelpers::MatchTypeToCategory(mForm.GetSelectedMatchType());
    mFlag.SetVisible(army != FEHelpers::NoRace);
    if (army != FEHelpers::NoRace)
    {
        mFlag.SetTexture(FEHelpers::GetTeamFlagTexture(army, category == MatchCategory::Zezerereduv).c_str());
    }
    const bool isCustomized = mForm.HasCustomizedArmy(mMember.user);
    mCustomized.SetVisible(MatchCategory::IsBasic(category) && isCustomized);
    mStandard.SetVisible(MatchCategory::IsBasic(category) && !isCustomized);
}

void AutoMatchTeamEntry::ShowConnection()
{
    ShowPing(mPing, mMember.ping, false);
    mUnreachable.SetVisible(mMember.ping == Net::SlotInfo::Unreachable);

    const uint16_t frameTime = mForm.GetMemberFrameTime(mMember.user);
    const int players = int(2 * MatchTypeTeamSize(mForm.GetSelectedMatchType()));
    const bool isLocal = mMember.user == FEOnline::GetLocalUserId();
    SetPerformanceMetreSegments(frameTime, mMember.ping, mMetre);
    mMetre.GetGroup().SetTextProperty("TooltipLabel",
                                      FEHelpers::FormatPerformanceTooltip(players, isLocal, frameTime));
}

void AutoMatchTeamEntry::OnKickClicked() const
{
    FEOnline::Automatch()->RemoveMember(mMember.user);
}

void AutoMatchTeamEntry::OnPlayerClicked() const
{
    using namespace FEHelpers;
    ShowPlayerPopupMenu(mMember.name, mForm.GetFrontEnd()->GetPlayerActionContext(),
                        ChatItems | StatsItems | FriendshipItems | InviteItems);
}

void AutoMatchTeamEntry::OnInviteClicked() const
{
    if (auto* widget = mForm.GetFrontEnd()->FindForm<NotificationRole>("OnlineWidget"))
    {
        widget->OpenFriendsList();
    }
}
