#pragma once

#include <memory>
#include <vector>

#include "kits/online/RendezVous.h"

/// The online layer delivers what the service sends unasked on the thread that runs its work. These keep it
/// for the main thread.
namespace Net
{

class RendezvousNotificationHandler : public Quazal::NotificationEventHandler
{
public:
    void Deliver(const Quazal::NotificationEvent& event) override;
    /// In their order of arrival.
    std::vector<Quazal::NotificationEvent> TakeAll();

private:
    std::vector<Quazal::NotificationEvent> mQueue; // under the online layer's lock
};

class RendezvousChatHandler : public Quazal::MessagingNotificationHandler
{
public:
    using Message = Quazal::CustomDataHolder<Quazal::UserMessage>;

    void Deliver(Quazal::UserMessage* message) override;
    /// In their order of arrival.
    std::vector<Message> TakeAll();

private:
    std::vector<Message> mQueue; // under the online layer's lock
};

/// Turns what was kept into calls on the features. Main thread, no lock held; may shut the session down.
class RendezvousReceiver
{
public:
    virtual void ProcessMessage(const RendezvousChatHandler::Message& message) = 0;
    virtual void ProcessNotificationEvent(const Quazal::NotificationEvent& event) = 0;

protected:
    ~RendezvousReceiver() = default;
};

}
