#include "kits/script/LuaPattern.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <utility>

#include "kits/script/LuaState.h"

// Errors of Lua leave these functions by a jump, so nothing in here may need a destructor.

namespace
{
bool IsDigit(char letter)
{
    return std::isdigit(static_cast<unsigned char>(letter)) != 0;
}

/// name: that of a class, "a" for letters and "A" for all others, or the letter itself.
bool IsInClass(unsigned char letter, unsigned char name)
{
    constexpr char names[] = "acdlpsuwx";
    constexpr int (*tests[])(int) = {std::isalpha, std::iscntrl, std::isdigit, std::islower, std::ispunct,
                                     std::isspace, std::isupper, std::isalnum, std::isxdigit};
    const int lower = std::tolower(name);
    const char* const found = lower ? std::strchr(names, lower) : nullptr;
    if (!found && lower != 'z')
    {
        return letter == name;
    }
    return (found ? tests[found - names](letter) != 0 : letter == 0) == (std::islower(name) != 0);
}

/// Tries a pattern at places of a text.
class Matcher
{
public:
    /// Both end with a zero. The pattern comes without its anchor.
    Matcher(lua_State* L, const char* text, size_t size, const char* pattern)
        : mL(L), mBegin(text), mEnd(text + size), mPattern(pattern)
    {}

    /// Where the match ends that begins there; null: there is none.
    const char* MatchAt(const char* at)
    {
        Count(1);
        mCaptureCount = 0;
        return MatchRest(at, mPattern);
    }

    /// Of the last match. Without captures the whole of it counts as the first.
    void PushCapture(int index, const char* begin, const char* end) const
    {
        if (index >= mCaptureCount && index > 0)
        {
            luaL_error(mL, "invalid capture index");
        }
        const Capture whole{begin, end - begin}, &capture = index < mCaptureCount ? mCaptures[index] : whole;
        if (capture.size == Unfinished)
        {
            luaL_error(mL, "unfinished capture");
        }
        if (capture.size == Position)
        {
            lua_pushinteger(mL, capture.begin - mBegin + 1);
        }
        else
        {
            lua_pushlstring(mL, capture.begin, size_t(capture.size));
        }
    }

    int GetCaptureCount() const { return mCaptureCount; }

    /// All of them; the result is how many.
    int PushCaptures(const char* begin, const char* end) const
    {
        const int count = std::max(mCaptureCount, 1);
        luaL_checkstack(mL, count, "too many captures");
        for (int i = 0; i < count; ++i)
        {
            PushCapture(i, begin, end);
        }
        return count;
    }

    void Count(ptrdiff_t steps)
    {
        constexpr ptrdiff_t atOnce = 1000;
        mSteps += steps;
        if (mSteps >= atOnce)
        {
            SpendSteps();
        }
    }

    void SpendSteps() { Spend(mL, std::exchange(mSteps, 0)); }

private:
    static constexpr ptrdiff_t Unfinished = -1, Position = -2;
    static constexpr int MaxDepth = 2000; // of calls inside each other, one for each item that repeats

    struct Capture
    {
        const char* begin;
        ptrdiff_t size; // or one of the above
    };

    /// item: where the rest of the pattern begins.
    const char* MatchRest(const char* at, const char* item)
    {
        if (++mDepth > MaxDepth)
        {
            luaL_error(mL, "the pattern is too long");
        }
        while (at && *item)
        {
            Count(1);
            if (*item == '(' || *item == ')')
            {
                at = *item == '(' ? Open(at, item + 1) : Close(at, item + 1);
                break;
            }
            if (*item == '$' && !item[1])
            {
                at = at == mEnd ? at : nullptr;
                break;
            }
            if (*item == '%' && item[1] == 'b')
            {
                at = MatchBalanced(at, item + 2);
                item += 4;
            }
            else if (*item == '%' && item[1] == 'f')
            {
                const char* const set = item + 2;
                item = SkipFrontierSet(set);
                at = IsFrontier(at, set, item) ? at : nullptr;
            }
            else if (*item == '%' && IsDigit(item[1]))
            {
                at = MatchCaptured(at, item[1] - '1');
                item += 2;
            }
            else
            {
                const char* const end = SkipClass(item);
                if (*end == '*' || *end == '+' || *end == '-')
                {
                    at = *end == '-' ? MatchFewest(at, item, end) : MatchMost(at, item, end);
                    break;
                }
                const bool isAccepted = Accepts(at, item, end);
                if (*end == '?')
                {
                    const char* const found = isAccepted ? MatchRest(at + 1, end + 1) : nullptr;
                    if (found)
                    {
                        at = found;
                        break;
                    }
                    item = end + 1;
                }
                else
                {
                    at = isAccepted ? at + 1 : nullptr;
                    item = end;
                }
            }
        }
        --mDepth;
        return at;
    }

