#include "tools/makedata/land/MapText.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <lua.hpp>
#include <sstream>

#include "kits/calc/Text.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaSandbox.h"
#include "kits/vault/FilePath.h"

using Modeller::Value;

namespace
{
enum FieldType
{
    Number,
    Size,   // a number, or two for x and z
    Place,  // {x, z}
    Places, // {x, z}, or a list of them
    Range,  // {from, to}
    Text,
    Texts, // a text, or a list of them
    Flag
};

/// A field means the same to all words that have it.
struct Field
{
    const char* name;
    FieldType type;
};

constexpr Field Fields[] = {
    {"above", Range},   {"along", Places},   {"at", Places},      {"axis", Number},   {"back", Number},
    {"banks", Number},  {"cliff", Flag},     {"closed", Flag},    {"count", Number},  {"depth", Number},
    {"edge", Number},   {"facing", Number},  {"ford", Number},    {"fords", Places},  {"ground", Text},
    {"groves", Number}, {"height", Number},  {"kind", Texts},     {"length", Number}, {"level", Number},
    {"light", Text},    {"name", Text},      {"once", Flag},      {"radius", Size},   {"rim", Number},
    {"rough", Number},  {"seed", Number},    {"shore", Number},   {"share", Number},  {"size", Size},
    {"slope", Range},   {"smooth", Number},  {"spacing", Number}, {"step", Number},   {"straight", Flag},
    {"symmetry", Text}, {"towards", Number}, {"turn", Number},    {"width", Number},  {"within", Places},
};

/// What a word may say, beside the fields of the area that it is about.
struct Word
{
    const char* name;
    const char* fields;
    bool hasArea = true;
};

constexpr const char* AreaFields = "at radius size turn along width straight within rough once";

constexpr Word Words[] = {
    {"map", "size symmetry axis seed height rim light", false},
    {"swell", "height length towards", false},
    {"noise", "height size edge seed"},
    {"hill", "height edge"},
    {"ridge", "height edge"},
    {"basin", "depth edge"},
    {"plateau", "height edge cliff"},
    {"terraces", "step edge"},
    {"cliff", "along height back straight rough once", false},
    {"ramp", "edge"},
    {"river", "along width depth banks fords ford straight once", false},
    {"lake", "depth banks"},
    {"ford", "depth edge"},
    {"island", "height edge"},
    {"road", "along width smooth straight once", false},
    {"track", "along width smooth straight once", false},
    {"start", "at height level edge once", false},
    {"point", "at level once", false},
    {"marker", "name at radius", false},
    {"paint", "ground share above slope shore edge"},
    {"grass", "kind share above slope shore edge"},
    {"wood", "kind spacing count groves seed"},
    {"rocks", "kind spacing count groves seed"},
    {"houses", "kind spacing count groves seed"},
    {"tree", "at kind facing once", false},
    {"rock", "at kind facing once", false},
    {"house", "at kind facing once", false},
    {"wall", "along closed straight once", false},
    {"fence", "along closed straight once", false},
    {"crates", "at kind facing once", false},
};

constexpr const char* Ending = ".lua";

/// Of the disk, not of the data folder.
bool IsFile(const std::string& path)
{
    return path.ends_with(Ending);
}

std::vector<std::string> GetFieldNames(const Word& word)
{
    std::istringstream text((word.hasArea ? std::string(AreaFields) + " " : "") + word.fields);
    std::vector<std::string> names;
    for (std::string name; text >> name;)
    {
        names.push_back(name);
    }
    return names;
}

bool IsPlace(const Value& value)
{
    return value.IsTable() && value.GetList().size() == 2 && value.At(0).IsNumber() && value.At(1).IsNumber();
}

/// What the value should have been; null when it is that.
const char* FindFault(const Value& value, FieldType type)
{
    const auto& areAll = [&](auto&& suits) {
        return value.IsTable() && !value.GetList().empty() && std::ranges::all_of(value.GetList(), suits);
    };
    switch (type)
    {
    case Number:
        return value.IsNumber() ? nullptr : "must be a number";
    case Size:
        return value.IsNumber() || IsPlace(value) ? nullptr : "must be a number, or two: { x, z }";
    case Place:
        return IsPlace(value) ? nullptr : "must be a place: { x, z }";
    case Places:
        return IsPlace(value) || areAll(IsPlace) ? nullptr : "must be a place, { x, z }, or a list of places";
    case Range:
        return IsPlace(value) ? nullptr : "must be a range: { from, to }";
    case Text:
        return value.IsText() ? nullptr : "must be a text";
    case Texts:
        return value.IsText() || areAll(std::mem_fn(&Value::IsText)) ? nullptr
                                                                     : "must be a text, or a list of texts";
    case Flag:
        return value.IsNumber() || value.IsText() || value.IsTable() ? "must be true or false" : nullptr;
    }
    return nullptr;
}

std::string Join(const std::vector<std::string>& names)
{
    std::string all;
    for (const std::string& name : names)
    {
        all += (all.empty() ? "" : ", ") + name;
    }
    return all;
}

void CheckFields(const Word& word, const Value& fields)
{
    const std::vector<std::string> names = GetFieldNames(word);
    if (!fields.GetList().empty())
    {
        fields.Refuse("has a value without a name; it knows " + Join(names));
    }
    for (const auto& [name, value] : fields.GetFields())
    {
        if (!std::ranges::count(names, name))
        {
            fields.Refuse("has no field \"" + name + "\"; it knows " + Join(names));
        }
        if (const char* fault = FindFault(value, std::ranges::find(Fields, name, &Field::name)->type))
        {
            value.Refuse(fault);
        }
        // of an area, unless the word has a size of its own
        if (name == "size" && value.IsNumber() && !std::strstr(word.fields, "size"))
        {
            value.Refuse("must be { width, depth }");
        }
    }
}

/// Upvalues: the list of words, the name of this one.
int AddWord(lua_State* L)
{
    luaL_checktype(L, 1, LUA_TTABLE);
    auto& words = *static_cast<std::vector<MapWord>*>(lua_touserdata(L, lua_upvalueindex(1)));
    const char* name = lua_tostring(L, lua_upvalueindex(2));
    luaL_where(L, 1);
    bool isCopied = false;
    {
        const std::string place = std::string(lua_tostring(L, -1)) + name;
        try
        {
            words.push_back({name, place, Value::FromLua(L, 1, place)});
            isCopied = true;
        }
        catch (const std::exception& error)
        {
            lua_pushstring(L, error.what());
        }
    }
    return isCopied ? 0 : lua_error(L);
}

int RefuseName(lua_State* L)
{
    return luaL_error(L, "there is no word \"%s\"; docs/maps.md lists them all", lua_tostring(L, 2));
}

void PrepareWords(lua_State* L, std::vector<MapWord>& words)
{
    for (const Word& word : Words)
    {
        lua_pushlightuserdata(L, &words);
        lua_pushstring(L, word.name);
        lua_pushcclosure(L, AddWord, 2);
        lua_setglobal(L, word.name);
    }
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    lua_newtable(L);
    lua_pushcfunction(L, RefuseName);
    lua_setfield(L, -2, "__index");
    lua_setmetatable(L, -2);
    lua_pop(L, 1);
}

std::string ReadFile(std::string path)
{
    if (!IsFile(path))
    {
        path = "Data:" + path + Ending;
        FilePath::ConvertFromAlias(path, StreamRead);
    }
    std::ifstream file(path);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    if (!file || text.starts_with(LUA_SIGNATURE[0]))
    {
        throw std::runtime_error("there is no map text " + path);
    }
    return text;
}
}

