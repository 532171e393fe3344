/*
 * Checks the life of the application from Init to Shutdown: how far a frame moves the game, how a
 * run ends and starts again, and what is kept in files between two runs. The tests look at what
 * the menus were told and at the codes that the application returns. Init comes before StartRun
 * and StopRun before the next StartRun; Start is the short way for tests that don't need the steps
 * one by one. The sound test stands apart and only compares a table of machines with the settings
 * chosen for them.
 */
#include "RunningApp.h"

#include "app/SoundStart.h"
#include "app/config/AppConfigFiles.h"
#include "app/console/AppLogFiles.h"
#include "kits/core/SystemConfig.h"

#include <gtest/gtest.h>

#include <fstream>

TEST(GameApp, NoFrameMovesTheGameFurtherThanAFifthOfASecond)
{
    RunningApp run;
    ASSERT_TRUE(run.Start());
    EXPECT_EQ(run.frontEnd.startTypes, std::vector<int>{FrontEnd::ProgramStart});

    EXPECT_TRUE(run.RunFrame(0.05));
    EXPECT_FLOAT_EQ(run.frontEnd.seconds, 0.05f);
    run.RunFrame(0.5);
    EXPECT_FLOAT_EQ(run.frontEnd.seconds, 0.2f);

    // A fixed rate replaces the measured time, so half a second counts as 1/30. A negative rate
    // turns this off, and the 0.1 below passes unchanged.
    run.app->SetFixedFrameRate(30);
    run.RunFrame(0.5);
    EXPECT_FLOAT_EQ(run.frontEnd.seconds, 1 / 30.0f);
    run.app->SetFixedFrameRate(-5);
    run.RunFrame(0.1);
    EXPECT_FLOAT_EQ(run.frontEnd.seconds, 0.1f);
}

TEST(GameApp, ARestartEndsTheRunAndTellsTheMenusWhy)
{
    const struct
    {
        int mode;
        FrontEnd::StartType startType;
    } cases[] = {{0, FrontEnd::ProgramStart},
                 {1, FrontEnd::DeviceChanged},
                 {2, FrontEnd::SettingsChanged},
                 {3, FrontEnd::ModChanged}};
    RunningApp run;
    ASSERT_TRUE(run.Start());
    for (const auto& test : cases)
    {
        // The request makes RunFrame return false and has to outlast StopRun, since it is asked
        // for afterwards. It is cleared before StartRun, or the new run would end at its first
        // frame too.
        run.app->RequestRestart(test.mode);
        EXPECT_FALSE(run.RunFrame());
        run.app->StopRun();
        ASSERT_TRUE(run.app->IsRestartRequested());
        run.app->ClearRestart();
        ASSERT_EQ(run.app->StartRun(), 0);
        EXPECT_EQ(run.frontEnd.startTypes.back(), test.startType);
        EXPECT_TRUE(run.RunFrame());
    }
    run.app->RequestRestart(1);
    run.app->Quit(7); // the end wins
    EXPECT_FALSE(run.RunFrame());
    EXPECT_FALSE(run.app->IsRestartRequested());
}

TEST(GameApp, MenusThatDoNotStartEndItWithThree)
{
    RunningApp run;
    run.frontEnd.isStarting = false;
    ASSERT_EQ(run.app->Init(), 0);
    EXPECT_EQ(run.app->StartRun(), GameApp::FrontEndFailed);
    // A start that fails has to take back what it loaded by then. Shutdown afterwards still
    // returns the code of the failure.
    EXPECT_EQ(GameAppData::Get()->loadDevicesInit.GetState(), InitList::Manager::Empty);
    EXPECT_EQ(run.app->Shutdown(), GameApp::FrontEndFailed);
    EXPECT_EQ(AppConfigFiles::Get(), nullptr);
}

TEST(GameApp, AltF4AsksTheMenus)
{
    RunningApp run;
    ASSERT_TRUE(run.Start());
    // Alt is pressed without a release, so it is still held when F4 arrives.
    run.SendKey(Plat::InputEvent::Press, Plat::Key_Alt);
    run.Press(Plat::Key_F4);
    EXPECT_FALSE(run.RunFrame());
}