    const char* Open(const char* at, const char* item)
    {
        if (mCaptureCount >= LUA_MAXCAPTURES)
        {
            luaL_error(mL, "too many captures");
        }
        const bool isPosition = *item == ')';
        mCaptures[mCaptureCount++] = {at, isPosition ? Position : Unfinished};
        const char* const end = MatchRest(at, item + isPosition);
        mCaptureCount -= !end;
        return end;
    }

    const char* Close(const char* at, const char* item)
    {
        int index = mCaptureCount - 1;
        while (index >= 0 && mCaptures[index].size != Unfinished)
        {
            --index;
        }
        if (index < 0)
        {
            luaL_error(mL, "invalid pattern capture");
        }
        mCaptures[index].size = at - mCaptures[index].begin;
        const char* const end = MatchRest(at, item);
        if (!end)
        {
            mCaptures[index].size = Unfinished;
        }
        return end;
    }

    const char* MatchBalanced(const char* at, const char* ends)
    {
        if (!ends[0] || !ends[1])
        {
            luaL_error(mL, "unbalanced pattern");
        }
        if (*at != ends[0])
        {
            return nullptr;
        }
        for (int depth = 1; ++at < mEnd;)
        {
            Count(1);
            depth += *at == ends[1] ? -1 : *at == ends[0];
            if (depth == 0)
            {
                return at + 1;
            }
        }
        return nullptr;
    }

    const char* SkipFrontierSet(const char* set)
    {
        if (*set != '[')
        {
            luaL_error(mL, "missing '[' after '%%f' in pattern");
        }
        return SkipClass(set);
    }

    /// Both ends of the text count as a zero.
    bool IsFrontier(const char* at, const char* set, const char* end)
    {
        return !IsInItem(at == mBegin ? '\0' : at[-1], set, end) && IsInItem(*at, set, end);
    }

    const char* MatchCaptured(const char* at, int index)
    {
        if (index < 0 || index >= mCaptureCount || mCaptures[index].size == Unfinished)
        {
            luaL_error(mL, "invalid capture index");
        }
        const Capture& capture = mCaptures[index];
        if (capture.size == Position || capture.size > mEnd - at)
        {
            return nullptr;
        }
        Count(capture.size);
        return std::memcmp(capture.begin, at, size_t(capture.size)) == 0 ? at + capture.size : nullptr;
    }

    /// Behind the letter, class or set that begins at `item`.
    const char* SkipClass(const char* item)
    {
        if (*item == '%')
        {
            if (!item[1])
            {
                luaL_error(mL, "malformed pattern (ends with '%%')");
            }
            return item + 2;
        }
        if (*item != '[')
        {
            return item + 1;
        }
        const char* end = item + (item[1] == '^' ? 2 : 1);
        do // a bracket right at the beginning is one of the letters
        {
            if (!*end)
            {
                luaL_error(mL, "malformed pattern (missing ']')");
            }
            end += *end == '%' && end[1] ? 2 : 1;
        } while (*end != ']');
        Count(end - item);
        return end + 1;
    }

    bool Accepts(const char* at, const char* item, const char* end)
    {
        return at < mEnd && IsInItem(*at, item, end);
    }

    bool IsInItem(char letter, const char* item, const char* end)
    {
        Count(end - item);
        return *item == '[' ? IsInSet(static_cast<unsigned char>(letter), item + 1, end - 1)
               : *item == '%'
                   ? IsInClass(static_cast<unsigned char>(letter), static_cast<unsigned char>(item[1]))
                   : *item == '.' || *item == letter;
    }

