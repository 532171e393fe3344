#include "net/online/Services.h"

#include "net/cache/ChatChannelCache.h"
#include "net/core/NetworkManager.h"
#include "net/online/ServiceLayer.h"

namespace Net
{

ServiceLayer& ServiceLayer::Get()
{
    return static_cast<ServiceLayer&>(*NetworkManager::Get()->GetService());
}

ChatService::Job ChatService::CreateChatChannelsAsync(ChatChannelCache& cache, Cache::Batch batch)
{
    return std::make_unique<RefreshCacheAsync>("GetChatChannelsAsync", cache, std::move(batch));
}

}
