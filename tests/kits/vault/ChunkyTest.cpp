/*
 * Checks a format of nested chunks, where folder chunks hold other chunks and data chunks hold
 * values. Writers open a chunk, fill it and close it with PopChunk; readers mirror that order, and
 * peeking lets them meet chunks in an order they don't know. Most tests write into a memory
 * stream, rewind it and read with a fresh Chunky, which begins at the stream's position. MakeModel
 * and LoadModel are a matching pair that also supplies the input for cut and mutated files.
 */
#include "kits/vault/Chunky.h"

#include "kits/fault/Fault.h"
#include "tests/support/Mutator.h"

#include <gtest/gtest.h>

namespace
{
using Bytes = std::vector<uint8_t>;

constexpr uint32_t Model = dbChannel("MODL"), Info = dbChannel("INFO"), Mesh = dbChannel("MESH"),
                   Points = dbChannel("PNTS"), Short = 0x00504D47; // an id whose first byte is zero

/// MODL "tank" { INFO: text, u32; MESH "hull" { PNTS: count, floats }; 'PMG': u8 }
Bytes MakeModel()
{
    Bytes bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    out.WriteFolderChunkName(Model, 3, "tank");
    out.WriteDataChunk(Info, 1);
    out.WriteString(u"Größe");
    out.WriteU32(0xCAFE);
    out.PopChunk();
    out.WriteFolderChunkName(Mesh, 1, "hull");
    out.WriteDataChunk(Points, 2000, 5);
    out.WriteU32(3);
    const float points[] = {1, 2.5f, -3};
    out.WriteArray(points, 3);
    out.PopChunk();
    out.PopChunk();
    out.WriteDataChunk(Short, 1);
    out.WriteU8(7);
    out.PopChunk();
    out.PopChunk();
    return bytes;
}

struct LoadedModel
{
    std::string name, title, mesh;
    uint32_t number = 0;
    std::vector<float> points;
    int last = 0;
};

// Takes the bytes by value, so the stream works on a private copy and the caller's model stays as
// it was. The name, INFO and its values are read in fixed order, the rest by id.
LoadedModel LoadModel(Bytes bytes)
{
    LoadedModel model;
    RamStream stream(bytes);
    Chunky in(stream);
    model.name = in.ReadFolderChunk(Model, 3).GetName();
    in.ReadDataChunk(Info, 1);
    in.ReadString(model.title);
    model.number = in.ReadU32();
    in.PopChunk();
    // The same header has to be passed each time: that is how the peek knows to move past a chunk
    // that no branch has read. With a new header per round, an unknown chunk would come up again
    // without end.
    for (Chunky::ChunkHeader next; in.PeekNextChunk(next);)
    {
        if (next.GetID() == Mesh)
        {
            model.mesh = in.ReadFolderChunk(Mesh, 1).GetName();
            in.ReadDataChunk(Points, 2000);
            // ReadCount checks the count against the bytes left for elements of this size, so a
            // damaged count throws before resize can ask for huge memory.
            model.points.resize(in.ReadCount(sizeof(float)));
            in.ReadArray(model.points.data(), model.points.size());
            in.PopChunk();
            in.PopChunk();
        }
        else if (next.GetID() == Short)
        {
            in.ReadDataChunk(Short, 1);
            model.last = in.ReadU8();
            in.PopChunk();
        }
    }
    in.PopChunk();
    return model;
}

void WriteEmpty(Chunky& out, uint32_t id, uint32_t version = 1)
{
    out.WriteFolderChunk(id, version);
    out.PopChunk();
}

// Gives the message of a Chunky::Exception and checks that its type is BadData. Other exceptions
// pass through, and "no exception" stands for an action that succeeded.
std::string ReasonOf(const std::function<void()>& action)
{
    try
    {
        action();
    }
    catch (const Chunky::Exception& error)
    {
        EXPECT_EQ(error.type, Chunky::Exception::BadData);
        return error.what();
    }
    return "no exception";
}
}

