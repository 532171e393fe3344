/*
 * Checks that streams in older file layouts still load, and that a damaged file is either read or
 * refused with a stream exception. LoadOld writes the chunks by hand and has the factory of the
 * kind read them, so that the tests can compare old fields, defaults and curve names with what
 * arrives in the stream. The second test encodes a cinematic with ten kinds of stream and decodes
 * mutated copies of its bytes.
 */
#include "kits/fault/TestLog.h"
#include "nis/streams/ActorStream.h"
#include "nis/streams/AnimationStream.h"
#include "nis/streams/AtmosphereStream.h"
#include "nis/streams/EffectStream.h"
#include "nis/streams/LightStream.h"
#include "nis/streams/LocatorStream.h"
#include "nis/streams/MovieStream.h"
#include "nis/streams/PostProcessStream.h"
#include "nis/streams/SimTriggerStream.h"
#include "nis/streams/SoundStream.h"
#include "tests/nis/streams/Stage.h"
#include "tests/support/Mutator.h"

namespace
{
using namespace NIS;

/// A stream of an older file: its values, then one list with a curve of the value 7 under that name.
template<class Info>
std::unique_ptr<Stream> LoadOld(const char (&folder)[5], uint32_t version, uint32_t dataVersion,
                                const std::function<void(Chunky&)>& writeValues, const char* curve,
                                uint32_t component)
{
    RamStream file;
    Chunky out(file);
    out.WriteFolderChunk(dbChannel(folder), version);
    out.WriteDataChunk(DataChunkId, dataVersion);
    // The fields must come in the order in which the loader takes them. The id 5, checked at the
    // end, is the first of them except for EFCT, where the name precedes it.
    writeValues(out);
    out.PopChunk();
    out.WriteFolderChunk(dbChannel("AllC"), 1000);
    out.WriteFolderChunk(dbChannel("Chan"), 1000);
    out.WriteDataChunk(dbChannel("HEAD"), 1000);
    // Name and component together choose the target: Translate with 2 becomes the z of the
    // position, Attenuation with 1 the light's AttenuationEnd.
    out.WriteString(curve);
    out.WriteU32(component);
    out.PopChunk();
    const auto values = ControllerTable::NewCurve("", 0, 10);
    values->SetValue(7);
    values->GetChannel()->Save(out);
    // Closes Chan, AllC and the stream's own folder, in that order.
    for (int open = 0; open < 3; ++open)
    {
        out.PopChunk();
    }
    file.SetPosition(0);
    Chunky in(file, 0, Chunky::AcceptNewer);
    // The Stage is a temporary that lends its registered factories and is gone after this
    // statement, while the loaded stream lives on.
    std::unique_ptr<Stream> stream = Stage().factories.Find(Info::Kind())->Load(in);
    EXPECT_EQ(stream->GetId(), 5u) << folder;
    return stream;
}

// Gives a writer that keeps copies of the arguments and writes them from left to right. The
// argument's type decides the layout: a literal arrives as const char* and is written as a string,
// anything else as its raw bytes, so true takes one byte and 1.5f four.
template<class... A> std::function<void(Chunky&)> Values(A... values)
{
    return [=](Chunky& out) {
        const auto write = [&]<class T>(T value) {
            if constexpr (std::is_same_v<T, const char*>)
            {
                out.WriteString(value);
            }
            else
            {
                out.WriteGenericStruct(&value, sizeof value);
            }
        };
        (write(values), ...);
    };
}

std::string GetParameter(const Stream& stream, const char* name)
{
    std::string value;
    EXPECT_TRUE(stream.GetInfo().GetParameter(name, value)) << name;
    return value;
}

TEST(StreamFiles, OlderLayoutsAreRead)
{
    const auto actor = LoadOld<ActorStreamInfo>("ACTR", 1001, 1000, Values(5, 0, "tank", "Lead", true, false),
                                                "Translate", 2);
    EXPECT_STREQ(actor->GetInfo().GetName(), "Lead");
    // Four parameters joined into one string: tank, true and false come from the values above, and
    // -1 is what element gets when the file does not have it.
    EXPECT_EQ(GetParameter(*actor, "blueprint") + GetParameter(*actor, "snap") +
                  GetParameter(*actor, "remain") + GetParameter(*actor, "element"),
              "tanktruefalse-1");
    EXPECT_EQ(actor->GetTransformController()->EvaluatePosition(0).z, 7);

    Math::Matrix43f place = Math::Identity43;
    // The curve, named ?, carries 7, so a y of 3 can come from this matrix alone.
    place.row[3].y = 3;
    const auto model =
        LoadOld<AnimationStreamInfo>("ANIM", 1000, 1000, Values(5, 0, "crane", "", place), "?", 0);
    EXPECT_EQ(GetParameter(*model, "blueprint"), "crane");
    EXPECT_EQ(model->GetTransformController()->EvaluatePosition(0).y, 3);

    const auto effect =
        LoadOld<EffectStreamInfo>("EFCT", 1001, 1000, Values("smoke", 5, 9, "a"), "Translate", 0);
    EXPECT_EQ(GetParameter(*effect, "fxname"), "smoke");
    EXPECT_EQ(effect->GetTransformController()->EvaluatePosition(0).x, 7);

    const auto locator = LoadOld<LocatorStreamInfo>("LCAT", 1000, 1000, Values(5, "gate"), "Translate", 1);
    EXPECT_EQ(locator->GetTransformController()->EvaluatePosition(0).y, 7);

    const auto light = LoadOld<LightStreamInfo>("LGHT", 1000, 1000, Values(5, "lamp"), "Attenuation", 1);
    EXPECT_EQ(light->GetInfo().GetSlot<FloatController>(LightStreamInfo::AttenuationEnd)->Evaluate(0), 7);

    const auto post = LoadOld<PostProcessStreamInfo>("POST", 1000, 1000, Values(5), "Sepia", 0);
    // The file's curve says 7, but the slot is expected to give no more than 1.
    EXPECT_EQ(post->GetInfo().GetSlot<FloatController>(0)->Evaluate(0), 1);

    const auto first = LoadOld<SoundStreamInfo>("SOND", 1000, 1000, Values(5, "a"), "Volume", 0);
    EXPECT_EQ(GetParameter(*first, "groupname"), "Default group");
    const auto last =
        LoadOld<SoundStreamInfo>("SOND", 1002, 1002, Values(5, "a", "NIS", 1.5f, 2.f), "Volume", 0);
    // The two texts 1.5 and 2 side by side, not a number.
    EXPECT_EQ(GetParameter(*last, "fadein") + GetParameter(*last, "fadeout"), "1.52");
    EXPECT_EQ(last->GetInfo().GetSlot(SoundStreamInfo::Volume)->GetChannel()->GetKeyCount(), 1u);

    // LoadOld itself checks the id; beyond that, a curve of an unknown name must not stop the
    // load.
    LoadOld<SimTriggerStreamInfo>("SIMT", 1000, 1000, Values(5), "?", 0);
}

TEST(StreamFiles, AMutatedFileIsReadOrRefused)
{
    const Fault::TestLog log;
    Stage stage;
    stage.Add<ActorStreamInfo>();
    stage.Add<AnimationStreamInfo>();
    // An atmosphere starts without channels, so one is created to have a controller in the file.
    stage.Add<AtmosphereStreamInfo>().CreateController(AtmosphereStreamInfo::SunlightColour, 0);
    stage.Add<EffectStreamInfo>();
    stage.Add<LightStreamInfo>();
    stage.Add<LocatorStreamInfo>();
    stage.Add<MovieStreamInfo>();
    stage.Add<PostProcessStreamInfo>();
    stage.Add<SimTriggerStreamInfo>();
    stage.Add<SoundStreamInfo>();
    const std::vector<uint8_t> whole = stage.Encode();
    // The unharmed bytes must decode first, one group for each kind added, or the refusals below
    // would prove nothing.
    ASSERT_EQ(stage.Decode(whole)->GetKindGroups().size(), 10u);

    int refused = 0;
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(2000); ++round)
    {
        const std::vector<uint8_t> bytes = mutator.Mutate(whole);
        try
        {
            // The result is dropped, since reading without trouble is as good as being refused. An
            // exception of another type is not caught and fails the test.
            stage.Decode(bytes);
        }
        catch (const fs::StreamException&)
        {
            ++refused;
        }
    }
    EXPECT_GT(refused, 0);
}
}
