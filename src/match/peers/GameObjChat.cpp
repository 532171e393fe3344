#include "match/peers/GameObjChat.h"

#include "kits/calc/ByteBuffer.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SimInterface.h"
#include "kits/panel/ScreenManager.h"
#include "kits/world/World.h"
#include "match/GameObj.h"
#include "match/setup/GameInfo.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/ChatInterface.h"
#include "net/features/InvitationInterface.h"
#include "ui/LastWhisper.h"
#include "ui/players/Whispers.h"

namespace
{
constexpr uint32_t ChatChannel = dbChannel("GMCC");
constexpr uint32_t PlayerLine = 0; // the only kind of message
constexpr size_t MaxLine = 95;     // characters
constexpr const char16_t *PingSubject = u"userPing", *PingText = u"ping", *PongText = u"pong";

enum LineKind : int32_t
{
    FromPlayer = 0,
    FromNobody = 1, // a player's line without a player
    System = 2,
    Whisper = 3,
    ServiceNotice = 4
};
enum Subkind : int32_t
{
    ToAll = 0,
    ToTeam = 1,
    SystemText = 2,
    WhisperSent = 3,
    WhisperReceived = 4,
    FirstNotice = 5 // one for each type
};

std::u16string Filter(const std::u16string& text)
{
    const Net::NetworkManager* network = Net::NetworkManager::Get();
    const Net::ChatInterface* chat = network ? network->GetChatInterface() : nullptr;
    return chat && chat->IsProfanityFilterOn() ? chat->FilterText(text) : text;
}

void SendPingText(UserId user, const char16_t* text)
{
    const Net::NetworkManager* network = Net::NetworkManager::Get();
    const Net::AccountInterface* account = network ? network->GetAccountInterface() : nullptr;
    if (account && account->IsConnected())
    {
        network->GetChatInterface()->SendEncodedWhispers({user}, PingSubject, text);
    }
}

bool IsDead(uint32_t simPlayerId)
{
    World* world = World::Current();
    const Player* player = world ? world->GetPlayerManager().GetPlayerFromID(simPlayerId) : nullptr;
    return !player || player->IsPlayerDead();
}
}

class GameObjChat::Link : public PeerLink::Listener
{
public:
    Link(PeerLink& link, GameObjChat& chat) : Listener(link), mChat(chat) {}

    void Send(int32_t sender, bool team, const std::u16string& text)
    {
        ByteBuffer message;
        message.WriteU32(PlayerLine);
        message.WriteU32(uint32_t(sender));
        message.WriteBool(team);
        if (message.WriteWideString(text))
        {
            mLink.SendToAll(ChatChannel, message.GetBytes());
        }
    }

private:
    void OnPeerMessage(uint32_t channel, StationId sender, PeerLink::Payload payload) override
    {
        if (channel == ChatChannel)
        {
            mChat.OnMessage(sender, payload);
        }
    }
    void OnStationLeft(StationId, bool, PeerLink::Cause) override {}

    GameObjChat& mChat;
};

void GameObjChat::Register(CommandRunner runCommand)
{
    MatchChat::Register([runCommand](GameObj& match, const std::u16string& name, uint32_t simPlayerId) {
        return std::make_unique<GameObjChat>(match, name, simPlayerId, runCommand);
    });
}

GameObjChat::GameObjChat(GameObj& match, std::u16string name, uint32_t simPlayerId, CommandRunner runCommand)
    : mMatch(match), mRunCommand(runCommand), mName(std::move(name)), mPlayer(simPlayerId)
{
    PeerLink* link = match.GetPeers() ? match.GetPeers()->GetLink() : nullptr;
    if (link)
    {
        mLink = std::make_unique<Link>(*link, *this);
    }
}

GameObjChat::~GameObjChat() = default;

// Lines of the players ------------------------------------------------------------------------------------

void GameObjChat::SendLine(bool team, const char16_t* text)
{
    SendLine(mName.c_str(), int32_t(mPlayer), team, text);
}

void GameObjChat::SendLine(const char16_t* name, int32_t sender, bool team, const char16_t* text)
{
    const std::u16string_view line = text ? text : u"";
    if (line.starts_with(u'/'))
    {
        if (const std::u16string answer = mRunCommand(line); !answer.empty())
        {
            AddSystemLine(answer);
        }
        return;
    }
    const size_t begin = line.find_first_not_of(u' ');
    if (begin == std::u16string_view::npos)
    {
        return;
    }
    const std::u16string trimmed(line.substr(begin, line.find_last_not_of(u' ') - begin + 1));
    if (mLink)
    {
        mLink->Send(sender, team, trimmed);
    }
    AddPlayerLine(sender, name ? name : u"", team, trimmed);
}

void GameObjChat::OnMessage(StationId station, PeerLink::Payload payload)
{
    ByteReader in(payload);
    uint32_t kind = 0, sender = 0;
    bool team = false;
    std::u16string text;
    if (!in.ReadU32(kind) || kind != PlayerLine || !in.ReadU32(sender) || !in.ReadBool(team) ||
        !in.ReadWideString(text))
    {
        return;
    }
    // A station speaks for its own players only.
    const GameInfo& info = mMatch.GetInfo();
    const int slot = info.FindPlayerByKey(sender);
    if (slot < 0 || info.GetPlayer(uint32_t(slot)).stationId != station)
    {
        dbTimeStampedTracefAux("GameObjChat::HandleInput - Got chat message, but unable to find sim id for "
                               "station %d",
                               sender);
        return;
    }
    AddPlayerLine(int32_t(sender), info.GetPlayer(uint32_t(slot)).name, team, text);
}

