#include "tools/panelcheck/Content.h"

#include "kits/panel/ScreenManager.h"
#include "kits/panel/Widgets.h"
#include "kits/phrase/Localizer.h"
#include "kits/script/LuaConfig.h"

namespace
{
using Value = LuaConfig::Iterator;

/// Where a widget stands: on the screen itself or in a row of a list.
struct Place
{
    std::string screen;
    UI::CustomListBox* list = nullptr;
    int row = 0;

    /// Calls for the widget of that name, when it is of the proxy's kind.
    template<class Proxy, class F> bool With(const std::string& name, const F& call) const
    {
        Proxy proxy;
        UI::CustomListBoxItem item; // lets go of the proxy when it ends
        if (list)
        {
            item.RegisterProxy(proxy, name.c_str());
            list->BindCustomItem(row, item);
        }
        else
        {
            proxy.Bind(screen.c_str(), name.c_str());
        }
        if (proxy.IsBound())
        {
            call(proxy);
        }
        return proxy.IsBound();
    }
};

bool SetText(const Place& place, const std::string& name, const std::string& text)
{
    if (text.starts_with("textures/") || text.ends_with(".tga"))
    {
        return place.With<UI::GenericWidget>(name, [&](auto& art) { art.SetActiveTexture(text.c_str()); });
    }
    const LocString shown(Localizer::String2LocString(text));
    const auto set = [&](auto& widget) { widget.SetText(shown); };
    return place.With<UI::TextLabel>(name, set) || place.With<UI::EditText>(name, set) ||
           place.With<UI::MovieWidget>(name, [&](auto& movie) { movie.Start(text.c_str()); });
}

bool SetWidget(const Place& place, const std::string& name, const Value& value)
{
    std::string text;
    double number = 0;
    bool checked = false;
    if (value.GetString(text))
    {
        return SetText(place, name, text);
    }
    if (value.GetNumber(number))
    {
        return place.With<UI::ProgressBar>(name, [&](auto& bar) { bar.SetProgress(float(number)); });
    }
    const auto check = [&](auto& button) { button.SetChecked(checked); };
    return value.GetBoolean(checked) &&
           (place.With<UI::CheckButton>(name, check) || place.With<UI::RadioButton>(name, check));
}

void Expect(bool worked, const std::string& screen, const std::string& name)
{
    if (!worked)
    {
        throw std::runtime_error(screen + " has no fitting widget " + name);
    }
}

template<class F> void ForEach(LuaConfig& file, const char* table, const F& call)
{
    if (!file.TableExists(table))
    {
        return;
    }
    file.PushTable(table);
    for (Value value = file.IterateBegin(); value != file.IterateEnd(); ++value)
    {
        call(std::string(value.GetName()), value);
    }
    file.PopTable();
}

/// The lists of a name; one of them is bound.
struct Lists
{
    UI::TextListBox texts;
    UI::CustomListBox rows;
    UI::TextComboBox textCombo;
    UI::CustomComboBox rowCombo;

    Lists(const std::string& screen, const std::string& name)
        : texts(screen.c_str(), name.c_str()), rows(screen.c_str(), name.c_str()),
          textCombo(screen.c_str(), name.c_str()), rowCombo(screen.c_str(), name.c_str())
    {}

    UI::TextListBox* GetTexts() { return textCombo.IsBound() ? textCombo.GetTextListBox() : &texts; }
    UI::CustomListBox* GetRows() { return rowCombo.IsBound() ? rowCombo.GetCustomListBox() : &rows; }
    UI::ListBox* Get()
    {
        return rows.IsBound() || rowCombo.IsBound() ? static_cast<UI::ListBox*>(GetRows()) : GetTexts();
    }
};

void AddRow(LuaConfig& file, const std::string& screen, const std::string& name, const Value& value)
{
    Lists lists(screen, name);
    std::string text;
    if (value.GetString(text))
    {
        Expect(lists.GetTexts()->AddItem("", LocString(Localizer::String2LocString(text))) >= 0, screen,
               name);
        return;
    }
    std::string look;
    file.PushTable(value.GetName());
    file.GetString("template", look);
    UI::CustomListBox& list = *lists.GetRows();
    const int row = list.AddItem(look.c_str());
    Expect(row >= 0, screen, name);
    for (Value part = file.IterateBegin(); part != file.IterateEnd(); ++part)
    {
        const std::string child = part.GetName();
        if (child != "template")
        {
            Expect(SetWidget({screen, &list, row}, child, part), screen + "/" + name, child);
        }
    }
    file.PopTable();
}
}

void FillScreens(const std::vector<std::string>& screens, const std::string& path)
{
    const std::string& screen = screens.back();
    LuaConfig file;
    if (!LuaConfigSave::LoadLua(file, path))
    {
        throw std::runtime_error(path + " can't be read");
    }
    ForEach(file, "widgets", [&](const std::string& name, const Value& value) {
        Expect(std::any_of(screens.rbegin(), screens.rend(),
                           [&](const std::string& each) { return SetWidget({each}, name, value); }),
               screen, name);
    });
    ForEach(file, "rows", [&](const std::string& name, const Value&) {
        ForEach(file, name.c_str(),
                [&](const std::string&, const Value& row) { AddRow(file, screen, name, row); });
    });
    ForEach(file, "selected", [&](const std::string& name, const Value& value) {
        double row = 0;
        value.GetNumber(row);
        Lists(screen, name).Get()->SelectItem(int(row) - 1);
    });
    ForEach(file, "hidden", [&](const std::string&, const Value& value) {
        std::string name;
        value.GetString(name);
        UI::GenericWidget(screen.c_str(), name.c_str()).Hide();
    });
    if (file.TableExists("pointer"))
    {
        double x = 0, y = 0;
        file.PushTable("pointer");
        file.GetNumber("1", x);
        file.GetNumber("2", y);
        file.PopTable();
        Plat::InputEvent move;
        move.x = float(x);
        move.y = float(y);
        UI::ScreenManager::i()->InjectInput(move);
    }
}
