#pragma once

#include "net/online/Services.h"

namespace Net
{

class QuazalNewsService : public NewsService
{
public:
    Job CreateGetTipsAsync(TipsCache& cache, Cache::Batch batch) override;
    Job CreateGetNewsAsync(NewsCache& cache, Cache::Batch batch) override;
    Job CreateGetOnlineStatsAsync(OnlineStatsCache& cache, Cache::Batch batch) override;
};

}
