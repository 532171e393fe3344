#include "frontend/menus/MenuForms.h"

#include "frontend/core/FormFactories.h"
#include "frontend/menus/AchievementForm.h"
#include "frontend/menus/CampaignMenu.h"
#include "frontend/menus/GameHistoryForm.h"
#include "frontend/menus/MainMenu.h"
#include "frontend/menus/OptionsMenu.h"
#include "frontend/menus/SmallMenus.h"

void RegisterMenuForms(FormFactories& forms)
{
    forms.Add<MainMenu>("FE_mm_01");
    forms.Add<MultiplayerMenuPopup>("MultiplayerMenuPopup");
    forms.Add<IPJoin>("IPJoin");
    forms.Add<CampaignMenu>("OstraOnlineCampaign");
    forms.Add<OptionsMenu>("OptionsMenu");
    forms.Add<ExtrasMenu>("extras");
    forms.Add<AchievementForm>("Achievements");
    forms.Add<GameHistoryForm>("GameHistory");
}
