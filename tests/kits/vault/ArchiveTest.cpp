/*
 * Checks that a zip archive can be laid over folders on disk and read through the same alias
 * paths, and that packing and checksums work. A zip built from one shared list is written to a
 * temporary folder, loaded to an id and mapped. The disk copy and the packed copy of a file hold
 * different text, so a read shows which source answered. Damaged archives take the same route up
 * to the direct read. The last tests run on memory alone.
 */
#include "kits/vault/Archive.h"

#include "TempFolder.h"
#include "Zip.h"
#include "kits/fault/TestLog.h"
#include "kits/fault/Utf.h"
#include "kits/vault/Services.h"
#include "tests/support/Mutator.h"

#include <gtest/gtest.h>

namespace
{
// Null gives "(none)", so a file that can't be opened differs from an empty one, which gives "".
// The text is cut to what Read delivered, so a short read shows as a shorter text.
std::string ReadAll(std::unique_ptr<ByteStream> stream)
{
    if (!stream)
    {
        return "(none)";
    }
    std::string text(stream->GetLength(), 0);
    text.resize(stream->Read(text.data(), text.size()));
    return text;
}

const std::string longText = "A long text that is worth packing, packing, packing, packing.";
const std::vector<std::pair<std::string, std::string>> files = {{"data/Scenarios/MP/River.sgb", longText},
                                                                {"data/Scenarios/MP/sub/x.sgb", "x"},
                                                                {"data/Scenarios/MP/River.txt", "t"},
                                                                {"movies/intro.mp4", "m"},
                                                                {"data/empty.txt", ""},
                                                                {"readme.txt", "outside of all aliases"},
                                                                {"data/../../etc/x", "bad"}};
}

TEST(Archive, LiesOverFoldersWhileItIsMapped)
{
    TempFolder folder;
    folder.Write("Pack.zip", Zip(files, "Größe Pack"));
    folder.Write("data/scenarios/mp/river.sgb", "disk");
    folder.Write("data/scenarios/mp/other.sgb", "other");
    TempAlias alias("data", "disk", folder.path + "/data");
    Fault::TestLog log;

    ArchiveID id = ArchiveManager::LoadArchive(Fault::ToWide(folder.path + "/pack.zip"), "ScenPack 0");
    Archive* archive = ArchiveManager::GetArchive(id);
    ASSERT_NE(archive, nullptr);
    EXPECT_EQ(archive->GetFilename(), u"pack.zip");
    EXPECT_EQ(archive->GetUIName(), u"Größe Pack");
    auto packed = FilePath::OpenStream(folder.path + "/pack.zip", StreamRead);
    EXPECT_EQ(archive->GetMD5Hash(), MD5Digest(*packed));

    EXPECT_EQ(archive->FindTOCForAlias("art"), Archive::TOC_end);
    Archive::TOC toc = archive->FindTOCForAlias("DATA:");
    // Case and slashes of the pattern don't matter, but names come back as packed, relative to the
    // alias folder's searched part and joined with backslashes.
    EXPECT_EQ(archive->FileList(toc, "\\SCENARIOS\\MP\\*.sgb"),
              (std::vector<std::string>{"River.sgb", "sub\\x.sgb"}));
    EXPECT_EQ(ReadAll(archive->FileOpen(toc, "scenarios/mp\\river.sgb")), longText);
    EXPECT_EQ(ReadAll(archive->FileOpen(toc, "empty.txt")), "");
    EXPECT_EQ(archive->FileOpen(toc, "etc/x"), nullptr);

    EXPECT_EQ(ReadAll("data:Scenarios/MP/River.sgb"), "disk");
    EXPECT_TRUE(ArchiveManager::MapArchiveFilePath(id, 300));
    // Mappings are counted: after two maps and one unmap the archive still answers.
    EXPECT_TRUE(ArchiveManager::MapArchiveFilePath(id, 300));
    EXPECT_TRUE(ArchiveManager::UnMapArchiveFilePath(id));
    EXPECT_EQ(ReadAll("DATA:\\SCENARIOS\\MP\\river.sgb"), longText);
    EXPECT_EQ(ReadAll("data:scenarios/mp/other.sgb"), "other");
    EXPECT_EQ(ReadAll("movies:intro.mp4"), "m");
    EXPECT_EQ(FilePath::GetFileType("data:scenarios/mp/sub"), FileFolder);
    // River.sgb lies in the archive and on disk but counts once, so with other.sgb and sub/x.sgb
    // there are three.
    EXPECT_EQ(FilePath::FindFiles("data:scenarios/mp/*.sgb", true, 2).GetCount(), 3);
    EXPECT_EQ(FilePath::FindFiles("data:scenarios/mp/*", false, 1).GetCount(), 1);
    std::string path = "data:scenarios/mp/river.sgb";
    // The packed file now hides the disk one, and it has no disk path to convert to.
    EXPECT_FALSE(FilePath::ConvertFromAlias(path));

    // A stream opened before the shutdown must stay readable after it, while new reads of the path
    // fall back to the disk.
    auto open = FilePath::OpenStream("data:scenarios/mp/river.sgb", StreamRead);
    ArchiveManager::Shutdown();
    EXPECT_EQ(ReadAll(std::move(open)), longText);
    EXPECT_EQ(ReadAll("data:Scenarios/MP/River.sgb"), "disk");
    EXPECT_FALSE(ArchiveManager::UnMapArchiveFilePath(id));
    EXPECT_EQ(ArchiveManager::GetArchive(id), nullptr);
}

