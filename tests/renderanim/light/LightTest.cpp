/*
 * Checks which lights reach an object and in which shader parameters they arrive. The fixture sets
 * up a device, the light manager, a shader and one lit object; a test then adds, changes or
 * removes lights and reads a parameter of a real draw. Changes to lights wait in a queue until
 * they are processed, which the drawing helper does first and other tests do by hand. Smaller
 * parts, the bank that fades lights and the table of a shader's places, are also tested by
 * themselves.
 */
#include "renderanim/light/LightManager.h"

#include <thread>

#include <gtest/gtest.h>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/fault/TestLog.h"
#include "kits/vault/FilePath.h"
#include "renderanim/RenderParams.h"
#include "tests/support/Folders.h"

namespace
{
using ra::LightHandle;
using ra::LightInfo;

Dictionary::Key Key(const char* text)
{
    return Dictionary::Instance().GetKey(text);
}

LightInfo Sun(float brightness)
{
    LightInfo light;
    light.colour = {brightness, brightness, brightness, 1};
    return light;
}

LightInfo Lamp(const Math::Vector3f& place, float reach, float brightness = 1)
{
    LightInfo light = Sun(brightness);
    light.type = LightInfo::Point;
    light.position = place;
    // The light ends at this distance, and an object is reached if its sphere comes closer than
    // that.
    light.attenuationEnd = reach;
    return light;
}

/// Something lit by the shader "plain_ground", which takes two directional lights, four point lights and
/// light from all around.
class LightTest : public testing::Test
{
protected:
    LightTest()
    {
        FilePath::AddAlias("shaders", "game", 0,
                           FilePathHD::Create((WrittenDataFolder() + "/Shaders").c_str(), 1, false, false));
        sp::Device::InspectDevices({});
        // The list is read only after the devices have been inspected.
        const std::vector<sp::DeviceInfo> devices = sp::Device::GetDeviceList();
        EXPECT_TRUE(sp::Device::Setup(devices.back(), "shaders:", {}));
        EXPECT_TRUE(LightManager::Create());
        lights = LightManager::Instance();
        shader = std::make_unique<sp::Shader>();
        EXPECT_TRUE(shader->SetShaderName("plain_ground"));
        shader->SetupBuffer(0, parameters);
        requirements = lights->AllocateLightRequirements();
        EXPECT_TRUE(lights->BeginLightRequirements(requirements));
        // What the shader can take is recorded between the begin and the end; the object below is
        // then registered with these requirements.
        lights->PrepareShaderLights(*shader);
        lights->EndLightRequirements();
        object = lights->AddLitObject(requirements, {{0, 0, 0}, 1});
    }
    ~LightTest() override
    {
        // The manager goes first and the device last. The shader is reset by hand because members
        // are destroyed only after this body, when the device is already shut down.
        LightManager::Destroy();
        shader.reset();
        sp::Device::Shutdown();
    }

    /// Draws the object at a place and answers a parameter of that draw.
    Math::Vector4f Draw(const char* parameter, const Math::Vector3f& place = {0, 0, 0}, int element = 0,
                        bool fades = false)
    {
        // Without this, lights added or removed just before would not count in this draw.
        lights->ProcessPendingLights();
        lights->NextFrame();
        lights->UpdateLitObject(Matrix43::FromTranslation(place), fades, object);
        sp::DrawItem& item = sp::Device::Instance()->AcquireDrawItem();
        item.SetupInPlace(nullptr, nullptr, shader.get(), parameters, memory, sp::DrawTriangles);
        lights->SetCurrentLitObject(object);
        lights->BindLightsToShader(item);
        lights->ClearCurrentLitObject();
        // SHLight is an array of seven vectors and the rest are single, so an element other than 0
        // makes sense only for SHLight.
        const int length = std::string_view(parameter) == "SHLight" ? 7 : 1;
        const auto* value = static_cast<const Math::Vector4f*>(item.GetParameterBuffer().GetVoidPtr(
            {Key(parameter), length, RunTimeStruct::GetTypeInfo_Math_Vector4f()}));
        // Copied before the item is submitted, since the pointer leads into the buffer of the
        // item. A parameter that is not found answers -1, which no test expects.
        const Math::Vector4f result = value ? value[element] : Math::Vector4f{-1, -1, -1, -1};
        sp::Device::Instance()->SubmitDrawItem(item);
        return result;
    }

