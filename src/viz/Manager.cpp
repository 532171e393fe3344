#include "viz/Manager.h"

#include <algorithm>
#include <cctype>
#include <cstring>

#include "kits/calc/Geometry.h"
#include "kits/calc/Prefetch.h"
#include "kits/calc/Text.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"
#include "kits/task/Scheduler.h"
#include "renderanim/ParallelUpdate.h"
#include "renderanim/ViewSwitches.h"
#include "viz/View.h"

namespace Viz
{
namespace
{
std::unique_ptr<Manager> current;

// Maps are at most this wide; what lies outside is found all the same, only slower.
constexpr float WorldExtent = 1024, CellSize = 16;

// What questions about places look for. Far from the bits of the views, hidden ones included.
constexpr uint32_t PlaceMask = 1u << 31;

constexpr uint8_t AllUpdated = 0xFF; // whatever they request

/// Folders and names are compared in this form.
std::string Normalize(const char* name)
{
    std::string text = name ? name : "";
    for (char& c : text)
    {
        c = c == '/' ? '\\' : ToLowerAscii(c);
    }
    return text;
}
}

float Manager::lodDistanceScale = 1;

void Record::ApplyMask()
{
    if (proxies[0])
    {
        proxies[0]->SetMask(removed ? 0 : visible ? renderMask : renderMask << 3);
    }
}

Observer::~Observer()
{
    if (current)
    {
        current->RemoveObserver(this);
    }
}

// Life ------------------------------------------------------------------------------------------------------

Manager::Manager()
    : mSeenTree(WorldExtent, WorldExtent, CellSize), mPlaceTree(WorldExtent, WorldExtent, CellSize)
{}

Manager::~Manager() = default;

bool Manager::Create()
{
    if (current)
    {
        return false;
    }
    current.reset(new Manager);
    return true;
}

Manager* Manager::Get()
{
    return current.get();
}

void Manager::Shutdown()
{
    if (!current)
    {
        return;
    }
    current->DestroyAllObjects();
    while (!current->mFactories.empty())
    {
        // out of the list first: a factory may leave it by itself
        Factory* factory = current->mFactories.back().second;
        current->UnregisterFactory(factory);
        delete factory;
    }
}

void Manager::Destroy()
{
    Shutdown();
    current.reset();
}

// Factories -------------------------------------------------------------------------------------------------

void Manager::RegisterFactory(Factory* factory, const char* folder)
{
    mFactories.emplace_back(Normalize(folder), factory);
}

void Manager::UnregisterFactory(Factory* factory)
{
    std::erase_if(mFactories, [factory](const auto& entry) { return entry.second == factory; });
}

Factory* Manager::FindFactory(const char* name) const
{
    const std::string wanted = Normalize(name);
    const std::pair<std::string, Factory*>* best = nullptr;
    for (const auto& entry : mFactories)
    {
        if (wanted.starts_with(entry.first) && (!best || entry.first.size() > best->first.size()))
        {
            best = &entry;
        }
    }
    return best ? best->second : nullptr;
}

Object* Manager::CreateObject(const char* name, const Math::Matrix43f& transform, int flag)
{
    Factory* factory = FindFactory(name);
    if (!factory)
    {
        return nullptr;
    }
    const int index = AllocObjectSlot();
    return Adopt(factory, index, factory->CreateObject(name, index, flag, transform));
}

// Objects ---------------------------------------------------------------------------------------------------

void Manager::SlotList::Grow()
{
    if (mSize % BlockSize == 0)
    {
        mBlocks.push_back(std::make_unique<Slot[]>(BlockSize));
    }
    ++mSize;
}

int Manager::AllocObjectSlot()
{
    int index = int(mSlots.size());
    if (mFree.empty())
    {
        mSlots.Grow();
        const std::lock_guard lock(mTreeMutex);
        mMoved.push_back(false);
    }
    else
    {
        index = mFree.back();
        mFree.pop_back();
        mSlots[size_t(index)] = Slot();
    }
    Slot& slot = mSlots[size_t(index)];
    const std::lock_guard lock(mTreeMutex);
    for (int i = 0; i < 2; ++i)
    {
        slot.proxies[i] = (i == 0 ? mSeenTree : mPlaceTree).CreateProxy(uintptr_t(index));
        slot.proxies[i]->SetMask(0);
        slot.record.proxies[i] = slot.proxies[i].get();
    }
    return index;
}

/// A new object, unless its maker had it already or could not make it.
Object* Manager::Adopt(Factory* factory, int index, Object* object)
{
    if (!object || FindSlot(object))
    {
        mSlots[size_t(index)] = Slot();
        mFree.push_back(index);
        return object;
    }
    AddObject(factory, index, object);
    return object;
}

void Manager::AddObject(Factory* factory, int index, Object* object)
{
    AssertMainThread();
    Assert(!ra::IsParallelUpdate());
    Assert(factory && object && !GetRecord(index).object);
    Slot& slot = mSlots[size_t(index)];
    slot.record.object = object;
    slot.record.factory = factory;
    slot.proxies[1]->SetMask(PlaceMask);
    slot.place = mObjects.size();
    slot.updated = mTime;
    mObjects.push_back(object);
    object->SetIndex(index);
    SetObjectBounds(object, object->box);
    QueueUpdate(object, 0);
    object->Init();
    slot.record.ApplyMask();
    TellObservers([object](Observer& observer) { observer.OnObjectAdded(*object); });
}

Manager::Slot* Manager::FindSlot(const Object* object)
{
    if (!object || object->index < 0 || size_t(object->index) >= mSlots.size())
    {
        return nullptr;
    }
    Slot& slot = mSlots[size_t(object->index)];
    return slot.record.object == object ? &slot : nullptr;
}

Object* Manager::CloneObject(Object* source)
{
    const Slot* slot = FindSlot(source);
    if (!slot)
    {
        return nullptr;
    }
    Factory* factory = slot->record.factory;
    const int index = AllocObjectSlot();
    return Adopt(factory, index, factory->CloneObject(*source, index));
}

Object* Manager::CloneObject(Object* source, int value)
{
    const Slot* slot = FindSlot(source);
    if (!slot)
    {
        return nullptr;
    }
    Factory* factory = slot->record.factory;
    const int index = AllocObjectSlot();
    return Adopt(factory, index, factory->CloneObject(*source, index, value));
}

void Manager::DestroyObject(Object* object)
{
    const std::lock_guard lock(mQueueMutex);
    Slot* slot = FindSlot(object);
    if (!slot || slot->record.removed || slot->isLeaving)
    {
        return;
    }
    slot->record.removed = true;
    const std::lock_guard treeLock(mTreeMutex);
    slot->proxies[0]->SetMask(0);
    slot->proxies[1]->SetMask(0);
    mPending.push_back(object);
}

void Manager::DestroyObjectsOfFactory(Factory* factory)
{
    std::vector<Object*> objects;
    for (Object* object : mObjects)
    {
        if (FindSlot(object)->record.factory == factory)
        {
            objects.push_back(object);
        }
    }
    RemoveObjects(objects);
}

void Manager::DestroyAllObjects()
{
    while (!mObjects.empty()) // the last words of one may make another
    {
        std::vector<Object*> objects = mObjects;
        RemoveObjects(objects);
    }
    Flush();
}

void Manager::Flush()
{
    AssertMainThread();
    Assert(!ra::IsParallelUpdate());
    // what dies may take others along
    for (;;)
    {
        std::vector<Object*> objects;
        {
            const std::lock_guard lock(mQueueMutex);
            objects.swap(mPending);
        }
        if (objects.empty())
        {
            break;
        }
        RemoveObjects(objects);
    }
    mFree.insert(mFree.end(), mFreed.begin(), mFreed.end());
    mFreed.clear();
}

/// Each list is gone through once, however many leave.
void Manager::RemoveObjects(std::vector<Object*>& objects)
{
    std::vector<int> leaving;
    for (Object* object : objects)
    {
        FindSlot(object)->isLeaving = true;
        leaving.push_back(object->index);
    }
    ForgetLeaving();
    for (const int index : leaving)
    {
        const Slot& slot = mSlots[size_t(index)];
        if (!slot.isLeaving)
        {
            continue; // went with another one
        }
        Object* object = slot.record.object;
        Factory* factory = slot.record.factory;
        FreeSlot(index);
        TellObservers([object](Observer& observer) { observer.OnObjectRemoved(*object); });
        object->NotifyDeletion();
        factory->DestroyObject(object);
    }
}

void Manager::ForgetLeaving()
{
    const auto isLeaving = [this](int index) { return mSlots[size_t(index)].isLeaving; };
    const auto isLeavingObject = [&](const Object* object) { return isLeaving(object->index); };
    for (View* view : mViews)
    {
        std::erase_if(view->mVisible, isLeavingObject);
    }
    std::erase_if(mForced, isLeaving);
    std::erase_if(mSeen, isLeaving);
    std::erase_if(mForEveryView, isLeaving);
    std::erase_if(mLoaded, [&](const auto& entry) { return isLeavingObject(entry.second); });
    const std::lock_guard lock(mQueueMutex);
    std::erase_if(mQueued, isLeaving);
    std::erase_if(mPending, isLeavingObject);
}

void Manager::FreeSlot(int index)
{
    Slot& slot = mSlots[size_t(index)];
    mObjects[slot.place] = mObjects.back();
    FindSlot(mObjects.back())->place = slot.place;
    mObjects.pop_back();
    const std::lock_guard lock(mTreeMutex);
    slot = Slot();
    slot.record.removed = true;
    mFreed.push_back(index);
}

void Manager::SetObjectBounds(Object* object, const float box[6])
{
    Slot* slot = FindSlot(object);
    if (!slot)
    {
        return;
    }
    const std::lock_guard lock(mTreeMutex);
    if (std::memcmp(&slot->proxies[0]->GetBounds(), box, sizeof(MathPrim::BoundingBox)) == 0)
    {
        return;
    }
    const MathPrim::BoundingBox bounds{{box[0], box[1], box[2]}, {box[3], box[4], box[5]}};
    slot->proxies[0]->SetBounds(bounds);
    mMoved[size_t(object->index)] = true;
}

void Manager::SetObjectVisible(Object* object, bool isVisible)
{
    if (Slot* slot = FindSlot(object))
    {
        slot->record.visible = isVisible;
        slot->record.ApplyMask();
    }
}

void Manager::QueueUpdate(Object* object, uint8_t requests)
{
    const std::lock_guard lock(mQueueMutex);
    if (Slot* slot = FindSlot(object); slot && !slot->isLeaving)
    {
        slot->queued |= requests;
        if (!slot->isQueued)
        {
            slot->isQueued = true;
            mQueued.push_back(object->index);
        }
    }
}

void Manager::AddForcedUpdate(Object* object)
{
    Slot* slot = FindSlot(object);
    if (slot && !slot->isForced && !slot->isLeaving)
    {
        slot->isForced = true;
        mForced.push_back(object->index);
    }
}

void Manager::RemoveForcedUpdate(Object* object)
{
    Slot* slot = FindSlot(object);
    if (slot && slot->isForced)
    {
        slot->isForced = false;
        std::erase(mForced, object->index);
    }
}

void Manager::AddToEveryView(Object* object)
{
    if (const Slot* slot = FindSlot(object); slot && !slot->isLeaving)
    {
        mForEveryView.push_back(object->index);
    }
}

// Questions -------------------------------------------------------------------------------------------------

/// Takes over the bounds of what has moved since the last question: most frames of a match ask none.
void Manager::UpdatePlaceTree()
{
    const std::lock_guard lock(mTreeMutex);
    for (size_t i = 0; i < mMoved.size(); ++i)
    {
        if (mMoved[i] && mSlots[i].proxies[1])
        {
            mSlots[i].proxies[1]->SetBounds(mSlots[i].proxies[0]->GetBounds());
        }
    }
    mMoved.assign(mMoved.size(), false);
}

template<class Test>
void Manager::CollectTouched(const MathPrim::Spheref& around, const Test& test, std::vector<Object*>& out)
{
    UpdatePlaceTree();
    std::vector<uintptr_t> found; // not a member: a filter may ask again
    mPlaceTree.QuerySphere(around, PlaceMask, found);
    for (const uintptr_t index : found)
    {
        Object* object = mSlots[index].record.object;
        if (test(*object))
        {
            out.push_back(object);
        }
    }
}

void Manager::Intersect(const MathPrim::OBBf& box, IntersectionFilter* filter, std::vector<Object*>& out)
{
    CollectTouched(
        MathPrim::Spheref{box.centre, Math::Length(box.half)},
        [&](Object& object) {
            return MathPrim::IntersectObbObb(box, OBB::FromMinMax(object.box.min, object.box.max)) &&
                   (!filter || filter->Test(object));
        },
        out);
}

void Manager::Intersect(const MathPrim::Spheref& sphere, IntersectionFilter* filter,
                        std::vector<Object*>& out)
{
    // the filter first: shapes take longer to test
    CollectTouched(
        sphere, [&](Object& object) { return (!filter || filter->Test(object)) && object.TestPoint(sphere); },
        out);
}

void Manager::Intersect(const MathPrim::Segmentf& segment, std::vector<Object*>& out)
{
    mFound.clear();
    mSeenTree.QueryRay({segment.origin, segment.direction}, Record::InWorld, mFound);
    for (const uintptr_t index : mFound)
    {
        out.push_back(mSlots[index].record.object);
    }
}

void Manager::Intersect(const MathPrim::Frustum& frustum, std::vector<Object*>& out)
{
    mFound.clear();
    mSeenTree.QueryFrustum(frustum, Record::InWorld, mFound);
    for (const uintptr_t index : mFound)
    {
        out.push_back(mSlots[index].record.object);
    }
}

// Observers -------------------------------------------------------------------------------------------------

template<class F> void Manager::TellObservers(F&& call)
{
    ++mTelling;
    const size_t count = mObservers.size(); // observers added meanwhile hear from the next call on
    for (size_t i = 0; i < count; ++i)
    {
        if (mObservers[i])
        {
            call(*mObservers[i]);
        }
    }
    if (--mTelling == 0)
    {
        std::erase(mObservers, nullptr);
    }
}

void Manager::AddObserver(Observer* observer)
{
    if (std::find(mObservers.begin(), mObservers.end(), observer) == mObservers.end())
    {
        mObservers.push_back(observer);
    }
}

void Manager::RemoveObserver(Observer* observer)
{
    if (mTelling)
    {
        std::replace(mObservers.begin(), mObservers.end(), observer, static_cast<Observer*>(nullptr));
    }
    else
    {
        std::erase(mObservers, observer);
    }
}

void Manager::SetAggressiveCulling(bool isAggressive)
{
    mIsCullingAggressive = isAggressive;
    TellObservers([isAggressive](Observer& observer) { observer.OnAggressiveCulling(isAggressive); });
}

// Update ----------------------------------------------------------------------------------------------------

void Manager::Traverse(float seconds)
{
    AssertMainThread();
    Assert(!ra::IsParallelUpdate());
    Flush();
    TellObservers([seconds](Observer& observer) { observer.Update(seconds); });
    Update(seconds);
    FindVisible();
}

/// Those that take part: what a view saw, what is forced or was asked for, and now and then the latent ones.
void Manager::CollectUpdates()
{
    constexpr double latentSeconds = 0.25;
    mUpdates.clear();
    const auto add = [this](int index) {
        Slot& slot = mSlots[size_t(index)];
        if (slot.frame != mFrame)
        {
            slot.frame = mFrame;
            mUpdates.emplace_back(slot.record.depth, index);
        }
    };
    std::for_each(mSeen.begin(), mSeen.end(), add);
    std::for_each(mForced.begin(), mForced.end(), add);
    {
        const std::lock_guard lock(mQueueMutex);
        for (const int index : mQueued)
        {
            mSlots[size_t(index)].isQueued = false;
            add(index);
        }
        mQueued.clear();
    }
    for (size_t i = 0; i < mSlots.size(); ++i)
    {
        const Slot& slot = mSlots[i];
        if (slot.record.latent && mTime - slot.updated >= latentSeconds)
        {
            add(int(i));
        }
    }
    std::sort(mUpdates.begin(), mUpdates.end());
}

/// Each phase goes through more memory than the cache holds, and most of its time would pass in waiting. So
/// it asks for the next objects early, and then lets them ask for what they point to.
void Manager::FetchAhead(size_t update, size_t end, uint8_t phases)
{
    const auto findObject = [&](size_t next) -> const Object* {
        if (next >= end)
        {
            return nullptr;
        }
        const Slot& slot = mSlots[size_t(mUpdates[next].second)];
        const bool isWanted = phases == AllUpdated || (slot.record.requests | slot.queued) & phases;
        return isWanted ? slot.record.object : nullptr;
    };
    if (const Object* object = findObject(update + Object::FetchSteps + 1))
    {
        Prefetch(object, Object::FetchedBytes);
    }
    for (size_t i = Object::FetchSteps; i > 0; --i)
    {
        if (const Object* object = findObject(update + i))
        {
            object->FetchForUpdate(phases == AllUpdated ? uint8_t(Record::UpdatePose) : phases, int(i));
        }
    }
}

/// Calls phase(slot) for all that take part, those of lower depth first. What is removed meanwhile lives on
/// until the flush. phases: the requests that it is for, or AllUpdated.
template<class F> void Manager::ForEachUpdated(bool mayFork, uint8_t phases, F&& phase)
{
    size_t begin = 0;
    while (begin < mUpdates.size())
    {
        const uint32_t depth = mUpdates[begin].first;
        size_t end = begin;
        while (end < mUpdates.size() && mUpdates[end].first == depth)
        {
            ++end;
        }
        const auto run = [&](int i) { phase(mSlots[size_t(mUpdates[begin + size_t(i)].second)]); };
        const int count = int(end - begin);
        if (mayFork && ViewSwitches::Get().parallelUpdate && depth < Record::Ground)
        {
            ra::BeginParallelUpdate();
            XThread::Fork(count, run, 8);
            ra::EndParallelUpdate();
        }
        else
        {
            for (int i = 0; i < count; ++i)
            {
                FetchAhead(begin + size_t(i), end, phases);
                run(i);
            }
        }
        begin = end;
    }
}

/// What is asked for after its phase has passed is done in the next frame.
bool Manager::TakeRequest(Slot& slot, Record::Request phase)
{
    if (slot.queued & phase)
    {
        const std::lock_guard lock(mQueueMutex);
        slot.queued &= uint8_t(~phase);
        return true;
    }
    return slot.record.requests & phase;
}

void Manager::Update(float seconds)
{
    ++mFrame;
    mTime += seconds;
    CollectUpdates();

    ForEachUpdated(true, AllUpdated, [this](Slot& slot) {
        const float passed = float(std::max(mTime - slot.updated, 0.0));
        slot.updated = std::max(slot.updated, mTime);
        if (passed > 0 || (slot.record.requests & Record::UpdateWhilePaused))
        {
            slot.record.object->Update(passed);
        }
        if (TakeRequest(slot, Record::UpdatePose))
        {
            slot.record.object->UpdatePose();
        }
    });
    ForEachUpdated(false, Record::UpdatePhysics, [this, seconds](Slot& slot) {
        if (TakeRequest(slot, Record::UpdatePhysics))
        {
            slot.record.object->UpdatePhysics(seconds);
        }
    });
    ForEachUpdated(true, Record::UpdateTransform, [this](Slot& slot) {
        if (TakeRequest(slot, Record::UpdateTransform))
        {
            slot.record.object->UpdateTransform();
        }
    });
    ForEachUpdated(false, Record::UpdateMarkers, [this](Slot& slot) {
        if (TakeRequest(slot, Record::UpdateMarkers))
        {
            slot.record.object->UpdateMarkers();
        }
    });
    FlushRefresh();
}

void Manager::UpdateObject(Object* object, float seconds)
{
    Slot* slot = FindSlot(object);
    if (!slot)
    {
        return;
    }
    slot->updated = std::max(slot->updated + seconds, mTime); // the next frame must not count them again
    if (seconds > 0)
    {
        object->Update(seconds);
    }
    if (TakeRequest(*slot, Record::UpdatePose))
    {
        object->UpdatePose();
    }
    if (TakeRequest(*slot, Record::UpdatePhysics))
    {
        object->UpdatePhysics(seconds);
    }
    if (TakeRequest(*slot, Record::UpdateTransform))
    {
        object->UpdateTransform();
    }
    if (TakeRequest(*slot, Record::UpdateMarkers))
    {
        object->UpdateMarkers();
    }
}

void Manager::FlushRefresh()
{
    for (size_t i = 0; i < mSlots.size(); ++i) // may grow
    {
        Record& record = mSlots[i].record;
        if (record.refresh)
        {
            record.refresh = false;
            record.object->Refresh();
        }
    }
}
}
