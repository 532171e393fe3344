/*
 * Starts the real program as a child process and judges it by its output, its exit code and the
 * files that it leaves for the user. Most tests wait for the line that announces the front end,
 * send a signal and then look at the result. Starts of the same ProgramRun share their user files,
 * which is how the tests see what is kept from one run to the next. Settings in the environment
 * must be made before a start, because the child inherits them.
 */
#include "tests/support/ProgramRun.h"

#include <gtest/gtest.h>

namespace
{
// With multiple_instances these runs get along with other copies of the program; the test of the
// second instance leaves it out on purpose.
const std::vector<std::string> headless = {"noappwindow",        "nulldevice", "nosound",    "forceactive",
                                           "multiple_instances", "fastload",   "pressanykey"};

/// A display of its own for the programs that are started meanwhile.
class Display
{
public:
    // Xvfb picks a free display itself and writes its number to the pipe. Reading "42" and a line
    // end makes the name ":42". The read also serves as the wait, since the number comes when the
    // server is ready.
    explicit Display(const char* size)
    {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        mServer = fork();
        if (mServer == 0)
        {
            const std::string end = std::to_string(ends[1]);
            execlp("Xvfb", "Xvfb", "-displayfd", end.c_str(), "-screen", "0", size, "-nolisten", "tcp",
                   nullptr);
            // Reached only if Xvfb can't be run. The child must not return into the tests or run
            // the exit handlers it shares with the parent.
            _exit(127);
        }
        // As long as this end is open here, the read below would never see the end of the pipe and
        // would hang if Xvfb died without a word.
        close(ends[1]);
        std::string name = ":";
        for (char c = 0; read(ends[0], &c, 1) == 1 && c != '\n';)
        {
            name += c;
        }
        close(ends[0]);
        EXPECT_NE(name, ":") << "Xvfb does not start";
        setenv("DISPLAY", name.c_str(), 1);
    }
    ~Display()
    {
        unsetenv("DISPLAY");
        kill(mServer, SIGTERM);
        // Collects the ended child, which would otherwise stay behind as a zombie.
        waitpid(mServer, nullptr, 0);
    }

private:
    pid_t mServer;
};

std::vector<std::string> With(std::vector<std::string> options, const std::vector<std::string>& more)
{
    options.insert(options.end(), more.begin(), more.end());
    return options;
}
}

TEST(Program, RunsWithoutDisplayUntilItIsAskedToEnd)
{
    ProgramRun program;
    program.Start(headless);
    ASSERT_TRUE(program.WaitFor("GAME -- Beginning FE")) << program.GetOutput();
    EXPECT_EQ(program.End(SIGTERM), 0) << program.GetOutput();
    EXPECT_TRUE(program.HasUserFile("Local.ini"));
    EXPECT_TRUE(program.HasUserFile("configuration.lua"));
}

TEST(Program, TellsWhyItCouldNotStartByItsExitCode)
{
    const struct
    {
        const char* missing; // file
        std::vector<std::string> options;
        int exitCode;
        const char* line;
    } cases[] = {
        {"Locale.ini", {}, 1, "Failed to load 'Locale.ini'"},
        {"Data/Ime.lua", {}, 2, "Unable to load Data:Ime.lua"},
        {"Data/Shaders", {}, 2, "Failed to initialize drawkit"},
        {"", {"-mod", "Nothing"}, 2, "Failed to initialize mod Nothing."},
    };
    for (const auto& test : cases)
    {
        ProgramRun program;
        // An empty name means that nothing is taken away and the options alone cause the failure.
        if (*test.missing)
        {
            std::filesystem::remove(program.GetPath(test.missing));
        }
        program.Start(With(headless, test.options));
        EXPECT_EQ(program.End(), test.exitCode) << test.line;
        EXPECT_NE(program.GetOutput().find(test.line), std::string::npos) << program.GetOutput();
        EXPECT_EQ(program.GetOutput().find("Beginning FE"), std::string::npos);
    }
}

TEST(Program, ACrashEndsItWithAReport)
{
    ProgramRun program;
    program.Start(headless);
    ASSERT_TRUE(program.WaitFor("GAME -- Beginning FE")) << program.GetOutput();
    // The program exits with a code of its own instead of dying by the signal, so it had the
    // chance to write the report.
    EXPECT_EQ(program.End(SIGSEGV), 246);
    // Must hold before the next line, as a directory_iterator throws on a folder that does not
    // exist.
    ASSERT_TRUE(program.HasUserFile("crash"));
    const std::filesystem::path report = *std::filesystem::directory_iterator(program.GetUserPath("crash"));
    EXPECT_TRUE(std::filesystem::exists(report / "report.txt"));
    EXPECT_TRUE(std::filesystem::exists(report / "Halvorn.log") || program.HasUserFile("Halvorn.log"));
}

TEST(Program, DrawsIntoAWindowThatNobodySees)
{
    ProgramRun program;
    program.Start({"nosound", "multiple_instances"});
    ASSERT_TRUE(program.WaitFor("GAME -- Beginning FE")) << program.GetOutput();
    EXPECT_EQ(program.End(SIGTERM), 0) << program.GetOutput();
    EXPECT_NE(program.GetOutput().find("quality chosen for"), std::string::npos) << program.GetOutput();

    program.Start({"nosound", "multiple_instances"}); // what was chosen is kept
    ASSERT_TRUE(program.WaitFor("GAME -- Beginning FE"));
    EXPECT_EQ(program.End(SIGTERM), 0);
    EXPECT_EQ(program.GetOutput().find("quality chosen for"), std::string::npos);
}

