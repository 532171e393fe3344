#pragma once

#include "tools/makedata/modeller/Shape.h"

namespace Modeller
{
/// Square pictures of a surface; pixels are 0xAARRGGBB, the top row first.
struct Baked
{
    using Pixels = std::vector<MathPrim::PackedColour>;

    int side = 0;
    Pixels colour;  // alpha: 0 where a picture shows nothing
    Pixels normals; // red along u, green along v, blue outwards
    Pixels gloss;   // red: shine; green: how sharp it is; blue: the player's share; alpha: glow

    /// The colour with other layers on top: of the wreck, or of each look after the first.
    std::vector<Pixels> repainted;
};

/// Unwraps the painted shapes and paints them. Reads `atlas`, `weather` and `wreck.paint` of the recipe.
Baked BakeAtlas(const Value& recipe, std::span<Shape> shapes);

/// The shapes of a picture as they are seen from +z, with x along u: leaves, the links of a track.
Baked BakePicture(const Value& picture);
}
