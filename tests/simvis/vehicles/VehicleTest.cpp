#include "dca/Data.h"
#include "kits/calc/Vector.h"
#include "kits/core/Attributes.h"
#include "kits/world/World.h"
#include "simvis/vehicles/EngineSound.h"
#include "simvis/vehicles/VehiclePhysics.h"
#include "world/FlatGround.h"

namespace
{
constexpr float Frame = 1.0f / 60;

VehiclePhysics::Settings Tank()
{
    VehiclePhysics::Settings settings;
    settings.width = 2;
    settings.length = 3.6f;
    settings.wheelsPerSide = 4;
    settings.spring = 0.25f;
    settings.damper = 0.2f;
    return settings;
}

Math::Matrix43f Standing(float heading, const Math::Vector3f& place = {})
{
    Math::Matrix43f transform = Matrix43::RotationY(heading);
    transform.row[3] = place;
    return transform;
}

void Stand(VehiclePhysics& vehicle, const Math::Matrix43f& place, float seconds)
{
    for (float time = 0; time < seconds; time += Frame)
    {
        vehicle.Update(place, Frame);
    }
}

/// A world whose ground rises along x and along z.
struct Hillside : FlatGround
{
    Hillside() : FlatGround(64, 64) { world->SetTerrain(this); }
    ~Hillside() override { world->Destroy(); }
    float GetHeight(float x, float z) const override { return 0.15f * x + 0.2f * z; }

    World* world = new World(nullptr);
};

dca::DataBP Declare(std::initializer_list<const char*> variables)
{
    dca::DataBP definition;
    for (const char* name : variables)
    {
        definition.AddVariable({dca::GetKey(name), 0, -20000, 20000});
    }
    return definition;
}
}

TEST(Vehicle, SettlesAlongASlopeAndKeepsItsHeading)
{
    const Hillside hill;
    const Math::Vector3f normal = Math::Normalize(Math::Vector3f{-0.15f, 1, -0.2f});
    for (const float heading : {0.0f, 1.0f, 3.0f, -2.0f})
    {
        VehiclePhysics vehicle(Tank());
        Stand(vehicle, Standing(heading), 30);

        const Math::Matrix43f& shown = vehicle.GetDisplayTransform();
        EXPECT_GT(Math::Dot(shown.row[1], normal), 0.999f) << heading;
        EXPECT_NEAR(std::atan2(shown.row[2].x, shown.row[2].z), heading, 0.03f);
        EXPECT_NEAR(shown.row[3].y, 0, 0.02f);
    }
}

TEST(Vehicle, RocksAlikeAtARecoilWhereverItHeadsAndComesToRest)
{
    for (const float heading : {0.0f, 2.0f})
    {
        VehiclePhysics vehicle(Tank());
        const Math::Matrix43f place = Standing(heading);
        Stand(vehicle, place, 0.1f);
        vehicle.Recoil(-place.row[2], -8);
        Stand(vehicle, place, 0.1f);
        EXPECT_GT(vehicle.GetDisplayTransform().row[2].y, 0.02f) << "the nose rises";
        EXPECT_NEAR(vehicle.GetDisplayTransform().row[0].y, 0, 1e-3f);

        Stand(vehicle, place, 3);
        EXPECT_NEAR(vehicle.GetDisplayTransform().row[2].y, 0, 1e-3f);
    }
}

TEST(Vehicle, TracksRunAtTheTrueSpeedAtAnyFrameRate)
{
    const dca::DataBP definition =
        Declare({"tread_left_velocity", "tread_right_velocity", "wheel_R04_travel"});
    for (const float frame : {1.0f / 144, 1.0f / 60, 1.0f / 20})
    {
        dca::Data data(definition);
        VehiclePhysics vehicle(Tank());
        for (float time = 0; time < 1; time += frame) // 10 a second, turning left by 1 radian a second
        {
            vehicle.Update(Standing(-time, {10 * std::cos(time) - 10, 0, 10 * std::sin(time)}), frame);
        }
        vehicle.Publish(data, nullptr);
        EXPECT_NEAR(data.GetVariable(dca::GetKey("tread_left_velocity")), 9, 0.05f) << frame;
        EXPECT_NEAR(data.GetVariable(dca::GetKey("tread_right_velocity")), 11, 0.05f) << frame;
        EXPECT_GT(data.GetVariable(dca::GetKey("wheel_R04_travel")), 0.1f);
    }
}

