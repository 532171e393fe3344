#include "match/campaign/CampaignServices.h"

namespace
{
CampaignServices neutral;
CampaignServices* registered = &neutral;
}

void CampaignServices::Register(CampaignServices* services)
{
    registered = services ? services : &neutral;
}

CampaignServices& CampaignServices::Get()
{
    return *registered;
}
