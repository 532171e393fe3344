#include "kits/script/LuaConfig.h"

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/script/LuaBinding.h"
#include "kits/script/LuaSandbox.h"
#include "kits/script/LuaState.h"
#include "kits/vault/FilePath.h"

namespace
{
template<class T> bool GetLimited(const LuaConfig& config, std::string_view key, T& out)
{
    double value;
    if (!config.GetNumber(key, value))
    {
        return false;
    }
    double lowest = double(std::numeric_limits<T>::lowest()), highest = double(std::numeric_limits<T>::max());
    if constexpr (std::is_floating_point_v<T>)
    {
        out = std::isfinite(value) ? T(std::clamp(value, lowest, highest)) : T(value);
    }
    else
    {
        out = std::isnan(value) ? 0 : T(std::clamp(value, lowest, highest));
    }
    return true;
}
}

bool LCGetBool(const LuaConfig& config, std::string_view key, bool& out)
{
    const bool value = config.GetBoolean(key, false);
    if (value != config.GetBoolean(key, true)) // absent
    {
        return false;
    }
    out = value;
    return true;
}

bool LCGetInt(const LuaConfig& config, std::string_view key, int32_t& out)
{
    return GetLimited(config, key, out);
}

bool LCGetLong(const LuaConfig& config, std::string_view key, int32_t& out)
{
    return GetLimited(config, key, out);
}

bool LCGetULong(const LuaConfig& config, std::string_view key, uint32_t& out)
{
    return GetLimited(config, key, out);
}

bool LCGetULongBigNumberSafe(const LuaConfig& config, std::string_view key, uint32_t& out)
{
    return GetLimited(config, key, out);
}

bool LCGetFloat(const LuaConfig& config, std::string_view key, float& out)
{
    return GetLimited(config, key, out);
}

bool LCGetString(const LuaConfig& config, std::string_view key, std::string& out)
{
    return config.GetString(key, out);
}

bool LCGetString(const LuaConfig& config, std::string_view key, char* out, size_t size)
{
    return config.GetString(key, out, size);
}

bool LCGetWString(const LuaConfig& config, std::string_view key, std::u16string& out)
{
    std::string text;
    if (!config.GetString(key, text))
    {
        return false;
    }
    out = Fault::ToWide(text);
    return true;
}

bool LCGetWString(const LuaConfig& config, std::string_view key, char16_t* out, size_t size)
{
    std::string text;
    if (!config.GetString(key, text))
    {
        return false;
    }
    Fault::ToWide(text, out, size);
    return true;
}

void LCSetBool(LuaConfig& config, std::string_view key, bool value)
{
    config.SetBoolean(key, value);
}
void LCSetInt(LuaConfig& config, std::string_view key, int32_t value)
{
    config.SetNumber(key, value);
}
void LCSetLong(LuaConfig& config, std::string_view key, int32_t value)
{
    config.SetNumber(key, value);
}
void LCSetULong(LuaConfig& config, std::string_view key, uint32_t value)
{
    config.SetNumber(key, value);
}
void LCSetULongBigNumberSafe(LuaConfig& config, std::string_view key, uint32_t value)
{
    config.SetNumber(key, value);
}
void LCSetFloat(LuaConfig& config, std::string_view key, float value)
{
    config.SetNumber(key, value);
}
void LCSetString(LuaConfig& config, std::string_view key, std::string_view value)
{
    config.SetString(key, value);
}
void LCSetWString(LuaConfig& config, std::string_view key, std::u16string_view value)
{
    config.SetString(key, Fault::ToNarrow(value));
}

namespace LuaConfigSave
{
namespace
{
constexpr int MaxDepth = 150; // Lua's own parser reads back 200

/// Writes values as Lua source.
class Writer
{
public:
    explicit Writer(lua_State* L) : mL(L) {}

    bool WriteGlobals(const std::set<std::string>& except)
    {
        for (const LuaKey& key : SortedKeys(LUA_GLOBALSINDEX))
        {
            key.Push(mL);
            lua_rawget(mL, LUA_GLOBALSINDEX);
            if (!except.contains(key.text) && IsData())
            {
                if (!key.isNumber && IsName(key.text))
                {
                    mOut += key.text;
                }
                else
                {
                    mOut += "_G";
                    WriteKey(key);
                }
                mOut += " = ";
                WriteValue();
                mOut += '\n';
            }
            lua_pop(mL, 1);
        }
        return mComplete;
    }

    const std::string& GetText() const { return mOut; }

private:
    std::vector<LuaKey> SortedKeys(int table)
    {
        std::vector<LuaKey> keys = CollectKeys(mL, table);
        auto texts = std::find_if(keys.begin(), keys.end(), [](const LuaKey& key) { return !key.isNumber; });
        std::sort(texts, keys.end(), [](const LuaKey& a, const LuaKey& b) { return a.text < b.text; });
        return keys;
    }

