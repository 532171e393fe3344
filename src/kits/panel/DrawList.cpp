#include "kits/panel/DrawList.h"
#include "kits/host/Window.h"
#include "kits/panel/Desktop.h"
#include "kits/panel/List.h"
#include <bitset>

namespace UI
{
namespace
{
PackedColour Multiply(PackedColour a, PackedColour b)
{
    if (b == 0xFFFFFFFF)
    {
        return a;
    }
    PackedColour product = 0;
    for (int shift = 0; shift < 32; shift += 8)
    {
        product |= ((a >> shift & 255) * (b >> shift & 255) / 255) << shift;
    }
    return product;
}

PackedColour Mix(const Fill& fill, float t)
{
    if (fill.top == fill.bottom)
    {
        return fill.top;
    }
    PackedColour mixed = 0;
    for (int shift = 0; shift < 32; shift += 8)
    {
        const float from = float(fill.top >> shift & 255);
        const float to = float(fill.bottom >> shift & 255);
        mixed |= static_cast<PackedColour>(from + (to - from) * t + 0.5f) << shift;
    }
    return mixed;
}

UIPoint Between(const UIPoint& a, const UIPoint& b, float t)
{
    return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t, Mix({a.colour, b.colour}, t), a.u + (b.u - a.u) * t,
            a.v + (b.v - a.v) * t};
}

/// Keeps the part of a convex outline where inside(point) is not negative.
template<class F> void CutOutline(std::vector<UIPoint>& outline, const F& inside)
{
    std::vector<UIPoint> kept;
    for (size_t i = 0; i < outline.size(); ++i)
    {
        const UIPoint &a = outline[i], &b = outline[(i + 1) % outline.size()];
        const float da = inside(a), db = inside(b);
        if (da >= 0)
        {
            kept.push_back(a);
        }
        if ((da >= 0) != (db >= 0))
        {
            kept.push_back(Between(a, b, da / (da - db)));
        }
    }
    outline = std::move(kept);
}

/// What a widget takes over from those around it.
struct Surroundings
{
    Point offset{0, 0}; // from the widget's own units to the screen's
    Box clip{-8, -8, 9, 9};
    PackedColour tint = 0xFFFFFFFF;
    bool usable = true;
};

/// Which parts of the window hold text. Works in cells of a few pixels; what only meets at a border does not
/// touch.
class WrittenCells
{
public:
    void Add(const Box& box)
    {
        const auto [first, end, columns] = Cells(box);
        for (int row = first; row < end; ++row)
        {
            mRows[row] |= columns;
        }
    }

    bool Touches(const Box& box) const
    {
        const auto [first, end, columns] = Cells(box);
        for (int row = first; row < end; ++row)
        {
            if ((mRows[row] & columns).any())
            {
                return true;
            }
        }
        return false;
    }

private:
    static constexpr int Size = 256;
    using Columns = std::bitset<Size>;

    /// First row, end of the rows, and columns of the cells that lie wholly inside.
    static std::tuple<int, int, Columns> Cells(const Box& box)
    {
        const auto cell = [](float edge) { return int(std::clamp(edge * Size, 0.0f, 1.0f * Size)); };
        const int left = cell(std::ceil(box.left * Size) / Size), right = cell(box.right);
        const int top = cell(std::ceil(box.top * Size) / Size), bottom = cell(box.bottom);
        if (left >= right)
        {
            return {0, 0, {}};
        }
        return {top, bottom, ~Columns() >> (Size - (right - left)) << left};
    }

    std::array<Columns, Size> mRows;
};

class Painter
{
public:
    Painter(DrawList& out, float scale);
    void Draw(Widget&, Surroundings);
    void DrawOpenCombo(const Widget& combo);
    void Frame(const Box&, const Style&, const Look&, const Surroundings&, const Picture* own = nullptr,
               bool plain = true);
    void Letters(const LocString&, const Box& where, const UITextStyle&, PackedColour, const Surroundings&);

private:
    Look LookOf(const Widget&, bool usable) const;
    Style::State StateOf(const Widget&, bool usable) const;
    void Content(Widget&, const Box&, const Look&, const Surroundings&);
    void Check(const Widget&, const Box&, const Look&, const Surroundings&);
    void Edit(Widget&, const Box&, const Look&, const Surroundings&);
    void Items(Widget&, const Box&, const Look&, const Surroundings&);
    void Item(Widget& list, int index, const Look& listLook, const Surroundings&);
    void Combo(Widget&, const Box&, const Look&, const Surroundings&);
    void Progress(const Widget&, const Box&, const Surroundings&);
    void Special(Widget&, DrawList::Step::Type, const Surroundings&);

