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

    uint32_t GetReportPolicy() override { return mPolicy; }

    bool BeginReport(uint64_t matchId) override;
    bool SetReportSchema(std::string_view name, uint32_t version) override;
    int32_t AddTable(int32_t parent, std::string_view name) override;
    int32_t AddColumn(int32_t table, std::string_view name, ColumnType type) override;
    bool FinalizeSchema(uint32_t& crc) override;

    bool BeginRow(int32_t table) override;
    bool SetUnsignedInt64(int32_t column, uint64_t value) override;
    bool SetInt64(int32_t column, int64_t value) override;
    bool SetString(int32_t column, std::string_view value) override;
    bool SetFloat(int32_t column, float value) override;
    bool SetUnsignedInt(int32_t column, uint32_t value) override;
    bool SetInt(int32_t column, int32_t value) override;
    bool EndRow() override;

    bool EndReport(bool keep) override;

    // For the service.

    /// It names one at each login.
    void SetReportPolicy(uint32_t policy) { mPolicy = policy; }
    /// Sends the oldest report that is kept for the match. False without one, and without a service.
    bool PostStoredStats(uint64_t matchId);
    /// Forgets that report.
    void DropStoredStats(uint64_t matchId);

private:
    struct PendingReport
    {
        enum class State
        {
            DefiningSchema,
            WritingRows,
            Unnamed
        };

        uint64_t matchId = ~uint64_t(0);
        State state = State::Unnamed;
        uint32_t schemaCrc = 0;
        std::unique_ptr<StatsReport> contents; // null: no report is open
        StatsReport::Row* row = nullptr;       // that takes the values
    };

    bool IsIn(PendingReport::State state) const { return mCurrent.contents && mCurrent.state == state; }
    const StatsReport::Table* FindTable(int32_t id) const;
    template<class Field> bool Set(int32_t column, typename Field::Value value);
    bool Post(const PendingReport& report);

    StatsService& mService;
    uint32_t mPolicy = 1; // every match
    PendingReport mCurrent;
    std::vector<PendingReport> mStored;
};

}
