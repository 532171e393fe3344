#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kits/script/LuaConfig.h"
#include "kits/world/vesk/Groups.h"

/// Events are scripts that run beside the match and may wait, for time or for what the player watches.
class VeskEventSystem
{
public:
    /// Something that a script waits for: a cinematic, a fade.
    struct WaitObject
    {
        virtual bool IsDone() = 0; // asked once a frame
        virtual void Skip() = 0;
        virtual ~WaitObject() = default;
    };

    explicit VeskEventSystem(World&);
    ~VeskEventSystem();

    /// Visuals and sounds last differently long on each machine, so only a campaign game, which is neither
    /// networked nor recorded, may wait for them. Off at first: elsewhere a wait object counts as done at
    /// once, with a warning.
    void SetWaitingAllowed(bool allowed) { mWaitingAllowed = allowed; }

    /// Takes the object. The event that is running goes on when it is done.
    void AddWaitObject(WaitObject*);

    bool IsStarted() const; // an event runs
    void Skip();            // ends all waiting
    void Clear();           // ends all events

private:
    friend class Vesk;
    struct Event;

    void Start(lua_State*, int function); // begins with the next frame
    void Sleep(float seconds);            // of the running event
    void Update(const class LuaAllowance&);
    bool IsWaiting(Event&);
    void Resume(Event&);

    World& mWorld;
    bool mWaitingAllowed = false;
    Event* mRunning = nullptr;
    std::vector<std::unique_ptr<Event>> mEvents;
    std::vector<std::unique_ptr<WaitObject>> mLoose; // added by a script that can't wait
};

/// The mission scripts of a match. They take part in the simulation: chance comes from SimRandom, tables are
/// walked in a fixed order, and neither clock nor files can be reached.
///
/// A script may define OnInit(), OnGameRestore() and OnPlayBackOver().
class Vesk
{
public:
    static const char* const FILE_EXT;
    static const char* const EVENTS_FILE_EXT;

    explicit Vesk(World&);
    ~Vesk();

    /// Script errors arrive here as text with file and line, never as an exception.
    void SetOnFatal(std::function<void(const char*)>);
    void SetOnWarning(std::function<void(const char*)>);

    /// Called, also with file and line, when the scripts have held up the match for two seconds at once or
    /// for most of ten. From then on none of them runs. Other machines may be quicker, so the match can't go
    /// on.
    void SetOnHalt(std::function<void(const char*)>);
    bool IsHalted() const { return mIsHalted; }

    void SetScriptDirectory(const char* folder, const char* file);
    bool LoadScript(bool required); // the file of SetScriptDirectory
    bool LoadScript(const char* path, bool required);
    bool ReloadScripts();
    void ResetImports(); // import("x.vesk") reads each file of the script directory once

    LuaConfig* GetState();
    VeskEventSystem* GetEventSystem() { return &mEvents; }
    EGroupManager* GetEGroupManager() { return &mEGroups; }
    SGroupManager* GetSGroupManager() { return &mSGroups; }
    MarkerManager* GetMarkerManager() { return &mMarkers; }

    /// Calls OnInit, unless a saved game has brought the script's state.
    bool StartScript();
    bool DoGameSetup(const char* function); // true also when there is no such function
    void DoGameRestore();
    void DoPlayBackOver();
    void EnableRuleLogging(bool on) { mLogRules = on; }

    /// Everything that global variables and rules lead to, functions too. The script's files are loaded
    /// first: a saved game holds no code. An event in progress is lost. Both throw Chunky::Exception, also
    /// when it takes too long.
    void Save(Chunky&);
    void Load(Chunky&);

    /// What Save writes, for a comparison with other machines.
    void WriteComparedState(Chunky& chunky) { WriteState(chunky, true); }

    /// Why the last Save failed: otherwise it was for the file's sake.
    bool IsTooMuchToSave() const { return mIsTooMuchToSave; }

private:
    friend class World;
    friend class VeskEventSystem;
    struct Bindings;

    void Update(); // rules that are due, then events
    void PrepareCounterattack();
    void GiveNames();
    bool Call(const char* function);
    bool Import(const std::string& file);
    std::string GetImportPath(const std::string& file) const;
    bool IsImportThere(const std::string& path);
    void LoadImports(Chunky&);
    void AddRule(const LuaConfig::RefFunction&, uint32_t period, bool once);
    void RemoveRule(const LuaConfig::RefFunction&);
    std::vector<LuaConfig::RefFunction> GetRuleFunctions() const;
    size_t WriteState(Chunky&, bool isCompared); // answers how many functions of rules can't be saved
    void LoadOldState(Chunky&);
    struct VeskRule& LoadRule(Chunky&, const LuaConfig::RefFunction&);
    void ReportError(const char* text);
    void Warn(const std::string& text);
    void WatchTime(double seconds);
    void Halt(const char* text);

    World& mWorld;
    LuaConfig mState;
    std::unique_ptr<Bindings> mBindings;
    VeskEventSystem mEvents;
    EGroupManager mEGroups;
    SGroupManager mSGroups;
    MarkerManager mMarkers;
    std::vector<std::unique_ptr<struct VeskRule>> mRules; // in order of adding
    std::vector<std::string> mScripts, mImports;
    std::vector<std::string> mLateImports; // while the match ran
    std::string mFolder, mFile;
    std::function<void(const char*)> mOnFatal, mOnWarning, mOnHalt;
    double mSeconds = 0; // that the scripts took in this period, see WatchTime
    bool mIsHalted = false, mIsTooMuchToSave = false;
    bool mStarted = false;
    bool mLogRules = false;
};

/// Shows how long each rule takes.
class LuaRulesProfiler
{
public:
    static void SetEnabled(bool); // measures
    static void Activate(bool);   // shows the list
    static bool IsRunning();
    static void ScrollUp(int);
    static void ScrollDown(int);

private:
    friend class Vesk;
    static void Add(const std::string& rule, double seconds);
    static void Draw();
};
