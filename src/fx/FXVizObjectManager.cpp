#include "fx/FXVizObjectManager.h"

#include "fx/FXManager.h"
#include "fx/FXVizObject.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "viz/Manager.h"

void FXVizObjectManager::FXFactory::DestroyObject(Viz::Object* object)
{
    delete dynamic_cast<FXVizObject*>(object);
}

FXVizObjectManager::FXVizObjectManager()
{
    Assert(Viz::Manager::Get());
    Viz::Manager::Get()->RegisterFactory(&mFactory, "@@@ what folder?");
}

FXVizObjectManager::~FXVizObjectManager()
{
    Assert(Viz::Manager::Get());
    FXVizObjectManager::DestroyAll();
    Viz::Manager::Get()->UnregisterFactory(&mFactory);
}

FXVizObject* FXVizObjectManager::Find(const FXObject& object) const
{
    if (object.index < 0)
    {
        return nullptr;
    }
    const Viz::Record& record = Viz::Manager::Get()->GetRecord(object.index);
    return record.factory == &mFactory ? static_cast<FXVizObject*>(record.object) : nullptr;
}

int FXVizObjectManager::Register(FXObject& object, FXEnvironment* environment)
{
    const FXManager* effects = FXManager::Instance();
    Viz::Manager& views = *Viz::Manager::Get();
    views.AddObject(
        &mFactory, views.AllocObjectSlot(),
        new FXVizObject(*this, object, environment, effects && effects->AreTerrainActionsRunning()));
    NotifyObjectHidden(object);
    return object.index;
}

void FXVizObjectManager::Start(FXObject& object)
{
    if (FXVizObject* seen = Find(object))
    {
        seen->Start();
    }
}

void FXVizObjectManager::Refresh(FXObject& object)
{
    if (FXVizObject* seen = Find(object))
    {
        seen->Update(0);
    }
}

void FXVizObjectManager::AddToEveryView(FXObject& object)
{
    FXVizObject* seen = Find(object);
    Viz::Manager::Get()->AddToEveryView(seen);
    if (seen)
    {
        seen->ExpectRefresh();
    }
}

void FXVizObjectManager::StepObject(FXObject& object, float seconds)
{
    constexpr int mostSteps = 5;
    FXVizObject* seen = Find(object);
    if (!seen)
    {
        return;
    }
    const float step = std::max(1.0f, seconds / mostSteps);
    int taken = 0;
    for (; seconds > step && taken < mostSteps - 1; seconds -= step)
    {
        seen->Step(step, taken++ > 0);
    }
    if (seen->Step(seconds, taken > 0))
    {
        seen->UpdateRecord();
    }
}

void FXVizObjectManager::SetVisible(FXObject& object, bool isOn)
{
    Viz::Manager& views = *Viz::Manager::Get();
    if (isOn)
    {
        views.AddForcedUpdate(Find(object));
    }
    else
    {
        views.RemoveForcedUpdate(Find(object));
    }
}

void FXVizObjectManager::Kill(FXObject& object)
{
    if (Find(object))
    {
        Viz::Manager::Get()->GetRecord(object.index).latent = true; // it must come to its end, seen or unseen
    }
    object.MarkFinished(true);
}

void FXVizObjectManager::Destroy(FXObject& object)
{
    if (FXVizObject* seen = Find(object))
    {
        NotifyObjectShown(object);
        Viz::Manager::Get()->DestroyObject(seen);
    }
}

void FXVizObjectManager::DestroyAll()
{
    Viz::Manager::Get()->DestroyObjectsOfFactory(&mFactory);
}

int FXVizObjectManager::Count() const
{
    return FXVizObject::GetLiveCount();
}

void FXVizObjectManager::WarnOfStillbirth(const FXType& type)
{
    if (mStillborn.insert(KeyOf(type.GetRootName())).second)
    {
        dbWarningfAux(dbChannel("FX"), "FX '%s' died on creation, maybe it's an empty combo?",
                      type.GetRootName());
    }
}
