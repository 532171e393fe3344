#pragma once

#include <string>

#include "kits/pack/HostInterfaces.h"

class CampaignState;
struct GameInfo;

/// Tells the HUD which campaign and mission is being played.
class CampaignInterfaceImp final : public CampaignInterface
{
public:
    CampaignInterfaceImp(const CampaignState& state, const GameInfo& info) : mState(state), mInfo(info) {}

    bool IsCampaignGame() override;
    const char16_t* GetCampaignName() override; // null without a campaign
    int GetMissionCount() override;
    int GetCurrentMission() override;
    const char16_t* GetCurrentMissionName() override; // null without a mission; valid until the next call

private:
    const CampaignState& mState;
    const GameInfo& mInfo;
    std::u16string mMissionName;
};
