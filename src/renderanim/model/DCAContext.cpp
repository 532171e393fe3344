#include "renderanim/model/DCAContext.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "renderanim/model/RenderModelInstance.h"

namespace ra
{
struct DCAContext::ContactTable
{
    float values[MaxContacts][ContactColumnCount] = {};
    uint32_t ids[MaxContacts] = {}; // 0: free
    uint32_t nextId = 1, currentId = 0;
};

namespace
{
/// Once for each model and marker.
void TellMissingMarker(const RenderModel& model, const char* marker)
{
    static std::set<std::pair<std::string, std::string>> told;
    if (told.emplace(model.GetName(), marker).second)
    {
        dbTracef("ART -- the model %s has no marker '%s' for an action", model.GetName(), marker);
    }
}
}

DCAContext::DCAContext() = default;
DCAContext::~DCAContext() = default;

RenderModelInstance* DCAContext::FindInstance(dca::Context* context)
{
    const auto* own = dynamic_cast<DCAContext*>(context);
    return own ? own->mOwner : nullptr;
}

int DCAContext::TriggerEvent(dca::Key event, bool allowsLooping, float timeOffset,
                             const Math::Matrix43f* transform)
{
    return mOwner->TriggerEvent(transform, event, allowsLooping, timeOffset);
}

void DCAContext::StopTrigger(int handle)
{
    mOwner->StopAction(handle);
}

float DCAContext::GetRadius() const
{
    const Math::Vector3f& half = mOwner->GetModel().GetBoundVolume().GetOBB().half;
    return std::sqrt(half.x * half.x + half.z * half.z);
}

int DCAContext::GetMarkerIndex(const char* name)
{
    if (!name || !*name)
    {
        return -1;
    }
    const int marker = mOwner->GetMarkerIndex(name);
    if (marker < 0 && FindTargetIndex(dca::GetKey(name)) < 0)
    {
        TellMissingMarker(mOwner->GetModel(), name);
    }
    return marker;
}

bool DCAContext::GetMarkerTransform(int marker, Math::Matrix43f& out)
{
    mOwner->GetMarkerTransform(marker, out);
    return true;
}

void DCAContext::SetMeshVariant(const char* name)
{
    mOwner->SetMeshVariant(name);
}

bool DCAContext::IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out)
{
    return mOwner->IntersectRay(ray, out);
}

uint32_t DCAContext::AllocateContact()
{
    if (!mContacts)
    {
        mContacts = std::make_unique<ContactTable>();
    }
    mContacts->currentId = 0;
    if (const auto free = std::ranges::find(mContacts->ids, 0u); free != std::end(mContacts->ids))
    {
        mContacts->currentId = *free = mContacts->nextId++;
    }
    return mContacts->currentId;
}

bool DCAContext::FindContact(uint32_t id, unsigned& slot) const
{
    for (unsigned i = 0; mContacts && id != 0 && i < MaxContacts; ++i)
    {
        if (mContacts->ids[i] == id)
        {
            slot = i;
            return true;
        }
    }
    return false;
}

bool DCAContext::HasContact(uint32_t id) const
{
    unsigned slot;
    return FindContact(id, slot);
}

void DCAContext::FreeContact(uint32_t id)
{
    if (unsigned slot; FindContact(id, slot))
    {
        mContacts->ids[slot] = 0;
    }
}

bool DCAContext::GetCurrentContact(uint32_t& id) const
{
    id = mContacts ? mContacts->currentId : 0;
    return HasContact(id);
}

void DCAContext::SetContactValue(uint32_t id, unsigned column, float value)
{
    Assert(column < ContactColumnCount);
    if (unsigned slot; FindContact(id, slot))
    {
        mContacts->values[slot][column] = value;
    }
}

float DCAContext::GetContactValue(uint32_t id, unsigned column) const
{
    Assert(column < ContactColumnCount);
    unsigned slot;
    return FindContact(id, slot) ? mContacts->values[slot][column] : 0;
}

dca::Key DCAContext::GetContactKey(unsigned column)
{
    static const dca::Key keys[ContactColumnCount] = {
        dca::GetKey("scrape_velocity"), dca::GetKey("impact_velocity"), dca::GetKey("contact_mass")};
    Assert(column < ContactColumnCount);
    return keys[column];
}
}
