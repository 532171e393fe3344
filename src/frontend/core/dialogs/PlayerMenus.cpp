#include "frontend/core/dialogs/PlayerMenus.h"

#include "app/GameApp.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/FormRoles.h"
#include "frontend/core/UIFrontEnd.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "net/features/AccountInterface.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/InvitationInterface.h"
#include "net/features/MatchInterface.h"
#include "net/features/Queries.h"

namespace FEHelpers
{
namespace
{
using Change = PlayerActionContext::RelationshipChange;
using RelationshipRequest = void (Net::RelationshipInterface::*)(int, UserId);
using RequestByName = void (Net::RelationshipInterface::*)(int, const std::u16string&);

constexpr uint32_t sentFromPlayerMenu = 1; // InvitationInfo::detail

UserId FindUser(const std::u16string& name)
{
    UserId user = UserId::None;
    if (Net::AccountInterface* account = FEOnline::Account())
    {
        account->GetUserID(name, user);
    }
    return user;
}

void RequestRelationship(RelationshipRequest request, const std::u16string& name)
{
    const UserId user = FindUser(name);
    if (Net::RelationshipInterface* relationships = FEOnline::Relationships();
        relationships && user != UserId::None)
    {
        (relationships->*request)(Net::LocalController, user);
    }
}

/// For a player who may still be a stranger: it finds out who he is.
void RequestRelationship(RequestByName request, const std::u16string& name)
{
    if (Net::RelationshipInterface* relationships = FEOnline::Relationships())
    {
        (relationships->*request)(Net::LocalController, name);
    }
}

void Invite(Net::InvitationInfo::Kind kind, uint64_t to, const std::u16string& name,
            const std::u16string& password = {})
{
    if (Net::InvitationInterface* invitations = FEOnline::Invitations())
    {
        invitations->ExtendInvitation(kind, to, FindUser(name), password, sentFromPlayerMenu);
    }
}

std::vector<Net::AutomatchPartyMember> GetAutomatchTeam()
{
    std::vector<Net::AutomatchPartyMember> members;
    if (Net::AutomatchInterface* automatch = FEOnline::Automatch())
    {
        automatch->GetMembers(members);
    }
    return members;
}

// The actions, each for the player of that name -------------------------------------------------------------

/// Begins the line in the chat that is on the screen, or else on the chat's tab.
void BeginWhisper(const std::u16string& name)
{
    constexpr int whisperCommand = 556100;
    UIFrontEnd& frontEnd = *UIFrontEnd::Get();
    std::string formName = frontEnd.GetTopFormName();
    const FrontEndForm* top = frontEnd.FindForm(formName);
    if (!top || !top->ShowsChat())
    {
        formName = "OstraOnlineChat";
        frontEnd.SetRequest(UIFrontEnd::ShowChat);
    }
    if (auto* chat = frontEnd.FindForm<ChatEntryRole>(formName))
    {
        UI::EditText& entry = chat->GetChatEntry();
        entry.SetText(u"/" + Localizer::GetString(whisperCommand).str() + u" " + name + u" ");
        entry.StartCapturing();
        entry.MoveCaretToEnd();
    }
}

void IgnorePlayer(const std::u16string& name)
{
    if (Net::IsRelationshipType(FindUser(name), Net::Relationship::Type::Friend))
    {
        ConfirmRelationshipChange(name, Change::Ignore);
    }
    else
    {
        RequestRelationship(&Net::RelationshipInterface::IgnoreByName, name);
    }
}

void InviteToGame(const std::u16string& name)
{
    if (Net::MatchInfo match; FEOnline::IsInMatch() && FEOnline::Match()->GetMatchInfo(match))
    {
        Invite(Net::InvitationInfo::Game, match.matchId, name, match.password);
    }
}

void AskToJoin(const std::u16string& name)
{
    Invite(Net::InvitationInfo::JoinRequest, Net::InvitationInfo::NoContext, name);
    UIFrontEnd::Get()->SetRequest(UIFrontEnd::ShowGames);
}

void InviteToTeam(const std::u16string& name)
{
    constexpr int title = 555062, isMemberAlready = 555063;
    const auto team = GetAutomatchTeam();
    if (std::ranges::count(team, name, &Net::AutomatchPartyMember::name) > 0)
    {
        ShowMessage(title, Localizer::FormatText(isMemberAlready, name));
        return;
    }
    Invite(Net::InvitationInfo::Party, FEOnline::Automatch()->GetTeamID(), name);
}

void StartTeamWith(const std::u16string& name)
{
    if (auto* form = UIFrontEnd::Find<AutoMatchRole>("AutoMatch"))
    {
        form->BeginAutomatchSetup(AutoMatchRole::InviteToParty, {FindUser(name)});
    }
}

/// Adds the groups of items. Their actions take the name that the context has when they run.
class PlayerMenuBuilder
{
public:
    PlayerMenuBuilder(DynamicPopupMenu& menu, PlayerActionContext& context) : mMenu(menu), mContext(context)
    {}