TEST(Chunky, NoChunkReachesOutOfItsFolder)
{
    Bytes bytes = MakeModel();
    EXPECT_EQ(LoadModel(bytes).points.size(), 3u);
    const std::string_view id = "PNTS";
    // The size lies 8 bytes behind the start of the id. PNTS holds a count and three floats, 4 +
    // 12 = 16 bytes, and is the last chunk in MESH, so 10 more reach out of that folder.
    const auto size = std::search(bytes.begin(), bytes.end(), id.begin(), id.end()) + 8;
    *size += 10; // into the chunk behind the folder
    EXPECT_THROW(LoadModel(bytes), Chunky::Exception);
}

TEST(Chunky, GivesBackWhatWasWritten)
{
    LoadedModel model = LoadModel(MakeModel());
    EXPECT_EQ(model.name, "tank");
    EXPECT_EQ(model.title, "Größe");
    EXPECT_EQ(model.number, 0xCAFEu);
    EXPECT_EQ(model.mesh, "hull");
    EXPECT_EQ(model.points, (std::vector<float>{1, 2.5f, -3}));
    EXPECT_EQ(model.last, 7);
}

TEST(Chunky, CutOrMutatedFilesAreReadOrRefused)
{
    const Bytes good = MakeModel();
    // Each proper prefix is tried, from no bytes at all to one byte too few, and none may load.
    for (size_t length = 0; length < good.size(); ++length)
    {
        EXPECT_THROW(LoadModel(Bytes(good.begin(), good.begin() + long(length))), fs::StreamException)
            << length;
    }

    Mutator mutator;
    int refused = 0;
    for (int round = 0; round < Mutator::Rounds(5000); ++round)
    {
        try
        {
            // Loading without an exception is fine too, as a mutation may only change a name or a
            // number. Any exception of another kind fails the test.
            LoadModel(mutator.Mutate(good));
        }
        catch (const fs::StreamException&)
        {
            ++refused;
        }
    }
    EXPECT_GT(refused, int(good.size()));
}

TEST(Chunky, LimitsHowDeepFoldersLie)
{
    Bytes bytes;
    RamStream stream(bytes);
    Chunky out(stream);
    for (int i = 0; i < 1000; ++i)
    {
        out.WriteFolderChunk(Mesh, 1);
    }
    for (int i = 0; i < 1000; ++i)
    {
        out.PopChunk();
    }

    stream.SetPosition(0);
    Chunky in(stream);
    // Has no end of its own; only an exception stops the recursion. Without a depth limit the
    // reader would reach the empty innermost folder and fail there for a missing chunk, so the
    // text of the message matters.
    std::function<void()> readAll = [&] {
        in.ReadFolderChunk(Mesh, 1);
        readAll();
    };
    EXPECT_NE(ReasonOf(readAll).find("too many"), std::string::npos);
}

TEST(Chunky, PassesOverOtherChunksOnlyOutsideFolders)
{
    const uint32_t description = dbChannel("SDSC"), preview = dbChannel("PRCH"), scene = dbChannel("SCEN");
    RamStream stream;
    Chunky out(stream);
    WriteEmpty(out, description);
    WriteEmpty(out, preview);
    WriteEmpty(out, scene);
    out.WriteFolderChunk(Model, 1);
    WriteEmpty(out, description);
    WriteEmpty(out, scene);
    out.PopChunk();

    stream.SetPosition(0);
    {
        Chunky in(stream);
        Chunky::ChunkHeader next;
        ASSERT_TRUE(in.PeekNextChunk(next, false));
        EXPECT_EQ(next.GetID(), description);
        // Given the same header again, the peek goes on from SDSC, which was not read, to PRCH.
        ASSERT_TRUE(in.PeekNextChunk(next, true));
        EXPECT_EQ(next.GetID(), preview);
        in.ReadFolderChunk(preview, 1);
        in.PopChunk();
        in.ReadFolderChunk(scene, 1);
        in.PopChunk();
    }
    stream.SetPosition(0);
    Chunky in(stream);
    // Outside of folders the read passes over SDSC and PRCH by itself to reach SCEN. Inside MODL
    // the same request is refused, because SDSC comes first there.
    in.ReadFolderChunk(scene, 1);
    in.PopChunk();
    in.ReadFolderChunk(Model, 1);
    EXPECT_EQ(ReasonOf([&] { in.ReadFolderChunk(scene, 1); }),
              "(memory): folder chunk 'SCEN' expected, found folder chunk 'SDSC'");
    in.ReadFolderChunk(description, 1); // the refusal moved nothing
    in.PopChunk();
    // Closes MODL with its SCEN unread. That one must not be found afterwards, so the next read
    // reports it as missing.
    in.PopChunk();
    EXPECT_EQ(ReasonOf([&] { in.ReadFolderChunk(scene, 1); }), "(memory): folder chunk 'SCEN' is missing");
}

