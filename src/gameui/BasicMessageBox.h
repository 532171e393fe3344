#pragma once

#include <functional>

#include "ui/MessageBoxScreen.h"

/// What a match has to tell the player: that he was removed, or that something could not be done.
class BasicMessageBox
{
public:
    using Callback = std::function<void(int button)>; // MessageBoxScreen::Button; the box is closed by then

    BasicMessageBox();
    ~BasicMessageBox();

    /// Replaces what it told before, whose callback is not called.
    void Show(const LocString& title, const LocString& text, int buttons, Callback onClosed);
    void Close();

private:
    MessageBoxScreen mScreen;
    Callback mOnClosed;
};
