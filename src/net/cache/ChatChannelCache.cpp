#include "net/cache/ChatChannelCache.h"

#include "net/core/Listener.h"

namespace Net
{

void ChatChannelCache::MarkValid(CacheEntry& entry)
{
    const GetChatChannelsEvent fetched(static_cast<Entry&>(entry).channels);
    mReceiver(fetched.channels);
    Cache::MarkValid(entry);
    DispatchEvent(fetched);
}

}
