/*
 * Checks each type of effect against numbers worked out by hand. A test spawns a short
 * description, runs it for a while and then looks at the live object, at its children or at the
 * vertices that Draw returns; the indices of that drawing are left in the fixture. Randomness is
 * mostly switched off in the descriptions, so that positions, colours and counts can be foretold.
 * Lake replaces the ground for the tests that need both water and land.
 */
#include "fx/data/FXCollisionSurface.h"
#include "fx/types/FXStreamerObj.h"
#include "fx/types/FXTrailObj.h"
#include "renderanim/light/LightManager.h"
#include "tests/fx/EffectFixture.h"

namespace
{
using EffectTypes = EffectTest;

Math::Matrix43f At(float x, float y, float z)
{
    return Matrix43::FromTranslation({x, y, z});
}

// Without deviation the particles fly exactly along the emitter's direction. They last 50 seconds,
// longer than nearly all the tests run, so what was emitted can be counted afterwards.
std::string Spray(const std::string& members, const std::string& environment,
                  const std::string& particle = "")
{
    return "class = 'FXSprayType', Emitter_Deviation = 0, Particle_Environment = {" + environment +
           "}, Particle_Fx = {class = 'FXRingType', Duration = 50, " + particle + "}, " + members;
}
// 150 a second for a hundredth of a second are 1.5, so exactly one particle comes out.
constexpr const char* One = "Emitter_Duration = 0.01, Emitter_Rate = 150, ";
constexpr const char* Still = "Gravity = 0, Drag = 0, CollisionResponse = 'IGNORE'";

/// Water at 0 west of the middle, land at -1 elsewhere.
class Lake : public FXPlanarSurface
{
public:
    // The plane is y + 1 = 0, that is, land at -1. The lake is the current surface for as long as
    // it lives, so a test keeps it in a local variable and declares it before the effects.
    Lake() : FXPlanarSurface({0, 1, 0}, 1, -100) { SetCurrent(this); }
    ~Lake() override { SetCurrent(nullptr); }

    void GetHeight(const Math::Vector3f& point, Hit& out, Kind flags) const override
    {
        // The land is found first, and water replaces it where there is some and the caller has
        // asked for it.
        FXPlanarSurface::GetHeight(point, out, flags);
        if (point.x < 0 && (flags & Water))
        {
            out = {0, {point.x, 0, point.z}, {0, 1, 0}, Water};
        }
    }
};
}

TEST_F(EffectTypes, EndWithTheirTimeOrWhenStoppedAndNeverHangWithoutOne)
{
    for (const std::string name : {"FXRingType", "FXExperimentalRingType", "FXBeamType", "FXTrailType",
                                   "FXLightType", "FXLensFlareType", "FXDisplacementType", "FXStreamerType"})
    {
        const std::string type = "class = '" + name + "', Duration = ";
        const FXHandle once = Spawn(type + "1"), stopped = Spawn(type + "1"),
                       loop = Spawn(type + "1, Loop = true");
        // A cycle of no length could begin anew endlessly within one step, so this must end by
        // itself instead.
        const FXHandle timeless = Spawn(type + "0, Loop = true");
        stopped.Kill(Objects());
        Run(0.9f);
        EXPECT_FALSE(once.IsNull()) << name;
        // Killed at its very start, a streamer is gone early, while the other types play their
        // second to the end.
        EXPECT_EQ(stopped.IsNull(), name == "FXStreamerType") << name;
        Run(4);
        EXPECT_TRUE(once.IsNull()) << name;
        EXPECT_FALSE(loop.IsNull()) << name;
        EXPECT_EQ(timeless.IsNull(), name != "FXLensFlareType") << name; // whose 0 means no end
        loop.Kill(Objects());
        timeless.Kill(Objects());
        Run(1.2f);
        // Nothing may be left for the next type in the list.
        EXPECT_EQ(Objects().Count(), 0) << name;
    }
}

