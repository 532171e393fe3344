#include "net/session/ProxyList.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "net/session/Transport.h"

namespace Net
{

std::vector<SessionMessage::ProxyMessage> ProxyList::TakeMessages(uint8_t source)
{
    std::vector<Entry> entries = std::exchange(mEntries, {});
    std::stable_sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
        return std::make_pair(a.bytes.size(), std::cref(a.bytes)) <
               std::make_pair(b.bytes.size(), std::cref(b.bytes));
    });

    std::vector<SessionMessage::ProxyMessage> messages;
    for (size_t first = 0; first < entries.size();)
    {
        const ByteVector& bytes = entries[first].bytes;
        SessionMessage::ProxyMessage& message = messages.emplace_back();
        message.source = source;
        size_t next = first;
        do
        {
            message.targets.push_back(entries[next].target);
            entries[next].header.Write(message.relay);
            ++next;
        } while (next < entries.size() && entries[next].bytes == bytes &&
                 GetOverhead(next - first + 1) + bytes.size() <= Transport::MaxPayload);
        message.relay.insert(message.relay.end(), bytes.begin(), bytes.end());
        first = next;
    }
    return messages;
}

}
