#include "gameui/TeamMateKickedPopup.h"

#include "gameui/GameUI.h"
#include "kits/calc/ByteBuffer.h"
#include "kits/pack/GuiInterface.h"
#include "kits/pack/ModInterface.h"
#include "match/AppServices.h"
#include "match/GameInfo.h"
#include "match/GameObj.h"
#include "match/ModMessageController.h"

TeamMateKickedPopup::TeamMateKickedPopup(GameUI& ui)
    : MatchDialog(ui, "TeamMateKickedPopup"), mPlayOn(mScreen, "btnKeepPlaying"),
      mResign(mScreen, "btnResign"), mDispute(mScreen, "btnDsipute")
{
    mPlayOn.BindButtonClicked([this](UI::Button*) { OnAnswer(PlayOn); });
    mResign.BindButtonClicked([this](UI::Button*) { OnAnswer(Resign); });
    mDispute.BindButtonClicked([this](UI::Button*) { OnAnswer(Dispute); });
}

void TeamMateKickedPopup::OnAnswer(Answer answer)
{
    Close();
    TellTeamMates(answer);
    if (answer == PlayOn)
    {
        mUI.GetMatch().GetInfo().onlyReportOnWin = true; // a defeat without the team mate doesn't count
    }
    else
    {
        LeaveMatch(answer);
    }
}

void TeamMateKickedPopup::TellTeamMates(Answer answer)
{
    const GameInfo& info = mUI.GetMatch().GetInfo();
    MatchPeers* peers = mUI.GetMatch().GetPeers();
    PeerLink* link = peers ? peers->GetLink() : nullptr;
    const int slot = link ? info.FindPlayerById(link->GetLocalStation()) : -1;
    if (slot < 0)
    {
        return;
    }
    const GameInfo::PlayerSlot& local = info.GetPlayer(std::uint32_t(slot));
    ByteBuffer message;
    message.WriteU32(ModMessageController::TeamMateAnswer);
    message.WriteU64(local.profileId);
    message.WriteU8(answer);
    for (const GameInfo::PlayerSlot& player : info.players)
    {
        if (player.type == GameInfo::RemoteHuman && player.team == local.team)
        {
            link->SendTo(player.stationId, ModMessageController::Channel, message.GetBytes());
        }
    }
}

void TeamMateKickedPopup::LeaveMatch(Answer answer)
{
    GameObj& match = mUI.GetMatch();
    match.MuteGameSounds(true);
    if (answer == Dispute)
    {
        match.OnKickedOut(false);
    }
    ModInterface::i()->GuiInterface()->OnLocalGameOver();
    AppServices::Get().ReportStats();
    if (answer == Resign && match.GetPeers())
    {
        match.GetPeers()->SendDepartureNotice(Departure::Left);
        match.GetPeers()->Disconnect();
    }
}
