#include "frontend/core/dialogs/DynamicPopupMenu.h"

#include "kits/fault/Fault.h"
#include "kits/panel/ScreenManager.h"

void DynamicPopupMenu::AddItem(const LocString& text, DynamicPopupMenuItem::Action action)
{
    items.push_back({text, std::move(action)});
}

void DynamicPopupMenu::AddItems(const DynamicPopupMenu& other)
{
    items.insert(items.end(), other.items.begin(), other.items.end());
}

int DynamicPopupMenu::Show(DynamicPopupMenuScreen& screen, uint32_t value) const
{
    if (!items.empty())
    {
        screen.Open(*this, value);
    }
    return int(items.size());
}

void DynamicPopupMenuScreen::BindWidgets()
{
    mList.Bind(Name, "PopupListBox");
    mTitle.Bind(Name, "txtTitle");
    mPane.Bind(Name, "Pane");
    mLeastWidth = mTitle.GetRect().xmax - mTitle.GetRect().xmin;
    mList.BindListBoxSelChgdByUser([this](UI::ListBox*, int index) { OnItemChosen(index); });
    mMenu = {};
    mScreen = UI::ScreenManager::i()->FindScreen(Name);
    if (!mScreen)
    {
        dbTimeStampedTracefAux("Could not open %s", Name);
        return;
    }
    mScreen->BindInput([this](UI::Screen*, const Plat::InputEvent&) {
        mIdleTimer.Reset();
        return false;
    });
    mScreen->BindUpdate([this](UI::Screen*, float, bool, bool) { OnUpdate(); });
}

void DynamicPopupMenuScreen::Open(const DynamicPopupMenu& menu, uint32_t value)
{
    if (!mScreen)
    {
        return;
    }
    mIdleTimer.Reset();
    mMenu = menu;
    mValue = value;
    const float titleWidth = MeasureTitle();
    mList.DeleteAllItems();
    for (size_t i = 0; i < mMenu.items.size(); ++i)
    {
        mList.AddItem("Menu item", mMenu.items[i].text, i);
    }
    mList.ResizeListBox();
    PlaceAtPointer(std::max(titleWidth, mLeastWidth));
    mTitle.SetText(mMenu.title);
    mTitle.SetVisible(!mMenu.title.empty());
    UI::ScreenManager::i()->ActivateScreen(Name, 1, true);
}

/// Only a list can measure a text, and the title has the list's font.
float DynamicPopupMenuScreen::MeasureTitle()
{
    mList.DeleteAllItems();
    mList.AddItem("", mMenu.title);
    mList.ResizeListBox();
    return mList.GetRect().xmax - mList.GetRect().xmin;
}

/// The pointer lies on the first item, unless the menu would leave the window then.
void DynamicPopupMenuScreen::PlaceAtPointer(float leastWidth)
{
    const UI::Rect2f list = mList.GetRect(), title = mTitle.GetRect();
    const float width = std::max(list.xmax - list.xmin, leastWidth), height = list.ymax - list.ymin;
    const float titleHeight = title.ymax - title.ymin, halfRow = height / float(mMenu.items.size()) / 2;
    float x = 0, y = 0;
    Plat::Input::GetCursorPos(x, y);
    const UI::Point corner =
        mScreen->WindowToScreen(std::min(x, 1 - width) - halfRow, std::min(y, 1 - height) - halfRow);

    const UI::Rect2f placed{corner.x, corner.x + width, corner.y, corner.y + height};
    mPane.SetRect(placed);
    mList.SetRect(placed);
    mTitle.SetRect({placed.xmin, placed.xmax, corner.y - titleHeight, corner.y});
}

void DynamicPopupMenuScreen::OnItemChosen(int index)
{
    if (index < 0 || size_t(index) >= mMenu.items.size())
    {
        return;
    }
    // The action may open the next menu.
    const DynamicPopupMenuItem::Action action = mMenu.items[size_t(index)].action;
    UI::ScreenManager::i()->DeactivateScreen(Name);
    if (action)
    {
        action(mValue);
    }
}

void DynamicPopupMenuScreen::OnUpdate()
{
    float x = 0, y = 0;
    Plat::Input::GetCursorPos(x, y);
    const UI::Point inList = mList.ConvertToWidgetCoords(x, y);
    if (inList.x >= 0 && inList.x <= 1 && inList.y >= 0 && inList.y <= 1) // the player is reading
    {
        mIdleTimer.Reset();
    }
    if (mIdleTimer.PeekDeltaTime() > MaxIdleTime)
    {
        UI::ScreenManager::i()->DeactivateScreen(Name);
    }
}
