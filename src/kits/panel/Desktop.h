#pragma once
// Inside of the library: the loaded screens and everything that ScreenManager works on.
#include "kits/panel/Animations.h"
#include "kits/panel/DrawList.h"
#include "kits/panel/InputRouter.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widget.h"
#include <array>
#include <unordered_map>

namespace UI
{
struct ScreenData
{
    static ScreenData& Of(const Screen& screen) { return *screen.mData; }
    static std::unique_ptr<Screen> Make(const char* name);

    std::string name;
    bool active = false;
    bool dying = false; // being unloaded
    int layer = 0;
    bool firstUpdate = true;
    bool modal = false;
    bool centred = false; // designed for 16:9 and kept so on wider windows
    std::unique_ptr<Widget> root;
    std::unordered_map<std::string, Widget*> byName; // names in lower case
    std::vector<AnimationSpec> animations;
    DrawList drawing;
    bool stale = true; // drawing no longer shows what the widgets say

    std::function<void(Screen*, bool)> onActivate, onTopMost;
    std::function<void(Screen*, float, bool, bool)> onUpdate;
    std::function<bool(Screen*, const char*, const char*, bool)> onTooltip;
    std::function<bool(Screen*, const Plat::InputEvent&)> onInput;
    std::function<void(Screen*)> onAspectChange;

    Widget* Find(std::string_view widget) const;
    void IndexNames();
    float Scale() const; // horizontal, of this screen's projection
};

/// Marks that a callback runs: nothing removed is deleted meanwhile.
class CallbackScope
{
public:
    CallbackScope();
    ~CallbackScope();
    CallbackScope(const CallbackScope&) = delete;
};

/// Copies the function and calls it, so that it may replace or clear itself.
template<class F, class... A> auto CallCopy(const F& function, A&&... arguments)
{
    F copy = function;
    CallbackScope scope;
    using R = decltype(copy(std::forward<A>(arguments)...));
    if constexpr (std::is_void_v<R>)
    {
        if (copy)
        {
            copy(std::forward<A>(arguments)...);
        }
    }
    else
    {
        return copy ? copy(std::forward<A>(arguments)...) : R{};
    }
}

/// The text that belongs to the widget under the pointer, and where it is shown.
struct Tooltip
{
    const Widget* over = nullptr;
    int item = -1; // when a list is under the pointer
    Screen* screen = nullptr;
    LocString text;
    float wait = 0;            // seconds until it appears
    bool handled = false;      // the screen shows it itself
    Widget* shownIn = nullptr; // a label of the screen
    bool floating = false;     // or drawn at the pointer
    DrawList drawing;
};

struct Desktop
{
    static Desktop& Instance();

    RenderProxy* proxy = nullptr;
    std::string artFolder;
    float aspect = 0; // 0 = ask the window
    PackedColour clearColour = 0;
    std::map<std::string, std::string> sounds;
    std::set<std::string> missing; // names that were reported

    std::vector<std::unique_ptr<Screen>> screens;
    std::vector<Screen*> active; // bottom to top
    InputRouter input;
    Animations animations;
    Tooltip tooltip;
    std::shared_ptr<const Style> tooltipStyle; // from the skin of the screen that was loaded last

    bool topMostAllowed = true;
    Screen* topMost = nullptr; // as last reported
    int changes = 0;           // activations and the like in progress

    std::vector<Widget*> movies; // that play

    int callbacks = 0; // in progress
    std::vector<std::unique_ptr<Widget>> deadWidgets;
    std::vector<std::unique_ptr<Screen>> deadScreens;

    Screen* Find(std::string_view name) const;
    Screen* TopMost() const; // topmost screen that is seen
    bool IsLoaded(const Screen*) const;
    void Activate(Screen&, int layer);
    void Deactivate(Screen&);
    void Unload(Screen&);
    void SettleTopMost(); // reports a new top-most screen
    void SetAspect(float);
    float Aspect() const;

    void Retire(Widget&);               // unbinds and forgets it and all below
    void Bury(std::unique_ptr<Widget>); // the same, and deletes it when no callback runs
    void DeleteDead();
    void LoadSounds();
    void PlaySound(const std::string& name) const;
    void ReportMissing(const std::string& screen, const std::string& widget); // once for each name
    bool StartMovie(Widget&, const std::string& name);
    void UpdateMovies(float seconds);
    bool StopMovie(Widget&); // false when none played
    void UpdateTooltip(float seconds);
    void ChangeTooltip(const Widget* over, int item);
    void ShowTooltip(const std::string& label);
    void HideTooltip();
    static std::pair<std::string, LocString> TooltipOf(const Widget&, int item);
};

/// Holds back the news of a new top-most screen until the outermost change is through.
class ChangeScope
{
public:
    ChangeScope() { ++Desktop::Instance().changes; }
    ~ChangeScope();
    ChangeScope(const ChangeScope&) = delete;
};

std::string ArtPath(const char* name); // with the art folder when the name has no alias
}
