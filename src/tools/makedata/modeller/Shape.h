#pragma once

#include "tools/makedata/modeller/Rig.h"
#include "tools/makedata/modeller/Solid.h"

namespace Modeller
{
/// One shape of a recipe at its place in the model, with what it has inherited from the groups around it.
struct Shape
{
    enum Fate
    {
        Stays,
        Lost,  // the wreck lacks it
        Rubble // only the wreck has it
    };

    /// Which face of a building's panels it is cut into.
    enum Side
    {
        NoPanel,
        Outside,
        Inside
    };

    std::vector<Solid> levels; // fewer than the model has when it is too small to be seen from afar
    Math::Matrix43f placement; // from its own space to the model's
    std::vector<int> bones;
    std::string part = "body";
    Value paint;
    std::string picture; // covers it in place of the atlas
    float detail = 1;    // texels a metre, compared with other shapes
    Fate fate = Stays;
    int look = 0; // the only one that has it, counted from 1; 0: all
    Side side = NoPanel;
    int original = -1; // the earlier shape whose texels it uses
};

/// Walks a group of a recipe: placing, mirroring and repeating. `smallest` has an entry for each level of
/// detail: shapes smaller than that, in metres, are left out there.
std::vector<Shape> MakeShapes(const Value& group, const Rig& rig, std::span<const float> smallest);
}
