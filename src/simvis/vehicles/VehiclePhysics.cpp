#include "simvis/vehicles/VehiclePhysics.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "dca/Data.h"
#include "kits/calc/Vector.h"
#include "kits/core/Attributes.h"
#include "kits/core/DebugRender.h"
#include "renderanim/ViewSwitches.h"

namespace
{
constexpr float HullMass = 100;
constexpr float MaxAccumulated = 1.0f / 6; // seconds: five steps
constexpr Math::Vector3f Up{0, 1, 0};

/// Not-a-number becomes the minimum.
float Limit(float value, float minimum, float maximum)
{
    return value > minimum ? std::min(value, maximum) : minimum;
}

VehiclePhysics::Settings Limited(VehiclePhysics::Settings settings)
{
    settings.spring = Limit(settings.spring, 0, 1);
    settings.damper = Limit(settings.damper, 0, 1);
    settings.gravity = Limit(settings.gravity, 0, 1);
    settings.travel = Limit(settings.travel, 0.1f, FLT_MAX);
    settings.wheelsPerSide = std::clamp(settings.wheelsPerSide, 2, 5);
    settings.maxTiltDegrees = Limit(settings.maxTiltDegrees, 0, 80);
    return settings;
}

float GetGravity(const VehiclePhysics::Settings& settings)
{
    return 1 + 8.81f * settings.gravity;
}

/// How much the newest place weighs against the one before; above 1 it counts alone.
float GetSmoothing(float smoothness)
{
    constexpr float exact = 1e-6f;
    if (smoothness < 1 - exact)
    {
        return FLT_MAX;
    }
    return smoothness < 1 + exact ? 1 : 1 / smoothness;
}

/// Where the transform stands and heads, without its tilt.
Math::Matrix43f GetHeadingFrame(const Math::Matrix43f& transform)
{
    Math::Vector3f forward = Math::Normalize(Math::Vector3f{transform.row[2].x, 0, transform.row[2].z});
    if (forward == Math::Vector3f{})
    {
        forward = {0, 0, 1};
    }
    return {{Math::Cross(Up, forward), Up, forward, transform.row[3]}};
}

/// A direction of the world, seen from a frame without scale.
Math::Vector3f IntoFrame(const Math::Vector3f& direction, const Math::Vector3f* axes)
{
    return {Math::Dot(direction, axes[0]), Math::Dot(direction, axes[1]), Math::Dot(direction, axes[2])};
}
}

VehiclePhysics::Settings VehiclePhysics::Settings::Read(const KeyValueContainer& attributes)
{
    const auto read = [&attributes](const char* name, float& value) {
        if (attributes.Check(name) && std::isfinite(attributes.Retrieve(name)))
        {
            value = attributes.Retrieve(name);
        }
    };
    Settings settings;
    float wheels = float(settings.wheelsPerSide);
    read("vehicle_width", settings.width);
    read("vehicle_length", settings.length);
    read("vehicle_nr_wheels", wheels);
    read("vehicle_spring_constant", settings.spring);
    read("vehicle_damper_constant", settings.damper);
    read("vehicle_wheel_travel", settings.travel);
    read("vehicle_acceleration_factor", settings.accelerationFactor);
    read("vehicle_gravity", settings.gravity);
    read("vehicle_smoothness", settings.smoothness);
    read("vehicle_height_offset", settings.heightOffset);
    read("vehicle_render_offsetX", settings.renderOffset.x);
    read("vehicle_render_offsetY", settings.renderOffset.y);
    read("vehicle_render_offsetZ", settings.renderOffset.z);
    settings.wheelsPerSide = int(Limit(wheels, 2, 5));
    settings.debugRender = attributes.Retrieve("vehicle_debug_render") == 1;
    return settings;
}

