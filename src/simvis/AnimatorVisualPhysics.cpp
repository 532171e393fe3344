#include "kits/calc/Vector.h"
#include "physics/game/Animator.h"
#include "physics/game/ContactManager.h"
#include "physics/game/GameWorld.h"
#include "physics/world/World.h"
#include "renderanim/model/PlayerColourOverride.h"
#include "renderanim/model/RenderModelInstance.h"
#include "simvis/AnimatorDCAContext.h"
#include "simvis/AnimatorVisual.h"
#include "simvis/MaterialManager.h"
#include "simvis/VisualPhysics.h"
#include "simvis/blueprint/AnimatorBlueprint.h"

/// Like the source, or without one from the blueprint.
void AnimatorVisual::InitPhysics(const GamePhy::Animator* source)
{
    Phy::World* world = GamePhy::GetWorld();
    if (!world || !(source || GetPhysicsBlueprint()))
    {
        return;
    }
    Phy::AnimatorData::Listener listener{nullptr, nullptr};
    if (!IsPhysicsOffBySpec())
    {
        mContacts = std::make_unique<GamePhy::ContactManager>(*this, MaterialManager::Get(),
                                                              world->GetGlobals().impacts);
        listener = mContacts->GetListener();
    }
    GamePhy::SystemSpecManager& specs = GamePhy::SystemSpecManager::Get();
    mPhysics = source
                   ? std::make_unique<GamePhy::Animator>(*source, *mInstance, listener)
                   : std::make_unique<GamePhy::Animator>(*world, specs.GetSystemSpec(), GetPhysicsBlueprint(),
                                                         *mInstance, listener, GetTransform());
    specs.Attach(mPhysics.get());

    auto& context = static_cast<AnimatorDCAContext&>(GetContext());
    context.animator = mPhysics.get();
    context.world = world;
}

const Inv::ResourceRef& AnimatorVisual::GetPhysicsBlueprint() const
{
    return GetBlueprint().GetPhysicsBlueprint();
}

bool AnimatorVisual::IsPhysicsOrphan() const
{
    return mPhysics && mPhysics->IsOrphan();
}

/// Not while the world stands still for good: a man would be held upright by bodies that never fall.
bool AnimatorVisual::IsSimulating() const
{
    return mPhysics && mPhysics->IsSimulating() && GetPhysicsSpecLevel() != 0;
}

void AnimatorVisual::TakeMaterialOf(const PhysicsVisual& source)
{
    mMaterialIndex = source.GetMaterialIndex();
    ra::CopyPlayerColourOverride(source.GetInstance(), *mInstance);
}

void AnimatorVisual::SwitchBodies()
{
    if (mPhysics)
    {
        mPhysics->SetPhysicsEnabled(mIsInView && mIsPhysicsEnabled);
    }
}

void AnimatorVisual::UpdatePhysics(float seconds)
{
    if (mPhysics)
    {
        // One that was never seen is updated too seldom to steer a body: that would overshoot more each time.
        if (mPhysics->GetMotionSummary() & GamePhy::Animator::HasKeyframed)
        {
            SwitchBodies();
        }
        mPhysics->Update(seconds);
    }
    UpdateActionReasons();
}

void AnimatorVisual::FollowBodies()
{
    using PoseChange = GamePhy::Animator::PoseChange;
    const PoseChange change = mPhysics->ApplyPoseToModel();
    if (change != PoseChange::None)
    {
        Visual::SetTransform(mPhysics->GetWorldTransform());
        mAreBoundsDirty |= change == PoseChange::TransformAndShape;
        UpdateBounds(GetTransform());
    }
    else if (!(mPhysics->GetMotionSummary() &
               (GamePhy::Animator::HasKeyframed | GamePhy::Animator::HasFixed)))
    {
        // Thrown out of view, it is looked for where its body is, or it would never be seen to come down.
        Math::Matrix43f place = GetTransform();
        place.row[3] += (*mPhysics->GetBodies().GetEntities().begin())->GetPosition() - GetShape().centre;
        Visual::SetTransform(place);
        UpdateBounds(place);
    }
}
