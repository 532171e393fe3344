#include "gameui/MessageBoxPopup.h"

#include <utility>

#include "kits/host/Input.h"
#include "kits/panel/ScreenManager.h"

namespace
{
UI::ScreenManager& GetScreens()
{
    return *UI::ScreenManager::i();
}
}

MessageBoxPopup::MessageBoxPopup(int number)
    : mScreen(number == 0 ? "MessageBoxPopup" : "MessageBoxPopup" + std::to_string(number + 1))
{
    const char* screen = mScreen.c_str();
    if (UI::Screen* loaded = GetScreens().LoadScreen(screen))
    {
        loaded->BindActivate([](UI::Screen*, bool isActive) {
            if (isActive)
            {
                Plat::Input::ShowCursor();
            }
            else
            {
                Plat::Input::HideCursor();
            }
        });
    }
    mAccept.Bind(screen, "button_accept");
    mCancel.Bind(screen, "button_cancel");
    mOk.Bind(screen, "button_ok");
    mShowOnce.Bind(screen, "checkbutton_showonce");
    mTitle.Bind(screen, "txtTitle");
    mText.Bind(screen, "txtMsg");
    mAccept.BindButtonClicked([this](UI::Button*) { Respond(true); });
    mOk.BindButtonClicked([this](UI::Button*) { Respond(true); });
    mCancel.BindButtonClicked([this](UI::Button*) { Respond(false); });
}

MessageBoxPopup::~MessageBoxPopup()
{
    if (UI::Screen* screen = GetScreens().FindScreen(mScreen.c_str()))
    {
        GetScreens().DeactivateScreen(screen); // first: it gives the cursor back
        screen->UnbindAll();
    }
}

bool MessageBoxPopup::IsFree() const
{
    return !GetScreens().IsScreenActive(mScreen.c_str());
}

void MessageBoxPopup::Show(const LocString& title, const LocString& text, bool canDecline, int id,
                           Callback onAnswer)
{
    mTitle.SetText(title);
    mText.SetText(text);
    SetButtons(canDecline, canDecline, !canDecline);
    mShowOnce.SetChecked(false);
    mShowOnce.Show();
    mId = id;
    mOnAnswer = std::move(onAnswer);
    mIsShowing = true;
    GetScreens().ActivateScreen(mScreen.c_str(), 0, true);
}

void MessageBoxPopup::SetButtons(bool accept, bool cancel, bool ok)
{
    mAccept.SetVisible(accept);
    mCancel.SetVisible(cancel);
    mOk.SetVisible(ok);
}

void MessageBoxPopup::Respond(bool isAccepted)
{
    if (IsFree() || !std::exchange(mIsShowing, false))
    {
        return;
    }
    const bool isTicked = mShowOnce.GetChecked();
    GetScreens().DeactivateScreen(mScreen.c_str());
    SetButtons(false, false, false);
    mShowOnce.Hide();
    if (const Callback onAnswer = std::exchange(mOnAnswer, nullptr))
    {
        onAnswer(isAccepted, isTicked, mId);
    }
}
