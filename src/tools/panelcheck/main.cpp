#include "kits/fault/Fault.h"
#include "kits/host/Window.h"
#include "kits/panel/NullRenderProxy.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/FilePath.h"
#include "tools/panelcheck/Content.h"
#include "tools/panelcheck/Stage.h"
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <iostream>
#include <iterator>
#include <set>
#include <sstream>

namespace
{
const char* const Usage =
    R"(usage: panelcheck --data FOLDER [--widgets FILE]
       panelcheck --data FOLDER --draw SCREEN PICTURE.jpg [--fill FILE] [--size WIDTHxHEIGHT] [--after SECONDS]
       panelcheck --data FOLDER --where SCREEN WIDGET [--size WIDTHxHEIGHT]

Loads every screen of FOLDER/UI and prints what is wrong with it. With --widgets the screens must have the widgets
that FILE lists. With --draw one screen is drawn to a picture instead, with what --fill puts into it, after so
many seconds of animations and movies. SCREEN+SCREEN draws the second one over the first. --where prints
the pixels of a widget's left, top, right and bottom edge, for scripts that click on it.
)";

struct Options
{
    std::string data, widgets, screen, picture, content, widget;
    int width = 1280, height = 720;
    float seconds = 0;
};

bool Parse(int count, char** words, Options& out)
{
    for (int i = 1; i < count; ++i)
    {
        const std::string word = words[i];
        const int left = count - 1 - i;
        if (word == "--data" && left >= 1)
        {
            out.data = words[++i];
        }
        else if (word == "--widgets" && left >= 1)
        {
            out.widgets = words[++i];
        }
        else if (word == "--fill" && left >= 1)
        {
            out.content = words[++i];
        }
        else if (word == "--after" && left >= 1)
        {
            out.seconds = std::strtof(words[++i], nullptr);
        }
        else if (word == "--draw" && left >= 2)
        {
            out.screen = words[++i];
            out.picture = words[++i];
        }
        else if (word == "--where" && left >= 2)
        {
            out.screen = words[++i];
            out.widget = words[++i];
        }
        else if (word == "--size" && left >= 1 &&
                 std::sscanf(words[++i], "%dx%d", &out.width, &out.height) == 2 && out.width > 0 &&
                 out.height > 0 && out.width <= 8192 && out.height <= 8192)
        {
            continue;
        }
        else
        {
            return false;
        }
    }
    return !out.data.empty();
}

/// A list of the path SCREEN/LIST/LIST..., the last one with a row to look at.
struct Rows
{
    UI::CustomListBox list;
    UI::CustomComboBox combo;
    UI::CustomListBoxItem item;
    int row = UI::ListBox::LBI_Null;

    UI::CustomListBox& List() { return combo.IsBound() ? *combo.GetCustomListBox() : list; }
};

template<class Proxy> bool Binds(const std::string& screen, Rows* rows, const std::string& name)
{
    if (!rows)
    {
        return Proxy(screen.c_str(), name.c_str()).IsBound();
    }
    Proxy proxy;
    UI::CustomListBoxItem item;
    item.RegisterProxy(proxy, name.c_str());
    return rows->List().BindCustomItem(rows->row, item) && proxy.IsBound();
}

bool HasWidget(const std::string& screen, Rows* rows, const std::string& kind, const std::string& name)
{
    using Check = bool (*)(const std::string&, Rows*, const std::string&);
    static const std::map<std::string, Check> checks = {{"any", Binds<UI::GenericWidget>},
                                                        {"text", Binds<UI::TextLabel>},
                                                        {"button", Binds<UI::Button>},
                                                        {"check", Binds<UI::CheckButton>},
                                                        {"radio", Binds<UI::RadioButton>},
                                                        {"edit", Binds<UI::EditText>},
                                                        {"progress", Binds<UI::ProgressBar>},
                                                        {"movie", Binds<UI::MovieWidget>},
                                                        {"custom", Binds<UI::CustomWidget>},
                                                        {"list", Binds<UI::TextListBox>},
                                                        {"rows", Binds<UI::CustomListBox>},
                                                        {"combo", Binds<UI::TextComboBox>},
                                                        {"customcombo", Binds<UI::CustomComboBox>},
                                                        {"linktext", Binds<UI::AttributedTextLabel>}};
    const auto check = checks.find(kind);
    return check != checks.end() && check->second(screen, rows, name);
}

std::vector<std::string> Split(const std::string& text, char at)
{
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, at);)
    {
        parts.push_back(part);
    }
    return parts;
}

