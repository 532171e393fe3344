// The automatch form's team: its list, what its members tell each other, and their chat.

#include "app/config/PlayerProfileMan.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/automatch/AutoMatchForm.h"
#include "frontend/panels/OnlineChatHandler.h"
#include "frontend/setup/Lobby.h"
#include "frontend/setup/MatchSetupHelpers.h"
#include "kits/calc/Text.h"
#include "match/PerformanceRecorder.h"
#include "net/features/InvitationInterface.h"

namespace
{
// Keeps the members of a team in step through party messages. The leader collects the members'
// requests, joins them with his own choices into one TeamAutomatchUIInfo and sends it. The members
// adopt it, and answer with a request of their own when it disagrees with what they have selected.
// Incoming data passes through OnPartyData, which checks the sender before anything acts on it.
// When someone joins or leaves, the match type is fitted to the new size, the leader's info goes
// out again and a running search is stopped.
constexpr int TeamTitle = 563110;

Net::ModInfo GetLocalIdentity()
{
    Net::ModInfo identity;
    Lobby::GetAdvertisements().GetVersionInfo(identity);
    return identity;
}

void SendToTeam(const AutomatchMessage& message)
{
    // A message that can't be written gives no payload, and nothing is sent.
    if (const std::optional<ByteVector> payload = WriteAutomatchMessage(message))
    {
        FEOnline::Automatch()->SendTeamData(*payload);
    }
}
}

AutoMatchForm::Members AutoMatchForm::GetMembers()
{
    Members members;
    GetAutomatch().GetMembers(members);
    return members;
}

bool AutoMatchForm::IsTeamMode() const
{
    // A player alone is in team mode too, as soon as he has chosen a match type for several.
    return ArrangedTeamSize(GetSelectedMatchType()) > 1 || GetMembers().size() > 1;
}

bool AutoMatchForm::IsTeamReady() const
{
    const Members members = GetMembers();
    const size_t size = ArrangedTeamSize(GetSelectedMatchType());
    // Every place must be taken by someone who has really joined, and every member but the leader
    // must have told his army. For three places that means 3 members and 2 requests.
    return GetSelectedMatchType() != NoAutomatchType && members.size() == size &&
           std::ranges::all_of(members, &Net::AutomatchPartyMember::hasJoined) &&
           mMemberRequests.size() == size - 1;
}

void AutoMatchForm::FlashGameTab() const
{
    GetFrontEnd()->FlashTab(TabBarForm::Games);
}

// The list --------------------------------------------------------------------------------------------------

void AutoMatchForm::RefreshTeamList()
{
    const Members members = GetMembers();
    // Without a team the rows stay as they are.
    if (members.empty())
    {
        return;
    }
    const size_t places = ArrangedTeamSize(GetSelectedMatchType());
    // Ping and name are left out on purpose: a change in them needs no new rows, since SetMember
    // below passes it on.
    const auto isSame = [](const Net::AutomatchPartyMember& a, const Net::AutomatchPartyMember& b) {
        return a.user == b.user && a.hasJoined == b.hasJoined;
    };
    if (!std::ranges::equal(members, mShownMembers, isSame) || mTeamEntries.size() != places)
    {
        ClearTeamList();
        // The leader also gets rows for the empty places. With 2 members and 3 places he has 3
        // rows, while the other member has 2.
        while (mTeamEntries.size() < std::max(members.size(), IsLeader() ? places : 0))
        {
            // The list item is bound to the entry itself, so the entry lives on the heap, where it
            // keeps its address as the vector grows.
            AutoMatchTeamEntry& entry =
                *mTeamEntries.emplace_back(std::make_unique<AutoMatchTeamEntry>(*this));
            mTeamList.BindCustomItem(mTeamList.AddItem(""), entry);
        }
        mShownMembers = members;
    }
    // Both bounds are needed, since rows and members can differ in number.
    for (size_t i = 0; i < members.size() && i < mTeamEntries.size(); ++i)
    {
        mTeamEntries[i]->SetMember(members[i]);
    }
}

void AutoMatchForm::ClearTeamList()
{
    mTeamEntries.clear();
    mTeamList.DeleteAllItems();
}

// What the members want -------------------------------------------------------------------------------------

uint16_t AutoMatchForm::GetMatchTypeFrameTime(int matchType)
{
    // Looked up for the players of both teams, so three a side asks for 6. The profile's seconds
    // become milliseconds: 0.025 gives 25.
    const float milliseconds = GetMaxFrameTimeFromProfile(int(2 * MatchTypeTeamSize(matchType))) * 1000;
    // Fitted into 16 bits. Zero or less becomes 0, and more than 65535 becomes 65535.
    return uint16_t(milliseconds > 0 ? std::min(milliseconds, 65535.f) : 0);
}