std::vector<std::string> MapText::GetAll()
{
    std::string data = "Data:Scenarios";
    if (!FilePath::ConvertFromAlias(data, StreamRead))
    {
        return {};
    }
    const std::filesystem::path root = std::filesystem::path(data).parent_path();
    std::vector<std::string> maps;
    for (const char* folder : {"Scenarios", "Packs"})
    {
        if (!std::filesystem::is_directory(root / folder))
        {
            continue;
        }
        for (const auto& entry : std::filesystem::recursive_directory_iterator(root / folder))
        {
            if (entry.path().extension() == Ending)
            {
                std::string path = entry.path().lexically_relative(root).replace_extension().string();
                std::ranges::replace(path, '/', '\\');
                maps.push_back(path);
            }
        }
    }
    std::ranges::sort(maps);
    return maps;
}

std::string MapText::GetName(const std::string& path)
{
    const std::string file = path.substr(path.find_last_of("/\\") + 1);
    return IsFile(file) ? file.substr(0, file.rfind('.')) : file;
}

std::string MapText::Find(const std::string& given)
{
    if (IsFile(given))
    {
        return given;
    }
    std::string name = given, known;
    std::ranges::replace(name, '/', '\\');
    for (const std::string& path : GetAll())
    {
        const std::string file = GetName(path);
        if (StrEqualNoCase(path.c_str(), name.c_str()) || StrEqualNoCase(file.c_str(), name.c_str()))
        {
            return path;
        }
        known += " " + file;
    }
    throw std::runtime_error("there is no map " + name + "; there are" + known);
}

std::vector<MapWord> MapText::Read(const std::string& path)
{
    const std::string file = GetName(path) + Ending, text = ReadFile(path);
    LuaConfig config(file);
    for (const char* library : {LuaConfig::STDLIB_MATH, LuaConfig::STDLIB_STRING, LuaConfig::STDLIB_TABLE})
    {
        config.RegisterLibrary(library);
    }
    std::vector<MapWord> words;
    lua_State* L = config.GetLuaState();
    PrepareWords(L, words);
    LuaConfine(config, std::chrono::seconds(10)); // it ends whatever the text says
    const LuaAllowance allowance(L);
    if (luaL_loadbuffer(L, text.data(), text.size(), ("@" + file).c_str()) != 0 || lua_pcall(L, 0, 0, 0) != 0)
    {
        throw std::runtime_error(lua_isstring(L, -1) ? lua_tostring(L, -1) : file + " has failed");
    }
    for (const MapWord& word : words)
    {
        CheckFields(*std::ranges::find(Words, word.name, &Word::name), word.fields);
    }
    return words;
}
