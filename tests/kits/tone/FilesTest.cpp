/*
 * Plays sounds from good, missing, broken and randomly damaged files and counts the warnings they
 * cause. The tests write their files into the folder of the fixture, start the mixer and then
 * judge play by its result and by the log. The tests with damaged files mostly ask just that the
 * program gets through them, as a damaged file may still be a valid one. Sounds are asked for
 * without an extension, so files left over from an earlier step could be found in place of the
 * intended ones.
 */
#include "SoundTest.h"
#include "tests/support/Mutator.h"

using namespace tonekit;

/// libsndfile forgets a piece of memory with each broken ogg file.
extern "C" const char* __lsan_default_suppressions()
{
    // LeakSanitizer looks this function up by its C name. The text excuses leaks that have the
    // named function in their call stack.
    return "leak:vorbis_info_init";
}

/// Files from anywhere: found by any spelling, refused with one warning.
class SoundFiles : public SoundTest
{
protected:
    int GetWarnings() const { return mLog.Count(dbChannel("SND")); }
};

TEST_F(SoundFiles, NamesInEverySpelling)
{
    WriteTone("UI/Click.wav", 0.1);
    WriteTone("wav/Boom.wav", 0.3);
    // The script lies in Guns and the sound in wav, and their names differ in case as well. The
    // length of 0.3 seconds below proves that the right file was found.
    Write("Guns/Cannon.bsc", "files = { 'boom.wav' }");
    Start(Output::None);
    // Upper case, backslashes, the full path with its alias, and an extension that the file on
    // disk doesn't have.
    for (const char* name : {"ui/click", "UI\\CLICK", "data:Sound/ui\\click", "ui/click.bsc"})
    {
        EXPECT_TRUE(play(name)) << name;
    }
    ContainerRef cannon;
    ASSERT_TRUE(play("guns/cannon", cannon));
    EXPECT_NEAR(cannon->blueprint()->length(), 0.3, 0.001);
    EXPECT_EQ(GetWarnings(), 0);
}

TEST_F(SoundFiles, WhatIsMissingOrBrokenCostsOneWarning)
{
    WriteTone("good.wav", 0.1);
    Write("text.wav", "this is no sound");
    // Name and content of a script each, with one mistake apiece: a volume above 1, for example, a
    // far that isn't beyond near, or a curve whose second point lies before its first.
    const std::pair<const char*, const char*> broken[] = {
        {"lua", "files = {"},
        {"endless", "while true do end"},
        {"nofiles", "volume = 1"},
        {"nowhere", "files = {'nowhere.wav'}"},
        {"text", "files = {'text.wav'}"},
        {"number", "files = {3}"},
        {"volume", "files = {'good.wav'} volume = 1.5"},
        {"nan", "files = {'good.wav'} volume = 0/0"},
        {"pitch", "files = {'good.wav'} pitch = {0, 1}"},
        {"far", "files = {'good.wav'} near = 10 far = 10"},
        {"flag", "files = {'good.wav'} loop = 'yes'"},
        {"channel", "files = {'good.wav'} channels = {'Velocity'}"},
        {"steered", "files = {'good.wav'} channels = {{'Velocity', 'colour', {0,1}}}"},
        {"curve", "files = {'good.wav'} channels = {{'Velocity', 'pitch', {1,1, 0,1}}}"},
        {"odd", "files = {'good.wav'} channels = {{'Velocity', 'pitch', {1,1, 2}}}"},
    };
    for (const auto& [name, text] : broken)
    {
        Write(std::string("bad/") + name + ".bsc", text);
    }
    // Both sounds also go beside the scripts, so that good.wav is at hand there and a script fails
    // for its own mistake.
    std::filesystem::copy(mFolder + "/sound/text.wav", mFolder + "/sound/bad/text.wav");
    std::filesystem::copy(mFolder + "/sound/good.wav", mFolder + "/sound/bad/good.wav");
    Write("half.bsc", "files = {'good.wav', 'gone.wav'}");
    Start(Output::Memory);

    for (const auto& [name, text] : broken)
    {
        mLog.Clear();
        const std::string path = std::string("bad/") + name;
        ContainerRef sound;
        EXPECT_FALSE(play(path.c_str(), sound)) << text;
        EXPECT_FALSE(sound);
        // The message may come on the sound channel or on channel 0, so both are counted.
        EXPECT_GE(GetWarnings() + mLog.Count(0), 1) << text;
        const int warnings = GetWarnings();
        // The second attempt fails as well but adds no warning, otherwise a sound played in each
        // frame would flood the log.
        EXPECT_FALSE(play(path.c_str()));
        EXPECT_EQ(GetWarnings(), warnings) << text;
    }
    Write("odd.bsc", "files = {'good.wav'} pich = 2");
    EXPECT_TRUE(play("odd"));
    EXPECT_TRUE(mLog.Contains("odd.bsc: pich is unknown, is it 'pitch'?"));
    mLog.Clear();
    // All four calls run only because each returns false. Together they cost two warnings, not
    // four.
    EXPECT_FALSE(play("no/such/sound") || play("../../etc/passwd") || play("") || play(nullptr));
    EXPECT_EQ(GetWarnings(), 2);
    mLog.Clear();
    // One missing file out of two doesn't silence the sound, it only costs a warning.
    EXPECT_TRUE(play("half"));
    EXPECT_EQ(GetWarnings(), 1);
}

