#pragma once
#include "kits/panel/Widget.h"

namespace UI
{
struct ListItem
{
    Widget* list = nullptr;
    std::string name;
    LocString text; // of a text list
    uint64_t data = ListBox::NULLITEMDATA;
    bool enabled = true;
    LocString tooltip;
    std::string tooltipWidget;
    Box box;                     // relative to the top of the content
    std::unique_ptr<Widget> row; // of a custom list

    Point Offset() const; // from the row to the units that the list's box is in
};

struct RowTemplate
{
    std::string name;
    std::shared_ptr<const Widget> row;
};

struct ListSetup
{
    float itemHeight = 0.04f; // screen units
    int columns = 1;          // items side by side
    std::vector<RowTemplate> templates;
};

/// Items of a list widget, which of them is selected, and which part is seen.
struct List : ListSetup
{
    static constexpr float BarWidth = 0.011f;

    List(Widget& owner, ListSetup setup);

    int Count() const { return int(items.size()); }
    bool Has(int index) const { return index >= 0 && index < Count(); }
    int AddText(const char* name, const LocString& text, uint64_t data);
    int AddRow(const char* templateName);
    void Delete(int index);
    void Clear();

    void Select(int index, bool byUser);
    void SetHeight(int index, float height);
    void SetScroll(float to);
    void ScrollTo(int index); // just far enough to see it whole
    float MaxScroll();
    float ContentHeight();
    void FitBox();

    void Arrange(); // gives new and moved items their places
    void Resized(); // the owner's box has changed

    int FirstBelow(float y); // where to begin looking for items at y, measured from the top of the content
    int ItemAt(Point p);     // p in the units that the owner's box is in; LBI_Null between items
    Box ThumbBox();          // in the same units; empty when all fits

    std::vector<std::unique_ptr<ListItem>> items;
    int selected = ListBox::LBI_Null;
    float scroll = 0;

private:
    int Add(std::unique_ptr<ListItem>);

    Widget& mOwner;
    int mArranged = 0;  // items whose place is known
    bool mFresh = true; // the next selection is reported, whatever it is
};
}
