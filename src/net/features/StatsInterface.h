#pragma once

#include <cstdint>
#include <string_view>

namespace Net
{

/// Tells the online service about a match, as nested tables with typed columns.
///
/// One report at a time: BeginReport, its schema, its tables and columns, FinalizeSchema, rows, EndReport.
/// What comes in the wrong order or has the wrong type is refused and changes nothing: false, or -1 for an
/// id.
class StatsInterface
{
public:
    enum ColumnType : uint32_t
    {
        Int = 0,
        UnsignedInt = 1,
        Float = 2,
        String = 3,
        Int64 = 4,
        UnsignedInt64 = 5
    };

    static constexpr int32_t TopLevel = -2; // parent of tables that lie in no other

    virtual ~StatsInterface() = default;

    /// For ShouldReportMatch.
    virtual uint32_t GetReportPolicy() = 0;

    virtual bool BeginReport(uint64_t matchId) = 0;
    virtual bool SetReportSchema(std::string_view name, uint32_t version) = 0;
    virtual int32_t AddTable(int32_t parent, std::string_view name) = 0;
    virtual int32_t AddColumn(int32_t table, std::string_view name, ColumnType type) = 0;
    virtual bool FinalizeSchema(uint32_t& crc) = 0;

    /// Inside the row that is open, when there is one. Its values belong to the row that was begun last.
    virtual bool BeginRow(int32_t table) = 0;
    virtual bool SetUnsignedInt64(int32_t column, uint64_t value) = 0;
    virtual bool SetInt64(int32_t column, int64_t value) = 0;
    virtual bool SetString(int32_t column, std::string_view value) = 0;
    virtual bool SetFloat(int32_t column, float value) = 0;
    virtual bool SetUnsignedInt(int32_t column, uint32_t value) = 0;
    virtual bool SetInt(int32_t column, int32_t value) = 0;
    virtual bool EndRow() = 0;

    /// Sends the report, or keeps it until the service asks for it.
    virtual bool EndReport(bool keep) = 0;
};

}