TEST(Program, StartsOnASmallerScreenThanTheLast)
{
    // Declared before the program, so that the display goes after it.
    const Display display("1280x720x24");
    ProgramRun program;
    std::filesystem::create_directories(program.GetUserPath(""));
    std::ofstream(program.GetUserPath("Local.ini")) << "screendevice = OpenGL Rendering Device\n";
    std::ofstream(program.GetUserPath("configuration.lua"))
        << "width = 1920 height = 1080 AntiAliasing = 0 ScreenGamma = 3 ShaderQuality = 0\n";
    program.Start({"nosound", "multiple_instances"});
    ASSERT_TRUE(program.WaitFor("GAME -- Beginning FE")) << program.GetOutput();
    EXPECT_NE(program.GetOutput().find("Resolution set to 1280x720 (fullscreen)"), std::string::npos);
    EXPECT_EQ(program.End(SIGTERM), 0);
    // The program falls back to the screen's 1280x720 for this run only. The saved width stays
    // 1920.
    EXPECT_NE(program.ReadUserFile("configuration.lua").find("width = 1920"), std::string::npos)
        << "for the larger one";
}

TEST(Program, ASignalClosesTheMessageThatItShows)
{
    const Display display("1024x768x24");
    ProgramRun program;
    // The same damage as in the table of exit codes above, but with a window there is a message to
    // show first. That is why the signal still yields exit code 2.
    std::filesystem::remove(program.GetPath("Data/Shaders"));
    program.Start({"nosound", "multiple_instances", "window"});
    ASSERT_TRUE(program.WaitFor("MESSAGE -- ")) << program.GetOutput();
    std::this_thread::sleep_for(std::chrono::seconds(1));
    EXPECT_TRUE(program.IsRunning()) << "nobody has read it";
    EXPECT_EQ(program.End(SIGTERM), 2);
}

TEST(Program, DoesNotDrawForNobodyWhenItsDisplayCannotBeReached)
{
    setenv("DISPLAY", ":98765", 1);
    ProgramRun program;
    program.Start({"nosound", "multiple_instances"});
    EXPECT_EQ(program.End(), 24);
    EXPECT_NE(program.GetOutput().find("can't be reached"), std::string::npos) << program.GetOutput();
    unsetenv("DISPLAY");
}

TEST(Program, TheFirstStartWithSoundChoosesItsSettings)
{
    // Lets OpenAL Soft play into nothing, so the test needs no sound card.
    setenv("ALSOFT_DRIVERS", "null", 1);
    ProgramRun program;
    std::vector<std::string> options = headless;
    for (const char* saved : {"", "SoundConfig = 7\n"})
    {
        program.Start(options);
        ASSERT_TRUE(program.WaitFor("GAME -- Beginning FE")) << program.GetOutput();
        EXPECT_EQ(program.End(SIGTERM), 0);
        EXPECT_NE(program.ReadUserFile("configuration.lua").find(saved), std::string::npos);
        // Dropped only after the first round. So the second start is the first with sound, and it
        // must add its choice to a configuration that already exists.
        std::erase(options, "nosound");
    }
}

TEST(Program, ASecondOneGivesWay)
{
    // No other game of this machine must disturb the test: the lock lies in this folder.
    ProgramRun first, second;
    setenv("XDG_RUNTIME_DIR", first.GetPath("").c_str(), 1);
    const std::vector<std::string> alone = {"noappwindow", "nulldevice", "nosound", "forceactive"};
    first.Start(alone);
    ASSERT_TRUE(first.WaitFor("GAME -- Beginning FE")) << first.GetOutput();
    second.Start(alone);
    // It ends by itself, without a signal, while the first one is still running.
    EXPECT_EQ(second.End(), 2);
    EXPECT_NE(second.GetOutput().find("Duplicate instance"), std::string::npos);
    EXPECT_FALSE(second.HasUserFile("configuration.lua") || second.HasUserFile("Local.ini"))
        << "the first one's options would be gone";
    EXPECT_EQ(first.End(SIGTERM), 0);
    unsetenv("XDG_RUNTIME_DIR");
}

TEST(Program, ItsFilesAreWholeWheneverItIsKilled)
{
    ProgramRun program;
    // The kill comes 0 to 9 milliseconds after the request to end, to hit different moments of the
    // saving. Files of earlier rounds stay, so a later round can also catch a file being replaced.
    for (int milliseconds = 0; milliseconds < 10; ++milliseconds)
    {
        program.Start(headless);
        ASSERT_TRUE(program.WaitFor("GAME -- Beginning FE")) << program.GetOutput();
        program.Signal(SIGTERM); // it begins to save
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
        program.End(SIGKILL);
        // An early kill may leave no file at all, which is fine. One that exists must hold its
        // line, whether it is the old one or the new.
        if (program.HasUserFile("configuration.lua"))
        {
            EXPECT_NE(program.ReadUserFile("configuration.lua").find("StickySelection = 0\n"),
                      std::string::npos);
        }
        if (program.HasUserFile("Local.ini"))
        {
            EXPECT_NE(program.ReadUserFile("Local.ini").find("background = 6"), std::string::npos);
        }
    }
}