TEST_F(EffectTypes, RingIsASquareThatFollowsItsCurves)
{
    const FXHandle ring =
        Spawn("class = 'FXRingType', Duration = 1, Lighting = 'None', Radius = {{0, 0}, {1, 2}},"
              "Offset = {0, 1, 0}",
              At(5, 0, 0));
    ring.SetScale(2);
    ring.SetLength(3);
    Run(0.5f);
    const std::vector<FXBatchVertex> flat = Draw(ring);
    ASSERT_EQ(flat.size(), 4u);
    // At half time the radius is 1, doubled by the scale. The offset's height of 1 is multiplied
    // by the length of 3. The corner is therefore at (5 - 2, 3, 2).
    EXPECT_NEAR3(flat[1].position, 3, 3, 2);
    EXPECT_EQ(flat[1].uv, (Math::Vector2f{0, 1}));
    // The top byte is the alpha, which has faded to about half of 255 by now.
    EXPECT_NEAR(flat[1].colour >> 24, 127, 1);
    EXPECT_NEAR(flat[1].phase, 0.5f, 1e-4f);

    const std::vector<FXBatchVertex> facing =
        Draw(Spawn("class = 'FXRingType', Billboard = true, Radius = 1, DepthOffset = 2"));
    // A ring that faces the camera has a fifth vertex, its middle, which comes first and which all
    // four triangles share. Its normal points at the camera, and those of the corners point
    // outwards along the diagonals.
    ASSERT_EQ(facing.size(), 5u);
    EXPECT_EQ(indices, (std::vector<uint16_t>{0, 1, 3, 0, 2, 1, 0, 4, 2, 0, 3, 4}));
    EXPECT_NEAR3(facing[0].normal, 0, 0, -1);
    EXPECT_NEAR3(facing[3].position, 1, -1, 2);
    EXPECT_NEAR3(facing[3].normal, 0.7071f, -0.7071f, 0);
}

TEST_F(EffectTypes, RingOnWaterShowsOnlyThere)
{
    const Lake lake;
    const std::string ring = "class = 'FXRingType', Radius = 1, FollowTerrain = ";
    // The height of 7 is replaced by that of the surface, plus 0.05 to stay clear of it: 0.05 on
    // the water and -0.95 on the land.
    EXPECT_NEAR3(Draw(Spawn(ring + "'Water'", At(-3, 7, 0))).at(0).position, -3, 0.05f, 0);
    EXPECT_NEAR3(Draw(Spawn(ring + "'Terrain'", At(3, 7, 0))).at(0).position, 3, -0.95f, 0);
    EXPECT_TRUE(Draw(Spawn(ring + "'Water'", At(3, 7, 0))).empty());
    EXPECT_TRUE(Draw(Spawn(ring + "'Land'", At(-3, 7, 0))).empty());
}

TEST_F(EffectTypes, ComboChoosesLocksAndOrdersItsChildren)
{
    const std::string ring =
        "{class = 'FXRingType', Lighting = 'None', Radius = 1, RadiusEpsilon = 1, Colour = ";
    // The children are in slots 2 and 8 and the names are spelt differently; neither the gap nor
    // the spelling may matter.
    const std::string two = "class = 'FXComboType', Fx2 = " + ring + "1}, FX8 = " + ring + "2}, ";
    const std::vector<FXBatchVertex> free = Draw(Spawn(two));
    const std::vector<FXBatchVertex> locked =
        Draw(Spawn(two + "Lock_Child_Random = true, Invert_Draw_Order = true"));
    // Each ring has four vertices, so 0 and 4 are the first ones of the two. The random part of
    // the radius differs between them unless the children are locked to one random number.
    EXPECT_NE(free.at(0).size, free.at(4).size);
    EXPECT_EQ(locked.at(0).size, locked.at(4).size);
    // Puts both orders into one number: colour 1 is drawn first as a rule, colour 2 when inverted,
    // so 1 * 10 + 2.
    EXPECT_EQ(free[0].colour * 10 + locked[0].colour, 12u);

    std::set<uint32_t> chosen;
    // One child is chosen at each spawn. If both are equally likely, twenty spawns miss one of
    // them about twice in a million runs.
    for (int i = 0; i < 20; ++i)
    {
        const std::vector<FXBatchVertex> one = Draw(Spawn(two + "Random = true"));
        ASSERT_EQ(one.size(), 4u);
        chosen.insert(one[0].colour);
    }
    EXPECT_EQ(chosen.size(), 2u);
}

