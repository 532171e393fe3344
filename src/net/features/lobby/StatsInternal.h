#pragma once

#include <memory>
#include <vector>

#include "net/features/StatsInterface.h"
#include "net/features/StatsReport.h"

namespace Net
{

class StatsService;

/// Builds one report at a time, and keeps those that wait for the service's question.
class StatsInternal : public StatsInterface
{
public:
    static StatsInternal& Get();

    explicit StatsInternal(StatsService& service) : mService(service) {}

    std::uint32_t GetReportPolicy() override { return mPolicy; }

    bool BeginReport(std::uint64_t matchId) override;
    bool SetReportSchema(std::string_view name, std::uint32_t version) override;
    std::int32_t AddTable(std::int32_t parent, std::string_view name) override;
    std::int32_t AddColumn(std::int32_t table, std::string_view name, ColumnType type) override;
    bool FinalizeSchema(std::uint32_t& crc) override;

    bool BeginRow(std::int32_t table) override;
    bool SetUnsignedInt64(std::int32_t column, std::uint64_t value) override;
    bool SetInt64(std::int32_t column, std::int64_t value) override;
    bool SetString(std::int32_t column, std::string_view value) override;
    bool SetFloat(std::int32_t column, float value) override;
    bool SetUnsignedInt(std::int32_t column, std::uint32_t value) override;
    bool SetInt(std::int32_t column, std::int32_t value) override;
    bool EndRow() override;

    bool EndReport(bool keep) override;

    // For the service.

    /// It names one at each login.
    void SetReportPolicy(std::uint32_t policy) { mPolicy = policy; }
    /// Sends the oldest report that is kept for the match. False without one, and without a service.
    bool PostStoredStats(std::uint64_t matchId);
    /// Forgets that report.
    void DropStoredStats(std::uint64_t matchId);

private:
    struct PendingReport
    {
        enum class State
        {
            DefiningSchema,
            WritingRows,
            Unnamed
        };

        std::uint64_t matchId = ~std::uint64_t(0);
        State state = State::Unnamed;
        std::uint32_t schemaCrc = 0;
        std::unique_ptr<StatsReport> contents; // null: no report is open
        StatsReport::Row* row = nullptr;       // that takes the values
    };

    bool IsIn(PendingReport::State state) const { return mCurrent.contents && mCurrent.state == state; }
    const StatsReport::Table* FindTable(std::int32_t id) const;
    template<class Field> bool Set(std::int32_t column, typename Field::Value value);
    bool Post(const PendingReport& report);

    StatsService& mService;
    std::uint32_t mPolicy = 1; // every match
    PendingReport mCurrent;
    std::vector<PendingReport> mStored;
};

}
