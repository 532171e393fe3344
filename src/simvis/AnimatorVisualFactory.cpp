#include "simvis/AnimatorVisualFactory.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Extras.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "kits/vault/Path.h"
#include "simvis/AnimatorChunk.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/blueprint/AnimatorBlueprint.h"
#include "viz/Manager.h"

namespace
{
AnimatorVisual& AsAnimatorVisual(Viz::Object& object, const char* operation)
{
    auto* visual = dynamic_cast<AnimatorVisual*>(&object);
    if (!visual)
    {
        dbFatalfAux("non-AnimatorVisual passed to AnimatorVisualFactory::%s()", operation);
    }
    return *visual;
}

bool IsFinite(const Math::Matrix43f& transform)
{
    return std::ranges::all_of(
        transform.row, [](const Math::Vector3f& row) { return std::isfinite(Math::LengthSquared(row)); });
}
}

AnimatorVisualFactory::AnimatorVisualFactory()
{
    Viz::Manager::Get()->AddObserver(this);
}

Viz::Object* AnimatorVisualFactory::CreateObject(const char* name, int index, int flag,
                                                 const Math::Matrix43f& transform)
{
    const Inv::ResourceRef blueprint = FetchAnimatorBlueprint(name);
    const auto* data = blueprint.Data<AnimatorBlueprint>();
    return data && data->GetModel() ? new AnimatorVisual(index, blueprint, flag, transform) : nullptr;
}

Viz::Object* AnimatorVisualFactory::CloneObject(Viz::Object& source, int index, int value)
{
    return new AnimatorVisual(index, AsAnimatorVisual(source, "CloneObject"),
                              AnimatorVisual::CloneMode::WithPhysics, value);
}

Viz::Object* AnimatorVisualFactory::CloneObject(Viz::Object& source, int index)
{
    return new AnimatorVisual(index, AsAnimatorVisual(source, "CloneObject"),
                              AnimatorVisual::CloneMode::WithoutPhysics, 0);
}

void AnimatorVisualFactory::DestroyObject(Viz::Object* object)
{
    delete &AsAnimatorVisual(*object, "DestroyObject");
}

void AnimatorVisualFactory::OnObjectAdded(Viz::Object& object)
{
    if (auto* visual = dynamic_cast<AnimatorVisual*>(&object))
    {
        visual->PostLoad();
    }
}

uint32_t AnimatorVisualFactory::GetChunkId() const
{
    return AnimatorChunk::Id;
}

Viz::Object* AnimatorVisualFactory::LoadObject(Chunky& in, int index)
{
    const uint32_t version = in.ReadDataChunk(AnimatorChunk::Id, AnimatorChunk::Version).GetVersion();
    char name[fs::MaxPath + 1];
    in.ReadString(name, sizeof name);
    Math::Matrix43f transform = Math::Identity43;
    if (version >= 2)
    {
        in.ReadArray(&transform.row[0].x, 12);
    }
    in.PopChunk();

    const bool isNormal = MathPrim::IsValidRotation(transform);
    const bool isOrthogonal =
        MathPrim::IsOrthonormalBasis(transform.row[0], transform.row[1], transform.row[2]);
    if (!isNormal || !isOrthogonal)
    {
        dbTimeStampedTracefAux("AnimatorVisualFactory -- Loaded a non-orthonormal matrix! Model: [%s] -- "
                               "(normal: %d, orthogonal: %d)",
                               name, isNormal, isOrthogonal);
        Matrix43::Orthonormalize(transform);
    }
    return IsFinite(transform) ? CreateObject(name, index, 0, transform) : nullptr;
}

void AnimatorVisualFactory::SaveObject(Chunky& out, Viz::Object& object)
{
    const AnimatorVisual& visual = AsAnimatorVisual(object, "SaveObject");
    std::string name;
    GetBlueprintName(object, name);
    AnimatorChunk::Write(out, name, visual.GetTransform());
}

void AnimatorVisualFactory::Preload(const char* name)
{
    FetchAnimatorBlueprint(name);
}

bool AnimatorVisualFactory::GetBlueprintName(Viz::Object& object, std::string& out) const
{
    const char* name = AsAnimatorVisual(object, "GetBlueprintName").GetName();
    out = name ? name : "";
    return true;
}
