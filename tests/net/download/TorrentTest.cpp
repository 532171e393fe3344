/*
 * Tests torrent downloads from both ends of the message pipe between the game and the download
 * program. In one fixture the test itself accepts the pipe, reads the commands the game sends and
 * answers with chosen text. In the other a real downloader runs beside the game and fetches from a
 * scripted server. Results come back through the base fixture, as outcomes, received bytes and
 * reported variables. The listening end has to be open before the network starts.
 */
#include "DownloadFixture.h"

#include "kits/fault/Utf.h"
#include "kits/host/Process.h"
#include "tests/support/Mutator.h"
#include "tools/downloader/Downloader.h"

namespace
{
using Lines = std::vector<std::string>;

// Points XDG_RUNTIME_DIR at the fixture's own folder for the length of one test. The base class is
// built first and destroyed last, so the folder exists whenever the variable names it.
class PrivatePipe : public DownloadFixture
{
protected:
    PrivatePipe() { setenv("XDG_RUNTIME_DIR", folder.path.c_str(), 1); }
    ~PrivatePipe() override { unsetenv("XDG_RUNTIME_DIR"); }
};

/// The test plays the download program.
class TorrentMessages : public PrivatePipe
{
protected:
    // The exact command that Add() must cause. The name and the folder hold spaces, so they are
    // sent in quotes, and the folder is the path without its file name. Tests put "ack " or
    // "requestfailed why " before it to form replies.
    static constexpr const char* AddCommand =
        "torrent \"a b.torrent\" add \"a b.torrent\" Halvorn patch \"/my dir/\"";

    void SetUp() override
    {
        // Listening comes first so that the starting network finds this end. The program path does
        // not exist, so nobody but the test can answer.
        ASSERT_TRUE(listener.Listen(Net::RemoteDLManager::PipeName));
        StartNetwork(u"/no/such/program");
        Accept("allowtraffic");
    }

    // Takes the waiting connection and requires the greeting to be the only message on it, with
    // this process's id and the given traffic word.
    void Accept(const std::string& traffic)
    {
        ASSERT_TRUE(listener.Accept(pipe));
        EXPECT_EQ(Heard(), Lines{Fault::Format("game Halvorn started %d 600 %s", getpid(), traffic)});
    }

    // Empties the pipe and returns what was in it. Messages are consumed, so a second call gives
    // only newer ones; some tests call it just to discard.
    Lines Heard()
    {
        Lines lines;
        for (std::u16string text; pipe.Receive(text) == Plat::MessagePipe::Got;)
        {
            lines.push_back(Fault::ToNarrow(text));
        }
        return lines;
    }

    // Sends one message as the program and runs one network update, so its effect can be checked
    // on the next line.
    void Say(const std::string& text)
    {
        pipe.Send(Fault::ToWide(text));
        Net::NetworkManager::Get()->Update();
    }

    void Add()
    {
        Downloads().AddTorrentDownload("http://h/t", u"/my dir/a b.torrent", "a b.torrent");
        // Only the last message is compared, since others may have been sent before it.
        EXPECT_EQ(Heard().back(), AddCommand);
    }

    Plat::MessagePipe pipe;
    Plat::MessagePipeServer listener;
};

/// The real download program, as a second machine so that its events stay its own.
class TorrentTransfer : public PrivatePipe
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(downloader.Listen());
        StartNetwork(u"/no/such/program");
    }

    // Runs the downloader as machine 1. Machine 0 must be selected again afterwards, or the
    // following calls would act on the wrong machine.
    void UpdateOthers() override
    {
        Net::SelectMachine(1);
        isDownloaderRunning = downloader.Update();
        Net::SelectMachine(0);
    }

    // Serves a torrent of three lines, location, size and checksum, and starts its download.
    // Requests containing "TORRENT" get this text and others get the patch. The lambda copies the
    // text because it answers after this function has returned. The checksum parameter concerns
    // the payload only; the torrent's own checksum always fits its text.
    void StartTorrent(const std::string& location, uint32_t checksum = SamplePatch::Checksum)
    {
        const std::string torrent = Fault::Format("%s\n%d\n%u\n", location, SamplePatch::Size, checksum);
        server.answer = [=, this](const std::string& request) {
            return ScriptedServer::Serve(request.find("TORRENT") != request.npos ? torrent : patch.bytes,
                                         request);
        };
        Downloads().StartDownloadWithAccessor(
            GetUrl() + ".TORRENT", "p.bin.TORRENT", std::ssize(torrent),
            Net::DownloadAsync::ComputeChecksum(ByteVector(torrent.begin(), torrent.end())), false,
            std::make_unique<NetFileAccessor>("patch"));
    }

    Ostra::Downloader downloader;
    bool isDownloaderRunning = true;
};
}

