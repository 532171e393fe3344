#include <gtest/gtest.h>

#include "Hub.h"
#include "kits/host/TestHost.h"
#include "match/peers/LoadArbitrator.h"
#include "match/setup/GameInfo.h"

TEST(LoadArbitrator, WhoBeginsLateHearsThatTheOthersAreDone)
{
    Plat::FakeClock clock;
    clock.now = 1'000'000'000;
    Plat::Time::SetClock(&clock);
    {
        GameInfo info;
        info.SetPlayerCount(2);
        for (std::uint32_t i = 0; i < 2; ++i)
        {
            GameInfo::PlayerSlot& slot = info.GetPlayer(i);
            slot.type = GameInfo::RemoteHuman;
            slot.stationId = StationId(i + 1);
            slot.profileId = 100 + i;
        }

        Hub hub(2);
        LoadArbitrator early(hub[1], info);
        early.ReportLocalProgress(1);
        early.SetLocalLoadingDone(7);
        hub.Deliver(); // nobody listens yet

        LoadArbitrator late(hub[2], info);
        clock.now += 3'000'000;
        late.ReportLocalProgress(1);
        late.SetLocalLoadingDone(7);
        EXPECT_TRUE(late.IsAnyPeerLoading());
        hub.Deliver(); // ends, although both answer

        EXPECT_FALSE(early.IsAnyPeerLoading());
        EXPECT_FALSE(late.IsAnyPeerLoading());
    }
    Plat::Time::SetClock(nullptr);
}
