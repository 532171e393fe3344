#pragma once

#include <vector>

#include "kits/world/Entity.h"
#include "renderanim/model/RenderModelInstance.h"
#include "simvis/Visual.h"

class SimTerrain;

/// Puts the two ends of a wall section where its neighbours' are.
class WallSplineOverride : public ra::RenderModelInstance::ModelOverride
{
public:
    static constexpr int32_t Id = dbChannel("WALL");

    /// The joints are in the model's space. Null, with a warning, for a model that lacks "Left_Bone" or
    /// "Right_Bone".
    static std::unique_ptr<WallSplineOverride> Create(ra::RenderModelInstance& instance,
                                                      const Math::Matrix43f& left,
                                                      const Math::Matrix43f& right, float textureScroll);

    void Apply(RunTimeStruct::Buffer& pose) override;

private:
    struct End
    {
        RunTimeStruct::Ref bone;
        Math::Matrix43f matrix;
    };

    End mEnds[2];
};

/// Sections of a wall, each beside the one before, along their x axes.
struct WallSpline
{
    struct Section
    {
        EntityPointer entity;

        /// Counts without an entity. Never null.
        std::unique_ptr<ConstVisualPointerObs> visual = std::make_unique<ConstVisualPointerObs>();
    };

    // Bend the sections' models so that they meet; the second also puts their ends on the ground.
    void ComputeSectionTransforms() const;
    void ComputeSectionTransforms2(const SimTerrain& terrain) const;

    int id = 0;
    std::vector<Section> sections{};
    bool followsTerrain = true;
};
