/*
 * Checks how effects are stored in .bfx files and loaded again: the exact order of bytes,
 * references between files, errors in the text form, and damaged files. Parse and Encode of the
 * fixture turn text into bytes, which the tests compare with bytes built by hand or change before
 * they write them to a file. TypeGet or Spawn then loads that file. One that can't be loaded has
 * to give the shared effect badfx_empty and a message in the log.
 */
#include "fx/render/FXDisplacementPass.h"
#include "fx/render/FXLensFlareRenderer.h"
#include "fx/types/FXComboType.h"
#include "fx/types/FXRingType.h"
#include "kits/script/LuaRead.h"
#include "tests/fx/EffectFixture.h"
#include "tests/support/Folders.h"
#include "tests/support/Mutator.h"

namespace
{
using EffectFile = EffectTest;

// Builds the expected file by appending the raw memory of each value, so the type of an argument
// decides its width: an int or float takes 4 bytes, a uint8_t or char takes 1. A literal of
// another type would shift all that follows.
struct Bytes : std::vector<uint8_t>
{
    template<class... T> Bytes& Add(T... values)
    {
        (insert(end(), reinterpret_cast<uint8_t*>(&values), reinterpret_cast<uint8_t*>(&values + 1)), ...);
        return *this;
    }
};
constexpr uint8_t No = 0, Yes = 1;
}

TEST_F(EffectFile, HasItsMembersInTheStoredOrder)
{
    Bytes expected;
    // Five fields of 4 bytes and two flags put the colour at byte 22, its count of times at 23 and
    // its count of values at 31. The test of damaged files changes bytes at these places, so a new
    // field here moves them too.
    expected.Add(0x66786273, 1, 0, KeyOf("FXLightType").value, 2.0f, Yes, No);
    expected.Add(No, 1, 0.0f, 1, 0xFF102030);                       // colour
    // A curve is a flag for smooth, the count and list of times, then the count and list of
    // values. A plain value, like the colour above, is stored as a curve with one key at time 0.
    expected.Add(Yes, 3, 0.0f, 0.5f, 1.0f, 3, 4.0f, 5.0f, 6.0f);    // radius
    expected.Add(No, 1, 0.0f, 1, 1.0f).Add(No, 1, 0.0f, 1, 9.0f);   // attenuation, intensity
    expected.Add(No, 1, 0.0f, 1, 1.0f, 2.0f, 3.0f).Add(uint8_t(4)); // offset, level of detail
    EXPECT_EQ(
        Encode(*Parse("class = 'FXLightType', Duration = 2, Loop = true, Colour = 0xFF102030, LOD = 'High',"
                      "Radius = {{0, 4}, {0.5, 5}, {1, 6}, mode = 'smooth'}, Intensity_Multiplier = 9,"
                      "Offset = {1, 2, 3}")),
        expected);

    Bytes shader;
    // The texture path 'a/b' puts two entries, 'a' and 'b', between the header and the class key,
    // where the light above has a count of 0.
    shader.Add(0x66786273, 1, 2, 1, 1, 'a', 1, 1, 'b', KeyOf("FXShader").value, 2.0f, 1.0f);
    shader.Add(Yes, uint8_t(8), Yes, uint8_t(2), uint8_t(0), uint8_t(0));
    EXPECT_EQ(Encode(*Parse("class = 'FXShader', name = 'fxshader_depthadditive', tex0 = 'a/b', TileX = 2")),
              shader);
}

TEST_F(EffectFile, NamedFieldsAreCutAndPadded)
{
    RamStream bytes;
    fx::ByteStreamAdapterExt stream(bytes, nullptr);
    stream.namedFields = true;
    fx::WriteNamedField8(stream, "Emitter_RandomStartTime", 7);
    fx::WriteNamedField32(stream, "Loop", 9);
    // A name takes 16 bytes: at most 15 letters and the closing zero. With their values the two
    // fields come to 16 + 1 and 16 + 4 bytes.
    EXPECT_STREQ(reinterpret_cast<const char*>(bytes.GetData().data()), "Emitter_RandomS");
    EXPECT_EQ(bytes.GetLength(), 17u + 20);
    bytes.SetPosition(0);
    EXPECT_EQ(fx::ReadNamedField8(stream), 7);
    EXPECT_EQ(fx::ReadNamedField32(stream), 9u);
}

