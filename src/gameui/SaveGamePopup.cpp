#include "gameui/SaveGamePopup.h"

#include "gameui/GameUI.h"
#include "match/GameObj.h"
#include "match/campaign/CampaignServices.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"
#include "world/WorldManager.h"

SaveGamePopup::SaveGamePopup(GameUI& ui) : NamePopup(ui, "SaveGamePopup")
{
    SetTexts(Localizer::GetString(60852), Localizer::GetString(43307), Localizer::GetString(43301));
}

bool SaveGamePopup::IsInCampaign() const
{
    return mUI.GetMatch().IsCampaign() && CampaignServices::Get().HasCampaign();
}

void SaveGamePopup::OnAccepted(const std::u16string& name)
{
    constexpr int title = 6091, text = 6092;
    ScenarioDesc saved;
    const bool isSaved = IsInCampaign() ? CampaignServices::Get().SaveMatch(name, ScenarioDesc::PlayerSave)
                                        : AppServices::Get().SaveGame(name, ScenarioDesc::PlayerSave, saved);
    if (!isSaved)
    {
        mUI.Tell(Localizer::GetString(title), Localizer::GetString(text));
        return;
    }
    Close();
}
