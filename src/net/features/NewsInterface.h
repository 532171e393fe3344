#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "kits/calc/ByteBuffer.h"
#include "net/core/Event.h"

namespace Net
{

struct NewsItem
{
    std::u16string title, body, date;
    bool isNew = false; // came with the latest fetch; not stored

    bool Write(ByteWriter& writer) const
    {
        return writer.WriteWideString(title) && writer.WriteWideString(body) && writer.WriteWideString(date);
    }
    bool Read(ByteReader& reader)
    {
        return reader.ReadWideString(title) && reader.ReadWideString(body) && reader.ReadWideString(date);
    }
};

/// How busy the online service is.
struct OnlineStats
{
    uint32_t usersOnline = 0, accounts = 0, listedMatches = 0, playedMatches = 0;
    std::u16string startTime;
    std::array<uint32_t, 6> runningMatches{}; // by their kind
};

struct GetOnlineStatsEvent : NumberedEvent<NewsEvent, 0>
{
    explicit GetOnlineStatsEvent(OnlineStats told) : stats(std::move(told)) {}
    OnlineStats stats;
};

struct GetTipsEvent : NumberedEvent<NewsEvent, 1>
{
    explicit GetTipsEvent(std::vector<std::u16string> told) : tips(std::move(told)) {}
    std::vector<std::u16string> tips;
};

struct GetNewsEvent : NumberedEvent<NewsEvent, 2>
{
    explicit GetNewsEvent(std::vector<NewsItem> told) : items(std::move(told)) {}
    std::vector<NewsItem> items;
};

/// Returns cached data, if need be from an earlier run. With a connection, missing or old data is fetched,
/// and an event reports its arrival.
class NewsInterface : public NetworkMemoryPool
{
public:
    virtual ~NewsInterface() = default;

    virtual bool GetNews(std::vector<NewsItem>& items) = 0;
    virtual bool GetTips(std::vector<std::u16string>& tips) = 0;
    /// Always true; without a connection the record stays as it is.
    virtual bool GetOnlineStats(OnlineStats& stats) = 0;
};

}