TEST_F(EffectFile, ReferencesByNameShareTheLoadedType)
{
    Write("parts\\spark", "class = 'FXRingType', Duration = 3");
    Write("both",
          "class = 'FXComboType', Fx1 = 'Parts/Spark', FX3 = 'missing', FX8 = {class = 'FXRingType'}");

    const auto* combo = dynamic_cast<FXComboType*>(Manager().TypeGet("BOTH"));
    ASSERT_TRUE(combo);
    // Capitals and the kind of slash make no difference, and both ways of asking must give the
    // very same object, not a second copy.
    EXPECT_EQ(combo->GetChild(0), Manager().TypeGet("parts/spark", true));
    // A reference that can't be resolved leaves its own place empty, while the rest of the combo
    // still loads.
    EXPECT_EQ(combo->GetChild(2), nullptr);
    EXPECT_STREQ(combo->GetChild(7)->GetRootName(), "both");
    EXPECT_EQ(combo->GetLifetime(), 5);
}

TEST_F(EffectFile, WhatCannotBeLoadedIsAnEmptyEffectAndIsReportedOnce)
{
    const std::vector<uint8_t> good = Encode(*Parse("class = 'FXLightType'"));
    // Overwrites as many bytes as the type of the value has, 4 for the ints and floats used here,
    // in a copy of the good file.
    const auto changed = [&](size_t place, auto value) {
        std::vector<uint8_t> bytes = good;
        std::memcpy(&bytes[place], &value, sizeof(value));
        return bytes;
    };
    Bytes nested;
    nested.Add(0x66786273, 1, 0);
    // Each combo opens another one inside itself. The loader has to refuse this by its depth,
    // since following 100000 levels by recursion could use up the stack.
    for (int i = 0; i < 100000; ++i)
    {
        nested.Add(KeyOf("FXComboType").value, No, No, No, 1, No);
    }
    const std::pair<std::vector<uint8_t>, const char*> cases[] = {
        {changed(0, 0), "no effect file"},
        {changed(4, 2), "later version"},
        {changed(8, 0x7FFFFFFF), ""},
        {changed(12, 0), "holds no effect"},
        {changed(12, 77), "unknown class 0000004d"},
        {changed(16, NAN), "Duration is no number"},
        {changed(23, -1), "TimeVector has a wrong length"},
        {changed(31, 2), "ValueVector has a wrong length"},
        {{good.begin(), good.end() - 1}, ""},
        {nested, "too deep"},
    };
    FXBase* empty = Manager().TypeGet("badfx_empty");
    for (const auto& [bytes, reason] : cases)
    {
        const std::string name = Fault::Format("broken%d", &bytes - &cases[0].first);
        WriteBytes(name, bytes);
        // The count below is taken after both lookups, so a failure reported anew by the second
        // one would raise it past 2.
        log.Clear();
        EXPECT_EQ(Manager().TypeGet(name), empty) << reason;
        EXPECT_EQ(Manager().TypeGet(name), empty);
        ASSERT_EQ(log.Count(ArtChannel), 2) << reason;
        EXPECT_TRUE(log.Contains(name + ".bfx': ") && log.Contains(reason)) << log.Lines(ArtChannel)[0];
    }
    // The bytes are good; it is the dot in the name that makes the lookup fail.
    WriteBytes("with.dot", good);
    EXPECT_EQ(Manager().TypeGet("with.dot"), empty);
    EXPECT_EQ(Manager().TypeGet("nowhere"), empty);
    EXPECT_TRUE(log.Contains("Failed to open 'Data:ART\\FX\\nowhere.bfx'"));
}

TEST_F(EffectFile, FilesThatReferToEachOtherComeToAnEnd)
{
    // Loading "hen" loads "egg", which asks for "hen" again. That last reference has to stay
    // empty, or the loading would go round forever.
    Write("hen", "class = 'FXComboType', Fx1 = 'egg'");
    Write("egg", "class = 'FXComboType', Fx1 = 'hen'");
    EXPECT_EQ(static_cast<FXType*>(Manager().TypeGet("hen"))->GetChild(0)->GetChild(0), nullptr);
    EXPECT_TRUE(log.Contains("in a circle"));

    // eight times eight times eight ...
    Write("tree0", "class = 'FXRingType'");
    // Each level refers six times to the one below, so 13 levels come to 6 to the power of 13,
    // about 13 billion rings, from only 14 small files. The limit has to act while spawning, as
    // loading alone is cheap.
    for (int i = 1; i < 14; ++i)
    {
        Write(Fault::Format("tree%d", i),
              Fault::Format("class = 'FXComboType', Fx1 = 'tree%d', Fx2 = 'tree%d', FX3 = 'tree%d',"
                            "FX4 = 'tree%d', FX5 = 'tree%d', FX6 = 'tree%d'",
                            i - 1, i - 1, i - 1, i - 1, i - 1, i - 1));
    }
    Manager().Spawn("tree13", Math::Identity43);
    EXPECT_TRUE(log.Contains("too many effects"));
}

