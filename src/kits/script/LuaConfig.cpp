#include "kits/script/LuaConfig.h"

#include "kits/fault/Assert.h"
#include "kits/fault/Crash.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaNotes.h"
#include "kits/script/LuaSandbox.h"
#include "kits/script/LuaState.h"

namespace
{
constexpr size_t MaxTables = 100;              // inside each other; readers call themselves for each
constexpr const char* PrintFunction = "print"; // in the registry, whatever scripts do to the global

/// What goes on inside one of Lua's own functions can't be stopped otherwise. Only large blocks are refused:
/// our own code asks for small ones outside of protected calls. The largest table is one that Lua can still
/// rebuild within a second when all its keys were chosen to share a place.
bool MayGrow(LuaConfig::Data& data, size_t size)
{
    constexpr size_t smallBlock = 64u << 10, largestBlock = 4u << 20, mostMemory = 256u << 20;
    if (!data.limited || data.running == 0 || size <= smallBlock)
    {
        return true;
    }
    if (size > largestBlock || data.memory + size > mostMemory)
    {
        data.Exhaust(data.thread, "the script takes too much memory");
    }
    else if (data.clock->IsOver())
    {
        data.Exhaust(data.thread, LuaConfig::Data::TooLate);
    }
    return !data.exhausted;
}

void* Allocate(void* user, void* old, size_t oldSize, size_t size)
{
    auto& data = *static_cast<LuaConfig::Data*>(user);
    if (size == 0)
    {
        std::free(old);
        data.memory -= oldSize;
        return nullptr;
    }
    if (size > oldSize && !MayGrow(data, size))
    {
        return nullptr;
    }
    void* block = std::realloc(old, size);
    if (block)
    {
        data.memory += size - oldSize;
    }
    return block;
}

int Panic(lua_State* L)
{
    const char* text = lua_tostring(L, -1);
    dbFatalfAux("SCRIPT -- error outside of a protected call: %s", text ? text : "?");
}

/// A script that has used up its allowance can't be stopped by an error that its own code may catch: then
/// every function that catches errors passes them on.
int FinishProtected(lua_State* L, int status, const LuaCallMark& mark)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    mark.Restore(data, status != 0);
    data.isYielding = false;
    if (data.exhausted)
    {
        return lua_error(L);
    }
    lua_pushboolean(L, status == 0);
    lua_insert(L, 1);
    return lua_gettop(L);
}

int ProtectedCall(lua_State* L)
{
    luaL_checkany(L, 1);
    LuaCallMark mark(*LuaConfig::Data::Of(L));
    int status = lua_pcall(L, lua_gettop(L) - 1, LUA_MULTRET, 0);
    return FinishProtected(L, status, mark);
}

/// Upvalue: the script's handler. It would run inside the hook that failed, where nothing is counted.
int HandleUnlessInHook(lua_State* L)
{
    const LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    if (data.exhausted || data.isYielding)
    {
        return 1;
    }
    lua_pushvalue(L, lua_upvalueindex(1));
    lua_insert(L, 1);
    lua_call(L, 1, 1);
    return 1;
}

int ProtectedCallWithHandler(lua_State* L)
{
    luaL_checkany(L, 2);
    lua_settop(L, 2);
    lua_pushcclosure(L, HandleUnlessInHook, 1);
    lua_insert(L, 1); // the handler under the function
    LuaCallMark mark(*LuaConfig::Data::Of(L));
    int status = lua_pcall(L, 0, LUA_MULTRET, 1);
    lua_remove(L, 1);
    return FinishProtected(L, status, mark);
}

int ResumeCoroutine(lua_State* L)
{
    LuaCallMark mark(*LuaConfig::Data::Of(L));
    lua_pushvalue(L, lua_upvalueindex(1));
    lua_insert(L, 1);
    lua_call(L, lua_gettop(L) - 1, LUA_MULTRET);
    bool failed = !lua_toboolean(L, 1);
    mark.Restore(*LuaConfig::Data::Of(L), failed);
    if (LuaConfig::Data::Of(L)->exhausted)
    {
        return lua_error(L); // the coroutine's own
    }
    return lua_gettop(L);
}

