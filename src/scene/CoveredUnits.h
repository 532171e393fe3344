#pragma once

#include <span>

namespace Viz
{
class Object;
}

/// Shows units that stand behind houses and trees as shapes in the colour of their side. To be called when
/// the objects have been drawn: units have marked their pixels by then, and what covers them has too.
void DrawCoveredUnits(std::span<Viz::Object* const> visibleObjects);