TEST_F(EffectTypes, SprayEmitsTheAreaBelowItsRateAndOutlivesItsCycle)
{
    const FXHandle spray = Spawn(Spray("", Still)); // 50 a second, falling to none in five
    Run(6);
    // The area of the triangle below the rate: 50 * 5 / 2 = 125.
    EXPECT_NEAR(int(GetChildren(spray).size()), 125, 1);

    const FXHandle loop =
        Spawn(Spray("Emitter_Loop = true, Emitter_Duration = 0.33, Emitter_Rate = 100", Still));
    Run(1);
    // Nothing is emitted while it is hidden or after it was killed, so the 100 of the first second
    // stay the total. The cycle of 0.33 doesn't divide that second evenly, and still no more than
    // one particle may be lost or added.
    loop.SetVisible(false);
    Run(2);
    loop.SetVisible(true);
    loop.Kill(Objects());
    Run(2);
    EXPECT_NEAR(int(GetChildren(loop).size()), 100, 1);
    // Longer than the particles last, after which the sprays must be gone as well.
    Run(51, 0.1f);
    EXPECT_EQ(FXObject::GetLiveCount(), 0);
}

TEST_F(EffectTypes, SpraySpreadsParticlesOverItsWay)
{
    const FXHandle spray =
        Spawn(Spray("Emitter_Rate = 41, Particle_Speed = 2, Emitter_Direction = 'Local Negative Z',"
                    "Emitter_InheritVelocity = 0.5, Particle_Scale = 3",
                    Still));
    spray.SetTransform(At(1, 0, 0));
    spray.SetVelocity({10, 0, 0});
    spray.SetScale(2);
    // A single step in which 41 * 0.1 = 4.1 gives four particles. They are spread over the way
    // from 0 to 1 that the spray has come since it was spawned, a quarter apart, with the last one
    // where it is now.
    Objects().Update(0.1f);
    const std::vector<FXObject*> particles = GetChildren(spray);
    ASSERT_EQ(particles.size(), 4u);
    for (int i = 0; i < 4; ++i)
    {
        EXPECT_NEAR3(particles[size_t(i)]->GetPosition(), 0.25f * float(i + 1), 0, 0);
    }
    // Half of the spray's 10 along x, plus the particle's own 2 along negative z. The spray's
    // scale leaves the speed alone but multiplies the size: 3 * 2 = 6.
    EXPECT_NEAR3(particles[0]->GetVelocity(), 5, 0, -2);
    EXPECT_EQ(particles[0]->GetScale(), 6);
}

TEST_F(EffectTypes, EnvironmentPullsAndBrakes)
{
    Manager().SetWind({10, 0, 0});
    // The particles start at a speed of 10 upwards. The wind blows in all three cases, but the
    // first two show no drift, as it counts just for an environment with a Wind factor.
    const std::pair<const char*, Math::Vector3f> cases[] = {
        {"Gravity = 3, Drag = 0", {0, 10 - 2.943f, 0}},
        {"Gravity = 0, Drag = 0.2", {0, 9, 0}},
        {"Gravity = 0, Drag = 0, Wind = 0.5", {0.25f, 10, 0}},
    };
    for (const auto& [environment, velocity] : cases)
    {
        const FXHandle spray = Spawn(Spray(One, environment));
        Run(0.1f);
        EXPECT_NEAR3(GetChildren(spray).at(0)->GetVelocity(), velocity);
    }
}

