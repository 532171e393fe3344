#include "frontend/online/automatch/SetupWatchers.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/automatch/AutoMatchForm.h"
#include "net/features/InvitationInterface.h"

NormalSetupWatcher::~NormalSetupWatcher()
{
    dbTimeStampedTracefAux("~PlayNowSetupWatcher");
    auto* form = UIFrontEnd::Find<AutoMatchForm>(AutoMatchForm::Name);
    if (form && mState != State::Done)
    {
        form->LeaveAutomatchParty();
    }
}

bool NormalSetupWatcher::Poll()
{
    constexpr float patienceSeconds = 60;
    AutoMatchForm& form = *UIFrontEnd::Find<AutoMatchForm>(AutoMatchForm::Name);
    if (mState != State::Beginning && !FEOnline::IsInAutomatchTeam())
    {
        dbTimeStampedTracefAux("Early out - we're not creating party, or part of a team.");
        return true;
    }
    switch (mState)
    {
    case State::Beginning:
        form.SetupFormForAutomatching();
        mState = State::CreatingTeam;
        break;
    case State::CreatingTeam:
        mState = form.CanStartSearch() ? State::Ready : mState;
        break;
    case State::Ready:
        mState = mInvitees.empty() ? State::StartingSearch : State::Inviting;
        if (mInvitees.empty())
        {
            form.StartAutoMatching();
            mTimer.Reset();
        }
        break;
    case State::Inviting:
        InviteAll();
        Finish();
        return true;
    case State::StartingSearch:
        if (FEOnline::Automatch()->IsPolling())
        {
            Finish();
            return true;
        }
        break;
    case State::Done:
        return false;
    }
    if (mTimer.PeekDeltaTime() > patienceSeconds) // in any state: the box has no button
    {
        dbTimeStampedTracefAux(" Not polling - bailing");
        return true;
    }
    return false;
}

void NormalSetupWatcher::InviteAll() const
{
    for (const UserId invitee : mInvitees)
    {
        FEOnline::Invitations()->ExtendInvitation(Net::InvitationInfo::Party,
                                                  FEOnline::Automatch()->GetTeamID(), invitee, {}, 0);
    }
}

void NormalSetupWatcher::Finish()
{
    UIFrontEnd::Get()->SetRequest(UIFrontEnd::ShowAutomatch);
    mState = State::Done;
}

bool TeamAutomatchSetupWatcher::Poll()
{
    constexpr float patienceSeconds = 15;
    Net::AutomatchInterface& automatch = *FEOnline::Automatch();
    std::vector<Net::AutomatchPartyMember> members;
    automatch.GetMembers(members);
    if (members.size() > 1)
    {
        UIFrontEnd::Get()->SetRequest(UIFrontEnd::ShowAutomatch);
        return true;
    }
    if (members.size() == 1 && members[0].user == FEOnline::GetLocalUserId())
    {
        dbTimeStampedTracefAux(
            "TeamAutomatchSetupWatcher - We're the leader of the party we're joining. Leaving party.");
        automatch.LeaveParty();
        return true;
    }
    const float seconds = mTimer.PeekDeltaTime();
    dbTimeStampedTracefAux("Peek delta: %f.", seconds);
    if (seconds > patienceSeconds && automatch.IsInTeam())
    {
        automatch.LeaveParty();
    }
    return seconds > patienceSeconds;
}
