// Makes a service's folder whose leaderboards have something to show.

#include <cstdio>

#include "tests/tools/service/SampleRanks.h"

#include "tools/service/Service.h"

int main(int count, char** arguments)
{
    // A folder that exists is refused, so the samples never mix with data already there.
    if (count != 2 || std::filesystem::exists(arguments[1]))
    {
        std::fputs("Usage: sample_ranks NEW_FOLDER\n", stderr);
        return 2;
    }
    try
    {
        // The service is a temporary and gone at the end of this statement, before AddTo works on
        // the same folder.
        Ostra::Service({.folder = arguments[1], .port = 0}).Run(0); // makes the tables
        SampleRanks::AddTo(arguments[1]);
    }
    catch (const std::runtime_error& error)
    {
        // Failures give 1, wrong usage gives 2.
        std::fprintf(stderr, "sample_ranks: %s\n", error.what());
        return 1;
    }
    std::printf("%d accounts, the first is %s; their password is '%s'\n", SampleRanks::Count,
                Fault::ToNarrow(SampleRanks::GetName(0)).c_str(),
                Fault::ToNarrow(SampleRanks::Password).c_str());
    return 0;
}
