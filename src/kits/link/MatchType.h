#pragma once

#include <cstddef>
#include <cstdint>

/// The kinds of match that a host can choose. Other numbers come from peers and mean none.
namespace MatchCategory
{
enum : int32_t
{
    Classic = 0,
    Skirmish = 1, // all humans against computer players
    Stonewall = 2,
    Zezerereduv = 3,
    Domination = 4, // can't be started
    Assault = 5,
    None = 6
};

/// Not an operation.
constexpr bool IsBasic(int32_t category)
{
    return category == Classic || category == Skirmish;
}

constexpr bool IsKnown(int32_t category)
{
    return category >= Classic && category < None;
}
}

/// How the online service files a match. The numbers travel and are stored. All functions take any number.
namespace MatchType
{
enum : uint8_t
{
    Basic = 0,

    // Automatches. "Arranged" ones are between whole sides that have searched together.
    OneAgainstOne = 1,
    TwoAgainstTwo = 2,
    ThreeAgainstThree = 3,
    FourAgainstFour = 4,
    ArrangedTwoAgainstTwo = 5,
    ArrangedThreeAgainstThree = 6,
    ArrangedFourAgainstFour = 7,
    AssaultTwoAgainstTwo = 8,
    AssaultArrangedTwoAgainstTwo = 9,
    AssaultArrangedThreeAgainstThree = 10,
    ZezerereduvTwoAgainstTwo = 11,
    ZezerereduvArrangedTwoAgainstTwo = 12,
    ZezerereduvArrangedThreeAgainstThree = 13,

    // What players host besides basic matches
    CoopSkirmish = 14,
    Assault = 15,
    Zezerereduv = 16,
    Stonewall = 17,

    Count,
    Invalid = 255
};

struct Info
{
    const char16_t* name; // for the log and the online service
    int32_t category;
    uint8_t playersOnSide = 0; // 0: as many as the host likes
    bool isForArrangedTeams = false;
};

/// Null for a number that is no type.
const Info* Find(int type);

constexpr bool IsAutomatch(int type)
{
    return type >= OneAgainstOne && type <= ZezerereduvArrangedThreeAgainstThree;
}

constexpr bool IsHosted(int type)
{
    return type == Basic || (type >= CoopSkirmish && type <= Stonewall);
}

/// Such teams have ranks of their own.
bool IsForArrangedTeams(int type);

/// 0 for what is no automatch.
size_t GetPlayersOnSide(int type);

/// The type of what players host in this category; Invalid for a number that is no category.
uint8_t GetHostedType(int32_t category);
}

/// 0 for the allies, who have the even armies, and 1 for the axis.
constexpr int GetSideOfArmy(int army)
{
    return army & 1;
}
