#pragma once

#include "viz/Factory.h"
#include "viz/Object.h"

/// The interface's place among the visual objects, as large as the ground. It draws nothing.
class GuiVizObject final : public Viz::Object
{
public:
    using Object::Object;
};

/// Owns that one object; none can be made by name or loaded.
class GuiVizFactory final : public Viz::Factory
{
public:
    /// Adds a factory and its object to the manager, if there is one. The manager owns both.
    static void Install(const MathPrim::BoundingBox& ground);

    Viz::Object* CreateObject(const char*, int, int, const Math::Matrix43f&) override { return nullptr; }
    void DestroyObject(Viz::Object* object) override;
};
