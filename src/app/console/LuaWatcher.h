#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kits/script/LuaBinding.h"

/// Shows global variables of a running script on the screen, for those who write it. Filters choose them by
/// the beginning of their names. Main thread.
class LuaWatcher
{
public:
    static constexpr size_t MaxFilters = 12;

    static void Create();
    static void Destroy();
    static LuaWatcher* Get(); // null outside

    LuaWatcher();
    ~LuaWatcher();

    /// The state of the mission scripts comes and goes with each match.
    void OnVeskStartup(LuaConfig& state);
    void OnVeskShutdown();

    /// Once per frame. Nothing happens unless it is on and shows a state.
    void Update();

    void Activate(bool on);
    bool IsActive() const { return mIsActive; }

    // False, or no effect, for an unknown state.
    bool SelectState(std::string_view stateName);
    void AddFilter(std::string_view stateName, std::string_view filter);
    void RemoveFilter(std::string_view stateName, std::string_view filter);
    bool FilterExists(std::string_view stateName, std::string_view filter);

private:
    struct Filter
    {
        std::string text;
        std::vector<std::string> names; // of the variables that it found when it was added
        std::vector<std::string> lines; // as they are shown; one that is gone keeps its last value
    };

    struct WatchedState
    {
        std::string name;
        LuaConfig* state;
        std::vector<Filter> filters;
    };

    WatchedState* Find(std::string_view stateName);
    static Filter* Find(WatchedState& watched, std::string_view filter);
    static void Refresh(WatchedState& watched);
    static void Draw(const WatchedState& watched);

    std::vector<WatchedState> mStates;
    std::string mSelected; // a state's name; empty: none
    bool mIsActive = false;
};

/// The watcher for scripts: LCWatcher_Activate(bool), LCWatcher_AddFilter(state, filter),
/// LCWatcher_RemoveFilter(state, filter), LCWatcher_SelectState(state), LCWatcher_IsActive(),
/// LCWatcher_FilterExists(state, filter).
class LuaLCWatcherLib final : public LuaLibrary
{
public:
    static constexpr const char* Name = "lualcwatcher";
    bool RegisterFunctions(LuaConfig& state) override;
};