VehiclePhysics::VehiclePhysics(const Settings& settings)
    : mSettings(Limited(settings)), mSmoothing(GetSmoothing(settings.smoothness)),
      mCosMaxTilt(std::cos(mSettings.maxTiltDegrees * Math::Pi / 180)),
      mGravity({0, -GetGravity(mSettings), 0})
{
    using namespace Vehicle;
    // Newtons for each metre, and for each metre a second, of all wheels together. On a long hull a damper
    // works faster than a step can follow: one of 7 m shakes for ever with 0.3, one of 3.6 m only with 1.
    const float stiffness = 1000 + 44000 * mSettings.spring;
    const float damping = 500 + 4500 * mSettings.damper;
    const float wheels = 2 * float(mSettings.wheelsPerSide);
    mSag = HullMass * GetGravity(mSettings) / stiffness;
    mBody.mass = HullMass;
    mBody.SetInertia(Matrix3::FromScale({HullMass, HullMass, HullMass}));
    AddWheels(mSettings.wheelsPerSide, stiffness / wheels, damping / wheels);

    const auto centre = std::make_shared<RigidBodyAnchor>(mBody, Math::Vector3f{});
    const auto origin = std::make_shared<WorldAnchor>(Math::Vector3f{});

    // The last figure is a damping, and far from what a step can follow: 50 is still stable, 100 isn't.
    mActuators.push_back(std::make_unique<PlaneSpring>(centre, origin, Up, 10 * HullMass));
    mActuators.push_back(std::make_unique<FaceForwardSpring>(centre, 10 * HullMass, 5 * HullMass));
    auto acceleration = std::make_unique<AccelerationSimulator>(centre);
    mAcceleration = acceleration.get();
    mActuators.push_back(std::move(acceleration));
    SetAccelerationFactor(mSettings.accelerationFactor);
    ResetBody();
}

void VehiclePhysics::AddWheels(int perSide, float stiffness, float damping)
{
    using namespace Vehicle;
    const auto add = [&](float x, float z, std::vector<const Wheel*>& side) {
        auto wheel =
            std::make_unique<Wheel>(mProbe, std::make_shared<RigidBodyAnchor>(mBody, Math::Vector3f{x, 0, z}),
                                    mSettings.travel, stiffness, damping);
        side.push_back(wheel.get());
        mActuators.push_back(std::move(wheel));
    };
    for (int i = 0; i < perSide; ++i)
    {
        const float z = mSettings.length / 2 - float(i) * mSettings.length / float(perSide - 1);
        add(-mSettings.width / 2, z, mLeftWheels);
        add(mSettings.width / 2, z, mRightWheels);
    }
}

void VehiclePhysics::ResetBody()
{
    mBody.position = {0, mSettings.travel - mSag, 0};
    mAcceleration->ClearKicks();
    mIsEstimatorReady = false; // the way that it went unseen is no speed
}

void VehiclePhysics::SetEnabled(bool isEnabled, float fadeSeconds)
{
    if (fadeSeconds > 0)
    {
        mBlendRate = (isEnabled ? 1.0f : -1.0f) / fadeSeconds;
        return;
    }
    mBlendRate = 0;
    mBlend = isEnabled ? 1 : 0;
}

void VehiclePhysics::SetAccelerationFactor(float factor)
{
    mAcceleration->gain = HullMass * Limit(factor, -20, 20);
    mAcceleration->limit = 20 * HullMass;
}

void VehiclePhysics::Recoil(const Math::Vector3f& direction, float strength)
{
    const Math::Vector3f kick =
        IntoFrame(direction, mHullTransform.row) * (HullMass * 0.2f * strength / StepSeconds);
    mAcceleration->torqueA += Math::Vector3f{-kick.z, 0, kick.x};
}

void VehiclePhysics::Update(const Math::Matrix43f& simulated, float seconds)
{
    const Math::Matrix43f heading = GetHeadingFrame(simulated);
    if (seconds > 0)
    {
        Fade(seconds);
        mSinceEstimate += seconds;
    }
    if (seconds > 0 && mBlend > 0)
    {
        mAccumulator = std::min(mAccumulator + seconds, MaxAccumulated);
        if (mAccumulator > StepSeconds)
        {
            // Frames without a step count too: the vehicle has moved in them.
            const float passed = std::exchange(mSinceEstimate, 0.0f);
            mAcceleration->acceleration = IntoFrame(EstimateAcceleration(simulated, passed), heading.row);
            mProbe.frame = heading;
            while (mAccumulator > StepSeconds)
            {
                mAccumulator -= StepSeconds;
                Step();
            }
            Constrain();
        }
    }
    Compose(simulated, heading);
    if (mSettings.debugRender || ViewSwitches::Get().vehicleSprings)
    {
        DrawDebug(heading);
    }
}

