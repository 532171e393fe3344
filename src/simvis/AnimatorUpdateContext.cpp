#include "simvis/AnimatorUpdateContext.h"

#include <algorithm>

#include "simvis/VisBehaviour.h"

void AnimatorUpdateContext::Add(VisBehaviour* behaviour)
{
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
    std::erase(mPending, behaviour);
    std::erase(mFollowing, behaviour);
    std::ranges::replace(mCommitting, behaviour, nullptr);
}

void AnimatorUpdateContext::CommitPending()
{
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