TEST(Archive, AMutatedOneGivesTheTrueFileOrNone)
{
    TempFolder folder;
    Fault::TestLog log;
    const std::string good = Zip(files, "");
    int opened = 0;
    Mutator mutator;
    for (int round = 0; round < Mutator::Rounds(2000); ++round)
    {
        folder.Write("bad.zip", mutator.Mutate(good));
        ArchiveID id = ArchiveManager::LoadArchive(Fault::ToWide(folder.path + "/bad.zip"), "bad");
        Archive* archive = ArchiveManager::GetArchive(id);
        if (!archive)
        {
            continue;
        }
        // A mutation may have hit the alias name, so toc can be TOC_end here, and FileOpen has to
        // cope with that.
        Archive::TOC toc = archive->FindTOCForAlias("data");
        std::string text = ReadAll(archive->FileOpen(toc, "scenarios/mp/river.sgb"));
        EXPECT_TRUE(text == "(none)" || text == longText) << round;
        opened += text == longText;
        ArchiveManager::UnLoadArchive(id);
    }
    // Without this the loop would also pass if no archive were ever opened.
    EXPECT_GT(opened, 0);
    EXPECT_EQ(ArchiveManager::LoadArchive(u"no/such.zip", "x"), ArchiveManager::InvalidArchiveID);
}

TEST(Services, PackInPiecesAndUnpackExactly)
{
    std::string text;
    for (int i = 0; i < 20'000; ++i)
    {
        text += std::to_string(i * i);
    }
    Compressor compressor(text.data(), text.size());
    std::string packed, piece(1000, 0);
    Compressor::Status status;
    do
    {
        size_t got = 0;
        status = compressor.Read(piece.data(), piece.size(), got);
        // Appended before the status is looked at, so bytes that come along with End are kept.
        packed.append(piece, 0, got);
    } while (status == Compressor::More);
    ASSERT_EQ(status, Compressor::End);
    EXPECT_LT(packed.size(), text.size());

    std::string out(text.size() + 1, 0);
    EXPECT_TRUE(Expander::Expand(packed.data(), packed.size(), out.data(), text.size()));
    EXPECT_EQ(out.substr(0, text.size()), text);
    // The size must match exactly: one byte less or more is refused, as is input that lacks its
    // last 5 bytes.
    EXPECT_FALSE(Expander::Expand(packed.data(), packed.size(), out.data(), text.size() - 1));
    EXPECT_FALSE(Expander::Expand(packed.data(), packed.size(), out.data(), text.size() + 1));
    EXPECT_FALSE(Expander::Expand(packed.data(), packed.size() - 5, out.data(), text.size()));
    EXPECT_FALSE(Expander::Expand("nonsense", 8, out.data(), 8));
}

TEST(Services, ChecksumsReadFromTheStart)
{
    RamStream stream;
    stream.Write("123456789", 9);
    CRCAccumulator crc;
    // The write left the position at 9, yet both checksums must cover all nine digits. 0xCBF43926
    // is the well-known CRC-32 check value for this text.
    CRCAddStream(crc, stream);
    EXPECT_EQ(crc.crc, 0xCBF43926);
    EXPECT_EQ(MD5Digest(stream)[0], 0x25);
}