int PrintValues(lua_State* L)
{
    constexpr int64_t stepsForLine = 1000;
    Spend(L, stepsForLine);
    int count = lua_gettop(L);
    if (count == 0)
    {
        lua_pushliteral(L, "");
    }
    luaL_checkstack(L, 2 * count + 4, "too many values to print");
    for (int i = 1; i <= count; ++i)
    {
        if (i > 1)
        {
            lua_pushliteral(L, "\t");
        }
        lua_pushvalue(L, lua_upvalueindex(1)); // tostring
        lua_pushvalue(L, i);
        lua_call(L, 1, 1);
        if (!lua_isstring(L, -1))
        {
            return luaL_error(L, "'tostring' must return a string to 'print'");
        }
    }
    lua_concat(L, std::max(1, lua_gettop(L) - count));
    constexpr int64_t lettersForStep = 8;
    Spend(L, int64_t(lua_objlen(L, -1)) / lettersForStep);
    return RunForLua(
        L,
        [](lua_State* L, void*) {
            constexpr size_t maxLines = 10'000, maxLetters = 1000; // of a map's script
            LuaConfig::Data& data = *LuaConfig::Data::Of(L);
            const std::string text = lua_tostring(L, -1);
            if (!data.confined)
            {
                data.Print(text.c_str());
            }
            else if (data.printedLines++ < maxLines)
            {
                data.Print(text.substr(0, maxLetters).c_str());
            }
            return 0;
        },
        nullptr);
}

/// Lua's own tells the addresses of tables and functions, which differ between machines.
int DescribeValue(lua_State* L)
{
    luaL_checkany(L, 1);
    if (luaL_callmeta(L, 1, "__tostring"))
    {
        return 1;
    }
    const int type = lua_type(L, 1);
    if (type == LUA_TNUMBER || type == LUA_TSTRING)
    {
        lua_pushvalue(L, 1);
        lua_tostring(L, -1);
    }
    else
    {
        lua_pushstring(L, type != LUA_TBOOLEAN  ? lua_typename(L, type)
                          : lua_toboolean(L, 1) ? "true"
                                                : "false");
    }
    return 1;
}

/// A piece of source text. Some texts take the compiler very long, so the clock is looked at between the
/// pieces.
const char* ReadCode(lua_State* L, void* code, size_t* size)
{
    constexpr size_t pieceSize = 1000;
    auto& left = *static_cast<std::string_view*>(code);
    const std::string_view piece = left.substr(0, pieceSize);
    left.remove_prefix(piece.size());
    Spend(L, 0);
    *size = piece.size();
    return piece.data();
}

/// Pushes the function, or the error.
bool Compile(lua_State* L, std::string_view code, const char* chunkName)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    ++data.running;
    const bool isGood = lua_load(L, ReadCode, &code, chunkName) == 0;
    --data.running;
    if (data.exhausted && chunkName[0] == '@' && FindScriptLine(L).empty())
    {
        data.end = Fault::Format("%s: %s", chunkName + 1, data.end);
    }
    return isGood;
}

int LoadText(lua_State* L)
{
    size_t size;
    const char* code = luaL_checklstring(L, 1, &size);
    const char* chunkName = luaL_optstring(L, 2, code);
    if (size > 0 && code[0] == LUA_SIGNATURE[0])
    {
        lua_pushnil(L);
        lua_pushliteral(L, "byte code is not accepted");
        return 2;
    }
    Spend(L, int64_t(size)); // a letter takes about as long as an instruction
    if (Compile(L, {code, size}, chunkName))
    {
        return 1;
    }
    if (LuaConfig::Data::Of(L)->exhausted)
    {
        return lua_error(L);
    }
    lua_pushnil(L);
    lua_insert(L, -2);
    return 2;
}

/// Lua's own counts the values in an int, which may overflow.
int Unpack(lua_State* L)
{
    luaL_checktype(L, 1, LUA_TTABLE);
    const int64_t first = luaL_optint(L, 2, 1),
                  last = lua_isnoneornil(L, 3) ? int64_t(lua_objlen(L, 1)) : luaL_checkint(L, 3);
    const int64_t count = std::max<int64_t>(last - first + 1, 0);
    if (count > std::numeric_limits<int>::max() || !lua_checkstack(L, int(count)))
    {
        return luaL_error(L, "too many results to unpack");
    }
    for (int64_t i = first; i <= last; ++i)
    {
        Spend(L, 1);
        lua_rawgeti(L, 1, int(i));
    }
    return int(count);
}

