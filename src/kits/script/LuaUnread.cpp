#include "kits/script/LuaUnread.h"

#include <algorithm>

#include "kits/calc/NearestName.h"
#include "kits/script/LuaNotes.h"

namespace
{
constexpr size_t MostProblems = 10; // of a file, which may come from a stranger
constexpr size_t LongestLabel = 60;
constexpr int MaxDepth = 40;
constexpr const char* KindNames[] = {"", "true or false", "a number", "a text in quotes", "a table"};

/// Letters of the file as a line of the log can take them.
std::string MakeLabel(std::string_view text)
{
    std::string label(text.substr(0, LongestLabel));
    std::replace_if(
        label.begin(), label.end(), [](char c) { return c >= 0 && c < ' '; }, '?');
    return label;
}

bool IsNumber(std::string_view name)
{
    return !name.empty() && name.find_first_not_of("0123456789") == std::string_view::npos;
}

/// "line 12: ", with the file's name only when the file has included it.
std::string FindLine(lua_State* L)
{
    lua_Debug caller{}, file{};
    lua_getstack(L, 1, &caller);
    lua_getinfo(L, "Sl", &caller);
    for (int level = 1; lua_getstack(L, level, &file) == 1; ++level)
    {
        lua_getinfo(L, "S", &file);
    }
    return std::string_view(caller.short_src) == file.short_src
               ? Fault::Format("line %d: ", caller.currentline)
               : FindScriptLine(L);
}

std::string DescribeWanted(unsigned wanted)
{
    std::string text;
    for (unsigned kind = LuaConfig::Boolean; kind <= LuaConfig::Table; ++kind)
    {
        if (wanted & 1u << kind)
        {
            text += (text.empty() ? "" : " or ") + std::string(KindNames[kind]);
        }
    }
    return text;
}

/// Goes through tables that readers have entered.
class Search
{
public:
    Search(lua_State* L, const LuaUnread::Notes& notes) : mL(L), mNotes(notes) {}

    /// The table lies on top of the stack.
    void LookAt(const std::string& path, int depth)
    {
        const auto found = mNotes.tables.find(lua_topointer(mL, -1));
        if (found == mNotes.tables.end() || depth > MaxDepth)
        {
            return;
        }
        const bool isGlobal = lua_rawequal(mL, -1, LUA_GLOBALSINDEX) != 0;
        for (const LuaKey& key : CollectKeys(mL, -1))
        {
            if (problems.size() >= MostProblems)
            {
                return;
            }
            if (isGlobal && mNotes.before.contains(key.text))
            {
                continue;
            }
            lua_checkstack(mL, 8);
            key.Push(mL);
            lua_rawget(mL, -2);
            LookAtValue(found->second, key, path, depth);
            lua_pop(mL, 1);
        }
    }

    std::vector<std::string> problems;

private:
    void LookAtValue(const LuaUnread::Notes::Table& table, const LuaKey& key, const std::string& path,
                     int depth)
    {
        const auto value = table.values.find(key.text);
        const std::string name = GetPath(path, key);
        if (value != table.values.end() && !value->second.isRead && value->second.wanted)
        {
            problems.push_back(name + " must be " + DescribeWanted(value->second.wanted));
        }
        else if (value == table.values.end() && !table.isWalked && !lua_isfunction(mL, -1))
        {
            problems.push_back(name + " is unknown" + AskFor(key.text));
        }
        else if (lua_istable(mL, -1))
        {
            LookAt(name + ".", depth + 1);
        }
    }

    /// Widgets of a screen are found more easily by their names and kinds than by their places in lists.
    std::string GetPath(const std::string& path, const LuaKey& key)
    {
        if (key.isNumber && lua_istable(mL, -1))
        {
            const LuaStackGuard guard(mL);
            lua_pushliteral(mL, "name"); // past metatables: their code would run unprotected
            lua_rawget(mL, -2);
            lua_pushliteral(mL, "kind");
            lua_rawget(mL, -3);
            if (lua_type(mL, -2) == LUA_TSTRING)
            {
                return MakeLabel(lua_tostring(mL, -2));
            }
            if (lua_type(mL, -1) == LUA_TSTRING)
            {
                return path + MakeLabel(lua_tostring(mL, -1));
            }
        }
        return path + MakeLabel(key.text);
    }

    std::string AskFor(const std::string& misspelt) const
    {
        NearestName nearest(misspelt);
        for (const std::string& name : mNotes.names)
        {
            if (name != misspelt) // known, but not here
            {
                nearest.Offer(name);
            }
        }
        return IsNumber(misspelt) ? "" : nearest.Ask();
    }

    lua_State* const mL;
    const LuaUnread::Notes& mNotes;
};
}

void LuaUnread::Notes::Ask(lua_State* L, std::string_view name, LuaConfig::Kind wanted)
{
    if (!names.contains(name) && !IsNumber(name))
    {
        names.emplace(name);
    }
    const int type = lua_type(L, -1);
    if (type == LUA_TNIL)
    {
        return;
    }
    std::map<std::string, Value, std::less<>>& values = tables[lua_topointer(L, -2)].values;
    auto value = values.find(name);
    if (value == values.end())
    {
        value = values.emplace(name, Value()).first;
    }
    constexpr int types[] = {LUA_TNIL, LUA_TBOOLEAN, LUA_TNUMBER, LUA_TSTRING, LUA_TTABLE};
    if (wanted != LuaConfig::Nil && type == types[wanted])
    {
        value->second.isRead = true;
    }
    else if (wanted != LuaConfig::Nil)
    {
        value->second.wanted |= 1u << wanted;
    }
}

int LuaUnread::Notes::NoteUndefined(lua_State* L)
{
    return RunForLua(
        L,
        [](lua_State* L, void*) {
            Notes* notes = LuaConfig::Data::Of(L)->notes;
            if (notes && notes->undefined.size() < MostProblems && lua_type(L, 2) == LUA_TSTRING)
            {
                notes->undefined.emplace_back(FindLine(L), lua_tostring(L, 2));
            }
            return 0;
        },
        nullptr);
}

LuaUnread::LuaUnread(LuaConfig& config) : mConfig(config), mNotes(std::make_unique<Notes>())
{
    LuaConfig::Data& data = config.GetData();
    lua_State* L = data.L;
    const LuaStackGuard guard(L);
    lua_checkstack(L, 8);
    for (const LuaKey& key : CollectKeys(L, LUA_GLOBALSINDEX))
    {
        mNotes->before.insert(key.text);
    }
    mNotes->tables[lua_topointer(L, LUA_GLOBALSINDEX)];
    data.notes = mNotes.get();

    lua_newtable(L);
    lua_pushcfunction(L, Notes::NoteUndefined);
    lua_setfield(L, -2, "__index");
    lua_setmetatable(L, LUA_GLOBALSINDEX);
}

LuaUnread::~LuaUnread()
{
    mConfig.GetData().notes = nullptr;
}

std::vector<std::string> LuaUnread::Find()
{
    const LuaConfig::Data& data = mConfig.GetData();
    const LuaStackGuard guard(data.L);
    lua_checkstack(data.L, 8);
    data.PushCurrentTable(data.L);
    Search search(data.L, *mNotes);
    for (const auto& [line, name] : std::exchange(mNotes->undefined, {}))
    {
        NearestName nearest(name);
        for (const std::string& known : mNotes->before)
        {
            nearest.Offer(known);
        }
        search.problems.push_back(line + MakeLabel(name) + " means nothing" +
                                  (nearest.Ask().empty() ? "; texts need quotes" : nearest.Ask()));
    }
    search.LookAt("", 0);
    return std::move(search.problems);
}
