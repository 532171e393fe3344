#pragma once

#include <vector>

#include "kits/draw/Shader.h"
#include "kits/world/Fwd.h"
#include "viz/Factory.h"
#include "viz/Object.h"

/// Signs of the HUD that lie on the ground and on water, such as the rings around selected units. What stands
/// there hides them.
class GroundMarks final : private Viz::Factory
{
public:
    /// Both the terrain and the view manager must outlive it.
    explicit GroundMarks(const SimTerrain& terrain);
    ~GroundMarks() override;

    /// A patch that is small against the hills; its corners in the order of its border, by x and z.
    void Add(const Math::Vector2f (&corners)[4], MathPrim::PackedColour colour);
    void Clear() { mVertices.clear(); }

private:
    class Layer;

    Viz::Object* CreateObject(const char*, int, int, const Math::Matrix43f&) override { return nullptr; }
    void DestroyObject(Viz::Object* object) override { delete object; }

    const SimTerrain& mTerrain;
    std::vector<MathPrim::Vertex> mVertices;
    sp::SimpleShader mShader{"ground_marks"};
};
