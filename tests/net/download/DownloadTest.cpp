/*
 * Puts the downloader through good, broken and hostile answers, interrupted transfers and spoilt
 * files on the disk. A test shapes the server's answer or the files in "patch:", calls Start, and
 * lets Finish or ExpectSuccess run the frames until an outcome arrives. What the client asked for
 * is read from server.requests, above all the position from which it resumed. A resumed download
 * begins 8,912 bytes before the point reached, which explains many of the numbers.
 */
#include "DownloadFixture.h"

#include <thread>

#include "kits/calc/Text.h"
#include "tests/support/Mutator.h"

namespace
{
using namespace std::string_literals;

class Download : public DownloadFixture
{
protected:
    Download() { StartNetwork(); }

    void Start(uint32_t checksum = SamplePatch::Checksum, const std::string& name = "p.bin",
               bool restart = false)
    {
        // Cleared so that a wait for progress does not end on a number from the download before.
        received = 0;
        Downloads().StartDownloadWithAccessor(GetUrl(), name, SamplePatch::Size, checksum, restart,
                                              std::make_unique<NetFileAccessor>("patch"));
    }

    void CutAnswersAfter(size_t bodyBytes)
    {
        // The head still promises the full length, so the client sees a connection that ends too
        // early. The lambda outlives this call and therefore holds its own copy of bodyBytes.
        server.answer = [=, this](const std::string& request) {
            const std::string whole = ScriptedServer::Serve(patch.bytes, request);
            return whole.substr(0, whole.find("\r\n\r\n") + 4 + bodyBytes);
        };
    }

    /// Where the last request has asked to begin.
    int GetAskedPosition() const
    {
        // The text searched for has 13 characters, and the number follows it. A request without a
        // range asks for the file from 0. There must have been at least one request.
        const size_t range = server.requests.back().find("Range: bytes=");
        return range == std::string::npos ? 0 : std::stoi(server.requests.back().substr(range + 13));
    }

    void ExpectSuccess()
    {
        EXPECT_EQ(Finish(), Result::Complete);
        // Compared inside EXPECT_TRUE so that a difference does not print 300,000 bytes.
        EXPECT_TRUE(folder.Read("patch/p.bin") == patch.bytes);
    }
};
}

TEST_F(Download, FetchesAndChecksAFileAndDoesNotFetchItTwice)
{
    server.bytesPerUpdate = 10; // the header comes in pieces
    Start();
    ASSERT_TRUE(RunUntil([&] { return received > 0; }));
    // Ten bytes a frame would need 30,000 frames for the file, more than the 7,200 that Finish
    // waits for.
    server.bytesPerUpdate = 8192;
    ExpectSuccess();
    EXPECT_EQ(server.requests, std::vector{"GET " + GetUrl() + " HTTP/1.0\nHost: " + server.host +
                                           "\nAccept: */*\nConnection: close\n\n"});
    EXPECT_EQ(received, SamplePatch::Size);
    // Progress is told at the start of each piece of 131,072 bytes, the short last one included.
    EXPECT_EQ(checked, (std::vector<int64_t>{0, 131072, 262144}));

    // The finished file is found on the disk and checked there, so no second request goes out.
    Start();
    ExpectSuccess();
    EXPECT_EQ(server.requests.size(), 1u);

    Start(SamplePatch::Checksum, "p.bin", true);
    ExpectSuccess();
    EXPECT_EQ(server.requests.size(), 2u) << "told to restart";
}

