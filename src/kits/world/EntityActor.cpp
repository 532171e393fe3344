#include "kits/world/Appearance.h"
#include "kits/world/World.h"

#include <utility>

#include "kits/calc/Text.h"

namespace
{
AnimatorFactoryInterface* GetAnimatorFactory()
{
    const World* world = World::Current();
    return world && world->GetEngine() ? world->GetEngine()->GetAnimatorFactory() : nullptr;
}

/// Of one of the two models that a blueprint may name; empty when it doesn't.
std::string GetModelPath(const Entity& entity, std::string EntityExtInfo::*model = &EntityExtInfo::modelName)
{
    const PropertyBagGroup* blueprint = entity.GetBlueprint();
    const EntityExtInfo* looks = blueprint ? blueprint->FindBag<EntityExtInfo>() : nullptr;
    if (!looks || (looks->*model).empty())
    {
        return {};
    }
    return ToLowerAscii("art\\models\\" + looks->*model);
}

void DestroyAnimator(EntityAnimator*& animator)
{
    if (AnimatorFactoryInterface* factory = animator ? GetAnimatorFactory() : nullptr)
    {
        factory->DestroyAnimator(animator);
    }
    else
    {
        delete animator;
    }
    animator = nullptr;
}
}

EntityActor::EntityActor(Entity* entity, int actorFlag) : mEntity(entity), mFlag(actorFlag)
{
    const World* world = World::Current();
    if (world && !world->IsLoading())
    {
        Refresh();
    }
}

EntityActor::~EntityActor()
{
    // What an action has marked outlives the entity: the view keeps it to the end of the match.
    if (AnimatorFactoryInterface* factory = GetAnimatorFactory();
        factory && mAnimator && mAnimator->orphanOnDeath && !mEntity->IsAlive())
    {
        mAppearance.reset();
        factory->ReleaseAnimator(std::exchange(mAnimator, nullptr));
    }
    DropAnimator();
}

void EntityActor::TakeAnimator(EntityAnimator* animator)
{
    mAnimator = animator;
    if (!World::Current() || !World::Current()->IsLoading())
    {
        Dress();
    }
}

/// Gives the bare visual its rider, and tells it how the entity is.
void EntityActor::Dress()
{
    if (!mAnimator || mAppearance || !mEntity->GetBlueprint())
    {
        return;
    }
    const std::string rider = GetModelPath(*mEntity, &EntityExtInfo::rider);
    if (AnimatorFactoryInterface* factory = GetAnimatorFactory();
        factory && !rider.empty() && mEntity->IsAlive())
    {
        mRider = factory->CreateAnimator(rider.c_str(), mEntity->GetTransform(), mFlag);
    }
    if (mRider)
    {
        mRider->SetVisualSaved(false); // made anew after loading
    }
    mAppearance = std::make_unique<Appearance>(*mEntity, *mAnimator, mRider);
}

void EntityActor::DropAnimator()
{
    mAppearance.reset();
    DestroyAnimator(mRider);
    DestroyAnimator(mAnimator);
}

void EntityActor::SetAnimator(EntityAnimator* animator)
{
    if (animator == mAnimator)
    {
        return;
    }
    DropAnimator();
    TakeAnimator(animator);
}

bool EntityActor::Refresh()
{
    DropAnimator();
    AnimatorFactoryInterface* factory = GetAnimatorFactory();
    const std::string path = GetModelPath(*mEntity);
    if (factory && !path.empty())
    {
        TakeAnimator(factory->CreateAnimator(path.c_str(), mEntity->GetTransform(), mFlag));
    }
    return mAnimator;
}

void EntityActor::Restore()
{
    if (!mAnimator)
    {
        Refresh();
    }
    SetTransform(mEntity->GetTransform(), false, 1); // the saved visual was on its way there
    Dress();
}

void EntityActor::SetTransform(const Math::Matrix43f& transform, bool interpolate, float duration)
{
    if (mAnimator)
    {
        mAnimator->SetTransform(&transform, interpolate, duration);
    }
}

void EntityActor::SetVisible(bool isVisible)
{
    for (EntityAnimator* animator : {mAnimator, mRider})
    {
        if (animator && animator->IsVisible() != isVisible)
        {
            animator->SetVisible(isVisible);
        }
    }
}

void EntityActor::OnDeath()
{
    if (!mAppearance)
    {
        return;
    }
    mAppearance->ForgetRider();
    DestroyAnimator(mRider);
    mAppearance->ShowDeath();
}

void EntityActor::SaveState(Chunky& chunky)
{
    AnimatorFactoryInterface* factory = GetAnimatorFactory();
    if (factory && mAnimator)
    {
        factory->SaveAnimator(chunky, mAnimator); // last: it may write nothing
    }
}

void EntityActor::LoadState(Chunky& chunky, bool savedGame)
{
    AnimatorFactoryInterface* factory = GetAnimatorFactory();
    const std::string path = GetModelPath(*mEntity);
    if (!factory || path.empty())
    {
        return;
    }
    DropAnimator();
    // Scenarios need not bring visuals: without a transform none is made here, and no warning is given.
    TakeAnimator(factory->LoadAnimator(chunky, path.c_str(), savedGame ? &mEntity->GetTransform() : nullptr));
}
