#include "renderanim/PlayerColours.h"

#include <map>

namespace
{
std::map<std::uint32_t, ra::PlayerColour>& GetColours()
{
    static std::map<std::uint32_t, ra::PlayerColour> colours; // by player id
    return colours;
}
}

void ra::RegisterPlayerColour(std::uint32_t playerIndex, std::uint32_t playerId,
                              MathPrim::PackedColour colour, std::uint32_t tint)
{
    GetColours()[playerId] = {playerIndex, colour, tint};
}

std::optional<ra::PlayerColour> ra::FindPlayerColour(std::uint32_t playerId)
{
    const auto found = GetColours().find(playerId);
    return found == GetColours().end() ? std::nullopt : std::optional(found->second);
}

void ra::ForgetPlayerColours()
{
    GetColours().clear();
}