TEST_F(Download, LooksForANamedHostBetweenItsSteps)
{
    server.host.replace(0, server.host.find(':'), "localhost");
    Start();
    // Looking up a name takes real time, which the fake clock does not pass. Each try therefore
    // sleeps for a real millisecond and then runs up to a second of frames.
    for (int tries = 0; tries < 10'000 && server.requests.empty(); ++tries)
    {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        RunUntil([&] { return !server.requests.empty(); }, 1);
    }
    ExpectSuccess();
}

TEST_F(Download, GoesOnALittleBeforeWhereTheServerHungUp)
{
    CutAnswersAfter(100'000);
    // A checksum whose four bytes all differ shows their order in the record below.
    Start(0x04030201);
    EXPECT_EQ(Finish(), Result::Failed);
    // The record has the size in eight bytes (0x493E0 is 300,000), the checksum, twelve zeros, the
    // position in eight bytes (0x186A0 is 100,000), a 1 in four bytes and the address, filled up
    // with zeros to 552 bytes. All numbers have their low byte first.
    std::string record =
        "\xE0\x93\x04\0\0\0\0\0\1\2\3\4"s + std::string(12, 0) + "\xA0\x86\x01\0\0\0\0\0\1\0\0\0"s + GetUrl();
    record.resize(552);
    EXPECT_EQ(folder.Read("patch/p.bin.resume"), record);

    Start();
    EXPECT_EQ(Finish(), Result::Failed);
    // The checksum differs from the one in the record, so the 100,000 bytes on the disk must not
    // be used.
    EXPECT_EQ(GetAskedPosition(), 0) << "the record was of another file";

    ServeWell();
    Start();
    ExpectSuccess();
    // The second attempt was also cut at 100,000, but its record fits this download: 100,000 less
    // 8,912 is 91,088.
    EXPECT_EQ(GetAskedPosition(), 91'088);
}

TEST_F(Download, ResumesAfterCancelAndAfterTheProgramWasKilled)
{
    // Slow enough to stop in the middle: 50,000 bytes take about a hundred frames.
    server.bytesPerUpdate = 500;
    Start();
    ASSERT_TRUE(RunUntil([&] { return received > 50'000; }));
    Downloads().CancelDownload("p.bin");
    EXPECT_EQ(Finish(), Result::Failed);
    // Read after Finish, when the count no longer changes.
    const int64_t atCancel = received;

    Start();
    ASSERT_TRUE(RunUntil([&] { return received > 200'000; }));
    EXPECT_EQ(GetAskedPosition(), atCancel - 8912);

    // A program that is killed leaves what is on the disk at that moment.
    std::filesystem::copy(folder.path + "/patch", folder.path + "/left");
    StartNetwork();
    // StartNetwork has ended the old manager properly, which may have changed the files. Copying
    // the earlier state over them leaves the disk as a killed program would.
    std::filesystem::copy(folder.path + "/left", folder.path + "/patch",
                          std::filesystem::copy_options::overwrite_existing);
    Start();
    ExpectSuccess();
    // The position may lag behind the 200,000 received, but not by 50,000.
    EXPECT_GT(GetAskedPosition(), 150'000);
}

TEST_F(Download, MakesTheBestOfWhatLiesOnTheDisk)
{
    const auto record = [&](int64_t position) {
        const ByteVector bytes =
            Net::ResumeRecord{SamplePatch::Size, SamplePatch::Checksum, position, 1, GetUrl()}.ToBytes();
        return std::string(bytes.begin(), bytes.end());
    };
    const std::string half = patch.bytes.substr(0, 150'000);
    const struct
    {
        const char* what;
        std::string file, record;
        // Where the client should ask to begin. The smaller of the file's length and the recorded
        // position counts, less 8,912: half a file gives 150,000 - 8,912 = 141,088, and a record
        // of 20,000 gives 11,088. A record that is cut or negative, or a file that is too long,
        // means starting at 0.
        int position;
    } cases[] = {{"no record", half, "", 141'088},
                 {"too long", patch.bytes + "tail", "", 0},
                 {"the file is gone", "", record(SamplePatch::Size), 0},
                 {"the record promises too much", half, record(290'000), 141'088},
                 {"a negative position", half, record(-5), 0},
                 {"a long record", half, record(20'000) + std::string(9000, 'x'), 11'088},
                 {"a cut record", half, record(20'000).substr(0, 9), 0}};
    for (const auto& one : cases)
    {
        SCOPED_TRACE(one.what);
        folder.Write("patch/p.bin", one.file);
        folder.Write("patch/p.bin.resume", one.record);
        Start();
        // Whatever lay there, the file must be right in the end; only the position differs.
        ExpectSuccess();
        EXPECT_EQ(GetAskedPosition(), one.position);
    }
}

TEST_F(Download, TakesTheWholeFileFromAServerWithoutRangesAndNothingBeyondIt)
{
    // Wrong bytes on purpose: the answer begins at 0 even if a range was asked for, so they have
    // to be overwritten and not continued.
    folder.Write("patch/p.bin", std::string(100'000, 'x'));
    server.answer = [&](const std::string&) { return ScriptedServer::Serve(patch.bytes, "") + "and more"; };
    // The connection stays open, so the client has to see the end by the length and leave out the
    // "and more" behind it.
    server.hangsUp = false;
    Start();
    ExpectSuccess();
}

TEST_F(Download, FieldsOfTheAnswerAreFoundHoweverTheServerWritesThem)
{
    // With part of the file present the answer is a 206, so Content-Range has to be found as well.
    folder.Write("patch/p.bin", patch.bytes.substr(0, 200'000));
    server.answer = [&](const std::string& request) {
        const std::string answer = ScriptedServer::Serve(patch.bytes, request);
        const size_t line = answer.find('\n') + 1, body = answer.find("\r\n\r\n");
        // The added field contains the name Content-Length and comes first, so a plain search for
        // the name would read 5. The real fields follow in small letters.
        return answer.substr(0, line) + "X-Content-Length: 5\r\n" +
               ToLowerAscii(answer.substr(line, body - line)) + answer.substr(body);
    };
    Start();
    ExpectSuccess();
    EXPECT_GT(GetAskedPosition(), 0);
}

TEST_F(Download, AWrongChecksumDeletesTheFile)
{
    // Two equal pieces cancel each other out, and 0 must not pass for "not checked".
    for (const std::string& forged : {"X" + patch.bytes.substr(1), std::string(2 * 131072, 'x')})
    {
        // The second forgery has 262,144 bytes instead of the 300,000 given to Start, and is still
        // expected to end at the checksum.
        server.answer = [&](const std::string& request) { return ScriptedServer::Serve(forged, request); };
        Start();
        EXPECT_EQ(Finish(), Result::WrongChecksum);
        // The resume record has to go together with the file, or the next start would build on it.
        EXPECT_TRUE(std::filesystem::is_empty(folder.path + "/patch"));
    }
}

TEST_F(Download, ADamagedFileThatCannotBeDeletedIsFetchedAgain)
{
    folder.Write("patch/p.bin", std::string(SamplePatch::Size, 'x'));
    // The server answers well, so the first WrongChecksum can only come from the file on the disk.
    // The second start must fetch the file instead of failing on it again.
    for (const Result result : {Result::WrongChecksum, Result::Complete})
    {
        Downloads().StartDownload(GetUrl(), folder.path + "/patch/p.bin", SamplePatch::Size,
                                  SamplePatch::Checksum, false);
        EXPECT_EQ(Finish(), result);
    }
}

TEST_F(Download, EveryBadAnswerEndsInAFailure)
{
    // Even the complete file is refused when no length is given. Others have lengths that are
    // negative, zero or beyond 32 bits, ranges that do not fit the request or the file, format
    // signs, a head without an end, and a body that stops coming.
    const std::string answers[] = {
        "",
        "HTTP/1.0 404 Not Found\r\nContent-Length: 3\r\n\r\nabc",
        "HTTP/1.0 200 OK\r\n\r\n" + patch.bytes,
        "HTTP/1.0 200 OK\r\nContent-Length: -1\r\n\r\nabc",
        "HTTP/1.0 200 OK\r\nContent-Length: 99999999999\r\n\r\nabc",
        "HTTP/1.0 200 OK\r\nContent-Length: 0\r\n\r\n",
        "HTTP/1.0 206 Part\r\nContent-Range: bytes 299997-299999/300000\r\nContent-Length: 3\r\n\r\nabc",
        "HTTP/1.0 206 Part\r\nContent-Range: bytes 0-\r\nContent-Length: 3\r\n\r\nabc",
        "HTTP/1.0 206 Part\r\nContent-Range: bytes 0-1/2\r\nContent-Length: 3\r\n\r\nabc",
        "%s%n\r\n\r\n",
        std::string(20'000, 'h'),
        "HTTP/1.0 200 OK\r\nContent-Length: 300000\r\n\r\nand then silence"};
    // If the server does not hang up, the client has to give up by itself within the 120 seconds
    // of fake time that Finish allows.
    for (const bool hangsUp : {true, false})
    {
        for (const std::string& answer : answers)
        {
            server.answer = [&](const std::string&) { return answer; };
            server.hangsUp = hangsUp;
            Start();
            EXPECT_EQ(Finish(), Result::Failed) << answer.substr(0, 80);
        }
    }
}

TEST_F(Download, NamesStayInTheirFolderAndAddressesInTheirLine)
{
    // Covers no name at all, parent folders, both separators, the colon of an alias, and
    // characters that would break out of a quoted text or a line.
    for (const char* name : {"", "..", "../p.bin", "..\\p.bin", "a/p.bin", "data:p.bin", "a\"b", "a\nb"})
    {
        Start(SamplePatch::Checksum, name);
        EXPECT_EQ(Finish(), Result::Failed) << name;
    }
    // Looks at the parent of "patch:", so a file that got out of its folder would show up here.
    EXPECT_TRUE(std::filesystem::is_empty(folder.path));

    // A line break would add a header to the request. The rest are an address that is too long,
    // another scheme, a missing path, a port above 65,535 and a port where no server is expected.
    for (const std::string& url :
         {GetUrl() + "\nX: y", GetUrl() + std::string(600, 'a'), "ftp://" + server.host + "/p",
          "http://" + server.host, "http://127.0.0.1:70000/p"s, "http://127.0.0.1:1/p"s})
    {
        Downloads().StartDownloadWithAccessor(url, "p.bin", 1, 1, false,
                                              std::make_unique<NetFileAccessor>("patch"));
        EXPECT_EQ(Finish(), Result::Failed) << url;
    }
    EXPECT_TRUE(server.requests.empty());
}

TEST_F(Download, DoesNotBeginWhatTheDiskHasNoRoomFor)
{
    // 2 to the power of 60 bytes is more than the disk has free, and this must be noticed before a
    // request is sent.
    Downloads().StartDownloadWithAccessor(GetUrl(), "p.bin", int64_t(1) << 60, 1, false,
                                          std::make_unique<NetFileAccessor>("patch"));
    EXPECT_EQ(Finish(), Result::DiskFull);
    EXPECT_TRUE(server.requests.empty());
}

TEST_F(Download, MutatedHeadsOfAnswersNeverGiveAWrongFile)
{
    Mutator mutator;
    server.bytesPerUpdate = 60'000;
    server.answer = [&](const std::string& request) {
        const std::string good = ScriptedServer::Serve(patch.bytes, request);
        const size_t body = good.find("\r\n\r\n") + 4;
        // Only the head is changed. The body stays right, so a false length or range can shift or
        // shorten the file, and the checksum has to notice.
        return mutator.MutateText(good.substr(0, body)) + good.substr(body);
    };
    for (int round = 0; round < Mutator::Rounds(100); ++round)
    {
        // Even rounds begin with an empty file and odd ones with 150,000 right bytes, so heads of
        // whole and of partial answers are both mutated.
        folder.Write("patch/p.bin", patch.bytes.substr(0, round % 2 * 150'000));
        Start();
        const std::optional<Result> result = Finish();
        // A download that ends without any outcome is an error too, whatever the head said.
        ASSERT_TRUE(result) << round;
        // Failing is allowed here; reporting Complete for a file with other bytes is not.
        EXPECT_TRUE(result != Result::Complete || folder.Read("patch/p.bin") == patch.bytes);
    }
}

TEST_F(Download, AMutatedResumeRecordCostsTimeAtWorst)
{
    const ByteVector good =
        Net::ResumeRecord{SamplePatch::Size, SamplePatch::Checksum, 100'000, 1, GetUrl()}.ToBytes();
    Mutator mutator;
    server.bytesPerUpdate = 60'000;
    for (int round = 0; round < Mutator::Rounds(60); ++round)
    {
        const ByteVector record = mutator.Mutate(good, 0, 64);
        // The bytes on the disk are right and only the record is damaged, so at worst more is
        // fetched than needed and each round must still succeed.
        folder.Write("patch/p.bin", patch.bytes.substr(0, 150'000));
        folder.Write("patch/p.bin.resume", std::string(record.begin(), record.end()));
        Start();
        ExpectSuccess();
    }
}