AutomatchMemberRequest AutoMatchForm::MakeOwnRequest() const
{
    // Built from the current selections at each call, so it is never older than what the lists
    // show.
    return {FEOnline::GetLocalUserId(), GetMatchTypeFrameTime(GetSelectedMatchType()),
            uint8_t(GetSelectedArmy()), PlayerProfileMan::Get()->GetRewards()};
}

/// An empty one when he has not told yet.
AutomatchMemberRequest AutoMatchForm::GetMemberRequest(UserId user) const
{
    // The leader's own request isn't in his list and is made afresh. Any other member finds here
    // what the leader last said about him, which may differ from his present selection.
    if (user == FEOnline::GetLocalUserId() && IsLeader())
    {
        return MakeOwnRequest();
    }
    const auto found = std::ranges::find(mMemberRequests, user, &AutomatchMemberRequest::user);
    return found == mMemberRequests.end() ? AutomatchMemberRequest() : *found;
}

int AutoMatchForm::GetMemberArmy(UserId user) const
{
    return GetMemberRequest(user).army;
}

uint16_t AutoMatchForm::GetMemberFrameTime(UserId user) const
{
    return GetMemberRequest(user).frameTime;
}

bool AutoMatchForm::HasCustomizedArmy(UserId user) const
{
    const AutomatchMemberRequest request = GetMemberRequest(user);
    // The rewards are judged together with the army they would be used for, both from the same
    // request.
    return MatchSetupHelpers::SlotHasArmyItems(request.rewards, request.army);
}

void AutoMatchForm::UpdateMemberRequest(UserId user, const AutomatchRequestInfo& request)
{
    const AutomatchMemberRequest fresh{user, request.frameTime, request.army, request.rewards};
    const auto found = std::ranges::find(mMemberRequests, user, &AutomatchMemberRequest::user);
    // Replaced rather than added again, because IsTeamReady counts one request for each member.
    if (found != mMemberRequests.end())
    {
        dbTimeStampedTracefAux(
            "AutoMatchForm::UpdateMemberRequest - updating existing request for userID=%d, raceID=%d",
            int32_t(user), request.army);
        *found = fresh;
        return;
    }
    dbTimeStampedTracefAux("AutoMatchForm::UpdateMemberRequest - adding new request for userID=%d, raceID=%d",
                           int32_t(user), request.army);
    mMemberRequests.push_back(fresh);
}

void AutoMatchForm::RemoveMemberRequest(UserId user)
{
    std::erase_if(mMemberRequests,
                  [=](const AutomatchMemberRequest& request) { return request.user == user; });
}

// Sending ---------------------------------------------------------------------------------------------------

void AutoMatchForm::SendTeamInfo(bool force)
{
    if (!IsLeader())
    {
        return;
    }
    TeamAutomatchUIInfo info;
    info.identity = GetLocalIdentity();
    info.matchType = uint8_t(GetSelectedMatchType());
    // Only the side is sent here; the leader's exact army travels in his own request below.
    info.factionID = uint8_t(FEHelpers::RaceToSide(GetSelectedArmy()));
    for (const Net::AutomatchMap& map : mMaps.GetVetoedMaps())
    {
        info.vetoedMaps.push_back(map.id);
    }
    info.members = mMemberRequests;
    // Added to the copy only. In mMemberRequests it would upset the count in IsTeamReady.
    info.members.insert(info.members.begin(), MakeOwnRequest());
    // Unchanged info is normally not sent again. Force is for a changed team, where a newcomer
    // hasn't seen it yet. Before the first message mTeamInfo is empty, which counts as different.
    if (force || info != mTeamInfo)
    {
        mTeamInfo = info;
        mIsTeamInfoPending = true;
    }
    // The leader's own screen is brought up to date even when there is nothing to send.
    UpdateUIBasedOnAutomatchInfo(info);
}

/// Once a frame, so that the many selections of one change go out as one message.
void AutoMatchForm::SendPendingTeamInfo()
{
    // The flag is cleared as it is read, so each change goes out once.
    if (std::exchange(mIsTeamInfoPending, false) && mTeamInfo)
    {
        SendToTeam(*mTeamInfo);
    }
}