/// Upvalue: Lua's own. Scripts that are counted can neither start the garbage collector nor see what it did.
int CollectGarbage(lua_State* L)
{
    const LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    if (!data.limited)
    {
        return lua_tocfunction(L, lua_upvalueindex(1))(L);
    }
    lua_pushinteger(L, 0);
    return 1;
}

bool IsRunning(lua_State* L)
{
    lua_Debug frame;
    return lua_getstack(L, 0, &frame) == 1;
}

/// "1" to "2147483647", as a list counts.
int ToListKey(std::string_view name)
{
    if (name.empty() || name.size() > 10 || name[0] == '0')
    {
        return 0;
    }
    int64_t value = 0;
    for (char c : name)
    {
        if (c < '0' || c > '9')
        {
            return 0;
        }
        value = value * 10 + (c - '0');
    }
    return value <= std::numeric_limits<int>::max() ? int(value) : 0;
}

/// Pushes the value of the table on top of the stack.
void PushField(lua_State* L, std::string_view name)
{
    if (int key = ToListKey(name))
    {
        lua_rawgeti(L, -1, key);
        if (!lua_isnil(L, -1))
        {
            return;
        }
        lua_pop(L, 1);
    }
    lua_pushlstring(L, name.data(), name.size());
    lua_rawget(L, -2);
}

/// Pops a value into the table that lies below it. A list entry whose key was written as text keeps that key.
void SetField(lua_State* L, std::string_view name)
{
    int key = ToListKey(name);
    lua_pushlstring(L, name.data(), name.size());
    if (key)
    {
        lua_pushvalue(L, -1);
        lua_rawget(L, -4);
        bool isText = !lua_isnil(L, -1);
        lua_pop(L, 1);
        if (!isText)
        {
            lua_pop(L, 1);
            lua_rawseti(L, -2, key);
            return;
        }
    }
    lua_insert(L, -2);
    lua_rawset(L, -3);
}

LuaConfig::Kind KindOf(lua_State* L, int index)
{
    switch (lua_type(L, index))
    {
    case LUA_TNIL:
    case LUA_TNONE:
        return LuaConfig::Nil;
    case LUA_TBOOLEAN:
        return LuaConfig::Boolean;
    case LUA_TNUMBER:
        return LuaConfig::Number;
    case LUA_TSTRING:
        return LuaConfig::String;
    case LUA_TTABLE:
        return LuaConfig::Table;
    case LUA_TFUNCTION:
        return LuaConfig::Function;
    default:
        return LuaConfig::Other;
    }
}

bool ReadString(lua_State* L, std::string& out)
{
    if (lua_type(L, -1) != LUA_TSTRING)
    {
        return false;
    }
    size_t size;
    const char* text = lua_tolstring(L, -1, &size);
    out.assign(text, size);
    return true;
}

/// A value of the current table on top of the stack for as long as this lives.
class Field
{
public:
    Field(const LuaConfig::Data& data, std::string_view name, LuaConfig::Kind wanted)
        : L(data.GetStack()), mGuard(L)
    {
        lua_checkstack(L, 8);
        data.PushCurrentTable(L);
        PushField(L, name);
        if (data.notes)
        {
            data.notes->Ask(L, name, wanted);
        }
    }

    lua_State* const L;

private:
    LuaStackGuard mGuard;
};

template<class Push> void Write(LuaConfig::Data& data, std::string_view name, Push push)
{
    if (data.isRegistering && data.tables.empty())
    {
        data.ownGlobals.emplace(name);
    }
    lua_State* L = data.GetStack();
    LuaStackGuard guard(L);
    lua_checkstack(L, 8);
    data.PushCurrentTable(L);
    push(L);
    SetField(L, name);
}
}

void LuaStateAlive::Release(int reference)
{
    std::lock_guard lock(mutex);
    released.push_back(reference);
}

void LuaKey::Push(lua_State* L) const
{
    if (isNumber)
    {
        lua_pushnumber(L, number);
    }
    else
    {
        lua_pushlstring(L, text.data(), text.size());
    }
}

