#include "net/online/Services.h"

#include "net/cache/ChatChannelCache.h"

namespace Net
{

ChatService::Job ChatService::CreateChatChannelsAsync(ChatChannelCache& cache, Cache::Batch batch)
{
    return std::make_unique<RefreshCacheAsync>("GetChatChannelsAsync", cache, std::move(batch));
}

}
