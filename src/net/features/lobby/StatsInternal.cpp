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

bool StatsInternal::BeginReport(std::uint64_t matchId)
{
    if (mCurrent.contents)
    {
        return false;
    }
    mCurrent.matchId = matchId;
    mCurrent.contents = std::make_unique<StatsReport>();
    return true;
}

// The schema

bool StatsInternal::SetReportSchema(std::string_view name, std::uint32_t version)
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

const StatsReport::Table* StatsInternal::FindTable(std::int32_t id) const
{
    const std::vector<StatsReport::Table>& tables = mCurrent.contents->tables;
    return id >= 0 && id < std::ssize(tables) ? &tables[std::size_t(id)] : nullptr;
}

std::int32_t StatsInternal::AddTable(std::int32_t parent, std::string_view name)
{
    if (!IsIn(PendingReport::State::DefiningSchema) || (parent != TopLevel && !FindTable(parent)))
    {
        return -1;
    }
    std::vector<StatsReport::Table>& tables = mCurrent.contents->tables;
    const auto id = std::uint32_t(tables.size());
    tables.push_back({id, std::string(name), parent, {}});
    return std::int32_t(id);
}

std::int32_t StatsInternal::AddColumn(std::int32_t table, std::string_view name, ColumnType type)
{
    if (!IsIn(PendingReport::State::DefiningSchema) || !FindTable(table))
    {
        return -1;
    }
    StatsReport& report = *mCurrent.contents;
    const auto id = std::uint32_t(report.columns.size());
    report.columns.push_back({id, std::uint32_t(table), std::string(name), type});
    report.tables[std::size_t(table)].columns.push_back(id);
    return std::int32_t(id);
}

bool StatsInternal::FinalizeSchema(std::uint32_t& crc)
{
    if (!IsIn(PendingReport::State::DefiningSchema))
    {
        return false;
    }
    const ByteVector schema = mCurrent.contents->EncodeSchema();
    crc = mCurrent.schemaCrc = Crc32Update(0, schema.data(), schema.size());
    mCurrent.state = PendingReport::State::WritingRows;
    return true;
}

// Rows

bool StatsInternal::BeginRow(std::int32_t table)
{
    StatsReport::Row* parent = mCurrent.row;
    if (!IsIn(PendingReport::State::WritingRows) || !FindTable(table) ||
        FindTable(table)->parent != (parent ? parent->table : TopLevel))
    {
        return false;
    }
    auto& siblings = parent ? parent->children : mCurrent.contents->rows;
    mCurrent.row = siblings.emplace_back(new StatsReport::Row{table, parent, {}, {}}).get();
    return true;
}

template<class Field> bool StatsInternal::Set(std::int32_t column, typename Field::Value value)
{
    StatsReport::Row* row = mCurrent.row;
    if (!row || column < 0 || column >= std::ssize(mCurrent.contents->columns))
    {
        return false;
    }
    const StatsReport::Column& declared = mCurrent.contents->columns[std::size_t(column)];
    if (declared.type != Field::Type || std::int32_t(declared.table) != row->table ||
        std::ranges::count(row->values, declared.id, &StatsReport::FieldValue::column) > 0)
    {
        return false;
    }
    row->values.push_back(std::make_unique<Field>(declared.id, std::move(value)));
    return true;
}

bool StatsInternal::SetUnsignedInt64(std::int32_t column, std::uint64_t value)
{
    return Set<StatsReport::FieldValueUnsignedInt64>(column, value);
}

bool StatsInternal::SetInt64(std::int32_t column, std::int64_t value)
{
    return Set<StatsReport::FieldValueInt64>(column, value);
}

bool StatsInternal::SetString(std::int32_t column, std::string_view value)
{
    return Set<StatsReport::FieldValueString>(column, std::string(value));
}

bool StatsInternal::SetFloat(std::int32_t column, float value)
{
    return Set<StatsReport::FieldValueFloat>(column, value);
}

bool StatsInternal::SetUnsignedInt(std::int32_t column, std::uint32_t value)
{
    return Set<StatsReport::FieldValueUnsignedInt>(column, value);
}

bool StatsInternal::SetInt(std::int32_t column, std::int32_t value)
{
    return Set<StatsReport::FieldValueInt>(column, value);
}

bool StatsInternal::EndRow()
{
    if (!mCurrent.row)
    {
        return false;
    }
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

bool StatsInternal::PostStoredStats(std::uint64_t matchId)
{
    const auto found = std::ranges::find(mStored, matchId, &PendingReport::matchId);
    if (found == mStored.end())
    {
        dbTimeStampedTracefAux("PostStoredStats: matchID = %s is unknown", FormatID(matchId));
        return false;
    }
    const bool isPosted = Post(*found);
    mStored.erase(found);
    return isPosted;
}

void StatsInternal::DropStoredStats(std::uint64_t matchId)
{
    if (const auto found = std::ranges::find(mStored, matchId, &PendingReport::matchId);
        found != mStored.end())
    {
        mStored.erase(found);
    }
}

}