std::vector<LuaKey> CollectKeys(lua_State* L, int table)
{
    std::vector<LuaKey> numbers, texts;
    lua_checkstack(L, 4);
    lua_pushvalue(L, table);
    for (lua_pushnil(L); luax_next(L, -2); lua_pop(L, 1))
    {
        if (lua_type(L, -2) == LUA_TNUMBER)
        {
            double number = lua_tonumber(L, -2);
            numbers.push_back({true, number, Fault::Format("%.14g", number)});
        }
        else if (lua_type(L, -2) == LUA_TSTRING)
        {
            size_t size;
            const char* text = lua_tolstring(L, -2, &size);
            texts.push_back({false, 0, std::string(text, size)});
        }
    }
    lua_pop(L, 1);
    std::sort(numbers.begin(), numbers.end(),
              [](const LuaKey& a, const LuaKey& b) { return a.number < b.number; });
    numbers.insert(numbers.end(), std::make_move_iterator(texts.begin()),
                   std::make_move_iterator(texts.end()));
    return numbers;
}

namespace
{
constexpr size_t MaxErrorText = 1024; // bytes, with the ending zero

/// -1 and the text when an exception came.
int Try(lua_State* L, int (*function)(lua_State*, void*), void* argument, char* text)
{
    LuaConfig::Data& data = *LuaConfig::Data::Of(L);
    LuaCallMark mark(data);
    LuaCallMark::context = L;
    int results = -1;
    try
    {
        results = function(L, argument);
    }
    catch (const dbFatalError& error)
    {
        data.fatal = std::current_exception();
        Fault::FormatTo(text, MaxErrorText, "%s", error.what());
    }
    catch (const std::exception& error)
    {
        Fault::FormatTo(text, MaxErrorText, "%s", error.what());
    }
    mark.Restore(data, results < 0);
    return results;
}
}

int RunForLua(lua_State* L, int (*function)(lua_State*, void*), void* argument)
{
    char text[MaxErrorText];
    int results = Try(L, function, argument, text);
    if (results >= 0)
    {
        return results;
    }
    lua_settop(L, 0);
    luaL_where(L, 1);
    lua_pushstring(L, text);
    lua_concat(L, 2);
    return lua_error(L);
}

lua_State* LuaCallMark::context = nullptr;

LuaCallMark::LuaCallMark(LuaConfig::Data& data) : before(context), tables(data.tables.size()) {}

void LuaCallMark::Restore(LuaConfig::Data& data, bool failed) const
{
    context = before;
    if (failed)
    {
        data.LeaveTables(tables);
    }
}

LuaConfig::Data::Data(LuaConfig& config, std::string_view name) : config(config), name(name)
{
    Open();
}

LuaConfig::Data::~Data()
{
    Close();
}

void LuaConfig::Data::Open()
{
    L = lua_newstate(Allocate, this);
    if (!L)
    {
        dbFatalfAux("SCRIPT -- no memory for a Lua state");
    }
    lua_atpanic(L, Panic);
    alive = std::make_shared<LuaStateAlive>();
    alive->config = &config;

    lua_pushcfunction(L, luaopen_base);
    lua_pushliteral(L, "");
    lua_call(L, 1, 0);

    // Files from other players are run here: nothing that reads files or byte code, and no userdata whose
    // destructor they could write.
    for (const char* removed : {"dofile", "loadfile", "load", "newproxy", "gcinfo"})
    {
        lua_pushnil(L);
        SetGlobalFromStack(L, removed);
    }
    lua_register(L, "pcall", ProtectedCall);
    lua_register(L, "xpcall", ProtectedCallWithHandler);
    lua_register(L, "loadstring", LoadText);
    lua_register(L, "unpack", Unpack);
    lua_getglobal(L, "collectgarbage");
    lua_pushcclosure(L, CollectGarbage, 1);
    SetGlobalFromStack(L, "collectgarbage");
    lua_register(L, "tostring", DescribeValue);
    lua_getglobal(L, "tostring");
    lua_pushcclosure(L, PrintValues, 1);
    lua_pushvalue(L, -1);
    lua_setfield(L, LUA_REGISTRYINDEX, PrintFunction);
    SetGlobalFromStack(L, "print");
    lua_getglobal(L, "coroutine");
    lua_getfield(L, -1, "resume");
    lua_pushcclosure(L, ResumeCoroutine, 1);
    lua_setfield(L, -2, "resume");

    for (const LuaKey& key : CollectKeys(L, LUA_GLOBALSINDEX))
    {
        ownGlobals.insert(key.text);
    }
    RestoreStack();
}