    /// Without its brackets.
    static bool IsInSet(unsigned char letter, const char* set, const char* end)
    {
        const auto byte = [](const char* at) { return static_cast<unsigned char>(*at); };
        const bool isInverse = *set == '^';
        for (set += isInverse; set < end; ++set)
        {
            const bool isRange = *set != '%' && set[1] == '-' && set + 2 < end;
            if (*set == '%' ? IsInClass(letter, byte(set + 1))
                            : letter >= byte(set) && letter <= byte(isRange ? set + 2 : set))
            {
                return !isInverse;
            }
            set += *set == '%' ? 1 : isRange ? 2 : 0;
        }
        return isInverse;
    }

    const char* MatchMost(const char* at, const char* item, const char* end)
    {
        const char* last = at;
        while (Accepts(last, item, end))
        {
            ++last;
        }
        for (const char* const first = at + (*end == '+'); last >= first; --last)
        {
            if (const char* const found = MatchRest(last, end + 1))
            {
                return found;
            }
        }
        return nullptr;
    }

    const char* MatchFewest(const char* at, const char* item, const char* end)
    {
        for (;; ++at)
        {
            const char* const found = MatchRest(at, end + 1);
            if (found || !Accepts(at, item, end))
            {
                return found;
            }
        }
    }

    lua_State* const mL;
    const char *const mBegin, *const mEnd, *const mPattern;
    ptrdiff_t mSteps = 0; // not yet spent
    int mDepth = 0, mCaptureCount = 0;
    Capture mCaptures[LUA_MAXCAPTURES];
};
static_assert(std::is_trivially_destructible_v<Matcher>);

/// A text without patterns.
int FindPlain(lua_State* L, const char* text, size_t size, size_t first, const char* wanted,
              size_t wantedSize)
{
    constexpr size_t lettersForStep = 4;
    // in linear time
    const auto* found = static_cast<const char*>(memmem(text + first, size - first, wanted, wantedSize));
    const size_t place = found ? size_t(found - text) : size;
    Spend(L, int64_t((place - first + wantedSize) / lettersForStep));
    if (!found)
    {
        lua_pushnil(L);
        return 1;
    }
    lua_pushinteger(L, lua_Integer(place + 1));
    lua_pushinteger(L, lua_Integer(place + wantedSize));
    return 2;
}

/// The first match at that place or behind it.
struct Match
{
    Match(Matcher& matcher, const char* from, const char* last) : begin(from), end(matcher.MatchAt(from))
    {
        while (!end && begin < last)
        {
            end = matcher.MatchAt(++begin);
        }
        matcher.SpendSteps();
    }