TEST(Chunky, PeeksOnWithTheSameHeaderAndAgainWithAnother)
{
    RamStream stream;
    Chunky out(stream);
    out.WriteFolderChunk(Model, 1);
    WriteEmpty(out, Info);
    WriteEmpty(out, Mesh);
    WriteEmpty(out, Points);
    out.PopChunk();

    stream.SetPosition(0);
    Chunky in(stream);
    in.ReadFolderChunk(Model, 1);
    Chunky::ChunkHeader loop, other;
    ASSERT_TRUE(in.PeekNextChunk(loop));
    // A header that was not used before gets the chunk at the current place, so both see INFO.
    ASSERT_TRUE(in.PeekNextChunk(other));
    EXPECT_EQ(other.GetID(), Info);
    EXPECT_TRUE(in.ScanNextChunk(Chunky::FolderChunk, Info));
    EXPECT_FALSE(in.ScanNextChunk(Chunky::DataChunk, Info));

    ASSERT_TRUE(in.PeekNextChunk(loop)); // INFO stayed unread
    EXPECT_EQ(loop.GetID(), Mesh);
    // Inside a folder a read takes only the next chunk, so this works because the peek has really
    // moved past INFO.
    in.ReadFolderChunk(Mesh, 1);
    in.PopChunk();
    ASSERT_TRUE(in.PeekNextChunk(loop)); // MESH was read, so nothing is passed over
    EXPECT_EQ(loop.GetID(), Points);

    // A copy counts as another header: it sees PNTS again, where loop itself would move on.
    Chunky::ChunkHeader copy = loop;
    ASSERT_TRUE(in.PeekNextChunk(copy));
    EXPECT_EQ(copy.GetID(), Points);
    EXPECT_TRUE(in.SkipNextChunk());
    EXPECT_FALSE(in.PeekNextChunk(loop));
    EXPECT_FALSE(in.SkipNextChunk());
}

TEST(Chunky, TheRuleDecidesAboutNewerVersions)
{
    RamStream stream;
    Chunky out(stream);
    WriteEmpty(out, Info, 1003);

    stream.SetPosition(0);
    Chunky strict(stream);
    EXPECT_NE(ReasonOf([&] { strict.ReadFolderChunk(Info, 1000); }).find("1003"), std::string::npos);
    // Setting the rule returns the former one, which shows that refusing is the default. The
    // refused read left the chunk in place, so it can be read now.
    EXPECT_EQ(strict.SetVersionRule(Chunky::AcceptNewer), Chunky::RefuseNewer);
    EXPECT_EQ(strict.ReadFolderChunk(Info, 1000).GetVersion(), 1003u);

    stream.SetPosition(0);
    // The number given is the newest version the reader knows: 1003 is within 2000 and passes
    // under the default rule.
    EXPECT_EQ(Chunky(stream).ReadFolderChunk(Info, 2000).GetVersion(), 1003u);
}

