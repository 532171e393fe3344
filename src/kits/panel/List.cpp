#include "kits/panel/List.h"
#include "kits/panel/Desktop.h"

namespace UI
{
Point ListItem::Offset() const
{
    list->list->Arrange();
    return {list->box.left + box.left, list->box.top + box.top - list->list->scroll};
}

List::List(Widget& owner, ListSetup setup) : ListSetup(std::move(setup)), mOwner(owner) {}

int List::Add(std::unique_ptr<ListItem> item)
{
    item->list = &mOwner;
    items.push_back(std::move(item));
    mOwner.Touch();
    return Count() - 1;
}

int List::AddText(const char* name, const LocString& text, uint64_t data)
{
    auto item = std::make_unique<ListItem>();
    item->name = name ? name : "";
    item->text = text;
    item->data = data;
    item->box.bottom = itemHeight;
    if (RenderProxy* proxy = Desktop::Instance().proxy; proxy && mOwner.style->text.wrap)
    {
        const float width = mOwner.box.Width() / float(columns) - 2 * mOwner.style->pad - BarWidth;
        const float scale = ScreenData::Of(*mOwner.screen).Scale();
        const Point size = proxy->MeasureText(mOwner.style->text, text.str(), std::max(width, 0.0f), scale);
        item->box.bottom = std::max(itemHeight, size.y); // a long text scrolls instead of being cut
    }
    return Add(std::move(item));
}

int List::AddRow(const char* templateName)
{
    if (templates.empty())
    {
        return ListBox::LBI_Null;
    }
    const std::string_view wanted = templateName ? templateName : "";
    auto found = std::find_if(templates.begin(), templates.end(),
                              [&](const RowTemplate& t) { return SameName(t.name, wanted); });
    const RowTemplate& chosen = found != templates.end() ? *found : templates.front();

    auto item = std::make_unique<ListItem>();
    item->name = wanted;
    item->row = chosen.row->Copy(*mOwner.screen, &mOwner);
    item->row->item = item.get();
    item->box.bottom = item->row->box.Height();
    return Add(std::move(item));
}

void List::Delete(int index)
{
    std::unique_ptr<ListItem> gone = std::move(items[index]);
    items.erase(items.begin() + index);
    mArranged = std::min(mArranged, index);
    if (selected == index)
    {
        selected = ListBox::LBI_Null;
        mFresh = true;
    }
    else if (selected > index)
    {
        --selected;
    }
    if (gone->row)
    {
        Desktop::Instance().Bury(std::move(gone->row));
    }
    SetScroll(scroll);
    mOwner.Touch();
}

void List::Clear()
{
    const auto gone = std::move(items);
    items.clear();
    mArranged = 0;
    selected = ListBox::LBI_Null;
    mFresh = true;
    scroll = 0;
    for (const auto& item : gone)
    {
        if (item->row)
        {
            Desktop::Instance().Bury(std::move(item->row));
        }
    }
    mOwner.Touch();
}

void List::Select(int index, bool byUser)
{
    if (index != ListBox::LBI_Null && !Has(index))
    {
        return;
    }
    const bool fresh = std::exchange(mFresh, false);
    const bool differs = index != selected || (fresh && index == ListBox::LBI_Null);
    if (!differs && index == ListBox::LBI_Null)
    {
        return;
    }
    selected = index;
    mOwner.Touch();

    Widget& owner = mOwner; // the handlers may delete this list
    owner.Fire(differs ? Event::SelChanged : Event::SelRepeated, {.index = index});
    if (byUser)
    {
        owner.Fire(differs ? Event::SelChangedByUser : Event::SelRepeatedByUser, {.index = index});
    }
}

void List::SetHeight(int index, float height)
{
    ListItem& item = *items[index];
    Arrange();
    if (!(height >= 0) || height == item.box.Height())
    {
        return;
    }
    item.box.bottom = item.box.top + height;
    if (item.row)
    {
        item.row->box.bottom = item.row->box.top + height;
    }
    mArranged = std::min(mArranged, index);
    SetScroll(scroll);
    mOwner.Touch();
}

void List::Arrange()
{
    if (mArranged >= Count())
    {
        return;
    }
    int i = mArranged - mArranged % columns; // lines are placed whole
    float top = 0;
    for (int above = std::max(i - columns, 0); above < i; ++above)
    {
        top = std::max(top, items[above]->box.bottom);
    }
    const float width = mOwner.box.Width() / float(columns);
    float bottom = top;
    for (; i < Count(); ++i)
    {
        const int column = i % columns;
        if (column == 0)
        {
            top = bottom;
        }
        Box& box = items[i]->box;
        const float left = width * float(column);
        box = {left, top, left + width, top + box.Height()};
        bottom = std::max(bottom, box.bottom);
    }
    mArranged = Count();
}

float List::ContentHeight()
{
    Arrange();
    float height = 0;
    for (int i = std::max(Count() - columns, 0); i < Count(); ++i)
    {
        height = std::max(height, items[i]->box.bottom);
    }
    return height;
}

float List::MaxScroll()
{
    const float beyond = ContentHeight() - mOwner.box.Height();
    return beyond > 0.0005f ? beyond : 0; // less than a pixel is rounding
}

void List::SetScroll(float to)
{
    const float limited = to > 0 ? std::min(to, MaxScroll()) : 0;
    if (limited == scroll)
    {
        return;
    }
    scroll = limited;
    mOwner.Touch();
}

void List::ScrollTo(int index)
{
    if (!Has(index))
    {
        return;
    }
    Arrange();
    const Box& box = items[index]->box;
    if (box.top < scroll)
    {
        SetScroll(box.top);
    }
    else if (box.bottom > scroll + mOwner.box.Height())
    {
        SetScroll(box.bottom - mOwner.box.Height());
    }
}

void List::Resized()
{
    mArranged = 0;
    SetScroll(scroll);
}

void List::FitBox()
{
    mOwner.box.bottom = mOwner.box.top + ContentHeight();
    RenderProxy* proxy = Desktop::Instance().proxy;
    if (mOwner.kind == Kind::TextList && proxy)
    {
        float widest = 0;
        for (const auto& item : items)
        {
            widest = std::max(widest, proxy
                                          ->MeasureTextLine(mOwner.style->text, item->text.str(),
                                                            ScreenData::Of(*mOwner.screen).Scale())
                                          .x);
        }
        mOwner.box.right = mOwner.box.left + widest + 2 * mOwner.style->pad;
    }
    Resized();
    mOwner.Touch();
}

int List::FirstBelow(float y)
{
    Arrange();
    const auto after = std::partition_point(items.begin(), items.end(),
                                            [y](const auto& item) { return item->box.top <= y; });
    return std::max(int(after - items.begin()) - 1, 0) / columns * columns;
}

int List::ItemAt(Point p)
{
    if (!mOwner.box.Contains(p))
    {
        return ListBox::LBI_Null;
    }
    const Point at{p.x - mOwner.box.left, p.y - mOwner.box.top + scroll};
    for (int i = FirstBelow(at.y); i < Count() && items[i]->box.top <= at.y; ++i)
    {
        if (items[i]->box.Contains(at))
        {
            return i;
        }
    }
    return ListBox::LBI_Null;
}

Box List::ThumbBox()
{
    const float range = MaxScroll();
    if (range <= 0)
    {
        return {};
    }
    const Box& box = mOwner.box;
    const float height =
        std::max(box.Height() * box.Height() / ContentHeight(), std::min(0.03f, box.Height()));
    const float top = box.top + (box.Height() - height) * scroll / range;
    return {box.right - BarWidth, top, box.right, top + height};
}
}
