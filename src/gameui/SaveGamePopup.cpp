#include "gameui/SaveGamePopup.h"

#include "gameui/GameUI.h"
#include "kits/world/World.h"
#include "kits/world/vesk/Vesk.h"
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
    constexpr int title = 6091, noRoom = 6092, tooMuch = 6120;
    ScenarioDesc saved;
    const bool isSaved = IsInCampaign() ? CampaignServices::Get().SaveMatch(name, ScenarioDesc::PlayerSave)
                                        : AppServices::Get().SaveGame(name, ScenarioDesc::PlayerSave, saved);
    if (!isSaved)
    {
        const bool isTooMuch = mUI.GetMatch().GetWorld()->GetSimManager().GetVesk()->IsTooMuchToSave();
        mUI.Tell(Localizer::GetString(title), Localizer::GetString(isTooMuch ? tooMuch : noRoom));
        return;
    }
    Close();
}
