#pragma once

#include "match/campaign/CampaignState.h"

/// Only one campaign is open at a time. Who looks into others keeps one of these meanwhile: when it goes, the
/// one that was open is open again.
class KeptCampaign
{
public:
    KeptCampaign() : mCampaign(CampaignState::Get() ? CampaignState::Get()->GetCurrentCampaign() : nullptr) {}
    ~KeptCampaign()
    {
        if (CampaignState* state = CampaignState::Get())
        {
            state->SetCampaign(mCampaign);
        }
    }
    KeptCampaign(const KeptCampaign&) = delete;
    KeptCampaign& operator=(const KeptCampaign&) = delete;

private:
    const CampaignDesc* mCampaign;
};
