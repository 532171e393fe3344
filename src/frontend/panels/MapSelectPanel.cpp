#include "frontend/panels/MapSelectPanel.h"

#include "frontend/panels/MapInfoPanel.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "world/WorldManager.h"

void MapSelectPanel::BindWidgets()
{
    BindProxy(mList, "CampaignListBox");
    BindProxy(mPlay, "bttnPlayMission");
    BindProxy(mMission, "Mission");
    BindProxy(mScreenshot, "CampaignScreenshot");
    BindProxy(mCompleted, "completed");
    BindProxy(mDescription, "CampaignDescription");

    const auto onSelection = [this](UI::ListBox*, int item) { OnSelectionChanged(item); };
    mList.BindListBoxSelChanged(onSelection);
    mList.BindListBoxSelChangedRepeat(onSelection);
    mList.BindListBoxItemActivated([this](UI::ListBox*, int item) { OnItemActivated(item); });
    mPlay.BindButtonClicked([this](UI::Button*) { Play(); });
}

void MapSelectPanel::OnActivate(bool isActive)
{
    mDescription.SetEnabled(isActive);
    if (!isActive)
    {
        mList.DeleteAllItems();
        mIsDirty = true;
        return;
    }
    mCompleted.Hide();
    Refresh();
    if (mList.GetItemCount() > 0)
    {
        mList.SelectItem(mSelected >= 0 && mSelected < mList.GetItemCount() ? mSelected : 0);
    }
}

void MapSelectPanel::SetCampaign(std::string_view name)
{
    mCampaign = name;
    PopulateMissions();
    mPlay.Disable(); // until a mission is selected
}

void MapSelectPanel::Refresh()
{
    if (mIsDirty)
    {
        PopulateMissions();
    }
    mPlay.SetEnabled(mList.GetSelectedIndex() != UI::ListBox::LBI_Null);
}

void MapSelectPanel::PopulateMissions()
{
    mIsDirty = false;
    mList.DeleteAllItems();
    mRows.clear();
    mScenarios.clear();
    CampaignManager* campaigns = CampaignManager::Get();
    const CampaignDesc* campaign =
        campaigns && !mCampaign.empty() ? campaigns->FindCampaignByName(mCampaign) : nullptr;
    CampaignState* state = CampaignState::Get();
    if (!campaign || !state)
    {
        return;
    }
    state->SetCampaign(campaign);
    const int limit = Plat::Options::Exist("unlock_all_missions") ? INT_MAX : state->GetMaxMission();
    for (int i = 0; i <= limit && i < campaign->GetMissionCount(); ++i)
    {
        const std::string& name = campaign->GetMission(i)->mission;
        const ScenarioDesc scenario = WorldManager::Get()->FindScenarioDesc(campaign->packIndex, name);
        if (scenario.IsNull())
        {
            dbTimeStampedTracefAux("Can't find Scenario %s", name);
            continue;
        }
        AddMission(scenario, i + 1, i < limit);
    }
}

void MapSelectPanel::AddMission(const ScenarioDesc& scenario, int number, bool isCompleted)
{
    std::u16string name = scenario.name.text;
    if (scenario.scenarioType != ScenarioDesc::SinglePlayer)
    {
        dbTimeStampedTracefAux("Scenario %s needs to be saved as a Single Player mission.",
                               scenario.baseName);
        name += u" >>>> RE-SAVE AS SINGLE PLAYER MISSION!";
    }
    Row& row = *mRows.emplace_back(std::make_unique<Row>());
    row.RegisterProxy(row.number, "txtMapNumber");
    row.RegisterProxy(row.name, "txtMapName");
    row.RegisterProxy(row.disabled, "disable");
    row.RegisterProxy(row.thumbnail, "CampaignThumbnail");
    const int item = mList.AddItem("");
    mList.BindCustomItem(item, row);
    mList.SetItemData(item, mScenarios.size());
    mScenarios.push_back(scenario);

    row.name.SetText(name);
    row.number.SetText(Localizer::Number(int64_t(number)));
    row.thumbnail.SetTexture(GetScenarioPicture(scenario).c_str());
    row.isCompleted = isCompleted;
}

void MapSelectPanel::SelectIndex(int index)
{
    if (IsListed(uint64_t(index)))
    {
        mSelected = index;
        mList.SelectItem(index);
        Call(mOnSelection);
    }
}

bool MapSelectPanel::SelectByName(std::string_view name)
{
    const auto found = std::ranges::find_if(
        mScenarios, [name](const ScenarioDesc& scenario) { return StrEqualNoCase(scenario.baseName, name); });
    if (found == mScenarios.end())
    {
        return false;
    }
    SelectIndex(int(found - mScenarios.begin()));
    return true;
}

const ScenarioDesc* MapSelectPanel::GetSelected() const
{
    return IsListed(uint64_t(mSelected)) ? &mScenarios[size_t(mSelected)] : nullptr;
}

void MapSelectPanel::OnSelectionChanged(int item)
{
    if (const uint64_t index = mList.GetItemData(item); IsListed(index))
    {
        const ScenarioDesc& scenario = mScenarios[index];
        mSelected = int(index);
        mMission.SetText(scenario.name.text);
        mScreenshot.SetTexture(GetScenarioPicture(scenario).c_str());
        mCompleted.SetVisible(mRows[index]->isCompleted);
        mDescription.DeleteAllItems();
        mDescription.SetItemEnabled(mDescription.AddItem("", scenario.description.text), false);
        Call(mOnSelection);
    }
    Refresh();
}

void MapSelectPanel::OnItemActivated(int item)
{
    if (const uint64_t index = mList.GetItemData(item); IsListed(index))
    {
        mSelected = int(index);
    }
    Play();
}

void MapSelectPanel::Play()
{
    Call(mOnPlay);
}

void MapSelectPanel::Call(Hook hook) const
{
    if (hook && GetSelected())
    {
        const ScenarioDesc scenario = *GetSelected();
        hook(&scenario);
    }
}