void LuaConfig::Data::Close()
{
    alive.reset();
    lua_close(L);
    L = nullptr;
    tables.clear();
    ownGlobals.clear();
}

lua_State* LuaConfig::Data::GetStack() const
{
    lua_State* running = LuaCallMark::context;
    return running && Of(running) == this ? running : L;
}

LuaConfig::Data* LuaConfig::Data::Of(lua_State* L)
{
    void* user = nullptr;
    return lua_getallocf(L, &user) == Allocate ? static_cast<Data*>(user) : nullptr;
}

void LuaConfig::Data::PushCurrentTable(lua_State* on) const
{
    if (tables.empty())
    {
        lua_pushvalue(on, LUA_GLOBALSINDEX);
    }
    else
    {
        lua_rawgeti(on, LUA_REGISTRYINDEX, tables.back());
    }
}

void LuaConfig::Data::LeaveTables(size_t depth)
{
    for (; tables.size() > depth; tables.pop_back())
    {
        luaL_unref(L, LUA_REGISTRYINDEX, tables.back());
    }
}

void LuaConfig::Data::RestoreStack()
{
    if (IsRunning(L))
    {
        return;
    }
    lua_settop(L, 0);
    lua_checkstack(L, int(tables.size()) + LUA_MINSTACK);
    lua_pushvalue(L, LUA_GLOBALSINDEX);
    for (int table : tables)
    {
        lua_rawgeti(L, LUA_REGISTRYINDEX, table);
    }
}

void LuaConfig::Data::SetGlobalFromStack(lua_State* on, const char* global)
{
    lua_pushstring(on, global);
    lua_insert(on, -2);
    lua_rawset(on, LUA_GLOBALSINDEX);
}

void LuaConfig::Data::Print(const char* text) const
{
    if (TextHook hook = onPrint)
    {
        hook(text);
    }
    else
    {
        dbTimeStampedTracefAux("SCRIPT -- %s", text);
    }
}

void LuaConfig::Data::Alert(const char* text) const
{
    if (traceAlerts || (!onAlert && !onPrint))
    {
        dbTimeStampedTracefAux("SCRIPT -- %s", text);
    }
    if (TextHook hook = onAlert ? onAlert : onPrint)
    {
        hook(text);
    }
}

void LuaConfig::Data::Exhaust(lua_State* on, std::string_view reason)
{
    if (!std::exchange(exhausted, true))
    {
        end = FindScriptLine(on).append(reason);
        isOverdue |= reason == TooLate;
    }
}

std::string LuaConfig::Data::GetError(lua_State* on) const
{
    if (exhausted && !end.empty())
    {
        return end;
    }
    const char* text = lua_tostring(on, -1);
    return text ? std::string(text, strnlen(text, 2 * MaxErrorText)) // ours, and where it was raised
                : Fault::Format("(the error is a %s)", luaL_typename(on, -1));
}

bool LuaConfig::Data::Call(lua_State* on, int nargs, int nresults)
{
    int base = lua_gettop(on) - nargs - 1;
    LuaCallMark mark(*this);
    ++running;
    std::string error;
    const int status = [&] {
        const LuaAllowance allowance(on);
        const int result = lua_pcall(on, nargs, nresults, 0);
        if (result != 0)
        {
            error = GetError(on);
        }
        return result;
    }();
    --running;
    mark.Restore(*this, status != 0);
    if (status != 0)
    {
        lua_settop(on, base);
        if (!fatal)
        {
            Alert(error.c_str());
        }
    }
    if (running == 0)
    {
        CollectReleased();
        if (fatal)
        {
            std::rethrow_exception(std::exchange(fatal, nullptr));
        }
    }
    return status == 0;
}

