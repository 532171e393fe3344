#pragma once

#include <memory>
#include <string>
#include <vector>

#include "frontend/core/FrontEndPanel.h"

struct CollapsibleListCategory;

/// What the head of a category shows. Heights are in screen units.
class CategoryDataItem
{
public:
    virtual ~CategoryDataItem() = default;

    /// Registers the proxies of the head.
    virtual void BindWidgets(UI::CustomListBoxItem& row) = 0;

    /// Fills them; the result is the height of the head.
    virtual float Update() = 0;
    virtual float GetHeight(bool isCollapsed) = 0;

    /// Whether the player may open it.
    virtual bool HasToggle() const = 0;
};

/// One row below the head of a category.
class SubItemData
{
public:
    virtual ~SubItemData() = default;

    /// Registers the proxies of the row in `item`.
    virtual void BindWidgets() = 0;

    /// Fills them; the result is the height of the row.
    virtual float Update() = 0;

    CollapsibleListCategory* category = nullptr; // once it is added
    UI::CustomListBoxItem item;
};

struct CollapsibleListCategory
{
    int id = 0;
    UI::CheckButton toggle; // checked: collapsed
    UI::CustomListBox list;
    std::vector<std::unique_ptr<SubItemData>> subItems;
    UI::CustomListBoxItem item;
    std::unique_ptr<CategoryDataItem> data;
};

/// A list of categories that open to show rows of their own. The list's template holds the check button
/// "<name>_VisibilityCheckBox" and the list "<name>_SubItemList".
class CollapsibleListPanel : public FrontEndPanel
{
public:
    enum ToggleMode : uint32_t
    {
        OneOpen = 0, // opening one closes the others
        Independent = 1,
        Fixed = 2 // clicks change nothing
    };

    /// The name is that of the list.
    CollapsibleListPanel(std::string name, ToggleMode mode) : mName(std::move(name)), mMode(mode) {}

    void BindWidgets() final;

    /// False when the id is taken, or there is no list.
    bool AddCategory(int id, std::unique_ptr<CategoryDataItem> data);

    // Unknown ids are harmless, and the answer is false.

    /// The category stays open or closed as it was.
    bool AddSubItem(int id, std::unique_ptr<SubItemData> subItem);

    /// True closes it.
    void SetCategoryExpanded(int id, bool isCollapsed);
    bool IsCategoryCollapsed(int id) const;

    /// Removes its rows; the head stays.
    bool ClearCategory(int id);

    void Clear();

    /// In the order of the list's items.
    const std::vector<std::unique_ptr<CollapsibleListCategory>>& GetCategories() const { return mCategories; }

protected:
    virtual void BindExtraWidgets() {}

    UI::CustomListBox mList;

private:
    int FindCategory(int id) const; // its item; -1 when there is none
    void OnToggleClicked(int id, bool isCollapsed);

    std::vector<std::unique_ptr<CollapsibleListCategory>> mCategories;
    std::string mName;
    ToggleMode mMode;
};
