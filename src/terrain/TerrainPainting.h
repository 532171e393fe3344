#pragma once

#include <span>

#include "kits/calc/Camera.h"

class Chunky;

namespace Dirt
{
struct TerrainParts;
struct VisibleArea;

namespace TT
{
class TerrainTexture;
}

/// Joins the paint of the ground to its other parts. They need their chunks before they get it.
namespace TerrainPainting
{
/// For a new ground: all of it is covered with one tile.
TT::TerrainTexture& Create(TerrainParts& parts, const char* tile);

/// Throws Chunky::Exception for a damaged file.
void Load(Chunky& in, TerrainParts& parts);

// These do nothing for a ground without paint.

void Save(Chunky& out, const TerrainParts& parts);

/// Paints what is new or has changed, and counts it in the statistics.
void Update(TerrainParts& parts, const MathPrim::Camera& camera, const MathPrim::Frustum& frustum,
            float viewportHeight, std::span<const VisibleArea> areas);
}
}