    static bool IsName(std::string_view text)
    {
        static const std::set<std::string_view> reserved = {
            "and",   "break", "do",  "else", "elseif", "end",    "false", "for",  "function", "if",   "in",
            "local", "nil",   "not", "or",   "repeat", "return", "then",  "true", "until",    "while"};
        auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; };
        return !text.empty() && isLetter(text[0]) && !reserved.contains(text) &&
               std::all_of(text.begin(), text.end(),
                           [&](char c) { return isLetter(c) || (c >= '0' && c <= '9'); });
    }

    /// Can the value on top of the stack be written here?
    bool IsData()
    {
        int type = lua_type(mL, -1);
        if (type != LUA_TTABLE)
        {
            return type == LUA_TBOOLEAN || type == LUA_TNUMBER || type == LUA_TSTRING;
        }
        if (std::find(mAbove.begin(), mAbove.end(), lua_topointer(mL, -1)) != mAbove.end())
        {
            dbTimeStampedTracefAux("SCRIPT -- a table that contains itself is not saved there");
            return false;
        }
        if (mAbove.size() < MaxDepth)
        {
            return true;
        }
        dbTimeStampedTracefAux("SCRIPT -- tables lie too deep to be saved");
        mComplete = false;
        return false;
    }

    void WriteValue()
    {
        switch (lua_type(mL, -1))
        {
        case LUA_TBOOLEAN:
            mOut += lua_toboolean(mL, -1) ? "true" : "false";
            break;
        case LUA_TNUMBER:
            WriteNumber(lua_tonumber(mL, -1));
            break;
        case LUA_TSTRING:
        {
            size_t size;
            const char* text = lua_tolstring(mL, -1, &size);
            WriteText({text, size});
            break;
        }
        default:
            WriteTable();
        }
    }

    void WriteTable()
    {
        lua_checkstack(mL, 8);
        mAbove.push_back(lua_topointer(mL, -1));
        mOut += "{\n";
        double next = 1; // the entries from 1 on need no key until one is missing
        for (const LuaKey& key : SortedKeys(-1))
        {
            key.Push(mL);
            lua_rawget(mL, -2);
            if (IsData())
            {
                mOut.append(mAbove.size(), '\t');
                if (key.isNumber && key.number == next)
                {
                    ++next;
                }
                else
                {
                    WriteKey(key);
                    mOut += " = ";
                }
                WriteValue();
                mOut += ",\n";
            }
            lua_pop(mL, 1);
        }
        mAbove.pop_back();
        mOut.append(mAbove.size(), '\t');
        mOut += '}';
    }

    void WriteKey(const LuaKey& key)
    {
        mOut += '[';
        if (key.isNumber)
        {
            WriteNumber(key.number);
        }
        else
        {
            WriteText(key.text);
        }
        mOut += ']';
    }

    void WriteNumber(double value)
    {
        if (std::isnan(value))
        {
            mOut += "(0/0)";
        }
        else if (std::isinf(value))
        {
            mOut += value > 0 ? "1e999" : "-1e999";
        }
        else
        {
            Fault::Append(mOut, "%.17g", value);
        }
    }

    void WriteText(std::string_view text)
    {
        mOut += '"';
        for (char c : text)
        {
            if (c == '"' || c == '\\')
            {
                mOut += '\\';
            }
            if (static_cast<unsigned char>(c) < 32 || c == 127)
            {
                mOut += {'\\', char('0' + c / 100), char('0' + c / 10 % 10), char('0' + c % 10)};
            }
            else
            {
                mOut += c;
            }
        }
        mOut += '"';
    }

    lua_State* mL;
    std::string mOut;
    std::vector<const void*> mAbove; // the tables around the present one
    bool mComplete = true;
};

/// What the data would take when each table and text was there as often as others refer to it. Whoever reads
/// the data copies it like that, and a short file can name one long text a million times.
class UnfoldedSize
{
public:
    explicit UnfoldedSize(lua_State* L) : mL(L) {}

    /// Adds the value on top of the stack. False: too much.
    bool Add()
    {
        constexpr size_t valueSize = 16, maxSize = 64u << 20; // bytes
        mSize += valueSize + (lua_type(mL, -1) == LUA_TSTRING ? lua_objlen(mL, -1) : 0);
        return mSize <= maxSize && (!lua_istable(mL, -1) || AddEntries());
    }

private:
    bool AddEntries()
    {
        const void* table = lua_topointer(mL, -1);
        if (mAbove.size() >= MaxDepth || std::ranges::find(mAbove, table) != mAbove.end())
        {
            return true; // readers don't get there either
        }
        lua_checkstack(mL, 8);
        mAbove.push_back(table);
        bool fits = true;
        for (lua_pushnil(mL); fits && luax_next(mL, -2); lua_pop(mL, 1))
        {
            fits = Add();
        }
        mAbove.pop_back();
        return fits;
    }

