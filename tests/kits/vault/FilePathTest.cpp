/*
 * Checks paths of the form "alias:path", which are looked up in one or more sources ordered by
 * priority, without regard to case or kind of slash. The tests build real folders, bind them to
 * aliases for the length of a scope, and compare what the path functions give with what lies on
 * disk. Writing gets the closest look: a file is replaced as a whole or not at all, even if the
 * writer fails or is killed. Listing, change notices, listeners and use by several threads follow.
 */
#include "kits/vault/FilePath.h"

#include "TempFolder.h"
#include "kits/fault/TestLog.h"

#include <gtest/gtest.h>

#include <csignal>
#include <random>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(FilePath, FindsFilesInAnySpelling)
{
    TempFolder folder;
    folder.Write("art/FX/smoke.bfx", "smoke");
    TempAlias alias("data", "disk", folder.path);
    for (const char* path :
         {"data:art/FX/smoke.bfx", "DATA:ART/fx\\Smoke.BFX", "Data:\\art\\fx\\..\\FX\\smoke.bfx"})
    {
        EXPECT_EQ(ReadAll(path), "smoke") << path;
        EXPECT_EQ(FilePath::GetFileType(path), FilePlain) << path;
        EXPECT_GT(FilePath::GetFileModTime(path), 0u) << path;
    }
    EXPECT_EQ(FilePath::GetFileType(u"data:art"), FileFolder);
    EXPECT_EQ(FilePath::GetFileType("data:art/fx/fire.bfx"), FileNone);
    EXPECT_EQ(FilePath::GetFileModTime("data:art/fx/fire.bfx"), 0u);
    // A folder exists but can't be opened as a stream.
    EXPECT_EQ(FilePath::OpenStream("data:art", StreamRead), nullptr);
    EXPECT_EQ(FilePath::OpenStream("nowhere:art/fx/smoke.bfx", StreamRead), nullptr);
    // The stream is named after the path as it was asked for, not after the file found on disk.
    EXPECT_EQ(FilePath::OpenStream("DATA:Art/fx/Smoke.bfx", StreamRead)->GetName(), "DATA:Art/fx/Smoke.bfx");
}

TEST(FilePath, AsksSourcesByPriority)
{
    TempFolder low, high, readOnly;
    low.Write("both.txt", "low");
    low.Write("low.txt", "low");
    high.Write("Both.TXT", "high");
    readOnly.Write("fixed.txt", "fixed");
    TempAlias lowAlias("data", "low", low.path, 100);
    // Has the highest priority but may only be read, so writes have to go past it to the next
    // source.
    TempAlias topAlias("data", "fixed", readOnly.path, 300, StreamRead);
    {
        TempAlias highAlias("data", "high", high.path, 150);
        EXPECT_EQ(ReadAll("data:both.txt"), "high");
        EXPECT_EQ(ReadAll("data:low.txt"), "low");
        // The stream is a temporary that ends with this statement, and that alone puts the file in
        // place. The folder new is made on the way.
        FilePath::OpenStream("data:new/made.txt", StreamWrite)->Write("x", 1);
        EXPECT_EQ(high.Read("new/made.txt"), "x");
        EXPECT_FALSE(FilePath::RemoveFile("data:fixed.txt"));

        std::string path = "data:Low.txt";
        // For reading, the file must exist, and the result has its name as on disk: Low.txt
        // becomes low.txt.
        EXPECT_TRUE(FilePath::ConvertFromAlias(path));
        EXPECT_EQ(path, low.path + "/low.txt");
        path = "data:missing\\x.txt";
        // For writing, the file need not exist, and the first writable source is taken: high with
        // 150, since the one with 300 is for reading only.
        EXPECT_TRUE(FilePath::ConvertFromAlias(path, StreamWrite));
        EXPECT_EQ(path, high.path + "/missing/x.txt");
        EXPECT_TRUE(FilePath::ConvertToAlias(path));
        EXPECT_EQ(path, "data:missing\\x.txt");
        path = "data:both.txt";
        // Naming a source overrides the priorities, as high would answer for both.txt otherwise.
        EXPECT_TRUE(FilePath::ConvertFromAlias(path, StreamRead, "low"));
        EXPECT_EQ(path, low.path + "/both.txt");

        TempAlias newestAlias("data", "newest", low.path, 150);
        EXPECT_EQ(ReadAll("data:both.txt"), "low") << "of equal ones the last that was added";
    }
    // Both aliases with 150 ended with the block, so low answers by itself.
    EXPECT_EQ(ReadAll("data:both.txt"), "low");
    EXPECT_TRUE(FilePath::RemoveFile("data:BOTH.txt"));
    EXPECT_EQ(ReadAll("data:both.txt"), "(none)");
    std::string path = "nowhere:x";
    EXPECT_FALSE(FilePath::ConvertFromAlias(path));
    path = "/no/alias/x";
    EXPECT_FALSE(FilePath::ConvertToAlias(path));
}

