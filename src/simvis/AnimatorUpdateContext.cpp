#include "simvis/AnimatorUpdateContext.h"

#include <algorithm>

#include "kits/fault/Assert.h"
#include "simvis/VisBehaviour.h"

void AnimatorUpdateContext::Add(VisBehaviour* behaviour)
{
    AssertMainThread();
    // What one entity sends in a frame comes in a row.
    for (std::vector<VisBehaviour*>* list : {&mPending, &mFollowing})
    {
        if (behaviour && (list->empty() || list->back() != behaviour))
        {
            list->push_back(behaviour);
        }
    }
}

void AnimatorUpdateContext::Remove(VisBehaviour* behaviour)
{
    AssertMainThread();
    std::erase(mPending, behaviour);
    std::erase(mFollowing, behaviour);
    std::ranges::replace(mCommitting, behaviour, nullptr);
}

void AnimatorUpdateContext::CommitPending()
{
    AssertMainThread();
    mCommitting.swap(mPending);
    std::ranges::sort(mCommitting);
    mCommitting.erase(std::unique(mCommitting.begin(), mCommitting.end()), mCommitting.end());
    for (VisBehaviour*& behaviour : mCommitting)
    {
        if (behaviour && behaviour->Commit() && behaviour)
        {
            mFollowing.push_back(behaviour);
        }
    }
    mCommitting.clear();
    mPending.swap(mFollowing);
    mFollowing.clear();
}