TEST_F(EffectTypes, RelativeParticlesGoWithTheirEmitter)
{
    const Math::Matrix43f turned = Matrix43::Make(Matrix3::RotationZ(Math::HalfPi), {7, 0, 0});
    // The particle has risen by 1 while the emitter was moved to x = 7 and turned by 90 degrees.
    // Free, it stays at (0, 1). Relative to the emitter its way up is turned into negative x,
    // which gives 7 - 1 = 6. With RELPOSITION_WS it follows the move but not the turn. With
    // TERRAIN it is kept just above the ground at -1.
    const std::pair<std::string, Math::Vector3f> cases[] = {{"FREE", {0, 1, 0}},
                                                            {"RELEMITTER", {6, 0, 0}},
                                                            {"RELPOSITION", {6, 0, 0}},
                                                            {"RELPOSITION_WS", {7, 1, 0}},
                                                            {"TERRAIN", {0, -0.99f, 0}}};
    for (const auto& [position, place] : cases)
    {
        const FXHandle spray = Spawn(Spray(One, Still + (", Position = '" + position + "'")));
        Run(0.05f);
        spray.SetTransform(turned);
        Run(0.1f);
        EXPECT_NEAR3(GetChildren(spray).at(0)->GetPosition(), place);
    }
}

TEST_F(EffectTypes, ParticlesAnswerTheGround)
{
    // thrown down and to the east at 45 degrees, from one above the ground; seen half a second later
    const struct
    {
        std::string response;
        Math::Vector3f place;
        bool leavesMark;
    } cases[] = {
        {"IGNORE", {3.54f, -3.54f, 0}, false}, {"BOUNCE", {2.26f, 0.28f, 0}, true},
        {"STICK", {0.99f, -0.99f, 0}, true},   {"SLIDE", {3.18f, -0.99f, 0}, true},
        {"DIE", {0.71f, -0.71f, 0}, true},
    };
    for (const auto& [response, place, leavesMark] : cases)
    {
        const FXHandle spray =
            Spawn(Spray(One, "Gravity = 0, Drag = 0, Bounce = 0.5, CollisionResponse = '" + response + "'",
                        "Loop = true, SpawnFx = {class = 'FXLightType'}"),
                  Matrix43::RotationZ(-0.75f * Math::Pi));
        // The first 0.05 seconds merely bring the particle out, so half a second of flight
        // remains.
        Run(0.55f);
        const FXObject& particle = *GetChildren(spray).at(0);
        EXPECT_LT(Math::Length(particle.GetPosition() - place), 0.03f)
            << response << particle.GetPosition().x;
        // The mark is the particle's SpawnFx, which becomes its child at the hit.
        EXPECT_EQ(particle.GetFirstChild() != nullptr, leavesMark) << response;
        EXPECT_EQ(particle.IsFinished(), response == "DIE");
    }
}

TEST_F(EffectTypes, TrailIsCutWhereItsTextureRepeats)
{
    const FXHandle trail = Spawn("class = 'FXTrailType'");
    EXPECT_TRUE(Draw(trail).empty());
    Run(0.5f);
    trail.SetTransform(At(1, 0, 0));
    const std::vector<FXBatchVertex> strip = Draw(trail);
    ASSERT_EQ(strip.size(), 12u);
    EXPECT_EQ(indices.size(), 36u);
    // Four sections for one metre. The texture is used from 0.02 to 0.98, so it lasts 0.96 metres
    // and then starts again at 1.02. At this cut two sections share one place, and the last 0.04
    // metres end at 1.06.
    const float u[] = {0.02f, 0.98f, 1.02f, 1.06f}, x[] = {1, 0.039f, 0.039f, 0};
    for (size_t i = 0; i < 4; ++i)
    {
        EXPECT_NEAR(strip[3 * i].uv.x, u[i], 1e-4f);
        EXPECT_NEAR3(strip[3 * i + 1].position, x[i], 0, 0);
        EXPECT_NEAR(std::abs(strip[3 * i].position.y), 0.5f, 1e-3f);
    }
    EXPECT_EQ(strip[0].colour >> 24, 255u);
    EXPECT_EQ(strip[11].colour >> 24, 0u);
}

