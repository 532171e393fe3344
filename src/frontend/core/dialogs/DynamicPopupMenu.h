#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "kits/host/Time.h"
#include "kits/panel/Widgets.h"

class DynamicPopupMenuScreen;

struct DynamicPopupMenuItem
{
    /// Gets the value that the menu was shown with.
    using Action = std::function<void(uint32_t value)>;

    LocString text;
    Action action;
};

/// A menu that opens at the pointer. UIFrontEnd::ShowPopupMenu shows a copy of it.
struct DynamicPopupMenu
{
    void AddItem(const LocString& text, DynamicPopupMenuItem::Action action);
    void AddItems(const DynamicPopupMenu& other);
    void Clear() { items.clear(); }

    /// The result is the number of items; without any nothing is shown.
    int Show(DynamicPopupMenuScreen& screen, uint32_t value) const;

    std::vector<DynamicPopupMenuItem> items;
    std::u16string title;
};

/// The one screen of all popup menus. It closes when an item is chosen, and when the pointer has left it and
/// comes to rest.
class DynamicPopupMenuScreen
{
public:
    static constexpr const char* Name = "DynamicPopupMenu";

    /// The screen is loaded.
    void BindWidgets();
    void Open(const DynamicPopupMenu& menu, uint32_t value);

private:
    static constexpr float MaxIdleTime = 0.3f; // seconds

    float MeasureTitle();
    void PlaceAtPointer(float leastWidth);
    void OnItemChosen(int index);
    void OnUpdate();

    uint32_t mValue = 0;
    DynamicPopupMenu mMenu;
    UI::Screen* mScreen = nullptr;
    UI::TextListBox mList;
    UI::TextLabel mTitle;
    UI::GenericWidget mPane;
    float mLeastWidth = 0; // that of the title in the screen's file
    Plat::Timer mIdleTimer;
};
