/*
 * Builds a statistics report step by step and sends it, at once or when the service asks for it.
 * The calls have an order that the state of the current report enforces: begin, name the schema,
 * add tables and columns, finalize, write rows, end. A call out of turn changes nothing and
 * returns false or -1. Ending moves the report out of the current slot, either straight into a
 * request or into the stored list, where it is found again by its match id.
 */
#include "net/features/lobby/StatsInternal.h"

#include <algorithm>

#include "kits/calc/Hash.h"
#include "kits/fault/Fault.h"
#include "net/core/Implementation.h"
#include "net/core/NetworkManager.h"
#include "net/features/IdText.h"
#include "net/online/Requests.h"
#include "net/online/Services.h"

namespace Net
{

StatsInternal& StatsInternal::Get()
{
    return GetImplementation<StatsInternal>(NetworkManager::Get()->GetStatsInterface());
}

bool StatsInternal::BeginReport(uint64_t matchId)
{
    // The contents pointer doubles as the mark of an open report, so a second one has to wait for
    // EndReport.
    if (mCurrent.contents)
    {
        return false;
    }
    mCurrent.matchId = matchId;
    mCurrent.contents = std::make_unique<StatsReport>();
    return true;
}

// The schema

bool StatsInternal::SetReportSchema(std::string_view name, uint32_t version)
{
    if (!IsIn(PendingReport::State::Unnamed))
    {
        return false;
    }
    mCurrent.contents->name = name;
    mCurrent.contents->version = version;
    mCurrent.state = PendingReport::State::DefiningSchema;
    return true;
}

// A table's id is its index in the list. The contents are dereferenced unchecked, so callers test
// IsIn first, and the pointer returned doesn't outlast the next AddTable.
const StatsReport::Table* StatsInternal::FindTable(int32_t id) const
{
    const std::vector<StatsReport::Table>& tables = mCurrent.contents->tables;
    return id >= 0 && id < std::ssize(tables) ? &tables[size_t(id)] : nullptr;
}

int32_t StatsInternal::AddTable(int32_t parent, std::string_view name)
{
    if (!IsIn(PendingReport::State::DefiningSchema) || (parent != TopLevel && !FindTable(parent)))
    {
        return -1;
    }
    std::vector<StatsReport::Table>& tables = mCurrent.contents->tables;
    const auto id = uint32_t(tables.size());
    tables.push_back({id, std::string(name), parent, {}});
    return int32_t(id);
}

int32_t StatsInternal::AddColumn(int32_t table, std::string_view name, ColumnType type)
{
    if (!IsIn(PendingReport::State::DefiningSchema) || !FindTable(table))
    {
        return -1;
    }
    StatsReport& report = *mCurrent.contents;
    // Column ids count through the whole report and not per table: after two columns in table 0,
    // the first column of table 1 gets id 2. Set relies on this when it uses the id as an index.
    const auto id = uint32_t(report.columns.size());
    report.columns.push_back({id, uint32_t(table), std::string(name), type});
    report.tables[size_t(table)].columns.push_back(id);
    return int32_t(id);
}

bool StatsInternal::FinalizeSchema(uint32_t& crc)
{
    if (!IsIn(PendingReport::State::DefiningSchema))
    {
        return false;
    }
    const ByteVector schema = mCurrent.contents->EncodeSchema();
    // The checksum covers the encoded schema without the rows. It is kept because Post sends it
    // along later, so the schema must not change from here on, which the new state ensures.
    crc = mCurrent.schemaCrc = Crc32Update(0, schema.data(), schema.size());
    mCurrent.state = PendingReport::State::WritingRows;
    return true;
}

// Rows

bool StatsInternal::BeginRow(int32_t table)
{
    StatsReport::Row* parent = mCurrent.row;
    // Rows nest as their tables do: a top-level table needs that no row is open, and a child table
    // needs an open row of its parent table. The state test comes first, as FindTable needs an
    // open report.
    if (!IsIn(PendingReport::State::WritingRows) || !FindTable(table) ||
        FindTable(table)->parent != (parent ? parent->table : TopLevel))
    {
        return false;
    }
    auto& siblings = parent ? parent->children : mCurrent.contents->rows;
    // The list holds its rows through smart pointers, so this raw pointer stays valid when later
    // siblings make the list grow.
    mCurrent.row = siblings.emplace_back(new StatsReport::Row{table, parent, {}, {}}).get();
    return true;
}

template<class Field> bool StatsInternal::Set(int32_t column, typename Field::Value value)
{
    StatsReport::Row* row = mCurrent.row;
    // BeginRow alone sets the row, so an open row also proves that there are contents and that the
    // schema is final.
    if (!row || column < 0 || column >= std::ssize(mCurrent.contents->columns))
    {
        return false;
    }
    const StatsReport::Column& declared = mCurrent.contents->columns[size_t(column)];
    // The type must match exactly, without conversion, the column must belong to the table of the
    // open row, and a row takes one value for each column.
    if (declared.type != Field::Type || int32_t(declared.table) != row->table ||
        std::ranges::count(row->values, declared.id, &StatsReport::FieldValue::column) > 0)
    {
        return false;
    }
    row->values.push_back(std::make_unique<Field>(declared.id, std::move(value)));
    return true;
}

bool StatsInternal::SetUnsignedInt64(int32_t column, uint64_t value)
{
    return Set<StatsReport::FieldValueUnsignedInt64>(column, value);
}

bool StatsInternal::SetInt64(int32_t column, int64_t value)
{
    return Set<StatsReport::FieldValueInt64>(column, value);
}

bool StatsInternal::SetString(int32_t column, std::string_view value)
{
    return Set<StatsReport::FieldValueString>(column, std::string(value));
}

bool StatsInternal::SetFloat(int32_t column, float value)
{
    return Set<StatsReport::FieldValueFloat>(column, value);
}

bool StatsInternal::SetUnsignedInt(int32_t column, uint32_t value)
{
    return Set<StatsReport::FieldValueUnsignedInt>(column, value);
}

bool StatsInternal::SetInt(int32_t column, int32_t value)
{
    return Set<StatsReport::FieldValueInt>(column, value);
}

bool StatsInternal::EndRow()
{
    if (!mCurrent.row)
    {
        return false;
    }
    // Goes back to the enclosing row, which can take further values and children. After a
    // top-level row this is null, and values are refused until the next BeginRow.
    mCurrent.row = mCurrent.row->parent;
    return true;
}

// Sending

bool StatsInternal::EndReport(bool keep)
{
    if (!mCurrent.contents)
    {
        return false;
    }
    // The exchange leaves an empty, unnamed report behind, so BeginReport works again whatever
    // becomes of this one. True tells that a report was open, not that its request started.
    PendingReport report = std::exchange(mCurrent, {});
    if (keep)
    {
        mStored.push_back(std::move(report));
    }
    else
    {
        Post(report);
    }
    return true;
}

bool StatsInternal::Post(const PendingReport& report)
{
    const StatsReport& contents = *report.contents;
    return StartRequest(mService.PostStats(contents.EncodeSchema(), contents.EncodeRows(), contents.name,
                                           contents.version, report.schemaCrc)) >= 0;
}

bool StatsInternal::PostStoredStats(uint64_t matchId)
{
    // Reports are appended as they end, so the first match found is the oldest one.
    const auto found = std::ranges::find(mStored, matchId, &PendingReport::matchId);
    if (found == mStored.end())
    {
        dbTimeStampedTracefAux("PostStoredStats: matchID = %s is unknown", FormatID(matchId));
        return false;
    }
    const bool isPosted = Post(*found);
    // The report is dropped whether or not its request started, so there is one attempt for each.
    // It has to stay until Post has read it.
    mStored.erase(found);
    return isPosted;
}

void StatsInternal::DropStoredStats(uint64_t matchId)
{
    if (const auto found = std::ranges::find(mStored, matchId, &PendingReport::matchId);
        found != mStored.end())
    {
        mStored.erase(found);
    }
}

}