TEST_F(EffectTypes, TrailKeepsItsLengthThroughItsLoops)
{
    const Lake lake;
    const FXHandle trail =
        Spawn("class = 'FXTrailType', Duration = 2, Loop = true, Length = 0.5, FollowTerrain = 'Water'",
              At(-57, 5, 0));
    // 119 frames of half a unit lead from x = -57 to 2.5. They take 5.95 seconds, so the two
    // seconds of the trail pass more than twice.
    for (int frame = 1; frame <= 119; ++frame)
    {
        Objects().StepObject(*trail.object, 0.05f);
        trail.SetTransform(At(-57 + 0.5f * float(frame), 5, 0));
        Draw(trail);
    }
    const auto& history = static_cast<FXTrailObj*>(trail.object)->GetHistory();
    // The oldest point is in front. At ten units a second a length of 0.5 seconds is 5 units,
    // hence -2.5 to 2.5. The height changes from water to land on the way.
    EXPECT_NEAR3(history.front().position, -2.5f, 0, 0);
    EXPECT_NEAR3(history.back().position, 2.5f, -1, 0);
    // Visible over the water and not over the land.
    EXPECT_EQ(history.front().visibility - history.back().visibility, 1);
    // 118 level steps of 0.5 are 59. The one across the shore also goes down by 1, so it is
    // sqrt(0.25 + 1) long. The distance must not start again with a loop.
    EXPECT_NEAR(history.back().distance, 59 + std::sqrt(1.25f), 1e-2f);
}

TEST_F(EffectTypes, BeamHasASectionAtEachPieceAndRepeat)
{
    // A section has three vertices across the beam; this keeps the middle one of each.
    const auto middles = [this](const std::string& members) {
        std::vector<Math::Vector3f> points; // x, y and u
        const std::vector<FXBatchVertex> strip =
            Draw(Spawn("class = 'FXBeamType', Noise = 0, Length = 6, " + members));
        for (size_t i = 1; i < strip.size(); i += 3)
        {
            points.push_back({strip[i].position.x, strip[i].position.y, strip[i].uv.x});
        }
        return points;
    };
    using Points = std::vector<Math::Vector3f>;
    EXPECT_EQ(middles(""), (Points{{0, 0, 0}, {0, 6, 1}, {0, 6, 1}}));
    EXPECT_EQ(
        middles("Texture_Meter_PerU = 1.5, Texture_U_Offset = 0.75"),
        (Points{{0, 0, -0.5f}, {0, 0.75f, 0}, {0, 2.25f, 1}, {0, 3.75f, 2}, {0, 5.25f, 3}, {0, 6, 3.5f}}));
    EXPECT_EQ(middles("Segments = 2, Arc = {4, 0, 0}, Texture_U_Repeat = 0.5"),
              (Points{{0, 0, 0}, {4, 3, 0.25f}, {0, 6, 0.5f}}));
    // The number of segments is limited: 16 sections are 15 pieces. Too many repeats draw nothing
    // at all.
    EXPECT_EQ(middles("Segments = 99, Texture_U_Repeat = 0.5").size(), 16u);
    EXPECT_TRUE(middles("Texture_U_Repeat = 1e9").empty());

    // Far enough away the beam is a plain line of two vertices.
    EXPECT_EQ(Draw(Spawn("class = 'FXBeamType', LineDistance = 5, Texture_U_Repeat = 0.5")).size(), 2u);
    EXPECT_EQ(indices, (std::vector<uint16_t>{0, 1}));
}

