#include "app/console/LuaWatcher.h"

#include <algorithm>

#include "kits/core/DebugRender.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/script/LuaState.h"

namespace
{
constexpr const char* display = "lcwdisp";
constexpr const char* missionState = "VESK";

std::unique_ptr<LuaWatcher>& TheWatcher()
{
    static std::unique_ptr<LuaWatcher> watcher;
    return watcher;
}

/// False for what is neither a number, a text nor a truth value.
bool Describe(const LuaConfig::Iterator& variable, std::string& line)
{
    const char* name = variable.GetName();
    double number;
    std::string text;
    bool truth;
    if (variable.GetType() == LuaConfig::Number && variable.GetNumber(number))
    {
        line = Fault::Format("%s :\t%.4f", name, number);
    }
    else if (variable.GetType() == LuaConfig::String && variable.GetString(text))
    {
        line = Fault::Format("%s :\t%s", name, text);
    }
    else if (variable.GetType() == LuaConfig::Boolean && variable.GetBoolean(truth))
    {
        line = Fault::Format("%s : %s", name, truth ? "true" : "false");
    }
    else
    {
        return false;
    }
    return true;
}

void ShowDisplay(bool shown)
{
    DebugRender::SetDisplay(display, shown);
    DebugRender::SetAutoClear(display, false);
}
}

void LuaWatcher::Create()
{
    TheWatcher() = std::make_unique<LuaWatcher>();
}

void LuaWatcher::Destroy()
{
    TheWatcher().reset();
}

LuaWatcher* LuaWatcher::Get()
{
    return TheWatcher().get();
}

LuaWatcher::LuaWatcher()
{
    ShowDisplay(false);
}

LuaWatcher::~LuaWatcher()
{
    ShowDisplay(false);
}

void LuaWatcher::OnVeskStartup(LuaConfig& state)
{
    if (!Find(missionState))
    {
        mStates.push_back({missionState, &state, {}});
    }
}

void LuaWatcher::OnVeskShutdown()
{
    if (mSelected == missionState)
    {
        mSelected.clear();
        Activate(false);
    }
    std::erase_if(mStates, [](const WatchedState& watched) { return watched.name == missionState; });
}

void LuaWatcher::Update()
{
    AssertMainThread();
    if (WatchedState* watched = mIsActive && !mSelected.empty() ? Find(mSelected) : nullptr)
    {
        Refresh(*watched);
        Draw(*watched);
    }
}

void LuaWatcher::Activate(bool on)
{
    mIsActive = on;
    ShowDisplay(on);
    if (!on)
    {
        DebugRender::Clear(display);
    }
}

bool LuaWatcher::SelectState(std::string_view stateName)
{
    if (!Find(stateName))
    {
        return false;
    }
    mSelected = stateName;
    Update();
    return true;
}

void LuaWatcher::AddFilter(std::string_view stateName, std::string_view text)
{
    WatchedState* watched = Find(stateName);
    if (!watched || Find(*watched, text))
    {
        return;
    }
    if (watched->filters.size() >= MaxFilters)
    {
        dbTimeStampedTracefAux("already %d filters", watched->filters.size());
        return;
    }
    Filter filter{std::string(text), {}, {}};
    std::string line;
    for (auto i = watched->state->IterateBegin(); i != watched->state->IterateEnd(); ++i)
    {
        const std::string_view name = i.GetName();
        if (Crt::StrICmp(name.substr(0, text.size()), text) == 0 && Describe(i, line))
        {
            filter.names.emplace_back(name);
            filter.lines.push_back(line);
        }
    }
    watched->filters.push_back(std::move(filter));
}

void LuaWatcher::RemoveFilter(std::string_view stateName, std::string_view text)
{
    if (WatchedState* watched = Find(stateName))
    {
        std::erase_if(watched->filters, [&](const Filter& filter) { return filter.text == text; });
    }
}

bool LuaWatcher::FilterExists(std::string_view stateName, std::string_view text)
{
    WatchedState* watched = Find(stateName);
    return watched && Find(*watched, text);
}

LuaWatcher::WatchedState* LuaWatcher::Find(std::string_view stateName)
{
    const auto known = std::find_if(mStates.begin(), mStates.end(),
                                    [&](const WatchedState& watched) { return watched.name == stateName; });
    return known == mStates.end() ? nullptr : &*known;
}

LuaWatcher::Filter* LuaWatcher::Find(WatchedState& watched, std::string_view text)
{
    const auto known = std::find_if(watched.filters.begin(), watched.filters.end(),
                                    [&](const Filter& filter) { return filter.text == text; });
    return known == watched.filters.end() ? nullptr : &*known;
}

void LuaWatcher::Refresh(WatchedState& watched)
{
    std::string line;
    for (auto i = watched.state->IterateBegin(); i != watched.state->IterateEnd(); ++i)
    {
        if (!Describe(i, line))
        {
            continue;
        }
        for (Filter& filter : watched.filters)
        {
            const auto name = std::find(filter.names.begin(), filter.names.end(), i.GetName());
            if (name != filter.names.end())
            {
                filter.lines[size_t(name - filter.names.begin())] = line;
            }
        }
    }
}

void LuaWatcher::Draw(const WatchedState& watched)
{
    constexpr float left = 0.01f, lineHeight = 0.025f;
    constexpr MathPrim::PackedColour white = 0xFFFFFFFF;
    DebugRender::Clear(display);
    int count = 0;
    const auto draw = [&](const std::string& line) {
        ++count;
        DebugRender::Draw(DebugRender::Text2D{left, float(count) * lineHeight, line.c_str(), white}, display);
    };
    const int memory = lua_gc(watched.state->GetLuaState(), LUA_GCCOUNT, 0); // KB
    draw(Fault::Format("LCWATCHER:\"%s\" Mem:%d", watched.name, memory));
    draw("================================");
    for (const Filter& filter : watched.filters)
    {
        draw(Fault::Format("FILTER:\"%s\"", filter.text));
        std::for_each(filter.lines.begin(), filter.lines.end(), draw);
    }
}

bool LuaLCWatcherLib::RegisterFunctions(LuaConfig& state)
{
    const auto bind = [&](const char* name, auto function) {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, name, function));
    };
    bind("LCWatcher_Activate", [](bool on) { LuaWatcher::Get()->Activate(on); });
    bind("LCWatcher_AddFilter",
         [](const char* name, const char* filter) { LuaWatcher::Get()->AddFilter(name, filter); });
    bind("LCWatcher_RemoveFilter",
         [](const char* name, const char* filter) { LuaWatcher::Get()->RemoveFilter(name, filter); });
    bind("LCWatcher_SelectState", [](const char* name) { return LuaWatcher::Get()->SelectState(name); });
    bind("LCWatcher_IsActive", [] { return LuaWatcher::Get()->IsActive(); });
    bind("LCWatcher_FilterExists",
         [](const char* name, const char* filter) { return LuaWatcher::Get()->FilterExists(name, filter); });
    return true;
}
