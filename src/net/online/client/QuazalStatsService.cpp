#include "net/online/client/QuazalStatsService.h"

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "net/online/session/QuazalAsyncJob.h"

namespace Net
{

namespace
{

/// The schema goes out only when the service doesn't know it yet.
class QuazalPostStatsAsync : public AsyncJob, private QuazalAsyncJob
{
public:
    QuazalPostStatsAsync(ByteVector schema, ByteVector rows, const std::string& name, uint32_t version,
                         uint32_t schemaCrc)
        : AsyncJob("PostStatsAsync"), QuazalAsyncJob("QuazalPostStatsAsync"), mSchema(std::move(schema)),
          mRows(std::move(rows)), mKey(Fault::ToWide(name)), mVersion(version), mSchemaCrc(schemaCrc)
    {}

    bool Step() override
    {
        if (bool keepRunning = true; !IsLoggedIn(keepRunning))
        {
            return keepRunning;
        }
        if (mCall.IsInProgress())
        {
            return true;
        }
        if (mStep > 0 && !mCall.HasSucceeded())
        {
            mCall.LogResult(mCall.name);
            return false;
        }
        Quazal::OstraStatsProtocolClient* client = Session().GetSimulationStatsProtocol();
        switch (mStep++)
        {
        case 0:
            Quazal::CallGetSimulationStatsID(Begin(), client, mKey, mVersion, mSchemaCrc, &mStatsId);
            return true;
        case 1:
            if (mStatsId == NoStatsId)
            {
                Quazal::CallPostSimulationStats(Begin(), client, mKey, mVersion, mSchemaCrc, mSchema,
                                                &mStatsId);
            }
            return true;
        case 2:
            Quazal::CallPostSimulationData(Begin(), client, mStatsId, mRows);
            return true;
        default:
            dbTimeStampedTracefAux("%s: Simulation results sent to server for gid=%d\n", mCall.name,
                                   mStatsId);
            return false;
        }
    }

private:
    static constexpr uint32_t NoStatsId = ~0u;

    const ByteVector mSchema, mRows;
    const Quazal::String mKey;
    const uint32_t mVersion, mSchemaCrc;
    uint32_t mStatsId = NoStatsId;
    int mStep = 0;
};

}

StatsService::Job QuazalStatsService::PostStats(ByteVector schema, ByteVector rows, const std::string& name,
                                                uint32_t version, uint32_t schemaCrc)
{
    return std::make_unique<QuazalPostStatsAsync>(std::move(schema), std::move(rows), name, version,
                                                  schemaCrc);
}

}
