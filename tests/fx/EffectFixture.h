/*
 * Gives each effect test a running effect manager, with a temporary data folder, a test device, a
 * camera and a log of its own. Effects are written as the inside of a Lua table: Parse makes an
 * object of it, Encode its bytes, and Write stores them as a .bfx file. Spawn does all this under
 * a new name and starts the effect, Run lets time pass, and Draw returns the vertices. The
 * destructor checks that no effect or type is left alive.
 */
#pragma once

#include <gtest/gtest.h>

#include "fx/FXManager.h"
#include "fx/data/EffectFile.h"
#include "fx/data/FXObject.h"
#include "fx/data/FXPropertyReader.h"
#include "fx/data/FXSampling.h"
#include "fx/render/FXRender.h"
#include "fx/types/FXClasses.h"
#include "kits/calc/Camera.h"
#include "kits/calc/Vector.h"
#include "kits/core/Inv.h"
#include "kits/core/Random.h"
#include "kits/fault/TestLog.h"
#include "kits/script/LuaConfig.h"
#include "renderanim/texture/TextureBuilder.h"
#include "tests/kits/core/TempFolder.h"
#include "tests/kits/draw/TestDevice.h"

// Takes three numbers or one whole vector to compare with. The value is evaluated again when the
// check fails, so it should have no side effects.
#define EXPECT_NEAR3(value, ...)                                                                             \
    EXPECT_LT(Math::Length((value)-Math::Vector3f{__VA_ARGS__}), 1e-3f)                                      \
        << (value).x << ", " << (value).y << ", " << (value).z

/// The effect manager over a data folder of its own, which has the plain textures "white" and "BADFX". The
/// camera stands at (0, 0, -10) and looks along z.
class EffectTest : public testing::Test
{
protected:
    static constexpr int ScreenSize = 64;

    explicit EffectTest(bool draws = false) : device(StartTestDevice(draws, ScreenSize, ScreenSize))
    {
        for (const char* name : {"white", "BADFX", "fx_invisible", "heatnoise"})
        {
            SaveTexture(name, [](int, int) { return 0xFFFFFFFF; });
        }
        // The classes have to be known before Write can parse a text, and "badfx_empty" has to
        // exist before Initialize, which fails without it.
        RegisterEffectClasses();
        Write("badfx_empty", "class = 'FXComboType'");
        EXPECT_TRUE(FXManager::Initialize());
        // A fixed seed gives every test the same random numbers on each run.
        FXRandom().SetSeed(4);
        camera.SetAspect(1);
        camera.SetWorldTransform(Matrix4::FromTranslation({0, 0, -10}));
        device->SetTransform(sp::ProjectionTransform, camera.projection);
        device->SetTransform(sp::ViewTransform, camera.view);
    }

    ~EffectTest() override
    {
        // The manager goes first, so whatever is still counted below was kept alive by something
        // else. Handles that are local to a test are gone by now.
        FXManager::ShutDown();
        EXPECT_EQ(FXObject::GetLiveCount(), 0);
        EXPECT_EQ(FXType::GetLiveTypeCount(), 0);
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

    static FXManager& Manager() { return *FXManager::Instance(); }
    static FXObjectManagerInterface& Objects() { return Manager().GetObjectManager(); }

    template<class Ink> static void SaveTexture(const std::string& name, const Ink& ink)
    {
        ColourImage image(32, 32);
        for (int i = 0; i < 32 * 32; ++i)
        {
            image.data[i] = ink(i % 32, i / 32);
        }
        ASSERT_TRUE(Image::Save(fx::MakePath(name + ".tga").c_str(), image));
    }

    /// Stands for every effect that a text refers to by name.
    struct Names : FXTypeSource
    {
        FXBase* LoadType(const std::string& name) override
        {
            // Any name gives an empty combo with that name's key, so a text can refer to a file
            // that is written later or not at all. The list keeps the object alive behind the
            // plain pointer that is returned.
            return made.emplace_back(FXRepository::CreateClass(nullptr, KeyOf(name), KeyOf("FXComboType")))
                .Get();
        }
        std::vector<FXPtr<FXBase>> made;
    };

    static FXPtr<FXBase> Parse(const std::string& members)
    {
        LuaConfig text;
        Names names;
        // The name given here is the root of the paths in error messages. A wrong text throws
        // LuaRead::Exception out of ReadObject.
        EXPECT_TRUE(text.RunString("effect = {" + members + "}", false));
        return FXPropertyReader(text, names).ReadObject("effect", nullptr);
    }

    static std::vector<uint8_t> Encode(const FXBase& effect)
    {
        RamStream stream;
        fx::WriteRootObject(stream, effect);
        return stream.GetData();
    }

    static void WriteBytes(const std::string& name, const std::vector<uint8_t>& bytes)
    {
        FilePath::OpenStream(fx::MakePath(name + ".bfx"), StreamWrite)->Write(bytes.data(), bytes.size());
    }
    static void Write(const std::string& name, const std::string& members)
    {
        WriteBytes(name, Encode(*Parse(members)));
    }

    /// A started effect of a type of its own.
    FXHandle Spawn(const std::string& members, const Math::Matrix43f& transform = Math::Identity43)
    {
        // Types are looked up by name, so each effect gets a new one: "effect1", then "effect2".
        // Tests that look for a name in the log depend on this count.
        const std::string name = Fault::Format("effect%d", ++mEffects);
        Write(name, members);
        const FXHandle effect = Manager().Spawn(name, transform);
        effect.Start(Objects());
        return effect;
    }

    static void Run(float seconds, float step = 0.05f)
    {
        // Rounds to whole steps, because 0.2 / 0.05 in floats may fall just short of 4 and would
        // lose a step if cut. A time below half a step runs nothing.
        for (int i = int(std::lround(seconds / step)); i > 0; --i)
        {
            Objects().Update(step);
        }
    }

    /// What the effect hands to the renderer.
    std::vector<FXBatchVertex> Draw(const FXHandle& effect)
    {
        FXRender& renderer = *FXRender::Instance();
        effect.GetObject()->Render({camera, camera.frustum, FXPassWorld});
        // Vertices and indices are copied before EndBatch, while the renderer still holds this
        // batch.
        const std::vector<FXBatchVertex> vertices(renderer.GetVertices().begin(),
                                                  renderer.GetVertices().end());
        indices.assign(renderer.GetIndices().begin(), renderer.GetIndices().end());
        renderer.EndBatch();
        return vertices;
    }

    static std::vector<FXObject*> GetChildren(const FXHandle& effect)
    {
        std::vector<FXObject*> children;
        for (FXObject* child = effect.GetObject()->GetFirstChild(); child;
             child = effect.object->GetNextChild(*child))
        {
            children.push_back(child);
        }
        return children;
    }

    // Declared first, so it is there before the folder and the device are made and goes after
    // them.
    Fault::TestLog log;
    TempFolder folder{"data"};
    sp::Device* device;
    MathPrim::Camera camera;
    std::vector<uint16_t> indices; // of the last Draw

private:
    int mEffects = 0;
};