void AutoMatchForm::SendRequestInfo()
{
    // The leader's choices travel in the team info instead, and a player on his way out no longer
    // asks for anything.
    if (!IsLeader() && !mVisit.isCancelled)
    {
        const AutomatchMemberRequest own = MakeOwnRequest();
        SendToTeam(AutomatchRequestInfo{GetLocalIdentity(), own.frameTime, own.army, own.rewards});
    }
}

/// And shows it here.
void AutoMatchForm::SendSystemMessage(AutomatchSystemMessage::Type type,
                                      std::vector<Net::NamedUserID> targets)
{
    const AutomatchSystemMessage message{
        {FEOnline::GetLocalUserId(), FEHelpers::GetLocalUserName()}, type, std::move(targets)};
    SendToTeam(message);
    // Handled like a message from another member. OnSystemMessage recognises the player's own by
    // the sender's ID.
    OnSystemMessage(message);
}

// Receiving -------------------------------------------------------------------------------------------------

/// Party data comes as a whisper, which anybody can send.
void AutoMatchForm::OnPartyData(const Net::NamedUserID& sender, const ByteVector& payload)
{
    const Members members = GetMembers();
    const auto member = std::ranges::find(members, sender.id, &Net::AutomatchPartyMember::user);
    const std::optional<AutomatchMessage> message = ReadAutomatchMessage(payload);
    // Both tests come before any use of the content: the sender must be in the team, and the
    // payload must be readable.
    if (member == members.end() || !message)
    {
        dbTimeStampedTracefAux("AutoMatchForm - dropped party data that is unreadable or a stranger's");
        return;
    }
    const auto* info = std::get_if<TeamAutomatchUIInfo>(&*message);
    const auto* request = std::get_if<AutomatchRequestInfo>(&*message);
    const auto* notice = std::get_if<AutomatchSystemMessage>(&*message);
    // The leader is the first in the member list, and only his info counts.
    if (info && member == members.begin() && !IsLeader() && !mVisit.isCancelled)
    {
        // Kept even if the screen isn't active yet; ApplyLeadersInfo then does nothing until it is
        // called again.
        mTeamInfo = *info;
        ApplyLeadersInfo();
        FlashGameTab();
    }
    else if (request && IsLeader() && member->hasJoined)
    {
        // The name is taken from the member list, not from the message.
        OnRequestInfo({member->user, member->name}, *request);
    }
    else if (notice && notice->sender.id == sender.id)
    {
        OnSystemMessage(*notice);
    }
}

void AutoMatchForm::OnRequestInfo(const Net::NamedUserID& sender, const AutomatchRequestInfo& request)
{
    dbTimeStampedTracefAux("AET_ReceivedPartyData - got team setting request from %ws for race %d",
                           sender.name, request.army);
    UpdateMemberRequest(sender.id, request);
    // Goes out only if the request has changed something, so a repeated one causes no new message.
    SendTeamInfo(false);

    Net::ModInfo ours = GetLocalIdentity();
    ours.modDllFile = request.identity.modDllFile; // its name may differ
    if (ours != request.identity)
    {
        // Sent before the removal, while the member is still in the team and can receive the
        // reason.
        SendSystemMessage(AutomatchSystemMessage::VersionMismatch, {sender});
        GetAutomatch().RemoveMember(sender.id);
    }
}

/// The leader's message may arrive before the screen is open. It is kept until then.
void AutoMatchForm::ApplyLeadersInfo()
{
    if (mTeamInfo && !IsLeader() && IsActive())
    {
        // Passes a copy, so the info being applied stays whole even if mTeamInfo is replaced
        // meanwhile.
        UpdateUIBasedOnAutomatchInfo(TeamAutomatchUIInfo(*mTeamInfo));
    }
}