    const char *begin, *end; // end is null without a match
};

/// From the third argument on, which counts from the end when negative.
int FindOrMatch(lua_State* L, bool isFind)
{
    size_t size, patternSize;
    const char* const text = luaL_checklstring(L, 1, &size);
    const char* const pattern = luaL_checklstring(L, 2, &patternSize);
    const lua_Integer place = luaL_optinteger(L, 3, 1), length = lua_Integer(size);
    const char* const first =
        text + std::clamp(place < 0 ? length + place : place - 1, lua_Integer(0), length);
    if (isFind && (lua_toboolean(L, 4) || !std::strpbrk(pattern, "^$*+?.([%-")))
    {
        return FindPlain(L, text, size, size_t(first - text), pattern, patternSize);
    }
    const bool isAnchored = *pattern == '^';
    Matcher matcher(L, text, size, pattern + isAnchored);
    const Match match(matcher, first, isAnchored ? first : text + size);
    if (!match.end)
    {
        lua_pushnil(L);
        return 1;
    }
    if (!isFind)
    {
        return matcher.PushCaptures(match.begin, match.end);
    }
    lua_pushinteger(L, match.begin - text + 1);
    lua_pushinteger(L, match.end - text);
    return 2 + (matcher.GetCaptureCount() ? matcher.PushCaptures(match.begin, match.end) : 0);
}

int Find(lua_State* L)
{
    return FindOrMatch(L, true);
}

int FindCaptures(lua_State* L)
{
    return FindOrMatch(L, false);
}

/// Upvalues: text, pattern, where to go on.
int FindNext(lua_State* L)
{
    size_t size;
    const char* const text = lua_tolstring(L, lua_upvalueindex(1), &size);
    const lua_Integer from = lua_tointeger(L, lua_upvalueindex(3));
    if (from > lua_Integer(size))
    {
        return 0;
    }
    Matcher matcher(L, text, size, lua_tostring(L, lua_upvalueindex(2)));
    const Match match(matcher, text + from, text + size);
    if (!match.end)
    {
        return 0;
    }
    lua_pushinteger(L, match.end - text + (match.end == match.begin));
    lua_replace(L, lua_upvalueindex(3));
    return matcher.PushCaptures(match.begin, match.end);
}

int FindAll(lua_State* L)
{
    luaL_checkstring(L, 1);
    luaL_checkstring(L, 2);
    lua_settop(L, 2);
    lua_pushinteger(L, 0);
    lua_pushcclosure(L, FindNext, 3);
    return 1;
}

/// The third argument is a text with places for captures.
void AddReplacement(lua_State* L, luaL_Buffer& out, Matcher& matcher, const char* begin, const char* end)
{
    size_t size;
    const char* const replacement = lua_tolstring(L, 3, &size);
    for (const char* at = replacement; at < replacement + size; ++at)
    {
        matcher.Count(1);
        if (*at != '%')
        {
            luaL_addchar(&out, *at);
        }
        else if (!IsDigit(*++at))
        {
            luaL_addchar(&out, *at);
        }
        else if (*at == '0')
        {
            luaL_addlstring(&out, begin, size_t(end - begin));
        }
        else
        {
            matcher.SpendSteps(); // finding the place of a text can take thousandths of a second
            matcher.PushCapture(*at - '1', begin, end);
            luaL_addvalue(&out);
        }
    }
}

/// The third argument is a function or a table.
void AddAnswer(lua_State* L, luaL_Buffer& out, Matcher& matcher, const char* begin, const char* end)
{
    if (lua_isfunction(L, 3))
    {
        lua_pushvalue(L, 3);
        lua_call(L, matcher.PushCaptures(begin, end), 1);
    }
    else
    {
        matcher.SpendSteps(); // finding an entry can take thousandths of a second
        matcher.PushCapture(0, begin, end);
        lua_gettable(L, 3);
    }
    if (!lua_toboolean(L, -1))
    {
        lua_pop(L, 1);
        lua_pushlstring(L, begin, size_t(end - begin));
    }
    else if (!lua_isstring(L, -1))
    {
        luaL_error(L, "invalid replacement value (a %s)", luaL_typename(L, -1));
    }
    luaL_addvalue(&out);
}

int ReplaceAll(lua_State* L)
{
    size_t size;
    const char* at = luaL_checklstring(L, 1, &size);
    const char* const pattern = luaL_checkstring(L, 2);
    const char* const textEnd = at + size;
    const int most = luaL_optint(L, 4, int(size + 1)), type = lua_type(L, 3);
    const bool isText = type == LUA_TSTRING || type == LUA_TNUMBER;
    luaL_argcheck(L, isText || type == LUA_TFUNCTION || type == LUA_TTABLE, 3,
                  "string/function/table expected");
    const bool isAnchored = *pattern == '^';
    Matcher matcher(L, at, size, pattern + isAnchored);
    luaL_Buffer out;
    luaL_buffinit(L, &out);
    int count = 0;
    for (bool isOver = false; count < most && !isOver;)
    {
        const char* const end = matcher.MatchAt(at);
        if (end)
        {
            ++count;
            isText ? AddReplacement(L, out, matcher, at, end) : AddAnswer(L, out, matcher, at, end);
        }
        isOver = isAnchored;
        if (end && end > at)
        {
            at = end;
        }
        else if (at < textEnd)
        {
            luaL_addchar(&out, *at++);
        }
        else
        {
            isOver = true;
        }
    }
    constexpr ptrdiff_t copiedForStep = 8; // letters
    matcher.Count((textEnd - at) / copiedForStep);
    matcher.SpendSteps();
    luaL_addlstring(&out, at, size_t(textEnd - at));
    luaL_pushresult(&out);
    lua_pushinteger(L, count);
    return 2;
}
}

void LuaCountPatterns(lua_State* L)
{
    constexpr std::pair<const char*, lua_CFunction> functions[] = {{"find", Find},
                                                                   {"match", FindCaptures},
                                                                   {"gmatch", FindAll},
                                                                   {"gfind", FindAll},
                                                                   {"gsub", ReplaceAll}};
    for (const auto& [name, function] : functions)
    {
        lua_pushcfunction(L, function);
        lua_setfield(L, -2, name);
    }
}
