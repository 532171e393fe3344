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

std::vector<ScenarioDesc> SaveGamePopup::FindSaves(const std::u16string& name) const
{
    const bool isMission = mUI.GetMatch().GetInfo().scenario.scenarioType == ScenarioDesc::SinglePlayer;
    std::vector<ScenarioDesc> saves;
    WorldManager::Get()->ListSaveGames(isMission ? "Campaign:" : "Save:Skirmish\\", saves, false);
    std::erase_if(saves, [&](const ScenarioDesc& save) {
        return save.saveTitle != name || save.saveType != ScenarioDesc::PlayerSave;
    });
    return saves;
}

void SaveGamePopup::OnAccepted(const std::u16string& name)
{
    if (FindSaves(name).empty())
    {
        Save(name);
        return;
    }
    constexpr int question = 6090;
    mUI.Ask(Localizer::FormatText(question, name), [this, name] { Save(name); });
}

/// The older ones go when the new one is safe.
void SaveGamePopup::Save(const std::u16string& name)
{
    constexpr int title = 6091, text = 6092;
    const std::vector<ScenarioDesc> older = FindSaves(name);
    ScenarioDesc saved;
    const bool isSaved = IsInCampaign() ? CampaignServices::Get().SaveMatch(name, ScenarioDesc::PlayerSave)
                                        : AppServices::Get().SaveGame(name, ScenarioDesc::PlayerSave, saved);
    if (!isSaved)
    {
        mUI.Tell(Localizer::GetString(title), Localizer::GetString(text));
        return;
    }
    for (const ScenarioDesc& save : older)
    {
        WorldManager::DeleteSaveGame(save);
    }
    Close();
}