    void Add(int textId, std::function<void(const std::u16string&)> action)
    {
        mMenu.AddItem(Localizer::GetString(textId), [action, &context = mContext](uint32_t) {
            action(std::u16string(context.playerName));
        });
    }

    void AddFriendship(Net::Relationship::Type type)
    {
        constexpr int add = 558002, remove = 558003, cancel = 558005, accept = 558006, decline = 558007;
        switch (type)
        {
        case Net::Relationship::Type::RequestSent:
            AddRequest(cancel, &Net::RelationshipInterface::ClearRelationship);
            break;
        case Net::Relationship::Type::RequestReceived:
            AddRequest(decline, &Net::RelationshipInterface::DeclineFriend);
            AddRequest(accept, &Net::RelationshipInterface::AcceptFriend);
            break;
        case Net::Relationship::Type::Friend:
            Add(remove, [](const std::u16string& name) { ConfirmRelationshipChange(name, Change::Remove); });
            break;
        default:
            AddRequest(add, &Net::RelationshipInterface::AddFriendByName);
        }
    }

    void AddChat(Net::Relationship::Type type)
    {
        constexpr int whisper = 558000, ignore = 558001, stopIgnoring = 558004;
        if (type == Net::Relationship::Type::Ignored)
        {
            AddRequest(stopIgnoring, &Net::RelationshipInterface::ClearRelationship);
            return;
        }
        Add(ignore, IgnorePlayer);
        Add(whisper, BeginWhisper);
    }

    // For friends only.

    void AddInvitation()
    {
        constexpr int invite = 558009;
        Net::MatchInfo match;
        const bool isPolling = FEOnline::Automatch() && FEOnline::Automatch()->IsPolling();
        if (FEOnline::IsInMatch() && FEOnline::Match()->GetMatchInfo(match) &&
            match.service == Net::AdvertisementInfo::Service::Online && !isPolling)
        {
            Add(invite, InviteToGame);
        }
    }

    void AddJoinRequest(int32_t presence)
    {
        constexpr int join = 558010;
        if (presence == Presence::InOnlineLobby && !FEOnline::IsInAutomatchTeam() && !FEOnline::IsInMatch())
        {
            Add(join, AskToJoin);
        }
    }

    void AddAutomatchTeam(int32_t presence)
    {
        constexpr int invite = 563120, start = 563121, singlePlayersOnly = 1;
        Net::AutomatchInterface* automatch = FEOnline::Automatch();
        const auto* form = UIFrontEnd::Find<AutoMatchRole>("AutoMatch");
        const auto teamSize = std::max(uint32_t(GetAutomatchTeam().size()) + 1, 2u);
        if (presence == Presence::Offline || !FEOnline::IsMatchIdle() || !automatch || !form ||
            form->SmallestTeamMatchType(teamSize) == singlePlayersOnly)
        {
            return;
        }
        if (automatch->IsTeamLeader() && !automatch->IsPolling())
        {
            Add(invite, InviteToTeam);
        }
        else if (!automatch->IsInTeam())
        {
            Add(start, StartTeamWith);
        }
    }

private:
    void AddRequest(int textId, auto request)
    {
        Add(textId, [request](const std::u16string& name) { RequestRelationship(request, name); });
    }