TEST(GameApp, SettingsOutliveTheProgramAndItsUserMayMoveHisFolder)
{
    RunningApp run;
    const std::string home = Fault::ToNarrow(Plat::File::GetPathUserStorage());
    // The file has to be there before Init, which reads from it where the user's folder is.
    std::ofstream(home + "userDir.ini") << "userdir = " << home << "elsewhere\n";
    ASSERT_EQ(run.app->Init(), 0);
    SystemConfig::SetSetting(Dictionary::Instance().GetKey("MusicVolume"), 12);
    AppConfigFiles::Get()->user.SetInt("sound_enabled", 0);
    run.app->Shutdown();
    EXPECT_TRUE(std::filesystem::exists(home + "elsewhere/Local.ini"));
    EXPECT_FALSE(std::filesystem::exists(home + "Local.ini"));

    // The second Init plays the part of the next program start, so both values have to come back
    // from the files in the moved folder.
    ASSERT_EQ(run.app->Init(), 0);
    EXPECT_EQ(SystemConfig::GetSetting("MusicVolume"), 12u);
    int32_t isEnabled = 1;
    EXPECT_TRUE(AppConfigFiles::Get()->user.GetInt("sound_enabled", isEnabled));
    EXPECT_EQ(isEnabled, 0);
    run.app->Shutdown();
}

TEST(GameApp, DevelopersFindWarningsInFiles)
{
    for (const bool isDeveloper : {false, true})
    {
        RunningApp run;
        if (isDeveloper)
        {
            // The option has to be set before Start, when the log files are set up.
            Plat::Options::Set("dev");
        }
        ASSERT_TRUE(run.Start());
        for (int i = 0; i < 40; ++i)
        {
            dbWarningfAux(dbChannel("PBGM"), "design %d", i);
        }
        dbWarningfAux(dbChannel("PHYW"), "one\ntwo");
        const AppLogFiles& logs = *AppLogFiles::Get();
        EXPECT_EQ(logs.GetPhysicsWarningCount(), isDeveloper ? 2 : 0);
        // Of the 40 messages the first 31 are kept in memory, numbers 0 to 30, while the file goes
        // on to "design 39".
        EXPECT_EQ(logs.GetDesignMessageCount(), isDeveloper ? 31 : 0);
        EXPECT_EQ(logs.GetDesignMessage(30), isDeveloper ? "design 30" : "");

        const std::string folder = Fault::ToNarrow(Plat::File::GetPathUserStorage()) + "LogFiles/";
        std::ifstream file(folder + "DesignMessages.txt");
        const std::string text{std::istreambuf_iterator<char>(file), {}};
        EXPECT_EQ(text.find("\ndesign 39\n") != text.npos, isDeveloper) << text;
        EXPECT_EQ(std::filesystem::exists(folder + "PhysicsMessages.txt"), isDeveloper);
    }
}

TEST(Sound, FitsTheMachine)
{
    // More memory brings more voices, then a higher rate and reverb. The last row shows that 2048
    // doesn't help when the second number is 1: the rate stays low and there is no reverb.
    const struct
    {
        SoundSettings::Machine machine;
        int voices, rate, reverbChannels;
    } cases[] = {{{500, 4}, 32, 22050, 0},
                 {{768, 4}, 64, 22050, 1},
                 {{1024, 4}, 64, 44100, 2},
                 {{8000, 4}, 128, 44100, 2},
                 {{2048, 1}, 64, 22050, 0}};
    for (const auto& test : cases)
    {
        const SoundSettings::Choice choice = SoundSettings::Choose(test.machine);
        EXPECT_EQ(choice.voices, test.voices) << test.machine.memoryMB;
        EXPECT_EQ(choice.rate, test.rate) << test.machine.memoryMB;
        EXPECT_EQ(choice.reverbChannels, test.reverbChannels) << test.machine.memoryMB;
    }
}

TEST(GameApp, TellsTheHudWhichKeysItsCommandsHave)
{
    RunningApp run;
    ASSERT_TRUE(run.Start());
    constexpr int menu = 0, unknown = 1000;
    const AppServices::KeyCombinations* keys = AppServices::Get().FindKeyBindings(menu);
    ASSERT_TRUE(keys);
    EXPECT_EQ(*keys, AppServices::KeyCombinations{{Plat::Key_Escape}});
    // A command that isn't known gives a null pointer, which callers have to check before they use
    // it.
    EXPECT_FALSE(AppServices::Get().FindKeyBindings(unknown));
}
