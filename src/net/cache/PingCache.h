#pragma once

#include "net/cache/Cache.h"
#include "net/core/UserId.h"

namespace Net
{

class Datastore;

struct PingEntry : CacheEntry
{
    uint16_t ping = 0;       // milliseconds; SlotInfo::Unreachable without an answer
    int64_t storedTime = 0;  // when an earlier run measured it; seconds since 1970
    bool isMeasured = false; // in this run
};

/// How far away other users are. Measuring is slow, so a measurement never gets old during a run and is kept
/// for two weeks. The option "nopingcache" starts without the stored ones.
class PingCache : public CacheOf<PingEntry, UserId>
{
public:
    static constexpr char Name[] = "PingCache";

    PingCache(Datastore& datastore, Fetch fetch);
    ~PingCache() override;

    /// What was measured without a fetch. Announced.
    void StorePing(UserId user, uint16_t ping);
    /// Unreachable when the measuring failed. False, and 0, when nothing is known. Queues nothing.
    bool FindPing(UserId user, uint16_t& ping) const;

    void MarkValid(CacheEntry& entry) override;

private:
    void Load();
    void Save();

    Datastore& mDatastore;
};

}
