#pragma once

#include "net/online/session/Handlers.h"

namespace Net
{

/// Tells the features what the service has sent unasked. Numbers and names in texts are a stranger's: what
/// can't be read is left out.
class RendezvousNotifier final : public RendezvousReceiver
{
public:
    void ProcessMessage(const RendezvousChatHandler::Message& message) override;
    void ProcessNotificationEvent(const Quazal::NotificationEvent& event) override;
};

}
