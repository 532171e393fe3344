#include "simvis/vehicles/RigidBody.h"

#include "kits/calc/Vector.h"

namespace Vehicle
{
namespace
{
void Pack(std::span<float> out, const Math::Vector3f (&parts)[6])
{
    for (size_t i = 0; i < 6; ++i)
    {
        out[3 * i] = parts[i].x;
        out[3 * i + 1] = parts[i].y;
        out[3 * i + 2] = parts[i].z;
    }
}

Math::Matrix3f Transposed(const Math::Matrix3f& m)
{
    return {{{m.row[0].x, m.row[1].x, m.row[2].x},
             {m.row[0].y, m.row[1].y, m.row[2].y},
             {m.row[0].z, m.row[1].z, m.row[2].z}}};
}
}

RigidBody::State RigidBody::GetState() const
{
    State state;
    Pack(state,
         {position, rotation.row[0], rotation.row[1], rotation.row[2], linearMomentum, angularMomentum});
    return state;
}

void RigidBody::SetState(std::span<const float> state)
{
    const auto part = [state](size_t i) {
        return Math::Vector3f{state[3 * i], state[3 * i + 1], state[3 * i + 2]};
    };
    position = part(0);
    rotation = Matrix3::Orthonormalize({{part(1), part(2), part(3)}});
    linearMomentum = part(4);
    angularMomentum = part(5);

    worldInertiaInverse = Transposed(rotation) * bodyInertiaInverse * rotation;
    velocity = linearMomentum / mass;
    angularVelocity = angularMomentum * worldInertiaInverse;
    force = torque = {};
}

void RigidBody::GetDerivative(std::span<float> out) const
{
    // The rows are the body's axes, and each of them turns about the angular velocity.
    Pack(out, {velocity, Math::Cross(angularVelocity, rotation.row[0]),
               Math::Cross(angularVelocity, rotation.row[1]), Math::Cross(angularVelocity, rotation.row[2]),
               force, torque});
}

void RigidBody::SetVelocity(const Math::Vector3f& value)
{
    velocity = value;
    linearMomentum = value * mass;
}

void RigidBody::SetAngularVelocity(const Math::Vector3f& value)
{
    angularVelocity = value;
    angularMomentum = value * bodyInertia;
}

void RigidBody::SetInertia(const Math::Matrix3f& inertia)
{
    bodyInertia = inertia;
    bodyInertiaInverse = Matrix3::Inverse(inertia);
}
}
