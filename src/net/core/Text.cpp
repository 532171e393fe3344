#include "net/core/Text.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/host/System.h"

namespace Net
{

namespace
{
constexpr std::string_view Base64Letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

bool IsNonAlphanumeric(char16_t character)
{
    const char16_t lower = character | 0x20;
    return !(character >= u'0' && character <= u'9') && !(lower >= u'a' && lower <= u'z' && character < 0x80);
}
}

std::string Base64Encode(std::span<const uint8_t> bytes)
{
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (size_t i = 0; i < bytes.size(); i += 3)
    {
        const size_t count = std::min<size_t>(3, bytes.size() - i);
        uint32_t group = 0;
        for (size_t byte = 0; byte < 3; ++byte)
        {
            group = group << 8 | (byte < count ? bytes[i + byte] : 0);
        }
        for (size_t letter = 0; letter < 4; ++letter)
        {
            text += letter <= count ? Base64Letters[group >> (18 - 6 * letter) & 63] : '=';
        }
    }
    return text;
}

bool Base64Decode(std::string_view text, ByteVector& bytes, size_t maxSize)
{
    ByteVector decoded;
    uint32_t group = 0;
    int letters = 0, padding = 0;
    for (char letter : text)
    {
        const size_t value = Base64Letters.find(letter);
        if (value == std::string_view::npos && letter != '=')
        {
            continue;
        }
        padding += letter == '=';
        group = group << 6 | uint32_t(letter == '=' ? 0 : value);
        if (++letters < 4)
        {
            continue;
        }
        for (int byte = 0; byte < 3 - padding; ++byte)
        {
            decoded.push_back(uint8_t(group >> (16 - 8 * byte)));
        }
        if (decoded.size() > maxSize)
        {
            return false;
        }
        group = 0;
        letters = 0;
    }
    if (letters != 0)
    {
        return false;
    }
    bytes = std::move(decoded);
    return true;
}

std::string HashPasswordMD5(std::u16string_view password)
{
    const std::string narrow = ToUtf8(password);
    std::string digits;
    for (uint8_t byte : Plat::Md5(narrow.data(), narrow.size()))
    {
        digits += std::to_string(int8_t(byte));
    }
    return digits;
}

bool IsValidEmailAddress(std::u16string_view text)
{
    const std::u16string address = TrimSpaces(text);
    const size_t at = address.find(u'@'), stop = address.rfind(u'.');
    return at != address.npos && at > 0 && stop != address.npos && stop > at && stop + 1 < address.size();
}

bool HasNonAlphanumeric(std::u16string_view text)
{
    return std::any_of(text.begin(), text.end(), IsNonAlphanumeric);
}

void StripToAlphanumeric(std::u16string& text)
{
    std::erase_if(text, IsNonAlphanumeric);
}

}
