#include "frontend/core/SmallPanels.h"

namespace FEHelpers
{
void TwoTextWidgetPanel::AddRow(const LocString& first, const LocString& second)
{
    Row& row = *mRows.emplace_back(std::make_unique<Row>());
    row.item.RegisterProxy(row.first, "column1ValueLabel");
    row.item.RegisterProxy(row.second, "column2ValueLabel");
    mList.BindCustomItem(mList.AddItem(""), row.item);
    SetRowTexts(mRows.size() - 1, first, second);
}

void TwoTextWidgetPanel::SetRowTexts(size_t row, const LocString& first, const LocString& second)
{
    if (row < mRows.size())
    {
        mRows[row]->first.SetText(first);
        mRows[row]->second.SetText(second);
    }
}

void TwoTextWidgetPanel::Clear()
{
    mList.DeleteAllItems();
    mRows.clear();
}

void ContentRadioGroup::Build(std::span<const Entry> entries)
{
    mItems = std::vector<Item>(entries.size());
    for (size_t i = 0; i < entries.size(); ++i)
    {
        Item& item = mItems[i];
        item.button.Bind(ScreenName, entries[i].button);
        item.content.Bind(ScreenName, entries[i].content);
        item.button.BindRadioButtonClickedByUser([this, &item](UI::RadioButton*, bool) { Choose(item); });
        item.value = entries[i].value;
    }
    if (!mItems.empty())
    {
        Choose(mItems.front());
    }
}

void ContentRadioGroup::Choose(const Item& chosen)
{
    for (Item& item : mItems)
    {
        item.content.SetVisible(&item == &chosen);
        item.button.SetChecked(&item == &chosen);
    }
    mSelectedValue = chosen.value;
}
}

void ArmyItemPanel::BindWidgets()
{
    BindProxy(group, (mPrefix + "grpArmyItemIcons").c_str());
    for (size_t i = 0; i < items.size(); ++i)
    {
        BindProxy(items[i], (mPrefix + "Item" + std::to_string(i + 1)).c_str());
    }
}
