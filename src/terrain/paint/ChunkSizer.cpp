#include "terrain/paint/ChunkSizer.h"

#include <algorithm>
#include <bit>

namespace Dirt::TT
{
void ComputeSizes(const MathPrim::Camera& camera, float viewportWidth, const GroundGrid& grid,
                  float fullDetail, int largest, std::vector<AreaRequest>& areas)
{
    const float pixelsPerUnit = viewportWidth / (2 * camera.tanHalfFov); // at a distance of 1
    for (AreaRequest& area : areas)
    {
        float wanted = float(largest);
        if (area.distance > 1e-6f)
        {
            const float density = std::min(pixelsPerUnit / area.distance, fullDetail);
            const float units = float(area.chunks.xmax - area.chunks.xmin + 1) * grid.chunkSize;
            wanted = std::clamp(density * units, 1.0f, wanted);
        }
        // from two thirds of the next power of two on, that one is taken
        area.width = area.height = std::min(int(std::bit_floor(unsigned(wanted * 1.5f))), largest);
    }
    std::stable_sort(areas.begin(), areas.end(), [](const AreaRequest& a, const AreaRequest& b) {
        return a.weight * float(a.height) > b.weight * float(b.height);
    });
}
}