TEST_F(EffectTypes, StreamerDriftsWithTheWindAndRunsOutAfterItsStop)
{
    Manager().SetWind({4, 0, 0});
    const FXHandle smoke =
        Spawn("class = 'FXStreamerType', Loop = true, Duration = 1, Speed = 2, Length = 4, Wind = 0.5,"
              "Detail = 0.01, FrameWidth = 1, FrameWidthEpsilon = 1, MeterPerU = 2");
    Run(5);
    const auto& segments = static_cast<FXStreamerObj*>(smoke.object)->GetSegments();
    // The oldest smoke is two seconds old, which is a length of 4 at a speed of 2. In that time
    // half the wind of 4 has carried it 4 to the side.
    EXPECT_LT(Math::Length(segments.front().position - Math::Vector3f{4, 4, 0}), 0.15f);
    const std::vector<FXBatchVertex> strip = Draw(smoke);
    // At a seam the texture starts anew, which takes two more sections each.
    EXPECT_NEAR(int(strip.size() / 3), int(segments.size()) + 2 * 2, 1); // with two seams
    EXPECT_LT(strip[0].position.x * strip[3].position.x, 1);
    EXPECT_GT(strip[0].position.x * strip[3].position.x, 0) << "twisted at the head";

    smoke.Kill(Objects());
    // The last smoke needs its two seconds after the stop: it is still there at 1.5 and gone at
    // 2.2.
    Run(1.5f);
    EXPECT_FALSE(smoke.IsNull());
    Run(0.7f);
    EXPECT_TRUE(smoke.IsNull());
}

TEST_F(EffectTypes, SmokeThatNobodySawForAWhileHasDriftedAllTheSame)
{
    Manager().SetWind({4, 0, 0});
    const char* const smoke = "class = 'FXStreamerType', Loop = true, Duration = 1, Speed = 2, Length = 8,"
                              "Detail = 0.01, Wind = 0.5, FrameWidth = 1, MeterPerU = 2";
    const FXHandle watched = Spawn(smoke), unseen = Spawn(smoke);
    for (int frame = 0; frame < 600; ++frame)
    {
        // Updated directly and not through the object manager, so that nothing splits or holds
        // back the time. One gets 600 frames of a thirtieth, the other the same 20 seconds in one
        // step.
        watched.object->Update(1 / 30.0f, false);
    }
    unseen.object->Update(20, false);
    const auto& expected = static_cast<FXStreamerObj*>(watched.object)->GetSegments();
    const auto& segments = static_cast<FXStreamerObj*>(unseen.object)->GetSegments();
    // The single step must fill the whole length with segments, not add just one at the end.
    EXPECT_GT(segments.size(), 10u);
    EXPECT_LT(Math::Length(segments.front().position - expected.front().position), 1);
}

TEST_F(EffectTypes, LightShinesFromItsFirstFrameAndIsDarkWhileHidden)
{
    LightManager::Create();
    const FXHandle flash =
        Spawn("class = 'FXLightType', Duration = 1, Radius = {{0, 4}, {1, 8}}, Colour = 0xFFFF0033,"
              "Intensity_Multiplier = 2, Offset = {0, 1, 0}",
              At(3, 0, 0));
    LightManager& lights = *LightManager::Instance();
    const ra::LightHandle first{1, 0};
    // No time has passed since the spawn, and the light is there already.
    ASSERT_TRUE(lights.GetLight(first));
    // Red and blue are 1 and 0x33 / 255 = 0.2, both doubled by the multiplier, and so is the
    // alpha.
    EXPECT_EQ(lights.GetLight(first)->colour, (Math::Vector4f{2, 0, 0.4f, 2}));
    EXPECT_NEAR3(lights.GetLight(first)->position, 3, 1, 0);
    Run(0.5f);
    flash.SetVisible(false);
    // Hiding darkens the light but keeps it, along with its radius, which is 6 halfway from 4 to
    // 8.
    EXPECT_EQ(lights.GetLight(first)->colour, (Math::Vector4f{0, 0, 0, 2}));
    EXPECT_NEAR(lights.GetLight(first)->attenuationEnd, 6, 1e-3f);
    Run(2);
    // The light of an effect that is over goes away with the pending work, so this comes before
    // the check.
    lights.ProcessPendingLights();
    EXPECT_FALSE(lights.GetLight(first));
    LightManager::Destroy();
}
