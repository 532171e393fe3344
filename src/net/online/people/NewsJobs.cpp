#include "net/online/people/NewsJobs.h"

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/host/Time.h"
#include "net/cache/NewsCaches.h"
#include "net/online/people/Accounts.h"
#include "net/online/session/CallJob.h"

namespace Net
{

namespace
{

class QuazalGetTipsAsync : public BatchJob
{
public:
    QuazalGetTipsAsync(TipsCache& cache, Cache::Batch batch)
        : BatchJob("GetTipsAsync", "Net::QuazalGetTipsAsync - CallGetTips() failed", cache, std::move(batch))
    {}

private:
    void StartCall() override
    {
        Quazal::CallGetTips(Begin(), Session().GetNewsProtocol(), GetLocale(), &mTips);
    }

    void StoreResults() override
    {
        auto& entry = TakeFirst<TipsEntry>();
        entry.tips.clear();
        for (const Quazal::String& tip : mTips)
        {
            entry.tips.push_back(tip.GetText());
        }
        mCache.MarkValid(entry);
    }

    std::vector<Quazal::String> mTips;
};

class QuazalGetNewsAsync : public BatchJob
{
public:
    QuazalGetNewsAsync(NewsCache& cache, Cache::Batch batch)
        : BatchJob("GetNewsAsync", "Net::QuazalGetNewsAsync - CallGetNewsItems() failed", cache,
                   std::move(batch))
    {}

private:
    void StartCall() override
    {
        constexpr uint32_t First = 0, All = 0xFFFFFFFF;
        Quazal::CallGetNewsItems(Begin(), Session().GetNewsProtocol(), GetLocale(), First, All, &mItems);
    }

    void StoreResults() override
    {
        std::vector<NewsItem> items;
        for (const Quazal::OstraNewsItem& item : mItems)
        {
            items.push_back({item.Text1.GetText(), item.Text2.GetText(), item.Text3.GetText()});
        }
        static_cast<NewsCache&>(mCache).SetNews(TakeFirst<NewsEntry>(), std::move(items));
    }

    std::vector<Quazal::OstraNewsItem> mItems;
};

class QuazalGetOnlineStatsAsync : public BatchJob
{
public:
    QuazalGetOnlineStatsAsync(OnlineStatsCache& cache, Cache::Batch batch)
        : BatchJob("GetOnlineStatsAsync", "Net::QuazalGetOnlineStatsAsync - CallGetOnlineStats() failed",
                   cache, std::move(batch))
    {}

private:
    void StartCall() override { Quazal::CallGetOnlineStats(Begin(), Session().GetNewsProtocol(), &mStats); }

    void StoreResults() override
    {
        const Plat::LocalTime start = Plat::Time::ToLocal(mStats.Value5);
        auto& entry = TakeFirst<OnlineStatsEntry>();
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