void AutoMatchForm::UpdateUIBasedOnAutomatchInfo(const TeamAutomatchUIInfo& info)
{
    if (!GetAutomatch().IsInTeam())
    {
        return;
    }
    dbTimeStampedTracefAux("AutoMatchForm::UpdateUIBasedOnAutomatchInfo");
    info.Trace();
    // The leader's selections are the source of this info, so only his list needs refreshing.
    if (IsLeader())
    {
        RefreshTeamList();
        return;
    }
    // Taken over whole, so here the list includes the leader and this player himself.
    mMemberRequests = info.members;
    // Read before SelectMatchType changes the selection, to tell below whether the category is a
    // new one.
    const int categoryBefore = FEHelpers::MatchTypeToCategory(GetSelectedMatchType());
    if (!SelectMatchType(info.matchType)) // none of its maps is installed here
    {
        CancelAutoMatching();
        return;
    }
    RefreshTeamList();
    // After the match type, because the maps are listed for it.
    mMaps.SetVetoedMapIDs(info.vetoedMaps);

    const AutomatchMemberRequest held = GetMemberRequest(FEOnline::GetLocalUserId());
    const int army = GetSelectedArmy();
    // The request is renewed if the leader holds none, asks for it, or has another army than the
    // one selected, and also if the side or category has changed. Once his info agrees with the
    // selection no answer follows, which ends the exchange.
    if (held.user == UserId::None || held.renew || held.army != army ||
        info.factionID != FEHelpers::RaceToSide(army) ||
        categoryBefore != FEHelpers::MatchTypeToCategory(info.matchType))
    {
        // The armies of the leader's side must be listed first, since the request is made from
        // what is selected then.
        PopulateArmyListBox(info.factionID);
        SendRequestInfo();
    }
}

void AutoMatchForm::OnSystemMessage(const AutomatchSystemMessage& message)
{
    constexpr int heHasNoRoute = 563112, youHaveNoRoute = 563113, otherVersion = 563114, teamChanged = 563115;
    // The first target is used below, so there must be one.
    if (message.targets.empty())
    {
        return;
    }
    const Net::NamedUserID& first = message.targets.front();
    std::u16string names;
    for (const Net::NamedUserID& target : message.targets)
    {
        // Compares addresses, not IDs, so that exactly the first name goes without a comma: "A, B,
        // C".
        names += (&target == &first ? u"" : u", ") + target.name;
    }
    switch (message.type)
    {
    case AutomatchSystemMessage::NoRoute:
        // The sender is the one who leaves, so he gets a message box; those who stay read a line
        // in the chat.
        if (message.sender.id == FEOnline::GetLocalUserId())
        {
            FEHelpers::ShowMessage(TeamTitle, Localizer::FormatText(youHaveNoRoute, names));
        }
        else
        {
            mChatHistory.AddMessage(Localizer::FormatText(heHasNoRoute, message.sender.name, names));
        }
        break;
    case AutomatchSystemMessage::VersionMismatch:
        // Told once for each player, even if he comes back and is turned away again.
        if (std::ranges::count(mToldMismatches, first.id) == 0)
        {
            mToldMismatches.push_back(first.id);
            mChatHistory.AddMessage(Localizer::FormatText(otherVersion, names));
        }
        break;
    case AutomatchSystemMessage::PartyChanged:
        mChatHistory.AddMessage(Localizer::FormatText(teamChanged, first.name));
        break;
    }
}

// Members come and go ---------------------------------------------------------------------------------------

void AutoMatchForm::OnMemberAdded(const Net::NamedUserID& member)
{
    dbTimeStampedTracefAux(
        "AutoMatchForm::OnAutomatchEvent - party member added/removed - sending team info");
    dbTimeStampedTracefAux("AutoMatchForm::OnAutomatchEvent - party member added %ws", member.name);
    // The newcomer has no request yet, so IsTeamReady holds back a search until he sends one.
    OnPartyChanged(member);
}

void AutoMatchForm::OnMemberRemoved(const Net::NamedUserID& member, uint32_t reason)
{
    constexpr uint32_t byTheLeader = 1;
    constexpr int removedText = 563111;
    dbTimeStampedTracefAux(
        "AutoMatchForm::OnAutomatchEvent - party member added/removed - sending team info");
    dbTimeStampedTracefAux("AutoMatchForm::OnAutomatchEvent - party member removed %ws", member.name);
    if (member.id == FEOnline::GetLocalUserId())
    {
        // The message box appears only if the leader removed him, not if he left for another
        // reason.
        if (reason == byTheLeader)
        {
            FEHelpers::ShowMessage(TeamTitle, removedText);
        }
        // Set before OnPartyChanged, which then returns at once instead of refitting a team he is
        // no longer in.
        mVisit.isCancelled = true;
    }
    // Must come before OnPartyChanged, or the info sent there would still list him.
    RemoveMemberRequest(member.id);
    OnPartyChanged(member);
}

void AutoMatchForm::OnPartyChanged(const Net::NamedUserID& member)
{
    if (mVisit.isCancelled || IsLaunching())
    {
        return;
    }
    // Comes before SendTeamInfo, so the info already carries the match type that fits.
    FitMatchTypeToParty();
    UpdateRanks();
    SendTeamInfo(true);
    const bool wasSearching = StopAutoMatching();
    RefreshMatchTypes();
    // Only a search that was really broken off is worth a notice, and only the leader gives it, so
    // it appears once.
    if (wasSearching && IsTeamMode() && IsLeader())
    {
        SendSystemMessage(AutomatchSystemMessage::PartyChanged, {member});
    }
    RefreshTeamList();
    FlashGameTab();
}