bool LuaConfig::Data::PushCode(std::string_view code, const std::string& chunkName)
{
    if (code.starts_with("\xEF\xBB\xBF"))
    {
        code.remove_prefix(3);
    }
    if (code.starts_with(LUA_SIGNATURE[0]))
    {
        std::string_view file = chunkName.starts_with('@') ? std::string_view(chunkName).substr(1) : name;
        Alert(Fault::Format("%s: byte code is not accepted", file).c_str());
        return false;
    }
    lua_State* on = GetStack();
    lua_checkstack(on, LUA_MINSTACK);
    if (!Compile(on, code, chunkName.c_str()))
    {
        const std::string error = GetError(on);
        lua_pop(on, 1);
        Alert(error.c_str());
        return false;
    }
    return true;
}

bool LuaConfig::Data::Run(std::string_view code, const std::string& chunkName)
{
    lua_State* on = GetStack();
    const LuaAllowance allowance(on, libraries.empty());
    return PushCode(code, chunkName) && Call(on, 0, 0);
}

/// Prints the values that the code gives.
bool LuaConfig::Data::RunExpression(std::string_view code)
{
    lua_State* on = GetStack();
    LuaStackGuard guard(on);
    int base = lua_gettop(on);
    std::string statement = "return " + std::string(code);
    if (!Compile(on, statement, "=console"))
    {
        guard.Restore();
        return Run(code, "=console");
    }
    if (!Call(on, 0, LUA_MULTRET))
    {
        return false;
    }
    int count = lua_gettop(on) - base;
    if (count == 0)
    {
        return true;
    }
    lua_checkstack(on, LUA_MINSTACK);
    lua_getfield(on, LUA_REGISTRYINDEX, PrintFunction);
    lua_insert(on, base + 1);
    return Call(on, count, 0);
}

void LuaConfig::Data::CollectReleased()
{
    std::vector<int> references;
    {
        std::lock_guard lock(alive->mutex);
        references.swap(alive->released);
    }
    for (int reference : references)
    {
        luaL_unref(L, LUA_REGISTRYINDEX, reference);
    }
}

LuaConfig::LuaConfig(std::string_view name, bool) : mData(std::make_unique<Data>(*this, name)) {}

LuaConfig::~LuaConfig()
{
    while (!mData->libraries.empty())
    {
        DeRegisterLibrary(std::string(mData->libraries.back().first));
    }
}

const std::string& LuaConfig::GetName() const
{
    return mData->name;
}

lua_State* LuaConfig::GetLuaState() const
{
    return mData->L;
}

void LuaConfig::Clear()
{
    if (IsRunning(mData->L))
    {
        dbErrorfAux("SCRIPT -- state '%s' can't be cleared while its code runs", mData->name);
        return;
    }
    while (!mData->libraries.empty())
    {
        DeRegisterLibrary(std::string(mData->libraries.back().first));
    }
    mData->Close();
    mData->Open();
}

LuaConfig* LuaConfig::FromState(lua_State* L)
{
    Data* data = Data::Of(L);
    return data ? &data->config : nullptr;
}

bool LuaConfig::Data::EnterTable(std::string_view table)
{
    lua_State* on = GetStack();
    LuaStackGuard guard(on);
    lua_checkstack(on, 8);
    PushCurrentTable(on);
    PushField(on, table);
    if (notes)
    {
        notes->Ask(on, table, Table);
    }
    if (lua_isnil(on, -1))
    {
        lua_pop(on, 1);
        lua_newtable(on);
        lua_pushvalue(on, -1);
        lua_insert(on, -3); // the new table, the current one, the new one
        SetField(on, table);
        lua_pop(on, 1);
    }
    if (!lua_istable(on, -1))
    {
        return false;
    }
    if (notes)
    {
        notes->tables[lua_topointer(on, -1)];
    }
    tables.push_back(luaL_ref(on, LUA_REGISTRYINDEX));
    return true;
}

bool LuaConfig::PushTable(std::string_view name)
{
    if (mData->tables.size() >= MaxTables || !mData->EnterTable(name))
    {
        return false;
    }
    if (!IsRunning(mData->L) && lua_checkstack(mData->L, LUA_MINSTACK))
    {
        mData->PushCurrentTable(mData->L);
    }
    return true;
}