TEST(Chunky, ReadsNothingPastTheChunkAndSkipsWhatWasLeft)
{
    RamStream stream;
    Chunky out(stream);
    for (uint32_t value : {1u, 2u})
    {
        out.WriteDataChunk(Info, 1);
        out.WriteU32(value);
        out.WriteU16(0xABCD);
        out.PopChunk();
    }

    stream.SetPosition(0);
    Chunky in(stream);
    in.ReadDataChunk(Info, 1);
    in.ReadU32();
    // Only the two bytes of the U16 are left in the chunk, though the stream goes on. The failed
    // read must not use them up, as the next line reads them.
    EXPECT_THROW(in.ReadU32(), Chunky::Exception);
    EXPECT_EQ(in.ReadU16(), 0xABCD);
    in.PopChunk();
    in.ReadDataChunk(Info, 1);
    // Nothing of the second chunk was read, so PopChunk has to skip its 6 bytes to reach the end
    // of the stream.
    in.PopChunk();
    EXPECT_EQ(stream.GetPosition(), stream.GetLength());
}

TEST(Chunky, LivesBetweenRawRecordsAndIsRewrittenInPlace)
{
    const uint32_t post = dbChannel("POST"), data = dbChannel("DATA");
    auto writePost = [&](ByteStream& stream, uint32_t value) {
        stream.SetPosition(76);
        Chunky out(stream);
        out.WriteFolderChunk(post, 1);
        out.WriteDataChunk(data, 1);
        out.WriteU32(value);
        out.PopChunk();
        out.PopChunk();
    };
    Bytes bytes(76, 'h');
    RamStream stream(bytes);
    writePost(stream, 0);
    // Closing the outer chunk leaves the position right behind it, at 120, so the raw records
    // follow without a gap.
    ASSERT_EQ(stream.GetPosition(), 76u + 44u);
    stream.Write("raw records", 11);
    const Bytes before = bytes;

    writePost(stream, 0xFFFFFFFF);
    ASSERT_EQ(bytes.size(), before.size());
    for (size_t i = 0; i < bytes.size(); ++i)
    {
        // The value is the last 4 of the 44 chunk bytes, at 116 to 119. All four turn from 0 to
        // 0xFF, and nothing else may change, neither sizes nor the records behind.
        EXPECT_EQ(bytes[i] != before[i], i >= 76 + 40 && i < 76 + 44) << i;
    }

    stream.SetPosition(76);
    Chunky in(stream);
    in.ReadFolderChunk(post, 1);
    Bytes inner = in.ReadRest();
    in.PopChunk();
    char raw[11];
    // Read from the stream itself: after PopChunk it stands at the first byte behind the folder.
    EXPECT_EQ(stream.Read(raw, 11), 11u);
    EXPECT_EQ(std::string_view(raw, 11), "raw records");
    EXPECT_FALSE(in.SkipNextChunk());

    RamStream copy(inner); // a folder's bytes are a stream of their own
    Chunky copied(copy);
    copied.ReadDataChunk(data, 1);
    EXPECT_EQ(copied.ReadU32(), 0xFFFFFFFF);
}

TEST(Chunky, RefusesWrongUse)
{
    RamStream stream;
    Chunky out(stream);
    EXPECT_NE(ReasonOf([&] { out.PopChunk(); }), "no exception");
    out.WriteFolderChunk(Model, 1);
    // Values belong in data chunks and not directly in a folder, and a data chunk can't hold
    // another chunk.
    EXPECT_NE(ReasonOf([&] { out.WriteU32(1); }), "no exception");
    out.WriteDataChunk(Info, 1);
    EXPECT_NE(ReasonOf([&] { out.WriteDataChunk(Info, 1); }), "no exception");
    out.PopChunk();
    out.PopChunk();

    // Braces are needed, as round brackets would declare a function here. Making a Chunky without
    // a stream is allowed; only its use is refused.
    Chunky none{std::unique_ptr<ByteStream>()};
    Chunky::ChunkHeader next;
    EXPECT_NE(ReasonOf([&] { none.PeekNextChunk(next); }), "no exception");
    EXPECT_NE(ReasonOf([&] { none.ReadFolderChunk(Model, 1); }), "no exception");
}