TEST(Vehicle, DropsWhatALongFrameHasBeyondFiveSteps)
{
    const Hillside hill;
    VehiclePhysics once(Tank()), stepwise(Tank());
    once.Update(Standing(0), 0.5f);
    stepwise.Update(Standing(0), VehiclePhysics::StepSeconds);
    EXPECT_EQ(stepwise.GetDisplayTransform().row[1], (Math::Vector3f{0, 1, 0}))
        << "a step needs more than that";
    stepwise.Update(Standing(0), 0.001f);
    for (int i = 1; i < 5; ++i)
    {
        stepwise.Update(Standing(0), VehiclePhysics::StepSeconds);
    }
    EXPECT_NEAR(once.GetDisplayTransform().row[2].y, stepwise.GetDisplayTransform().row[2].y, 1e-3f);
}

TEST(Vehicle, FadesToTheSimulationsTransformAndBack)
{
    const Hillside hill;
    VehiclePhysics vehicle(Tank());
    Stand(vehicle, Standing(0), 3);
    const float tilt = vehicle.GetDisplayTransform().row[2].y;

    vehicle.SetEnabled(false, 0.2f);
    vehicle.Update(Standing(0), 0.1f);
    EXPECT_NEAR(vehicle.GetDisplayTransform().row[2].y, tilt / 2, 0.01f);
    vehicle.Update(Standing(0), 0.11f);
    EXPECT_EQ(vehicle.GetDisplayTransform(), Standing(0));
    vehicle.SetEnabled(true, 0);
    vehicle.Update(Standing(0), 0);
    EXPECT_NEAR(vehicle.GetDisplayTransform().row[2].y, tilt, 0.01f);
}

TEST(Vehicle, StaysFiniteAndUprightWithWildAttributes)
{
    const Hillside hill;
    KeyValueContainer attributes;
    for (const char* name : {"vehicle_nr_wheels", "vehicle_spring_constant", "vehicle_damper_constant",
                             "vehicle_acceleration_factor"})
    {
        attributes.Set(name, 1e30f);
    }
    attributes.Set("vehicle_length", 40.0f);
    VehiclePhysics vehicle(VehiclePhysics::Settings::Read(attributes));
    Stand(vehicle, Standing(0), 5);

    EXPECT_EQ(vehicle.GetLeftWheels().size(), 5u);
    EXPECT_GT(vehicle.GetDisplayTransform().row[1].y, 0.7f);
    EXPECT_TRUE(std::isfinite(vehicle.GetDisplayTransform().row[3].y));
}

TEST(EngineSound, ShiftsUpAndDownByTheRevolutions)
{
    const dca::DataBP definition = Declare({"Velocity", "engine_rpm", "engine_gear"});
    dca::Data data(definition);
    EngineSound engine;
    const struct
    {
        float velocity, rpm, gear;
    } steps[] = {{0, 200, 0}, {6, 6000, 2}, {6, 3000, 2}, {3, 1500, 1}, {3, 3000, 1}};
    for (const auto& [velocity, rpm, gear] : steps)
    {
        data.SetVariable(dca::GetKey("Velocity"), velocity);
        engine.Update(Math::Identity43, 10, data, nullptr);
        EXPECT_FLOAT_EQ(data.GetVariable(dca::GetKey("engine_rpm")), rpm);
        EXPECT_EQ(data.GetVariable(dca::GetKey("engine_gear")), gear);
    }
}
