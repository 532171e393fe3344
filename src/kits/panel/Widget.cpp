#include "kits/panel/Widget.h"
#include "kits/fault/Utf.h"
#include "kits/panel/Desktop.h"
#include "kits/panel/List.h"

#include "kits/calc/Text.h"

namespace UI
{
namespace
{
/// Unnamed groups reach as far as the parent, named ones as far as the screen or the row of a list.
std::vector<Widget*> RadioGroup(Widget& radio)
{
    std::vector<Widget*> group;
    auto add = [&](Widget& w) {
        if (w.kind == Kind::Radio && w.radioGroup == radio.radioGroup)
        {
            group.push_back(&w);
        }
    };
    if (!radio.radioGroup.empty())
    {
        Widget* top = &radio;
        while (top->parent && !top->item)
        {
            top = top->parent;
        }
        top->ForEach(add);
    }
    else if (radio.parent)
    {
        for (auto& sibling : radio.parent->children)
        {
            add(*sibling);
        }
    }
    std::stable_sort(group.begin(), group.end(), [](Widget* a, Widget* b) { return a->order < b->order; });
    return group;
}
}

bool SameName(std::string_view a, std::string_view b)
{
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) {
               return ToLowerAscii(x) == ToLowerAscii(y);
           });
}

int CutBetweenCharacters(const std::u16string& text, int at)
{
    at = std::clamp(at, 0, int(text.size()));
    const bool inside =
        at > 0 && at < int(text.size()) && (text[at] & 0xFC00) == 0xDC00 && (text[at - 1] & 0xFC00) == 0xD800;
    return inside ? at - 1 : at;
}

std::vector<std::pair<int, int>> FindLinks(const std::u16string& text)
{
    std::vector<std::pair<int, int>> links;
    const auto isSpace = [](char16_t c) { return c <= u' ' || c == 0x3000; };
    for (size_t at = 0; at < text.size();)
    {
        const size_t begin = at;
        while (at < text.size() && !isSpace(text[at]))
        {
            ++at;
        }
        std::u16string_view word(text.data() + begin, at - begin);
        while (!word.empty() && std::u16string_view(u".,;:!?)\"'").find(word.back()) != word.npos)
        {
            word.remove_suffix(1);
        }
        if (word.starts_with(u"http://") || word.starts_with(u"https://") || word.starts_with(u"www."))
        {
            links.emplace_back(begin, begin + word.size());
        }
        ++at;
    }
    return links;
}

Box Box::Cut(const Box& by) const
{
    return {std::max(left, by.left), std::max(top, by.top), std::min(right, by.right),
            std::min(bottom, by.bottom)};
}

Rect2f Box::ToRect() const
{
    const auto number = [](float v) { return std::isfinite(v) ? v : 0.0f; };
    const float l = number(left), t = number(top);
    return Rect2f(l, std::max(l, number(right)), t, std::max(t, number(bottom)));
}

Picture Picture::Named(const char* name)
{
    Picture picture;
    if (!name || !*name)
    {
        return picture;
    }
    picture.name = ArtPath(name);
    if (RenderProxy* proxy = Desktop::Instance().proxy)
    {
        picture.texture = proxy->GetTextureIfNamed(picture.name.c_str());
    }
    return picture;
}

void ProxyState::Detach()
{
    if (!widget)
    {
        return;
    }
    std::erase_if(widget->proxies, [this](const auto& other) { return other.get() == this; });
    widget = nullptr;
}

void ProxyState::SetHandler(Event event, Handler handler)
{
    std::erase_if(handlers, [event](const auto& entry) { return entry.first == event; });
    if (handler)
    {
        handlers.emplace_back(event, std::move(handler));
    }
}

Handler ProxyState::FindHandler(Event event) const
{
    for (const auto& [kind, handler] : handlers)
    {
        if (kind == event)
        {
            return handler;
        }
    }
    return {};
}

Widget::Widget(Screen& onScreen, Widget* inside, WidgetSetup setup)
    : WidgetSetup(std::move(setup)), screen(&onScreen), parent(inside)
{
    if (kind == Kind::Edit)
    {
        edit = std::make_unique<EditPart>();
    }
    if (kind == Kind::Movie)
    {
        movie = std::make_unique<MoviePart>();
    }
}

Widget::~Widget() = default;

std::unique_ptr<Widget> Widget::Copy(Screen& to, Widget* newParent) const
{
    auto copy = std::make_unique<Widget>(to, newParent, *this);
    if (edit)
    {
        *copy->edit = *edit;
    }
    if (list)
    {
        copy->list = std::make_unique<List>(*copy, *list);
    }
    for (const auto& child : children)
    {
        copy->children.push_back(child->Copy(to, copy.get()));
    }
    return copy;
}

void Widget::AddChild(std::unique_ptr<Widget> child)
{
    child->parent = this;
    children.push_back(std::move(child));
}

bool Widget::IsInside(const Widget& other) const
{
    for (const Widget* w = this; w; w = w->parent)
    {
        if (w == &other)
        {
            return true;
        }
    }
    return false;
}

bool Widget::IsSeen() const
{
    for (const Widget* w = this; w; w = w->parent)
    {
        if (!w->visible)
        {
            return false;
        }
    }
    return !dead && screen->IsActive() && !screen->IsHidden();
}

bool Widget::IsUsable() const
{
    for (const Widget* w = this; w; w = w->parent)
    {
        if (!w->enabled || (w->item && !w->item->enabled))
        {
            return false;
        }
    }
    return true;
}

