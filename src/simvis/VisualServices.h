#pragma once

#include "kits/pack/HostInterfaces.h"

/// Lets the mod damage what is only there to be seen. Visuals of entities are never touched.
class VisualDamageManager final : public VisualDamageInterface
{
public:
    enum Mode : int
    {
        Always = 0,      // fires "Death"
        WhileHealthy = 1 // the same, once: it sets "Health" to 0
    };

    void ApplyDamageEvent(const Math::Vector3f& place, float radius, const char* event) override;
    void ApplyDamage(const Math::Vector3f& place, float radius, int mode) override;
};

/// Lets the mod reach the bodies of the visual physics world. Without such a world nothing happens.
class VisualPhysicsInterfaceImp final : public VisualPhysicsInterface
{
public:
    /// Whether parts may break off. Switching that off takes away those that have.
    bool IsEnabled() override;
    void SetOrphansEnabled(bool isEnabled) override;

    /// The two strengths are those at the centre and at the rim.
    void ApplyImpulse(const Math::Vector3f& place, float radius, float strength, float falloff) override;
};