void LuaConfig::PopTable()
{
    if (mData->tables.empty())
    {
        return;
    }
    lua_State* L = mData->L;
    if (!IsRunning(L))
    {
        mData->PushCurrentTable(L);
        bool isOnTop = lua_gettop(L) > 2 && lua_rawequal(L, -1, -2);
        lua_pop(L, isOnTop ? 2 : 1);
    }
    mData->LeaveTables(mData->tables.size() - 1);
}

bool LuaConfig::TableExists(std::string_view name) const
{
    const Field field(*mData, name, Table);
    return lua_istable(field.L, -1);
}

LuaConfig::Kind LuaConfig::GetType(std::string_view name) const
{
    Field field(*mData, name, Nil);
    return KindOf(field.L, -1);
}

bool LuaConfig::GetString(std::string_view name, std::string& out) const
{
    Field field(*mData, name, String);
    return ReadString(field.L, out);
}

bool LuaConfig::GetString(std::string_view name, char* out, size_t size) const
{
    std::string text;
    if (!GetString(name, text))
    {
        return false;
    }
    Fault::FormatTo(out, size, "%s", text);
    return true;
}

bool LuaConfig::GetNumber(std::string_view name, double& out) const
{
    Field field(*mData, name, Number);
    if (lua_type(field.L, -1) != LUA_TNUMBER)
    {
        return false;
    }
    out = lua_tonumber(field.L, -1);
    return true;
}

bool LuaConfig::GetBoolean(std::string_view name, bool absent) const
{
    Field field(*mData, name, Boolean);
    return lua_isboolean(field.L, -1) ? lua_toboolean(field.L, -1) != 0 : absent;
}

void LuaConfig::SetNumber(std::string_view name, double value)
{
    Write(*mData, name, [&](lua_State* L) { lua_pushnumber(L, value); });
}

void LuaConfig::SetString(std::string_view name, std::string_view value)
{
    Write(*mData, name, [&](lua_State* L) { lua_pushlstring(L, value.data(), value.size()); });
}

void LuaConfig::SetBoolean(std::string_view name, bool value)
{
    Write(*mData, name, [&](lua_State* L) { lua_pushboolean(L, value); });
}

void LuaConfig::ClearVariable(std::string_view name)
{
    Write(*mData, name, [](lua_State* L) { lua_pushnil(L); });
}

struct LuaWalk
{
    std::weak_ptr<LuaStateAlive> state;
    int table; // registry entry
    std::vector<LuaKey> keys;

    ~LuaWalk()
    {
        if (auto alive = state.lock())
        {
            alive->Release(table);
        }
    }

    /// Shows the value on top of the Lua stack.
    template<class Use> auto With(size_t at, Use use) const -> decltype(use(nullptr))
    {
        auto alive = state.lock();
        if (!alive || at >= keys.size())
        {
            return {};
        }
        lua_State* L = alive->config->GetData().GetStack();
        LuaStackGuard guard(L);
        lua_checkstack(L, 4);
        lua_rawgeti(L, LUA_REGISTRYINDEX, table);
        keys[at].Push(L);
        lua_rawget(L, -2);
        return use(L);
    }
};

bool LuaConfig::Iterator::IsAtEnd() const
{
    return !mWalk || mAt >= mWalk->keys.size();
}

const char* LuaConfig::Iterator::GetName() const
{
    return IsAtEnd() ? "" : mWalk->keys[mAt].text.c_str();
}

LuaConfig::Kind LuaConfig::Iterator::GetType() const
{
    return IsAtEnd() ? Nil : mWalk->With(mAt, [](lua_State* L) { return KindOf(L, -1); });
}

bool LuaConfig::Iterator::GetString(std::string& out) const
{
    return !IsAtEnd() && mWalk->With(mAt, [&](lua_State* L) { return ReadString(L, out); });
}

bool LuaConfig::Iterator::GetNumber(double& out) const
{
    return GetType() == Number && mWalk->With(mAt, [&](lua_State* L) {
        out = lua_tonumber(L, -1);
        return true;
    });
}

bool LuaConfig::Iterator::GetBoolean(bool& out) const
{
    return GetType() == Boolean && mWalk->With(mAt, [&](lua_State* L) {
        out = lua_toboolean(L, -1) != 0;
        return true;
    });
}

LuaConfig::Iterator& LuaConfig::Iterator::operator++()
{
    do
    {
        ++mAt;
    } while (!IsAtEnd() && GetType() == Nil); // removed meanwhile
    return *this;
}

