#pragma once

#include "net/online/Services.h"

namespace Net
{

/// A channel is a gathering at the service; lines and whispers are text messages. The extra text of a line is
/// the message's subject, which marks it as meant for the program.
class QuazalChatService : public ChatService
{
public:
    Job CreateChatChannelsAsync(ChatChannelCache& cache, Cache::Batch batch) override;
    std::unique_ptr<JoinChannelAsyncJob> CreateJoinChannelAsync(uint32_t channel, bool isRejoin) override;
    Job CreateSendTextAsync(const ChatLine& line) override;
    Job CreateSendWhisperAsync(const ChatLine& line) override;
    Job CreateLeaveChannelAsync(uint32_t channel) override;
};

}
