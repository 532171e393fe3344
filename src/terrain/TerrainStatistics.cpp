#include "terrain/TerrainStatistics.h"

namespace Dirt
{
namespace
{
constexpr const char* Names[TerrainStatistics::CounterCount] = {
    "TerrainGeometryRenderCalls",     "TerrainGeometryTriangles",      "TerrainDecalRenderCalls",
    "TerrainTextureRenderCalls",      "TerrainTextureRenderCallsLast", "TerrainTileRenderCalls",
    "TerrainSplatRenderCalls",        "TerrainSplatTriangles",         "TerrainStripRenderCalls",
    "TerrainStripTriangles",          "TerrainSplatsRendered_Diffuse", "TerrainSplatsRendered_Specular",
    "TerrainSplatBatches_Diffuse",    "TerrainSplatBatches_Specular",  "TerrainStripsRendered_Diffuse",
    "TerrainStripsRendered_Specular", "TerrainStripBatches_Diffuse",   "TerrainStripBatches_Specular",
    "TerrainGrassTriangles"};
}

TerrainStatistics::TerrainStatistics()
{
    for (int i = 0; i < CounterCount; ++i)
    {
        mChannels[size_t(i)] = StatGraph::ChannelCreate(Names[i]);
    }
}

TerrainStatistics::~TerrainStatistics()
{
    for (StatGraph::Handle& channel : mChannels)
    {
        StatGraph::ChannelDestroy(channel);
    }
}

void TerrainStatistics::Submit()
{
    for (size_t i = 0; i < CounterCount; ++i)
    {
        StatGraph::ChannelSubmit(mChannels[i], mValues[i]);
    }
    mValues.fill(0);
}

void TerrainStatistics::SetEnabled(bool enabled)
{
    for (const char* name : Names)
    {
        StatGraph::SetEnabled(name, enabled);
    }
}
}
