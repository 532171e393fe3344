#pragma once

#include <cstdint>
#include <vector>

#include "net/core/Event.h"
#include "net/core/Machine.h"

/// A class that handles network events derives from one of the listeners below: it hears from its
/// construction to its destruction. Listeners may come and go, and further events be sent, while an event is
/// delivered; a new listener hears from the next event on, a deleted one nothing more. Main thread.
namespace Net
{

/// Calls every listener of the event's category, in the order in which they were made, and returns when all
/// have returned. The event stays the caller's.
void DispatchEvent(const Event& event);

class Listener
{
public:
    virtual ~Listener();
    Listener(const Listener&) = delete;
    Listener& operator=(const Listener&) = delete;

protected:
    /// Hears everything.
    Listener();
    explicit Listener(EventCategory category);

private:
    friend class ListenerRegistry;

    virtual void Receive(const Event& event) = 0;

    const int mMachine = GetSelectedMachine();
};

class EventListener : public Listener
{
public:
    virtual void OnEvent(const Event& event) = 0;

private:
    void Receive(const Event& event) final { OnEvent(event); }
};

class AccountListener : public Listener
{
public:
    AccountListener() : Listener(EventCategory::Account) {}
    virtual void OnAccountEvent(const AccountEvent& event) = 0;

private:
    void Receive(const Event& event) final { OnAccountEvent(static_cast<const AccountEvent&>(event)); }
};

class ChatListener : public Listener
{
public:
    ChatListener() : Listener(EventCategory::Chat) {}
    virtual void OnChatEvent(const ChatEvent& event) = 0;

private:
    void Receive(const Event& event) final { OnChatEvent(static_cast<const ChatEvent&>(event)); }
};

class NewsListener : public Listener
{
public:
    NewsListener() : Listener(EventCategory::News) {}
    virtual void OnNewsEvent(const NewsEvent& event) = 0;

private:
    void Receive(const Event& event) final { OnNewsEvent(static_cast<const NewsEvent&>(event)); }
};

class RelationshipListener : public Listener
{
public:
    RelationshipListener() : Listener(EventCategory::Relationship) {}
    virtual void OnRelationshipEvent(const RelationshipEvent& event) = 0;

private:
    void Receive(const Event& event) final
    {
        OnRelationshipEvent(static_cast<const RelationshipEvent&>(event));
    }
};

class AdvertisementListener : public Listener
{
public:
    AdvertisementListener() : Listener(EventCategory::Advertisement) {}
    virtual void OnAdvertisementEvent(const AdvertisementEvent& event) = 0;

private:
    void Receive(const Event& event) final
    {
        OnAdvertisementEvent(static_cast<const AdvertisementEvent&>(event));
    }
};

class MatchListener : public Listener
{
public:
    MatchListener() : Listener(EventCategory::Match) {}
    virtual void OnMatchEvent(const MatchEvent& event) = 0;

private:
    void Receive(const Event& event) final { OnMatchEvent(static_cast<const MatchEvent&>(event)); }
};

/// Hears the messages of its channels only.
class MessageListener : public Listener
{
public:
    explicit MessageListener(uint32_t channel) : MessageListener(std::vector{channel}) {}
    explicit MessageListener(std::vector<uint32_t> channels);
    virtual void OnMessageEvent(const MessageEvent& event) = 0;

private:
    void Receive(const Event& event) final;

    std::vector<uint32_t> mChannels;
};

class LeaderboardListener : public Listener
{
public:
    LeaderboardListener() : Listener(EventCategory::Leaderboard) {}
    virtual void OnLeaderboardEvent(const LeaderboardEvent& event) = 0;

private:
    void Receive(const Event& event) final
    {
        OnLeaderboardEvent(static_cast<const LeaderboardEvent&>(event));
    }
};

class AutomatchListener : public Listener
{
public:
    AutomatchListener() : Listener(EventCategory::Automatch) {}
    virtual void OnAutomatchEvent(const AutomatchEvent& event) = 0;

private:
    void Receive(const Event& event) final { OnAutomatchEvent(static_cast<const AutomatchEvent&>(event)); }
};

class AccountManagementListener : public Listener
{
public:
    AccountManagementListener() : Listener(EventCategory::AccountManagement) {}
    virtual void OnAccountManagementEvent(const AccountManagementEvent& event) = 0;

private:
    void Receive(const Event& event) final
    {
        OnAccountManagementEvent(static_cast<const AccountManagementEvent&>(event));
    }
};

/// Hears of all invitations, or of one kind.
class InvitationListener : public Listener
{
public:
    InvitationListener();
    explicit InvitationListener(uint32_t kind);
    virtual void OnInvitationEvent(const InvitationEvent& event) = 0;

private:
    void Receive(const Event& event) final;

    std::vector<uint32_t> mKinds; // empty: all
};

class DownloadListener : public Listener
{
public:
    DownloadListener() : Listener(EventCategory::Download) {}
    virtual void OnDownloadEvent(const DownloadEvent& event) = 0;

private:
    void Receive(const Event& event) final { OnDownloadEvent(static_cast<const DownloadEvent&>(event)); }
};

}
