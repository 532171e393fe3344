#include "net/online/people/NewsJobs.h"

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/host/Time.h"
#include "net/cache/NewsCaches.h"
#include "net/online/people/CallJob.h"

namespace Net
{

namespace
{

class QuazalGetTipsAsync : public QuazalCacheEntryAsyncJob
{
public:
    QuazalGetTipsAsync(TipsCache& cache, Cache::Batch batch)
        : QuazalCacheEntryAsyncJob("GetTipsAsync", "Net::QuazalGetTipsAsync - CallGetTips() failed", cache,
                                   std::move(batch))
    {}

private:
    void StartCall(CacheEntry&) override
    {
        Quazal::CallGetTips(Begin(), Session().GetNewsProtocol(), GetLocale(), &mTips);
    }

    void StoreResults(CacheEntry& base) override
    {
        auto& entry = static_cast<TipsEntry&>(base);
        entry.tips.clear();
        for (const Quazal::String& tip : mTips)
        {
            entry.tips.push_back(tip.GetText());
        }
        mCache.MarkValid(entry);
    }

    std::vector<Quazal::String> mTips;
};

class QuazalGetNewsAsync : public QuazalCacheEntryAsyncJob
{
public:
    QuazalGetNewsAsync(NewsCache& cache, Cache::Batch batch)
        : QuazalCacheEntryAsyncJob("GetNewsAsync", "Net::QuazalGetNewsAsync - CallGetNewsItems() failed",
                                   cache, std::move(batch))
    {}

private:
    void StartCall(CacheEntry&) override
    {
        constexpr std::uint32_t First = 0, All = 0xFFFFFFFF;
        Quazal::CallGetNewsItems(Begin(), Session().GetNewsProtocol(), GetLocale(), First, All, &mItems);
    }

    void StoreResults(CacheEntry& base) override
    {
        std::vector<NewsItem> items;
        for (const Quazal::OstraNewsItem& item : mItems)
        {
            items.push_back({item.Text1.GetText(), item.Text2.GetText(), item.Text3.GetText()});
        }
        static_cast<NewsCache&>(mCache).SetNews(static_cast<NewsEntry&>(base), std::move(items));
    }

    std::vector<Quazal::OstraNewsItem> mItems;
};

class QuazalGetOnlineStatsAsync : public QuazalCacheEntryAsyncJob
{
public:
    QuazalGetOnlineStatsAsync(OnlineStatsCache& cache, Cache::Batch batch)
        : QuazalCacheEntryAsyncJob("GetOnlineStatsAsync",
                                   "Net::QuazalGetOnlineStatsAsync - CallGetOnlineStats() failed", cache,
                                   std::move(batch))
    {}

private:
    void StartCall(CacheEntry&) override
    {
        Quazal::CallGetOnlineStats(Begin(), Session().GetNewsProtocol(), &mStats);
    }

    void StoreResults(CacheEntry& base) override
    {
        const Plat::LocalTime start = Plat::Time::ToLocal(mStats.Value5);
        auto& entry = static_cast<OnlineStatsEntry&>(base);
        entry.stats = {
            mStats.Value1,
            mStats.Value2,
            mStats.Value3,
            mStats.Value4,
            Fault::ToWide(Fault::Format("%02d-%02d-%d %02d:%02d", start.day, start.month, start.year,
                                        start.hour, start.minute)),
            {mStats.Value6, mStats.Value7, mStats.Value8, mStats.Value9, mStats.Value10, mStats.Value11}};
        mCache.MarkValid(entry);
    }

    Quazal::OstraOnlineStats mStats;
};

}

NewsService::Job QuazalNewsService::CreateGetTipsAsync(TipsCache& cache, Cache::Batch batch)
{
    return std::make_unique<QuazalGetTipsAsync>(cache, std::move(batch));
}

NewsService::Job QuazalNewsService::CreateGetNewsAsync(NewsCache& cache, Cache::Batch batch)
{
    return std::make_unique<QuazalGetNewsAsync>(cache, std::move(batch));
}

NewsService::Job QuazalNewsService::CreateGetOnlineStatsAsync(OnlineStatsCache& cache, Cache::Batch batch)
{
    return std::make_unique<QuazalGetOnlineStatsAsync>(cache, std::move(batch));
}

}
