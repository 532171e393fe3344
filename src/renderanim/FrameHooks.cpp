#include "renderanim/FrameHooks.h"

#include <memory>

namespace ra
{
namespace
{
std::unique_ptr<FrameHooks> theFrameHooks;
}

FrameHooks::~FrameHooks()
{
    for (Hook<Statistic>& statistic : mStatistics)
    {
        StatGraph::ChannelDestroy(statistic.channel);
    }
}

void FrameHooks::AddStatistic(const char* channel, Statistic statistic, void* user)
{
    mStatistics.push_back({statistic, user, StatGraph::ChannelCreate(channel)});
}

void FrameHooks::Remove(const void* user)
{
    const auto removeFrom = [user](auto& hooks) {
        for (auto& hook : hooks)
        {
            if (hook.user == user)
            {
                hook.function = nullptr;
                StatGraph::ChannelDestroy(hook.channel);
            }
        }
    };
    removeFrom(mTimed);
    removeFrom(mUntimed);
    removeFrom(mStatistics);
}

template<class Function, class Call>
void FrameHooks::RunAll(std::vector<Hook<Function>>& hooks, const Call& call)
{
    for (size_t i = 0; i < hooks.size(); ++i)
    {
        if (const Hook<Function> hook = hooks[i]; hook.function)
        {
            call(hook);
        }
    }
    std::erase_if(hooks, [](const Hook<Function>& hook) { return !hook.function; });
}

void FrameHooks::RunFrameHooks(float seconds)
{
    RunAll(mTimed, [=](const Hook<TimedHook>& hook) { hook.function(hook.user, seconds); });
}

void FrameHooks::RunFrameHooksUntimed()
{
    RunAll(mUntimed, [](const Hook<UntimedHook>& hook) { hook.function(hook.user); });
}

void FrameHooks::SubmitFrameStatistics()
{
    RunAll(mStatistics, [](const Hook<Statistic>& hook) {
        StatGraph::ChannelSubmit(hook.channel, hook.function(hook.user));
    });
}

void CreateFrameHooks()
{
    if (!theFrameHooks)
    {
        theFrameHooks = std::make_unique<FrameHooks>();
    }
}

void DestroyFrameHooks()
{
    theFrameHooks.reset();
}

FrameHooks* GetFrameHooks()
{
    return theFrameHooks.get();
}
}
