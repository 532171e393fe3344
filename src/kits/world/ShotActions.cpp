#include "kits/world/ShotActions.h"

#include <algorithm>

#include "kits/world/Animator.h"
#include "kits/world/World.h"

void ShotActions::SetSpread(bool isSpread)
{
    mIsSpread = isSpread;
    if (!isSpread)
    {
        StartAll();
    }
}

void ShotActions::Start(const Entity* entity, dca::Key action, const Math::Matrix43f* source)
{
    mActions.push_back({entity ? entity->GetID() : 0, action, {}});
    if (source)
    {
        mActions.back().source = *source;
    }
    if (!mIsSpread)
    {
        StartAll();
    }
}

void ShotActions::StartSome()
{
    constexpr size_t calls = 3;
    StartNext((mActions.size() + calls - 1) / calls);
}

void ShotActions::StartAll()
{
    StartNext(mActions.size());
}

void ShotActions::StartNext(size_t count)
{
    for (const size_t end = std::min(mStarted + count, mActions.size()); mStarted < end; ++mStarted)
    {
        StartNow(mActions[mStarted]);
    }
    if (mStarted == mActions.size())
    {
        mActions.clear();
        mStarted = 0;
    }
}

void ShotActions::StartNow(const Action& action) const
{
    const Math::Matrix43f* source = action.source ? &*action.source : nullptr;
    if (action.entity == 0)
    {
        if (TerrainAnimatorInterface* ground = mWorld.GetTerrainAnimator())
        {
            ground->StartAction(action.name, source, 0, 0);
        }
        return;
    }
    const Entity* entity = mWorld.FindEntity(action.entity);
    if (EntityAnimator* animator = entity ? entity->GetAnimator() : nullptr)
    {
        animator->StartAction(action.name, 0, 0, source, true);
    }
}