TEST(FilePath, OpensNothingOutsideOfAnAlias)
{
    TempFolder folder;
    folder.Write("secret", "outside");
    folder.Write("inside/file", "inside");
    TempAlias alias("patch", "disk", folder.path + "/inside");
    Fault::TestLog log;
    using namespace std::literals;
    // The sv literals keep the bytes behind a zero. As a plain C string the fifth path would end
    // at "patch:file" and the part that climbs out would not be tested.
    for (std::string_view path :
         {"patch:../secret"sv, "patch:x\\..\\..\\secret"sv, "patch:/../secret"sv,
          "patch:c:..\\..\\..\\secret"sv, "patch:file\0/../../secret"sv, "patch:.."sv})
    {
        EXPECT_EQ(FilePath::OpenStream(path, StreamRead), nullptr) << path;
        // Opening for writing must fail as well, or it could replace or create a file outside; the
        // read of secret below checks that it is unchanged.
        EXPECT_EQ(FilePath::OpenStream(path, StreamWrite), nullptr) << path;
        EXPECT_EQ(FilePath::GetFileType(path), FileNone) << path;
        EXPECT_FALSE(FilePath::RemoveFile(path)) << path;
        std::string converted(path);
        EXPECT_FALSE(FilePath::ConvertFromAlias(converted)) << path;
    }
    // System calls end a name at the zero byte and would open secret itself. The whole name has to
    // count, and no such file exists.
    EXPECT_EQ(FilePath::OpenStream(folder.path + "/secret\0.txt"s, StreamRead), nullptr) << "another name";
    EXPECT_EQ(folder.Read("secret"), "outside");
    // Going up is allowed as long as the path stays inside, even through a folder x that doesn't
    // exist.
    EXPECT_EQ(ReadAll("patch:x/../file"), "inside");
}

TEST(FilePath, ListsFilesWithTheFolderAsWritten)
{
    TempFolder one, two;
    one.Write("Scenarios/MP/b.sgb", "");
    one.Write("Scenarios/MP/a.SGB", "");
    one.Write("Scenarios/MP/a.txt", "");
    one.Write("Scenarios/MP/sub/c.sgb", "");
    one.Write("Scenarios/MP/d.sgb.part~", "");
    two.Write("scenarios/mp/B.sgb", "");
    two.Write("scenarios/mp/e.sgb", "");
    std::filesystem::create_directory_symlink(".", one.path + "/Scenarios/MP/sub/again"); // without end
    TempAlias first("data", "one", one.path, 200), second("data", "two", two.path, 100);

    auto find = [](const char* pattern, bool subfolders, int type) {
        std::string all;
        for (const std::string& path : FilePath::FindFiles(pattern, subfolders, type))
        {
            all += path + " ";
        }
        return all;
    };
    // The part up to the last slash comes back as the caller wrote it, the name as on disk. Names
    // of both sources are sorted together regardless of case, and B.sgb of the lower source is
    // dropped because b.sgb hides it.
    EXPECT_EQ(find("DATA:scenarios/MP\\*.sgb", false, 2),
              "DATA:scenarios/MP\\a.SGB DATA:scenarios/MP\\b.sgb DATA:scenarios/MP\\e.sgb ");
    // The file in sub is listed once, although the link inside leads to sub again and again. What
    // lies below the searched folder is joined with a backslash.
    EXPECT_EQ(find("data:scenarios/mp/?.sgb", true, 0),
              "data:scenarios/mp/a.SGB data:scenarios/mp/b.sgb data:scenarios/mp/e.sgb "
              "data:scenarios/mp/sub\\c.sgb ");
    EXPECT_EQ(find("data:*", false, 1), "data:Scenarios ");
    EXPECT_EQ(find("data:nowhere\\*", true, 0), "");
    EXPECT_EQ(FilePath::FindFiles(two.path + "/scenarios/mp/*.*").GetCount(), 2);
}