    LocString Shorten(const LocString&, const Box& room, const UITextStyle&) const;
    std::vector<Point> Outline(const Box&, float cut) const;
    void Polygon(const std::vector<Point>&, const Box& frame, const Fill&, const Inv::ResourceRef&,
                 const Surroundings&);
    DrawList::Step& TrianglesBelow(const Box&, const Inv::ResourceRef& texture);
    Box Fit(const Box&, const Inv::ResourceRef& texture, bool around) const;
    void Edge(const Box&, float cut, PackedColour, const Surroundings&);
    float SnapX(float x) const
    {
        return (std::round((mScale * x + mMargin) * mWidth) / mWidth - mMargin) / mScale;
    }
    float SnapY(float y) const { return std::round(y * mHeight) / mHeight; }

    DrawList& mOut;
    int mTriangles = -1;   // the last step with triangles; -1 when nothing may go below later texts
    WrittenCells mWritten; // since that step
    const InputRouter& mInput = Desktop::Instance().input;
    float mScale, mMargin;
    float mWidth, mHeight; // pixels of the window
    float mSquare;         // screen units across for one unit down
};

Painter::Painter(DrawList& out, float scale)
    : mOut(out), mScale(scale), mMargin((1 - scale) / 2), mWidth(float(Plat::Window::GetWidth())),
      mHeight(float(Plat::Window::GetHeight())), mSquare(1 / (Desktop::Instance().Aspect() * scale))
{}

std::vector<Point> Painter::Outline(const Box& box, float cut) const
{
    const float y = std::min(cut, box.Height() / 2), x = std::min(y * mSquare, box.Width() / 2);
    if (cut <= 0)
    {
        return {{box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}};
    }
    return {{box.left + x, box.top},     {box.right, box.top},   {box.right, box.bottom - y},
            {box.right - x, box.bottom}, {box.left, box.bottom}, {box.left, box.top + y}};
}

void Painter::Polygon(const std::vector<Point>& corners, const Box& frame, const Fill& fill,
                      const Inv::ResourceRef& texture, const Surroundings& around)
{
    std::vector<UIPoint> outline;
    Box bounds{9, 9, -9, -9};
    for (const Point& p : corners)
    {
        const float u = frame.Width() > 0 ? (p.x - frame.left) / frame.Width() : 0;
        const float v = frame.Height() > 0 ? (p.y - frame.top) / frame.Height() : 0;
        outline.push_back({p.x, p.y, Multiply(Mix(fill, std::clamp(v, 0.0f, 1.0f)), around.tint), u, v});
        bounds = {std::min(bounds.left, p.x), std::min(bounds.top, p.y), std::max(bounds.right, p.x),
                  std::max(bounds.bottom, p.y)};
    }
    const Box& clip = around.clip;
    if (bounds.left < clip.left)
    {
        CutOutline(outline, [&](const UIPoint& p) { return p.x - clip.left; });
    }
    if (bounds.right > clip.right)
    {
        CutOutline(outline, [&](const UIPoint& p) { return clip.right - p.x; });
    }
    if (bounds.top < clip.top)
    {
        CutOutline(outline, [&](const UIPoint& p) { return p.y - clip.top; });
    }
    if (bounds.bottom > clip.bottom)
    {
        CutOutline(outline, [&](const UIPoint& p) { return clip.bottom - p.y; });
    }
    if (outline.size() < 3)
    {
        return;
    }

    DrawList::Step& step = TrianglesBelow(bounds.Cut(clip), texture);
    for (size_t i = 2; i < outline.size(); ++i)
    {
        mOut.points.insert(mOut.points.end(), {outline[0], outline[i - 1], outline[i]});
    }
    step.end = uint32_t(mOut.points.size());
}

/// Triangles go below the texts that were drawn since the last triangles, unless they would have covered one
/// of them. So the boxes of a whole screen need few calls of the device instead of one between every two
/// texts.
DrawList::Step& Painter::TrianglesBelow(const Box& box, const Inv::ResourceRef& texture)
{
    const bool below = mTriangles >= 0 && !mWritten.Touches(box);
    if (below && mOut.steps[mTriangles].texture == texture)
    {
        return mOut.steps[mTriangles];
    }
    if (!below)
    {
        mWritten = {};
    }
    mTriangles = below ? mTriangles + 1 : int(mOut.steps.size());
    const auto first = uint32_t(mOut.points.size());
    return *mOut.steps.insert(mOut.steps.begin() + mTriangles,
                              {DrawList::Step::Triangles, first, first, texture, nullptr, {}});
}

/// The smallest box of the picture's proportions around this one, or the largest inside it. Without a
/// picture: a square.
Box Painter::Fit(const Box& box, const Inv::ResourceRef& texture, bool around) const
{
    int width = 1, height = 1;
    if (auto* const picture = texture.Data<RenderProxy::RPTexture>())
    {
        picture->GetSize(width, height);
    }
    if (width <= 0 || height <= 0)
    {
        return box;
    }
    const float shape = float(width) / float(height) * mSquare;
    const float moreAcross = box.Height() * shape - box.Width(),
                moreDown = box.Width() / shape - box.Height();
    return (moreAcross > 0) == around ? box.Shrunk(-moreAcross / 2, 0) : box.Shrunk(0, -moreDown / 2);
}

void Painter::Edge(const Box& box, float cut, PackedColour colour, const Surroundings& around)
{
    const float pixels = std::max(1.0f, std::round(mHeight / 800));
    const std::vector<Point> outer = Outline(box, cut);
    const std::vector<Point> inner = Outline(box.Shrunk(pixels / mWidth / mScale, pixels / mHeight), cut);
    for (size_t i = 0; i < outer.size(); ++i)
    {
        const size_t next = (i + 1) % outer.size();
        Polygon({outer[i], outer[next], inner[next], inner[i]}, box, {colour, colour}, {}, around);
    }
}

void Painter::Frame(const Box& where, const Style& style, const Look& look, const Surroundings& around,
                    const Picture* own, bool plain)
{
    const Box box{SnapX(where.left), SnapY(where.top), SnapX(where.right), SnapY(where.bottom)};
    if (box.IsEmpty() || box.Cut(around.clip).IsEmpty())
    {
        return;
    }
    std::vector<Point> outline;
    for (const Point& p : style.shape)
    {
        outline.push_back({box.left + p.x * box.Width(), box.top + p.y * box.Height()});
    }
    if (outline.empty())
    {
        outline = Outline(box, style.cut);
    }

    const Picture* picture = own && own->IsShown() ? own : look.picture ? &*look.picture : nullptr;
    if (picture && picture->IsShown())
    {
        const Box frame = style.cover || style.contain ? Fit(box, picture->texture, style.cover) : box;
        Polygon(style.contain ? Outline(frame, 0) : outline, frame, {0xFFFFFFFF, 0xFFFFFFFF},
                picture->texture, around);
    }
    else if (plain && look.fill && (look.fill->top | look.fill->bottom) >> 24)
    {
        Polygon(style.contain ? Outline(Fit(box, {}, false), style.cut) : outline, box, *look.fill, {},
                around);
    }
    if (plain && look.edge && *look.edge >> 24 && style.shape.empty())
    {
        Edge(box, style.cut, *look.edge, around);
    }
}

/// The longest beginning of the text with "…" behind it that fits, or all of it when nothing does.
template<class F> std::u16string CutToFit(const std::u16string& text, const F& fits)
{
    if (fits(text))
    {
        return text;
    }
    const auto cutAt = [&](int length) {
        length = CutBetweenCharacters(text, length);
        while (length > 0 && text[length - 1] <= u' ')
        {
            --length;
        }
        return text.substr(0, length) + u"…";
    };
    int kept = 0, tooLong = int(text.size());
    while (tooLong - kept > 1)
    {
        const int middle = (kept + tooLong) / 2;
        (fits(cutAt(middle)) ? kept : tooLong) = middle;
    }
    return kept > 0 ? cutAt(kept) : text;
}

/// What there is room for. Texts that stand on the lower edge, such as a chat, lose their old lines instead.
LocString Painter::Shorten(const LocString& text, const Box& room, const UITextStyle& style) const
{
    RenderProxy* proxy = Desktop::Instance().proxy;
    if (!proxy || (style.wrap && style.vAlign == 2))
    {
        return text;
    }
    if (style.wrap)
    {
        // letters may hang out of a narrow box a little, for most of a line's height is air
        const float height = room.Height() + proxy->MeasureTextLine(style, u"x", mScale).y / 3;
        return LocString(CutToFit(text.str(), [&](const std::u16string& part) {
            return proxy->MeasureText(style, part, room.Width(), mScale).y <= height;
        }));
    }
    const float width = room.Width() + 1 / (mWidth * mScale); // glyphs stand on whole pixels
    const auto fits = [&](const std::u16string& line) {
        return proxy->MeasureTextLine(style, line, mScale).x <= width;
    };
    if (fits(text.str()))
    {
        return text;
    }
    std::u16string shown;
    for (size_t first = 0, end = 0; end != text.str().npos; first = end + 1)
    {
        end = text.str().find(u'\n', first);
        shown += (first > 0 ? u"\n" : u"") + CutToFit(text.str().substr(first, end - first), fits);
    }
    return LocString(shown);
}

void Painter::Letters(const LocString& text, const Box& where, const UITextStyle& style, PackedColour colour,
                      const Surroundings& around)
{
    const Box seen = where.Cut(around.clip);
    if (text.empty() || seen.IsEmpty())
    {
        return;
    }
    const Box room{where.left, where.top, seen.right,
                   where.bottom}; // a combo box may be narrower than its rows
    DrawList::Text run{style, seen.ToRect(), where.ToRect(), Shorten(text, room, style), {}, -1};
    run.style.textTop = run.style.textBottom = Multiply(colour, around.tint);
    run.style.caretTop = run.style.caretBottom = run.style.textTop;
    const auto first = uint32_t(mOut.texts.size());
    mOut.texts.push_back(std::move(run));
    mWritten.Add(seen);
    if (mOut.steps.empty() || mOut.steps.back().type != DrawList::Step::Letters)
    {
        mOut.steps.push_back({DrawList::Step::Letters, first, first, {}, nullptr, {}});
    }
    mOut.steps.back().end = first + 1;
}

Style::State Painter::StateOf(const Widget& w, bool usable) const
{
    if (!usable)
    {
        return Style::Disabled;
    }
    if (mInput.Pressed() == &w && mInput.Over() == &w && !w.list)
    {
        return Style::Pressed;
    }
    if (w.checked || mInput.Captured() == &w || mInput.Combo() == &w)
    {
        return Style::Checked;
    }
    return mInput.Over() == &w ? Style::Over : Style::Normal;
}

Look Blend(const Style& style, Style::State state)
{
    Look look = style.looks[Style::Normal];
    const Look& own = style.looks[state];
    if (own.picture)
    {
        look.picture = own.picture;
    }
    if (own.fill)
    {
        look.fill = own.fill;
    }
    if (own.edge)
    {
        look.edge = own.edge;
    }
    if (own.text)
    {
        look.text = own.text;
    }
    return look;
}

Look Painter::LookOf(const Widget& w, bool usable) const
{
    const Style::State state = StateOf(w, usable);
    Look look = Blend(*w.style, state);
    if (w.textColour && (state == Style::Normal || !w.style->looks[state].text))
    {
        look.text = w.textColour;
    }
    if (state == Style::Pressed && w.pressedPicture.IsShown())
    {
        look.picture = w.pressedPicture;
    }
    return look;
}

void Painter::Draw(Widget& w, Surroundings around)
{
    if (!w.visible || w.effect.alpha <= 0)
    {
        return;
    }
    around.offset = {around.offset.x + w.effect.move.x, around.offset.y + w.effect.move.y};
    around.usable = around.usable && w.enabled;
    const auto alpha = static_cast<PackedColour>(std::clamp(w.effect.alpha, 0.0f, 1.0f) * 255 + 0.5f);
    around.tint = Multiply(Multiply(around.tint, w.effect.tint), alpha << 24 | 0xFFFFFF);

    const Box box = w.box.Moved(around.offset);
    if (!box.Cut(around.clip).IsEmpty())
    {
        Content(w, box, LookOf(w, around.usable), around);
    }
    if (!w.IsCombo())
    {
        for (auto& child : w.children)
        {
            Draw(*child, around);
        }
    }
}

void Painter::Content(Widget& w, const Box& box, const Look& look, const Surroundings& around)
{
    Surroundings tinted = around;
    if (w.tint)
    {
        tinted.tint = Multiply(*w.tint, around.tint);
    }
    if (w.kind != Kind::Check)
    {
        const bool pressed = look.picture && look.picture->name == w.pressedPicture.name;
        Frame(box, *w.style, look, tinted, pressed ? nullptr : &w.picture, !w.pictureCleared);
    }
    switch (w.kind)
    {
    case Kind::Check:
        return Check(w, box, look, around);
    case Kind::Edit:
        return Edit(w, box, look, around);
    case Kind::TextList:
    case Kind::RowList:
        return Items(w, box, look, around);
    case Kind::TextCombo:
    case Kind::RowCombo:
        return Combo(w, box, look, around);
    case Kind::Progress:
        return Progress(w, box, around);
    case Kind::Custom:
        return Special(w, DrawList::Step::Custom, around);
    case Kind::Movie:
        return Special(w, DrawList::Step::Movie, around);
    default:
        break;
    }
    if (w.text.empty())
    {
        return;
    }
    UITextStyle style = w.style->text;
    style.wrap |= w.autoSize;
    const auto before = mOut.texts.size();
    Letters(w.text, w.TextBox().Moved(around.offset), style, look.text.value_or(0xFFFFFFFF), around);
    if (w.kind == Kind::LinkText && mOut.texts.size() > before)
    {
        for (const auto& [first, end] : FindLinks(w.text.str()))
        {
            const PackedColour colour = Multiply(w.linkColour, around.tint);
            mOut.texts.back().ranges.push_back({uint32_t(first), colour, colour, true});
            mOut.texts.back().ranges.push_back({uint32_t(end), 0, 0, false});
        }
    }
}

/// A small square with its mark, and the caption beside it.
void Painter::Check(const Widget& w, const Box& box, const Look& look, const Surroundings& around)
{
    const float side = std::min(box.Height() * 0.7f, 0.034f), space = (box.Height() - side) / 2;
    const Box square{box.left, box.top + space, box.left + side * mSquare, box.top + space + side};
    Frame(square, *w.style, look, around, &w.picture);
    if (w.checked && w.part)
    {
        Frame(square.Shrunk(side * 0.22f * mSquare, side * 0.22f), *w.part,
              Blend(*w.part, around.usable ? Style::Normal : Style::Disabled), around);
    }
    const Box caption{square.right + w.style->pad, box.top, box.right, box.bottom};
    Letters(w.text, caption, w.style->text, look.text.value_or(0xFFFFFFFF), around);
}

void Painter::Edit(Widget& w, const Box&, const Look& look, const Surroundings& around)
{
    const bool captured = mInput.Captured() == &w;
    const Box seen = w.TextBox().Moved(around.offset);
    const LocString shown(w.ShownEditText());
    RenderProxy& proxy = *Desktop::Instance().proxy;
    const float scroll =
        proxy.GetCaretScroll(w.style->text, seen.ToRect(), seen.Moved({w.edit->scroll, 0}).ToRect(),
                             shown.str(), w.edit->caret, mScale);
    w.edit->scroll = std::min(scroll, 0.0f);
    const auto before = mOut.texts.size();
    // an empty field still needs its caret
    Letters(shown.empty() && captured ? LocString(u" ") : shown, seen, w.style->text,
            look.text.value_or(0xFFFFFFFF), around);
    if (mOut.texts.size() == before)
    {
        return;
    }
    DrawList::Text& run = mOut.texts.back();
    run.text = shown;
    run.layout = seen.Moved({w.edit->scroll, 0}).ToRect();
    if (captured && mInput.IsCaretShown())
    {
        run.caret = w.edit->caret;
    }
}

void Painter::Items(Widget& w, const Box& box, const Look& look, const Surroundings& around)
{
    List& list = *w.list;
    Surroundings inside = around;
    inside.clip = box.Cut(around.clip);
    for (int i = list.FirstBelow(list.scroll); i < list.Count(); ++i)
    {
        if (list.items[i]->box.top > list.scroll + box.Height())
        {
            break;
        }
        Item(w, i, look, inside);
    }
    const Box thumb = list.ThumbBox().Moved(around.offset);
    if (!thumb.IsEmpty())
    {
        const PackedColour colour = look.edge.value_or(0xFF808080) | 0xC0000000;
        Polygon(Outline(thumb.Shrunk(thumb.Width() * 0.25f, 0.002f), 0), thumb, {colour, colour}, {}, around);
    }
}

void Painter::Item(Widget& w, int index, const Look& listLook, const Surroundings& around)
{
    List& list = *w.list;
    ListItem& item = *list.items[index];
    Surroundings inside = around;
    inside.usable = around.usable && item.enabled;
    const Point offset = item.Offset();
    inside.offset = {around.offset.x + offset.x, around.offset.y + offset.y};

    const Widget* over = mInput.Over();
    const bool isOver =
        over == &w ? mInput.OverItem() == index : over && item.row && over->IsInside(*item.row);
    const Style::State state = !inside.usable           ? Style::Disabled
                               : list.selected == index ? Style::Checked
                               : isOver                 ? Style::Over
                                                        : Style::Normal;
    // Beside its rows a list has room for the bar. What drops from a combo box is lit from edge to edge.
    const bool isDropped = w.parent && KindBits(w.parent->kind) & KindBits(Kind::TextCombo, Kind::RowCombo);
    const float width = item.row && !isDropped ? item.row->box.Width() : item.box.Width();
    const Box box = Box{0, 0, width, item.box.Height()}.Moved(inside.offset);
    Look look = w.part ? Blend(*w.part, state) : Look{};
    if (w.part)
    {
        Frame(box, *w.part, look, inside);
    }
    if (item.row)
    {
        return Draw(*item.row, inside);
    }
    const bool ownColour = w.part && w.part->looks[state].text;
    Letters(item.text, box.Shrunk(w.style->pad, 0), w.style->text,
            ownColour ? *look.text : listLook.text.value_or(0xFFFFFFFF), inside);
}

void Painter::Combo(Widget& w, const Box& box, const Look& look, const Surroundings& around)
{
    const float arrow = std::min(box.Height() * 0.3f, 0.012f), middle = (box.top + box.bottom) / 2;
    const float right = box.right - w.style->pad, left = right - 1.6f * arrow * mSquare;
    const PackedColour colour = look.text.value_or(0xFFFFFFFF);
    Polygon(
        {{left, middle - arrow / 2}, {right, middle - arrow / 2}, {(left + right) / 2, middle + arrow / 2}},
        box, {colour, colour}, {}, around);

    List& list = *w.ComboList()->list;
    if (!list.Has(list.selected))
    {
        return;
    }
    ListItem& item = *list.items[list.selected];
    Surroundings inside = around;
    inside.clip = Box{box.left, box.top, left - w.style->pad, box.bottom}.Cut(around.clip);
    if (!item.row)
    {
        return Letters(item.text, Box{box.left + w.style->pad, box.top, left - w.style->pad, box.bottom},
                       w.style->text, colour, inside);
    }
    inside.offset = {box.left, middle - item.row->box.Height() / 2};
    Draw(*item.row, inside);
}

void Painter::Progress(const Widget& w, const Box& box, const Surroundings& around)
{
    const float range = w.high - w.low;
    const float part = range > 0 ? std::clamp((w.progress - w.low) / range, 0.0f, 1.0f) : 0;
    if (part <= 0 || !w.part)
    {
        return;
    }
    const Box inner = box.Shrunk(2 / mWidth / mScale, 2 / mHeight);
    Surroundings filled = around;
    Box& clip = filled.clip;
    clip =
        clip.Cut(w.vertical ? Box{inner.left, inner.bottom - inner.Height() * part, inner.right, inner.bottom}
                            : Box{inner.left, inner.top, inner.left + inner.Width() * part, inner.bottom});
    if (clip.IsEmpty())
    {
        return;
    }
    Look look = Blend(*w.part, Style::Normal);
    if (w.textColour)
    {
        look.fill = Fill{*w.textColour, Multiply(*w.textColour, 0xFFA0A0A0)};
    }
    Frame(inner, *w.part, look, filled);
}

void Painter::Special(Widget& w, DrawList::Step::Type type, const Surroundings& around)
{
    const Box box = w.box.Moved(around.offset);
    const bool whole = box.left >= around.clip.left && box.right <= around.clip.right &&
                       box.top >= around.clip.top && box.bottom <= around.clip.bottom;
    mOut.steps.push_back({type, 0, 0, {}, &w, whole ? Box{} : box.Cut(around.clip)});
    mTriangles = -1;
}

void Painter::DrawOpenCombo(const Widget& combo)
{
    const Point origin = combo.Origin();
    Draw(*combo.ComboList(), {.offset = origin});
}
}

