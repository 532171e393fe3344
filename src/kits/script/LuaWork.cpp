#include "kits/script/LuaWork.h"

#include <cstdarg>
#include <cstddef>
#include <cstdio>
#include <cstring>

#include "kits/script/LuaState.h"

constinit thread_local LuaWork luaWork;

// How Lua 5.1 lays out what the functions below look at. Only the named members are used.
namespace LuaLayout
{
struct Value
{
    void* value;
    int type; // 0: nil
};

struct Table
{
    void* next;
    uint8_t kind, mark, flags, logNodes;
    Table* metatable;
    Value* array;
    struct Node *nodes, *lastFree;
    void* greyList;
    int arraySize;
};
static_assert(offsetof(Table, arraySize) == 56);

struct Node
{
    Value value, key;
    Node* next; // with the same place
};
static_assert(sizeof(Node) == 40);

struct Text
{
    Text* next; // with the same place in the table of all texts
    uint8_t kind, mark, reserved;
    uint32_t hash;
    size_t length;
};
static_assert(sizeof(Text) == 24);

struct Global
{
    Text** texts;
    uint32_t textCount;
    int textPlaces;
};

struct Thread
{
    void* next;
    uint8_t kind, mark, status;
    Value *top, *base;
    Global* global;
};

struct Function
{
    void *prototype, *constants;
    Function* around;
};

struct Lexer
{
    int character, line, lastLine;
    struct Token
    {
        int type;
        void* value;
    } token, ahead;
    Function* function;
    Thread* thread;
};
static_assert(offsetof(Lexer, function) == 48);
}

using namespace LuaLayout;

namespace
{
constexpr size_t BytesForStep = 8;
constexpr int64_t KeysForStep = 8, ValuesForStep = 8;
constexpr int64_t UsualChain = 16; // longer ones are made on purpose, or of long texts that are much alike
constexpr int ModeEvent = 3;       // "__mode" among Lua's metamethods

void CountBytes(size_t bytes)
{
    luaWork.steps += int64_t(bytes / BytesForStep);
    luaWork.allocated += int64_t(bytes);
}

size_t CountNodes(const Table& table)
{
    return size_t(1) << table.logNodes;
}

bool IsNodeOf(const Table& table, const void* value)
{
    return value >= table.nodes && value < table.nodes + CountNodes(table);
}

/// Calls `set`, which finds the key's value or makes place for it. A table that had to become larger has
/// looked at all its places and made new ones.
template<class Set> Value* CountSet(Thread* L, const Table* table, Set set)
{
    luaWork.allocating = reinterpret_cast<lua_State*>(L);
    const uint32_t blocks = luaWork.blocks;
    Value* value = set();
    if (luaWork.blocks != blocks)
    {
        CountBytes(size_t(table->arraySize) * sizeof(Value) + CountNodes(*table) * sizeof(Node));
    }
    if (value->type == 0 && IsNodeOf(*table, value)) // probably a new key
    {
        int64_t chain = 0;
        for (const Node* node = reinterpret_cast<const Node*>(value); node; node = node->next)
        {
            ++chain;
        }
        luaWork.steps += chain / KeysForStep;
        luaWork.longestChain = std::max(luaWork.longestChain, chain);
    }
    return value;
}

/// The texts that Lua looked at to find this one. Some texts can be made to have the same hash.
int64_t CountSearched(const Thread* L, const Text* text)
{
    constexpr int64_t byChance = 32;
    const Global& global = *L->global;
    const Text* const first = global.texts[text->hash & uint32_t(global.textPlaces - 1)];
    int64_t count = 0;
    for (const Text* at = first; at && (at != text || text == first); at = at->next)
    {
        ++count;
    }
    return count > byChance ? 2 * count : 0;
}
}