TEST(FilePath, ReplacesAFileOnlyWhenAllWasWritten)
{
    TempFolder folder;
    folder.Write("profile.lua", "old");
    TempAlias alias("userdata", "disk", folder.path);
    const char* path = "userdata:Profile.lua";

    auto stream = FilePath::OpenStream(path, StreamWrite);
    stream->Write("new", 3);
    // Until Close the new content is out of sight, and readers get the old file.
    EXPECT_EQ(ReadAll(path), "old");
    EXPECT_EQ(FilePath::OpenStream(path, StreamWrite), nullptr); // one writer at a time
    EXPECT_TRUE(stream->Close());
    EXPECT_EQ(ReadAll(path), "new");
    EXPECT_EQ(stream->Write("x", 1), 0u);

    try
    {
        // The closed stream from above still exists, so Close itself must have given up the
        // writer's place. The exception destroys half while it unwinds, and then the content is
        // dropped, unlike at a normal end of scope, which puts the file in place.
        auto half = FilePath::OpenStream(path, StreamWrite);
        half->Write("half", 4);
        throw std::runtime_error("the rest could not be collected");
    }
    catch (const std::runtime_error&)
    {}
    EXPECT_EQ(ReadAll(path), "new");

    // No room for more than 100 KB: the limit acts like a full disk.
    rlimit before, small;
    getrlimit(RLIMIT_FSIZE, &before);
    small = before;
    // Only the soft limit is lowered, since an ordinary process can't raise a lowered hard limit
    // again.
    small.rlim_cur = 100'000;
    // By default this signal ends the process. Ignored, it lets the write fail with an error
    // instead.
    auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    stream = FilePath::OpenStream(path, StreamWrite);
    for (int i = 0; i < 200; ++i)
    {
        stream->Write(std::string(1000, 'x').data(), 1000);
    }
    // The loop writes 200,000 bytes against a limit of 100,000 and ignores the results, so Close
    // has to report that some were lost.
    EXPECT_FALSE(stream->Close());
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, oldHandler);
    EXPECT_EQ(ReadAll(path), "new");
    EXPECT_EQ(FilePath::FindFiles("userdata:*").GetCount(), 1);
    // Looks at the folder directly, so that a leftover would show even if FindFiles passed over
    // it.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1);
}

