#include "frontend/core/dialogs/MessageBoxManager.h"

#include "frontend/core/UIFrontEnd.h"
#include "kits/fault/Fault.h"
#include "ui/MessageBoxScreen.h"

MessageBoxManager::MessageBoxManager(UIFrontEnd& frontEnd) : mFrontEnd(frontEnd) {}

MessageBoxManager::~MessageBoxManager() = default;

void MessageBoxManager::CreateForm()
{
    UIFrontEnd::LoadScreen(MessageBoxScreen::Name);
    mForm = std::make_unique<MessageBoxScreen>(
        [this](MessageBoxScreen::Button button) { OnAnswer(MessageBoxControls(button)); });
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
    const Box& box = mBoxes.back().box;
    mForm->SetTitle(box.title);
    mForm->SetText(box.text);
    mForm->SetCustomTexts(box.customText1, box.customText2);
    mForm->SetButtons(box.buttons);
    mFrontEnd.ShowOverlayScreen(MessageBoxScreen::Name);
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
        mFrontEnd.HideOverlayScreen(MessageBoxScreen::Name);
    }
    return true;
}

void MessageBoxManager::CloseAll()
{
    const std::deque<Entry> closed = std::exchange(mBoxes, {});
    mFrontEnd.HideOverlayScreen(MessageBoxScreen::Name);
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