void VehiclePhysics::Fade(float seconds)
{
    mBlend += mBlendRate * seconds;
    if (mBlend <= 0 || mBlend >= 1)
    {
        mBlend = Limit(mBlend, 0, 1);
        mBlendRate = 0;
    }
}

Math::Vector3f VehiclePhysics::EstimateAcceleration(const Math::Matrix43f& simulated, float seconds)
{
    const Math::Vector3f position = simulated.row[3];
    const Math::Vector2f heading = Math::Normalize(Math::Vector2f{simulated.row[2].x, simulated.row[2].z});
    Math::Vector3f velocity{}, acceleration{};
    if (std::exchange(mIsEstimatorReady, true))
    {
        const Math::Vector3f smoothed =
            mSmoothing <= 1 ? (mPreviousPosition + position * mSmoothing) / (1 + mSmoothing) : position;
        velocity = (smoothed - mPreviousPosition) / seconds;
        acceleration = (velocity - mPreviousVelocity) / seconds;

        const float turned =
            std::atan2(Math::Cross(mPreviousHeading, heading), Math::Dot(mPreviousHeading, heading));
        const float turnRate = seconds > 1e-6f ? turned / seconds : 0;
        const Math::Vector3f way = position - mPreviousPosition;
        const float speed = (way.x * heading.x + way.z * heading.y) / seconds;
        mLeftTreadVelocity = speed - turnRate * mSettings.width / 2;
        mRightTreadVelocity = speed + turnRate * mSettings.width / 2;
    }
    mPreviousPosition = position;
    mPreviousVelocity = velocity;
    mPreviousHeading = heading;
    return acceleration;
}

void VehiclePhysics::Evaluate(float, std::span<const float> state, std::span<float> derivative)
{
    mBody.SetState(state);
    for (const std::unique_ptr<Vehicle::Actuator>& actuator : mActuators)
    {
        actuator->Apply();
    }
    mGravity.Apply(mBody);
    mBody.GetDerivative(derivative);
}

void VehiclePhysics::Step()
{
    const Vehicle::RigidBody::State before = mBody.GetState();
    Vehicle::RigidBody::State after;
    RungeKutta4Step(*this, 0, StepSeconds, before, after);

    // Springs that are too stiff for the step blow up; the hull then stays where it was.
    const bool isSound = std::ranges::all_of(after, [](float value) { return std::isfinite(value); });
    mBody.SetState(isSound ? after : before);
    mBody.SetVelocity(mBody.velocity * (isSound ? 0.999f : 0));
    mBody.SetAngularVelocity(mBody.angularVelocity * (isSound ? 0.9f : 0));
    mAcceleration->ClearKicks();
}

/// Whatever the springs did, the hull stays near its place and the right way up.
void VehiclePhysics::Constrain()
{
    Math::Vector3f velocity = mBody.velocity;
    const auto keepWithin = [](float& place, float& speed, float reach) {
        if (std::fabs(place) > reach)
        {
            place = std::copysign(reach, place);
            speed = 0;
        }
    };
    keepWithin(mBody.position.x, velocity.x, 0.5f);
    keepWithin(mBody.position.y, velocity.y, 100);
    keepWithin(mBody.position.z, velocity.z, 0.5f);
    mBody.SetVelocity(velocity);

    Math::Vector3f up = mBody.rotation.row[1], forward = mBody.rotation.row[2];
    if (up.y < mCosMaxTilt)
    {
        up = Math::Normalize(Math::Vector3f{up.x, std::hypot(up.x, up.z) + 0.01f, up.z});
        mBody.SetAngularVelocity({});
    }
    if (forward.z < mCosMaxTilt)
    {
        forward =
            Math::Normalize(Math::Vector3f{forward.x, forward.y, std::hypot(forward.x, forward.y) + 0.01f});
        mBody.SetAngularVelocity({});
    }
    const Math::Vector3f right = Math::Normalize(Math::Cross(up, forward));
    mBody.rotation = {{right, Math::Normalize(up), Math::Normalize(Math::Cross(right, up))}};
}

