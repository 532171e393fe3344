#pragma once

#include <vector>

#include "kits/calc/Types.h"

class TerrainOverlayInterface;

namespace Halvorn
{
/// Shows on the ground who holds which land: each supply point has the land that is nearest to it, up to a
/// reach, and a border in its owner's colour. It is only for the eyes.
class Territory
{
public:
    struct Sector
    {
        bool operator==(const Sector&) const = default;

        Math::Vector2f centre;
        MathPrim::PackedColour colour;
    };

    /// Each frame. Paints only when a sector has changed. mapSize: of the playable part.
    void Show(TerrainOverlayInterface& overlay, const Math::Vector2f& mapSize, std::vector<Sector> sectors);

private:
    std::vector<Sector> mPainted;
};
}
