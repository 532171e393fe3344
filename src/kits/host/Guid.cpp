#include "kits/host/System.h"

#include "kits/fault/Rand.h"

#include <cstdio>
#include <cstring>

static_assert(sizeof(GUID) == 16);

GUID GUIDGenerate()
{
    uint32_t random[4];
    for (uint32_t& word : random)
    {
        word = Crt::RandStrong();
    }

    GUID guid;
    std::memcpy(&guid, random, sizeof guid);
    guid.Data3 = (guid.Data3 & 0x0FFF) | 0x4000; // "random", as the format wants it marked
    guid.Data4[0] = (guid.Data4[0] & 0x3F) | 0x80;
    return guid;
}

bool GUIDToString(char* out, size_t size, const GUID& guid, bool braces)
{
    if (size < (braces ? 39u : 37u))
    {
        if (size)
        {
            *out = 0;
        }
        return false;
    }
    const uint8_t* d = guid.Data4;
    std::snprintf(out, size, "%s%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X%s", braces ? "{" : "",
                  guid.Data1, guid.Data2, guid.Data3, d[0], d[1], d[2], d[3], d[4], d[5], d[6], d[7],
                  braces ? "}" : "");
    return true;
}

bool GUIDToString(char* out, size_t size, const char* guidText, bool braces)
{
    GUID guid;
    if (guidText && GUIDFromString(guidText, guid))
    {
        return GUIDToString(out, size, guid, braces);
    }
    if (size)
    {
        *out = 0;
    }
    return false;
}

namespace
{
int HexDigit(char c)
{
    if (c >= '0' && c <= '9')
    {
        return c - '0';
    }
    c |= 32;
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}
}

bool GUIDFromString(std::string_view text, GUID& out)
{
    if (text.size() == 38 && text.front() == '{' && text.back() == '}')
    {
        text = text.substr(1, 36);
    }
    if (text.size() != 36)
    {
        return false;
    }

    uint8_t bytes[16];
    size_t count = 0;
    for (size_t i = 0; i < text.size();)
    {
        if (i == 8 || i == 13 || i == 18 || i == 23)
        {
            if (text[i++] != '-')
            {
                return false;
            }
            continue;
        }
        const int high = HexDigit(text[i]), low = HexDigit(text[i + 1]);
        if (high < 0 || low < 0)
        {
            return false;
        }
        bytes[count++] = uint8_t(high * 16 + low);
        i += 2;
    }

    out.Data1 = uint32_t{bytes[0]} << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
    out.Data2 = uint16_t(bytes[4] << 8 | bytes[5]);
    out.Data3 = uint16_t(bytes[6] << 8 | bytes[7]);
    std::memcpy(out.Data4, bytes + 8, 8);
    return true;
}
