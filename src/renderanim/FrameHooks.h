#pragma once

#include <vector>

#include "kits/core/StatGraph.h"

namespace ra
{
/// Calls that the visuals of a match make once a frame for whatever has no place of its own there. Main
/// thread. Hooks may add and remove hooks.
class FrameHooks
{
public:
    using TimedHook = void (*)(void* user, float seconds);
    using UntimedHook = void (*)(void* user);
    using Statistic = float (*)(void* user);

    FrameHooks() = default;
    ~FrameHooks();
    FrameHooks(const FrameHooks&) = delete;
    FrameHooks& operator=(const FrameHooks&) = delete;

    void Add(TimedHook hook, void* user) { mTimed.push_back({hook, user}); }
    void Add(UntimedHook hook, void* user) { mUntimed.push_back({hook, user}); }

    /// A channel of the statistics graph, and where its value comes from.
    void AddStatistic(const char* channel, Statistic statistic, void* user);

    /// All that were added with this pointer.
    void Remove(const void* user);

    // In the order of adding.
    void RunFrameHooks(float seconds);
    void RunFrameHooksUntimed();
    void SubmitFrameStatistics();

private:
    template<class Function> struct Hook
    {
        Function function; // null: removed
        void* user;
        StatGraph::Handle channel{};
    };

    template<class Function, class Call>
    static void RunAll(std::vector<Hook<Function>>& hooks, const Call& call);

    std::vector<Hook<TimedHook>> mTimed;
    std::vector<Hook<UntimedHook>> mUntimed;
    std::vector<Hook<Statistic>> mStatistics;
};

/// Keeps the one that there is.
void CreateFrameHooks();
void DestroyFrameHooks();
FrameHooks* GetFrameHooks(); // null outside the two
}
