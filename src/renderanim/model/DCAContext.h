#pragma once

#include <cstdint>
#include <memory>

#include "dca/Context.h"

namespace ra
{
class RenderModelInstance;

/// Where the actions of a model instance run, and how their commands reach it. Owners of instances derive
/// from it to give the answers in the world; here they are in the model's space.
class DCAContext : public dca::Context
{
public:
    /// What is known of a physical contact.
    enum ContactColumn : unsigned
    {
        ScrapeVelocity,
        ImpactVelocity,
        ContactMass,
        ContactColumnCount
    };

    static constexpr unsigned MaxContacts = 16;

    DCAContext();
    ~DCAContext() override;

    /// The instance behind a context, for commands. Null for a context of another kind, and for none.
    static RenderModelInstance* FindInstance(dca::Context* context);

    /// Set by the instance that takes the context, before anything else is called.
    RenderModelInstance* GetOwner() const { return mOwner; }
    void SetOwner(RenderModelInstance* owner) { mOwner = owner; }

    int TriggerEvent(dca::Key event, bool allowsLooping, float timeOffset,
                     const Math::Matrix43f* transform) override;
    void StopTrigger(int handle) override;

    /// On the ground, of the model at rest.
    float GetRadius() const override;

    int GetMarkerIndex(const char* name) override;
    bool GetMarkerTransform(int marker, Math::Matrix43f& out) override;
    void SetMeshVariant(const char* name) override;
    bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out) override;

    // A contact is allocated, gets its values, triggers the event, and is freed when it is over.
    // What the event starts keeps reading the values meanwhile.

    /// It becomes the current one. 0, and none is current, when all are taken.
    uint32_t AllocateContact();
    void FreeContact(uint32_t id);
    bool FindContact(uint32_t id, unsigned& slot) const;
    bool HasContact(uint32_t id) const;

    /// False when it has been freed, or there is none.
    bool GetCurrentContact(uint32_t& id) const;

    // Nothing, and 0, for an unknown contact.
    void SetContactValue(uint32_t id, unsigned column, float value);
    float GetContactValue(uint32_t id, unsigned column) const;

    /// "scrape_velocity", "impact_velocity" and "contact_mass".
    static dca::Key GetContactKey(unsigned column);

private:
    struct ContactTable;

    RenderModelInstance* mOwner = nullptr;
    std::unique_ptr<ContactTable> mContacts; // made with the first
};
}
