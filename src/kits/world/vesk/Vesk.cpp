#include "kits/world/vesk/Vesk.h"

#include <algorithm>
#include <chrono>

#include <lua.hpp>

#include "kits/core/DebugRender.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaSandbox.h"
#include "kits/script/LuaState.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "kits/world/World.h"
#include "kits/world/vesk/VeskInternal.h"
#include "kits/world/vesk/VeskNames.h"
#include "kits/world/vesk/VeskState.h"

const char* const Vesk::FILE_EXT = "vesk";
const char* const Vesk::EVENTS_FILE_EXT = "events";

namespace
{
constexpr uint32_t WarningChannel = dbChannel("VESK");

uint32_t ToFrames(float seconds)
{
    const float frames = seconds * float(World::FramesPerSecond) + 0.5f;
    return frames > 1 ? uint32_t(std::min(frames, 1e9f)) : 1;
}

constexpr uint32_t StateVersion = 4; // of what a saved game keeps

constexpr size_t MaxEvents = 1000, MaxImports = 1000, MaxWaits = 1000;
constexpr int64_t StepsForFile = 2000;

struct ProfilerState
{
    struct Rule
    {
        uint32_t calls = 0;
        double seconds = 0;
    };
    bool enabled = false, shown = false;
    int first = 0;
    std::map<std::string, Rule> rules;
} profiler; // of one match

bool AreEqual(lua_State* L, const LuaConfig::RefFunction& a, const LuaConfig::RefFunction& b)
{
    luax_getref(L, a);
    luax_getref(L, b);
    const bool equal = lua_rawequal(L, -1, -2) != 0;
    lua_pop(L, 2);
    return equal;
}

/// "Wave", or file and line of a function that was made while the script ran.
std::string DescribeFunction(lua_State* L, const LuaConfig::RefFunction& function)
{
    const LuaStackGuard guard(L);
    luax_getref(L, function);
    const std::string name = VeskNames::Find(L);
    if (!name.empty() || !lua_isfunction(L, -1))
    {
        return name;
    }
    lua_Debug place;
    lua_getinfo(L, ">S", &place);
    return Fault::Format("%s:%d", place.short_src, place.linedefined);
}
}

// Events --------------------------------------------------------------------------------------------------

struct VeskEventSystem::Event
{
    lua_State* thread = nullptr;
    lua_State* owner = nullptr;
    int reference = LUA_NOREF; // keeps the thread alive
    uint32_t wakeFrame = 0;
    bool done = false;
    std::vector<std::unique_ptr<WaitObject>> waits;

    ~Event()
    {
        waits.clear();
        luaL_unref(owner, LUA_REGISTRYINDEX, reference);
    }
};

VeskEventSystem::VeskEventSystem(World& world) : mWorld(world) {}

VeskEventSystem::~VeskEventSystem() = default;

void VeskEventSystem::Start(lua_State* L, int function)
{
    if (mEvents.size() >= MaxEvents)
    {
        LuaBinding::RaiseError("Event_Start: too many events");
    }
    auto event = std::make_unique<Event>();
    event->owner = mWorld.GetSimManager().GetVesk()->GetState()->GetLuaState();
    lua_pushvalue(L, function);
    event->thread = lua_newthread(L);
    event->reference = luaL_ref(L, LUA_REGISTRYINDEX);
    lua_xmove(L, event->thread, 1);
    mEvents.push_back(std::move(event));
}

void VeskEventSystem::Sleep(float seconds)
{
    if (!mRunning)
    {
        LuaBinding::RaiseError("Wait: only an event can wait");
    }
    mRunning->wakeFrame = mWorld.GetCurrentFrame() + ToFrames(seconds);
    luax_yieldsoon(mRunning->thread);
}

