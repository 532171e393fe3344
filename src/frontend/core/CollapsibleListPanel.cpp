#include "frontend/core/CollapsibleListPanel.h"

namespace
{
/// As high as its rows and the head that lies over its upper end.
void FitSubItemList(CollapsibleListCategory& category)
{
    float height = category.data->GetHeight(false);
    for (int i = 0; i < category.list.GetCount(); ++i)
    {
        height += category.list.GetItemHeight(i);
    }
    UI::Rect2f rect = category.list.GetRect();
    rect.ymax = rect.ymin + height;
    category.list.SetRect(rect);
}
}

void CollapsibleListPanel::BindWidgets()
{
    BindProxy(mList, mName.c_str());
    BindExtraWidgets();
}

bool CollapsibleListPanel::AddCategory(int id, std::unique_ptr<CategoryDataItem> data)
{
    const int index = FindCategory(id) < 0 ? mList.AddItem("") : UI::ListBox::LBI_Null;
    if (index == UI::ListBox::LBI_Null)
    {
        return false;
    }
    CollapsibleListCategory& category =
        *mCategories.emplace_back(std::make_unique<CollapsibleListCategory>());
    category.id = id;
    category.item.RegisterProxy(category.list, (mName + "_SubItemList").c_str());
    category.item.RegisterProxy(category.toggle, (mName + "_VisibilityCheckBox").c_str());
    category.toggle.BindCheckButtonClickedByUser(
        [this, id](UI::CheckButton*, bool isChecked) { OnToggleClicked(id, isChecked); });
    category.data = std::move(data);
    category.data->BindWidgets(category.item);

    mList.BindCustomItem(index, category.item);
    category.data->Update();
    category.toggle.SetVisible(category.data->HasToggle());
    return true;
}

bool CollapsibleListPanel::AddSubItem(int id, std::unique_ptr<SubItemData> subItem)
{
    const int index = FindCategory(id);
    if (index < 0)
    {
        return false;
    }
    CollapsibleListCategory& category = *mCategories[size_t(index)];
    SubItemData& added = *category.subItems.emplace_back(std::move(subItem));
    added.category = &category;
    if (const int row = category.list.AddItem(""); row != UI::ListBox::LBI_Null)
    {
        added.BindWidgets();
        category.list.BindCustomItem(row, added.item);
        category.list.SetItemHeight(row, added.Update());
        FitSubItemList(category);
    }
    SetCategoryExpanded(id, category.toggle.GetChecked());
    return true;
}

void CollapsibleListPanel::SetCategoryExpanded(int id, bool isCollapsed)
{
    const int index = FindCategory(id);
    if (index < 0)
    {
        return;
    }
    CollapsibleListCategory& category = *mCategories[size_t(index)];
    category.list.SetVisible(!isCollapsed);
    const float head = category.data->GetHeight(isCollapsed);
    const UI::Rect2f rows = category.list.GetRect();
    mList.SetItemHeight(index, isCollapsed ? head : rows.ymax - rows.ymin);
    category.toggle.SetChecked(isCollapsed);
}

bool CollapsibleListPanel::IsCategoryCollapsed(int id) const
{
    const int index = FindCategory(id);
    return index >= 0 && mCategories[size_t(index)]->toggle.GetChecked();
}

bool CollapsibleListPanel::ClearCategory(int id)
{
    const int index = FindCategory(id);
    if (index < 0)
    {
        return false;
    }
    CollapsibleListCategory& category = *mCategories[size_t(index)];
    category.list.DeleteAllItems();
    category.subItems.clear();
    FitSubItemList(category); // or it would open to the height of the rows that it had
    mList.SetItemHeight(index, category.data->GetHeight(category.toggle.GetChecked()));
    return true;
}

void CollapsibleListPanel::Clear()
{
    mList.DeleteAllItems();
    mCategories.clear();
}

int CollapsibleListPanel::FindCategory(int id) const
{
    const auto found =
        std::ranges::find_if(mCategories, [=](const auto& category) { return category->id == id; });
    return found == mCategories.end() ? -1 : int(found - mCategories.begin());
}

void CollapsibleListPanel::OnToggleClicked(int id, bool isCollapsed)
{
    if (mMode == Independent)
    {
        SetCategoryExpanded(id, isCollapsed);
    }
    else if (mMode == OneOpen)
    {
        for (const auto& category : mCategories)
        {
            SetCategoryExpanded(category->id, category->id != id || isCollapsed);
        }
    }
}