TEST(FilePath, LeavesTheOldOrTheNewFileWhenTheProgramIsKilled)
{
    TempFolder folder;
    TempAlias alias("save", "disk", folder.path);
    // The lengths differ and each text repeats one letter, so a cut or mixed file equals neither.
    // Both are multiples of 1000, the block size of the child.
    const std::string saves[] = {std::string(300'000, 'a'), std::string(200'000, 'b')};
    folder.Write("campaign.sav", saves[0]);

    std::mt19937 random(1);
    for (int round = 0; round < 20; ++round)
    {
        pid_t child = fork();
        if (child == 0)
        {
            // Writes the two saves in turn without end; each stream puts its file in place as it
            // goes out of scope. Only the kill from the parent stops this, or a failed open.
            for (int i = 0;; ++i)
            {
                auto stream = FilePath::OpenStream("save:campaign.sav", StreamWrite);
                if (!stream)
                {
                    // Leaves without the exit handlers and buffered output that the child
                    // inherited from the test program.
                    _exit(1);
                }
                for (size_t at = 0; at < saves[i % 2].size(); at += 1000)
                {
                    stream->Write(saves[i % 2].data() + at, 1000);
                }
            }
        }
        // Waits for up to 9,999 microseconds, so the kill hits the child at varying points of its
        // work.
        usleep(random() % 10'000);
        // 0 means that the child still runs. If it couldn't open the file, perhaps because of what
        // an earlier killed child left, it has exited, and its id comes back instead.
        EXPECT_EQ(waitpid(child, nullptr, WNOHANG), 0);
        kill(child, SIGKILL);
        // Collects the killed child, so that it is surely gone before the file is read.
        waitpid(child, nullptr, 0);
        std::string left = folder.Read("campaign.sav");
        ASSERT_TRUE(left == saves[0] || left == saves[1]) << left.size();
    }
    auto stream = FilePath::OpenStream("save:campaign.sav", StreamWrite);
    ASSERT_NE(stream, nullptr); // what the killed ones left is no hindrance
    stream->Write("done", 4);
    EXPECT_TRUE(stream->Close());
    EXPECT_EQ(folder.Read("campaign.sav"), "done");
}

TEST(FilePath, StreamsOnDiskBehaveLikeMemory)
{
    TempFolder folder;
    std::vector<uint8_t> bytes;
    RamStream memory(bytes);
    auto disk = FilePath::OpenStream(folder.path + "/x", StreamReadWrite);
    ASSERT_NE(disk, nullptr);

    std::mt19937 random(7);
    std::vector<uint8_t> data(200'000), fromMemory(data.size()), fromDisk(data.size());
    for (auto& byte : data)
    {
        byte = uint8_t(random());
    }
    for (int i = 0; i < 3000; ++i)
    {
        // Mostly short pieces below 300 bytes, and about one in twenty up to nearly 200,000, to
        // mix small steps with large ones.
        size_t n = random() % 20 == 0 ? random() % data.size() : random() % 300;
        switch (random() % 4)
        {
        case 0:
            ASSERT_EQ(disk->Read(fromDisk.data(), n), memory.Read(fromMemory.data(), n));
            // Compares n bytes even after a short read. That works because both buffers began as
            // zeros and have received the same bytes ever since.
            ASSERT_EQ(std::memcmp(fromDisk.data(), fromMemory.data(), n), 0);
            break;
        case 1:
        {
            // Goes up to 9 past the end, so refused positions are compared too.
            uint64_t position = random() % (memory.GetLength() + 10);
            ASSERT_EQ(disk->SetPosition(position), memory.SetPosition(position));
            break;
        }
        default:
            // Stays inside data: i is at most 2999 and n / 2 at most 99,999.
            ASSERT_EQ(disk->Write(&data[i], n / 2), memory.Write(&data[i], n / 2));
        }
        ASSERT_EQ(disk->GetPosition(), memory.GetPosition());
        ASSERT_EQ(disk->GetLength(), memory.GetLength());
    }
    EXPECT_TRUE(disk->Close());
    EXPECT_EQ(folder.Read("x"), std::string(bytes.begin(), bytes.end()));
}

TEST(FilePath, TellsOfChangedFilesOnce)
{
    struct Collector : FilePath::IFileChangeNotify
    {
        void OnFileChanged(const char* path) override { paths += std::string(path) + " "; }
        std::string paths;
    } collector;
    TempFolder folder;
    folder.Write("actions/a.lua", "1");
    TempAlias alias("data", "disk", folder.path);
    // Notices use the folder as it is spelled here, followed by the name below it, whatever the
    // case on disk.
    FilePath::AttachFileChangeNotification("Data:Actions\\", &collector);

    folder.Write("actions/a.lua", "2");
    folder.Write("actions/a.lua", "3");
    FilePath::OpenStream("data:actions/b.lua", StreamWrite)->Write("x", 1);
    // The folder new didn't exist when the watching began, so folders made later have to be
    // covered too.
    folder.Write("actions/new/c.lua", "1");
    EXPECT_EQ(collector.paths, "");
    FilePath::FlushNotifications();
    // Changes wait for the flush, and the two writes to a.lua give one notice. For b.lua only the
    // final name is told.
    EXPECT_EQ(collector.paths, "Data:Actions\\a.lua Data:Actions\\b.lua Data:Actions\\new\\c.lua ");
    FilePath::FlushNotifications();
    FilePath::DetachFileChangeNotification(&collector);
    folder.Write("actions/a.lua", "4");
    FilePath::FlushNotifications();
    // Covers two things at once: the second flush repeated nothing, and after the detach the last
    // write went unnoticed.
    EXPECT_EQ(collector.paths.size(),
              std::string("Data:Actions\\a.lua Data:Actions\\b.lua Data:Actions\\new\\c.lua ").size());
}

TEST(FilePath, TellsListenersWhatWasOpened)
{
    struct Listener : FilePath::IListener
    {
        void OnFileOpened(std::string_view path, std::string_view source, bool found) override
        {
            log += std::string(path) + "|" + std::string(source) + "|" + (found ? "yes " : "no ");
            if (!found)
            {
                // A listener may remove itself during its own call. The third read is therefore
                // missing from the log, and the failed one shows an empty source.
                FilePath::RemoveListener("test");
            }
        }
        std::string log;
    } listener;
    TempFolder folder;
    folder.Write("a", "");
    TempAlias alias("data", "disk", folder.path);
    FilePath::AddListener("test", &listener);
    ReadAll("data:a");
    ReadAll("data:b");
    ReadAll("data:a");
    EXPECT_EQ(listener.log, "data:a|disk|yes data:b||no ");
}

TEST(FilePath, ServesManyThreads)
{
    TempFolder folder, other;
    folder.Write("a/File.txt", "text");
    TempAlias alias("data", "disk", folder.path);
    std::atomic<int> good = 0;
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
    {
        threads.emplace_back([&, t] {
            for (int i = 0; i < 100; ++i)
            {
                // Added and removed in each round while other threads look up paths. Threads 0 and
                // 2 share the name "odd", 1 and 3 "even", so equal names overlap as well.
                TempAlias over("data", t % 2 ? "even" : "odd", other.path, 200);
                // Each thread writes a file of its own, because a second writer on the same file
                // would get null.
                std::string own = "data:own" + std::to_string(t);
                FilePath::OpenStream(own, StreamReadWrite)->Write("x", 1);
                good +=
                    ReadAll("data:A/file.TXT") == "text" && FilePath::FindFiles("data:a/*").GetCount() == 1;
            }
        });
    }
    for (std::thread& thread : threads)
    {
        thread.join();
    }
    // Four threads with 100 rounds each; a single wrong read or listing makes the sum smaller.
    EXPECT_EQ(good, 400);
}
