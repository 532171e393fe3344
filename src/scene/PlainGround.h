#pragma once

#include <memory>

#include "kits/draw/Objects.h"
#include "kits/world/Fwd.h"
#include "scene/LitSurface.h"
#include "viz/Factory.h"
#include "viz/Object.h"

/// Grass over the heights of a terrain that doesn't draw itself.
class PlainGround : public Viz::Object
{
public:
    static constexpr const char* Name = "[plainground]";

    PlainGround(int index, const SimTerrain& terrain);

    void Init() override;
    void Render(const Viz::View& view) override;
    bool IntersectRayDistance(const MathPrim::Segmentf&, float&, bool) const override { return false; }
    const char* GetName() const override { return Name; }
    int GetLayer(int) const override { return 5; }

private:
    void Build();

    const SimTerrain& mTerrain;
    std::unique_ptr<sp::VertexSet> mVertices;
    std::unique_ptr<sp::IndexSet> mIndices;
    LitSurface mSurface;
};

/// Makes the ground of the present world when it is asked for an object of that name.
class PlainGroundFactory : public Viz::Factory
{
public:
    Viz::Object* CreateObject(const char* name, int index, int flag,
                              const Math::Matrix43f& transform) override;
    void DestroyObject(Viz::Object* object) override { delete object; }
};
