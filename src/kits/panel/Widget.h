#pragma once
// Inside of the library: what a widget is. Callers see it through the proxies of Widgets.h.
#include "kits/panel/RenderProxy.h"
#include "kits/panel/Widgets.h"
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace UI
{
struct List;

enum class Kind : uint8_t
{
    Group,
    Art,
    Custom,
    Movie,
    Text,
    LinkText,
    Button,
    Check,
    Radio,
    Edit,
    TextList,
    RowList,
    TextCombo,
    RowCombo,
    Progress,
    Count
};

template<class... K> constexpr uint32_t KindBits(K... kinds)
{
    return ((1u << int(kinds)) | ...);
}

/// Four edges in screen units. Unlike Rect2f it may be empty or turned over.
struct Box
{
    float left = 0, top = 0, right = 0, bottom = 0;

    float Width() const { return right - left; }
    float Height() const { return bottom - top; }
    bool IsEmpty() const { return !(right > left && bottom > top); }
    bool Contains(Point p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
    Box Moved(Point by) const { return {left + by.x, top + by.y, right + by.x, bottom + by.y}; }
    Box Shrunk(float x, float y) const { return {left + x, top + y, right - x, bottom - y}; }
    Box Cut(const Box& by) const;
    Rect2f ToRect() const; // edges in order, numbers only
    static Box From(const Rect2f& r) { return {r.xmin, r.ymin, r.xmax, r.ymax}; }
};

/// A texture and the name it was asked for by.
struct Picture
{
    std::string name;
    Inv::ResourceRef texture;

    static Picture Named(const char* name); // "" and null: none
    bool IsShown() const { return texture && texture->GetData(); }
};

struct Fill
{
    PackedColour top, bottom;
};

/// How a widget looks in one state. What is not given comes from the normal look.
struct Look
{
    std::optional<Picture> picture;
    std::optional<Fill> fill;
    std::optional<PackedColour> edge;
    std::optional<PackedColour> text;
};

struct Style
{
    enum State
    {
        Normal,
        Over,
        Pressed,
        Checked,
        Disabled,
        StateCount
    };

    Look looks[StateCount];
    UITextStyle text{{}, false, 0, 1, 0, 0, 0, 0, false}; // colours are filled in when drawn
    float cut = 0;            // corners left top and right bottom, share of the screen's height
    float pad = 0.008f;       // left and right of a text, screen units
    std::vector<Point> shape; // a convex outline in fractions of the box instead of the box
    bool cover = false;       // pictures keep their proportions; what doesn't fit is left out
    bool contain = false;     // the same, but all of them is shown, and room is left beside or above
};

enum class Event : uint8_t
{
    Clicked,
    AlternateClicked,
    DoubleClicked,
    Checked,
    CheckedByUser,
    SelChanged,
    SelChangedByUser,
    SelRepeated,
    SelRepeatedByUser,
    ItemActivated,
    TextChanged,
    TextComplete,
    Tabbed,
    BeginCapture,
    LinkClicked,
    MovieStopped,
    Input,
    Draw
};

struct EventArgs
{
    int index = -1;
    bool flag = false;
    std::u16string text{};
    const Plat::InputEvent* input = nullptr;
    RenderProxy* proxy = nullptr;
};

using Handler = std::function<bool(WidgetProxy*, const EventArgs&)>;

/// What a proxy knows. Shared, so that an event on its way survives the end of the proxy.
struct ProxyState
{
    WidgetProxy* owner = nullptr; // null once the proxy is gone
    Widget* widget = nullptr;     // null while not bound
    std::string screenName, widgetName;
    std::vector<std::pair<Event, Handler>> handlers;
    std::unique_ptr<ListBox> comboList; // the proxy of a combo box's list

    struct Waiting // set before binding
    {
        std::optional<LocString> text;
        std::optional<Picture> picture, pressedPicture;
        std::optional<bool> visible, enabled, checked;
        std::optional<PackedColour> colour;
    } waiting;

    static std::shared_ptr<ProxyState> Of(const WidgetProxy& proxy);
    static bool Accepts(const WidgetProxy& proxy, const Widget& widget);

    void Attach(Widget& to);
    void Detach();
    void SetHandler(Event, Handler);
    Handler FindHandler(Event) const;
};

struct EditPart
{
    std::u16string text;
    int caret = 0;
    float scroll = 0;      // 0 or less
    int maxCharacters = 0; // 0 = any
    bool masked = false;
    bool ime = true;
};

struct MoviePart
{
    RenderProxy::RPMovie* movie = nullptr; // null while idle
};

/// What an animation does to a widget, beyond its own place and colours.
struct Effect
{
    float alpha = 1;
    PackedColour tint = 0xFFFFFFFF;
    Point move{0, 0};
};

/// Everything that the rows of a list take over from their template.
struct WidgetSetup
{
    std::string name;
    Kind kind = Kind::Group;
    int order = 0; // place in the file, from 0
    Box box;       // in the units of the screen; below a list's row relative to the row

    std::shared_ptr<const Style> style; // never null
    std::shared_ptr<const Style> part;  // of list items, of a bar's filled part, of a check mark; may be null
    Picture picture, pressedPicture;
    bool pictureCleared = false; // a program took the picture away: nothing is drawn in its place
    std::optional<PackedColour> tint, textColour;

    LocString text;
    std::string tooltipWidget;
    std::vector<std::pair<std::string, LocString>> properties;
    uint32_t customData = 0;
    std::string radioGroup; // "" = the radios of the same parent
    std::string sound;      // in place of "click"

    bool visible = true, enabled = true, checked = false, autoSize = false;
    bool solid = false;    // takes clicks that would fall through
    bool vertical = false; // progress bar
    float low = 0, high = 100, progress = 0;
    float dropHeight = 0.32f; // of a combo box's list at most, screen units
    PackedColour linkColour = 0xFF7FC4FF;
};

struct ListItem;

/// One widget of a loaded screen. Its screen owns the tree; a removed widget lives on until no callback runs.
struct Widget : WidgetSetup
{
    Widget(Screen& screen, Widget* parent, WidgetSetup setup);
    ~Widget();
    Widget(const Widget&) = delete;

    Screen* const screen;
    Widget* parent;
    ListItem* item = nullptr;                      // of the row that this widget is the root of
    std::vector<std::unique_ptr<Widget>> children; // in drawing order
    std::unique_ptr<List> list;                    // lists; a combo box has it in children[0]
    std::unique_ptr<EditPart> edit;
    std::unique_ptr<MoviePart> movie;
    std::vector<std::shared_ptr<ProxyState>> proxies; // in binding order
    Effect effect;
    bool dead = false; // removed from its screen

    std::unique_ptr<Widget> Copy(Screen& to, Widget* newParent) const;
    void AddChild(std::unique_ptr<Widget> child);
    template<class F> void ForEach(const F& call); // itself and all below, in file order

    bool IsInside(const Widget& other) const; // or the same
    bool IsSeen() const;                      // with all its parents, on an active screen that is not hidden
    bool IsUsable() const;                    // enabled with all its parents
    bool Reacts() const;                      // takes clicks of its own
    Widget* ComboList() const { return children[0].get(); }
    bool IsCombo() const { return kind == Kind::TextCombo || kind == Kind::RowCombo; }

    Point Origin() const; // what to add to the box for screen units
    Box ScreenBox() const { return box.Moved(Origin()); }
    void SetScreenBox(const Box&); // moves the children along
    void FitHeight();              // to the text, when the height follows it
    Box TextBox() const { return box.Shrunk(style->pad, 0); }

    void Touch();                            // must be drawn anew
    bool Fire(Event, const EventArgs& = {}); // true when a handler said so
    bool HasHandler(Event) const;

    void SetVisible(bool);
    void SetEnabled(bool);
    void SetText(const LocString&); // labels and captions
    void SetChecked(bool, bool byUser);
    void BeginChecked(bool); // without calling handlers
    void SetTooltip(const char* widget, const LocString&);
    LocString Property(const char* name) const;
    void SetProperty(const char* name, const LocString&);

    void SetEditText(std::u16string, bool byUser, int caret);
    std::u16string ShownEditText() const; // masked when it is secret
};

template<class F> void Widget::ForEach(const F& call)
{
    call(*this);
    for (auto& child : children)
    {
        child->ForEach(call);
    }
}

bool SameName(std::string_view a, std::string_view b);                  // letter case ignored
std::vector<std::pair<int, int>> FindLinks(const std::u16string& text); // first and end of each web address
/// steps back from the middle of a surrogate pair
int CutBetweenCharacters(const std::u16string& text, int at);
}
