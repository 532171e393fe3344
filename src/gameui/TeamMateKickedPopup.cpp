#include "gameui/TeamMateKickedPopup.h"

#include "gameui/GameUI.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "match/GameObj.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"

TeamMateKickedPopup::TeamMateKickedPopup(GameUI& ui)
    : MatchDialog(ui, "TeamMateKickedPopup"), mPlayOn(mScreen, "btnKeepPlaying"),
      mResign(mScreen, "btnResign"), mDispute(mScreen, "btnDsipute")
{
    mPlayOn.BindButtonClicked([this](UI::Button*) { OnAnswer(TeamMateAnswer::KeepsPlaying); });
    mResign.BindButtonClicked([this](UI::Button*) { OnAnswer(TeamMateAnswer::Resigns); });
    mDispute.BindButtonClicked([this](UI::Button*) { OnAnswer(TeamMateAnswer::Disputes); });
}

void TeamMateKickedPopup::OnAnswer(TeamMateAnswer answer)
{
    Close();
    if (MatchPeers* peers = mUI.GetMatch().GetPeers())
    {
        peers->TellTeam(answer);
    }
    if (answer == TeamMateAnswer::KeepsPlaying)
    {
        mUI.GetMatch().GetInfo().onlyReportOnWin = true; // a defeat without the team mate doesn't count
    }
    else
    {
        LeaveMatch(answer);
    }
}

void TeamMateKickedPopup::LeaveMatch(TeamMateAnswer answer)
{
    GameObj& match = mUI.GetMatch();
    match.HaltMatch();
    if (answer == TeamMateAnswer::Disputes)
    {
        match.OnKickedOut(false);
    }
    ModInterface::i()->GuiInterface()->OnLocalGameOver();
    AppServices::Get().ReportStats();
    if (answer == TeamMateAnswer::Resigns && match.GetPeers())
    {
        match.GetPeers()->SendDepartureNotice(DropReason::Surrendered);
        match.GetPeers()->Disconnect();
    }
}