    Fault::TestLog log;
    LightManager* lights;
    std::unique_ptr<sp::Shader> shader;
    RunTimeStruct::Buffer parameters; // of a mesh that is drawn again and again
    sp::DrawMemory memory;
    LightManager::RequirementsHandle requirements;
    LightManager::LitObjectHandle object;
};

TEST_F(LightTest, TheBrightestGetThePlacesAndTheRestJoinsTheLightFromAllAround)
{
    lights->AddLight(Sun(0.5f));
    lights->AddLight(Sun(0.25f));
    const LightHandle best = lights->AddLight(Sun(0.75f));
    // Brightness decides, not the order of adding: 0.75 and 0.5 take the two places and 0.25 is
    // left over.
    EXPECT_EQ(Draw("DirLight0_Diffuse").x, 0.75f);
    EXPECT_EQ(Draw("DirLight1_Diffuse").x, 0.5f);
    EXPECT_GT(Draw("SHLight", {0, 0, 0}, 0).w, 0) << "the third one";

    lights->RemoveLight(best);
    // Removing twice is allowed; the second call must not hit another light.
    lights->RemoveLight(best);
    EXPECT_EQ(Draw("DirLight0_Diffuse").x, 0.5f);
    EXPECT_EQ(Draw("DirLight1_Diffuse").x, 0.25f);
    // Both remaining lights have a place now, so nothing is left for the light from all around.
    EXPECT_EQ(Draw("SHLight", {0, 0, 0}, 0).w, 0);
    EXPECT_EQ(lights->GetLight(best), nullptr);
    EXPECT_FALSE(lights->UpdateLight(best, Sun(1)));
}

TEST_F(LightTest, PointLightsReachOnlyWhatIsNear)
{
    const LightHandle lamp = lights->AddLight(Lamp({10, 0, 0}, 5));
    // The object has radius 1 and is 10 away from a lamp that reaches 5; at x = 7 the distance is
    // only 3.
    EXPECT_EQ(Draw("PointLight0_Diffuse_AttenInvRange").x, 0);
    EXPECT_EQ(Draw("PointLight0_Diffuse_AttenInvRange", {7, 0, 0}).x, 1);
    EXPECT_EQ(Draw("PointLight0_Position_AttenStart", {7, 0, 0}).x, 10);
    lights->UpdateLight(lamp, Lamp({0, 0, 0}, 4));
    EXPECT_EQ(Draw("PointLight0_Diffuse_AttenInvRange", {7, 0, 0}).x, 0);
    // The inverse of the range, 1 / 4.
    EXPECT_EQ(Draw("PointLight0_Diffuse_AttenInvRange").w, 0.25f);
}

TEST_F(LightTest, AnOldLightFadesBeforeAnotherHasItsPlace)
{
    ra::LightBank bank(1);
    const LightHandle first{1, 0}, second{2, 1};
    EXPECT_TRUE(bank.Offer(first));
    // Accepted although the only place is taken: the second light waits, and cannot be found until
    // the first has gone.
    EXPECT_TRUE(bank.Offer(second));
    EXPECT_EQ(bank.Find(second), nullptr);
    EXPECT_TRUE(bank.Leave(first));
    for (int i = 0; i < 10; ++i)
    {
        EXPECT_TRUE(bank.Update());
    }
    // Ten updates take away half the weight, about 0.05 each, so 21 in all are enough to free the
    // place.
    EXPECT_NEAR(bank.Find(first)->weight, 0.5f, 0.01f);
    for (int i = 0; i < 11; ++i)
    {
        bank.Update();
    }
    EXPECT_EQ(bank.Find(first), nullptr);
    ASSERT_NE(bank.Find(second), nullptr);
    // The new light starts at full weight; only leaving is gradual.
    EXPECT_EQ(bank.Find(second)->weight, 1);
}

TEST_F(LightTest, LightsComeAndGoOnOtherThreads)
{
    std::vector<std::thread> threads;
    // Sized once and never grown, so the references held by the threads stay good; each thread
    // writes only its own handle.
    std::vector<LightHandle> kept(4);
    for (LightHandle& last : kept)
    {
        threads.emplace_back([this, &last] {
            for (int i = 0; i < 500; ++i)
            {
                // In the first round the handle is still empty, and removing it has to do nothing.
                lights->RemoveLight(last);
                last = lights->AddLight(Lamp({float(i), 0, 0}, 1));
            }
        });
    }
    for (int i = 0; i < 50; ++i)
    {
        lights->ProcessPendingLights();
    }
    for (std::thread& thread : threads)
    {
        thread.join();
    }
    // The threads may have queued changes after the last pass of the loop above, so one more is
    // needed once they are joined.
    lights->ProcessPendingLights();
    for (const LightHandle light : kept)
    {
        ASSERT_NE(lights->GetLight(light), nullptr);
        EXPECT_EQ(lights->GetLight(light)->position.x, 499);
    }
}

TEST_F(LightTest, ShadowsGoToTheStrongestLampsInSight)
{
    struct Shadows : ra::PointLightShadows
    {
        uint32_t CubeMapCount() const override { return 1; }
        // No cube map is ready, so the lamp that wins has to be given the fallback texture.
        sp::Texture* CubeTexture(uint32_t) const override { return nullptr; }
        sp::Texture* FallbackTexture() const override { return fallback.get(); }
        std::unique_ptr<sp::Texture> fallback = std::make_unique<sp::Texture>();
    } shadows;
    lights->SetPointLightShadows(&shadows);
    MathPrim::Camera camera; // looks along z
    lights->SetViewFrustum(camera.frustum);
    lights->AddLight(Lamp({0, 0, 30}, 20, 0.5f));
    const LightHandle strong = lights->AddLight(Lamp({0, 0, 20}, 20));
    // The limit lies between the reach of 20, which gets a shadow, and this 25.
    lights->AddLight(Lamp({0, 0, 10}, 25));  // too large for a shadow
    lights->AddLight(Lamp({0, 0, -50}, 20)); // behind
    lights->ProcessPendingLights();
    ASSERT_EQ(lights->GetShadowedLightCount(), 1u);
    EXPECT_EQ(lights->GetShadowedLight(0), strong);
    // An index past the count answers an empty handle.
    EXPECT_EQ(lights->GetShadowedLight(1), LightHandle());
    EXPECT_EQ(lights->GetLight(strong)->cubeShadowTexture, shadows.fallback->GetHandle());
    EXPECT_EQ(Draw("PointLightActive", {0, 0, 20}).x, 1);
    // At z = -20 the nearest lamps are 30 away and reach 25 and 20, so none is active.
    EXPECT_EQ(Draw("PointLightActive", {0, 0, -20}).x, 0);
    // The shadows are a local of this test, while the manager lives until the fixture is
    // destroyed.
    lights->SetPointLightShadows(nullptr);
}

TEST(LightShader, LightsFindAPlaceOrNone)
{
    ra::LightCapabilities shader;
    uint32_t slot = 0;
    EXPECT_FALSE(shader.FindSlotType(LightInfo::Point, slot));
    EXPECT_TRUE(shader.FindSlotType(LightInfo::Free, slot));
    shader.slots[LightInfo::Harmonics] = 1;
    // A point light without a place of its own can be folded into the harmonics; a spot light can
    // not, as the last check shows.
    EXPECT_TRUE(shader.FindSlotType(LightInfo::Point, slot));
    EXPECT_EQ(slot, LightInfo::Harmonics);
    EXPECT_FALSE(shader.FindSlotType(LightInfo::Spot, slot));

    ra::LightCapabilities picky = shader;
    // A merged table has to suit both shaders, so a single one that refuses folding forbids it for
    // both, while the places for directional lights are taken over.
    picky.canFoldLights = false;
    picky.slots[LightInfo::Directional] = 2;
    shader.Merge(picky);
    EXPECT_EQ(shader.slots[LightInfo::Directional], 2);
    EXPECT_FALSE(shader.FindSlotType(LightInfo::Point, slot));

    Fault::TestLog log;
    EXPECT_EQ(ra::getLightTypeComplexity(7), -1);
    EXPECT_TRUE(log.Contains("Unknown light type"));
    EXPECT_EQ(ra::GetLightPriority(LightInfo::Free), 50);
}
}
