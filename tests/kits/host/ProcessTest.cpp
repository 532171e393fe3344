/*
 * Starts real programs and exchanges messages over pipes whose two ends both live in this process.
 * For System::Execute, a small shell script notes its folder and arguments in a file, which
 * GetOutput waits for and reads. Process is tested with a shell that runs until the test lets it
 * go. The pipe tests point XDG_RUNTIME_DIR at the test's folder, where the sockets are made; a
 * server has to listen before a client can connect.
 */
#include "kits/host/Process.h"
#include "kits/fault/TestLog.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/System.h"
#include "kits/host/TestHost.h"
#include "kits/host/Time.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

using namespace Plat;

/// Within a minute: other programs may take their time on a busy machine.
template<class Condition> static bool ComesTrue(Condition condition)
{
    // 12000 tries with 5 ms between them make up the minute. The condition is tested before the
    // first sleep, so one that already holds costs no time.
    for (int i = 0; i < 12'000; ++i)
    {
        if (condition())
        {
            return true;
        }
        Time::GetClock().Sleep(5);
    }
    return false;
}

class Programs : public testing::Test
{
protected:
    void SetUp() override
    {
        ResetForTest();
        mFolder = Fault::ToNarrow(File::GetPathUserStorage());
    }

    /// A program that writes its folder and its arguments, one a line, into a file.
    std::string MakeProgram(const std::string& path)
    {
        // The script writes out.tmp and then renames it, so "out" never exists half written;
        // GetOutput waits for nothing but its existence. Quoting "$@" keeps arguments with blanks
        // whole.
        std::ofstream(path) << "#!/bin/sh\n{ pwd; for a in \"$@\"; do echo \"$a\"; done; } > " << mFolder
                            << "out.tmp\nmv " << mFolder << "out.tmp " << mFolder << "out\n";
        chmod(path.c_str(), 0700);
        return path;
    }

    std::string GetOutput()
    {
        EXPECT_TRUE(ComesTrue([this] { return std::filesystem::exists(mFolder + "out"); }));
        std::ostringstream text;
        text << std::ifstream(mFolder + "out").rdbuf();
        // Removed so that the next call waits for a new result instead of finding this one.
        std::filesystem::remove(mFolder + "out");
        // Drops the first line, the folder, and leaves the arguments.
        return text.str().substr(text.str().find('\n') + 1);
    }

    std::string mFolder;
};

TEST_F(Programs, GetAddressesWhole)
{
    SetOpenerForTest(MakeProgram(mFolder + "opener").c_str());
    // The address has to arrive as a single argument with nothing in it evaluated, as it would be
    // if a shell saw it.
    EXPECT_TRUE(System::Execute("https://x/;reboot \"$(id)\""));
    EXPECT_EQ(GetOutput(), "https://x/;reboot \"$(id)\"\n");
    EXPECT_TRUE(System::Execute("www.example.org"));
    EXPECT_EQ(GetOutput(), "https://www.example.org\n");

    Fault::TestLog quiet;
    for (const char* refused :
         {"file:///etc/passwd", "xterm", "", "-https://x", "javascript:http://", "http://a\nb"})
    {
        EXPECT_FALSE(System::Execute(refused)) << refused;
    }
}

TEST_F(Programs, StartWithParametersAndFolder)
{
    const std::string program = MakeProgram(mFolder + "Tool");
    // "tool" finds "Tool". Quotes hold two words together, a run of blanks separates only once,
    // and $HOME stays as written because no shell is involved.
    EXPECT_TRUE(System::Execute(mFolder + "tool", "-a \"two words\"  $HOME", mFolder));
    EXPECT_EQ(GetOutput(), "-a\ntwo words\n$HOME\n");

    EXPECT_FALSE(System::Execute("sh", "-c true", "")) << "only programs beside ours go without a folder";
    EXPECT_FALSE(System::Execute(program, "", mFolder + "nowhere"));
}

TEST_F(Programs, AreWatchedWhileTheyRun)
{
    Process process;
    EXPECT_FALSE(process.WasStarted());
    EXPECT_FALSE(process.Start(Fault::ToWide(mFolder) + u"absent", {}));
    EXPECT_FALSE(process.WasStarted());

    const std::string end = mFolder + "end";
    // With -c, the shell takes the argument after the script as $0, here the path to wait for. The
    // program cannot end before the test creates that file, so the check of IsRunning does not
    // depend on timing.
    ASSERT_TRUE(process.Start(u"/bin/sh",
                              {u"-c", u"while [ ! -e \"$0\" ]; do sleep 0.01; done", Fault::ToWide(end)}));
    EXPECT_TRUE(process.IsRunning());
    std::ofstream{end};
    EXPECT_TRUE(ComesTrue([&] { return !process.IsRunning(); }));
    // Stays true after the end; only IsRunning changes.
    EXPECT_TRUE(process.WasStarted());
}

class Pipes : public Programs
{
protected:
    void SetUp() override
    {
        // Comes first because it sets mFolder, which the next line needs.
        Programs::SetUp();
        setenv("XDG_RUNTIME_DIR", mFolder.c_str(), 1);
    }
    void TearDown() override { unsetenv("XDG_RUNTIME_DIR"); }

    // Written as a Windows pipe name; the last part, testPipe, becomes the name of the socket
    // file.
    static constexpr const char16_t* kName = u"\\\\.\\pipe\\testPipe";
};

TEST_F(Pipes, KeepMessagesApart)
{
    MessagePipe client, server;
    EXPECT_FALSE(client.Connect(kName));
    MessagePipeServer listener;
    ASSERT_TRUE(listener.Listen(kName));
    // Accept does not wait: with no client there it returns false at once.
    EXPECT_FALSE(listener.Accept(server));

    ASSERT_TRUE(client.Connect(kName));
    ASSERT_TRUE(listener.Accept(server));
    EXPECT_TRUE(client.Send(u"all getstatus"));
    // An empty message is still a message and has to be received as Got, not as Nothing.
    EXPECT_TRUE(client.Send(u""));
    EXPECT_TRUE(client.Send(std::u16string(5000, u'x')));

    std::u16string text;
    EXPECT_EQ(server.Receive(text), MessagePipe::Got);
    EXPECT_EQ(text, u"all getstatus");
    EXPECT_EQ(server.Receive(text), MessagePipe::Got);
    EXPECT_EQ(text, u"");
    EXPECT_EQ(server.Receive(text), MessagePipe::Got);
    // The other 904 characters are dropped, not kept for the next call, which finds Nothing.
    EXPECT_EQ(text.size(), 4096u) << "cut off";
    EXPECT_EQ(server.Receive(text), MessagePipe::Nothing);

    // Assigning an empty pipe closes the client's end. The server notices at its next Receive and
    // closes its own end too.
    client = MessagePipe();
    EXPECT_EQ(server.Receive(text), MessagePipe::Broken);
    EXPECT_FALSE(server.IsOpen());
    EXPECT_FALSE(server.Send(u"anyone?"));
    EXPECT_FALSE(MessagePipeServer().Listen(kName)) << "one server a name";
}

TEST_F(Pipes, TakeOverFromACrashedServerButNotInAnOpenFolder)
{
    std::filesystem::create_directory(mFolder + "halvorn");
    chmod((mFolder + "halvorn").c_str(), 0700);
    const std::string path = mFolder + "halvorn/testPipe";
    sockaddr_un address{AF_UNIX, {}};
    path.copy(address.sun_path, sizeof address.sun_path - 1);
    const int crashed = socket(AF_UNIX, SOCK_SEQPACKET, 0);
    ASSERT_EQ(bind(crashed, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    // Closing a socket leaves its file on disk, just as a crash would. Listen has to get past that
    // leftover, although it refused a name whose server was still listening.
    close(crashed);
    EXPECT_TRUE(MessagePipeServer().Listen(kName));

    // Now other users can enter the folder, and Listen has to refuse it.
    chmod((mFolder + "halvorn").c_str(), 0755);
    EXPECT_FALSE(MessagePipeServer().Listen(kName));
}
