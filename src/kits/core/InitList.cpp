#include "kits/core/InitList.h"

#include "kits/fault/Fault.h"

#include <algorithm>

namespace InitList
{
Manager::Manager(std::string name) : mName(std::move(name)) {}

Manager::~Manager()
{
    while (!mSteps.empty())
    {
        mSteps.pop_back();
    }
}

void Manager::Register(Entry* owned, const char* name, float weight)
{
    mSteps.push_back({std::unique_ptr<Entry>(owned), name ? name : "", std::max(weight, 0.0f)});
}

bool Manager::LoadAll()
{
    while (!mFailed && mLoaded < mSteps.size())
    {
        mInStep = true;
        Finish(mSteps[mLoaded].entry->LoadNow());
    }
    return !mFailed;
}

LoadResult Manager::Load()
{
    if (mFailed)
    {
        return Failed;
    }
    if (mLoaded == mSteps.size())
    {
        return Done;
    }
    mInStep = true;
    return Finish(mSteps[mLoaded].entry->Load());
}

LoadResult Manager::Finish(LoadResult result)
{
    if (result == NotFinished)
    {
        return NotFinished;
    }
    mInStep = false;
    if (result == Failed)
    {
        mFailed = true;
        dbTimeStampedTracefAux("%s -- step '%s' failed", mName, GetCurrentName());
        return Failed;
    }
    ++mLoaded;
    return mLoaded == mSteps.size() ? Done : NotFinished;
}

float Manager::LoadProgress() const
{
    if (mLoaded == mSteps.size())
    {
        return 1;
    }
    float all = 0;
    float done = 0;
    for (size_t i = 0; i < mSteps.size(); ++i)
    {
        all += mSteps[i].weight;
        if (i < mLoaded)
        {
            done += mSteps[i].weight;
        }
    }
    if (mInStep)
    {
        const Step& step = mSteps[mLoaded];
        done += step.weight * std::clamp(step.entry->Progress(), 0.0f, 1.0f);
    }
    return all > 0 ? done / all : 0;
}

Manager::State Manager::GetState() const
{
    if (mFailed)
    {
        return Broken;
    }
    if (mLoaded == mSteps.size())
    {
        return Loaded;
    }
    return mLoaded > 0 || mInStep ? Loading : Empty;
}

void Manager::Unload()
{
    if (mInStep)
    {
        mInStep = false;
        mSteps[mLoaded].entry->Abort();
    }
    while (mLoaded > 0)
    {
        --mLoaded;
        mSteps[mLoaded].entry->Unload();
    }
    mFailed = false;
}

const char* Manager::GetCurrentName() const
{
    return mLoaded < mSteps.size() ? mSteps[mLoaded].name.c_str() : "";
}
}
