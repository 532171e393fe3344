/*
 * Serves news, tips and online statistics from caches that get their fetch jobs from the service.
 * While connected, the getters use Lookup; without a connection news and tips fall back on what
 * Find still has.
 */
#include "net/features/account/NewsInternal.h"

#include "net/features/AccountInterface.h"
#include "net/online/Services.h"

namespace Net
{

// The functions keep a reference to the service, so it has to outlive the caches.
NewsInternal::NewsInternal(NewsService& service, const AccountInterface& account, Datastore& datastore)
    : mAccount(account),
      mNews(datastore,
            [&](Cache::Batch batch) { return service.CreateGetNewsAsync(mNews, std::move(batch)); }),
      mTips(datastore,
            [&](Cache::Batch batch) { return service.CreateGetTipsAsync(mTips, std::move(batch)); }),
      mStats([&](Cache::Batch batch) { return service.CreateGetOnlineStatsAsync(mStats, std::move(batch)); })
{}

bool NewsInternal::GetNews(std::vector<NewsItem>& items)
{
    const NewsEntry* entry = mAccount.IsConnected() ? &mNews.Lookup() : mNews.Find();
    items = entry ? entry->items : std::vector<NewsItem>();
    return entry;
}

bool NewsInternal::GetTips(std::vector<std::u16string>& tips)
{
    const TipsEntry* entry = mAccount.IsConnected() ? &mTips.Lookup() : mTips.Find();
    tips = entry ? entry->tips : std::vector<std::u16string>();
    return entry;
}

bool NewsInternal::GetOnlineStats(OnlineStats& stats)
{
    // Offline, the caller's stats stay as they were, and the result is true all the same.
    if (mAccount.IsConnected())
    {
        stats = mStats.Lookup().stats;
    }
    return true;
}

}
