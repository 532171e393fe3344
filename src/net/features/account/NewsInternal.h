/*
 * Declares the feature that answers requests for news, tips and online statistics, each out of a
 * cache of its own, with the account telling whether there is a connection.
 */
#pragma once

#include "net/cache/NewsCaches.h"
#include "net/features/NewsInterface.h"

namespace Net
{

class AccountInterface;
class NewsService;

class NewsInternal : public NewsInterface
{
public:
    NewsInternal(NewsService& service, const AccountInterface& account, Datastore& datastore);

    bool GetNews(std::vector<NewsItem>& items) override;
    bool GetTips(std::vector<std::u16string>& tips) override;
    bool GetOnlineStats(OnlineStats& stats) override;

private:
    const AccountInterface& mAccount;
    NewsCache mNews;
    TipsCache mTips;
    OnlineStatsCache mStats;
};

}
