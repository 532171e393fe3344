#include "match/lockstep/CommandCodec.h"

#include "kits/world/World.h"

namespace
{
constexpr size_t SmallestCommand = 10;
constexpr uint8_t NoSender = 127, FlagBit = 0x80;
constexpr uint8_t NoData = WorldCommand::NoData, LongLength = 0x80;
constexpr int KindShift = 28;
constexpr uint32_t IdMask = (1u << KindShift) - 1;

uint32_t GetAddress(const WorldCommandReceiver& receiver)
{
    return receiver.GetReceiverKind() << KindShift | (receiver.GetReceiverID() & IdMask);
}

class Writer
{
public:
    explicit Writer(std::vector<uint8_t>& bytes) : mBytes(bytes) {}

    void Byte(uint32_t value) { mBytes.push_back(uint8_t(value)); }
    void BigEndian(uint32_t value, int size)
    {
        while (size-- > 0)
        {
            Byte(value >> (8 * size));
        }
    }
    void LittleEndian(uint32_t value)
    {
        for (int i = 0; i < 4; ++i)
        {
            Byte(value >> (8 * i));
        }
    }

private:
    std::vector<uint8_t>& mBytes;
};

void WriteReceivers(const WorldCommand& command, Writer& out)
{
    const uint32_t count = command.GetReceiverCount();
    if (count == 1)
    {
        out.BigEndian(GetAddress(*command.GetReceiver(0)), 4);
        return;
    }
    if (count < 0x40)
    {
        out.Byte(0x40 | count);
    }
    else if (count < 0x4000)
    {
        out.BigEndian(0x8000 | count, 2);
    }
    else
    {
        out.BigEndian(0xC0000000 | count, 4);
    }
    for (uint32_t i = 0; i < count; ++i)
    {
        out.LittleEndian(GetAddress(*command.GetReceiver(i)));
    }
}

/// Reads zeros once the data has run out.
class Reader
{
public:
    explicit Reader(std::span<const uint8_t> bytes) : mRest(bytes) {}

    uint32_t Byte()
    {
        const auto byte = Take(1);
        return byte.empty() ? 0 : byte[0];
    }
    uint32_t BigEndian(uint32_t first, int more)
    {
        while (more-- > 0)
        {
            first = first << 8 | Byte();
        }
        return first;
    }
    uint32_t LittleEndian()
    {
        const uint32_t low = Byte(), second = Byte(), third = Byte();
        return low | second << 8 | third << 16 | Byte() << 24;
    }
    std::span<const uint8_t> Take(size_t size)
    {
        if (size > mRest.size())
        {
            mIsGood = false;
            mRest = {};
            return {};
        }
        const auto taken = mRest.first(size);
        mRest = mRest.subspan(size);
        return taken;
    }
    size_t GetRemaining() const { return mRest.size(); }
    bool IsGood() const { return mIsGood; }

private:
    std::span<const uint8_t> mRest;
    bool mIsGood = true;
};

bool ReadReceivers(World& world, Reader& in, std::vector<WorldCommandReceiver*>& receivers)
{
    const auto add = [&](uint32_t address) {
        const uint32_t kind = address >> KindShift & 3, id = address & IdMask;
        if (WorldCommandReceiver* receiver = world.GetCommandManager().GetReceiverFromID(kind, id))
        {
            receivers.push_back(receiver);
        }
    };
    const uint32_t first = in.Byte();
    if (first >> 6 == 0)
    {
        add(in.BigEndian(first, 3));
        return in.IsGood();
    }
    constexpr int MoreBytes[] = {0, 0, 1, 3};
    const uint32_t count = in.BigEndian(first & 0x3F, MoreBytes[first >> 6]);
    if (count > in.GetRemaining() / 4)
    {
        return false;
    }
    for (uint32_t i = 0; i < count; ++i)
    {
        add(in.LittleEndian());
    }
    return in.IsGood();
}
}

void SerializeWorldCommand(const WorldCommand& command, std::vector<uint8_t>& bytes)
{
    bytes.clear();
    Writer out(bytes);
    out.BigEndian(0, 2); // the length, known at the end
    out.Byte(command.GetType());
    const uint32_t sender =
        command.GetSender() ? command.GetSender()->GetID() - Player::Base_PlayerID : NoSender;
    out.Byte((command.GetFlag() ? FlagBit : 0) | std::min<uint32_t>(sender, NoSender));
    const WorldCommand::Reserved reserved = command.GetReserved();
    bytes.insert(bytes.end(), std::begin(reserved.b), std::end(reserved.b));
    WriteReceivers(command, out);

    out.Byte(command.GetCustomDataType());
    if (command.GetCustomDataType() != NoData)
    {
        const std::vector<uint8_t>& data = command.GetCustomData();
        if (data.size() < LongLength)
        {
            out.Byte(uint32_t(data.size()));
        }
        else
        {
            out.BigEndian(uint32_t(data.size()) | LongLength << 8, 2);
        }
        bytes.insert(bytes.end(), data.begin(), data.end());
    }
    if (bytes.size() > 0xFFFF)
    {
        bytes.clear();
        return;
    }
    bytes[0] = uint8_t(bytes.size());
    bytes[1] = uint8_t(bytes.size() >> 8);
}

size_t GetSerializedCommandSize(std::span<const uint8_t> bytes)
{
    if (bytes.size() < SmallestCommand)
    {
        return 0;
    }
    const size_t size = size_t(bytes[0] | bytes[1] << 8);
    return size >= SmallestCommand && size <= bytes.size() ? size : 0;
}

std::unique_ptr<WorldCommand> DeserializeWorldCommand(World& world, std::span<const uint8_t> bytes)
{
    const size_t size = GetSerializedCommandSize(bytes);
    if (size == 0)
    {
        return nullptr;
    }
    Reader in(bytes.first(size).subspan(2));
    const uint32_t type = in.Byte();
    const uint32_t flagAndSender = in.Byte();
    const uint32_t senderNumber = flagAndSender & 0x7F;
    Player* sender = senderNumber == NoSender
                         ? nullptr
                         : world.GetPlayerManager().GetPlayerFromID(Player::Base_PlayerID + senderNumber);
    WorldCommand::Reserved reserved{};
    const auto reservedBytes = in.Take(sizeof reserved.b);
    std::copy(reservedBytes.begin(), reservedBytes.end(), reserved.b);

    static std::vector<WorldCommandReceiver*> receivers; // reused to keep its capacity
    receivers.clear();
    if (!ReadReceivers(world, in, receivers))
    {
        return nullptr;
    }
    auto command = std::make_unique<WorldCommand>(type, (flagAndSender & FlagBit) != 0, sender, receivers);
    command->SetTrusted(false);
    command->SetReserved(reserved);

    const uint32_t dataType = in.Byte();
    if (dataType != NoData)
    {
        const uint32_t first = in.Byte();
        const auto data = in.Take(first & LongLength ? in.BigEndian(first & 0x7F, 1) : first);
        if (!in.IsGood() || !command->SetCustomDataRaw(uint8_t(dataType), data.data(), uint32_t(data.size())))
        {
            return nullptr;
        }
    }
    return in.IsGood() && in.GetRemaining() == 0 ? std::move(command) : nullptr;
}
