#pragma once

#include "match/MatchChat.h"
#include "match/lockstep/PeerLink.h"
#include "net/core/Listener.h"
#include "net/core/UserId.h"

namespace Net
{
struct ChatLine;
}

/// What the players of a match write to each other, to all or to their team, and what the game itself tells
/// them. Observers get every line and hear whether the local player may see it; replays keep all of them.
/// Whispers of the online service arrive here, too; its invitations are turned down.
class GameObjChat : public MatchChat, private Net::ChatListener, private Net::InvitationListener
{
public:
    /// Carries out a line that begins with a slash. The result is shown, unless it is empty.
    using CommandRunner = std::u16string (*)(std::u16string_view line);

    /// From now on matches have a chat.
    static void Register(CommandRunner runCommand);

    /// Asks through the online service whether the user's program still runs. If it does, only his way into
    /// the match is cut, and his team is asked how it wants to go on.
    static void Ping(UserId user);

    GameObjChat(GameObj& match, std::u16string name, uint32_t simPlayerId, CommandRunner runCommand);
    ~GameObjChat() override;

    // Blanks around a line are cut off. Commands, which begin with a slash, don't go to the others.

    void SendLine(bool team, const char16_t* text) override;
    void SendLine(const char16_t* name, int32_t sender, bool team, const char16_t* text) override;
    int Reserved() override { return 0; }

    void Attach(Observer* observer) override;
    void Detach(Observer* observer) override;

    void AddSystemLine(const std::u16string& text) override;
    void AddWhisper(const std::u16string& name, const std::u16string& text, bool wasReceived) override;
    void Publish(const ChatLine& line) override;

private:
    class Link;

    void OnMessage(StationId sender, PeerLink::Payload payload);
    void OnChatEvent(const Net::ChatEvent& event) override;
    void OnPing(const Net::ChatLine& ping);
    void OnInvitationEvent(const Net::InvitationEvent& event) override;

    void AddPlayerLine(int32_t sender, const std::u16string& name, bool team, const std::u16string& text);
    void Add(ChatLine line);
    bool IsVisible(const ChatLine& line) const;

    GameObj& mMatch;
    const CommandRunner mRunCommand;
    const std::u16string mName;        // of the local player; may be empty
    const uint32_t mPlayer;            // 0: there is none
    std::vector<Observer*> mObservers; // null: gone while a line is told
    int mTells = 0;
    std::unique_ptr<Link> mLink; // to the other stations; null when there are none
};
