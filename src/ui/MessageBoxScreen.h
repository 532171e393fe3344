#pragma once

#include <array>
#include <functional>

#include "kits/panel/Widgets.h"

/// The one message box of menus and matches: a title, a text, and below it the wanted buttons side by side.
/// Its owner shows and hides the screen.
class MessageBoxScreen
{
public:
    static constexpr const char* Name = "MessageBoxPopup";

    /// Can be combined.
    enum Button : int
    {
        Yes = 1,
        No = 2,
        Accept = 4,
        Cancel = 8,
        Custom1 = 16,
        Custom2 = 32
    };
    using ClickFunction = std::function<void(Button)>; // may destroy the box

    /// Loads the screen when that is still to be done.
    explicit MessageBoxScreen(ClickFunction onClick);

    void SetTitle(const LocString& title) { mTitle.SetText(title); }
    void SetText(const LocString& text) { mText.SetText(text); }
    void SetCustomTexts(const LocString& first, const LocString& second);
    void SetButtons(int buttons);

private:
    void Click(size_t button);
    bool OnInput(const Plat::InputEvent& event);

    ClickFunction mOnClick;
    std::array<UI::Button, 6> mButtons; // in the order of their bits
    UI::TextLabel mTitle, mText;
    unsigned mShownButtons = 0;
};
