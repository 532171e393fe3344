#include "kits/panel/ScreenFile.h"
#include "kits/calc/NearestName.h"
#include "kits/fault/Fault.h"
#include "kits/panel/Desktop.h"
#include "kits/panel/List.h"
#include "kits/panel/ScreenPrelude.h"
#include "kits/script/LuaBinding.h"
#include "kits/script/LuaUnread.h"
#include "kits/vault/FilePath.h"

namespace UI
{
namespace
{
constexpr float Pixel = 1 / 600.0f;    // "24px" is 24 of these, as fonts are sized
constexpr float Across = 9.0f / 16.0f; // screens are designed for this shape
constexpr int MaxDepth = 32;
constexpr int MaxWidgets = 20000;

struct KindName
{
    std::string_view name;
    Kind kind;
};

constexpr KindName KindNames[] = {
    {"screen", Kind::Group},
    {"panel", Kind::Group},
    {"row", Kind::Group},
    {"column", Kind::Group},
    {"grid", Kind::Group},
    {"item", Kind::Group},
    {"art", Kind::Art},
    {"custom", Kind::Custom},
    {"movie", Kind::Movie},
    {"text", Kind::Text},
    {"linktext", Kind::LinkText},
    {"button", Kind::Button},
    {"check", Kind::Check},
    {"radio", Kind::Radio},
    {"edit", Kind::Edit},
    {"list", Kind::TextList},
    {"rows", Kind::RowList},
    {"combo", Kind::TextCombo},
    {"customcombo", Kind::RowCombo},
    {"progress", Kind::Progress},
};

std::string ReadText(const std::string& path)
{
    std::string text;
    if (const auto file = FilePath::OpenStream(path, StreamRead))
    {
        text.resize(file->GetLength());
        text.resize(file->Read(text.data(), text.size()));
    }
    return text;
}

std::string FileOf(std::string_view name)
{
    return "Data:UI/" + std::string(name) + ".lua";
}

/// Walks the tables that a screen file left behind and makes widgets of them.
class Reader
{
public:
    Reader(LuaConfig& file, Screen& screen) : mFile(file), mScreen(screen) {}
    void Read();

    /// Looks and texts that are named and don't exist.
    std::set<std::string> problems;

private:
    struct Slot // a child's wishes in a row, column or grid
    {
        bool placed = false; // has a rectangle of its own
        bool skipped = false;
        Box rect{0, 0, 1, 1};
        float share = 1, fixed = 0; // along the flow
        float thick = 0;            // across it; 0 = all there is
    };

    bool Has(const char* key) const { return mFile.GetType(key) != LuaConfig::Nil; }
    bool IsTable(const char* key) const { return mFile.TableExists(key); }
    bool IsText(const char* key) const
    {
        std::string value;
        return mFile.GetString(key, value);
    }
    bool IsNumber(const char* key) const
    {
        double value;
        return mFile.GetNumber(key, value);
    }
    float Number(const char* key, float absent = 0) const;
    std::string String(const char* key) const;
    bool Flag(const char* key, bool absent = false) const { return mFile.GetBoolean(key, absent); }
    PackedColour Colour(const char* key) const;
    float Length(const char* key, float absent) const; // share of the screen's height
    LocString Text(const char* key);
    template<class F> void In(const char* table, const F& call);
    template<class F> void ForEachChild(const F& call);

    void ReadStyles();
    void ReadStyle(Style&);
    void ReadLook(Look&);
    void ReadState(Style&, const char* key, Style::State);
    void Expect(const char* key, bool exists);
    std::shared_ptr<const Style> StyleNamed(const std::string& name, Kind) const;
    std::shared_ptr<const Style> OwnStyle(const std::string& kindName, Kind);

