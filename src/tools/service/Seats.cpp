#include "tools/service/Seats.h"

#include <openssl/evp.h>

#include "kits/fault/Utf.h"

namespace Ostra
{

using OnlineKit::Message;

namespace
{
std::vector<uint8_t> DecodeBase64(const std::string& text)
{
    std::vector<uint8_t> bytes(text.size() / 4 * 3 + 3);
    const int size =
        EVP_DecodeBlock(bytes.data(), reinterpret_cast<const uint8_t*>(text.data()), int(text.size()));
    bytes.resize(size_t(std::max(size, 0)));
    return bytes;
}

/// Of fields with `size` bytes each, behind their number.
void SkipList(Message& message, size_t size)
{
    uint32_t count = 0;
    Read(message, count);
    message.TakePart(count * size);
}

uint64_t ReadSeat(Message& seats)
{
    constexpr size_t rest = 13; // team, army, rank, pings and the like
    uint64_t user = 0;
    Read(seats, user);
    SkipList(seats, sizeof(char16_t)); // his name
    seats.TakePart(rest);
    SkipList(seats, 1); // what the game adds
    return user;
}
}

Ids ReadSeats(const String& slotsText)
{
    constexpr uint32_t knownVersion = 8;
    const std::vector<uint8_t> bytes = DecodeBase64(Fault::ToNarrow(slotsText.GetText()));
    Message seats = Message::FromBytes(bytes.data(), bytes.size());
    uint32_t version = 0, count = 0;
    ReadAll(seats, version, count);
    Ids players;
    for (; version == knownVersion && count > 0 && !seats.HasError(); --count)
    {
        const uint64_t user = ReadSeat(seats);
        if (user != 0 && user <= UINT32_MAX)
        {
            players.push_back(Id(user));
        }
    }
    return seats.HasError() ? Ids() : players;
}

}
