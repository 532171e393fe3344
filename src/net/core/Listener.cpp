#include "net/core/Listener.h"

#include <algorithm>
#include <array>
#include <utility>

namespace Net
{

/// Who hears what. While an event is delivered nothing moves: listeners that leave become holes, which go
/// when the outermost delivery ends.
class ListenerRegistry
{
public:
    static ListenerRegistry& Get()
    {
        static auto& registry = *new ListenerRegistry; // outlives every static listener
        return registry;
    }

    void Add(EventCategory category, Listener* listener)
    {
        mCategories[size_t(category)].push_back(listener);
    }

    void AddToAll(Listener* listener)
    {
        for (auto& listeners : mCategories)
        {
            listeners.push_back(listener);
        }
    }

    void Remove(Listener* listener)
    {
        for (auto& listeners : mCategories)
        {
            std::replace(listeners.begin(), listeners.end(), listener, static_cast<Listener*>(nullptr));
        }
        if (mDepth == 0)
        {
            CloseHoles();
        }
    }

    void Dispatch(const Event& event)
    {
        const auto& listeners = mCategories[size_t(event.GetCategory())];
        const Delivery delivery(*this);
        const size_t count = listeners.size(); // a listener added now hears the next event
        for (size_t i = 0; i < count; ++i)
        {
            if (listeners[i] && listeners[i]->mMachine == GetSelectedMachine())
            {
                listeners[i]->Receive(event);
            }
        }
    }

private:
    struct Delivery
    {
        explicit Delivery(ListenerRegistry& owner) : registry(owner) { ++registry.mDepth; }
        ~Delivery()
        {
            if (--registry.mDepth == 0)
            {
                registry.CloseHoles();
            }
        }
        ListenerRegistry& registry;
    };

    void CloseHoles()
    {
        for (auto& listeners : mCategories)
        {
            std::erase(listeners, nullptr);
        }
    }

    std::array<std::vector<Listener*>, size_t(EventCategory::Count)> mCategories;
    int mDepth = 0; // deliveries that run, one inside the other
};

void DispatchEvent(const Event& event)
{
    ListenerRegistry::Get().Dispatch(event);
}

Listener::Listener()
{
    ListenerRegistry::Get().AddToAll(this);
}

Listener::Listener(EventCategory category)
{
    ListenerRegistry::Get().Add(category, this);
}

Listener::~Listener()
{
    ListenerRegistry::Get().Remove(this);
}

MessageListener::MessageListener(std::vector<uint32_t> channels)
    : Listener(EventCategory::Message), mChannels(std::move(channels))
{}

void MessageListener::Receive(const Event& event)
{
    const auto& message = static_cast<const MessageEvent&>(event);
    if (std::find(mChannels.begin(), mChannels.end(), message.channel) != mChannels.end())
    {
        OnMessageEvent(message);
    }
}

InvitationListener::InvitationListener() : Listener(EventCategory::Invitation) {}

InvitationListener::InvitationListener(uint32_t kind) : Listener(EventCategory::Invitation), mKinds{kind} {}

void InvitationListener::Receive(const Event& event)
{
    const auto& invitation = static_cast<const InvitationEvent&>(event);
    if (mKinds.empty() || std::find(mKinds.begin(), mKinds.end(), invitation.kind) != mKinds.end())
    {
        OnInvitationEvent(invitation);
    }
}

}
