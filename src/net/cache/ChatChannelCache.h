#pragma once

#include <vector>

#include "net/cache/Cache.h"
#include "net/features/ChatInterface.h"

namespace Net
{

struct ChatChannelEntry : CacheEntry
{
    std::vector<ChatChannelInfo> channels;
};

/// One entry: the channels that the online service has.
class ChatChannelCache : public CacheOf<ChatChannelEntry>
{
public:
    static constexpr char Name[] = "ChatChannelCache";

    /// Gets each fetched list before the listeners do.
    using Receiver = std::function<void(const std::vector<ChatChannelInfo>&)>;

    ChatChannelCache(Receiver receiver, Fetch fetch)
        : CacheOf(Name, {300, 60, 3}, std::move(fetch)), mReceiver(std::move(receiver))
    {}

    void MarkValid(CacheEntry& entry) override;

private:
    Receiver mReceiver;
};

}
