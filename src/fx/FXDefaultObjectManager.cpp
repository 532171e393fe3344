#include "fx/FXDefaultObjectManager.h"

#include "fx/data/FXObject.h"
#include "fx/render/FXRender.h"
#include "kits/calc/Camera.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"

namespace
{
/// Calls step(seconds, isCatchUp) for each part of a frame.
template<class Step> void ForEachTenth(float seconds, const Step& step)
{
    constexpr float tenth = 0.1f, longest = 3600; // far beyond, taking a tenth off would change nothing
    if (!(seconds >= 0))
    {
        dbTimeStampedTracefAux(
            "FX -- FX manager was passed a negative elapsed time! Possibly bad hardware (QPC)? "
            "Ignoring update. Value: %f\n",
            seconds);
        return;
    }
    bool isCatchUp = false;
    for (seconds = std::min(seconds, longest); seconds > tenth; seconds -= tenth)
    {
        step(tenth, std::exchange(isCatchUp, true));
    }
    step(seconds, isCatchUp);
}
}

void FXStepEnvironment(FXPtr<FXEnvironment>& environment, FXObject& object, float seconds)
{
    if (!environment || !environment->Step(object, seconds, Math::Identity43))
    {
        return;
    }
    object.MarkFinished(true);
    environment->DetachState(object);
    environment.Reset();
}

std::unique_ptr<FXObjectManagerInterface> FXDefaultObjectManager::Create()
{
    return std::make_unique<FXDefaultObjectManager>();
}

FXDefaultObjectManager::~FXDefaultObjectManager()
{
    FXDefaultObjectManager::DestroyAll();
}

FXDefaultObjectManager::Entry& FXDefaultObjectManager::GetEntry(const FXObject& object)
{
    Assert(size_t(object.index) < mEntries.size() && mEntries[size_t(object.index)].object == &object);
    return mEntries[size_t(object.index)];
}

int FXDefaultObjectManager::Register(FXObject& object, FXEnvironment* environment)
{
    object.index = Count();
    mEntries.push_back({&object, environment});
    if (environment)
    {
        environment->AttachState(object);
    }
    return object.index;
}

void FXDefaultObjectManager::Note(FXObject& object)
{
    object.ComputeBounds();
    Entry& entry = GetEntry(object);
    entry.bounds = object.GetBounds();
    entry.waiting = 0;
    entry.isVisible = object.IsVisible();
}

void FXDefaultObjectManager::Start(FXObject& object)
{
    FXStepEnvironment(GetEntry(object).environment, object, 0);
    object.Start();
    Note(object);
}

void FXDefaultObjectManager::Advance(FXObject& object, float seconds, bool isCatchUp)
{
    FXStepEnvironment(GetEntry(object).environment, object, seconds);
    object.Update(seconds, isCatchUp);
    if (object.IsOver())
    {
        Destroy(object);
    }
    else
    {
        Note(object);
    }
}

void FXDefaultObjectManager::Refresh(FXObject& object)
{
    Advance(object, 0, true);
}

void FXDefaultObjectManager::Update(float seconds)
{
    constexpr float longestWait = 1;
    ForEachTenth(seconds, [this](float step, bool isCatchUp) {
        mDue.clear();
        for (Entry& entry : mEntries)
        {
            entry.waiting += step;
            if ((entry.isVisible && entry.isInView) || entry.waiting >= longestWait)
            {
                mDue.push_back(entry.object);
            }
        }
        for (FXObject* object : mDue)
        {
            Advance(*object, GetEntry(*object).waiting, isCatchUp);
        }
    });
}

void FXDefaultObjectManager::StepObject(FXObject& object, float seconds)
{
    const FXHandle handle = FXMemory::MakeHandle(&object); // it may end half-way
    ForEachTenth(seconds, [&](float step, bool isCatchUp) {
        if (!handle.IsNull())
        {
            Advance(object, GetEntry(object).waiting + step, isCatchUp);
        }
    });
}

void FXDefaultObjectManager::Render(const MathPrim::Frustum& frustum, const MathPrim::Camera& camera)
{
    const Math::Vector4f& eye = camera.transform.row[3];
    SetCameraPosition({eye.x, eye.y, eye.z});
    FXRender* renderer = FXRender::Instance();
    for (Entry& entry : mEntries)
    {
        entry.isInView = frustum.IntersectsBox5(entry.bounds);
        if (entry.isVisible && renderer)
        {
            entry.object->Render({camera, frustum, FXPassWorld});
            renderer->EndBatch();
        }
    }
}

void FXDefaultObjectManager::Destroy(FXObject& object)
{
    Entry& entry = GetEntry(object);
    const FXPtr<FXEnvironment> environment = entry.environment; // is told when the object goes
    mEntries.back().object->index = object.index;
    entry = mEntries.back();
    mEntries.pop_back();
    delete &object;
}

void FXDefaultObjectManager::DestroyAll()
{
    while (!mEntries.empty())
    {
        Destroy(*mEntries.back().object);
    }
}
