#include "kits/fault/Fault.h"
#include "kits/host/Window.h"
#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/FilePath.h"
#include "tools/panelcheck/PictureProxy.h"
#include <filesystem>
#include <fstream>
#include <iomanip>
#include <iostream>
#include <sstream>

namespace
{
const char* const Usage =
    R"(usage: panelcheck --data FOLDER [--widgets FILE] [--draw SCREEN PICTURE.png] [--size WIDTHxHEIGHT]

Loads every screen of FOLDER/UI and prints what is wrong with it. With --widgets the screens must have the widgets
that FILE lists. With --draw one screen is drawn to a picture instead.
)";

struct Options
{
    std::string data, widgets, screen, picture;
    int width = 1280, height = 720;
};

bool Parse(int count, char** words, Options& out)
{
    for (int i = 1; i < count; ++i)
    {
        const std::string word = words[i];
        const int left = count - 1 - i;
        if (word == "--data" && left >= 1)
            out.data = words[++i];
        else if (word == "--widgets" && left >= 1)
            out.widgets = words[++i];
        else if (word == "--draw" && left >= 2)
        {
            out.screen = words[++i];
            out.picture = words[++i];
        }
        else if (word == "--size" && left >= 1 &&
                 std::sscanf(words[++i], "%dx%d", &out.width, &out.height) == 2 && out.width > 0 &&
                 out.height > 0 && out.width <= 8192 && out.height <= 8192)
            continue;
        else
            return false;
    }
    return !out.data.empty();
}

/// One widget of the list: the screen, below which lists it stands, its kind and its name.
template<class Proxy> bool Binds(const std::string& screen, const std::string& name)
{
    return Proxy(screen.c_str(), name.c_str()).IsBound();
}

bool HasWidget(const std::string& screen, const std::string& kind, const std::string& name)
{
    using Check = bool (*)(const std::string&, const std::string&);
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
                                                        {"customcombo", Binds<UI::CustomComboBox>}};
    const auto check = checks.find(kind);
    return check != checks.end() && check->second(screen, name);
}

/// Each line of the list: SCREEN KIND NAME NAME ... Screens that do not exist yet are passed over.
int CheckWidgets(const std::string& path)
{
    std::ifstream file(path);
    if (!file)
    {
        std::cout << path << " cannot be read\n";
        return 1;
    }
    int missing = 0;
    for (std::string line; std::getline(file, line);)
    {
        std::istringstream words(line);
        std::string screen, kind, name;
        words >> screen >> kind;
        if (screen.empty() || screen[0] == '#' || !UI::ScreenManager::i()->FindScreen(screen.c_str()))
            continue;
        while (words >> std::quoted(name))
            if (!HasWidget(screen, kind, name))
            {
                std::cout << screen << ": no " << kind << " " << name << "\n";
                ++missing;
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
            ++broken;
    }
    return broken;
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
    Localizer::Setup("english");
    Plat::Window::SetWindowSize(0, 0, options.width, options.height);

    PictureProxy proxy(options.width, options.height);
    UI::ScreenManager& manager = *UI::ScreenManager::i();
    manager.Initialize(&proxy, "DATA:Art\\UI\\", false);
    int problems = 0;
    if (options.screen.empty())
    {
        problems = LoadAll();
        if (!options.widgets.empty())
            problems += CheckWidgets(options.widgets);
        std::cout << (problems ? "panelcheck: not all is well\n" : "panelcheck: all screens are complete\n");
    }
    else
    {
        UI::Screen* const screen = manager.LoadScreen(options.screen.c_str());
        manager.ActivateScreen(screen);
        manager.Update(0);
        manager.Draw(0);
        problems = screen && proxy.SavePng(options.picture) ? 0 : 1;
    }
    manager.Shutdown();
    return problems ? 1 : 0;
}
