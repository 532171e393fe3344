/*
 * Lets two LoadArbitrators on a Hub finish loading, the second created only after the first one's
 * reports were delivered, then feeds mutated copies of the overheard reports to the first.
 */
#include <gtest/gtest.h>

#include "Hub.h"
#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "match/peers/LoadArbitrator.h"
#include "match/setup/GameInfo.h"
#include "tests/support/Mutator.h"

TEST(LoadArbitrator, WhoBeginsLateHearsThatTheOthersAreDoneAndMutatedReportsDoNoHarm)
{
    Plat::FakeClock clock;
    clock.now = 1'000'000'000;
    Plat::Time::SetClock(&clock);
    {
        GameInfo info;
        info.SetPlayerCount(2);
        for (uint32_t i = 0; i < 2; ++i)
        {
            GameInfo::PlayerSlot& slot = info.GetPlayer(i);
            slot.type = GameInfo::RemoteHuman;
            slot.stationId = StationId(i + 1);
            slot.profileId = 100 + i;
        }

        Hub hub(2);
        std::vector<std::pair<uint32_t, std::vector<uint8_t>>> reports;
        hub.overhears = [&](uint32_t channel, const auto& payload) {
            reports.emplace_back(channel, payload);
        };
        LoadArbitrator early(hub[1], info);
        early.ReportLocalProgress(1);
        early.SetLocalLoadingDone(7);
        hub.Deliver(); // nobody listens yet

        LoadArbitrator late(hub[2], info);
        clock.now += 3'000'000;
        late.ReportLocalProgress(1);
        late.SetLocalLoadingDone(7);
        // The early reports went by before this arbitrator existed, so it can't know yet that the
        // other is done.
        EXPECT_TRUE(late.IsAnyPeerLoading());
        hub.Deliver(); // ends, although both answer

        EXPECT_FALSE(early.IsAnyPeerLoading());
        EXPECT_FALSE(late.IsAnyPeerLoading());

        // Recording must stop here: payload below refers to an element of reports, and appending
        // could move it.
        hub.overhears = nullptr;
        const Fault::TestLog log;
        Mutator mutator;
        for (int round = 0; round < Mutator::Rounds(3000); ++round)
        {
            const auto& [channel, payload] = reports[mutator.Pick(reports.size())];
            // Sent from station 2, so of the two only the early arbitrator gets it.
            hub[2].SendToAll(channel, mutator.Mutate(payload));
            hub.Deliver();
        }
    }
    // The block has ended, so the arbitrators are gone before the clock is taken away.
    Plat::Time::SetClock(nullptr);
}