TEST_F(TorrentMessages, ADownloadGoesFromAddedToCompleteAndStaysSo)
{
    Add();
    Say(std::string("ack ") + AddCommand);
    EXPECT_EQ(Heard(), Lines{"all getstatus"});
    // One report may cover several torrents, eight words each. The error of "other" must not touch
    // this download, and the paused entry is answered with a resume.
    Say("ALL status other x error 0 0 x x x \"a b.torrent\" x paused 10 40 x x x");
    EXPECT_EQ(Heard(), Lines{"torrent a b.torrent resume"});

    // One word short of a full report, so it is logged and ignored.
    Say("torrent \"a b.torrent\" x downloading 20 40 x x");
    EXPECT_TRUE(log.Contains("Non-conformant status report."));
    Say("torrent \"a b.torrent\" x downloading 30 40 x x x");
    // Checking does not move the received count, which stays at 30, and 40 of 40 is not yet
    // completion.
    Say("torrent \"a b.torrent\" x checking 40 40 x x x");
    EXPECT_EQ(received, 30);
    EXPECT_TRUE(outcomes.empty());

    Say("torrent \"a b.torrent\" x seeding 40 40 x x x");
    // A shutdown fails a running download, as the next test shows, but must not undo a completed
    // one.
    Say("dlmanager shutdown");
    EXPECT_EQ(Finish(), Result::Complete);
}

TEST_F(TorrentMessages, RefusalSilenceErrorAndShutdownFailItOnce)
{
    const std::string add = AddCommand;
    // An ack with an extra "x" does not match the command sent, and a lone quote mark is no reply
    // at all, so neither may count as acceptance.
    for (const std::string& answer :
         {"requestfailed why " + add, "ack " + add + "x", std::string("\""),
          std::string("torrent \"a b.torrent\" x error 40 40 x x x"), std::string("dlmanager shutdown")})
    {
        Add();
        Say(answer);
        EXPECT_EQ(Finish(), Result::Failed) << answer;
        Heard();
    }
}

TEST_F(TorrentMessages, ANameCannotAddWordsToTheCommand)
{
    // Put between quotes, this name would read as "a" add "b.torrent", which is three words. The
    // download must fail before anything reaches the pipe.
    Downloads().AddTorrentDownload("", u"/dir/x", "a\" add \"b.torrent");
    EXPECT_TRUE(outcomes.empty()) << "not inside the request";
    EXPECT_EQ(Finish(), Result::Failed);
    EXPECT_EQ(Heard(), Lines{});
}

TEST_F(TorrentMessages, VariablesCountOnlyWhenAllAreTold)
{
    Net::DownloadVariables told;
    EXPECT_FALSE(Downloads().GetDownloadVariables(told));
    Say("dlmanager version");
    // Without a number for the upload limit the report fails, and both values read -1 although a
    // ratio of 0 was told. In the next report an upload limit of 0 is valid.
    Say("dlmanager version x uploadlimit none seedratio 0 peertraffic 1");
    Say("dlmanager version x uploadlimit 0 seedratio 2 peertraffic 1");
    ASSERT_EQ(variables.size(), 3u);
    EXPECT_TRUE(!variables[0].success && !variables[1].success && variables[2].success);
    EXPECT_TRUE(variables[1].variables.uploadLimit == -1 && variables[1].variables.seedRatio == -1);
    ASSERT_TRUE(Downloads().GetDownloadVariables(told));
    EXPECT_TRUE(told.allowsPeerTraffic && told.uploadLimit == 0 && told.seedRatio == 2);
}