void VeskEventSystem::AddWaitObject(WaitObject* object)
{
    std::unique_ptr<WaitObject> owned(object);
    if (!owned)
    {
        return;
    }
    if (!mWaitingAllowed)
    {
        dbWarningfAux(WarningChannel, "Only the scripts of a campaign can wait for pictures and sounds");
        return;
    }
    auto& waits = mRunning ? mRunning->waits : mLoose;
    if (waits.size() >= MaxWaits)
    {
        LuaBinding::RaiseError("The script waits for too much");
    }
    waits.push_back(std::move(owned));
    if (!mRunning)
    {
        return;
    }
    luax_yieldsoon(mRunning->thread);
}

bool VeskEventSystem::IsStarted() const
{
    return !mLoose.empty() ||
           std::any_of(mEvents.begin(), mEvents.end(), [](const auto& event) { return !event->done; });
}

void VeskEventSystem::Skip()
{
    for (size_t i = 0; i < mLoose.size(); ++i)
    {
        mLoose[i]->Skip();
    }
    for (size_t i = 0; i < mEvents.size(); ++i)
    {
        mEvents[i]->wakeFrame = 0;
        for (size_t j = 0; j < mEvents[i]->waits.size(); ++j)
        {
            mEvents[i]->waits[j]->Skip();
        }
    }
}

void VeskEventSystem::Clear()
{
    mLoose.clear();
    if (!mRunning)
    {
        return mEvents.clear();
    }
    for (const auto& event : mEvents) // one of them is asking: it goes when it has returned
    {
        event->done = true;
        event->waits.clear();
    }
}

bool VeskEventSystem::IsWaiting(Event& event)
{
    std::erase_if(event.waits, [](const auto& wait) { return wait->IsDone(); });
    return !event.waits.empty() || event.wakeFrame > mWorld.GetCurrentFrame();
}

void VeskEventSystem::Update(const LuaAllowance& allowance)
{
    std::erase_if(mLoose, [](const auto& wait) { return wait->IsDone(); });
    for (size_t i = 0, count = mEvents.size(); i < count && !allowance.IsUsedUp(); ++i)
    {
        if (!mEvents[i]->done && !IsWaiting(*mEvents[i]))
        {
            Resume(*mEvents[i]);
        }
    }
    std::erase_if(mEvents, [](const auto& event) { return event->done; });
}

void VeskEventSystem::Resume(Event& event)
{
    mRunning = &event;
    std::string error;
    const int status = luax_resume(event.thread, 0, error);
    mRunning = nullptr;
    event.done = status != LUA_YIELD;
    if (!error.empty())
    {
        mWorld.GetSimManager().GetVesk()->ReportError(error.c_str());
    }
}

// Scripts -------------------------------------------------------------------------------------------------

/// With functions that take functions, and those that change the script system itself.
struct Vesk::Bindings : VeskLibrary
{
    using VeskLibrary::VeskLibrary;

    bool RegisterFunctions(LuaConfig& state) override
    {
        using Function = LuaConfig::RefFunction;
        Vesk& vesk = mVesk;
        Bind(state, "Rule_Add", [&vesk](Function f) { vesk.AddRule(f, 1, false); });
        Bind(state, "Rule_AddInterval",
             [&vesk](Function f, float seconds) { vesk.AddRule(f, ToFrames(seconds), false); });
        Bind(state, "Rule_AddOneShot",
             [&vesk](Function f, float seconds) { vesk.AddRule(f, ToFrames(seconds), true); });
        Bind(state, "Rule_Remove", [&vesk](Function f) { vesk.RemoveRule(f); });
        Bind(state, "Event_Start", [&vesk](Function f) {
            lua_State* L = vesk.mState.GetLuaState();
            luax_getref(L, f);
            vesk.mEvents.Start(L, lua_gettop(L));
            lua_pop(L, 1);
        });
        BindShared(state, "Event_IsRunning", [&vesk]() { return vesk.mEvents.IsStarted(); });
        Bind(state, "Wait", [&vesk](float seconds) { vesk.mEvents.Sleep(seconds); });
        BindShared(state, "import", [&vesk](const char* file) { return vesk.Import(file); });
        return VeskLibrary::RegisterFunctions(state);
    }
};

