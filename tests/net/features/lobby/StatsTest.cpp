// Reports about a match, up to the bytes that the service is given.

#include "kits/calc/Hash.h"
#include "net/features/lobby/StatsInternal.h"
#include "tests/net/Lan.h"

namespace Net
{
namespace
{

// Takes the place of the stats service and keeps a copy of what it is handed, so that a test can
// compare whole blocks. The job it returns has no work left, since the call itself records
// everything.
struct Archive : StatsService
{
    struct Posted
    {
        ByteVector schema, rows;
        std::string name;
        uint32_t version, crc;
    };

    Job PostStats(ByteVector schema, ByteVector rows, const std::string& name, uint32_t version,
                  uint32_t crc) override
    {
        struct Sent : AsyncJob
        {
            using AsyncJob::AsyncJob;
            bool Step() override { return false; }
        };
        posted.push_back({schema, rows, name, version, crc});
        return std::make_unique<Sent>("PostStatsAsync");
    }

    std::vector<Posted> posted;
};

class Reports : public testing::Test
{
protected:
    Reports() { lan.Start(0); }

    // Ends the report with true, which stores it instead of posting it: nothing reaches the
    // archive until PostStoredStats is called for the same match. The name later tells the stored
    // reports apart.
    void Keep(uint64_t matchId, const char* name)
    {
        ASSERT_TRUE(stats.BeginReport(matchId) && stats.SetReportSchema(name, 1) && stats.EndReport(true));
    }

