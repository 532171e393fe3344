#pragma once

#include <cstdint>
#include <optional>

#include "kits/pack/HostInterfaces.h"
#include "match/lockstep/SyncCommand.h"

/// What a replay holds beside the orders of the players, little-endian.
///
///   the end of a player: u32 simulation player id, u32 reason
///   a chat line: text name, i32 sender, i32 kind, i32 subkind, text
///
/// Readers answer nothing for damaged data, and the log tells.
namespace RecordedCommands
{
struct PlayerKill
{
    uint32_t simPlayerId = 0, reason = 0;
};

RecordedGameObjCommand WritePlayerKill(const PlayerKill& kill);
std::optional<PlayerKill> ReadPlayerKill(const RecordedGameObjCommand& command);

RecordedGameObjCommand WriteChatLine(const ChatLine& line);
std::optional<ChatLine> ReadChatLine(const RecordedGameObjCommand& command);
}