Vesk::Vesk(World& world)
    : mWorld(world), mState("VESK"), mBindings(std::make_unique<Bindings>(world, *this)), mEvents(world)
{
    mState.RegisterLibrary(LuaConfig::STDLIB_STRING);
    mState.RegisterLibrary(LuaConfig::STDLIB_MATH);
    mState.RegisterLibrary(LuaConfig::STDLIB_TABLE);
    LuaConfine(mState, std::chrono::seconds(2));
    VeskInternal::MakeDeterministic(mState, world.GetSimManager());
    mBindings->RegisterFunctions(mState);
    mState.SetOnAlert([this](const char* text) { ReportError(text); });
    VeskInternal::MarkOwnGlobals(mState.GetLuaState());
}

Vesk::~Vesk()
{
    mEvents.Clear();
    mRules.clear();
    profiler = {};
}

LuaConfig* Vesk::GetState()
{
    return &mState;
}

void Vesk::SetOnFatal(std::function<void(const char*)> handler)
{
    mOnFatal = std::move(handler);
}

void Vesk::SetOnWarning(std::function<void(const char*)> handler)
{
    mOnWarning = std::move(handler);
}

void Vesk::SetOnHalt(std::function<void(const char*)> handler)
{
    mOnHalt = std::move(handler);
}

void Vesk::ReportError(const char* text)
{
    if (LuaIsOverdue(mState))
    {
        return Halt(text);
    }
    const std::function<void(const char*)> handler = mOnFatal; // may replace itself
    if (handler)
    {
        handler(text);
    }
    else
    {
        dbWarningfAux(WarningChannel, "%s", text);
    }
}

void Vesk::Warn(const std::string& text)
{
    dbWarningfAux(WarningChannel, "%s", text);
    const std::function<void(const char*)> handler = mOnWarning;
    if (handler)
    {
        handler(text.c_str());
    }
}

void Vesk::SetScriptDirectory(const char* folder, const char* file)
{
    mFolder = folder;
    mFile = file;
}

bool Vesk::LoadScript(bool required)
{
    return LoadScript(mFile.c_str(), required);
}

bool Vesk::LoadScript(const char* path, bool required)
{
    if (FilePath::GetFileType(path) != FilePlain)
    {
        if (required)
        {
            ReportError(Fault::Format("Missing script '%s'", path).c_str());
        }
        return false;
    }
    if (std::find(mScripts.begin(), mScripts.end(), path) == mScripts.end())
    {
        mScripts.push_back(path);
    }
    return LuaConfigSave::LoadLua(mState, path);
}

bool Vesk::ReloadScripts()
{
    ResetImports();
    bool good = true;
    const std::vector<std::string> scripts = mScripts;
    for (const std::string& path : scripts)
    {
        good = LuaConfigSave::LoadLua(mState, path) && good;
    }
    GiveNames();
    return good;
}

void Vesk::ResetImports()
{
    mImports.clear();
    mLateImports.clear();
}

bool Vesk::Import(const std::string& file)
{
    const std::string path = GetImportPath(file);
    if (std::find(mImports.begin(), mImports.end(), file) != mImports.end())
    {
        return true;
    }
    if (mImports.size() >= MaxImports)
    {
        LuaBinding::RaiseError("import: too many files");
    }
    luax_spend(StepsForFile);
    if (!IsImportThere(path))
    {
        return false;
    }
    mImports.push_back(file);
    if (!mStarted)
    {
        return LuaConfigSave::LoadLua(mState, path);
    }
    if (!mState.GetData().PushFile(path))
    {
        return false;
    }
    lua_State* L = mState.GetData().GetStack();
    mLateImports.push_back(file);
    VeskNames::AddImport(L, file);
    return luax_callalert(L, 0, 0);
}

