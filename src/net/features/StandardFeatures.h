#pragma once

#include "net/core/Features.h"

namespace Net
{

/// What the game has of the network: hand it to NetworkManager::Create.
class StandardFeatures : public CreateAccessor
{
public:
    Feature<MessageInterface> CreateMessage() override;
    /// Sessions run over UDP, on a thread of their own. Options: "port" for what game traffic shall run over,
    /// and "nosessionthread".
    Feature<SessionManager> CreateSessionManager() override;
};

}