TEST_F(TorrentMessages, SlowCallsThrottleItWithoutFloodingIt)
{
    // The delay decides the message: 800 causes none, 900 a soft throttle, 2500 a hard one.
    // CredentialsChangeAsync is exempt even at 9000. Another 900 three seconds later stays silent,
    // but a hard throttle is sent despite the recent soft one. It repeats only after 3999 + 1 =
    // 4000 milliseconds.
    const struct
    {
        int after; // milliseconds
        const char* call;
        uint32_t delay;
        Lines expected;
    } steps[] = {{0, "A", 800, {}},
                 {0, "CredentialsChangeAsync", 9000, {}},
                 {0, "A", 900, {"game Halvorn softthrottle"}},
                 {3000, "A", 900, {}},
                 {0, "A", 2500, {"game Halvorn hardthrottle"}},
                 {3999, "A", 2500, {}},
                 {1, "A", 2500, {"game Halvorn hardthrottle"}}};
    for (const auto& step : steps)
    {
        clock.Sleep(step.after);
        Downloads().ReportCallDelay(step.call, step.delay);
        EXPECT_EQ(Heard(), step.expected) << &step - steps;
    }
}

TEST_F(TorrentMessages, ANewLineIsToldOfTheMatchThatRuns)
{
    Downloads().SetTrafficBlocked(true);
    EXPECT_EQ(Heard(), Lines{"game Halvorn disallowtraffic"});
    pipe.Close();
    // Gives the network time to connect again; the new greeting must carry the blocked state.
    Run(1);
    Accept("disallowtraffic");
}

TEST_F(TorrentMessages, AProgramThatWasKilledIsGivenTheDownloadAgain)
{
    Add();
    Say(std::string("ack ") + AddCommand);
    Say("torrent \"a b.torrent\" x downloading 30 40 x x x");
    Heard();

    pipe.Close();
    Run(1);
    ASSERT_TRUE(listener.Accept(pipe));
    // Counted instead of compared as a whole, because the greeting arrives on the new connection
    // too.
    EXPECT_EQ(std::ranges::count(Heard(), AddCommand), 1);
    Say(std::string("ack ") + AddCommand);
    Say("torrent \"a b.torrent\" x finished 40 40 x x x");
    EXPECT_EQ(Finish(), Result::Complete);
}

TEST_F(PrivatePipe, WithoutAProgramThatAnswersTheDownloadFails)
{
    // No path, a path to nothing, and a program that starts but exits without ever connecting.
    for (const char16_t* program : {u"", u"/no/such/program", u"/bin/true"})
    {
        StartNetwork(program);
        Downloads().AddTorrentDownload("", u"/dir/a.torrent", "a.torrent");
        EXPECT_EQ(Finish(), Result::Failed) << Fault::ToNarrow(program);
    }
}

TEST_F(TorrentTransfer, ThePayloadComesFromAnAddressOrAPathAndIsChecked)
{
    folder.Write("source.bin", patch.bytes);
    for (const std::string& location : {GetUrl(), folder.path + "/source.bin"})
    {
        // Removes the result of the previous location, so that each one has to deliver the file
        // itself.
        std::filesystem::remove_all(folder.path + "/patch");
        StartTorrent(location, SamplePatch::Checksum + 1);
        EXPECT_EQ(Finish(), Result::Failed) << location;
        StartTorrent(location);
        EXPECT_EQ(Finish(), Result::Complete) << location;
        EXPECT_TRUE(folder.Read("patch/p.bin") == patch.bytes);
    }
    EXPECT_TRUE(checked.empty()) << "the torrent file itself reports no progress";
}

