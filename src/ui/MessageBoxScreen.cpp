#include "ui/MessageBoxScreen.h"

#include <bit>

#include "kits/panel/ScreenManager.h"

MessageBoxScreen::MessageBoxScreen(ClickFunction onClick) : mOnClick(std::move(onClick))
{
    UI::Screen* screen = UI::ScreenManager::i()->LoadScreen(Name);
    static constexpr const char* buttonNames[] = {"btnYes",    "btnNo",      "btnAccept",
                                                  "btnCancel", "btnCustom1", "btnCustom2"};
    for (size_t i = 0; i < mButtons.size(); ++i)
    {
        mButtons[i].Bind(Name, buttonNames[i]);
        mButtons[i].BindButtonClicked([this, i](UI::Button*) { Click(i); });
    }
    mTitle.Bind(Name, "txtTitle");
    mText.Bind(Name, "txtMsg");
    if (screen)
    {
        screen->BindInput([this](UI::Screen*, const Plat::InputEvent& event) { return OnInput(event); });
    }
}

void MessageBoxScreen::SetCustomTexts(const LocString& first, const LocString& second)
{
    mButtons[4].SetText(first);
    mButtons[5].SetText(second);
}

void MessageBoxScreen::SetButtons(int buttons)
{
    constexpr float gap = 0.01f;
    mShownButtons = unsigned(buttons);
    const UI::Rect2f text = mText.GetRect(), button = mButtons[0].GetRect();
    const float step = button.xmax - button.xmin + gap;
    float x = (text.xmin + text.xmax + gap - step * float(std::popcount(mShownButtons))) / 2;
    for (size_t i = 0; i < mButtons.size(); ++i)
    {
        const bool isShown = mShownButtons >> i & 1;
        mButtons[i].SetVisible(isShown);
        if (isShown)
        {
            mButtons[i].SetPosition(x, button.ymin);
            x += step;
        }
    }
}

void MessageBoxScreen::Click(size_t button)
{
    if (const ClickFunction onClick = mOnClick)
    {
        onClick(Button(1 << button));
    }
}

/// Enter and Escape press the only button there is. What lies below must not get the key as well.
bool MessageBoxScreen::OnInput(const Plat::InputEvent& event)
{
    using Event = Plat::InputEvent;
    const bool isEnter = event.type == Event::Press && event.key == Plat::Key_Enter && !event.repeat;
    const bool isEscape = event.type == Event::Release && event.key == Plat::Key_Escape;
    if ((!isEnter && !isEscape) || !std::has_single_bit(mShownButtons))
    {
        return false;
    }
    Click(size_t(std::countr_zero(mShownButtons)));
    return true;
}
