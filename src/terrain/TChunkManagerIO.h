#pragma once

class Chunky;

namespace Dirt
{
struct TerrainParts;

/// The chunks of the ground in a file. Old files keep heights and water in them.
namespace TChunkManagerIO
{
void Save(Chunky& out, const TerrainParts& parts);

/// Makes the chunk manager. The heights must be there: old chunks write into them. Throws Chunky::Exception.
void Load(Chunky& in, TerrainParts& parts);
}
}
