#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "match/campaign/CampaignDesc.h"

/// All campaigns of the active mod. They are read once, when the first is asked for; they never change then.
/// Main thread only.
class CampaignManager
{
public:
    /// The world manager exists already.
    static void Create();
    static void Destroy();
    static CampaignManager* Get(); // null outside

    void LoadCampaigns();

    // In the order in which the menus show them.
    int GetCampaignCount();
    const CampaignDesc& GetCampaign(int index); // below the count

    // Null when there is none.
    const CampaignDesc* FindCampaignByName(std::string_view key); // in any letter case
    const CampaignDesc* FindCampaignByHash(uint32_t keyHash);

private:
    void LoadLooseFiles();
    void LoadPack(int packIndex);

    std::vector<CampaignDesc> mCampaigns;
    bool mIsLoaded = false;
};
