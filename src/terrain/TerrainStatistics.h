#pragma once

#include <array>

#include "kits/core/StatGraph.h"

namespace Dirt
{
/// Counts what the ground costs, frame by frame.
class TerrainStatistics
{
public:
    enum Counter
    {
        GeometryRenderCalls,
        GeometryTriangles,
        DecalRenderCalls,
        TextureRenderCalls,
        TextureRenderCallsLast,
        TileRenderCalls,
        SplatRenderCalls,
        SplatTriangles,
        StripRenderCalls,
        StripTriangles,
        SplatsRenderedDiffuse,
        SplatsRenderedSpecular,
        SplatBatchesDiffuse,
        SplatBatchesSpecular,
        StripsRenderedDiffuse,
        StripsRenderedSpecular,
        StripBatchesDiffuse,
        StripBatchesSpecular,
        GrassTriangles,
        CounterCount
    };

    TerrainStatistics();
    ~TerrainStatistics();
    TerrainStatistics(const TerrainStatistics&) = delete;
    TerrainStatistics& operator=(const TerrainStatistics&) = delete;

    float& operator[](Counter counter) { return mValues[counter]; }

    /// Hands the frame's numbers over and starts again from 0.
    void Submit();

    static void SetEnabled(bool enabled);

private:
    std::array<float, CounterCount> mValues{};
    std::array<StatGraph::Handle, CounterCount> mChannels;
};
}
