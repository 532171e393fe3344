#pragma once

#include <cstdint>

#include "kits/core/Dictionary.h"

namespace sp
{
/// The settings of a draw that no shader program makes.
struct FixedState
{
    enum BlendMode : uint8_t
    {
        Alpha,
        Replace,
        Premultiplied, // colours already carry their alpha
        Additive,
        Screen,
        Multiply,
        DoubleMultiply,
        Covering // all four channels, by the alpha of the shader's second output
    };
    enum StencilMode : uint8_t
    {
        NoStencil,
        SetZero,
        SetOne,
        TestOne,
        MarkUnit,   // writes the value that the program gives for the object
        MarkCover,  // adds a bit to that: something stands in front
        TestCovered // passes where both were written
    };
    enum FlatColour : uint8_t
    {
        NoFlatColour,
        FaintWhite,
        Green,
        Black
    };

    BlendMode blend = Alpha;
    StencilMode stencil = NoStencil;
    FlatColour flat = NoFlatColour;
    bool depthTest = true, depthWrite = true, colourWrite = true;
    bool wireframe = false;
    bool cull = false;  // only the front of a triangle shows, where (p1 - p0) x (p2 - p0) points
    bool decal = false; // drawn a little in front of its depth
    bool faded = false; // a third of its alpha

    bool operator==(const FixedState&) const = default;
};

/// Applies the technique, option or shader state of that name. Names that only select programs change
/// nothing; unknown ones are traced once.
void ApplyState(Dictionary::Key name, FixedState&);
}