    DynamicPopupMenu& mMenu;
    PlayerActionContext& mContext;
};

void ShowMenu(const DynamicPopupMenu& menu)
{
    if (UIFrontEnd* frontEnd = UIFrontEnd::Get())
    {
        frontEnd->ShowPopupMenu(menu);
    }
}

std::deque<std::unique_ptr<ActivationData>>& GetStatsHistory()
{
    return UIFrontEnd::Get()->GetPlayerActionContext().statsHistory;
}

/// Going back to this player then opens the page that was open last.
void RememberPlayerPage()
{
    const auto& history = GetStatsHistory();
    if (auto* shown = history.empty() ? nullptr : dynamic_cast<PlayerData*>(history.back().get()))
    {
        shown->page = UIFrontEnd::Find<PlayerStatsRole>(PlayerData::FormName)->GetPage();
    }
}
}

DynamicPopupMenu BuildPlayerPopupMenu(PlayerActionContext& context, const std::u16string& playerName,
                                      uint32_t items, bool isLocal)
{
    constexpr int statistics = 558008;
    context.playerName = playerName;
    DynamicPopupMenu menu{{}, playerName};
    if (!FEOnline::HasSelectedProfile())
    {
        return menu;
    }
    PlayerMenuBuilder builder(menu, context);
    if (items & StatsItems && UIFrontEnd::Find<PlayerStatsRole>(PlayerData::FormName))
    {
        builder.Add(statistics, [](const std::u16string& name) { ShowPlayerStats(name, 0, true); });
    }
    if (isLocal)
    {
        return menu;
    }
    Net::Relationship relationship;
    Net::GetRelationshipWith(FindUser(playerName), relationship);
    if (relationship.isChanging)
    {
        return menu;
    }
    if (items & FriendshipItems)
    {
        builder.AddFriendship(relationship.type);
    }
    if (items & ChatItems)
    {
        builder.AddChat(relationship.type);
    }
    const bool isFriend = relationship.type == Net::Relationship::Type::Friend;
    if (isFriend && items & InviteItems)
    {
        builder.AddInvitation();
    }
    if (isFriend && items & JoinItems)
    {
        builder.AddJoinRequest(relationship.presence);
    }
    if (isFriend && items & AutomatchTeamItems)
    {
        builder.AddAutomatchTeam(relationship.presence);
    }
    return menu;
}

DynamicPopupMenu BuildPlayerPopupMenu(PlayerActionContext& context, const std::u16string& playerName,
                                      uint32_t items)
{
    return BuildPlayerPopupMenu(context, playerName, items,
                                Localizer::CompareEqual(GetLocalUserName(), playerName));
}

DynamicPopupMenu BuildTeamPopupMenu(const Members& members, PlayerActionContext& context, uint64_t teamKey,
                                    uint32_t items)
{
    constexpr int statistics = 563130, maxTitle = 30;
    DynamicPopupMenu menu;
    if (members.size() <= 1 || teamKey == NoTeamKey)
    {
        return menu;
    }
    context.teamKey = teamKey;
    menu.title = JoinNames(members, maxTitle);
    if (items & StatsItems)
    {
        menu.AddItem(Localizer::GetString(statistics),
                     [&context](uint32_t) { ShowTeamStats(context.teamKey, true); });
    }
    return menu;
}

void ShowPlayerPopupMenu(const std::u16string& playerName, PlayerActionContext& context, uint32_t items)
{
    ShowMenu(BuildPlayerPopupMenu(context, playerName, items));
}

void ShowTeamPopupMenu(const Members& members, PlayerActionContext& context, uint64_t teamKey)
{
    constexpr uint32_t items = StatsItems | FriendshipItems | InviteItems;
    ShowMenu(members.size() == 1 ? BuildPlayerPopupMenu(context, members.front().name, items)
                                 : BuildTeamPopupMenu(members, context, teamKey, items));
}

void ShowPlayerAndTeamPopupMenu(PlayerActionContext& context, const std::u16string& playerName,
                                uint64_t teamKey, const Members& members)
{
    constexpr uint32_t items = AllPlayerItems & ~ChatItems;
    DynamicPopupMenu menu = BuildPlayerPopupMenu(context, playerName, items);
    menu.AddItems(BuildTeamPopupMenu(members, context, teamKey, items));
    ShowMenu(menu);
}

// Popups of statistics --------------------------------------------------------------------------------------

void ShowPlayerStats(const std::u16string& playerName, uint32_t page, bool push)
{
    auto* popup = UIFrontEnd::Find<PlayerStatsRole>(PlayerData::FormName);
    if (!popup)
    {
        return;
    }
    if (push)
    {
        RememberPlayerPage();
        PushStatsHistory(std::make_unique<PlayerData>(playerName, page));
    }
    popup->SetPlayer(playerName, page);
    UIFrontEnd::Get()->ShowOverlayScreen(PlayerData::FormName);
}

void ShowTeamStats(uint64_t teamKey, bool push)
{
    auto* popup = UIFrontEnd::Find<TeamStatsRole>(TeamData::FormName);
    if (!popup)
    {
        return;
    }
    popup->SetTeam(teamKey);
    if (push)
    {
        RememberPlayerPage();
        PushStatsHistory(std::make_unique<TeamData>(teamKey));
    }
    UIFrontEnd::Get()->ShowOverlayScreen(TeamData::FormName);
}

void PushStatsHistory(std::unique_ptr<ActivationData> data)
{
    constexpr size_t kept = 3;
    auto& history = GetStatsHistory();
    history.push_back(std::move(data));
    if (history.size() > kept)
    {
        history.pop_front();
    }
}

std::string PopStatsHistory()
{
    auto& history = GetStatsHistory();
    if (history.empty())
    {
        return {};
    }
    const char* formName = history.back()->GetFormName();
    history.pop_back();
    return formName;
}

// Giving up friends -----------------------------------------------------------------------------------------

void ConfirmRelationshipChange(const std::u16string& names, Change change)
{
    UIFrontEnd* frontEnd = UIFrontEnd::Get();
    if (!frontEnd || GameApp::Get()->GetState() != GameApp::InFrontEnd)
    {
        return;
    }
    std::vector<std::u16string> words;
    SplitWords(names, words);
    const bool isOne = words.size() == 1;
    const auto [title, question] = change == Change::Ignore
                                       ? std::pair(isOne ? 563180 : 563182, isOne ? 563181 : 563183)
                                       : std::pair(559071, isOne ? 559072 : 559079);
    const int box = frontEnd->GetMessageBoxes().ShowMessageBox(
        Localizer::GetString(title), Localizer::FormatText(question, words.empty() ? u"\n\n" + names : names),
        MessageBoxYes | MessageBoxNo, nullptr, OnRelationshipConfirmed);
    frontEnd->GetPlayerActionContext().confirmations[box] = {names, change};
}

void OnRelationshipConfirmed(int boxId, MessageBoxControls button)
{
    const auto pending = UIFrontEnd::Get()->GetPlayerActionContext().confirmations.extract(boxId);
    if (!pending || button != MessageBoxYes)
    {
        return;
    }
    std::vector<std::u16string> names;
    SplitWords(pending.mapped().names, names);
    for (const std::u16string& name : names)
    {
        RequestRelationship(pending.mapped().change == Change::Ignore
                                ? &Net::RelationshipInterface::Ignore
                                : &Net::RelationshipInterface::ClearRelationship,
                            name);
    }
}
}

void DataDeactivate()
{
    const auto& history = FEHelpers::GetStatsHistory();
    if (history.empty())
    {
        dbTimeStampedTracefAux("DataDeactivate - no more things to deactivate. bailing.");
    }
    else
    {
        history.back()->Activate();
    }
}

void PlayerData::Activate() const
{
    FEHelpers::ShowPlayerStats(playerName, page, false);
}

void TeamData::Activate() const
{
    FEHelpers::ShowTeamStats(teamKey, false);
}