/// Adds a row to each list of the path. False when a list is missing or has no such template.
bool OpenRows(const std::vector<std::string>& path, std::deque<Rows>& out)
{
    for (size_t i = 1; i < path.size(); ++i)
    {
        const std::vector<std::string> step = Split(path[i], '=');
        Rows& rows = out.emplace_back();
        if (i == 1 && !rows.list.Bind(path[0].c_str(), step[0].c_str()))
        {
            rows.combo.Bind(path[0].c_str(), step[0].c_str());
        }
        if (i > 1)
        {
            Rows& outer = out[i - 2];
            outer.item.RegisterProxy(rows.list, step[0].c_str());
            outer.List().BindCustomItem(outer.row, outer.item);
        }
        rows.row = rows.List().AddItem(step.size() > 1 ? step[1].c_str() : "");
        if (rows.row == UI::ListBox::LBI_Null)
        {
            return false;
        }
    }
    return true;
}

/// A screen without a file is a fault, which is told once.
int CheckWidgets(const std::string& file)
{
    std::ifstream lines(file);
    if (!lines)
    {
        std::cout << file << " cannot be read\n";
        return 1;
    }
    int missing = 0;
    std::set<std::string> passedOver;
    for (std::string line; std::getline(lines, line);)
    {
        std::istringstream words(line);
        std::string place, kind, name;
        words >> std::quoted(place);
        if (place.empty() || place[0] == '#')
        {
            continue;
        }
        words >> kind;
        const std::vector<std::string> path = Split(place, '/');
        if (!UI::ScreenManager::i()->FindScreen(path[0].c_str()))
        {
            if (passedOver.insert(path[0]).second)
            {
                std::cout << path[0] << ": no such screen\n";
                ++missing;
            }
            continue;
        }
        std::deque<Rows> rows;
        const bool opened = OpenRows(path, rows);
        while (words >> std::quoted(name))
        {
            if (!opened || !HasWidget(path[0], rows.empty() ? nullptr : &rows.back(), kind, name))
            {
                std::cout << place << ": no " << kind << " " << name << "\n";
                ++missing;
            }
        }
    }
    return missing;
}

int LoadAll()
{
    int broken = 0;
    for (const std::string& path : FilePath::FindFiles("Data:UI/*.lua", false, 2))
    {
        const std::string name =
            std::filesystem::path(path.substr(path.find_last_of("\\/:") + 1)).stem().string();
        if (name != "skin" && !UI::ScreenManager::i()->LoadScreen(name.c_str()))
        {
            ++broken;
        }
    }
    return broken;
}

int CheckAll(const Options& options)
{
    NullRenderProxy proxy;
    UI::ScreenManager::i()->Initialize(&proxy, "DATA:Art\\UI\\", false);
    int problems = LoadAll();
    if (!options.widgets.empty())
    {
        problems += CheckWidgets(options.widgets);
    }
    std::cout << (problems ? "panelcheck: not all is well\n" : "panelcheck: all screens are complete\n");
    UI::ScreenManager::i()->Shutdown();
    return problems ? 1 : 0;
}

int PrintPlace(const Options& options)
{
    NullRenderProxy proxy;
    UI::ScreenManager::i()->Initialize(&proxy, "DATA:Art\\UI\\", false);
    UI::GenericWidget widget;
    const bool isFound = UI::ScreenManager::i()->LoadScreen(options.screen.c_str()) &&
                         widget.Bind(options.screen.c_str(), options.widget.c_str());
    if (isFound)
    {
        const UI::Rect2f rect = widget.GetRect();
        const auto width = float(options.width), height = float(options.height);
        std::cout << int(rect.xmin * width) << " " << int(rect.ymin * height) << " " << int(rect.xmax * width)
                  << " " << int(rect.ymax * height) << "\n";
    }
    UI::ScreenManager::i()->Shutdown();
    return isFound ? 0 : 1;
}

int DrawScreen(const Options& options)
{
    Stage stage(options.width, options.height);
    UI::ScreenManager& manager = *UI::ScreenManager::i();
    manager.Initialize(&stage.GetProxy(), "DATA:Art\\UI\\", false);
    const std::vector<std::string> names = Split(options.screen, '+');
    UI::Screen* screen = nullptr;
    for (const std::string& name : names)
    {
        screen = manager.LoadScreen(name.c_str());
        manager.ActivateScreen(screen);
    }
    if (screen && !options.content.empty())
    {
        FillScreens(names, options.content);
    }
    manager.Flush();
    manager.Update(options.seconds);
    stage.Draw();
    const bool saved = screen && stage.Save(options.picture);
    manager.Shutdown();
    return saved ? 0 : 1;
}
}

int main(int count, char** words)
{
    Options options;
    if (!Parse(count, words, options))
    {
        std::cout << Usage;
        return 2;
    }
    FilePath::AddAlias("data", "data", 0, FilePathHD::Create(options.data, StreamRead, false, false));
    FilePath::AddAlias("movies", "data", 0,
                       FilePathHD::Create(options.data + "/Movies", StreamRead, false, false));
    Localizer::Setup("english");
    try
    {
        if (!options.widget.empty())
        {
            return PrintPlace(options);
        }
        return options.screen.empty() ? CheckAll(options) : DrawScreen(options);
    }
    catch (const std::runtime_error& error)
    {
        std::cout << "panelcheck: " << error.what() << "\n";
        return 1;
    }
}