void DrawList::Clear()
{
    points.clear();
    texts.clear();
    steps.clear();
}

void DrawList::Play(RenderProxy& proxy, float scale) const
{
    for (const Step& step : steps)
    {
        if (step.type == Step::Triangles)
        {
            auto* const texture = step.texture.Data<RenderProxy::RPTexture>();
            if (step.texture && !texture)
            {
                continue; // flushed from the warehouse
            }
            for (uint32_t i = step.first; i < step.end; i += 3)
            {
                proxy.DrawTriangle(texture, points[i], points[i + 1], points[i + 2], 0);
            }
        }
        else if (step.type == Step::Letters)
        {
            for (uint32_t i = step.first; i < step.end; ++i)
            {
                const Text& t = texts[i];
                proxy.DrawText(t.style, t.position, t.layout, t.text.str(),
                               t.ranges.empty() ? nullptr : &t.ranges, t.caret >= 0,
                               uint32_t(std::max(t.caret, 0)), 0, 0);
            }
        }
        else if (step.type == Step::Custom && step.widget->HasHandler(Event::Draw))
        {
            const bool clipped = !step.clip.IsEmpty();
            if (clipped)
            {
                proxy.PushClipRect(step.clip.ToRect());
            }
            proxy.Flush();
            step.widget->Fire(Event::Draw, {.proxy = &proxy});
            if (clipped)
            {
                proxy.PopClipRect();
            }
        }
        else if (step.type == Step::Movie && step.widget->movie->movie)
        {
            proxy.Flush();
            const Box box = step.widget->ScreenBox();
            const Box clip{2 * scale * box.left - scale, 1 - 2 * box.bottom, 2 * scale * box.right - scale,
                           1 - 2 * box.top};
            step.widget->movie->movie->SetRect(clip.ToRect(), 1);
            step.widget->movie->movie->Render();
        }
    }
}

