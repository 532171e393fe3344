/*
 * Tests the crash reporter by letting child processes fail and looking at what they leave behind.
 * StatusOf forks, sends the reports to a folder named after the test process and runs the given
 * code, while the parent waits and then reads the exit status and report.txt. The tests expect 246
 * from a child that crashed or met a fatal error. ReportFolder takes the first report it meets, so
 * a test that fails children in turn clears the folder in between.
 */
#include "kits/fault/Crash.h"

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

#include <sys/wait.h>
#include <unistd.h>

#include <gtest/gtest.h>

#include "kits/fault/Fault.h"

namespace fs = std::filesystem;

namespace
{

// A file that cannot be opened reads as an empty string, so a missing report fails the search for
// its text instead of throwing.
std::string ReadFile(const fs::path& path)
{
    std::ifstream file(path);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

void ReadForeignMemory(void*)
{
    // 64 is the 0x40 that LeavesAReport looks for in the report.
    volatile uintptr_t address = 64; // the compiler must not see what is wrong with it
    (void)*reinterpret_cast<volatile int*>(address);
}

// The addition after the call and the volatile array keep each frame on the stack. At 512 bytes or
// more a call, 8 MB are gone within 16384 calls, long before depth could overflow.
int UseUpTheStack(int depth)
{
    volatile char room[512] = {};
    room[depth & 511] = 1;
    return depth < 0 ? 0 : UseUpTheStack(depth + 1) + room[depth & 511];
}

/// Runs code in a child process whose reports go to a folder of their own.
class Crash : public testing::Test
{
protected:
    Crash() : mFolder(fs::temp_directory_path() / ("crash-test-" + std::to_string(getpid()))) {}
    ~Crash() override { fs::remove_all(mFolder); }

    /// The exit status of the child, or the negative signal that killed it.
    template<class F> int StatusOf(F&& code)
    {
        // The child must leave by _exit. If it returned, it would go on with the test run as a
        // second process, and its fixture would delete the folder the parent is about to read.
        const pid_t child = fork();
        if (child == 0)
        {
            dbSetStderr(false);
            dbCrashSetFolder((mFolder / "user" / "crash").string());
            code();
            _exit(0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        // An exit with 246 gives 246, a death by SIGSEGV, signal 11, gives -11.
        return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }

    /// The same for a function under guard, as the program runs its main part.
    int StatusOfGuarded(void (*function)(void*))
    {
        return StatusOf([&] {
            if (!dbCrash::CallFunctionSafe(function, nullptr))
            {
                _exit(246);
            }
        });
    }

    // Empty when the crash folder does not exist, which is how a test sees that nothing was
    // reported.
    fs::path ReportFolder() const
    {
        const fs::path folder = mFolder / "user" / "crash";
        return fs::exists(folder) ? fs::directory_iterator(folder)->path() : fs::path();
    }

    std::string ReportText() const { return ReadFile(ReportFolder() / "report.txt"); }

    fs::path mFolder;
};

}

TEST_F(Crash, LeavesAReport)
{
    // The lambda captures nothing, as the guard takes a plain function pointer.
    const int status = StatusOfGuarded([](void*) {
        dbCrashSetVersion("1.2.3");
        dbTimeStampedTracefAux("the last thing that worked");
        ReadForeignMemory(nullptr);
    });
    EXPECT_EQ(status, 246);
    const std::string report = ReportText();
    for (const char* part :
         {"1.2.3", "SIGSEGV at address 0000000000000040", "test_kit_fault", "the last thing that worked"})
    {
        EXPECT_NE(report.find(part), std::string::npos) << part;
    }
    EXPECT_EQ(fs::status(ReportFolder()).permissions(), fs::perms::owner_all);
}

TEST_F(Crash, SurvivesStackOverflowAndAbort)
{
    // With the thread's stack used up, a signal handler can run only on a stack of its own.
    EXPECT_EQ(StatusOfGuarded([](void*) { UseUpTheStack(0); }), 246);
    EXPECT_NE(ReportText().find("SIGSEGV"), std::string::npos);
    fs::remove_all(mFolder);
    EXPECT_EQ(StatusOfGuarded([](void*) { std::abort(); }), 246);
    EXPECT_NE(ReportText().find("SIGABRT"), std::string::npos);
}

TEST_F(Crash, ReportsAnUncaughtException)
{
    EXPECT_EQ(StatusOfGuarded([](void*) { throw std::runtime_error("out of luck"); }), 246);
    EXPECT_NE(ReportText().find("Uncaught exception: out of luck"), std::string::npos);
}

TEST_F(Crash, OnAnotherThreadEndsTheProcess)
{
    // The guard is entered on the child's first thread, while the fault happens on a new one that
    // has none.
    EXPECT_EQ(StatusOfGuarded([](void*) { std::thread(ReadForeignMemory, nullptr).join(); }), 246);
    EXPECT_NE(ReportText().find("without a guard"), std::string::npos);
}

TEST_F(Crash, ReportHoldsFilesAndCallbacks)
{
    fs::create_directories(mFolder);
    std::ofstream(mFolder / "save.txt") << "a saved game";
    const int status = StatusOf([&] {
        dbCrashAddCrashFile((mFolder / "save.txt").string());
        // Neither a file that does not exist nor an unknown number may spoil the report.
        dbCrashAddCrashFile((mFolder / "missing.txt").string());
        dbCrashRemoveCrashFile(999);
        // The numbers set the order in the report, not the order of the calls: 1, 1.5, 2. The
        // callback at 1.5 crashes, and the one at 2 must still have its say.
        dbCrashCallbackAdd(2, [] { return std::string("second"); });
        dbCrashCallbackAdd(1, [] { return std::string("first"); });
        dbCrashCallbackAdd(1.5f, [] { return ReadForeignMemory(nullptr), std::string("never"); });
        dbCrashCallbackRmv(dbCrashCallbackAdd(0, [] { return std::string("removed"); }));
        // Status 7 proves that the call came back with true, even though a callback crashed on the
        // way.
        _exit(dbCrashRunBugReport("Load Error") ? 7 : 8);
    });
    EXPECT_EQ(status, 7);
    EXPECT_EQ(ReadFile(ReportFolder() / "save.txt"), "a saved game");
    const std::string report = ReportText();
    EXPECT_NE(report.find("Load Error"), std::string::npos);
    EXPECT_NE(report.find("\nfirst\n\n(this part of the report failed)\n\nsecond\n"), std::string::npos)
        << report;
    EXPECT_EQ(report.find("removed"), std::string::npos);
}

TEST_F(Crash, FatalErrorEndsTheProgramWithAReport)
{
    const auto fail = [&] {
        dbSetFatalPresenter([](std::string_view text) { EXPECT_EQ(text, "no map 5"); });
        dbFatal("Map.cpp", 10, "no map %d", 5);
    };
    EXPECT_EQ(StatusOf(fail), 246);
    EXPECT_NE(ReportText().find("FATAL: no map 5 (Map.cpp:10)"), std::string::npos);
    // Without this the report of the first child would still be found below, where none is
    // expected.
    fs::remove_all(mFolder);
    const int status = StatusOf([&] {
        dbCrashDisable();
        fail();
    });
    EXPECT_EQ(status, 246);
    EXPECT_TRUE(ReportFolder().empty());
}

TEST_F(Crash, FatalErrorAfterMainEndsCleanly)
{
    const int status = StatusOf([] {
        // Built when control passes here and destroyed by std::exit, so the fatal error strikes
        // during the shutdown. _exit would skip the destructor.
        static struct Late
        {
            ~Late() { dbFatalfAux("too late"); }
        } late;
        std::exit(0);
    });
    EXPECT_EQ(status, 246);
    EXPECT_NE(ReportText().find("FATAL: too late"), std::string::npos);
}

TEST_F(Crash, GuardLeavesOrdinaryCallsAlone)
{
    int value = 1;
    EXPECT_TRUE(dbCrash::CallFunctionSafe([](void* user) { *static_cast<int*>(user) = 2; }, &value));
    EXPECT_EQ(value, 2);
}
