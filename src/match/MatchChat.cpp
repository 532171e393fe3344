#include "match/MatchChat.h"

namespace
{
MatchChat::Factory chatFactory = nullptr;
}

void MatchChat::Register(Factory factory)
{
    chatFactory = std::move(factory);
}

std::unique_ptr<MatchChat> MatchChat::Create(GameObj& match, const std::u16string& name, uint32_t simPlayerId)
{
    return chatFactory ? chatFactory(match, name, simPlayerId) : nullptr;
}
