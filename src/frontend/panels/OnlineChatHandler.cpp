#include "frontend/panels/OnlineChatHandler.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/panels/ChatHistoryPanel.h"
#include "frontend/setup/Lobby.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "net/core/NetworkManager.h"
#include "net/features/AutomatchInterface.h"
#include "net/features/ChatInterface.h"
#include "net/features/InvitationInterface.h"
#include "net/features/Queries.h"
#include "net/features/RelationshipInterface.h"

namespace OnlineChatHandler
{
namespace
{
using Relation = Net::Relationship::Type;

struct Outcome
{
    CommandResult result = CommandResult::Silent;
    std::u16string text = {};
};

Outcome Refuse(int textId)
{
    return {CommandResult::Notice, Localizer::GetString(textId).str()};
}

Net::RelationshipInterface& GetRelationships()
{
    return *Net::NetworkManager::Get()->GetRelationshipInterface();
}

UserId FindUser(const std::u16string& name)
{
    UserId user = UserId::None;
    Lobby::GetAccount().GetUserID(name, user);
    return user;
}

Relation GetRelation(UserId user)
{
    Net::Relationship relationship;
    Net::GetRelationshipWith(user, relationship);
    return relationship.type;
}

bool IsOwnName(const std::u16string& name)
{
    return Localizer::CompareEqual(name, Lobby::GetLocalUser().name);
}

/// Runs the action for each name of a list, and reports all names together for which it returns false.
template<class Action>
Outcome ForEachName(const std::u16string& list, int noNamesText, int failedText, Action action)
{
    std::vector<std::u16string> names;
    SplitWords(list, names);
    if (names.empty() && noNamesText != 0)
    {
        return Refuse(noNamesText);
    }
    std::u16string failed;
    for (const std::u16string& name : names)
    {
        if (!action(name))
        {
            failed += name + u' ';
        }
    }
    return failed.empty() ? Outcome()
                          : Outcome{CommandResult::Answer, Localizer::FormatText(failedText, failed).str()};
}

/// On the local network a lobby tells players of one name apart by numbers, with a blank before them.
/// Anywhere else a name is that of an account: a stranger can call himself as he likes in a lobby.
std::vector<Net::PlayerInfo> GetPlayersNamedByLobby()
{
    const bool isLocalNetwork = Lobby::GetMatchInfo().service == Net::MatchInfo::Service::LocalNetwork;
    return isLocalNetwork ? Lobby::GetPlayers() : std::vector<Net::PlayerInfo>();
}

Outcome Whisper(const std::u16string& argument)
{
    constexpr int noRecipient = 557000, noMessage = 557001, toOneself = 557002;
    const std::u16string rest = TrimLeadingSpaces(argument);
    size_t end = rest.find(u' ');
    if (end == rest.npos)
    {
        return Refuse(noRecipient);
    }
    const Net::UserInfo local = Lobby::GetLocalUser();
    UserId user = rest.substr(0, end) == local.name ? local.id : UserId::None;
    for (const Net::PlayerInfo& player : GetPlayersNamedByLobby())
    {
        if (player.name.size() >= end && rest.starts_with(player.name + u' '))
        {
            end = player.name.size();
            user = player.user;
        }
    }
    const std::u16string recipient = rest.substr(0, end), message = TrimSpaces(rest.substr(end));
    if (message.empty())
    {
        return Refuse(noMessage);
    }
    if (user != UserId::None && user == local.id)
    {
        return Refuse(toOneself);
    }
    Lobby::GetChat().SendWhisper(user, recipient, message);
    return {};
}

Outcome Reply(const std::u16string& argument)
{
    constexpr int noPartner = 557018;
    return LastWhisperPartner().empty() ? Refuse(noPartner) : Whisper(LastWhisperPartner() + u' ' + argument);
}

Outcome JoinChannel(const std::u16string& name)
{
    constexpr int noSuchChannel = 557003, noName = 557004;
    if (TrimSpaces(name).empty())
    {
        return Refuse(noName);
    }
    std::vector<Net::ChatChannelInfo> channels, joined;
    Lobby::GetChat().GetChannels(channels);
    const auto wanted = std::ranges::find(channels, name, &Net::ChatChannelInfo::name);
    if (wanted == channels.end())
    {
        return {CommandResult::Notice, Localizer::FormatText(noSuchChannel, name).str()};
    }
    if (wanted->isJoined) // it would be left, and the join refused
    {
        return {};
    }
    Net::GetJoinedChatChannels(joined);
    if (!joined.empty())
    {
        Lobby::GetChat().LeaveChannel(joined.back().id);
    }
    if (!Net::IsJoiningAnyChatChannel())
    {
        Lobby::GetChat().JoinChannel(wanted->id);
    }
    return {};
}

Outcome Ignore(const std::u16string& names)
{
    constexpr int cannotIgnore = 557006;
    return ForEachName(names, 0, cannotIgnore, [](const std::u16string& name) {
        if (IsOwnName(name))
        {
            return false;
        }
        GetRelationships().IgnoreByName(Net::LocalController, name);
        return true;
    });
}

Outcome Unignore(const std::u16string& names)
{
    constexpr int wereNotIgnored = 559099;
    return ForEachName(names, 0, wereNotIgnored, [](const std::u16string& name) {
        const UserId user = FindUser(name);
        const bool isIgnored = user != UserId::None && GetRelation(user) == Relation::Ignored;
        if (isIgnored)
        {
            GetRelationships().ClearRelationship(Net::LocalController, user);
        }
        return isIgnored || user == UserId::None;
    });
}

Outcome ListIgnored(const std::u16string&)
{
    constexpr int nobody = 557008, these = 557009;
    std::vector<Net::Relationship> ignored;
    GetRelationships().GetRelationshipsOfType(Net::LocalController, Relation::Ignored, ignored);
    std::u16string names, name;
    for (const Net::Relationship& relationship : ignored)
    {
        Lobby::GetAccount().GetUserName(relationship.other, name);
        names += name + u' ';
    }
    return {CommandResult::Answer,
            (ignored.empty() ? Localizer::GetString(nobody) : Localizer::FormatText(these, names)).str()};
}

Outcome Help(const std::u16string&)
{
    constexpr int helpText = 557010;
    std::u16string text = Localizer::GetString(helpText).str();
    FEHelpers::ExpandNewlines(text);
    return {CommandResult::Answer, text};
}

Outcome AddFriend(const std::u16string& names)
{
    constexpr int noNames = 557020, cannotAsk = 559100;
    return ForEachName(names, noNames, cannotAsk, [](const std::u16string& name) {
        if (IsOwnName(name))
        {
            return false;
        }
        GetRelationships().AddFriendByName(Net::LocalController, name);
        return true;
    });
}

Outcome RemoveFriend(const std::u16string& names)
{
    constexpr int noNames = 557021, unknown = 559101;
    return ForEachName(names, noNames, unknown, [](const std::u16string& name) {
        const UserId user = FindUser(name);
        const Relation relation = user == UserId::None ? Relation::None : GetRelation(user);
        if (relation != Relation::None && relation != Relation::Ignored)
        {
            GetRelationships().ClearRelationship(Net::LocalController, user);
        }
        return user != UserId::None;
    });
}

Outcome InviteFriend(const std::u16string& name, int unknownText, int noFriendText,
                     Net::InvitationInfo::Kind kind, uint64_t context, const std::u16string& password)
{
    const UserId user = FindUser(TrimSpaces(name));
    if (user == UserId::None)
    {
        return Refuse(unknownText);
    }
    Net::InvitationInterface* invitations = Net::NetworkManager::Get()->GetInvitationInterface();
    if (!invitations || GetRelation(user) != Relation::Friend)
    {
        return Refuse(noFriendText);
    }
    invitations->ExtendInvitation(kind, context, user, password, 1);
    return {};
}

Outcome InviteToGame(const std::u16string& name)
{
    constexpr int noFriend = 557025, noGame = 557026, unknown = 557027;
    if (!Lobby::GetMatch().IsConnected())
    {
        return Refuse(noGame);
    }
    const Net::MatchInfo match = Lobby::GetMatchInfo();
    return InviteFriend(name, unknown, noFriend, Net::InvitationInfo::Game, match.matchId, match.password);
}

Outcome AskToJoin(const std::u16string& name)
{
    constexpr int noFriend = 557031, isBusy = 557032, unknown = 557033;
    Net::AutomatchInterface* automatch = Net::NetworkManager::Get()->GetAutomatchInterface();
    if (Lobby::GetMatch().IsConnected() ||
        (automatch &&
         (automatch->IsInTeam() || automatch->IsCreatingTeam() || automatch->IsDestroyingTeam())))
    {
        return Refuse(isBusy);
    }
    return InviteFriend(name, unknown, noFriend, Net::InvitationInfo::JoinRequest,
                        Net::InvitationInfo::NoContext, {});
}

struct ChatCommand
{
    int wordId;
    Outcome (*run)(const std::u16string& argument);
    bool isAllowedInGame;
};

constexpr ChatCommand ChatCommands[] = {
    {556100, Whisper, true},   {556101, Whisper, true},      {556110, Reply, true},
    {556111, Reply, true},     {556102, JoinChannel, false}, {556103, Ignore, true},
    {556104, Unignore, true},  {556105, ListIgnored, true},  {556106, Help, false},
    {556107, AddFriend, true}, {556108, RemoveFriend, true}, {556112, InviteToGame, false},
    {556113, AskToJoin, false}};

Outcome Dispatch(std::u16string_view line, bool isInGame)
{
    constexpr int unknownCommand = 557011, notInGame = 556009;
    if (!IsChatCommand(line))
    {
        return Refuse(unknownCommand);
    }
    const size_t blank = std::min(line.find(u' '), line.size());
    const std::u16string_view word = line.substr(1, blank - 1);
    const std::u16string argument(line.substr(std::min(blank + 1, line.size())));
    for (const ChatCommand& command : ChatCommands)
    {
        if (Localizer::CompareEqual(word, Localizer::GetString(command.wordId).str()))
        {
            return isInGame && !command.isAllowedInGame ? Refuse(notInGame) : command.run(argument);
        }
    }
    return Refuse(unknownCommand);
}
}

bool CountRecentMessages(std::u16string_view line)
{
    constexpr uint32_t windowSeconds = 30;
    constexpr size_t maxLines = 20, maxAverageLength = 255;
    struct Line
    {
        uint32_t time; // seconds; differences survive the wrap
        size_t length;
    };
    static std::vector<Line> recent;

    const auto now = uint32_t(Plat::Time::GetSeconds());
    std::erase_if(recent, [now](const Line& old) { return now - old.time > windowSeconds; });
    size_t length = line.size();
    for (const Line& old : recent)
    {
        length += old.length;
    }
    const size_t count = recent.size() + 1;
    if (count > maxLines || length > count * maxAverageLength)
    {
        return true;
    }
    recent.push_back({now, line.size()});
    return false;
}

bool IsChatCommand(std::u16string_view line)
{
    return line.starts_with(u'/');
}

CommandResult ParseChatCommand(std::u16string_view line, std::u16string& output, bool isInGame)
{
    Outcome outcome = Dispatch(line, isInGame);
    output = std::move(outcome.text);
    return outcome.result;
}

void GetCommandWords(std::vector<std::u16string>& words)
{
    for (const ChatCommand& command : ChatCommands)
    {
        words.push_back(Localizer::GetString(command.wordId).str());
    }
}

bool AdmitLine(std::u16string_view line, ChatHistoryPanel& history)
{
    constexpr int tooFast = 556005;
    if (!CountRecentMessages(line))
    {
        return true;
    }
    dbTimeStampedTracefAux(" OnlineChatHandler::SendMessage - Spam prevention kicked in");
    history.AddMessage(Localizer::GetString(tooFast));
    return false;
}

void RunCommand(std::u16string_view line, ChatHistoryPanel& history)
{
    if (std::u16string output; ParseChatCommand(line, output, false) != CommandResult::Silent)
    {
        history.AddMessage(output);
    }
}

std::u16string TakeLine(UI::EditText& entry, ChatHistoryPanel& history)
{
    const std::u16string typed = entry.GetText(), line = TrimSpaces(typed);
    entry.SetText({});
    if (line.empty() || !AdmitLine(typed, history))
    {
        return {};
    }
    if (IsChatCommand(line))
    {
        RunCommand(line, history);
        entry.StartCapturing();
        return {};
    }
    return typed;
}

std::u16string RunCommandInMatch(std::u16string_view line)
{
    std::u16string output;
    ParseChatCommand(line, output, true);
    return output;
}
}
