#include "match/campaign/CampaignInterfaceImp.h"

#include "match/campaign/CampaignState.h"
#include "match/setup/GameInfo.h"
#include "world/WorldManager.h"

bool CampaignInterfaceImp::IsCampaignGame()
{
    return mInfo.gameType == GameInfo::Campaign && mState.HasCampaign();
}

const char16_t* CampaignInterfaceImp::GetCampaignName()
{
    const CampaignDesc* campaign = mState.GetCurrentCampaign();
    return campaign ? campaign->name.c_str() : nullptr;
}

int CampaignInterfaceImp::GetMissionCount()
{
    const CampaignDesc* campaign = mState.GetCurrentCampaign();
    return campaign ? campaign->GetMissionCount() : 0;
}

int CampaignInterfaceImp::GetCurrentMission()
{
    return mState.GetScenarioIndex();
}

const char16_t* CampaignInterfaceImp::GetCurrentMissionName()
{
    const CampaignDesc::Mission* mission = mState.GetCurrentMission();
    if (!mission)
    {
        return nullptr;
    }
    mMissionName = WorldManager::Get()->GetScenarioDesc(mission->mission, false, -1).name.text;
    return mMissionName.c_str();
}
