#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "frontend/core/FrontEndPanel.h"

namespace FEHelpers
{
/// A list of two columns, "column1ValueLabel" and "column2ValueLabel".
class TwoTextWidgetPanel : public FrontEndPanel
{
public:
    explicit TwoTextWidgetPanel(std::string listName) : mListName(std::move(listName)) {}

    void BindWidgets() override { BindProxy(mList, mListName.c_str()); }

    void AddRow(const LocString& first, const LocString& second);
    void SetRowTexts(size_t row, const LocString& first, const LocString& second);
    void Clear();

private:
    struct Row
    {
        UI::TextLabel first, second;
        UI::CustomListBoxItem item;
    };

    std::vector<std::unique_ptr<Row>> mRows;
    UI::CustomListBox mList;
    std::string mListName;
};

/// Radio buttons of the chat screen, each of which shows its own group of widgets.
class ContentRadioGroup
{
public:
    struct Entry
    {
        const char *button, *content;
        int value;
    };

    /// The first one is chosen.
    void Build(std::span<const Entry> entries);
    int GetSelectedValue() const { return mSelectedValue; }

private:
    static constexpr const char* ScreenName = "OstraOnlineChat";

    struct Item
    {
        UI::RadioButton button;
        UI::GenericWidget content;
        int value = -1;
    };

    void Choose(const Item& chosen);

    std::vector<Item> mItems;
    int mSelectedValue = -1;
};
}

/// The icons of a player's army items.
class ArmyItemPanel : public FrontEndPanel
{
public:
    /// The prefix stands before the names of all its widgets.
    explicit ArmyItemPanel(std::string prefix) : mPrefix(std::move(prefix)) {}

    void BindWidgets() override;

    UI::GenericWidget group;
    std::array<UI::GenericWidget, 8> items;

private:
    std::string mPrefix;
};
