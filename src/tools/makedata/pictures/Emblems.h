#pragma once

#include <memory>

#include "tools/makedata/pictures/Paint.h"

/// Icons, flags and badges in the colours of the interface.
namespace Emblems
{
using Paint::Path;

enum Army
{
    Allies,
    Axis,
    Dominion,
    Vanguard
};

/// A raised sign on a steel plate. Colour: 0xRRGGBB of the sign.
std::unique_ptr<ColourImage> DrawIcon(const Path& sign, uint32_t colour, int size = 64);

/// Only the sign, for the lines of lists.
std::unique_ptr<ColourImage> DrawSign(const Path& sign, uint32_t colour, int size);

std::unique_ptr<ColourImage> DrawFlag(Army army, int width, int height);

/// A round badge with the army's sign.
std::unique_ptr<ColourImage> DrawBadge(Army army, int size);

/// A shield with the marks of a level, 1 to 20; a question mark for 0.
std::unique_ptr<ColourImage> DrawRank(int level, int size);

/// A star on a ribbon. Colours: 0xRRGGBB.
struct Medal
{
    uint32_t ribbon, metal;
    int points;
};

/// Dull when it was not won.
std::unique_ptr<ColourImage> DrawMedal(const Medal& medal, bool won, int size);

/// What stands for a picture that is missing.
std::unique_ptr<ColourImage> DrawMissing(int size);

std::unique_ptr<ColourImage> DrawPointer();
std::unique_ptr<ColourImage> DrawWaitingPointer();
std::unique_ptr<ColourImage> DrawAttackPointer();
}
