#include "net/cache/PingCache.h"

#include <algorithm>

#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/host/Time.h"
#include "net/core/Datastore.h"
#include "net/core/Listener.h"
#include "net/features/AdvertisementInterface.h"

namespace Net
{

namespace
{

constexpr uint32_t PingKind = dbChannel("Ping"), PingVersion = 1;
constexpr int64_t PingLifetime = 14 * 24 * 60 * 60; // seconds
constexpr size_t MaxStoredPings = 102400;

struct StoredPing
{
    static constexpr size_t Size = 18;

    uint64_t user = 0;
    uint16_t ping = 0;
    int64_t time = 0;
};

}

PingCache::PingCache(Datastore& datastore, Fetch fetch)
    : CacheOf(Name, {INT32_MAX, 180, 5}, std::move(fetch)), mDatastore(datastore)
{
    if (Plat::Options::Exist("nopingcache"))
    {
        dbTimeStampedTracefAux("PingCache::PingCache - '-nopingcache' specified, skipping load");
        return;
    }
    Load();
}

PingCache::~PingCache()
{
    Save();
}

void PingCache::Load()
{
    const Datastore::Block* block = mDatastore.GetBlock(Datastore::Store::Pings, 0, PingKind);
    if (!block || block->version != PingVersion)
    {
        return;
    }
    ByteReader reader(block->bytes);
    uint32_t count = 0;
    if (!reader.ReadU32(count) || count > reader.GetRemaining() / StoredPing::Size)
    {
        dbTimeStampedTracefAux("PingCache::PingCache - skipping corrupt data block");
        return;
    }
    for (uint32_t i = 0; i < count; ++i)
    {
        uint64_t user = 0, time = 0;
        uint16_t ping = 0;
        reader.ReadU64(user);
        reader.ReadU16(ping);
        reader.ReadU64(time);
        if (ping != SlotInfo::Unreachable) // earlier versions have kept those, too
        {
            Entry& entry = Set(UserId(user));
            entry.ping = ping;
            entry.storedTime = int64_t(time);
        }
    }
    dbTimeStampedTracefAux("PingCache - populating cache with %u pings", count);
}

void PingCache::Save()
{
    // What was neither measured nor loaded has the time 0 and goes, as does who gave no answer: the next run
    // tries again.
    const int64_t expired = Plat::Time::GetSeconds() - PingLifetime;
    std::vector<StoredPing> pings;
    for (const uint64_t key : CollectKeys())
    {
        const Entry& entry = *Find(UserId(key));
        const int64_t time = entry.isMeasured ? entry.stamp : entry.storedTime;
        if (time > expired && entry.ping != SlotInfo::Unreachable)
        {
            pings.push_back({key, entry.ping, time});
        }
    }
    if (pings.size() > MaxStoredPings)
    {
        std::ranges::stable_sort(pings, std::greater(), &StoredPing::time);
        pings.resize(MaxStoredPings);
    }

    Datastore::Block block{0, PingKind, PingVersion, {}};
    ByteWriter writer(block.bytes);
    writer.WriteU32(uint32_t(pings.size()));
    for (const StoredPing& ping : pings)
    {
        writer.WriteU64(ping.user);
        writer.WriteU16(ping.ping);
        writer.WriteU64(uint64_t(ping.time));
    }
    mDatastore.PutBlock(Datastore::Store::Pings, std::move(block));
}

void PingCache::StorePing(UserId user, uint16_t ping)
{
    Entry& entry = FindOrInsert(user);
    entry.state = CacheEntry::State::Valid;
    entry.ping = ping;
    entry.isMeasured = true;
    DispatchEvent(GetPingEvent(user, ping));
}

bool PingCache::FindPing(UserId user, uint16_t& ping) const
{
    const Entry* entry = Find(user);
    const bool isKnown = entry && entry->state != CacheEntry::State::Pending;
    ping = !isKnown ? 0 : entry->IsValid() ? entry->ping : SlotInfo::Unreachable;
    return isKnown;
}

void PingCache::MarkValid(CacheEntry& entry)
{
    Cache::MarkValid(entry); // first, so that listeners find it
    DispatchEvent(GetPingEvent(UserId(entry.key), static_cast<Entry&>(entry).ping));
}

}
