#pragma once

#include <memory>
#include <vector>

#include "kits/calc/Extras.h"
#include "simvis/vehicles/Actuators.h"
#include "simvis/vehicles/RigidBody.h"

class KeyValueContainer;

namespace dca
{
class Context;
class Data;
}

/// Lets the model of a vehicle rock on its springs. It is told where the simulation has the vehicle and
/// answers where to draw it; nothing goes back to the simulation. Used by the thread that updates its visual.
class VehiclePhysics final : public ODEDerivative
{
public:
    static constexpr float StepSeconds = 0.033333335f;

    /// Values outside their range count as the nearest one inside.
    struct Settings
    {
        /// From the "vehicle_..." attributes of a blueprint.
        static Settings Read(const KeyValueContainer& attributes);

        float width = 1, length = 1;  // between the outer wheels
        int wheelsPerSide = 2;        // 2 to 5
        float spring = 0.5f;          // 0 to 1
        float damper = 0.5f;          // 0 to 1; a long hull bears less
        float travel = 0.5f;          // length of a spring without load, at least 0.1
        float accelerationFactor = 1; // -20 to 20
        float gravity = 1;            // 0 to 1
        float smoothness = 0;         // from 1 on it damps the measured acceleration
        float heightOffset = 0;       // of the point about which the hull turns
        Math::Vector3f renderOffset{};
        float maxTiltDegrees = 45; // 0 to 80
        bool debugRender = false;
    };

    explicit VehiclePhysics(const Settings& settings);
    VehiclePhysics(const VehiclePhysics&) = delete;
    VehiclePhysics& operator=(const VehiclePhysics&) = delete;

    /// At most five steps; the rest of a longer frame is dropped.
    void Update(const Math::Matrix43f& simulated, float seconds);

    /// Off, the vehicle is drawn where the simulation has it. The change takes that long.
    void SetEnabled(bool isEnabled, float fadeSeconds);

    /// The hull rests on its springs again, and what the vehicle did before is forgotten.
    void ResetBody();
    void SetAccelerationFactor(float factor);

    /// A kick for one step. The direction is of unit length and in the world: away from the muzzle.
    void Recoil(const Math::Vector3f& direction, float strength);

    /// Sets the variables of tracks and wheels.
    void Publish(dca::Data& data, dca::Context* context) const;

    const Math::Matrix43f& GetDisplayTransform() const { return mDisplayTransform; }
    const Math::Matrix43f& GetSimulatedTransform() const { return mHullTransform; }         // before the fade
    const std::vector<const Vehicle::Wheel*>& GetLeftWheels() const { return mLeftWheels; } // front to back

private:
    void Evaluate(float time, std::span<const float> state, std::span<float> derivative) override;
    void AddWheels(int perSide, float stiffness, float damping);
    void Fade(float seconds);
    Math::Vector3f EstimateAcceleration(const Math::Matrix43f& simulated, float seconds);
    void Step();
    void Constrain();
    void Compose(const Math::Matrix43f& simulated, const Math::Matrix43f& heading);
    void DrawDebug(const Math::Matrix43f& heading) const;

    Settings mSettings;
    float mSag = 0; // how far the springs give under the hull
    float mSmoothing;
    float mCosMaxTilt;

    Vehicle::RigidBody mBody;
    Vehicle::Gravity mGravity;
    Vehicle::TerrainRayCast mProbe;
    std::vector<std::unique_ptr<Vehicle::Actuator>> mActuators;
    Vehicle::AccelerationSimulator* mAcceleration = nullptr;
    std::vector<const Vehicle::Wheel*> mLeftWheels, mRightWheels;

    float mBlend = 1;       // share of the hull's transform in what is drawn
    float mBlendRate = 0;   // a second
    float mAccumulator = 0; // seconds that have not been stepped yet
    Math::Matrix43f mDisplayTransform = Math::Identity43, mHullTransform = Math::Identity43;

    bool mIsEstimatorReady = false;
    float mSinceEstimate = 0; // seconds
    Math::Vector3f mPreviousPosition{}, mPreviousVelocity{};
    Math::Vector2f mPreviousHeading{};
    float mLeftTreadVelocity = 0, mRightTreadVelocity = 0;
};