bool Widget::Reacts() const
{
    switch (kind)
    {
    case Kind::Group:
    case Kind::Art:
    case Kind::Text:
    case Kind::Progress:
    case Kind::Movie:
        return solid;
    default:
        return true;
    }
}

Point Widget::Origin() const
{
    Point sum{0, 0};
    for (const Widget* w = this; w; w = w->parent)
    {
        if (w->item)
        {
            const Point offset = w->item->Offset();
            sum = {sum.x + offset.x, sum.y + offset.y};
        }
    }
    return sum;
}

void Widget::SetScreenBox(const Box& to)
{
    const Point origin = Origin();
    const Box target = to.Moved({-origin.x, -origin.y});
    const Point by{target.left - box.left, target.top - box.top};
    box = target;
    for (auto& child : children)
    {
        child->ForEach([by](Widget& w) { w.box = w.box.Moved(by); });
    }
    if (list)
    {
        list->Resized();
    }
    FitHeight();
    Touch();
}

void Widget::FitHeight()
{
    RenderProxy* proxy = Desktop::Instance().proxy;
    if (!autoSize || !proxy)
    {
        return;
    }
    if (box.Width() <= 0 && !text.empty()) // nothing to wrap into: it takes the width of its text
    {
        constexpr float slack = 0.003f; // so that rounding breaks no line in a small window either
        const float line = proxy->MeasureTextLine(style->text, text.str(), ScreenData::Of(*screen).Scale()).x;
        box.right += line - TextBox().Width() + slack;
    }
    UITextStyle wrapped = style->text;
    wrapped.wrap = true;
    const float width = std::max(TextBox().Width(), 0.0f);
    box.bottom = box.top + proxy->MeasureText(wrapped, text.str(), width, ScreenData::Of(*screen).Scale()).y;
}

void Widget::Touch()
{
    ScreenData::Of(*screen).stale = true;
}

bool Widget::HasHandler(Event event) const
{
    return std::any_of(proxies.begin(), proxies.end(),
                       [event](const auto& proxy) { return bool(proxy->FindHandler(event)); });
}

bool Widget::Fire(Event event, const EventArgs& arguments)
{
    if (!HasHandler(event))
    {
        return false;
    }
    bool answer = false;
    const auto bound = proxies; // handlers may bind, unbind and destroy
    for (const auto& proxy : bound)
    {
        if (proxy->widget == this && proxy->owner)
        {
            answer |= CallCopy(proxy->FindHandler(event), proxy->owner, arguments);
        }
    }
    return answer;
}

void Widget::SetVisible(bool on)
{
    if (visible == on)
    {
        return;
    }
    visible = on;
    Touch();
    InputRouter& input = Desktop::Instance().input;
    if (!on && input.Captured() && input.Captured()->IsInside(*this))
    {
        input.StopCapture();
    }
}

void Widget::SetEnabled(bool on)
{
    if (enabled == on)
    {
        return;
    }
    enabled = on;
    Touch();
    InputRouter& input = Desktop::Instance().input;
    if (!on && input.Captured() && input.Captured()->IsInside(*this))
    {
        input.StopCapture();
    }
}

void Widget::SetText(const LocString& to)
{
    if (text == to)
    {
        return;
    }
    text = to;
    FitHeight();
    Touch();
}

void Widget::BeginChecked(bool on)
{
    if (kind == Kind::Radio && on)
    {
        for (Widget* other : RadioGroup(*this))
        {
            other->checked = false;
        }
    }
    checked = on;
}

void Widget::SetChecked(bool on, bool byUser)
{
    if (checked == on)
    {
        return;
    }
    std::vector<Widget*> changed;
    if (kind == Kind::Radio && on)
    {
        for (Widget* other : RadioGroup(*this))
        {
            if (other != this && other->checked)
            {
                changed.push_back(other);
            }
        }
    }
    for (Widget* other : changed)
    {
        other->checked = false;
    }
    checked = on;
    Touch();

    for (Widget* other : changed)
    {
        if (!other->dead)
        {
            other->Fire(Event::Checked, {.flag = false});
        }
    }
    Fire(Event::Checked, {.flag = on});
    if (byUser)
    {
        Fire(Event::CheckedByUser, {.flag = on});
    }
}

LocString Widget::Property(const char* wanted) const
{
    for (const auto& [key, value] : properties)
    {
        if (key == wanted)
        {
            return value;
        }
    }
    return {};
}

void Widget::SetProperty(const char* key, const LocString& value)
{
    for (auto& entry : properties)
    {
        if (entry.first == key)
        {
            entry.second = value;
            return;
        }
    }
    properties.emplace_back(key, value);
}

void Widget::SetTooltip(const char* widget, const LocString& value)
{
    tooltipWidget = widget ? widget : "";
    SetProperty("TooltipLabel", value);
}

void Widget::SetEditText(std::u16string to, bool byUser, int caret)
{
    if (edit->maxCharacters > 0)
    {
        to.resize(CutBetweenCharacters(to, edit->maxCharacters));
    }
    edit->caret = CutBetweenCharacters(to, caret);
    Touch();
    if (to == edit->text)
    {
        return;
    }
    edit->text = std::move(to);
    Fire(Event::TextChanged, {.flag = byUser, .text = edit->text});
}

std::u16string Widget::ShownEditText() const
{
    return edit->masked ? std::u16string(edit->text.size(), u'*') : edit->text;
}
}
