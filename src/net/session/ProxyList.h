#pragma once

#include <cstdint>
#include <vector>

#include "net/session/PeerHeader.h"
#include "net/session/SessionMessage.h"

namespace Net
{

/// What waits to be passed on by the host, because there is no direct route to its receivers.
class ProxyList
{
public:
    struct Entry
    {
        uint8_t target;
        PeerHeader header;
        ByteVector bytes;
    };

    /// Room that a message for so many targets takes beside the bytes they all get.
    static constexpr size_t GetOverhead(size_t targets) { return 6 + targets * (1 + PeerHeader::Size); }

    void Add(Entry entry) { mEntries.push_back(std::move(entry)); }
    void Clear() { mEntries.clear(); }
    bool IsEmpty() const { return mEntries.empty(); }

    /// Takes out what the function refuses.
    template<class Function> void Keep(Function&& accepts)
    {
        std::erase_if(mEntries, [&](const Entry& entry) { return !accepts(entry); });
    }

    /// Empties the list. What several targets shall get travels once, as long as it fits into one datagram.
    std::vector<SessionMessage::ProxyMessage> TakeMessages(uint8_t source);

private:
    std::vector<Entry> mEntries;
};

}