void GameObjChat::AddPlayerLine(int32_t sender, const std::u16string& name, bool team,
                                const std::u16string& text)
{
    Add({name, sender, sender ? FromPlayer : FromNobody, sender && team ? ToTeam : ToAll,
         Filter(CutText(ToOneLine(text), MaxLine))});
}

void GameObjChat::AddSystemLine(const std::u16string& text)
{
    Add({u"", 0, System, SystemText, CutText(text, MaxLine)});
}

// The online service --------------------------------------------------------------------------------------

void GameObjChat::AddWhisper(const std::u16string& name, const std::u16string& text, bool wasReceived)
{
    LastWhisperPartner() = name;
    Add({name, 0, Whisper, wasReceived ? WhisperReceived : WhisperSent, text});
}

void GameObjChat::OnChatEvent(const Net::ChatEvent& event)
{
    if (const auto* received = event.As<Net::WhisperReceivedEvent>())
    {
        if (!mMatch.IsLoading()) // the load screen keeps them until they can be read
        {
            AddWhisper(received->line.name, received->line.text, true);
        }
    }
    else if (const auto* sent = event.As<Net::WhisperSentEvent>())
    {
        if (sent->success)
        {
            AddWhisper(sent->line.name, sent->line.text, false);
        }
        else
        {
            AddSystemLine(GetWhisperFailureText(*sent).str());
        }
    }
    else if (const auto* data = event.As<Net::SystemWhisperReceivedEvent>();
             data && data->line.extra == PingSubject)
    {
        OnPing(data->line);
    }
    else if (const auto* notice = event.As<Net::ServiceNoticeEvent>();
             notice && notice->noticeType < Net::ServiceNoticeEvent::NoticeTypeCount)
    {
        Add({notice->line.name, 0, ServiceNotice, FirstNotice + int32_t(notice->noticeType),
             Filter(CutText(notice->line.text, MaxLine))});
    }
}

void GameObjChat::Ping(UserId user)
{
    SendPingText(user, PingText);
}

/// Any user can whisper an answer, but only a team mate's counts.
void GameObjChat::OnPing(const Net::ChatLine& ping)
{
    if (ping.text == PingText)
    {
        SendPingText(ping.user, PongText);
    }
    else if (ping.text == PongText && !mMatch.IsMatchOver() &&
             mMatch.GetInfo().IsTeamMate(uint64_t(ping.user)))
    {
        UI::ScreenManager::i()->ActivateScreen("TeamMateKickedPopup", 1, false);
    }
}

void GameObjChat::OnInvitationEvent(const Net::InvitationEvent& event)
{
    constexpr uint32_t isPlaying = 3; // the reply
    if (const auto* received = event.As<Net::ExtendInvitationReceivedEvent>())
    {
        Net::NetworkManager::Get()->GetInvitationInterface()->ReplyToInvitation(
            received->invitation.kind, received->invitation.sender.id, isPlaying);
    }
}

// Who sees them -------------------------------------------------------------------------------------------

/// Lines of a replay are published, too, but must not be recorded again. Whispers never are: players give
/// recordings away.
void GameObjChat::Add(ChatLine line)
{
    Publish(line);
    if (line.kind != Whisper)
    {
        mMatch.RecordChatLine(line);
    }
}

void GameObjChat::Publish(const ChatLine& line)
{
    const bool isVisible = IsVisible(line);
    ++mTells;
    for (size_t i = 0; i < mObservers.size(); ++i)
    {
        if (mObservers[i])
        {
            mObservers[i]->OnChatMessage(line, isVisible);
        }
    }
    if (--mTells == 0)
    {
        std::erase(mObservers, nullptr);
    }
}

/// Defeated players see every line, and only they see the lines of other defeated players.
bool GameObjChat::IsVisible(const ChatLine& line) const
{
    if (line.kind == System || line.kind == Whisper || line.kind == ServiceNotice)
    {
        return true;
    }
    const bool isLocalDead = IsDead(mPlayer);
    if (line.kind == FromNobody || IsDead(uint32_t(line.senderId)))
    {
        return isLocalDead;
    }
    if (line.kind != FromPlayer || line.subkind < ToAll || line.subkind > WhisperReceived)
    {
        return false;
    }
    return line.subkind != ToTeam || isLocalDead ||
           ModInterface::i()->SimInterface()->ArePlayersAllied(uint32_t(line.senderId), mPlayer);
}

void GameObjChat::Attach(Observer* observer)
{
    if (observer && std::find(mObservers.begin(), mObservers.end(), observer) == mObservers.end())
    {
        mObservers.push_back(observer);
    }
}

void GameObjChat::Detach(Observer* observer)
{
    std::replace(mObservers.begin(), mObservers.end(), observer, static_cast<Observer*>(nullptr));
}
