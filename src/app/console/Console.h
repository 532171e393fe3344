#pragma once

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/console/ConsoleEditLine.h"
#include "app/console/LuaTimers.h"
#include "app/console/WideLineRing.h"
#include "kits/calc/Types.h"
#include "kits/host/Input.h"
#include "kits/script/LuaBinding.h"

class LuaConfig;

/// A command line into the program's Lua states. It drops down at a key, shows what the program traces and
/// what scripts print, and keeps the commands that are bound to keys and timers.
///
/// In Lua: bind(key, command), unbind(key), bind_list(), cls(), addkeyword(name), and what LuaTimers adds.
/// Main thread; lines of other threads arrive with the next frame.
class Console
{
public:
    enum Handled
    {
        NotHandled = 0,
        Opened = 1, // or changed to another Lua state
        Closed = 2,
        Taken = 3
    };

    /// Told when the console opens and closes.
    using ShownFunction = std::function<void(bool)>;

    /// The global Lua state must stand. The font may be missing; then nothing is seen.
    static bool Create(ShownFunction onShown, const char* keyName, const char* fontName);
    static void Destroy();
    static Console* Get(); // null outside

    Console(ShownFunction onShown, const char* keyName, const char* fontName);
    ~Console();
    Console(const Console&) = delete;
    Console& operator=(const Console&) = delete;

    /// Called before the screens see the event. taken: a widget wants it, so no bound command runs.
    Handled HandleInput(const Plat::InputEvent& event, bool taken);

    /// Also while it slides away.
    bool IsVisible() const { return mIsVisible; }

    /// Slides and draws.
    void Draw(float seconds);

    void Print(std::string_view text);

    /// Shows the command behind its prompt and runs it, in the global state or in the one that the player has
    /// chosen. False: it failed, or that state is busy and nothing ran.
    bool Execute(std::string_view command, bool inGlobalState);

    /// A command from a map's script: it calls the global functions, but reaches neither files nor programs.
    bool ExecuteForMap(std::string_view command);

    /// A key that opens the console on another Lua state, with a background of its own. The console's own key
    /// can't be taken.
    void AddStateKey(const char* keyName, LuaConfig* state, MathPrim::PackedColour colour);
    void RemoveStateKeys(const LuaConfig* state);

    LuaTimers& GetTimers() { return mTimers; }

    // What is on display, for the drawing and for tests.

    const WideLineRing& GetOutput() const { return mOutput; }
    const ConsoleEditLine& GetEditLine() const { return mEditLine; }
    std::string GetPrompt() const;

private:
    struct StateKey
    {
        std::string name;
        LuaConfig* state;
        Plat::ComboKey key;
        MathPrim::PackedColour colour;
    };

    struct KeyOrder
    {
        bool operator()(const Plat::ComboKey& a, const Plat::ComboKey& b) const;
    };

    struct IgnoreCase
    {
        using is_transparent = void;
        bool operator()(std::string_view a, std::string_view b) const;
    };

    static constexpr int GlobalState = -1;
    static constexpr size_t MaxHistory = 128;

    static void OnTrace(std::span<const std::string> lines, uint32_t channel, void* user);
    void OnError(std::string_view text);
    void BindCommands(LuaConfig& state);
    void BindKey(const char* keyName, const char* command);
    void ListBindings();

    bool FindStateOfKey(const Plat::InputEvent& event, int& state) const;
    Handled SelectState(int state);
    bool RunBinding(const Plat::InputEvent& event);
    void HandleKey(const Plat::InputEvent& event);
    void HandleMouse(const Plat::InputEvent& event);
    void Submit();
    void Echo(std::string echo);
    void Complete();
    void BrowseHistory(int direction);
    void ScrollBy(int lines);

    // Drawing, in ConsoleDrawing.cpp. All in fractions of the screen.
    float GetLineHeight() const;
    int GetPageSize() const;
    bool FindCharacter(float x, float y, size_t& position) const;
    void DrawBackground() const;
    void DrawEditLine() const;
    void DrawOutput() const;

    ShownFunction mOnShown;
    Plat::ComboKey mKey;
    std::string mFontName;
    bool mIsOpen = false, mIsVisible = false, mIsDrawing = false, mIsDragging = false;
    WideLineRing mOutput;
    std::string mLastError;
    int mScroll = 0;                  // lines back from the newest
    std::deque<std::string> mHistory; // the newest first
    int mHistoryIndex = -1;           // -1: not browsing
    std::set<std::string, IgnoreCase> mKeywords;
    bool mIsCompleting = false;
    char32_t mLetterOfOwnKey = 0;     // that opened or closed the console; it follows as an event of its own
    std::u16string mCompletionPrefix; // as it was typed
    float mSlide = 0;                 // the lower edge
    float mTime = 0, mCursorTime = 0; // the cursor's blinking begins at cursor time
    std::map<Plat::ComboKey, std::string, KeyOrder> mBindings;
    ConsoleEditLine mEditLine;
    std::vector<StateKey> mStateKeys;
    int mState = GlobalState;
    LuaTimers mTimers;
    std::vector<LuaBinding::Obj> mCommands;
};