TEST_F(SoundFiles, MutatedFilesNeverHarm)
{
    WriteTone("good.wav", 0.2);
    WriteTone("good.ogg", 0.2);
    Write("good.bsc", "files = {'good.wav'} pitch = {0.9, 1.1} near = 5 far = 50 "
                      "channels = { {'Velocity', 'pitch', {0,0.8, 20,1.3}} }");
    Start(Output::Memory);
    Mutator mutator;
    for (const char* extension : {".wav", ".ogg", ".bsc"})
    {
        std::ifstream file(mFolder + "/sound/good" + extension, std::ios::binary);
        const std::string good{std::istreambuf_iterator<char>(file), {}};
        for (int i = 0; i < Mutator::Rounds(100); ++i)
        {
            // Odd rounds damage only the start of a sound file, where its header lies, and even
            // rounds any part of it.
            const std::string bad = extension == std::string(".bsc")
                                        ? mutator.MutateText(good)
                                        : mutator.Mutate(good, 0, i % 2 ? 200 : Mutator::End);
            const std::string name = "bad" + std::to_string(i);
            Write(name + extension, bad);
            // The result is left open, since some mutations do no damage.
            play(name.c_str());
            if (i % 10 == 0)
            {
                // Now and then time passes too, so that files which were accepted are also
                // rendered.
                Listen(0.1);
            }
        }
        // The next extension uses the names bad0, bad1 and so on again. The old files have to go,
        // and the mixer lets go of them first.
        shutdown();
        for (int i = 0; i < Mutator::Rounds(100); ++i)
        {
            std::filesystem::remove(mFolder + "/sound/bad" + std::to_string(i) + extension);
        }
        Start(Output::Memory);
    }
}

TEST_F(SoundFiles, MutatedVolumeGroupsAreReadAsFarAsTheyGo)
{
    WriteTone("click.wav", 0.1);
    Mutator mutator;
    for (int i = 0; i < Mutator::Rounds(100); ++i)
    {
        Write("groups.lua",
              mutator.MutateText("groups = { Music = {}, UI = {}, Ambient = 'Effects', Effects = {}, "
                                 "Speech = 'Effects', Radio = 'Speech' }"));
        tonekit::Setup groups;
        groups.voiceGroups = "data:sound";
        Mixer::Instance().SetOutputForTest(Output::Memory);
        // Damaged groups must not keep the sound system from starting. Start isn't used because
        // the setup needs its own voiceGroups.
        ASSERT_TRUE(init(groups));
        VolumeManager().set("menu", "Speech", 0.5f, 0, i % 2);
        play("click");
        Listen(0.02);
        // Radio is below Speech and Speech below Effects, the longest chain in the text. Wherever
        // a mutation cuts it, the volume must come out as no more than 1.
        EXPECT_LE(VolumeManager().effective("Radio"), 1);
        shutdown();
    }
}
