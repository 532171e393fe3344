#include "match/replay/RecordedCommands.h"

#include "kits/fault/Fault.h"
#include "kits/vault/ByteStream.h"

namespace
{
template<class Function> RecordedGameObjCommand Pack(uint32_t type, Function write)
{
    RecordedGameObjCommand command{type, {}};
    RamStream bytes(command.data);
    ByteStreamAdapter out(bytes);
    write(out);
    return command;
}

template<class Record, class Function>
std::optional<Record> Unpack(RecordedGameObjCommand command, Function read)
{
    try
    {
        RamStream bytes(command.data);
        ByteStreamAdapter in(bytes);
        Record record;
        read(in, record);
        return record;
    }
    catch (const std::exception& error)
    {
        dbTimeStampedTracefAux("REC -- Error reading RecordedCommand -- %s", error.what());
        return {};
    }
}
}

RecordedGameObjCommand RecordedCommands::WritePlayerKill(const PlayerKill& kill)
{
    return Pack(RecordedGameObjCommand::PlayerKill, [&](ByteStreamAdapter& out) {
        out.WriteU32(kill.simPlayerId);
        out.WriteU32(kill.reason);
    });
}

std::optional<RecordedCommands::PlayerKill>
RecordedCommands::ReadPlayerKill(const RecordedGameObjCommand& command)
{
    return Unpack<PlayerKill>(command, [](ByteStreamAdapter& in, PlayerKill& kill) {
        kill.simPlayerId = in.ReadU32();
        kill.reason = in.ReadU32();
    });
}

RecordedGameObjCommand RecordedCommands::WriteChatLine(const ChatLine& line)
{
    return Pack(RecordedGameObjCommand::ChatLine, [&](ByteStreamAdapter& out) {
        out.WriteString(line.name);
        out.WriteI32(line.senderId);
        out.WriteI32(line.kind);
        out.WriteI32(line.subkind);
        out.WriteString(line.text);
    });
}

std::optional<ChatLine> RecordedCommands::ReadChatLine(const RecordedGameObjCommand& command)
{
    return Unpack<ChatLine>(command, [](ByteStreamAdapter& in, ChatLine& line) {
        in.ReadString(line.name);
        line.senderId = in.ReadI32();
        line.kind = in.ReadI32();
        line.subkind = in.ReadI32();
        in.ReadString(line.text);
    });
}
