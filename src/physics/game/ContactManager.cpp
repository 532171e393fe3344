#include "physics/game/ContactManager.h"

#include "kits/calc/Vector.h"
#include "kits/pack/HostInterfaces.h"
#include "physics/game/GameWorld.h"
#include "physics/game/PhysicsVisual.h"
#include "renderanim/model/RenderModelInstance.h"
#include "terrain/ground/TerrainMaterial.h"
#include "viz/Object.h"

namespace GamePhy
{
namespace
{
bool IsOnUnderside(const Phy::Entity& entity, const Math::Vector3f& point)
{
    return Math::Dot(point - entity.GetPosition(), entity.GetTransform().row[1]) < 0;
}

/// What a vehicle rolls over would clatter all the time.
bool IsRunOver(const Phy::Contact& contact)
{
    using enum Phy::MotionType;
    const Phy::MotionType a = contact.a->GetMotionType(), b = contact.b->GetMotionType();
    return (a == Dynamic && b == Keyframed && IsOnUnderside(*contact.b, contact.position)) ||
           (a != Fixed && b == Dynamic && IsOnUnderside(*contact.a, contact.position));
}
}

ContactManager::ContactManager(PhysicsVisual& visual, MaterialInterface* materials,
                               const Phy::ImpactLimits& limits)
    : mVisual(visual), mMaterials(materials), mLimits(limits)
{
    if (materials)
    {
        mObjectTable = materials->AddContactKind(dca::GetKey("collision\\ObjCol"));
        mTerrainTable = materials->AddTerrainContactKind(dca::GetKey("collision\\TerCol"));

        // The material manager lists them for its other users; no scrape is reported from here.
        materials->AddContactKind(dca::GetKey("collision\\ObjScr"));
        materials->AddTerrainContactKind(dca::GetKey("collision\\TerScr"));
    }
}

void ContactManager::OnCollision(Phy::Contact& contact, ColCBContextBase* a, ColCBContextBase* b)
{
    if (!GetWorld() || !GetTerrainMaterialSource())
    {
        return;
    }
    auto *first = dynamic_cast<ContactManager*>(a), *second = dynamic_cast<ContactManager*>(b);
    if (first)
    {
        first->HandleContact(contact, second ? &second->mVisual : nullptr);
    }
    else if (second)
    {
        std::swap(contact.a, contact.b);
        second->HandleContact(contact, nullptr);
    }
}

void ContactManager::HandleContact(const Phy::Contact& contact, const PhysicsVisual* other)
{
    if (!mMaterials || other == &mVisual || !(contact.speed > mLimits.minImpactNormVelocity) ||
        (other && IsRunOver(contact)))
    {
        return;
    }
    const bool isBodyFree = std::ranges::count(mImpacts, contact.a->GetNode()->slot, &ImpactEntry::slot) == 0;
    if (const dca::Key event = isBodyFree && int(mImpacts.size()) <= mLimits.maxNumImpacts
                                   ? FindEvent(contact, other)
                                   : dca::Key::INVALID;
        event != dca::Key::INVALID)
    {
        StartImpact(contact, event);
    }
}

/// Invalid when either material is unknown.
dca::Key ContactManager::FindEvent(const Phy::Contact& contact, const PhysicsVisual* other) const
{
    dca::Key event;
    if (other)
    {
        mMaterials->GetContactKey(event, mObjectTable, mVisual.GetMaterialIndex(), other->GetMaterialIndex());
    }
    else
    {
        const int ground = GetTerrainMaterialSource()->GetMaterialAt(contact.position.x, contact.position.z);
        mMaterials->GetTerrainContactKey(event, mTerrainTable, mVisual.GetMaterialIndex(), ground);
    }
    return event;
}

void ContactManager::StartImpact(const Phy::Contact& contact, dca::Key event)
{
    ra::DCAContext& context = mVisual.GetInstance().GetContext();
    const uint32_t parameters = context.AllocateContact();
    if (parameters == 0)
    {
        return;
    }
    context.SetContactValue(parameters, ra::DCAContext::ContactMass, std::abs(contact.a->GetMass()));
    context.SetContactValue(parameters, ra::DCAContext::ImpactVelocity, contact.speed);

    // An action's place is in the model's frame; this one is upright in the world.
    const Math::Matrix43f place = Matrix43::FromTranslation(contact.position) *
                                  Matrix43::InvertAffine(mVisual.GetVizObject().GetTransform());
    mImpacts.push_back(
        {0, context.TriggerEvent(event, true, 0, &place), contact.a->GetNode()->slot, parameters});
    mVisual.UpdateActionReasons();
}

void ContactManager::Update(float seconds)
{
    for (ImpactEntry& impact : mImpacts)
    {
        impact.age += seconds;
    }
    std::erase_if(mImpacts, [this](const ImpactEntry& impact) {
        if (impact.age < mLimits.impactTimeout)
        {
            return false;
        }
        ra::DCAContext& context = mVisual.GetInstance().GetContext();
        if (impact.action != 0)
        {
            context.StopAction(impact.action);
        }
        context.FreeContact(impact.parameters);
        return true;
    });
}
}