    lua_State* mL;
    std::vector<const void*> mAbove;
    size_t mSize = 0;
};

/// Of all that isn't the state's own.
bool IsTooMuch(const LuaConfig::Data& data, lua_State* L)
{
    const LuaStackGuard guard(L);
    lua_checkstack(L, 8);
    UnfoldedSize size(L);
    for (lua_pushnil(L); luax_next(L, LUA_GLOBALSINDEX); lua_pop(L, 1))
    {
        const bool isOwn = lua_type(L, -2) == LUA_TSTRING && data.ownGlobals.contains(lua_tostring(L, -2));
        if (!isOwn && !size.Add())
        {
            return true;
        }
    }
    return false;
}

/// To remove them one by one could take as long as reading them.
void ReplaceGlobals(LuaConfig::Data& data, lua_State* L)
{
    lua_newtable(L);
    for (const std::string& name : data.ownGlobals)
    {
        lua_pushstring(L, name.c_str());
        lua_pushvalue(L, -1);
        lua_rawget(L, LUA_GLOBALSINDEX);
        lua_rawset(L, -3);
    }
    lua_pushvalue(L, -1);
    lua_setfield(L, -2, "_G");
    lua_replace(L, LUA_GLOBALSINDEX);
    data.RestoreStack();
}

/// Whoever reads the data goes over it as this does. False, and all data is gone, when that is too much.
bool CheckSize(LuaConfig::Data& data, const std::string& file)
{
    lua_State* L = data.GetStack();
    std::string problem;
    try
    {
        if (!IsTooMuch(data, L))
        {
            return true;
        }
        problem = "holds too much data";
    }
    catch (const LuaBinding::Exception& error)
    {
        problem = error.what();
    }
    ReplaceGlobals(data, L);
    data.Alert(Fault::Format("%s: %s", file, problem).c_str());
    return false;
}
}

bool LoadLua(LuaConfig& config, std::string_view path)
{
    std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
    return stream && LoadLua(config, *stream);
}

bool LoadLua(LuaConfig& config, std::u16string_view path)
{
    return LoadLua(config, Fault::ToNarrow(path));
}

namespace
{
/// False, with an alert, when the file is too large.
bool ReadFile(LuaConfig::Data& data, ByteStream& stream, std::string& code)
{
    constexpr size_t maxSize = 64u << 20; // bytes
    const uint64_t size = ByteStreamAdapter(stream).GetRemaining();
    if (size > maxSize)
    {
        data.Alert(Fault::Format("%s: the file is too large", stream.GetName()).c_str());
        return false;
    }
    code.resize(size);
    code.resize(stream.Read(code.data(), code.size()));
    return true;
}
}

bool LoadLua(LuaConfig& config, ByteStream& stream)
{
    LuaConfig::Data& data = config.GetData();
    const std::string name(stream.GetName());
    std::string code;
    if (!ReadFile(data, stream, code))
    {
        return false;
    }
    const bool isData = data.libraries.empty();
    const LuaAllowance allowance(data.GetStack(), isData);
    return data.Run(code, "@" + name) && (!isData || CheckSize(data, name));
}

bool SaveLua(ByteStream& stream, const LuaConfig& config)
{
    lua_State* L = config.GetData().GetStack();
    LuaStackGuard guard(L);
    lua_checkstack(L, 8);
    Writer writer(L);
    bool complete = writer.WriteGlobals(config.GetData().ownGlobals);
    const std::string& text = writer.GetText();
    return stream.Write(text.data(), text.size()) == text.size() && complete;
}
}

bool LuaConfig::Data::PushFile(std::string_view path)
{
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
    std::string code;
    return stream && LuaConfigSave::ReadFile(*this, *stream, code) &&
           PushCode(code, "@" + std::string(stream->GetName()));
}

AttributesLua::AttributesLua(LuaConfig& config) : mConfig(config) {}

bool AttributesLua::HasTable(std::string_view name) const
{
    return mConfig.TableExists(name);
}

bool AttributesLua::Enter(std::string_view name)
{
    return mConfig.TableExists(name) && mConfig.PushTable(name);
}

bool AttributesLua::Enter(int i)
{
    return Enter(std::to_string(i + 1));
}

void AttributesLua::Leave()
{
    mConfig.PopTable();
}

int AttributesLua::GetCount() const
{
    int count = 0;
    while (mConfig.GetType(std::to_string(count + 1)) != LuaConfig::Nil)
    {
        ++count;
    }
    return count;
}

bool AttributesLua::GetString(int i, std::string& out) const
{
    return mConfig.GetString(std::to_string(i + 1), out);
}

bool AttributesLua::GetString(std::string_view name, std::string& out) const
{
    return mConfig.GetString(name, out);
}