void DrawScreen(const Screen& screen, DrawList& out)
{
    out.Clear();
    const ScreenData& data = ScreenData::Of(screen);
    Painter painter(out, data.Scale());
    painter.Draw(*data.root, {});
    const Widget* combo = Desktop::Instance().input.Combo();
    if (combo && combo->screen == &screen)
    {
        painter.DrawOpenCombo(*combo);
    }
}

void DrawTip(const LocString& text, Point pointer, DrawList& out)
{
    out.Clear();
    const Desktop& desktop = Desktop::Instance();
    if (!desktop.proxy || !desktop.tooltipStyle)
    {
        return;
    }
    const Style& style = *desktop.tooltipStyle;
    UITextStyle letters = style.text;
    letters.wrap = true;
    constexpr float widest = 0.3f, down = 0.035f; // the pointer's picture must not cover the text
    const Point size = desktop.proxy->MeasureText(letters, text.str(), widest, 1);
    const float width = size.x + 2 * style.pad + 0.002f, height = size.y + 0.012f;
    const float left = std::clamp(pointer.x, 0.0f, std::max(1 - width, 0.0f));
    const float top = pointer.y + down + height <= 1 ? pointer.y + down : pointer.y - height - 0.005f;

    Painter painter(out, 1);
    const Box box{left, top, left + width, top + height};
    painter.Frame(box, style, style.looks[Style::Normal], {});
    painter.Letters(text, box.Shrunk(style.pad, 0.006f), letters,
                    style.looks[Style::Normal].text.value_or(0xFFFFFFFF), {});
}
}
