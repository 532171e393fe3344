#pragma once
#include "kits/panel/ScreenManager.h"
#include <bitset>
#include <string>
#include <vector>

namespace UI
{
struct Widget;

/// Finds out which widget an input event is for, and turns it into clicks, selections and typing.
class InputRouter
{
public:
    void Bind(const char* name, ScreenManager::InputFn, int order);
    void Unbind(const char* name);
    bool Route(const Plat::InputEvent&);
    void Update(float seconds); // the widget under the pointer may have changed, and the caret blinks

    void StartCapture(Widget& edit);
    void StopCapture();
    void Lock(Widget& custom) { mLocked = &custom; }
    void Unlock(const Widget& custom);
    void OpenCombo(Widget&);
    void CloseCombo();
    void Forget(const Widget&); // it is being removed
    void Reset();

    const Widget* Over() const { return mOver; }
    const Widget* Pressed() const { return mPressed; }
    const Widget* Captured() const { return mCaptured; }
    const Widget* Combo() const { return mCombo; }
    int OverItem() const { return mOverItem; } // of the list that is Over
    bool IsCaretShown() const { return mBlink < 0.5f; }
    Point Pointer() const { return mPointer; } // fractions of the window
    bool IsHeld(Plat::InputKey) const;

    /// The topmost named widget at the pointer, for tooltips.
    const Widget* Named(int& item) const;

private:
    struct NamedHandler
    {
        std::string name;
        ScreenManager::InputFn function;
        int order;
    };

    bool CallHandlers(int order, const Plat::InputEvent&, bool handled);
    bool RouteMouse(const Plat::InputEvent&);
    bool RouteKey(const Plat::InputEvent&);
    bool MouseOn(Screen&, const Plat::InputEvent&, const Widget* asked);
    bool MouseOn(Widget&, const Plat::InputEvent&);
    bool PressOn(Widget&, const Plat::InputEvent&);
    void Release(bool cancelled);
    void Click(Widget&, bool alternate);
    void ClickItem(Widget& list, int index);
    void ClickLink(Widget&);
    void DragThumb(Widget& list);
    void CompleteEdit(bool cancelled);
    void PlaceCaret(Widget& edit);
    bool KeyToEdit(Widget& edit, const Plat::InputEvent&);
    bool KeyToList(Widget& list, const Plat::InputEvent&);
    void Type(Widget& edit, const std::u16string&);
    void TellIme() const;
    void FindOver();
    void SetOver(Widget*);
    bool IsSecondClick(const Widget&, int item);
    void Validate(); // lets go of what can no longer be used

    std::vector<NamedHandler> mHandlers;
    Point mPointer{-1, -1};
    std::bitset<256> mHeld;      // keys
    std::bitset<256> mSwallowed; // keys whose press was typed into a field: their release belongs to it too

    Widget* mOver = nullptr;
    int mOverItem = -1;
    Widget* mPressed = nullptr;
    Plat::InputKey mPressedKey = Plat::Key_None;
    int mPressedItem = -1;
    bool mDragsThumb = false;
    float mThumbGrip = 0; // where the thumb was taken, from its top
    Widget* mLocked = nullptr;
    Widget* mCaptured = nullptr;
    Widget* mCombo = nullptr; // with its list open
    float mBlink = 0;

    const Widget* mLastClicked = nullptr; // null when the next click cannot be a double click
    int mLastItem = -1;
    uint32_t mLastTime = 0; // milliseconds
};
}