    Fault::TestLog log;
    Lan lan;
    Archive archive;
    StatsInternal stats{archive};
    uint32_t crc = 0;
};

TEST_F(Reports, SchemaAndNestedRowsGoOutAsTwoBlocks)
{
    stats.BeginReport(7);
    stats.SetReportSchema("S", 2);
    const int match = stats.AddTable(StatsInterface::TopLevel, "M"), player = stats.AddTable(match, "P");
    const int name = stats.AddColumn(player, "n", StatsInterface::String);
    // Added second although its table is the first, so column 1 belongs to table 0 and column 0 to
    // table 1. A mix-up of the two indices would show in the bytes below.
    const int score = stats.AddColumn(match, "s", StatsInterface::Int);
    ASSERT_TRUE(stats.FinalizeSchema(crc));
    ASSERT_TRUE(stats.BeginRow(match) && stats.BeginRow(player) && stats.SetString(name, "ab") &&
                stats.EndRow() && stats.SetInt(score, -2) && stats.EndRow() && stats.EndReport(false));

    // clang-format off
    const ByteVector schema = {1, 0, 0, 0, 'S',  2, 0, 0, 0,
        2, 0, 0, 0,
            0, 0, 0, 0,  1, 0, 0, 0, 'n',  3,  1, 0, 0, 0,
            1, 0, 0, 0,  1, 0, 0, 0, 's',  0,  0, 0, 0, 0,
        2, 0, 0, 0,
            0, 0, 0, 0,  1, 0, 0, 0, 'M',  0xFE, 0xFF, 0xFF, 0xFF,  1, 0, 0, 0, 1, 0, 0, 0,
            1, 0, 0, 0,  1, 0, 0, 0, 'P',  0, 0, 0, 0,              1, 0, 0, 0, 0, 0, 0, 0};
    // One row at the top: table 0, one cell, column 1 with -2, then the count of child rows, 1.
    // The child is table 1, one cell, column 0, a text of length 2, no children. The score was set
    // after the child had ended, yet a row's own cells come before its children.
    const ByteVector rows = {1, 0, 0, 0,
        0, 0, 0, 0,  1, 0, 0, 0,  1, 0, 0, 0, 0xFE, 0xFF, 0xFF, 0xFF,  1, 0, 0, 0,
            1, 0, 0, 0,  1, 0, 0, 0,  0, 0, 0, 0, 2, 0, 0, 0, 'a', 'b',  0, 0, 0, 0};
    // clang-format on
    const Archive::Posted& posted = archive.posted.at(0);
    EXPECT_EQ(posted.schema, schema);
    EXPECT_EQ(posted.rows, rows);
    EXPECT_EQ(crc, Crc32Update(0, schema.data(), schema.size()));
    EXPECT_TRUE(posted.name == "S" && posted.version == 2 && posted.crc == crc);
}

TEST_F(Reports, MisuseIsRefusedAndLeavesNoTrace)
{
    EXPECT_FALSE(stats.SetReportSchema("S", 1) || stats.EndRow() || stats.EndReport(false) ||
                 stats.SetInt(0, 1) || stats.BeginRow(0));
    ASSERT_TRUE(stats.BeginReport(7));
    EXPECT_FALSE(stats.BeginReport(8));
    EXPECT_EQ(stats.AddTable(StatsInterface::TopLevel, "before the name"), -1);
    stats.SetReportSchema("S", 1);
    // A failed AddTable returns -1, which is not the mark for the top level, so a child of a
    // failed table fails too instead of becoming a table at the top.
    EXPECT_EQ(stats.AddTable(-1, "child of a failure"), -1);
    const int match = stats.AddTable(StatsInterface::TopLevel, "M"), player = stats.AddTable(match, "P");
    EXPECT_EQ(stats.AddColumn(2, "of no table", StatsInterface::Int), -1);
    const int score = stats.AddColumn(match, "s", StatsInterface::Int);
    const int kills = stats.AddColumn(player, "k", StatsInterface::Int);
    EXPECT_FALSE(stats.BeginRow(match));
    ASSERT_TRUE(stats.FinalizeSchema(crc));
    EXPECT_EQ(stats.AddColumn(match, "too late", StatsInterface::Int), -1);

    EXPECT_FALSE(stats.BeginRow(player));
    ASSERT_TRUE(stats.BeginRow(match));
    EXPECT_FALSE(stats.BeginRow(match));
    // In turn: a float for an integer column, a column of another table than the open row's, and
    // the indices just below and just above the existing columns 0 and 1.
    EXPECT_FALSE(stats.SetFloat(score, 1) || stats.SetInt(kills, 1) || stats.SetInt(-1, 1) ||
                 stats.SetInt(2, 1));
    EXPECT_TRUE(stats.SetInt(score, 1));
    EXPECT_FALSE(stats.SetInt(score, 2));
    EXPECT_TRUE(stats.EndRow() && stats.BeginRow(match) && stats.SetInt(score, 3) && stats.EndReport(false));
    // A row with one integer and no children takes five 32-bit numbers, 20 bytes: table, cell
    // count, column, value, child count. Two of them after the leading row count make 44, so the
    // refused calls wrote nothing and EndReport took in the row that was still open.
    EXPECT_EQ(archive.posted.at(0).rows.size(), 4u + 2 * 20);
}

TEST_F(Reports, KeptOnesWaitForTheirMatchAndGoOldestFirst)
{
    Keep(7, "first");
    Keep(9, "unwanted");
    Keep(7, "second");
    EXPECT_FALSE(stats.PostStoredStats(8));
    EXPECT_TRUE(log.Contains("PostStoredStats: matchID = [00000000:00000008] is unknown"));
    stats.DropStoredStats(9);
    EXPECT_FALSE(stats.PostStoredStats(9));
    EXPECT_TRUE(archive.posted.empty());

    // Each call posts one stored report, so match 7 needs two calls and the third finds nothing
    // left.
    EXPECT_TRUE(stats.PostStoredStats(7) && stats.PostStoredStats(7));
    EXPECT_FALSE(stats.PostStoredStats(7));
    EXPECT_TRUE(archive.posted.at(0).name == "first" && archive.posted.at(1).name == "second");
}

// Checks a kind of value in both directions. The bytes must not be empty, because the cut reader
// gets one byte less than there are. The same field then reads them whole, so a failed read must
// not spoil the next one.
template<class Field> void ExpectValue(typename Field::Value value, const ByteVector& bytes, const char* text)
{
    ByteVector written;
    ByteWriter writer(written);
    Field(0, value).Write(writer);
    EXPECT_EQ(written, bytes) << text;

    Field read(0);
    ByteReader whole(bytes), cut({bytes.data(), bytes.size() - 1});
    EXPECT_FALSE(read.Read(cut)) << text;
    EXPECT_TRUE(read.Read(whole));
    EXPECT_EQ(read.ToString(), text);
}

TEST(ReportValues, EachKindHasItsBytesAndItsText)
{
    ExpectValue<StatsReport::FieldValueInt>(-2, {254, 255, 255, 255}, "-2");
    ExpectValue<StatsReport::FieldValueUnsignedInt>(0x80000000, {0, 0, 0, 128}, "2147483648");
    ExpectValue<StatsReport::FieldValueFloat>(1.5f, {0, 0, 0xC0, 0x3F}, "1.5");
    ExpectValue<StatsReport::FieldValueString>("a", {1, 0, 0, 0, 'a'}, "a");
    ExpectValue<StatsReport::FieldValueInt64>(-1, ByteVector(8, 255), "-1");
    ExpectValue<StatsReport::FieldValueUnsignedInt64>(1ull << 32, {0, 0, 0, 0, 1, 0, 0, 0}, "4294967296");
}

}
}
