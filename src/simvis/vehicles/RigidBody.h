#pragma once

#include <array>
#include <span>

#include "kits/calc/Types.h"

namespace Vehicle
{
/// The hull of a vehicle, in the level frame that turns with it. Only for the eyes.
struct RigidBody
{
    /// Position, rotation row by row, linear momentum, angular momentum.
    static constexpr size_t StateSize = 18;
    using State = std::array<float, StateSize>;

    State GetState() const;

    /// Straightens the rotation, works out the velocities and clears force and torque.
    void SetState(std::span<const float> state);

    /// How fast the state changes under the force and torque gathered since SetState.
    void GetDerivative(std::span<float> out) const;

    void SetVelocity(const Math::Vector3f& value);
    void SetAngularVelocity(const Math::Vector3f& value);
    void SetInertia(const Math::Matrix3f& inertia);

    float mass = 1;
    Math::Matrix3f bodyInertia = Math::Identity3, bodyInertiaInverse = Math::Identity3;

    Math::Vector3f position{};
    Math::Matrix3f rotation = Math::Identity3; // rows: right, up, forward
    Math::Vector3f linearMomentum{}, angularMomentum{};

    Math::Matrix3f worldInertiaInverse = Math::Identity3;
    Math::Vector3f velocity{}, angularVelocity{};

    Math::Vector3f force{}, torque{};
};
}
