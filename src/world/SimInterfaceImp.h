#pragma once

#include <memory>

#include "kits/world/Animator.h"
#include "world/EntityFactoryImp.h"
#include "world/SquadFactoryImp.h"

/// What the program gives the simulation and the mod: the factories of entities, squads and animators. All
/// of them are null outside a match.
class SimInterfaceImp : public SimEngineInterface
{
public:
    static SimInterfaceImp& Instance();

    EntityFactoryImp* GetEntityFactory() override { return mEntities.get(); }
    SquadFactoryImp* GetSquadFactory() override { return mSquads.get(); }
    AnimatorFactoryInterface* GetAnimatorFactory() override { return mAnimators; }

    /// Before the mod makes its world, and after it has destroyed it.
    void CreateFactories();
    void DestroyFactories();

    /// The caller keeps the factory, which must outlive the match. Null: the simulation runs without
    /// visuals.
    void SetAnimatorFactory(AnimatorFactoryInterface* animators) { mAnimators = animators; }

private:
    std::unique_ptr<EntityFactoryImp> mEntities;
    std::unique_ptr<SquadFactoryImp> mSquads;
    AnimatorFactoryInterface* mAnimators = nullptr;
};
