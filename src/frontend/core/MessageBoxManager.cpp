#include "frontend/core/MessageBoxManager.h"

#include "frontend/core/UIFrontEnd.h"
#include "kits/fault/Fault.h"
#include "kits/panel/ScreenManager.h"

/// The screen of the box that is shown.
class UIMessageBox
{
public:
    static constexpr const char* ScreenName = "MessageBoxPopup";

    using ClickFunction = std::function<void(MessageBoxControls)>;

    UIMessageBox(UI::Screen& screen, ClickFunction onClick) : mOnClick(std::move(onClick))
    {
        static constexpr const char* buttonNames[] = {"btnYes",    "btnNo",      "btnAccept",
                                                      "btnCancel", "btnCustom1", "btnCustom2"};
        for (std::size_t i = 0; i < mButtons.size(); ++i)
        {
            mButtons[i].Bind(ScreenName, buttonNames[i]);
            mButtons[i].BindButtonClicked([this, i](UI::Button*) { Click(i); });
        }
        mTitle.Bind(ScreenName, "txtTitle");
        mText.Bind(ScreenName, "txtMsg");
        screen.BindInput([this](UI::Screen*, const Plat::InputEvent& event) { return OnInput(event); });
    }

    void Show(const MessageBoxManager::Box& box)
    {
        mTitle.SetText(box.title);
        mText.SetText(box.text);
        mButtons[4].SetText(box.customText1);
        mButtons[5].SetText(box.customText2);
        mShownButtons = unsigned(box.buttons);
        ArrangeButtons();
    }

private:
    /// Side by side below the text.
    void ArrangeButtons()
    {
        constexpr float gap = 0.01f;
        const UI::Rect2f text = mText.GetRect(), button = mButtons[0].GetRect();
        const float step = button.xmax - button.xmin + gap;
        float x = (text.xmin + text.xmax + gap - step * float(std::popcount(mShownButtons))) / 2;
        for (std::size_t i = 0; i < mButtons.size(); ++i)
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

    void Click(std::size_t button)
    {
        const ClickFunction onClick = mOnClick; // the answer may end the menus, and this with them
        onClick(MessageBoxControls(1 << button));
    }

    /// Enter presses the only button there is.
    bool OnInput(const Plat::InputEvent& event)
    {
        if (event.type == Plat::InputEvent::Press && event.key == Plat::Key_Enter &&
            std::has_single_bit(mShownButtons))
        {
            Click(std::size_t(std::countr_zero(mShownButtons)));
        }
        return false;
    }

    ClickFunction mOnClick;
    std::array<UI::Button, 6> mButtons; // in the order of MessageBoxControls
    UI::TextLabel mTitle, mText;
    unsigned mShownButtons = 0;
};

MessageBoxManager::MessageBoxManager(UIFrontEnd& frontEnd) : mFrontEnd(frontEnd) {}

MessageBoxManager::~MessageBoxManager() = default;

void MessageBoxManager::CreateForm()
{
    UI::Screen* screen = UIFrontEnd::LoadScreen(UIMessageBox::ScreenName);
    mForm = std::make_unique<UIMessageBox>(*screen, [this](MessageBoxControls button) { OnAnswer(button); });
}

void MessageBoxManager::DestroyForm()
{
    mForm.reset();
}

int MessageBoxManager::AddMessageBox(Box box)
{
    const int id = mNextId++;
    mBoxes.push_back({id, std::move(box)});
    ShowNewest();
    return id;
}

int MessageBoxManager::ShowMessageBox(const LocString& title, const LocString& text, int buttons,
                                      std::unique_ptr<MessageBoxStateWatch> watcher, Callback onAnswer)
{
    return AddMessageBox({title, text, buttons, std::move(onAnswer), std::move(watcher)});
}

int MessageBoxManager::ShowSimpleMessageBox(const LocString& title, const LocString& text, int buttons)
{
    return AddMessageBox({title, text, buttons});
}

void MessageBoxManager::ShowNewest()
{
    if (!mForm)
    {
        dbTimeStampedTracefAux("MessageBoxManager - Trying to activate a message box without a reference to "
                               "the message box form!");
        return;
    }
    mForm->Show(mBoxes.back().box);
    mFrontEnd.ShowOverlayScreen(UIMessageBox::ScreenName);
}

bool MessageBoxManager::CloseMessageBox(int id)
{
    const auto found =
        std::find_if(mBoxes.begin(), mBoxes.end(), [id](const Entry& entry) { return entry.id == id; });
    if (found == mBoxes.end())
    {
        return false;
    }
    const bool isShown = id == mBoxes.back().id;
    const Entry closed = std::move(*found); // its watcher goes last
    mBoxes.erase(found);
    if (isShown && !mBoxes.empty())
    {
        ShowNewest();
    }
    else if (isShown)
    {
        mFrontEnd.HideOverlayScreen(UIMessageBox::ScreenName);
    }
    return true;
}

void MessageBoxManager::CloseAll()
{
    const std::deque<Entry> closed = std::exchange(mBoxes, {});
    mFrontEnd.HideOverlayScreen(UIMessageBox::ScreenName);
}

void MessageBoxManager::OnAnswer(MessageBoxControls button)
{
    if (mBoxes.empty())
    {
        return;
    }
    const int id = mBoxes.back().id;
    const Callback onAnswer = std::move(mBoxes.back().box.onAnswer);
    CloseMessageBox(id);
    if (onAnswer)
    {
        onAnswer(id, button);
    }
}

void MessageBoxManager::PollWatchers()
{
    std::vector<int> ids;
    for (const Entry& entry : mBoxes)
    {
        if (entry.box.watcher)
        {
            ids.push_back(entry.id);
        }
    }
    for (const int id : ids) // a watcher may close boxes and open new ones
    {
        const auto found =
            std::find_if(mBoxes.begin(), mBoxes.end(), [id](const Entry& entry) { return entry.id == id; });
        if (found != mBoxes.end() && found->box.watcher->Poll())
        {
            CloseMessageBox(id);
        }
    }
}