std::string Vesk::GetImportPath(const std::string& file) const
{
    if (file.empty() || file.find(':') != file.npos || file.find("..") != file.npos)
    {
        LuaBinding::RaiseError("import: '%s' lies outside the script folder", file);
    }
    std::string path = mFolder;
    fs::AppendPath(path, file);
    return path;
}

bool Vesk::IsImportThere(const std::string& path)
{
    const bool isThere = FilePath::GetFileType(path) == FilePlain;
    if (!isThere)
    {
        Warn(Fault::Format("import: there is no file '%s'", path));
    }
    return isThere;
}

bool Vesk::Call(const char* function)
{
    if (mIsHalted)
    {
        return false;
    }
    const World::RandomScope random(mWorld);
    lua_State* L = mState.GetLuaState();
    const LuaStackGuard guard(L);
    lua_pushstring(L, function);
    lua_rawget(L, LUA_GLOBALSINDEX); // a metatable's code would run unprotected
    return !lua_isfunction(L, -1) || luax_callalert(L, 0, 0);
}

/// Saved games need them. Whoever fills his tables to make this take long ends the match.
void Vesk::GiveNames()
{
    try
    {
        const LuaAllowance allowance(mState.GetLuaState());
        VeskNames::Give(mState.GetLuaState(), GetRuleFunctions());
    }
    catch (const LuaBinding::Exception& error)
    {
        Halt(Fault::Format("%s: %s", mFile, error.what()).c_str());
    }
}

bool Vesk::StartScript()
{
    if (mStarted)
    {
        return true;
    }
    mStarted = true;
    GiveNames();
    return Call("OnInit");
}

bool Vesk::DoGameSetup(const char* function)
{
    return Call(function);
}

void Vesk::DoGameRestore()
{
    Call("OnGameRestore");
}

void Vesk::DoPlayBackOver()
{
    Call("OnPlayBackOver");
}

void Vesk::PrepareCounterattack()
{
    mEvents.Clear();
    for (const auto& rule : mRules)
    {
        rule->removed = true;
    }
    mStarted = false;
}

// Rules ---------------------------------------------------------------------------------------------------

void Vesk::AddRule(const LuaConfig::RefFunction& function, uint32_t period, bool once)
{
    RemoveRule(function);
    if (std::ranges::count(mRules, false, &VeskRule::removed) >= ptrdiff_t(VeskState::MaxRules) ||
        mRules.size() >= 4 * VeskState::MaxRules)
    {
        LuaBinding::RaiseError("Rule_Add: too many rules");
    }
    mRules.push_back(std::make_unique<VeskRule>(
        VeskRule{function, period, mWorld.GetCurrentFrame() + period, once, false}));
}

void Vesk::RemoveRule(const LuaConfig::RefFunction& function)
{
    luax_spend(int64_t(mRules.size()));
    for (const auto& rule : mRules)
    {
        if (!rule->removed && AreEqual(mState.GetLuaState(), rule->function, function))
        {
            rule->removed = true;
        }
    }
}

