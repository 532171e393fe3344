#include "simvis/walls/WallSpline.h"

#include "kits/calc/Vector.h"
#include "kits/world/SimTerrain.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/dispatch/AnimatorImp.h"
#include "viz/Manager.h"

namespace
{
constexpr int TextureScrollCount = 5;

AnimatorVisual* FindSectionVisual(const WallSpline::Section& section)
{
    Entity* entity = section.entity.Get();
    if (!entity)
    {
        return dynamic_cast<AnimatorVisual*>(section.visual->Get());
    }
    if (entity->GetActor() && !entity->GetAnimator())
    {
        dbWarningfAux(dbChannel("GDAT"),
                      "Wall spline has an invalid wall section %s (no visual). These should be placed on "
                      "non-wall splines only.",
                      entity->GetBlueprintName());
    }
    return dynamic_cast<AnimatorVisual*>(AnimatorImp::GetVisual(entity->GetAnimator()));
}

/// side: 1 for the right end, -1 for the left.
Math::Vector3f GetSectionEnd(const AnimatorVisual& section, float side)
{
    const float halfLength = section.GetInstance().GetModel().GetBoundVolume().GetOBB().half.x;
    return MathPrim::TransformPoint({side * halfLength, 0, 0}, section.GetTransform());
}

/// Halfway between the directions of the two sections, in the space of the first.
Math::Matrix43f MakeJoint(const AnimatorVisual& section, const AnimatorVisual* neighbour,
                          Math::Vector3f place, const SimTerrain* terrain)
{
    const Math::Vector3f own = section.GetTransform().row[2];
    const Math::Vector3f both = neighbour ? own + neighbour->GetTransform().row[2] : own;
    const Math::Vector3f z = Math::Normalize(Math::LengthSquared(both) > 1e-6f ? both : own);
    const Math::Vector3f x = Math::Normalize(Math::Cross({0, 1, 0}, z));
    place.y = terrain ? terrain->GetHeight(place.x, place.z) : place.y;
    return Math::Matrix43f{{x, Math::Cross(z, x), z, place}} * Matrix43::InvertAffine(section.GetTransform());
}

void PlaceSections(const WallSpline& spline, const SimTerrain* terrain)
{
    if (!Viz::Manager::Get())
    {
        return; // a world without visuals
    }
    std::vector<AnimatorVisual*> visuals;
    for (const WallSpline::Section& section : spline.sections)
    {
        visuals.push_back(FindSectionVisual(section));
    }
    for (size_t i = 0; i < visuals.size(); ++i)
    {
        AnimatorVisual* section = visuals[i];
        if (!section)
        {
            continue;
        }
        const AnimatorVisual* previous = i > 0 ? visuals[i - 1] : nullptr;
        const AnimatorVisual* next = i + 1 < visuals.size() ? visuals[i + 1] : nullptr;
        const Math::Vector3f left = previous ? GetSectionEnd(*previous, 1) : GetSectionEnd(*section, -1);
        ra::RenderModelInstance& instance = section->GetInstance();
        instance.AddModelOverride(
            WallSplineOverride::Id,
            WallSplineOverride::Create(instance, MakeJoint(*section, previous, left, terrain),
                                       MakeJoint(*section, next, GetSectionEnd(*section, 1), terrain),
                                       float(TextureScrollCount - int(i % TextureScrollCount))));
        section->ForceUpdate();
    }
}
}

std::unique_ptr<WallSplineOverride> WallSplineOverride::Create(ra::RenderModelInstance& instance,
                                                               const Math::Matrix43f& left,
                                                               const Math::Matrix43f& right,
                                                               float textureScroll)
{
    instance.GetData().SetVariable(dca::GetKey("UV_SCROLL"), textureScroll, &instance.GetContext());
    auto override = std::make_unique<WallSplineOverride>();
    for (const bool isRight : {false, true})
    {
        const char* name = isRight ? "Right_Bone" : "Left_Bone";
        const Dictionary::Key channel = ra::BoneKeys::FromName(name).channel;
        const Math::Matrix43f* atRest = ra::FindPosedMatrix(instance.GetModel().GetRefPose(), channel);
        if (!atRest)
        {
            dbWarningfAux(ArtChannel, "The wall section [%s] has no bone [%s].",
                          instance.GetModel().GetName(), name);
            return nullptr;
        }
        const Math::Matrix43f& joint = isRight ? right : left;
        End& end = override->mEnds[isRight];
        end.bone = {channel, 1, RunTimeStruct::GetTypeInfo_Math_Matrix43f()};
        end.matrix = *atRest * joint;
        end.matrix.row[3] = joint.row[3] + Math::Vector3f{0, atRest->row[3].y, 0};
    }
    return override;
}

void WallSplineOverride::Apply(RunTimeStruct::Buffer& pose)
{
    for (const End& end : mEnds)
    {
        RunTimeStruct::Write(end.bone, pose, end.matrix);
    }
}

void WallSpline::ComputeSectionTransforms() const
{
    PlaceSections(*this, nullptr);
}

void WallSpline::ComputeSectionTransforms2(const SimTerrain& terrain) const
{
    PlaceSections(*this, &terrain);
}
