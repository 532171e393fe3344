#pragma once

#include "renderanim/mesh/RawTriangleMesh.h"
#include "tools/makedata/modeller/Bake.h"

// The ragged holes of broken panels: as cells of the damage atlas, and as the edges that show a wall's
// thickness. Both are made from the same outlines.
namespace Modeller
{
/// From a panel's unit square to its damage coordinates, which keep off the neighbouring cells of the atlas.
Vector2f GetDamageCoords(const Vector2f& onPanel);

/// Red: the light that soot and cracks leave. Green: above a half the wall's core lies bare. Alpha: below a
/// half is the hole.
Baked::Pixels PaintDamageAtlas();

/// For a panel that reaches from -0.5 to 0.5 in x and y, and from 0 in front to -1 in z.
void MakeBrokenEdge(uint32_t variation, uint32_t holeShape, ra::RawGeometry& edge);
}
