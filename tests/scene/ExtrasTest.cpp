/*
 * Renders a small match on a device with the additional effects and judges them by the pixels read
 * back. A test sets the atmosphere or a switch, draws a frame, and compares the brightness at a
 * place in the world, or the colours of the whole frame, with an earlier state. The frame has to
 * be drawn before it is read, since reading shows the last one drawn.
 */
#include "SceneFixture.h"
#include "renderanim/ViewSwitches.h"
#include "scene/LocalAOManager.h"
#include "scene/OverlayScene.h"

#include <set>

namespace
{
/// What the better devices add to the frame.
class Extras : public SceneGame
{
protected:
    void SetUp() override
    {
        StartDevice(true);
        StartMatch();
        view->CreateScenes(true);
        Look({0, 40, -40}, {0, 0, 0});
    }
    // Only one test creates the manager, but it is destroyed here for all of them, also when that
    // test stops at a failed assertion.
    ~Extras() override { LocalAOManager::Destroy(); }

    // Records the draws of one frame. The recorder is taken off again before the local list goes
    // out of scope, since the device holds its address.
    bool IsDrawn(const char* shader)
    {
        std::vector<sp::Device::DrawRecord> draws;
        device->SetRecorder(&draws);
        DrawFrame();
        device->SetRecorder(nullptr);
        return std::any_of(draws.begin(), draws.end(),
                           [shader](const sp::Device::DrawRecord& draw) { return draw.shader == shader; });
    }

    /// The average of red, green and blue.
    int GetBrightnessAt(const Math::Vector3f& place)
    {
        Math::Vector3f seen;
        camera.WorldToNdc(place, seen);
        // Maps -1 to 1 onto pixels. Rows count from the top, so y is turned around: 1 becomes row
        // 0. The place has to be in view.
        const auto x = size_t((seen.x + 1) / 2 * Width), y = size_t((1 - seen.y) / 2 * Height);
        const uint32_t pixel = ReadFrame().at(y * Width + x);
        // For example 0xFF306090 gives (48 + 96 + 144) / 3 = 96.
        return int((pixel >> 16 & 255) + (pixel >> 8 & 255) + (pixel & 255)) / 3;
    }
};

TEST_F(Extras, TheAtmosphereTakesColoursAwayAndExposes)
{
    ra::Atmosphere& atmosphere = *match->scene->GetAtmosphere();
    // A threshold of 1 leaves the glow out, so that no other effect needs the post pass.
    atmosphere.SetExposureBlurThreshold(1);
    EXPECT_FALSE(IsDrawn("post")) << "nothing to do";
    const int before = GetBrightnessAt({5, 0, 5});

    atmosphere.SetDesaturation(1);
    DrawFrame();
    for (const uint32_t pixel : ReadFrame())
    {
        ASSERT_NEAR(int(pixel >> 16 & 255), int(pixel & 255), 1);
    }
    atmosphere.SetDesaturation(0);
    atmosphere.SetExposureHigh(0.5f);
    DrawFrame();
    // With 0.5 as the upper end of the exposure, colours come out twice as bright.
    EXPECT_NEAR(GetBrightnessAt({5, 0, 5}), 2 * before, 4);
}

TEST_F(Extras, SepiaAloneTurnsTheFrameBrown)
{
    match->scene->GetAtmosphere()->SetExposureBlurThreshold(1);
    const float full = 1;
    sp::Device::Instance()->SetGlobalVariable(KeyOf("postprocess_sepia"), sp::ParamFloat, &full);
    DrawFrame();
    for (const uint32_t pixel : ReadFrame())
    {
        ASSERT_GE(pixel >> 16 & 255, pixel >> 8 & 255);
        ASSERT_GE(pixel >> 8 & 255, pixel & 255);
    }
}

TEST_F(Extras, WhatIsBrightGlows)
{
    ra::Atmosphere& atmosphere = *match->scene->GetAtmosphere();
    atmosphere.SetExposureBlurThreshold(1);
    Look({0, 2, 0}, {0, 2.2f, 50}); // a dark land under a bright horizon
    atmosphere.SetSunlightIntensity(0);
    DrawFrame();
    // A point on the ground, 2 below the eye and 60 away, so it lies just under the bright horizon
    // and catches its glow.
    const Math::Vector3f belowHorizon{0, 0, 60};
    const int before = GetBrightnessAt(belowHorizon);
    atmosphere.SetExposureBlurThreshold(0.5f);
    DrawFrame();
    EXPECT_GT(GetBrightnessAt(belowHorizon), before + 5);
}

TEST_F(Extras, DevelopersSeeTheShadowMap)
{
    match->GetWorld().SpawnEntity(Group("ebps\\halvorn\\tank"), nullptr, {0, 0});
    // The switches are global, so the old overlay is kept and put back after the frame. At size 1
    // the map covers the whole frame, which lets every pixel be checked for grey.
    const ViewSwitches::Overlay before =
        std::exchange(ViewSwitches::Get().shadows, {.x = 0, .y = 0, .size = 1, .isShown = true});
    DrawFrame();
    ViewSwitches::Get().shadows = before;
    std::set<uint32_t> greys; // the far end, and things at their distances from the sun
    for (const uint32_t pixel : ReadFrame())
    {
        ASSERT_EQ(pixel >> 16 & 255, pixel & 255);
        greys.insert(pixel);
    }
    EXPECT_TRUE(greys.contains(0xFFFFFFFF));
    EXPECT_GT(greys.size(), 1u);
}

TEST_F(Extras, TheGroundIsDarkerCloseToThings)
{
    const Math::Vector3f sun = match->scene->GetAtmosphere()->GetDirectionToSun();
    Entity* tank =
        match->GetWorld().SpawnEntity(Group("ebps\\halvorn\\tank"), nullptr, {0, 62},
                                      Math::Normalize(Math::Vector2f{-sun.z, sun.x})); // its side to the sun
    // On the sunny side, just outside the tank's radius: its shadow falls the other way and cannot
    // be mistaken for the darkening.
    const Math::Vector3f place =
        tank->GetPosition() + Math::Normalize(Math::Vector3f{sun.x, 0, sun.z}) * (tank->GetRadius() + 0.2f);
    Look(tank->GetPosition() + Math::Vector3f{0, 25, -1}, tank->GetPosition());
    DrawFrame();
    const int open = GetBrightnessAt(place);

    LocalAOManager::Initialize();
    DrawFrame();
    const int shaded = GetBrightnessAt(place);
    // At least a tenth darker: from 100 it has to fall below 90.
    EXPECT_LT(shaded, open * 9 / 10);

    Viz::Object* box = nullptr;
    for (Viz::Object* object : Viz::Manager::Get()->GetObjects())
    {
        // The object that shares the tank's animator is the one drawn for it.
        box = object->GetAnimator() == tank->GetAnimator() ? object : box;
    }
    ASSERT_NE(box, nullptr);
    LocalAOManager::Get()->SetObjectVisible(box, false);
    DrawFrame();
    EXPECT_NEAR(GetBrightnessAt(place), open, 2);
    // Shown again, so that the brightness at the end is due to the tank's removal and not to this
    // switch.
    LocalAOManager::Get()->SetObjectVisible(box, true);

    SimInterfaceImp::Instance().GetEntityFactory()->Destroy(tank);
    DrawFrame();
    DrawFrame();
    EXPECT_NEAR(GetBrightnessAt(place), open, 2) << "its shade went with it";
}
}
