/*
 * Sends the program's input events first to the bound handlers of order 1, then to the widgets,
 * then to the handlers of order 0, and reports whether any of them took the event. Mouse events go
 * to a locked widget, an open combo list and then the screens from the top down; keys go to the
 * open list, the edit that holds the keyboard, then the screens. The widgets under the pointer,
 * pressed, locked, captured and opened are kept as plain pointers, so Forget has to run for a
 * widget before it goes away. Callbacks may hide screens, rebind handlers or move the capture,
 * which is why state is checked again after they run. Update is meant for each frame: it refreshes
 * the widget under the pointer and blinks the caret.
 */
#include "kits/panel/InputRouter.h"
#include "kits/fault/Utf.h"
#include "kits/host/Ime.h"
#include "kits/host/System.h"
#include "kits/host/Time.h"
#include "kits/panel/Desktop.h"
#include "kits/panel/List.h"

namespace UI
{
using Plat::InputEvent;

namespace
{
constexpr uint32_t DoubleClickTime = 300; // milliseconds
// How far a list scrolls for one notch of the wheel.
constexpr float WheelStep = 0.06f;        // screen units

// Buttons are told from keyboard keys by a range check, so the mouse and wheel keys must stay
// together in the enumeration, from Key_MouseLeft to Key_WheelRight.
bool IsMouse(const InputEvent& event)
{
    const bool button = event.type == InputEvent::Press || event.type == InputEvent::Release;
    return event.type == InputEvent::Move || event.type == InputEvent::Wheel ||
           (button && event.key >= Plat::Key_MouseLeft && event.key <= Plat::Key_WheelRight);
}

/// Notches away from the player are above 0.
float WheelSteps(const InputEvent& event)
{
    // Sideways notches count as 0 steps, so they scroll nothing.
    const bool sideways = event.key == Plat::Key_WheelLeft || event.key == Plat::Key_WheelRight;
    return event.type == InputEvent::Wheel && !sideways ? event.wheel : 0;
}

// Asked again after a screen's callback has run, since that may hide or deactivate the screen.
bool Takes(const Screen& screen)
{
    return screen.IsActive() && !screen.IsHidden();
}

/// The screens as they lie now, the topmost first. Callbacks may change the order meanwhile.
std::vector<Screen*> FromTheTop()
{
    const auto& active = Desktop::Instance().active;
    return {active.rbegin(), active.rend()};
}

// The screen manager is asked by name, not by pointer.
bool IsBelowModal(const Screen& screen)
{
    return ScreenManager::i()->IsCovered(screen.GetName());
}

/// The link of a text at p, or an empty range.
std::pair<int, int> LinkAt(const Widget& w, Point p)
{
    RenderProxy* const proxy = Desktop::Instance().proxy;
    // Without a proxy text cannot be measured, so no link is found then.
    const auto links = proxy ? FindLinks(w.text.str()) : std::vector<std::pair<int, int>>();
    if (links.empty() || !w.box.Contains(p))
    {
        return {0, 0};
    }
    const float scale = ScreenData::Of(*w.screen).Scale();
    const Rect2f box = w.TextBox().ToRect();
    const std::u16string& text = w.text.str();
    // Asks first whether p lies on the text at all; only then is the character index at p of use.
    if (!proxy->HitTestTextRange(text, 0, int(text.size()), box, box, p, w.style->text, scale))
    {
        return {0, 0};
    }
    const int at = proxy->HitTestText(w.style->text, box, box, text, p, scale);
    for (const auto& link : links)
    {
        // The end is exclusive: a link {5, 9} is hit by the characters 5 to 8.
        if (at >= link.first && at < link.second)
        {
            return link;
        }
    }
    return {0, 0};
}

// A link text reacts only where a link is, so a press beside the link reaches what lies behind it.
// The end of a found link is above 0, while the empty range is {0, 0}.
bool ReactsAt(const Widget& w, Point p)
{
    if (w.kind == Kind::Custom)
    {
        return w.solid || w.HasHandler(Event::Input);
    }
    return w.Reacts() && (w.kind != Kind::LinkText || LinkAt(w, p).second > 0);
}

// The unused point keeps the signature that FindAt expects of its filter.
bool IsNamed(const Widget& w, Point)
{
    return !w.name.empty();
}

/// The frontmost widget at p that is wanted; p is in the units of the widget's own box.
Widget* FindAt(Widget& w, Point p, bool (*wanted)(const Widget&, Point))
{
    // Hides the children as well, since they are not searched.
    if (!w.visible)
    {
        return nullptr;
    }
    if (w.list)
    {
        const int index = w.list->ItemAt(p);
        // The scroll thumb lies over the rows, so a point on it belongs to the list and not to the
        // row beneath.
        if (index >= 0 && w.list->items[index]->row && !w.list->ThumbBox().Contains(p))
        {
            // Rows have their own origin: with a row offset of 0.3 in y, a point at 0.5 becomes
            // 0.2 inside the row.
            const Point offset = w.list->items[index]->Offset();
            if (Widget* hit = FindAt(*w.list->items[index]->row, {p.x - offset.x, p.y - offset.y}, wanted))
            {
                return hit;
            }
        }
        // A list answers for its whole box without asking the filter, so the search by name can
        // return a list with no name.
        return w.box.Contains(p) ? &w : nullptr;
    }
    // The children of a combo are left out here; FindOnScreens searches the list of the open combo
    // by itself, ahead of the screens.
    if (!w.IsCombo())
    {
        // Later children lie in front, so the search runs backwards. It comes before the test of
        // the parent's own box, so a child that sticks out of its parent is still found.
        for (auto child = w.children.rbegin(); child != w.children.rend(); ++child)
        {
            if (Widget* hit = FindAt(**child, p, wanted))
            {
                return hit;
            }
        }
    }
    return w.box.Contains(p) && wanted(w, p) ? &w : nullptr;
}

// Turns a window position into the units of w.box: first into screen units, then relative to the
// widget's origin.
Point InUnitsOf(const Widget& w, Point window)
{
    const Point at = w.screen->WindowToScreen(window.x, window.y);
    const Point origin = w.Origin();
    return {at.x - origin.x, at.y - origin.y};
}

/// The widget at the pointer, of an open combo list or of the uppermost screen that has one there.
Widget* FindOnScreens(Point pointer, Widget* combo, bool (*wanted)(const Widget&, Point))
{
    if (combo)
    {
        if (Widget* hit = FindAt(*combo->ComboList(), InUnitsOf(*combo, pointer), wanted))
        {
            return hit;
        }
    }
    for (Screen* screen : FromTheTop())
    {
        if (!Takes(*screen))
        {
            continue;
        }
        const ScreenData& data = ScreenData::Of(*screen);
        if (Widget* hit = FindAt(*data.root, screen->WindowToScreen(pointer.x, pointer.y), wanted))
        {
            return hit;
        }
        // Nothing below a modal screen can be under the pointer, even where the modal screen
        // itself is empty.
        if (data.modal)
        {
            break;
        }
    }
    return nullptr;
}
}

// A name holds one handler at most, as the old one is removed first. An empty function therefore
// just unbinds, and a null name counts as an empty one.
void InputRouter::Bind(const char* name, ScreenManager::InputFn function, int order)
{
    Unbind(name);
    if (function)
    {
        mHandlers.push_back({name ? name : "", std::move(function), order});
    }
}

void InputRouter::Unbind(const char* name)
{
    std::erase_if(mHandlers, [&](const NamedHandler& h) { return h.name == (name ? name : ""); });
}

// Runs the handlers of one order until one takes the event. It walks a copy, because a handler may
// bind or unbind others; one whose name has been unbound meanwhile is skipped.
bool InputRouter::CallHandlers(int order, const InputEvent& event, bool handled)
{
    const auto walk = mHandlers;
    for (const NamedHandler& handler : walk)
    {
        const bool bound = std::any_of(mHandlers.begin(), mHandlers.end(),
                                       [&](const NamedHandler& h) { return h.name == handler.name; });
        if (handler.order == order && bound && CallCopy(handler.function, event, handled))
        {
            return true;
        }
    }
    return false;
}

bool InputRouter::Route(const InputEvent& event)
{
    const bool mouse = IsMouse(event);
    if (mouse)
    {
        // Stored before any handler runs, so that the later searches use the position of this
        // event.
        mPointer = {event.x, event.y};
    }
    else if (event.key > 0 && event.key < 256 && event.type != InputEvent::Character)
    {
        mHeld[event.key] = event.type == InputEvent::Press;
    }

    if (CallHandlers(1, event, false))
    {
        if (event.type == InputEvent::Release && event.key == mPressedKey)
        {
            // A handler that takes the release hides it from the widgets, so the press is ended
            // here without a click.
            Release(true);
        }
        return true;
    }
    const bool taken = mouse ? RouteMouse(event) : RouteKey(event);
    if (event.type == InputEvent::Release && event.key == mPressedKey)
    {
        Release(true); // another widget took it: nothing may stay pressed
    }
    // The late handlers run even if the widgets took the event, and learn of it through the flag.
    return CallHandlers(0, event, taken) || taken;
}

bool InputRouter::RouteMouse(const InputEvent& event)
{
    // The widget under the pointer must fit this event, since the tests below compare against
    // mOver.
    Validate();
    FindOver();
    // Remembers who was already offered the event, so that MouseOn does not offer it a second time
    // when the locked widget declines. mLocked itself may change during Fire.
    const Widget* const asked = mLocked;
    if (mLocked && mLocked->Fire(Event::Input, {.input = &event}))
    {
        return true;
    }

    const bool leftPress = event.type == InputEvent::Press && event.key == Plat::Key_MouseLeft;
    // A left press outside the edit ends the input as cancelled, unless a modal screen covers the
    // edit. The press is then routed on as usual.
    if (leftPress && mCaptured && mOver != mCaptured && !IsBelowModal(*mCaptured->screen))
    {
        CompleteEdit(true);
    }
    if (mCombo)
    {
        Widget* const list = mCombo->ComboList();
        const bool inside = mOver && mOver->IsInside(*list);
        if (mPressed && mPressed->IsInside(*list) && event.type == InputEvent::Release)
        {
            Release(false);
            return true;
        }
        // A thumb drag goes on when the pointer leaves the list, so the list keeps getting the
        // events.
        if (inside || (mPressed == list && mDragsThumb))
        {
            return MouseOn(inside ? *mOver : *list, event);
        }
        // A press elsewhere closes the list and does nothing more. A press on the combo itself
        // passes through, as its click closes the list in Click; closing here too would make that
        // click open it again.
        if (leftPress && mOver != mCombo)
        {
            CloseCombo();
            return true;
        }
    }

    for (Screen* screen : FromTheTop())
    {
        if (!Takes(*screen))
        {
            continue;
        }
        const bool consumed = CallCopy(ScreenData::Of(*screen).onInput, screen, event);
        if (!consumed && Takes(*screen) && MouseOn(*screen, event, asked))
        {
            return true;
        }
        // A modal screen ends the walk even if it had no use for the event, so lower screens see
        // none of it.
        if (consumed || (Takes(*screen) && ScreenData::Of(*screen).modal))
        {
            return true;
        }
    }
    return false;
}

// While a widget is pressed, moves and the matching release go to it wherever the pointer is;
// other events go to the frontmost widget that reacts there.
bool InputRouter::MouseOn(Screen& screen, const InputEvent& event, const Widget* asked)
{
    const bool release = event.type == InputEvent::Release && event.key == mPressedKey;
    if (mPressed && (release || event.type == InputEvent::Move))
    {
        if (mPressed->screen != &screen) // the press holds the pointer until it ends
        {
            return false;
        }
        if (mPressed->kind == Kind::Custom && mPressed != asked)
        {
            mPressed->Fire(Event::Input, {.input = &event});
        }
        else if (mDragsThumb)
        {
            DragThumb(*mPressed);
        }
        if (release)
        {
            Release(false);
        }
        return true;
    }
    // Searched anew rather than taken from mOver, which callbacks may have made outdated.
    Widget* hit =
        FindAt(*ScreenData::Of(screen).root, screen.WindowToScreen(mPointer.x, mPointer.y), ReactsAt);
    return hit && hit != asked && MouseOn(*hit, event);
}

bool InputRouter::MouseOn(Widget& w, const InputEvent& event)
{
    if (!w.IsUsable()) // covers what lies below
    {
        // A release is let through, since this widget cannot have a use for it; everything else
        // stops here.
        return event.type != InputEvent::Release;
    }
    if (w.kind == Kind::Custom)
    {
        const bool taken = w.Fire(Event::Input, {.input = &event});
        // The handler may have removed the widget, so dead is checked before the pointer is kept.
        // A press already under way is not replaced by that of a second button.
        if (taken && event.type == InputEvent::Press && !w.dead && !mPressed)
        {
            mPressed = &w;
            mPressedKey = event.key;
        }
        return taken;
    }
    if (const float steps = WheelSteps(event))
    {
        // Climbs to the nearest list that has something to scroll, so a short list inside a long
        // one passes the wheel on.
        for (Widget* list = &w; list; list = list->parent)
        {
            if (list->list && list->list->MaxScroll() > 0)
            {
                // Notches away from the player scroll towards the start: from 0.30, two notches
                // lead to 0.30 - 2 * 0.06 = 0.18.
                list->list->SetScroll(list->list->scroll - steps * WheelStep);
                return true;
            }
        }
        return false;
    }
    if (event.type == InputEvent::Press)
    {
        return PressOn(w, event);
    }
    return event.type == InputEvent::Move;
}

bool InputRouter::PressOn(Widget& w, const InputEvent& event)
{
    const bool left = event.key == Plat::Key_MouseLeft;
    const bool right = event.key == Plat::Key_MouseRight && w.kind == Kind::Button;
    if (!left && !right)
    {
        // Other buttons have no effect here, but a solid widget still keeps them from what lies
        // below.
        return w.solid;
    }
    if (w.kind == Kind::Edit)
    {
        StartCapture(w);
        // StartCapture fires BeginCapture, whose handler may have moved or ended the capture.
        if (mCaptured == &w)
        {
            PlaceCaret(w);
        }
        return true;
    }
    mPressed = &w;
    mPressedKey = event.key;
    mPressedItem = -1;
    mDragsThumb = false;
    if (w.list)
    {
        const Point at = InUnitsOf(w, mPointer);
        const Box thumb = w.list->ThumbBox();
        // Everything right of the thumb's left edge counts as the scroll track, above and below
        // the thumb too.
        if (!thumb.IsEmpty() && at.x >= thumb.left)
        {
            mDragsThumb = true;
            // On the thumb the grip keeps its distance to the top edge, so nothing jumps: thumb at
            // 0.40, pointer at 0.45, grip 0.05. Elsewhere on the track the thumb is centred on the
            // pointer. DragThumb reads the grip, so it is set first.
            mThumbGrip = thumb.Contains(at) ? at.y - thumb.top : thumb.Height() / 2;
            DragThumb(w);
        }
        else
        {
            mPressedItem = w.list->ItemAt(at);
        }
    }
    w.Touch();
    return true;
}

void InputRouter::DragThumb(Widget& w)
{
    const Box thumb = w.list->ThumbBox();
    const float room = w.box.Height() - thumb.Height();
    // With no room to move, the division below would be by zero. Otherwise the share of the room
    // is the share of MaxScroll: box 1.0 high, thumb 0.2, pointer 0.5 below the top and grip 0.1
    // give 0.4 / 0.8, half the scroll range.
    if (room > 0)
    {
        w.list->SetScroll((InUnitsOf(w, mPointer).y - mThumbGrip - w.box.top) / room * w.list->MaxScroll());
    }
}

// Ends the press and turns it into a click if the pointer is still on the same widget, and for
// lists on the same item. With cancelled set it only clears the state.
void InputRouter::Release(bool cancelled)
{
    // The press state is cleared before any event fires, so a handler finds no press under way and
    // nothing is clicked twice.
    Widget* const target = std::exchange(mPressed, nullptr);
    const bool alternate = std::exchange(mPressedKey, Plat::Key_None) == Plat::Key_MouseRight;
    const bool dragged = std::exchange(mDragsThumb, false);
    const int item = std::exchange(mPressedItem, -1);
    if (!target)
    {
        return;
    }
    target->Touch();
    // The comparisons with mOver and mOverItem below need the state at the moment of release.
    FindOver();
    if (cancelled || dragged || mOver != target || !target->IsUsable() || target->kind == Kind::Custom)
    {
        return;
    }
    if (!target->list)
    {
        Click(*target, alternate);
    }
    else if (item >= 0 && item == mOverItem)
    {
        ClickItem(*target, item);
    }
}

// Also records the click, so it must be called once for each. After a second click the widget is
// cleared, so a third starts a new pair. The unsigned difference stays right when the clock wraps:
// from 0xFFFFFFF0 to 0x10 is 32 milliseconds.
bool InputRouter::IsSecondClick(const Widget& w, int item)
{
    const uint32_t now = Plat::Time::GetTimeMilliseconds();
    const bool second = mLastClicked == &w && mLastItem == item && now - mLastTime <= DoubleClickTime;
    mLastClicked = second ? nullptr : &w;
    mLastItem = item;
    mLastTime = now;
    return second;
}

void InputRouter::Click(Widget& w, bool alternate)
{
    const bool checks = w.kind == Kind::Check || w.kind == Kind::Radio;
    Desktop::Instance().PlaySound(!w.sound.empty() ? w.sound : checks ? "check" : "click");
    switch (w.kind)
    {
    case Kind::Button:
        if (alternate)
        {
            w.Fire(Event::AlternateClicked);
            break;
        }
        {
            // Asked before Clicked fires, so the time spent in the handler does not count. A
            // double click sends Clicked as well as DoubleClicked.
            const bool second = IsSecondClick(w, -1);
            w.Fire(Event::Clicked);
            if (second)
            {
                w.Fire(Event::DoubleClicked);
            }
        }
        break;
    case Kind::Check:
        w.SetChecked(!w.checked, true);
        break;
    case Kind::Radio:
        // A click can only switch a radio button on, not off.
        w.SetChecked(true, true);
        break;
    case Kind::TextCombo:
    case Kind::RowCombo:
        if (mCombo == &w)
        {
            CloseCombo();
        }
        else
        {
            OpenCombo(w);
        }
        break;
    case Kind::LinkText:
        ClickLink(w);
        break;
    default:
        break;
    }
}

void InputRouter::ClickLink(Widget& w)
{
    // Looked up where the button was released, which may be another link of the text than the one
    // pressed.
    const auto [first, end] = LinkAt(w, InUnitsOf(w, mPointer));
    if (end > first)
    {
        w.Fire(Event::LinkClicked, {.text = w.text.str().substr(first, end - first)});
    }
}

void InputRouter::ClickItem(Widget& w, int index)
{
    if (!w.list->items[index]->enabled)
    {
        return;
    }
    Desktop::Instance().PlaySound("click");
    if (w.parent && w.parent->IsCombo())
    {
        // Closed before the selection is made, so code that reacts to the selection finds no open
        // list.
        CloseCombo();
        w.list->Select(index, true);
    }
    else if (IsSecondClick(w, index) && w.list->selected == index)
    {
        w.Fire(Event::ItemActivated, {.index = index});
    }
    else
    {
        w.list->Select(index, true);
    }
}

bool InputRouter::RouteKey(const InputEvent& event)
{
    // Keys outside the table share slot 0, which keeps the index valid.
    const int key = event.key > 0 && event.key < 256 ? event.key : 0;
    // The program did not get the press of this key, so it must not see a release without one.
    // This comes before the other tests, as the focus may have changed in between.
    if (event.type == InputEvent::Release && mSwallowed[key])
    {
        mSwallowed.reset(key);
        return true;
    }
    if (!Desktop::Instance().topMostAllowed)
    {
        return false;
    }
    Validate();
    const auto swallow = [&] {
        if (event.type == InputEvent::Press)
        {
            mSwallowed.set(key);
        }
        return true;
    };
    // An open list comes first: a chat's field takes the keyboard back in every frame.
    if (mCombo && event.type == InputEvent::Press && KeyToList(*mCombo->ComboList(), event))
    {
        return swallow();
    }
    // An edit that is hidden, disabled or covered keeps the capture but gets no keys.
    if (mCaptured && mCaptured->IsSeen() && mCaptured->IsUsable() && !IsBelowModal(*mCaptured->screen) &&
        KeyToEdit(*mCaptured, event))
    {
        return swallow();
    }

    for (Screen* screen : FromTheTop())
    {
        if (!Takes(*screen))
        {
            continue;
        }
        if (CallCopy(ScreenData::Of(*screen).onInput, screen, event))
        {
            return true;
        }
        if (!Takes(*screen))
        {
            continue;
        }
        if (event.type == InputEvent::Press && mOver && mOver->screen == screen)
        {
            // Keys also reach the list under the pointer, without a click: the nearest usable one
            // around the widget there, and no list further out.
            for (Widget* w = mOver; w; w = w->parent)
            {
                if (w->list && w->IsUsable())
                {
                    if (KeyToList(*w, event))
                    {
                        return true;
                    }
                    break;
                }
            }
        }
        if (ScreenData::Of(*screen).modal)
        {
            return true;
        }
    }
    return false;
}

bool InputRouter::KeyToList(Widget& w, const InputEvent& event)
{
    List& list = *w.list;
    const bool combo = w.parent && w.parent->IsCombo();
    // Moves the selection past disabled items: with 1 selected and 2 disabled, Down leads to 3.
    // With nothing selected, Up starts behind the last item. If no enabled item is left that way,
    // the selection stays.
    const auto step = [&](int by) {
        int to = list.selected == ListBox::LBI_Null && by < 0 ? list.Count() : list.selected;
        do
        {
            to += by;
        } while (list.Has(to) && !list.items[to]->enabled);
        if (!list.Has(to))
        {
            return;
        }
        list.ScrollTo(to);
        list.Select(to, true);
    };
    switch (event.key)
    {
    case Plat::Key_Up:
        step(-1);
        return true;
    case Plat::Key_Down:
        step(1);
        return true;
    case Plat::Key_Escape:
        if (combo)
        {
            CloseCombo();
        }
        // Outside a combo Escape is left to the others, as there is nothing to close.
        return combo;
    case Plat::Key_Enter:
        if (combo)
        {
            // The arrow keys have already made the selection, so Enter only has to close the list.
            CloseCombo();
        }
        else if (list.selected == ListBox::LBI_Null)
        {
            return false;
        }
        else
        {
            w.Fire(Event::ItemActivated, {.index = list.selected});
        }
        return true;
    default:
        return false;
    }
}

bool InputRouter::KeyToEdit(Widget& w, const InputEvent& event)
{
    if (event.type == InputEvent::Character)
    {
        std::u16string typed;
        const char32_t c = event.character;
        if (c >= 0x10000 && c <= 0x10FFFF)
        {
            // Characters above 0xFFFF become a surrogate pair: 0x1F600 less 0x10000 is 0xF600,
            // which gives 0xD83D and 0xDE00.
            typed = {char16_t(0xD800 + ((c - 0x10000) >> 10)), char16_t(0xDC00 + ((c - 0x10000) & 0x3FF))};
        }
        else if (c >= 32 && c != 127 && c < 0x10000)
        {
            typed = {char16_t(c)};
        }
        // Control characters leave typed empty, so they change nothing, yet the event still counts
        // as taken.
        Type(w, typed);
        return true;
    }
    if (event.type != InputEvent::Press)
    {
        return false;
    }

    const EditPart& edit = *w.edit;
    const int caret = edit.caret, size = int(edit.text.size());
    const int before = CutBetweenCharacters(edit.text, caret - 1);
    // If the cut at caret + 1 falls back to the caret, the next character takes two units: with a
    // pair at 3 and 4 and the caret at 3, after is 5. The minimum keeps it inside the text.
    const int after =
        CutBetweenCharacters(edit.text, caret + 1) > caret ? caret + 1 : std::min(caret + 2, size);
    // A copy to edit, so that the change goes through SetEditText together with the new caret.
    std::u16string text = edit.text;
    mBlink = 0;
    // What is held now may have been pressed later in the same frame.
    const auto wasHeld = [&](InputEvent::Modifier modifier, Plat::InputKey key) {
        // Modifiers below 0 mean that the event does not carry them, so the present state of the
        // key has to do.
        return event.modifiers < 0 ? IsHeld(key) : (event.modifiers & modifier) != 0;
    };
    switch (event.key)
    {
    case Plat::Key_Enter:
        CompleteEdit(false);
        return true;
    case Plat::Key_Escape:
        CompleteEdit(true);
        return true;
    case Plat::Key_Tab:
        w.Fire(Event::Tabbed, {.flag = wasHeld(InputEvent::Shift, Plat::Key_Shift)});
        return true;
    case Plat::Key_Backspace:
        w.SetEditText(text.erase(before, caret - before), true, before);
        break;
    case Plat::Key_Delete:
        w.SetEditText(text.erase(caret, after - caret), true, caret);
        break;
    case Plat::Key_Left:
        w.SetEditText(text, true, before);
        break;
    case Plat::Key_Right:
        w.SetEditText(text, true, after);
        break;
    case Plat::Key_Home:
        w.SetEditText(text, true, 0);
        break;
    case Plat::Key_End:
        w.SetEditText(text, true, size);
        break;
    default:
        if (event.key == 'V' && wasHeld(InputEvent::Control, Plat::Key_Control))
        {
            Type(w, Fault::ToWide(Plat::System::GetClipboardText()));
        }
        // what has no place in a text goes on to the program
        return !(event.key >= Plat::Key_F1 && event.key <= Plat::Key_NumLock) && event.key != Plat::Key_Alt;
    }
    // The caret may have moved, and the input window of the IME follows it.
    TellIme();
    return true;
}

// Inserts typed or pasted text at the caret. Line breaks and tabs become spaces and other control
// characters vanish, so a pasted "a\r\nb" turns into "a b".
void InputRouter::Type(Widget& w, const std::u16string& typed)
{
    const EditPart& edit = *w.edit;
    std::u16string clean;
    for (const char16_t c : typed)
    {
        if (c >= 32 && c != 127)
        {
            clean += c;
        }
        else if (c == u'\n' || c == u'\t')
        {
            clean += u' ';
        }
    }
    if (edit.maxCharacters > 0)
    {
        // Only what still fits is inserted, without splitting a surrogate pair: with a limit of 10
        // and 8 units present, at most 2 are kept.
        clean.resize(CutBetweenCharacters(clean, edit.maxCharacters - int(edit.text.size())));
    }
    if (clean.empty())
    {
        return;
    }
    mBlink = 0;
    std::u16string text = edit.text;
    text.insert(edit.caret, clean);
    w.SetEditText(std::move(text), true, edit.caret + int(clean.size()));
    TellIme();
}

// Gives the keyboard to an edit and puts the caret at the end. The previous edit loses it without
// a TextComplete. For the edit that already has it nothing happens, so its caret stays and
// BeginCapture is not repeated.
void InputRouter::StartCapture(Widget& edit)
{
    if (mCaptured == &edit)
    {
        return;
    }
    StopCapture();
    mCaptured = &edit;
    mBlink = 0;
    edit.edit->caret = int(edit.edit->text.size());
    edit.Touch();
    TellIme();
    // Fired last, when the state is complete, because the handler may change the capture again.
    edit.Fire(Event::BeginCapture);
}

void InputRouter::StopCapture()
{
    if (Widget* const edit = std::exchange(mCaptured, nullptr))
    {
        edit->Touch();
    }
    TellIme();
}

// Needs a captured edit. The capture ends before the event fires, so the handler may start a new
// one; the text is sent along even when cancelled.
void InputRouter::CompleteEdit(bool cancelled)
{
    Widget* const edit = mCaptured;
    StopCapture();
    edit->Fire(Event::TextComplete, {.flag = cancelled, .text = edit->edit->text});
}

void InputRouter::PlaceCaret(Widget& w)
{
    RenderProxy* const proxy = Desktop::Instance().proxy;
    const std::u16string text = w.ShownEditText();
    if (!proxy || text.empty())
    {
        return;
    }
    const float scale = ScreenData::Of(*w.screen).Scale();
    const Point at = InUnitsOf(w, mPointer);
    const Box seen = w.TextBox();
    // The hit test needs the box of the whole text, which is shifted against the visible part by
    // the scroll.
    const Box whole = seen.Moved({w.edit->scroll, 0});
    // Right of the last character the caret goes to the end without a hit test.
    const bool behind = at.x - whole.left >= proxy->MeasureTextLine(w.style->text, text, scale).x;
    const int caret = behind
                          ? int(text.size())
                          : proxy->HitTestText(w.style->text, seen.ToRect(), whole.ToRect(), text, at, scale);
    // The index comes from the shown text but is applied to the real one, so both must match unit
    // for unit.
    w.edit->caret = CutBetweenCharacters(w.edit->text, caret);
    w.Touch();
    TellIme();
}

// Reports the caret's place to the IME, or takes the focus from it if no edit that wants it is
// captured. It has to be called after each change of capture, caret or text.
void InputRouter::TellIme() const
{
    RenderProxy* const proxy = Desktop::Instance().proxy;
    if (!mCaptured || !mCaptured->edit->ime || !proxy)
    {
        Plat::Ime::SetFocus(false, 0, 0, 0);
        return;
    }
    const Box box = mCaptured->ScreenBox();
    const std::u16string before = mCaptured->ShownEditText().substr(0, mCaptured->edit->caret);
    const float scale = ScreenData::Of(*mCaptured->screen).Scale();
    const float width = proxy->MeasureTextLine(mCaptured->style->text, before, scale).x;
    // The position is held at the right edge of the edit when the text before the caret is wider
    // than the box.
    const Point at = mCaptured->screen->ScreenToWindow(std::min(box.left + width, box.right), box.top);
    Plat::Ime::SetFocus(true, at.x, at.y, box.Height());
}

// Only the widget that holds the lock can release it; a call for another one changes nothing.
void InputRouter::Unlock(const Widget& custom)
{
    if (mLocked == &custom)
    {
        mLocked = nullptr;
    }
}

void InputRouter::OpenCombo(Widget& combo)
{
    CloseCombo();
    if (combo.ComboList()->list->Count() == 0)
    {
        return;
    }
    mCombo = &combo;
    Widget& list = *combo.ComboList();
    const float height = std::min(list.list->ContentHeight(), combo.dropHeight);
    const Box field = combo.ScreenBox();
    // Opens downwards if the list fits, or if there is no room above either. A field from 0.80 to
    // 0.85 with a list 0.3 high would reach 1.15, so it opens upwards from 0.50.
    const bool below = field.bottom + height <= 1 || field.top - height < 0;
    const float top = below ? combo.box.bottom : combo.box.top - height;
    // Set in the units of combo.box, while the room was judged in screen units. The box must be in
    // place before the list is told of its new size and scrolled to the selection.
    list.box = {combo.box.left, top, combo.box.right, top + height};
    list.list->Resized();
    list.list->ScrollTo(list.list->selected);
    combo.Touch();
}

void InputRouter::CloseCombo()
{
    // mCombo is cleared first, so that FindOver no longer searches the closed list.
    if (Widget* const combo = std::exchange(mCombo, nullptr))
    {
        combo->Touch();
        FindOver();
    }
}

void InputRouter::Update(float seconds)
{
    Validate();
    FindOver();
    const bool shown = IsCaretShown();
    // The blink runs in a cycle of one second: 0.9 plus 0.3 goes on at 0.2. The edit is touched
    // only when the caret's visibility flips.
    mBlink = std::fmod(mBlink + seconds, 1.0f);
    if (mCaptured && shown != IsCaretShown())
    {
        mCaptured->Touch();
    }
}

// Drops widgets that are no longer seen, without firing events on them. The captured edit is not
// among them; RouteKey checks it for itself.
void InputRouter::Validate()
{
    if (mLocked && !mLocked->IsSeen())
    {
        mLocked = nullptr;
    }
    if (mPressed && !mPressed->IsSeen())
    {
        mPressed = nullptr;
    }
    if (mCombo && !(mCombo->IsSeen() && mCombo->IsUsable()))
    {
        CloseCombo();
    }
}

void InputRouter::FindOver()
{
    SetOver(FindOnScreens(mPointer, mCombo, ReactsAt));
}

void InputRouter::SetOver(Widget* w)
{
    // The item is tracked too, because moving between rows of one list must update it although the
    // widget stays the same.
    const int item = w && w->list ? w->list->ItemAt(InUnitsOf(*w, mPointer)) : -1;
    if (w == mOver && item == mOverItem)
    {
        return;
    }
    if (mOver)
    {
        mOver->Touch();
    }
    // Worked out before mOver is overwritten, so the sound plays on entering a widget and not on a
    // change of item.
    const bool entered = w != mOver;
    mOver = w;
    mOverItem = item;
    if (!w)
    {
        return;
    }
    w->Touch();
    if (entered && w->IsUsable() && (w->kind == Kind::Button || w->kind == Kind::Radio))
    {
        Desktop::Instance().PlaySound("over");
    }
}

// Starts at the frontmost named widget and climbs to the first one that reacts or has a tooltip;
// without such a one the named widget itself is returned. The item is -1 unless that widget is a
// list.
const Widget* InputRouter::Named(int& item) const
{
    const Widget* const found = FindOnScreens(mPointer, mCombo, IsNamed);
    item = -1;
    for (const Widget* w = found; w; w = w->parent)
    {
        if (w->Reacts() || !w->Property("TooltipLabel").empty())
        {
            if (w->list)
            {
                item = w->list->ItemAt(InUnitsOf(*w, mPointer));
            }
            return w;
        }
    }
    return found;
}

// Clears every pointer kept to w. The widget must still be intact here, as StopCapture touches it;
// no TextComplete is sent.
void InputRouter::Forget(const Widget& w)
{
    for (Widget** held : {&mOver, &mPressed, &mLocked, &mCombo})
    {
        if (*held == &w)
        {
            *held = nullptr;
        }
    }
    if (mCaptured == &w)
    {
        StopCapture();
    }
    if (mLastClicked == &w)
    {
        mLastClicked = nullptr;
    }
}

// Returns all state to its defaults, which drops the bound handlers as well.
void InputRouter::Reset()
{
    *this = {};
}

// True if either the routed events or the platform report the key as down.
bool InputRouter::IsHeld(Plat::InputKey key) const
{
    return mHeld[key] || Plat::Input::IsKeyPressed(key);
}
}