void VehiclePhysics::Compose(const Math::Matrix43f& simulated, const Math::Matrix43f& heading)
{
    mBody.position.y = std::max(mBody.position.y, -1.0f);
    const float pivot = mSettings.heightOffset;
    mHullTransform = Matrix43::FromTranslation({0, -pivot, 0}) *
                     Matrix43::Make(mBody.rotation, mBody.position) *
                     Matrix43::FromTranslation({0, pivot + mSag - mSettings.travel, 0}) * heading;
    mHullTransform.row[3] = MathPrim::TransformPoint(mSettings.renderOffset, mHullTransform);
    if (mBlend <= 0 || mBlend >= 1)
    {
        mDisplayTransform = mBlend <= 0 ? simulated : mHullTransform;
        return;
    }
    mDisplayTransform = Matrix43::FromQuaternionTranslation(
        Quaternion::Slerp(MathPrim::QuaternionFromMatrix(simulated),
                          MathPrim::QuaternionFromMatrix(mHullTransform), mBlend),
        Math::Vector3f::Lerp(simulated.row[3], mHullTransform.row[3], mBlend));
    Matrix43::Orthonormalize(mDisplayTransform);
}

void VehiclePhysics::Publish(dca::Data& data, dca::Context* context) const
{
    static const dca::Key leftTread = dca::GetKey("tread_left_velocity"),
                          rightTread = dca::GetKey("tread_right_velocity");
    static const dca::Key leftTravel[] = {dca::GetKey("wheel_L01_travel"), dca::GetKey("wheel_L02_travel"),
                                          dca::GetKey("wheel_L03_travel"), dca::GetKey("wheel_L04_travel")};
    static const dca::Key rightTravel[] = {dca::GetKey("wheel_R01_travel"), dca::GetKey("wheel_R02_travel"),
                                           dca::GetKey("wheel_R03_travel"), dca::GetKey("wheel_R04_travel")};
    const auto withoutCreep = [](float speed) { return std::fabs(speed) < 0.05f ? 0 : speed; };
    data.SetVariable(rightTread, withoutCreep(mRightTreadVelocity), context);
    data.SetVariable(leftTread, withoutCreep(mLeftTreadVelocity), context);
    for (size_t i = 0; i < std::min(mLeftWheels.size(), std::size(leftTravel)); ++i)
    {
        data.SetVariable(leftTravel[i], std::max(mLeftWheels[i]->GetLastHeight(), 0.0f), context);
        data.SetVariable(rightTravel[i], std::max(mRightWheels[i]->GetLastHeight(), 0.0f), context);
    }
}

void VehiclePhysics::DrawDebug(const Math::Matrix43f& heading) const
{
    constexpr DebugRender::Colour grey = 0xFFC8C8C8, red = 0xFFFF0000;
    const MathPrim::OBBf hull{mBody.position + Up * (0.5f - mSettings.heightOffset),
                              {mSettings.width / 2, 0.5f, mSettings.length / 2},
                              mBody.rotation};
    DebugRender::Draw(DebugRender::MakeCube(hull, heading, grey), DebugRender::GlobalFrame);
    for (const auto* side : {&mLeftWheels, &mRightWheels})
    {
        for (const Vehicle::Wheel* wheel : *side)
        {
            const Math::Vector3f top = MathPrim::TransformPoint(wheel->GetAnchor().GetPosition(), heading);
            const Math::Vector3f down = Up * -std::max(wheel->GetLastHeight(), 0.0f);
            const Math::Vector3f lowered = top - Up * mSettings.heightOffset;
            DebugRender::Draw(DebugRender::Line{top, top + down, grey}, DebugRender::GlobalFrame);
            DebugRender::Draw(DebugRender::Line{lowered, lowered + down, red}, DebugRender::GlobalFrame);
        }
    }
}
