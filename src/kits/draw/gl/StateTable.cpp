#include "kits/draw/gl/StateTable.h"

#include "kits/fault/Fault.h"

namespace sp
{
namespace
{
void NoDepth(FixedState& state)
{
    state.depthTest = state.depthWrite = false;
}

/// For a surface that is drawn once more.
void BlendOverSurface(FixedState& state)
{
    state.blend = FixedState::Alpha;
    state.depthWrite = false;
    state.decal = true;
}

/// Interface images lie at the far end of the depth range: they would vanish behind the world.
template<FixedState::BlendMode mode> void Filter(FixedState& state)
{
    NoDepth(state);
    state.blend = mode;
}

template<FixedState::StencilMode mode> void MarkStencil(FixedState& state)
{
    NoDepth(state);
    state.stencil = mode;
    state.colourWrite = mode == FixedState::TestOne;
}

template<FixedState::FlatColour colour> void DrawFlat(FixedState& state)
{
    state.flat = colour;
    state.blend = colour == FixedState::FaintWhite ? FixedState::Additive : FixedState::Replace;
}

struct Entry
{
    const char* name;
    void (*apply)(FixedState&); // null: only selects programs
};

const Entry Entries[] = {
    {"nodepth", NoDepth},
    {"nodepth_nocull", NoDepth},
    {"filter_screen", Filter<FixedState::Screen>},
    {"filter_multiply", Filter<FixedState::Multiply>},
    // exact forms would have to read the target; these come close
    {"filter_overlay", Filter<FixedState::DoubleMultiply>},
    {"filter_hardlight", Filter<FixedState::DoubleMultiply>},
    {"filter_softlight", Filter<FixedState::DoubleMultiply>},
    {"fowlines",
     [](FixedState& state) {
         NoDepth(state);
         state.faded = true;
     }},
    {"stencil_set_zero", MarkStencil<FixedState::SetZero>},
    {"stencil_set_one", MarkStencil<FixedState::SetOne>},
    {"nodepth_stencil_test_one", MarkStencil<FixedState::TestOne>},
    {"nodepth_stencil_test_covered",
     [](FixedState& state) {
         NoDepth(state);
         state.stencil = FixedState::TestCovered;
     }},
    {"cull", [](FixedState& state) { state.cull = true; }},
    {"occQuery", [](FixedState& state) { state.colourWrite = state.depthWrite = false; }},
    {"additive", [](FixedState& state) { state.blend = FixedState::Additive; }},
    {"lowest_gloss", [](FixedState& state) { state.blend = FixedState::Additive; }},
    {"premultiplied", [](FixedState& state) { state.blend = FixedState::Premultiplied; }},
    {"multiply", [](FixedState& state) { state.blend = FixedState::Multiply; }},
    {"replace", [](FixedState& state) { state.blend = FixedState::Replace; }},
    {"covering", [](FixedState& state) { state.blend = FixedState::Covering; }},
    {"nodepthwrite", [](FixedState& state) { state.depthWrite = false; }},
    {"decal",
     [](FixedState& state) {
         state.depthWrite = false;
         state.decal = true;
     }},
    {"wireframe", [](FixedState& state) { state.wireframe = true; }},
    {"wireframeoverlay", [](FixedState& state) { state.wireframe = true; }},
    {"overdraw", DrawFlat<FixedState::FaintWhite>},
    {"greenscreen", DrawFlat<FixedState::Green>},
    {"blackscreen", DrawFlat<FixedState::Black>},
    {"lit", nullptr},
    {"strip_diffuse", nullptr},
    {"strip_specular", nullptr},
    {"splat_diffuse", nullptr},
    {"splat_specular", nullptr},
    {"scarring", BlendOverSurface},
    {"overlay", BlendOverSurface},
    {"shadowcaster", nullptr},
    {"nospecular", nullptr},
    {"plainground", nullptr},
    {"shells", nullptr},
    {"camouflage", nullptr},
    {"highlight", nullptr},
    {"FOW", nullptr},
    {"unit_occlusion", nullptr},
    {"shadow", nullptr},
    {"pcf", nullptr},
    {"nonormalmap", nullptr},
    {"treedetail", nullptr},
    {"ocean", nullptr},
    {"water_reflection", nullptr},
    {"blendCubeTextureMode", nullptr},
    {"nis", nullptr},
    {"anisotrophic", nullptr},
};

using ApplyFunction = void (*)(FixedState&);

/// Families of names: default, default_lit_nodepth_..., layers_3, spec_layers_3.
bool FindFamily(std::string_view name, ApplyFunction& apply)
{
    if (name.starts_with("default"))
    {
        apply = name.find("nodepth") != name.npos ? NoDepth : nullptr;
        return true;
    }
    return name.starts_with("layers_") || name.starts_with("spec_layers_");
}
}

void ApplyState(Dictionary::Key name, FixedState& state)
{
    static std::unordered_map<Dictionary::Key, ApplyFunction>& known = *[] {
        auto* table = new std::unordered_map<Dictionary::Key, ApplyFunction>;
        for (const Entry& entry : Entries)
        {
            table->emplace(Dictionary::Instance().GetKey(entry.name), entry.apply);
        }
        return table;
    }();

    if (!name)
    {
        return;
    }
    auto place = known.find(name);
    if (place == known.end())
    {
        const char* text = Dictionary::Instance().GetString(name);
        ApplyFunction apply = nullptr;
        if (!FindFamily(text, apply))
        {
            dbTracef("DRAW -- unknown technique or option \"%s\"", text);
        }
        place = known.emplace(name, apply).first;
    }
    if (place->second)
    {
        place->second(state);
    }
}
}
