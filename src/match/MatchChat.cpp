#include "match/MatchChat.h"

namespace
{
MatchChat::Factory registered = nullptr;
}

void MatchChat::Register(Factory factory)
{
    registered = factory;
}

std::unique_ptr<MatchChat> MatchChat::Create(GameObj& match, const std::u16string& name,
                                             std::uint32_t simPlayerId)
{
    return registered ? registered(match, name, simPlayerId) : nullptr;
}