bool LuaConfig::Iterator::operator==(const Iterator& other) const
{
    if (IsAtEnd() || other.IsAtEnd())
    {
        return IsAtEnd() == other.IsAtEnd();
    }
    return mWalk == other.mWalk && mAt == other.mAt;
}

LuaConfig::Iterator LuaConfig::IterateBegin() const
{
    lua_State* L = mData->GetStack();
    LuaStackGuard guard(L);
    lua_checkstack(L, 8);
    mData->PushCurrentTable(L);
    if (mData->notes)
    {
        mData->notes->tables[lua_topointer(L, -1)].isWalked = true;
    }
    Iterator begin;
    begin.mWalk = std::make_shared<LuaWalk>();
    begin.mWalk->keys = CollectKeys(L, -1);
    begin.mWalk->table = luaL_ref(L, LUA_REGISTRYINDEX);
    begin.mWalk->state = mData->alive;
    return begin;
}

LuaConfig::Iterator LuaConfig::IterateEnd() const
{
    return {};
}

bool LuaConfig::RunString(std::string_view code, bool console)
{
    AssertMainThread();
    size_t depth = mData->tables.size();
    bool ran =
        console ? mData->RunExpression(code) : mData->Run(code, std::string(code.substr(0, code.find('\n'))));
    if (mData->tables.size() != depth) // a bound function entered a table for good
    {
        mData->RestoreStack();
    }
    return ran;
}

void LuaConfig::SetOnPrint(TextHook hook)
{
    mData->onPrint = std::move(hook);
}

void LuaConfig::SetOnAlert(TextHook hook, bool alsoTrace)
{
    mData->onAlert = std::move(hook);
    mData->traceAlerts = alsoTrace;
}

void LuaConfig::SetOnRegister(TextHook hook)
{
    mData->onRegister = std::move(hook);
}

void LuaConfig::SetOnClear(TextHook hook)
{
    mData->onClear = std::move(hook);
}

struct LuaRefSlot
{
    std::weak_ptr<LuaStateAlive> state;
    int function; // registry entry

    ~LuaRefSlot()
    {
        if (auto alive = state.lock())
        {
            alive->Release(function);
        }
    }
};

LuaConfig::RefBase::RefBase() = default;

bool LuaConfig::RefBase::IsNil() const
{
    return !mSlot || mSlot->state.expired();
}

LuaConfig::RefFunction LuaConfig::CreateRefFunction(lua_State* L, int index)
{
    RefFunction reference;
    Data* data = Data::Of(L);
    if (!data || !lua_isfunction(L, index))
    {
        return reference;
    }
    lua_pushvalue(L, index);
    reference.mSlot = std::make_shared<LuaRefSlot>();
    reference.mSlot->function = luaL_ref(L, LUA_REGISTRYINDEX);
    reference.mSlot->state = data->alive;
    return reference;
}

LuaStackGuard::LuaStackGuard(lua_State* L) : mL(L), mTop(lua_gettop(L)) {}

LuaStackGuard::~LuaStackGuard()
{
    Restore();
}

void LuaStackGuard::Restore()
{
    lua_settop(mL, mTop);
}

void luax_vprint(lua_State* L, std::string_view format, Fault::Args args)
{
    if (LuaConfig::Data* data = LuaConfig::Data::Of(L))
    {
        data->Print(Fault::VFormat(format, args).c_str());
    }
}

void luax_getref(lua_State* L, const LuaConfig::RefBase& reference)
{
    LuaConfig::Data* data = LuaConfig::Data::Of(L);
    auto state = reference.mSlot ? reference.mSlot->state.lock() : nullptr;
    if (data && state && state == data->alive)
    {
        lua_rawgeti(L, LUA_REGISTRYINDEX, reference.mSlot->function);
    }
    else
    {
        lua_pushnil(L);
    }
}

bool luax_callalert(lua_State* L, int nargs, int nresults)
{
    LuaConfig::Data* data = LuaConfig::Data::Of(L);
    if (!data || lua_isnil(L, -nargs - 1))
    {
        lua_pop(L, nargs + 1);
        return false;
    }
    return data->Call(L, nargs, nresults);
}