void Vesk::Update()
{
    if (mIsHalted)
    {
        return;
    }
    lua_State* L = mState.GetLuaState();
    const uint32_t frame = mWorld.GetCurrentFrame();
    const LuaAllowance allowance(L); // for all; what finds it used up is called in the next frame
    for (size_t i = 0, count = mRules.size(); i < count && !allowance.IsUsedUp(); ++i)
    {
        VeskRule& rule = *mRules[i];
        if (rule.removed || rule.nextFrame > frame)
        {
            continue;
        }
        rule.nextFrame = frame + rule.period;
        rule.removed = rule.once;
        const bool measured = mLogRules || LuaRulesProfiler::IsRunning();
        const std::string name = measured ? DescribeFunction(L, rule.function) : std::string();
        if (mLogRules)
        {
            dbTimeStampedTracefAux("VESK -- frame %u: rule %s", frame, name);
        }
        const auto start = std::chrono::steady_clock::now();
        luax_getref(L, rule.function);
        rule.failures = luax_callalert(L, 0, 0) ? 0 : rule.failures + 1;
        rule.removed |= rule.failures > 1; // it would stop the match for ever
        if (measured)
        {
            LuaRulesProfiler::Add(
                name, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        }
    }
    std::erase_if(mRules, [](const auto& rule) { return rule->removed; });
    mEvents.Update(allowance);
    WatchTime(allowance.GetSeconds());
    LuaRulesProfiler::Draw();
}

/// By frames of the match, which may run faster than the clock on the wall.
void Vesk::WatchTime(double seconds)
{
    constexpr uint32_t period = 10 * World::FramesPerSecond;
    constexpr double mostSeconds = 5;
    mSeconds += seconds;
    if (mSeconds > mostSeconds)
    {
        Halt(Fault::Format("%s: the script takes most of the time", mFile).c_str());
    }
    if (mWorld.GetCurrentFrame() % period == 0)
    {
        mSeconds = 0;
    }
}

void Vesk::Halt(const char* text)
{
    if (std::exchange(mIsHalted, true))
    {
        return;
    }
    if (mOnHalt)
    {
        mOnHalt(text);
    }
    else
    {
        dbWarningfAux(WarningChannel, "%s", text);
    }
}

// Saved state ---------------------------------------------------------------------------------------------

std::vector<LuaConfig::RefFunction> Vesk::GetRuleFunctions() const
{
    std::vector<LuaConfig::RefFunction> functions;
    for (const auto& rule : mRules)
    {
        if (!rule->removed)
        {
            functions.push_back(rule->function);
        }
    }
    return functions;
}

void Vesk::Save(Chunky& chunky)
{
    if (mEvents.IsStarted())
    {
        Warn("An event of the mission script is running: the saved game goes on without it");
    }
    mIsTooMuchToSave = true;
    const size_t lost = WriteState(chunky, false);
    mIsTooMuchToSave = false;
    if (lost > 0)
    {
        Warn("A rule whose function was made of a text can't be saved");
    }
}

size_t Vesk::WriteState(Chunky& chunky, bool isCompared)
{
    lua_State* L = mState.GetLuaState();
    const LuaAllowance allowance(L);
    chunky.WriteDataChunk(DataChunkId, StateVersion);
    chunky.WriteBool(mStarted);
    chunky.WriteU32(uint32_t(mLateImports.size()));
    for (const std::string& file : mLateImports)
    {
        chunky.WriteString(file);
    }
    size_t lost = 0;
    try
    {
        lost = VeskState::Save(L, *this, GetRuleFunctions(), chunky, isCompared);
    }
    catch (const LuaBinding::Exception& error)
    {
        throw Chunky::Exception(Fault::Format("the mission script can't be saved: %s", error.what()),
                                Chunky::Exception::BadData);
    }
    for (const auto& rule : mRules)
    {
        if (!rule->removed)
        {
            chunky.WriteU32(rule->period);
            chunky.WriteU32(rule->nextFrame);
            chunky.WriteBool(rule->once);
            chunky.WriteU8(uint8_t(rule->failures));
        }
    }
    chunky.PopChunk();
    return lost;
}

void Vesk::Load(Chunky& chunky)
{
    GiveNames();
    lua_State* L = mState.GetLuaState();
    const LuaAllowance allowance(L); // anew: many names may have used up theirs
    const uint32_t version = chunky.ReadDataChunk(DataChunkId, StateVersion).GetVersion();
    mStarted = chunky.ReadBool();
    try
    {
        if (version > 3)
        {
            LoadImports(chunky);
        }
        else
        {
            VeskNames::AddOldNames(L, GetRuleFunctions());
        }
        mRules.clear();
        if (version < 3)
        {
            LoadOldState(chunky);
        }
        else
        {
            for (const LuaConfig::RefFunction& function : VeskState::Load(L, *this, chunky, version))
            {
                VeskRule& rule = LoadRule(chunky, function);
                rule.failures = chunky.ReadU8();
            }
        }
    }
    catch (const LuaBinding::Exception& error)
    {
        throw Chunky::Exception(Fault::Format("the state of the mission script is damaged: %s", error.what()),
                                Chunky::Exception::BadData);
    }
    chunky.PopChunk();
}

/// Doesn't run them again: what they did is part of the state.
void Vesk::LoadImports(Chunky& chunky)
{
    const size_t count = chunky.ReadCount(sizeof(uint32_t));
    if (count > MaxImports)
    {
        VeskState::Refuse();
    }
    for (size_t i = 0; i < count; ++i)
    {
        std::string file;
        chunky.ReadString(file);
        luax_work(mState.GetLuaState(), StepsForFile);
        const std::string path = GetImportPath(file);
        if (IsImportThere(path) && mState.GetData().PushFile(path))
        {
            lua_State* L = mState.GetData().GetStack();
            VeskNames::AddImport(L, file);
            lua_pop(L, 1);
        }
        mLateImports.push_back(file);
        mImports.push_back(file);
    }
}

/// Rules stand there with the names of their functions.
void Vesk::LoadOldState(Chunky& chunky)
{
    lua_State* L = mState.GetLuaState();
    const LuaStackGuard guard(L);
    VeskState::LoadOld(L, *this, chunky);
    for (uint32_t count = chunky.ReadCount(13); count > 0; --count)
    {
        std::string name;
        chunky.ReadString(name);
        VeskNames::PushFunctionAt(L, name);
        LoadRule(chunky, LuaConfig::CreateRefFunction(L, lua_gettop(L)));
        lua_pop(L, 1);
    }
}

VeskRule& Vesk::LoadRule(Chunky& chunky, const LuaConfig::RefFunction& function)
{
    if (mRules.size() >= VeskState::MaxRules)
    {
        throw Chunky::Exception("the mission script has too many rules", Chunky::Exception::BadData);
    }
    VeskRule& rule = *mRules.emplace_back(std::make_unique<VeskRule>());
    rule.function = function;
    rule.period = std::max(1u, chunky.ReadU32());
    rule.nextFrame = chunky.ReadU32();
    rule.once = chunky.ReadBool();
    if (function.IsNil())
    {
        Warn("The mission script has no longer the function of a rule");
        rule.removed = true;
    }
    return rule;
}

// Profiler ------------------------------------------------------------------------------------------------

void LuaRulesProfiler::SetEnabled(bool on)
{
    profiler.enabled = on;
    if (!on)
    {
        profiler.rules.clear();
    }
}

void LuaRulesProfiler::Activate(bool on)
{
    profiler.shown = on;
    profiler.enabled = profiler.enabled || on;
}

bool LuaRulesProfiler::IsRunning()
{
    return profiler.enabled;
}

void LuaRulesProfiler::ScrollUp(int lines)
{
    profiler.first = std::max(0, profiler.first - lines);
}

void LuaRulesProfiler::ScrollDown(int lines)
{
    profiler.first = std::clamp(profiler.first + lines, 0, int(profiler.rules.size()));
}

void LuaRulesProfiler::Add(const std::string& rule, double seconds)
{
    ProfilerState::Rule& entry = profiler.rules[rule];
    ++entry.calls;
    entry.seconds += seconds;
}

void LuaRulesProfiler::Draw()
{
    static const char* const display = "RulesProfiler";
    constexpr int lines = 20;
    if (!profiler.shown || !DebugRender::HasProxy())
    {
        return;
    }
    DebugRender::SetDisplay(display, true);
    int line = 0;
    for (const auto& [name, rule] : profiler.rules)
    {
        const int row = line++ - profiler.first;
        if (row < 0 || row >= lines)
        {
            continue;
        }
        const std::string text =
            Fault::Format("%-32s %6u calls %8.3f ms", name, rule.calls, rule.seconds * 1000);
        DebugRender::Draw(DebugRender::Text2D{0.02f, 0.1f + 0.02f * float(row), text.c_str(), 0xFFFFFFFF},
                          display);
    }
}
