#include "net/features/StandardFeatures.h"

#include "kits/host/Options.h"
#include "net/core/WinTransport.h"
#include "net/features/MessageInternal.h"
#include "net/session/SessionManager.h"

namespace Net
{

/// Sessions that work within the network manager's update.
class SessionsOnMainThread : public SessionManager, public AsyncJob
{
public:
    using SessionManager::operator new;
    using SessionManager::operator delete;

    explicit SessionsOnMainThread(std::unique_ptr<Wire> wire)
        : SessionManager(std::move(wire), Ticks::ByCaller), AsyncJob("SessionManager")
    {}

    bool Step() override
    {
        PollOnce();
        return true;
    }
};

Feature<MessageInterface> StandardFeatures::CreateMessage()
{
    return std::make_unique<MessageInternal>();
}

Feature<SessionManager> StandardFeatures::CreateSessionManager()
{
    int port = 0;
    Plat::Options::Get("port", port);
    auto wire = std::make_unique<WinTransport>(static_cast<std::uint16_t>(port));
    if (!Plat::Options::Exist("nosessionthread"))
    {
        return std::make_unique<SessionManager>(std::move(wire));
    }
    return std::make_unique<SessionsOnMainThread>(std::move(wire));
}

}
