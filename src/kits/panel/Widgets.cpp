#include "kits/panel/Widgets.h"
#include "kits/panel/Desktop.h"
#include "kits/panel/List.h"

namespace UI
{
namespace
{
constexpr uint32_t AnyKind = KindBits(Kind::Count) - 1;
constexpr uint32_t ListKinds = KindBits(Kind::TextList, Kind::RowList);
constexpr uint32_t TextKinds =
    KindBits(Kind::Text, Kind::LinkText, Kind::Button, Kind::Check, Kind::Radio, Kind::Group, Kind::Art);

InputRouter& Input()
{
    return Desktop::Instance().input;
}
}

// Binding

std::shared_ptr<ProxyState> ProxyState::Of(const WidgetProxy& proxy)
{
    proxy.State();
    return proxy.mState;
}

bool ProxyState::Accepts(const WidgetProxy& proxy, const Widget& widget)
{
    return (proxy.mKinds & KindBits(widget.kind)) != 0;
}

WidgetProxy::WidgetProxy() : mKinds(AnyKind) {}

WidgetProxy::WidgetProxy(const char* screen, const char* widget) : WidgetProxy(AnyKind, screen, widget) {}

WidgetProxy::WidgetProxy(uint32_t kinds, const char* screen, const char* widget) : mKinds(kinds)
{
    if (screen || widget)
    {
        Bind(screen, widget);
    }
}

WidgetProxy::~WidgetProxy()
{
    Unbind();
    if (mState)
    {
        mState->owner = nullptr;
    }
}

WidgetProxy::WidgetProxy(WidgetProxy&& other) noexcept : mKinds(other.mKinds), mState(std::move(other.mState))
{
    if (mState)
    {
        mState->owner = this;
    }
}

WidgetProxy& WidgetProxy::operator=(WidgetProxy&& other) noexcept
{
    if (this == &other)
    {
        return *this;
    }
    Unbind();
    if (mState)
    {
        mState->owner = nullptr;
    }
    mState = std::move(other.mState);
    if (mState)
    {
        mState->owner = this;
    }
    return *this;
}

ProxyState& WidgetProxy::State() const
{
    if (!mState)
    {
        mState = std::make_shared<ProxyState>();
        mState->owner = const_cast<WidgetProxy*>(this);
    }
    return *mState;
}

Widget* WidgetProxy::Target() const
{
    return mState ? mState->widget : nullptr;
}

bool WidgetProxy::Bind(const char* screenName, const char* widgetName)
{
    Unbind();
    ProxyState& state = State();
    state.screenName = screenName ? screenName : "";
    state.widgetName = widgetName ? widgetName : "";
    const Screen* screen = Desktop::Instance().Find(state.screenName);
    Widget* widget = screen ? ScreenData::Of(*screen).Find(state.widgetName) : nullptr;
    if (widget && ProxyState::Accepts(*this, *widget))
    {
        state.Attach(*widget);
    }
    else
    {
        Desktop::Instance().ReportMissing(state.screenName, state.widgetName);
    }
    return IsBound();
}

void WidgetProxy::Unbind()
{
    if (!mState)
    {
        return;
    }
    mState->Detach();
    if (mState->comboList)
    {
        mState->comboList->Unbind();
    }
}

void ProxyState::Attach(Widget& to)
{
    Detach();
    widget = &to;
    to.proxies.push_back(Of(*owner));
    if (comboList)
    {
        Of(*comboList)->Attach(*to.ComboList());
    }

    // what was set before is how the widget begins, not a change to report
    const Waiting set = std::exchange(waiting, {});
    if (set.text && to.edit)
    {
        to.edit->text = set.text->str().substr(
            0, to.edit->maxCharacters > 0 ? CutBetweenCharacters(set.text->str(), to.edit->maxCharacters)
                                          : std::u16string::npos);
    }
    else if (set.text)
    {
        to.SetText(*set.text);
    }
    if (set.picture)
    {
        to.picture = *set.picture;
        to.pictureCleared = set.picture->name.empty();
    }
    if (set.pressedPicture)
    {
        to.pressedPicture = *set.pressedPicture;
    }
    if (set.visible)
    {
        to.SetVisible(*set.visible);
    }
    if (set.enabled)
    {
        to.SetEnabled(*set.enabled);
    }
    if (set.colour)
    {
        to.textColour = *set.colour;
    }
    if (set.checked)
    {
        to.BeginChecked(*set.checked);
    }
    to.Touch();
}

bool WidgetProxy::IsBound() const
{
    return Target() != nullptr;
}

const char* WidgetProxy::GetWidgetName() const
{
    return State().widgetName.c_str();
}

const char* WidgetProxy::GetScreenName() const
{
    return State().screenName.c_str();
}

// What all widgets have

void WidgetProxy::SetVisible(bool on)
{
    if (Widget* w = Target())
    {
        w->SetVisible(on);
    }
    else
    {
        State().waiting.visible = on;
    }
}

bool WidgetProxy::IsVisible() const
{
    return Target() && Target()->visible;
}

void WidgetProxy::Show()
{
    SetVisible(true);
}

void WidgetProxy::Hide()
{
    SetVisible(false);
}

void WidgetProxy::SetEnabled(bool on)
{
    if (Widget* w = Target())
    {
        w->SetEnabled(on);
    }
    else
    {
        State().waiting.enabled = on;
    }
}

bool WidgetProxy::IsEnabled() const
{
    return Target() && Target()->enabled;
}

void WidgetProxy::Enable()
{
    SetEnabled(true);
}

void WidgetProxy::Disable()
{
    SetEnabled(false);
}

Rect2f WidgetProxy::GetRect() const
{
    return Target() ? Target()->ScreenBox().ToRect() : Rect2f(0, 0, 0, 0);
}

void WidgetProxy::SetRect(const Rect2f& rect)
{
    if (Widget* w = Target())
    {
        w->SetScreenBox(Box::From(Box::From(rect).ToRect()));
    }
}

Point WidgetProxy::GetPosition() const
{
    const Rect2f rect = GetRect();
    return {rect.xmin, rect.ymin};
}

void WidgetProxy::SetPosition(float x, float y)
{
    if (Widget* w = Target(); w && std::isfinite(x) && std::isfinite(y))
    {
        w->SetScreenBox({x, y, x + w->box.Width(), y + w->box.Height()});
    }
}

void WidgetProxy::SetPosition(Point to)
{
    SetPosition(to.x, to.y);
}

Point WidgetProxy::ConvertToWidgetCoords(float x, float y) const
{
    const Widget* w = Target();
    if (!w || w->box.IsEmpty())
    {
        return {0, 0};
    }
    const Point at = w->screen->WindowToScreen(x, y);
    const Box box = w->ScreenBox();
    return {(at.x - box.left) / box.Width(), (at.y - box.top) / box.Height()};
}

void WidgetProxy::SetTexture(const char* texture, const char* pressedTexture, bool show)
{
    Picture picture = Picture::Named(texture);
    Picture pressed = Picture::Named(pressedTexture);
    Widget* w = Target();
    if (!w)
    {
        State().waiting.picture = std::move(picture);
        State().waiting.pressedPicture = std::move(pressed);
        return;
    }
    w->pressedPicture = std::move(pressed);
    if (show)
    {
        w->pictureCleared = picture.name.empty();
        w->picture = std::move(picture);
    }
    w->Touch();
}

void WidgetProxy::SetActiveTexture(const char* texture)
{
    Picture picture = Picture::Named(texture);
    Widget* w = Target();
    if (!w)
    {
        State().waiting.picture = std::move(picture);
        return;
    }
    w->pictureCleared = picture.name.empty();
    w->picture = std::move(picture);
    w->Touch();
}

void WidgetProxy::SetTextColour(PackedColour colour)
{
    if (Widget* w = Target())
    {
        w->textColour = colour;
        w->Touch();
    }
    else
    {
        State().waiting.colour = colour;
    }
}

PackedColour WidgetProxy::GetTextColour() const
{
    const Widget* w = Target();
    return w ? w->textColour.value_or(w->style->looks[Style::Normal].text.value_or(0xFFFFFFFF)) : 0;
}

void WidgetProxy::SetTextProperty(const char* property, const LocString& text)
{
    if (Widget* w = Target(); w && property)
    {
        w->SetProperty(property, text);
    }
}

void WidgetProxy::SetTooltipText(const char* tooltipWidget, const LocString& text)
{
    if (Widget* w = Target())
    {
        w->SetTooltip(tooltipWidget, text);
    }
}

void WidgetProxy::SetCustomData(uint32_t data)
{
    if (Widget* w = Target())
    {
        w->customData = data;
    }
}

uint32_t WidgetProxy::GetCustomData() const
{
    return Target() ? Target()->customData : 0;
}

void WidgetProxy::SetCustomData(const char* property, const LocString& text)
{
    SetTextProperty(property, text);
}

// Labels and buttons

TextLabel::TextLabel() : TextLabel(TextKinds, nullptr, nullptr) {}
TextLabel::TextLabel(const char* screen, const char* widget) : TextLabel(TextKinds, screen, widget) {}

void TextLabel::SetText(const LocString& text)
{
    if (Widget* w = Target())
    {
        w->SetText(text);
    }
    else
    {
        State().waiting.text = text;
    }
}

LocString TextLabel::GetText() const
{
    return Target() ? Target()->text : LocString();
}

void TextLabel::SetAutoSize(bool on)
{
    Widget* w = Target();
    if (!w)
    {
        return;
    }
    w->autoSize = on;
    w->FitHeight();
    w->Touch();
}

AttributedTextLabel::AttributedTextLabel() : AttributedTextLabel(nullptr, nullptr) {}
AttributedTextLabel::AttributedTextLabel(const char* screen, const char* widget)
    : TextLabel(KindBits(Kind::LinkText, Kind::Text), screen, widget)
{}

void AttributedTextLabel::SetLinkColour(PackedColour colour)
{
    if (Widget* w = Target())
    {
        w->linkColour = colour;
        w->Touch();
    }
}

void AttributedTextLabel::BindTextClicked(std::function<void(AttributedTextLabel*, const std::u16string&)> f)
{
    State().SetHandler(
        Event::LinkClicked, !f ? Handler() : [f = std::move(f)](WidgetProxy* proxy, const EventArgs& a) {
            f(static_cast<AttributedTextLabel*>(proxy), a.text);
            return true;
        });
}

namespace
{
/// Handlers of the three common shapes; an empty function clears.
template<class P> Handler Plain(std::function<void(P*)> f)
{
    if (!f)
    {
        return {};
    }
    return [f = std::move(f)](WidgetProxy* proxy, const EventArgs&) {
        f(static_cast<P*>(proxy));
        return true;
    };
}

template<class P> Handler WithFlag(std::function<void(P*, bool)> f)
{
    if (!f)
    {
        return {};
    }
    return [f = std::move(f)](WidgetProxy* proxy, const EventArgs& a) {
        f(static_cast<P*>(proxy), a.flag);
        return true;
    };
}

Handler WithIndex(ListBox::F f)
{
    if (!f)
    {
        return {};
    }
    return [f = std::move(f)](WidgetProxy* proxy, const EventArgs& a) {
        f(static_cast<ListBox*>(proxy), a.index);
        return true;
    };
}
}

Button::Button() : Button(nullptr, nullptr) {}
Button::Button(const char* screen, const char* widget) : TextLabel(KindBits(Kind::Button), screen, widget) {}

void Button::BindButtonClicked(F f)
{
    State().SetHandler(Event::Clicked, Plain<Button>(std::move(f)));
}

void Button::BindButtonAlternateClicked(F f)
{
    State().SetHandler(Event::AlternateClicked, Plain<Button>(std::move(f)));
}

void Button::BindButtonDoubleClickedMouse(F f)
{
    State().SetHandler(Event::DoubleClicked, Plain<Button>(std::move(f)));
}

CheckButton::CheckButton() : CheckButton(nullptr, nullptr) {}
CheckButton::CheckButton(const char* screen, const char* widget)
    : TextLabel(KindBits(Kind::Check), screen, widget)
{}

void CheckButton::SetChecked(bool on)
{
    if (Widget* w = Target())
    {
        w->SetChecked(on, false);
    }
    else
    {
        State().waiting.checked = on;
    }
}

bool CheckButton::GetChecked() const
{
    return Target() && Target()->checked;
}

bool CheckButton::IsChecked() const
{
    return GetChecked();
}

void CheckButton::BindCheckButtonClicked(F f)
{
    State().SetHandler(Event::Checked, WithFlag<CheckButton>(std::move(f)));
}

void CheckButton::BindCheckButtonClickedByUser(F f)
{
    State().SetHandler(Event::CheckedByUser, WithFlag<CheckButton>(std::move(f)));
}

RadioButton::RadioButton() : RadioButton(nullptr, nullptr) {}
RadioButton::RadioButton(const char* screen, const char* widget)
    : TextLabel(KindBits(Kind::Radio), screen, widget)
{}

void RadioButton::SetChecked(bool on)
{
    if (Widget* w = Target())
    {
        w->SetChecked(on, false);
    }
    else
    {
        State().waiting.checked = on;
    }
}

bool RadioButton::GetChecked() const
{
    return Target() && Target()->checked;
}

bool RadioButton::IsChecked() const
{
    return GetChecked();
}

void RadioButton::BindRadioButtonClicked(F f)
{
    State().SetHandler(Event::Checked, WithFlag<RadioButton>(std::move(f)));
}

void RadioButton::BindRadioButtonClickedByUser(F f)
{
    State().SetHandler(Event::CheckedByUser, WithFlag<RadioButton>(std::move(f)));
}

// Edit fields

EditText::EditText() : EditText(nullptr, nullptr) {}
EditText::EditText(const char* screen, const char* widget) : WidgetProxy(KindBits(Kind::Edit), screen, widget)
{}

void EditText::SetText(const LocString& text)
{
    if (Widget* w = Target())
    {
        w->SetEditText(text.str(), false, int(text.size()));
    }
    else
    {
        State().waiting.text = text;
    }
}

std::u16string EditText::GetText() const
{
    return Target() ? Target()->edit->text : std::u16string();
}

void EditText::StartCapturing()
{
    if (Widget* w = Target())
    {
        Input().StartCapture(*w);
    }
}

void EditText::StopCapturing(bool)
{
    if (IsCapturing())
    {
        Input().StopCapture();
    }
}

bool EditText::IsCapturing() const
{
    return Target() && Input().Captured() == Target();
}

void EditText::SetMaxCharacters(int count)
{
    Widget* w = Target();
    if (!w)
    {
        return;
    }
    EditPart& edit = *w->edit;
    edit.maxCharacters = std::max(count, 0);
    if (edit.maxCharacters > 0)
    {
        edit.text.resize(CutBetweenCharacters(edit.text, edit.maxCharacters));
    }
    edit.caret = std::min(edit.caret, int(edit.text.size()));
    w->Touch();
}

int EditText::GetMaxCharacters() const
{
    return Target() ? Target()->edit->maxCharacters : 0;
}

void EditText::SetIMEEnabled(bool on)
{
    if (Widget* w = Target())
    {
        w->edit->ime = on;
    }
}

void EditText::MoveCaretToEnd()
{
    if (Widget* w = Target())
    {
        w->edit->caret = int(w->edit->text.size());
        w->Touch();
    }
}

int EditText::GetCaret() const
{
    return Target() ? Target()->edit->caret : 0;
}

void EditText::BindEditTextChanged(ChangedFn f)
{
    State().SetHandler(
        Event::TextChanged, !f ? Handler() : [f = std::move(f)](WidgetProxy* proxy, const EventArgs& a) {
            f(static_cast<EditText*>(proxy), a.text, a.flag);
            return true;
        });
}

void EditText::BindTextChanged(ChangedFn f)
{
    BindEditTextChanged(std::move(f));
}

void EditText::BindEditTextComplete(CompleteFn f)
{
    State().SetHandler(
        Event::TextComplete, !f ? Handler() : [f = std::move(f)](WidgetProxy* proxy, const EventArgs& a) {
            f(static_cast<EditText*>(proxy), a.flag, a.text);
            return true;
        });
}

void EditText::BindEditTextTabbed(TabbedFn f)
{
    State().SetHandler(Event::Tabbed, WithFlag<EditText>(std::move(f)));
}

void EditText::BindTab(TabbedFn f)
{
    BindEditTextTabbed(std::move(f));
}

void EditText::BindEditTextBeginCapture(BeginFn f)
{
    State().SetHandler(Event::BeginCapture, Plain<EditText>(std::move(f)));
}

void EditText::BindBeginCapture(BeginFn f)
{
    BindEditTextBeginCapture(std::move(f));
}

// Bars, movies, custom widgets

ProgressBar::ProgressBar() : ProgressBar(nullptr, nullptr) {}
ProgressBar::ProgressBar(const char* screen, const char* widget)
    : WidgetProxy(KindBits(Kind::Progress), screen, widget)
{}

void ProgressBar::SetRange(float low, float high)
{
    Widget* w = Target();
    if (!w || !std::isfinite(low) || !std::isfinite(high))
    {
        return;
    }
    w->low = std::min(low, high);
    w->high = std::max(low, high);
    SetProgress(w->progress);
}

void ProgressBar::SetProgress(float value)
{
    Widget* w = Target();
    if (!w)
    {
        return;
    }
    const float limited = value > w->low ? std::min(value, w->high) : w->low; // not a number: empty
    if (limited != w->progress)
    {
        w->Touch();
    }
    w->progress = limited;
}

void ProgressBar::SetValue(float value)
{
    SetProgress(value);
}

void ProgressBar::SetProgressColour(PackedColour colour)
{
    SetTextColour(colour);
}

MovieWidget::MovieWidget() : MovieWidget(nullptr, nullptr) {}
MovieWidget::MovieWidget(const char* screen, const char* widget)
    : WidgetProxy(KindBits(Kind::Movie), screen, widget)
{}

bool MovieWidget::Start(const char* name, float)
{
    Widget* w = Target();
    return w && name && *name && Desktop::Instance().StartMovie(*w, name);
}

void MovieWidget::Stop(bool report)
{
    Widget* w = Target();
    if (w && Desktop::Instance().StopMovie(*w) && report)
    {
        w->Fire(Event::MovieStopped);
    }
}

float MovieWidget::GetTime() const
{
    return IsPlaying() ? Target()->movie->movie->GetTime() : 0;
}

bool MovieWidget::IsPlaying() const
{
    return Target() && Target()->movie->movie;
}

void MovieWidget::BindMovieStopped(std::function<void()> f)
{
    State().SetHandler(
        Event::MovieStopped, !f ? Handler() : [f = std::move(f)](WidgetProxy*, const EventArgs&) {
            f();
            return true;
        });
}

CustomWidget::CustomWidget() : CustomWidget(nullptr, nullptr) {}
CustomWidget::CustomWidget(const char* screen, const char* widget)
    : WidgetProxy(KindBits(Kind::Custom), screen, widget)
{}

void CustomWidget::BindInput(std::function<bool(CustomWidget*, const Plat::InputEvent&)> f)
{
    State().SetHandler(
        Event::Input, !f ? Handler() : [f = std::move(f)](WidgetProxy* proxy, const EventArgs& a) {
            return f(static_cast<CustomWidget*>(proxy), *a.input);
        });
}

void CustomWidget::RequestMouseLock()
{
    if (Widget* w = Target())
    {
        Input().Lock(*w);
    }
}

void CustomWidget::ReleaseMouseLock()
{
    if (Widget* w = Target())
    {
        Input().Unlock(*w);
    }
}

void CustomWidget::BindDraw(std::function<void(CustomWidget*, RenderProxy&)> f)
{
    State().SetHandler(
        Event::Draw, !f ? Handler() : [f = std::move(f)](WidgetProxy* proxy, const EventArgs& a) {
            f(static_cast<CustomWidget*>(proxy), *a.proxy);
            return true;
        });
}

// Lists

ListBox::ListBox() : ListBox(nullptr, nullptr) {}
ListBox::ListBox(const char* screen, const char* widget) : WidgetProxy(ListKinds, screen, widget) {}

ListItem* ListBox::Item(int index) const
{
    const Widget* w = Target();
    return w && w->list->Has(index) ? w->list->items[index].get() : nullptr;
}

int ListBox::GetItemCount() const
{
    return Target() ? Target()->list->Count() : 0;
}

int ListBox::GetCount() const
{
    return GetItemCount();
}

bool ListBox::DeleteItem(int index)
{
    if (!Item(index))
    {
        return false;
    }
    Target()->list->Delete(index);
    return true;
}

void ListBox::DeleteAllItems()
{
    if (Widget* w = Target())
    {
        w->list->Clear();
    }
}

void ListBox::SelectItem(int index)
{
    if (Widget* w = Target())
    {
        w->list->Select(index, false);
    }
}

int ListBox::GetSelectedIndex() const
{
    return Target() ? Target()->list->selected : LBI_Null;
}

uint64_t ListBox::GetItemData(int index) const
{
    const ListItem* item = Item(index);
    return item ? item->data : NULLITEMDATA;
}

void ListBox::SetItemData(int index, uint64_t data)
{
    if (ListItem* item = Item(index))
    {
        item->data = data;
    }
}

int ListBox::FindItemData(uint64_t data) const
{
    for (int i = 0; i < GetItemCount(); ++i)
    {
        if (Item(i)->data == data)
        {
            return i;
        }
    }
    return LBI_Null;
}

int ListBox::FindItemByData(uint64_t data) const
{
    return FindItemData(data);
}

const char* ListBox::GetItemName(int index) const
{
    const ListItem* item = Item(index);
    return item ? item->name.c_str() : "";
}

void ListBox::SetItemEnabled(int index, bool on)
{
    if (ListItem* item = Item(index))
    {
        item->enabled = on;
        Target()->Touch();
    }
}

void ListBox::EnableItem(int index, bool on)
{
    SetItemEnabled(index, on);
}

bool ListBox::IsItemEnabled(int index) const
{
    const ListItem* item = Item(index);
    return item && item->enabled;
}

void ListBox::SetItemTooltip(int index, const char* tooltipWidget, const LocString& text)
{
    if (ListItem* item = Item(index))
    {
        item->tooltipWidget = tooltipWidget ? tooltipWidget : "";
        item->tooltip = text;
    }
}

Rect2f ListBox::GetItemRect(int index) const
{
    const ListItem* item = Item(index);
    if (!item)
    {
        return Rect2f(0, 0, 0, 0);
    }
    const Point row = item->Offset(), origin = Target()->Origin();
    return Box{0, 0, item->box.Width(), item->box.Height()}
        .Moved({row.x + origin.x, row.y + origin.y})
        .ToRect();
}

void ListBox::SetItemRect(int index, const Rect2f& rect)
{
    SetItemHeight(index, rect.ymax - rect.ymin);
}

float ListBox::GetItemHeight(int index) const
{
    const ListItem* item = Item(index);
    return item ? item->box.Height() : 0;
}

void ListBox::SetItemHeight(int index, float height)
{
    if (Item(index))
    {
        Target()->list->SetHeight(index, height);
    }
}

void ListBox::ResizeListBox()
{
    if (Widget* w = Target())
    {
        w->list->FitBox();
    }
}

float ListBox::GetScrollPos() const
{
    return Target() ? Target()->list->scroll : 0;
}

void ListBox::SetScrollPos(float to)
{
    if (Widget* w = Target())
    {
        w->list->SetScroll(to);
    }
}

Point ListBox::GetScrollRange() const
{
    return {0, Target() ? Target()->list->MaxScroll() : 0};
}

void ListBox::ScrollToEnd()
{
    SetScrollPos(GetScrollRange().y);
}

void ListBox::ScrollToTop()
{
    SetScrollPos(0);
}

void ListBox::BindListBoxSelChanged(F f)
{
    State().SetHandler(Event::SelChanged, WithIndex(std::move(f)));
}

void ListBox::BindListBoxSelChangedRepeat(F f)
{
    State().SetHandler(Event::SelRepeated, WithIndex(std::move(f)));
}

void ListBox::BindListBoxSelChgdByUser(F f)
{
    State().SetHandler(Event::SelChangedByUser, WithIndex(std::move(f)));
}

void ListBox::BindListBoxSelChangedRepeatByUser(F f)
{
    State().SetHandler(Event::SelRepeatedByUser, WithIndex(std::move(f)));
}

void ListBox::BindListBoxItemActivated(F f)
{
    State().SetHandler(Event::ItemActivated, WithIndex(std::move(f)));
}

TextListBox::TextListBox() : TextListBox(nullptr, nullptr) {}
TextListBox::TextListBox(const char* screen, const char* widget)
    : ListBox(KindBits(Kind::TextList), screen, widget)
{}

int TextListBox::AddItem(const char* name, const LocString& text, uint64_t data, bool)
{
    return Target() ? Target()->list->AddText(name, text, data) : LBI_Null;
}

void TextListBox::SetItemText(int index, const LocString& text)
{
    if (ListItem* item = Item(index))
    {
        item->text = text;
        Target()->Touch();
    }
}

LocString TextListBox::GetItemText(int index) const
{
    const ListItem* item = Item(index);
    return item ? item->text : LocString();
}

struct CustomListBoxItem::Registered
{
    std::string child;
    std::weak_ptr<ProxyState> proxy; // which may go before the item does
};

CustomListBoxItem::CustomListBoxItem() = default;
CustomListBoxItem::CustomListBoxItem(CustomListBoxItem&&) noexcept = default;
CustomListBoxItem& CustomListBoxItem::operator=(CustomListBoxItem&&) noexcept = default;

CustomListBoxItem::~CustomListBoxItem()
{
    Unbind();
}

void CustomListBoxItem::RegisterProxy(WidgetProxy& proxy, const char* child)
{
    mProxies.push_back({child ? child : "", ProxyState::Of(proxy)});
}

void CustomListBoxItem::RegisterProxy(const char* child, WidgetProxy& proxy)
{
    RegisterProxy(proxy, child);
}

void CustomListBoxItem::Unbind()
{
    for (const Registered& registered : mProxies)
    {
        if (const auto proxy = registered.proxy.lock(); proxy && proxy->owner)
        {
            proxy->owner->Unbind();
        }
    }
}

CustomListBox::CustomListBox() : CustomListBox(nullptr, nullptr) {}
CustomListBox::CustomListBox(const char* screen, const char* widget)
    : ListBox(KindBits(Kind::RowList), screen, widget)
{}

int CustomListBox::AddItem(const char* templateName, bool)
{
    return Target() ? Target()->list->AddRow(templateName) : LBI_Null;
}

bool CustomListBox::BindCustomItem(int row, CustomListBoxItem& item)
{
    item.Unbind();
    const ListItem* target = Item(row);
    if (!target)
    {
        return false;
    }
    for (const CustomListBoxItem::Registered& registered : item.mProxies)
    {
        const auto proxy = registered.proxy.lock();
        if (!proxy || !proxy->owner)
        {
            continue;
        }
        Widget* found = nullptr;
        target->row->ForEach([&](Widget& w) {
            if (SameName(w.name, registered.child) && &w != target->row.get() &&
                (!found || w.order < found->order))
            {
                found = &w;
            }
        });
        proxy->screenName = ScreenData::Of(*Target()->screen).name;
        proxy->widgetName = registered.child;
        if (found && ProxyState::Accepts(*proxy->owner, *found))
        {
            proxy->Attach(*found);
        }
        else
        {
            Desktop::Instance().ReportMissing(proxy->screenName, proxy->widgetName);
        }
    }
    return true;
}

bool CustomListBox::BindCustomItem(CustomListBoxItem& item, int row)
{
    return BindCustomItem(row, item);
}

// Combo boxes

namespace
{
/// The proxy of the combo's list is made on the first question and follows the combo's binding from then on.
template<class L> L* ComboListOf(ProxyState& state)
{
    if (!state.comboList)
    {
        state.comboList = std::make_unique<L>();
        ProxyState& list = *ProxyState::Of(*state.comboList);
        list.screenName = state.screenName;
        list.widgetName = state.widgetName;
        if (state.widget)
        {
            list.Attach(*state.widget->ComboList());
        }
    }
    return static_cast<L*>(state.comboList.get());
}
}

TextComboBox::TextComboBox() : TextComboBox(nullptr, nullptr) {}
TextComboBox::TextComboBox(const char* screen, const char* widget)
    : WidgetProxy(KindBits(Kind::TextCombo), screen, widget)
{}

TextListBox* TextComboBox::GetTextListBox()
{
    return ComboListOf<TextListBox>(State());
}

bool TextComboBox::IsExpanded() const
{
    return Target() && Input().Combo() == Target();
}

void TextComboBox::Collapse()
{
    if (IsExpanded())
    {
        Input().CloseCombo();
    }
}

CustomComboBox::CustomComboBox() : CustomComboBox(nullptr, nullptr) {}
CustomComboBox::CustomComboBox(const char* screen, const char* widget)
    : WidgetProxy(KindBits(Kind::RowCombo), screen, widget)
{}

CustomListBox* CustomComboBox::GetCustomListBox()
{
    return ComboListOf<CustomListBox>(State());
}

bool CustomComboBox::IsExpanded() const
{
    return Target() && Input().Combo() == Target();
}

void CustomComboBox::Collapse()
{
    if (IsExpanded())
    {
        Input().CloseCombo();
    }
}
}