// The linker gives Lua the functions __wrap_x for its own x, and x the name __real_x.
extern "C"
{
    int __real_luaH_getn(Table*);
    const Value* __real_luaH_get(Table*, const Value*);
    int __real_luaH_next(Thread*, Table*, Value*);
    Value* __real_luaH_set(Thread*, Table*, const Value*);
    Value* __real_luaH_setnum(Thread*, Table*, int);
    Value* __real_luaH_setstr(Thread*, Table*, Text*);
    Table* __real_luaH_new(Thread*, int, int);
    void __real_luaH_resizearray(Thread*, Table*, int);
    Text* __real_luaS_newlstr(Thread*, const char*, size_t);
    char* __real_luaZ_openspace(Thread*, void*, size_t);
    int __real_luaO_str2d(const char*, double*);
    void* __real_luaF_newLclosure(Thread*, int, Table*);
    int __real_luaD_precall(Thread*, Value*, int);
    int __real_luaD_poscall(Thread*, Value*);
    Value* __real_luaT_gettm(Table*, int, Text*);
    void __real_luaX_next(Lexer*);
    void __real_luaK_concat(Function*, int*, int);
    Value* luaH_getnum(Table*, int);
    void luaX_lexerror(Lexer*, const char*, int);

    const Value* __wrap_luaH_get(Table* table, const Value* key)
    {
        if (luaWork.longestChain > UsualChain)
        {
            luaWork.steps += luaWork.longestChain / KeysForStep;
        }
        return __real_luaH_get(table, key);
    }

    /// Usually a search by halves, but a table with keys at the far end of the numbers is counted through.
    int __wrap_luaH_getn(Table* table)
    {
        constexpr int placesForStep = 4;
        const int count = __real_luaH_getn(table);
        const bool isInArray = table->arraySize > 0 && table->array[table->arraySize - 1].type == 0;
        if (!isInArray && luaH_getnum(table, table->arraySize + 1)->type != 0)
        {
            luaWork.steps += count / placesForStep;
        }
        return count;
    }

    /// Passes all empty places up to the next entry.
    int __wrap_luaH_next(Thread* L, Table* table, Value* key)
    {
        constexpr size_t placesForStep = 4;
        const auto findPlace = [&]() -> size_t {
            if (key->type == 0)
            {
                return 0;
            }
            const Value* value = __real_luaH_get(table, key);
            if (value >= table->array && value < table->array + table->arraySize)
            {
                return size_t(value - table->array);
            }
            return IsNodeOf(*table, value) ? size_t(table->arraySize) +
                                                 size_t(reinterpret_cast<const Node*>(value) - table->nodes)
                                           : 0;
        };
        const size_t from = findPlace();
        const int found = __real_luaH_next(L, table, key);
        const size_t to = found ? findPlace() : size_t(table->arraySize) + CountNodes(*table);
        luaWork.steps += int64_t(1 + (to - std::min(from, to)) / placesForStep);
        return found;
    }

    Value* __wrap_luaH_set(Thread* L, Table* table, const Value* key)
    {
        return CountSet(L, table, [&] { return __real_luaH_set(L, table, key); });
    }

    Value* __wrap_luaH_setnum(Thread* L, Table* table, int key)
    {
        return CountSet(L, table, [&] { return __real_luaH_setnum(L, table, key); });
    }

    Value* __wrap_luaH_setstr(Thread* L, Table* table, Text* key)
    {
        return CountSet(L, table, [&] { return __real_luaH_setstr(L, table, key); });
    }

    Table* __wrap_luaH_new(Thread* L, int arraySize, int nodes)
    {
        luaWork.allocating = reinterpret_cast<lua_State*>(L);
        CountBytes(sizeof(Table) + size_t(arraySize) * sizeof(Value) + size_t(nodes) * sizeof(Node));
        return __real_luaH_new(L, arraySize, nodes);
    }

    void __wrap_luaH_resizearray(Thread* L, Table* table, int size)
    {
        luaWork.allocating = reinterpret_cast<lua_State*>(L);
        CountBytes(size_t(size) * sizeof(Value));
        __real_luaH_resizearray(L, table, size);
    }

    Text* __wrap_luaS_newlstr(Thread* L, const char* characters, size_t length)
    {
        luaWork.allocating = reinterpret_cast<lua_State*>(L);
        CountBytes(sizeof(Text) + length);
        Text* text = __real_luaS_newlstr(L, characters, length);
        luaWork.steps += CountSearched(L, text);
        return text;
    }

    /// Where texts are joined.
    char* __wrap_luaZ_openspace(Thread* L, void* buffer, size_t size)
    {
        luaWork.allocating = reinterpret_cast<lua_State*>(L);
        return __real_luaZ_openspace(L, buffer, size);
    }

    /// Texts are numbers where one is needed.
    int __wrap_luaO_str2d(const char* text, double* number)
    {
        constexpr size_t digitsForStep = 4;
        luaWork.steps += int64_t(1 + std::strlen(text) / digitsForStep);
        return __real_luaO_str2d(text, number);
    }

    void* __wrap_luaF_newLclosure(Thread* L, int variables, Table* environment)
    {
        constexpr size_t closureSize = 40, variableSize = 48;
        luaWork.allocating = reinterpret_cast<lua_State*>(L);
        CountBytes(closureSize + size_t(variables) * variableSize);
        return __real_luaF_newLclosure(L, variables, environment);
    }

    /// Each argument was copied, and "..." may be many.
    int __wrap_luaD_precall(Thread* L, Value* function, int results)
    {
        luaWork.steps += (L->top - function) / ValuesForStep;
        return __real_luaD_precall(L, function, results);
    }

    int __wrap_luaD_poscall(Thread* L, Value* firstResult)
    {
        luaWork.steps += (L->top - firstResult) / ValuesForStep;
        return __real_luaD_poscall(L, firstResult);
    }

    /// Tables may lead on to others in long chains. No table is weak: scripts would see when the garbage
    /// collector runs, which differs between machines.
    Value* __wrap_luaT_gettm(Table* events, int event, Text* name)
    {
        constexpr int steps = 4;
        luaWork.steps += steps;
        return event == ModeEvent ? nullptr : __real_luaT_gettm(events, event, name);
    }

    /// The compiler looks for each name in all functions around it.
    void __wrap_luaX_next(Lexer* lexer)
    {
        constexpr int stepsForFunction = 4;
        for (const Function* function = lexer->function; function; function = function->around)
        {
            luaWork.steps += stepsForFunction;
        }
        LuaConfig::Data& data = *LuaConfig::Data::Of(reinterpret_cast<lua_State*>(lexer->thread));
        if (data.limited && luaWork.steps > data.stepsLeft)
        {
            data.exhausted = true;
            luaX_lexerror(lexer, "the script takes too long to compile", 0);
        }
        __real_luaX_next(lexer);
    }

    /// Walks a list of jumps to its end.
    void __wrap_luaK_concat(Function* function, int* list, int jump)
    {
        constexpr uint32_t jumpsForStep = 16;
        luaWork.steps += ++luaWork.jumps / jumpsForStep;
        __real_luaK_concat(function, list, jump);
    }

    // What Lua calls instead of the C library's functions, as in LuaMath.cpp.

    /// By bytes, whatever the machine's language is.
    int halvorn_lua_strcoll(const char* a, const char* b)
    {
        constexpr size_t bytesForStep = 64;
        luaWork.steps += int64_t(1 + std::strlen(a) / bytesForStep);
        return std::strcmp(a, b);
    }

    int halvorn_lua___sprintf_chk(char* out, int, size_t size, const char* format, ...)
    {
        constexpr int steps = 8, charactersForStep = 8;
        std::va_list arguments;
        va_start(arguments, format);
        const int length = std::vsnprintf(out, size, format, arguments);
        va_end(arguments);
        luaWork.steps += steps + length / charactersForStep;
        return length;
    }
}
