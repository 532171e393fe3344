#pragma once

#include "match/campaign/CampaignState.h"

/// Restores the open campaign at the end of the scope. Only one campaign can be open at a time, so code that
/// reads others needs this.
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