void AutoMatchForm::OnInvitationEvent(const Net::InvitationEvent& event)
{
    const auto* about = event.As<Net::InvitationInfoEvent>();
    const bool isOwn = event.As<Net::ExtendInvitationEvent>() || event.As<Net::CancelInvitationEvent>();
    // The kind is looked at only for the two events above, so other events never touch the
    // pointer.
    if (isOwn && about->invitation.kind == Net::InvitationInfo::Party)
    {
        FitMatchTypeToParty();
        RefreshMatchTypes();
    }
    // Done for every invitation event, not just for the player's own.
    RefreshTeamList();
}

void AutoMatchForm::FitMatchTypeToParty()
{
    const size_t size = GetMembers().size();
    // The type only ever grows: three members can't keep a type for two, but two may keep one for
    // three and fill the last place later.
    if (size > ArrangedTeamSize(GetSelectedMatchType()))
    {
        SelectMatchType(FindMatchTypeForPartySize(size));
        return;
    }
    dbTimeStampedTracefAux(
        "Not updating match type selection, selected match type is larger then party size.");
}

int AutoMatchForm::SmallestTeamMatchType(uint32_t teamSize) const
{
    return FindMatchTypeForPartySize(teamSize);
}

int AutoMatchForm::FindMatchTypeForPartySize(size_t size)
{
    std::vector<Net::AutomatchMap> maps;
    // A single player needs no search through the maps and gets one against one.
    if (size > 1)
    {
        GetAutomatch().GetMaps(maps);
    }
    // Also stands for "nothing found yet", and is returned if no installed map has enough places.
    int best = MatchType::OneAgainstOne;
    for (const Net::AutomatchMap& map : maps)
    {
        const uint32_t places = ArrangedTeamSize(int(map.matchType));
        // Looks for the smallest type that fits. For a party of 2 and maps with 4, 3 and 2 places,
        // the choice goes from 4 to 3 to 2. Whether the map is installed is asked last, for better
        // candidates only.
        if (places >= size && (best == MatchType::OneAgainstOne || places < ArrangedTeamSize(best)) &&
            FEHelpers::ScenarioExists(map.name))
        {
            best = int(map.matchType);
        }
    }
    return best;
}

/// Of two members who can't reach each other, the one who joined later leaves.
void AutoMatchForm::CheckPartyPings()
{
    std::vector<Net::NamedUserID> unreachable;
    for (const Net::AutomatchPartyMember& member : GetMembers())
    {
        if (member.user == FEOnline::GetLocalUserId())
        {
            // Only those listed before the local player count. Of A, B and C, C checks A and B, B
            // checks A, and A checks nobody, so just one of each pair leaves.
            break;
        }
        if (member.ping == Net::SlotInfo::Unreachable)
        {
            unreachable.push_back({member.user, member.name});
        }
    }
    if (!unreachable.empty() && !mVisit.isCancelled && !IsLaunching())
    {
        // The notice must go out before CancelAutoMatching, while the player still belongs to the
        // team.
        SendSystemMessage(AutomatchSystemMessage::NoRoute, std::move(unreachable));
        CancelAutoMatching();
    }
}

// Chat ------------------------------------------------------------------------------------------------------

void AutoMatchForm::OnSendChat()
{
    dbTimeStampedTracefAux("AutoMatchForm::OnSendChat");
    const std::u16string line = OnlineChatHandler::TakeLine(mChatEntry, mChatHistory);
    // An empty line isn't sent to the team.
    if (!line.empty())
    {
        GetAutomatch().SendTeamText(line);
    }
}

void AutoMatchForm::OnChatEvent(const Net::ChatEvent& event)
{
    if (!IsActive()) // the history is emptied when the screen opens
    {
        return;
    }
    // A whisper that failed to go out leaves no entry in the history.
    if (const auto* sent = event.As<Net::WhisperSentEvent>(); sent && sent->success)
    {
        mChatHistory.AddChatEntry(sent->line.text, sent->line.name, ChatHistoryPanel::WhisperSent);
    }
    else if (const auto* received = event.As<Net::WhisperReceivedEvent>())
    {
        mChatHistory.AddChatEntry(received->line.text, received->line.name,
                                  ChatHistoryPanel::WhisperReceived);
    }
}
