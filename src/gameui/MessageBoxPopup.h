#pragma once

#include <functional>
#include <string>

#include "kits/panel/Widgets.h"

/// A notice that the player may never want to see again. There are four, so that several can be open.
class MessageBoxPopup
{
public:
    /// The popup is closed by then. isTicked: "Don't show this again".
    using Callback = std::function<void(bool isAccepted, bool isTicked, int id)>;

    static constexpr int Count = 4;

    /// number: 0 to 3. The cursor is shown while its screen is active, also when the match's message box
    /// uses that screen.
    explicit MessageBoxPopup(int number);
    ~MessageBoxPopup();

    /// canDecline: there is a button for that besides the one that accepts.
    void Show(const LocString& title, const LocString& text, bool canDecline, int id, Callback onAnswer);

    /// False while its screen is active, also for the match's message box.
    bool IsFree() const;

private:
    void Respond(bool isAccepted);
    void SetButtons(bool accept, bool cancel, bool ok);

    const std::string mScreen;
    UI::Button mAccept, mCancel, mOk;
    UI::CheckButton mShowOnce;
    UI::TextLabel mTitle, mText;
    Callback mOnAnswer;
    int mId = 0;
    bool mIsShowing = false;
};