    std::unique_ptr<Widget> ReadWidget(Widget* parent, const Box& box, int depth);
    WidgetSetup ReadSetup(const std::string& kindName, Kind);
    void ReadChildren(Widget& parent, int depth);
    void ReadItems(Widget& list, int depth);
    void ReadCombo(Widget& combo, int depth);
    void ReadAnimation(Widget& target);
    Slot ReadSlot(bool across);
    std::vector<Box> PlaceChildren(const Box& inside);

    LuaConfig& mFile;
    Screen& mScreen;
    std::map<std::string, std::shared_ptr<const Style>> mStyles;
    int mOrder = 0;
};

float Reader::Number(const char* key, float absent) const
{
    double value = absent;
    mFile.GetNumber(key, value);
    if (!std::isfinite(value) || std::abs(value) > 1e9)
    {
        throw std::runtime_error(std::string(key) + " is no usable number");
    }
    return float(value);
}

std::string Reader::String(const char* key) const
{
    std::string value;
    mFile.GetString(key, value);
    return value;
}

PackedColour Reader::Colour(const char* key) const
{
    double value = 0;
    mFile.GetNumber(key, value);
    return value >= 0 && value <= 4294967295.0 ? static_cast<PackedColour>(value) : 0;
}

float Reader::Length(const char* key, float absent) const
{
    if (IsText(key))
    {
        return float(std::atof(String(key).c_str())) * Pixel;
    }
    return Number(key, absent);
}

LocString Reader::Text(const char* key)
{
    double id = 0;
    if (mFile.GetNumber(key, id))
    {
        if (!Localizer::HasString(int(id)))
        {
            problems.insert(Fault::Format("%s.%s %g is in no file of texts", String("name"), key, id));
        }
        return Localizer::GetString(int(id));
    }
    const std::string text = String(key);
    return text.empty() ? LocString() : Localizer::ConvertLocIDToString(Localizer::String2LocString(text));
}

template<class F> void Reader::In(const char* table, const F& call)
{
    if (!IsTable(table) || !mFile.PushTable(table))
    {
        return;
    }
    call();
    mFile.PopTable();
}

template<class F> void Reader::ForEachChild(const F& call)
{
    for (int i = 1; IsTable(std::to_string(i).c_str()); ++i)
    {
        In(std::to_string(i).c_str(), call);
    }
}

void Reader::ReadLook(Look& look)
{
    if (IsText("texture"))
    {
        look.picture = Picture::Named(String("texture").c_str());
    }
    if (IsNumber("fill"))
    {
        look.fill = Fill{Colour("fill"), Colour("fill")};
    }
    In("fill", [&] { look.fill = Fill{Colour("1"), Colour("2")}; });
    if (Has("edge"))
    {
        look.edge = Colour("edge");
    }
    if (Has("textColour"))
    {
        look.text = Colour("textColour");
    }
}

void Reader::ReadState(Style& style, const char* key, Style::State state)
{
    if (IsText(key))
    {
        style.looks[state].picture = Picture::Named(String(key).c_str());
    }
    In(key, [&] { ReadLook(style.looks[state]); });
}

void Reader::ReadStyle(Style& style)
{
    constexpr std::string_view places[] = {"left", "centre", "right", "top", "centre", "bottom"};
    ReadLook(style.looks[Style::Normal]);
    ReadState(style, "over", Style::Over);
    ReadState(style, "pressed", Style::Pressed);
    ReadState(style, "checked", Style::Checked);
    ReadState(style, "disabled", Style::Disabled);
    if (Has("font") && Desktop::Instance().proxy)
    {
        style.text.typeface = Desktop::Instance().proxy->GetTypeface(String("font").c_str());
    }
    const std::string align = String("align"), valign = String("valign");
    for (int i = 0; i < 3; ++i)
    {
        if (align == places[i])
        {
            style.text.hAlign = i;
        }
        if (valign == places[i + 3])
        {
            style.text.vAlign = i;
        }
    }
    Expect("align", align.empty() || std::find(places, places + 3, align) != places + 3);
    Expect("valign", valign.empty() || std::find(places + 3, places + 6, valign) != places + 6);
    style.text.wrap = Flag("wrap", style.text.wrap);
    if (Flag("wrap") && !Has("valign"))
    {
        style.text.vAlign = 0;
    }
    style.text.shadow = Flag("shadow", style.text.shadow);
    style.cut = Length("cut", style.cut);
    style.cover = Flag("cover", style.cover);
    style.contain = Flag("contain", style.contain);
    style.pad = Length("inset", style.pad / Across) * Across;
    In("shape", [&] {
        style.shape.clear();
        for (int i = 1; Has(std::to_string(i + 1).c_str()); i += 2)
        {
            style.shape.push_back({Number(std::to_string(i).c_str()), Number(std::to_string(i + 1).c_str())});
        }
    });
}

void Reader::ReadStyles()
{
    In("_styles", [&] {
        std::vector<std::string> names;
        for (auto entry = mFile.IterateBegin(); entry != mFile.IterateEnd(); ++entry)
        {
            names.push_back(entry.GetName());
        }
        for (const std::string& name : names)
        {
            In(name.c_str(), [&] {
                auto style = std::make_shared<Style>();
                ReadStyle(*style);
                mStyles[name] = std::move(style);
            });
        }
    });
}

void Reader::Expect(const char* key, bool exists)
{
    if (exists)
    {
        return;
    }
    NearestName nearest(String(key));
    for (const auto& [name, style] : mStyles)
    {
        nearest.Offer(name);
    }
    const std::string widget = String("name");
    problems.insert(Fault::Format("%s%s '%s' doesn't exist%s", widget.empty() ? "" : widget + ".", key,
                                  String(key), nearest.Ask()));
}

/// What no skin describes is a plain framed rectangle, so that a screen can be used before there is art.
std::shared_ptr<const Style> Reader::StyleNamed(const std::string& name, Kind kind) const
{
    if (const auto found = mStyles.find(name); found != mStyles.end())
    {
        return found->second;
    }
    auto style = std::make_shared<Style>();
    const bool bare = kind == Kind::Text || kind == Kind::LinkText || kind == Kind::Custom || name == "row" ||
                      name == "column" || name == "grid" || name == "item" || name == "screen";
    if (!bare)
    {
        style->looks[Style::Normal] = {{}, Fill{0xC0283038, 0xC0202428}, 0xFF808890, 0xFFFFFFFF};
        style->looks[Style::Over].fill = Fill{0xD0405060, 0xD0384450};
        style->looks[Style::Checked].fill = Fill{0xE0607088, 0xE0506078};
        style->looks[Style::Disabled].text = 0xFF808080;
    }
    return style;
}

std::shared_ptr<const Style> Reader::OwnStyle(const std::string& kindName, Kind kind)
{
    Expect("style", !Has("style") || mStyles.contains(String("style")));
    const auto shared = StyleNamed(Has("style") ? String("style") : kindName, kind);
    constexpr const char* own[] = {"fill", "edge",  "over",   "pressed", "disabled",
                                   "font", "align", "valign", "wrap",    "shadow",
                                   "cut",  "inset", "shape",  "cover",   "contain"};
    if (std::none_of(std::begin(own), std::end(own), [&](const char* key) { return Has(key); }) &&
        !IsTable("checked"))
    {
        return shared;
    }
    auto style = std::make_shared<Style>(*shared);
    ReadStyle(*style);
    return style;
}

WidgetSetup Reader::ReadSetup(const std::string& kindName, Kind kind)
{
    WidgetSetup w;
    w.name = String("name");
    w.kind = kind;
    w.order = mOrder++;
    w.style = OwnStyle(kindName, kind);
    const std::string part = Has("part")              ? String("part")
                             : kind == Kind::Progress ? "bar"
                             : kind == Kind::Check    ? "mark"
                                                      : "item";
    Expect("part", !Has("part") || mStyles.contains(part));
    if (const auto found = mStyles.find(part); found != mStyles.end())
    {
        w.part = found->second;
    }
    else if (kind != Kind::Group)
    {
        w.part = StyleNamed("", Kind::Button);
    }
    w.picture = Picture::Named(String("texture").c_str());
    if (Has("colour") && w.picture.texture)
    {
        w.tint = Colour("colour");
    }
    else if (Has("colour"))
    {
        auto filled = std::make_shared<Style>(*w.style);
        filled->looks[Style::Normal].fill = Fill{Colour("colour"), Colour("colour")};
        w.style = std::move(filled);
    }
    if (Has("textColour"))
    {
        w.textColour = Colour("textColour");
    }
    w.text = Text("text");
    w.tooltipWidget = String("tooltipWidget");
    if (Has("tooltip"))
    {
        w.properties.emplace_back("TooltipLabel", Text("tooltip"));
    }
    w.radioGroup = String("group");
    w.sound = String("sound");
    w.visible = Flag("visible", true);
    w.enabled = Flag("enabled", true);
    w.checked = mFile.GetType("checked") == LuaConfig::Boolean && Flag("checked");
    w.autoSize = Flag("autosize");
    w.solid = Flag("solid");
    w.vertical = Flag("vertical");
    w.low = Number("from", 0);
    w.high = Number("to", 100);
    w.progress = Number("progress", w.low);
    return w;
}

std::unique_ptr<Widget> Reader::ReadWidget(Widget* parent, const Box& box, int depth)
{
    const std::string kindName = String("kind");
    const auto kind = std::find_if(std::begin(KindNames), std::end(KindNames),
                                   [&](const KindName& k) { return k.name == kindName; });
    if (kind == std::end(KindNames))
    {
        throw std::runtime_error("there is no kind of widget called " + kindName);
    }
    if (depth > MaxDepth || mOrder > MaxWidgets)
    {
        throw std::runtime_error("too many widgets, or too deep inside one another");
    }

    WidgetSetup setup = ReadSetup(kindName, kind->kind);
    setup.box = box;
    auto w = std::make_unique<Widget>(mScreen, parent, std::move(setup));
    if (w->edit)
    {
        w->edit->maxCharacters = int(Number("max"));
        w->edit->masked = Flag("password");
        w->edit->ime = Flag("ime", true);
        w->edit->text = std::exchange(w->text, {}).str();
    }
    if (w->kind == Kind::TextList || w->kind == Kind::RowList)
    {
        ReadItems(*w, depth);
    }
    else if (w->IsCombo())
    {
        ReadCombo(*w, depth);
    }
    else
    {
        ReadChildren(*w, depth);
    }
    w->FitHeight();
    return w;
}

void Reader::ReadChildren(Widget& parent, int depth)
{
    const std::vector<Box> boxes = PlaceChildren(parent.box);
    std::vector<std::pair<float, std::unique_ptr<Widget>>> children;
    size_t at = 0;
    ForEachChild([&] {
        const Box& box = boxes[at++];
        if (String("kind") == "anim")
        {
            ReadAnimation(parent);
        }
        else
        {
            const float z = Number("z");
            children.emplace_back(z, ReadWidget(&parent, box, depth + 1));
        }
    });
    std::stable_sort(children.begin(), children.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    for (auto& [z, child] : children)
    {
        parent.AddChild(std::move(child));
    }
}

void Reader::ReadItems(Widget& w, int depth)
{
    ListSetup setup;
    setup.itemHeight = std::max(Length("item_h", setup.itemHeight), Pixel);
    setup.columns = std::clamp(int(Number("columns", 1)), 1, 100);
    const float width = (w.box.Width() - List::BarWidth) / float(setup.columns);
    ForEachChild([&] {
        if (String("kind") != "item")
        {
            throw std::runtime_error("the children of list " + w.name + " must be items");
        }
        const Box box{0, 0, width, std::max(Length("h", setup.itemHeight), Pixel)};
        setup.templates.push_back({String("name"), ReadWidget(nullptr, box, depth + 1)});
    });
    w.list = std::make_unique<List>(w, std::move(setup));
}

void Reader::ReadCombo(Widget& combo, int depth)
{
    WidgetSetup setup;
    setup.name = combo.name;
    setup.kind = combo.kind == Kind::TextCombo ? Kind::TextList : Kind::RowList;
    setup.order = mOrder++;
    setup.box = combo.box;
    setup.style = StyleNamed("drop", Kind::TextList);
    setup.part = combo.part;
    auto list = std::make_unique<Widget>(mScreen, &combo, std::move(setup));
    ReadItems(*list, depth);
    combo.dropHeight = list->list->itemHeight * std::max(Number("drop", 8), 1.0f);
    combo.AddChild(std::move(list));
}

void Reader::ReadAnimation(Widget& target)
{
    AnimationSpec spec;
    spec.name = String("name");
    spec.target = &target;
    spec.time = std::max(Number("time", 1), 0.001f);
    spec.loop = Flag("loop");
    In("alpha", [&] { spec.from.alpha = Number("1"), spec.to.alpha = Number("2", 1); });
    In("colour", [&] { spec.from.tint = Colour("1"), spec.to.tint = Colour("2"); });
    if (IsNumber("colour"))
    {
        spec.to.tint = Colour("colour");
    }
    In("move", [&] {
        spec.from.move = {Number("1"), Number("2")};
        spec.to.move = {Number("3"), Number("4")};
    });
    ScreenData::Of(mScreen).animations.push_back(std::move(spec));
}

Reader::Slot Reader::ReadSlot(bool across)
{
    Slot slot;
    slot.skipped = String("kind") == "anim";
    In("rect", [&] {
        slot.placed = true;
        const float x = Number("1"), y = Number("2");
        slot.rect = {x, y, x + std::max(Number("3", 1 - x), 0.0f), y + std::max(Number("4", 1 - y), 0.0f)};
    });
    const char* const along = across ? "w" : "h";
    const char* const other = across ? "h" : "w";
    if (IsText(along))
    {
        slot.share = 0;
        slot.fixed = Length(along, 0) * (across ? Across : 1);
    }
    else
    {
        slot.share = std::max(Number(along, 1), 0.0f);
    }
    if (IsText(other))
    {
        slot.thick = Length(other, 0) * (across ? 1 : Across);
    }
    return slot;
}

/// Places of the children of the current table, in order. Rows, columns and grids share out their room.
std::vector<Box> Reader::PlaceChildren(const Box& whole)
{
    const std::string kind = String("kind");
    const bool row = kind == "row", grid = kind == "grid", flow = row || grid || kind == "column";
    const float pad = Length("pad", 0), gap = Length("gap", 0) * (row ? Across : 1);
    const Box inside = whole.Shrunk(pad * Across, pad);

    std::vector<Slot> slots;
    ForEachChild([&] { slots.push_back(ReadSlot(row)); });
    const int flowing =
        int(std::count_if(slots.begin(), slots.end(), [](const Slot& s) { return !s.placed && !s.skipped; }));
    float shares = 0, taken = gap * float(std::max(flowing - 1, 0));
    for (const Slot& s : slots)
    {
        if (!s.placed && !s.skipped)
        {
            shares += s.share, taken += s.fixed;
        }
    }
    const float room = std::max((row ? inside.Width() : inside.Height()) - taken, 0.0f);

    const int columns = std::max(int(Number("cols", 2)), 1);
    const int lines = std::max((flowing + columns - 1) / columns, 1);
    const float gapAcross = Length("gap", 0) * Across;
    const float cellWidth = (inside.Width() - gapAcross * float(columns - 1)) / float(columns);
    const float cellHeight = (inside.Height() - gap * float(lines - 1)) / float(lines);

    std::vector<Box> boxes;
    float at = row ? inside.left : inside.top;
    int cell = 0;
    for (const Slot& s : slots)
    {
        if (s.placed || s.skipped || !flow)
        {
            const Box& r = s.rect;
            boxes.push_back({whole.left + r.left * whole.Width(), whole.top + r.top * whole.Height(),
                             whole.left + r.right * whole.Width(), whole.top + r.bottom * whole.Height()});
            continue;
        }
        if (grid)
        {
            const float left = inside.left + float(cell % columns) * (cellWidth + gapAcross);
            const float top = inside.top + float(cell / columns) * (cellHeight + gap);
            boxes.push_back({left, top, left + cellWidth, top + cellHeight});
            ++cell;
            continue;
        }
        const float size = s.fixed + (shares > 0 ? room * s.share / shares : 0);
        Box box = row ? Box{at, inside.top, at + size, inside.bottom}
                      : Box{inside.left, at, inside.right, at + size};
        const float spare = s.thick > 0 ? ((row ? box.Height() : box.Width()) - s.thick) / 2 : 0;
        boxes.push_back(row ? box.Shrunk(0, spare) : box.Shrunk(spare, 0));
        at += size + gap;
    }
    return boxes;
}

void Reader::Read()
{
    ReadStyles();
    Desktop::Instance().tooltipStyle = StyleNamed("tooltip", Kind::Button);
    if (!IsTable("_screen"))
    {
        throw std::runtime_error("the file makes no screen");
    }
    In("_screen", [&] {
        ScreenData& data = ScreenData::Of(mScreen);
        data.modal = Flag("modal");
        data.centred = String("fit") == "centre";
        data.root = ReadWidget(nullptr, {0, 0, 1, 1}, 0);
        data.IndexNames();
    });
}
}

namespace
{
/// All screens have the styles of the skin: what is wrong with these is told once.
void TellProblems(LuaConfig& file, LuaUnread& unread, std::set<std::string> problems, const char* name)
{
    for (const char* table : {"_screen", "_styles"})
    {
        file.PushTable(table);
        for (const std::string& problem : unread.Find())
        {
            problems.insert(problem);
        }
        file.PopTable();
    }
    for (const std::string& problem : problems)
    {
        if (Desktop::Instance().missing.insert(problem).second)
        {
            dbWarningfAux(dbChannel("UI"), "%s: %s", FileOf(name), problem);
        }
    }
}
}

std::unique_ptr<Screen> ReadScreenFile(const char* name)
{
    std::string problem;
    LuaConfig file(name);
    file.SetOnAlert([&](const char* text) {
        if (problem.empty())
        {
            problem = text;
        }
    });
    std::string text;
    const auto read = LuaBinding::MakeObj(file, "_read", [&text](const char* wanted) -> const char* {
        text = ReadText(FileOf(wanted));
        return text.empty() ? nullptr : text.c_str();
    });
    const auto numbered =
        LuaBinding::MakeObj(file, "_numbered", [&text](const char* pattern, int number) -> const char* {
            text = Fault::Format(pattern, number);
            return text.c_str();
        });
    const auto run = [&file](std::string_view code) {
        std::vector<uint8_t> bytes(code.begin(), code.end());
        RamStream stream(bytes);
        return LuaConfigSave::LoadLua(file, stream);
    };

    std::unique_ptr<Screen> screen = ScreenData::Make(name);
    try
    {
        if (FilePath::GetFileType(FileOf(name)) != FilePlain)
        {
            problem = "there is no such file";
        }
        else if (run(ScreenPrelude) && run("include(\"skin\", true)"))
        {
            LuaUnread unread(file);
            if (LuaConfigSave::LoadLua(file, FileOf(name)))
            {
                Reader reader(file, *screen);
                reader.Read();
                TellProblems(file, unread, std::move(reader.problems), name);
                return screen;
            }
        }
    }
    catch (const std::exception& e)
    {
        problem = e.what();
    }
    dbWarningfAux(dbChannel("UI"), "Screen %s cannot be used: %s", FileOf(name), problem);
    return nullptr;
}
}
