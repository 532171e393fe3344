#pragma once

namespace Dirt
{
struct ChunkQuadtreeNode;
struct ChunkRenderRecord;
struct TerrainParts;

/// Makes the meshes of the ground out of its heights and levels.
namespace TerrainMeshBuilder
{
void BuildChunkMesh(TerrainParts& parts, ChunkRenderRecord& chunk);
void BuildWaterMesh(TerrainParts& parts, ChunkRenderRecord& chunk);

/// A square of chunks in one piece. Leaves the node without a mesh where that can't be.
void BuildNodeMesh(TerrainParts& parts, ChunkQuadtreeNode& node);

/// The chunks whose ground has changed since they were built.
void UpdateChunks(TerrainParts& parts);

/// All chunks, and the squares that they form.
void BuildAll(TerrainParts& parts);
}
}
