#include "terrain/paint/pages/ChunkSizer.h"

#include <algorithm>
#include <bit>

namespace Dirt::TT
{
void ChunkSizer::ComputeSizes(const MathPrim::Camera& camera, float viewportHeight, const Measures& measures,
                              std::span<const VisibleArea> areas, AreaRequestList& out)
{
    const float projection = viewportHeight / (2 * camera.tanHalfFov * camera.aspect); // pixels a unit
    const float unitsPerTexel = measures.worldWidth / float(std::max(measures.textureWidth, 1u));
    const int lastColumn = std::max(measures.columns - 1, 0);
    for (const VisibleArea& area : areas)
    {
        float wanted = float(measures.firstTargetWidth);
        if (area.distance > 1e-6f)
        {
            const float ratio = std::clamp(unitsPerTexel * projection / area.distance, 0.0f, 1.0f);
            const int columns = std::clamp(area.node->chunks.xmax, 0, lastColumn) -
                                std::clamp(area.node->chunks.xmin, 0, lastColumn) + 1;
            wanted = std::min(float(measures.textureWidth) / float(lastColumn + 1) * float(columns) * ratio,
                              wanted);
        }
        const uint32_t texels = wanted > 1 ? uint32_t(wanted) : 1;
        const uint32_t size = std::bit_floor(texels + texels / 2); // from two thirds of the next one on, that
        out.PushBack({area.node, area.weight, area.distance, size, size});
    }
    std::stable_sort(out.begin(), out.end(), [](const AreaRequest& a, const AreaRequest& b) {
        return a.weight * float(a.height) > b.weight * float(b.height);
    });
}
}