TEST_F(TorrentTransfer, ItRestsDuringAMatchAndEndsAMinuteAfterTheGame)
{
    Downloads().SetTrafficBlocked(true);
    StartTorrent(GetUrl());
    Run(20);
    // The single request is for the torrent file; the payload has to wait until traffic is
    // allowed.
    EXPECT_EQ(server.requests.size(), 1u);
    Downloads().SetTrafficBlocked(false);
    EXPECT_EQ(Finish(), Result::Complete);

    Downloads().SetPeerTraffic(false);
    Run(1);
    EXPECT_TRUE(variables.back().success && !variables.back().variables.allowsPeerTraffic);

    // Replaces the network and so ends the old game. The downloader must still run after 59
    // seconds and have stopped after 61.
    StartNetwork();
    Run(59);
    EXPECT_TRUE(isDownloaderRunning);
    Run(2);
    EXPECT_FALSE(isDownloaderRunning);
}

TEST_F(TorrentMessages, MutatedOnesEndADownloadAtWorst)
{
    const std::string samples[] = {std::string("ack ") + AddCommand,
                                   "all status other x error 0 0 x x x \"a b.torrent\" x paused 10 40 x x x",
                                   "torrent \"a b.torrent\" x downloading 30 40 x x x",
                                   "dlmanager version x uploadlimit 0 seedratio 2 peertraffic 1"};
    Mutator mutator;
    int progressed = 0;
    for (int round = 0; round < Mutator::Rounds(3000); ++round)
    {
        // A mutated message may have ended the download, so a new one is added regularly.
        if (round % 20 == 0)
        {
            Downloads().AddTorrentDownload("http://h/t", u"/my dir/a b.torrent", "a b.torrent");
        }
        const std::string& sample = samples[mutator.Pick(std::size(samples))];
        Say(round % 4 ? mutator.MutateText(sample) : sample);
        Heard();
        // Resets the count so that each round is judged alone. Every fourth round sends its sample
        // unchanged, which keeps the final check reachable and shows that messages still get
        // through.
        progressed += std::exchange(received, 0) > 0;
    }
    EXPECT_GT(progressed, 100);
}

TEST_F(TorrentTransfer, MutatedCommandsAndTorrentFilesLeaveTheProgramServing)
{
    folder.Write("source.bin", patch.bytes);
    const std::string torrent =
        Fault::Format("%s/source.bin\n%d\n%u\n", folder.path, SamplePatch::Size, SamplePatch::Checksum);
    const std::string samples[] = {"game Halvorn started 7 600 allowtraffic",
                                   "game Halvorn set peertraffic 1", "game Halvorn softthrottle",
                                   "all getstatus", "torrent a.torrent resume"};
    Mutator mutator;
    Plat::MessagePipe pipe;
    ASSERT_TRUE(pipe.Connect(Net::RemoteDLManager::PipeName));
    int answers = 0;
    for (int round = 0; round < Mutator::Rounds(300); ++round)
    {
        // A new name each round keeps the adds from being duplicates.
        const std::string name = std::to_string(round) + ".torrent";
        folder.Write("junk/" + name, mutator.MutateText(torrent));
        pipe.Send(Fault::ToWide(
            Fault::Format("torrent %s add %s Halvorn patch %s/junk/", name, name, folder.path)));
        pipe.Send(Fault::ToWide(mutator.MutateText(samples[mutator.Pick(std::size(samples))])));
        clock.now += 100'000;
        UpdateOthers();
        for (std::u16string text; pipe.Receive(text) == Plat::MessagePipe::Got;)
        {
            answers += text.starts_with(u"ack torrent");
        }
    }
    EXPECT_GT(answers, 0);

    pipe.Close();
    Run(60);
    // After all the junk, an ordinary torrent must still complete.
    StartTorrent(GetUrl());
    EXPECT_EQ(Finish(), Result::Complete);
}
