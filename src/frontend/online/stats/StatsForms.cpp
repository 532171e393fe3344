#include "frontend/online/stats/StatsForms.h"

#include "frontend/core/FormFactories.h"
#include "frontend/online/stats/OstraOnlineStatsPopup.h"
#include "frontend/online/stats/OstraOnlineStatsScreen.h"
#include "frontend/online/stats/TeamStatsPopup.h"

void RegisterStatsForms(FormFactories& forms)
{
    forms.Add<OstraOnlineStatsScreen>("OstraOnlineStatsScreen");
    forms.Add<OstraOnlineStatsPopup>(OstraOnlineStatsPopup::Name);
    forms.Add<TeamStatsPopup>(TeamStatsPopup::Name);
}
