#include "kits/phrase/LetterCase.h"

namespace
{

/// Capitals whose small letters lie `distance` further on, or alternate with them (distance 1).
struct CapitalRange
{
    char16_t first, last;
    char16_t distance;
};

constexpr CapitalRange Ranges[] = {
    {u'A', u'Z', 32},     {0x00C0, 0x00D6, 32}, {0x00D8, 0x00DE, 32}, {0x0100, 0x012E, 1},
    {0x0132, 0x0136, 1},  {0x0139, 0x0147, 1},  {0x014A, 0x0176, 1},  {0x0179, 0x017D, 1},
    {0x01CD, 0x01DB, 1},  {0x01DE, 0x01EE, 1},  {0x01F8, 0x021E, 1},  {0x0386, 0x0386, 38},
    {0x0388, 0x038A, 37}, {0x038C, 0x038C, 64}, {0x038E, 0x038F, 63}, {0x0391, 0x03AB, 32},
    {0x03C2, 0x03C2, 1},  {0x0400, 0x040F, 80}, {0x0410, 0x042F, 32}, {0x0460, 0x0480, 1},
    {0x048A, 0x04BE, 1},  {0x04C1, 0x04CD, 1},  {0x04D0, 0x052E, 1},  {0x1E00, 0x1E94, 1},
    {0x1EA0, 0x1EFE, 1},
};

}

char16_t ToSmallLetter(char16_t letter)
{
    if (letter == 0x0178)
    {
        return 0x00FF; // the only capital behind its small letter
    }
    for (const CapitalRange& range : Ranges)
    {
        if (letter < range.first)
        {
            return letter;
        }
        if (letter <= range.last)
        {
            const bool isSmall = range.distance == 1 && (letter - range.first) % 2 != 0;
            return isSmall ? letter : char16_t(letter + range.distance);
        }
    }
    return letter;
}