TEST_F(EffectFile, WithoutTheEmptyEffectNothingStarts)
{
    // The fixture's destructor shuts the manager down once more, so ShutDown has to bear being
    // called when there is none.
    FXManager::ShutDown();
    FilePath::RemoveFile(fx::MakePath("badfx_empty.bfx"));
    EXPECT_FALSE(FXManager::Initialize());
    EXPECT_FALSE(FXManager::Instance());
}

TEST_F(EffectFile, MissingTextureIsReportedAndTheEffectStillRuns)
{
    const FXHandle effect =
        Spawn("class = 'FXRingType', Radius = 1, Shader = {name = 'fxshader_alpha', tex0 = 'lost'}");
    EXPECT_TRUE(log.Contains("Unable to fetch texture resource [Data:ART\\FX\\lost]"));
    EXPECT_TRUE(log.Contains("TypeLoad: Error occurred loading fx file 'effect1'."));
    EXPECT_EQ(Draw(effect).size(), 5u);
}

TEST_F(EffectFile, TextSaysWhereItIsWrong)
{
    // Messages name the path from the root "effect", which Parse puts around the text. Places in a
    // list count from 1, so Radius.2.2 is the value of the second key.
    const std::pair<const char*, const char*> cases[] = {
        {"class = 'FXRingType', Radios = 1", "effect.Radios is no property"},
        {"class = 'FXRingType', Radius = {{0, 1}, {1, 'big'}}", "effect.Radius.2.2 must be a number"},
        {"class = 'FXRingType', Lighting = 'Bright'", "effect.Lighting can't be Bright"},
        {"class = 'FXRingType', Shader = {class = 'FXLightType'}", "effect.Shader is of the wrong class"},
        {"class = 'FXSmokeType'", "effect.class is unknown: FXSmokeType"},
    };
    for (const auto& [text, message] : cases)
    {
        try
        {
            Parse(text);
            ADD_FAILURE() << text;
        }
        catch (const LuaRead::Exception& error)
        {
            EXPECT_STREQ(error.what(), message);
        }
    }
}

/// The demo's own effects, which hold every class, with bytes and numbers changed at random.
TEST_F(EffectFile, NoMutatedFileHangsOrCrashes)
{
    constexpr float odd[] = {0, -1, 1e-30f, 1e30f, -1e30f, 3e38f, 1e6f};
    Mutator mutator;
    Manager().ApplyDensity(0);
    int files = 0;
    for (const auto& file : std::filesystem::directory_iterator(DemoDataFolder() + "/Art/FX"))
    {
        if (file.path().extension() != ".bfx")
        {
            continue;
        }
        ++files;
        std::ifstream in(file.path(), std::ios::binary);
        const std::vector<uint8_t> good{std::istreambuf_iterator<char>(in), {}};
        for (int round = 0; round < Mutator::Rounds(40); ++round)
        {
            std::vector<uint8_t> bytes = good;
            // Goes byte by byte, since flags of one byte leave the numbers at odd places. Four
            // bytes that read as a float of ordinary size are replaced one time in eight.
            for (size_t i = 16; i + 4 <= bytes.size(); ++i)
            {
                float number;
                std::memcpy(&number, &bytes[i], 4);
                const bool looksLikeNumber = std::abs(number) > 0.005f && std::abs(number) < 5000;
                if (looksLikeNumber && mutator.Pick(8) == 0)
                {
                    std::memcpy(&bytes[i], &odd[mutator.Pick(std::size(odd))], 4);
                }
            }
            // Odd rounds drop those changes and damage the good file in the Mutator's own way
            // instead.
            if (round % 2)
            {
                bytes = mutator.Mutate(good);
            }
            WriteBytes("damaged", bytes);
            const FXHandle effect = Manager().Spawn("damaged", Math::Identity43);
            effect.Start(Objects());
            for (int frame = 0; frame < 5; ++frame)
            {
                effect.SetTransform(Matrix43::FromTranslation({float(frame), 0, 0}));
                Objects().Update(0.09f);
                Objects().Render(camera.frustum, camera);
                FXDisplacementPass::Instance()->Render(camera);
                FXLensFlareRenderer::Instance()->Render(camera);
            }
            // Every round uses the name "damaged" again, so the type has to be forgotten before
            // the next one. The handle still exists at this point and must not keep a type alive.
            Manager().Reset();
            ASSERT_EQ(FXType::GetLiveTypeCount(), 0) << file.path();
            log.Clear();
        }
    }
    // Without this the test would also pass on a folder with no effects in it.
    EXPECT_GT(files, 20);
}
