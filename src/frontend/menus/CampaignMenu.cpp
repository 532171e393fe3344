#include "frontend/menus/CampaignMenu.h"

#include "app/GameApp.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/GenericPromptDialog.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "world/WorldManager.h"

namespace
{
constexpr const char* singlePlayerTable = "SinglePlayer";
}

void CampaignMenu::BindWidgets()
{
    BindProxy(mMainMenu, "bttnMainMenu");
    BindProxy(mDifficulty, "cmbDifficulty");
    BindProxy(mDifficultyGroup, "Difficulty");
    BindProxy(mCampaigns, "cmbCampaign");
    BindProxy(mCredits, "cmdHvn_Credits");
    BindProxy(mProfileName, "Name");
    AddPanel(mMissions);

    mMainMenu.BindButtonClicked([this](UI::Button*) { OnMainMenu(); });
    mCredits.BindButtonClicked([this](UI::Button*) { OnCredits(); });
    mMissions.SetPlayHook([this](const ScenarioDesc* scenario) { PlayMission(*scenario); });
    mMissions.SetSelectionHook([this](const ScenarioDesc* scenario) { OnMissionSelected(*scenario); });
    const auto onCampaign = [this](UI::ListBox*, int) { OnCampaignSelected(); };
    mCampaigns->BindListBoxSelChanged(onCampaign);
    mCampaigns->BindListBoxSelChangedRepeat(onCampaign);
}

void CampaignMenu::OnActivate(UI::Screen*, bool isActive)
{
    if (!isActive)
    {
        SaveSelections();
        return;
    }
    SetStatusText({});
    GetFrontEnd()->SetRoute(UIFrontEnd::ToCampaign);
    mMissions.SetCampaign({});
    mProfileName.SetText(GameApp::Get()->GetPlayerName());
    GameAppData::Get()->gameInfo.campaignDifficulty = GetStoredDifficulty();
    FillDifficultyList();

    const std::string lastCampaign = ProfileTable(singlePlayerTable).GetString("sp_campaign");
    const std::string lastMission = ProfileTable(singlePlayerTable).GetString("sp_selectedmap");
    FillCampaignList(lastCampaign);
    mMissions.SelectByName(lastMission);
    UpdateTutorialPrompt();
    mMissions.SelectIndex(mFurthestMission);
}

int CampaignMenu::GetStoredDifficulty()
{
    int32_t difficulty = DefaultDifficulty;
    if (const ProfileTable table(singlePlayerTable); table)
    {
        LCGetInt(*table, "sp_difficulty", difficulty);
    }
    return difficulty >= 0 && difficulty < DifficultyCount ? difficulty : DefaultDifficulty;
}

void CampaignMenu::FillDifficultyList()
{
    constexpr int firstName = 1700, firstTooltip = 1690;
    mDifficulty->DeleteAllItems();
    for (int difficulty = 0; difficulty < DifficultyCount; ++difficulty)
    {
        mDifficulty->AddItem("", Localizer::GetString(firstName + difficulty), uint32_t(difficulty));
        mDifficulty->SetItemTooltip(difficulty, "tooltip", Localizer::GetString(firstTooltip + difficulty));
    }
    mDifficulty->SelectItem(GameAppData::Get()->gameInfo.campaignDifficulty);
}

void CampaignMenu::FillCampaignList(const std::string& lastCampaign)
{
    CampaignManager& campaigns = *CampaignManager::Get();
    mCampaigns->DeleteAllItems();
    int chosen = 0;
    for (int i = 0; i < campaigns.GetCampaignCount(); ++i)
    {
        const CampaignDesc& campaign = campaigns.GetCampaign(i);
        FEHelpers::AddIconComboItem(mCampaigns, "", campaign.name, campaign.GetKeyHash());
        chosen = StrEqualNoCase(campaign.key, lastCampaign) ? i : chosen;
    }
    const int preselected = mCampaigns->FindItemData(std::exchange(mPreselected, 0));
    mCampaigns->SelectItem(preselected != UI::ListBox::LBI_Null ? preselected : chosen);
}

bool CampaignMenu::IsTutorialCompleted()
{
    static constexpr const char* lessons[] = {"BasicTutorial_Completed", "InfantryTutorial_Completed",
                                              "BuildingTutorial_Completed", "ArmourTutorial_Completed"};
    return std::ranges::all_of(
        lessons, [](const char* lesson) { return ProfileTable("VESK").GetString(lesson) == "true"; });
}

/// The tutorial is offered once, and only to players who haven't finished it.
void CampaignMenu::UpdateTutorialPrompt()
{
    const bool wasOffered = ProfileTable(singlePlayerTable).GetString("sp_tutorial_popup_shown") == "true";
    mIsTutorialPromptPending = !wasOffered && !IsTutorialCompleted();
}

void CampaignMenu::SaveSelections()
{
    const CampaignDesc* campaign = GetSelectedCampaign();
    if (const ProfileTable table(singlePlayerTable); table)
    {
        LCSetInt(*table, "sp_difficulty", GetSelectedDifficulty());
        table->SetString("sp_campaign", campaign ? campaign->key : "");
        if (const ProfileTable lastPlayed("LastPlayedCampaigns");
            lastPlayed && campaign && !campaign->group.empty())
        {
            lastPlayed->SetString(campaign->group, campaign->key);
        }
        table->SetString("sp_selectedmap", mMissions.GetSelected() ? mMissions.GetSelected()->baseName : "");
        if (!mIsTutorialPromptPending)
        {
            table->SetString("sp_tutorial_popup_shown", "true");
        }
    }
    SaveCurrentProfile();
}

const CampaignDesc* CampaignMenu::GetSelectedCampaign()
{
    const uint64_t hash = mCampaigns->GetItemData(mCampaigns->GetSelectedIndex());
    return hash == UI::ListBox::NULLITEMDATA ? nullptr
                                             : CampaignManager::Get()->FindCampaignByHash(uint32_t(hash));
}

int CampaignMenu::GetSelectedDifficulty()
{
    const int selected = mDifficulty->GetSelectedIndex();
    return selected == UI::ListBox::LBI_Null ? DefaultDifficulty : int(mDifficulty->GetItemData(selected));
}

void CampaignMenu::SetStatusText(const LocString& text)
{
    if (TabBarForm* tabs = GetFrontEnd()->GetTabBar())
    {
        tabs->SetStatusText(text);
    }
}

void CampaignMenu::OnMainMenu()
{
    if (CampaignState* state = CampaignState::Get())
    {
        state->CloseState();
    }
    GetFrontEnd()->ReturnToMainMenu();
}

void CampaignMenu::OnCredits()
{
    const CampaignDesc* campaign = GetSelectedCampaign();
    if (campaign && campaign->creditsMovie != Dictionary::Key::INVALID)
    {
        GetFrontEnd()->PlayMovie(Dictionary::Instance().GetString(campaign->creditsMovie), {},
                                 [this] { GetFrontEnd()->SetRequest(UIFrontEnd::ShowCampaign); });
    }
}

void CampaignMenu::OnCampaignSelected()
{
    const CampaignDesc* campaign = GetSelectedCampaign();
    if (!campaign)
    {
        return;
    }
    mCredits.SetEnabled(campaign->creditsMovie != Dictionary::Key::INVALID);
    mMissions.SetCampaign(campaign->key);
    SetStatusText(campaign->name);
    mFurthestMission = CampaignState::Get() ? CampaignState::Get()->GetMaxMission() : 0;
    mMissions.SelectIndex(0); // stays when the campaign is won: there is no furthest mission then
    mMissions.SelectIndex(mFurthestMission);
}

/// A counterattack goes on with the world, and so with the difficulty, of the mission before.
void CampaignMenu::OnMissionSelected(const ScenarioDesc& scenario)
{
    const CampaignDesc* campaign = GetSelectedCampaign();
    const CampaignDesc::Mission* mission =
        campaign ? campaign->GetMission(campaign->FindMission(scenario)) : nullptr;
    mDifficultyGroup.SetVisible(!mission || mission->counterattack < 0);
}

void CampaignMenu::PlayMission(const ScenarioDesc& scenario)
{
    constexpr int tutorialFirst = 60832;
    if (scenario.maxPlayers == 0)
    {
        return;
    }
    if (mIsTutorialPromptPending)
    {
        GetFrontEnd()->GetPromptDialog().Show(Localizer::GetString(tutorialFirst),
                                              [this](bool isWanted) { OnTutorialAnswer(isWanted); });
        return;
    }
    GameInfo& info = GameAppData::Get()->gameInfo;
    info.SetupFromScenario(scenario);
    if (!FEHelpers::CheckMatchSetup())
    {
        return;
    }
    info.campaignDifficulty = GetSelectedDifficulty();
    const CampaignDesc* campaign = GetSelectedCampaign();
    const int mission = campaign ? campaign->FindMission(scenario) : -1;
    if (CampaignState* state = CampaignState::Get(); state && mission >= 0)
    {
        state->SetCampaign(campaign);
        state->SetScenario(mission);
    }
    StartCampaignMatch();
}

bool CampaignMenu::SetUpTutorial()
{
    GameInfo& info = GameAppData::Get()->gameInfo;
    info.SetupFromScenario(WorldManager::Get()->GetScenarioDesc("Tutorial", false, -1));
    if (!FEHelpers::CheckMatchSetup())
    {
        return false;
    }
    info.campaignDifficulty = DefaultDifficulty;
    if (CampaignState* state = CampaignState::Get())
    {
        state->CloseState();
    }
    return true;
}

void CampaignMenu::OnTutorialAnswer(bool isWanted)
{
    GetFrontEnd()->GetPromptDialog().Close();
    mIsTutorialPromptPending = false;
    if (isWanted && SetUpTutorial())
    {
        StartCampaignMatch();
    }
    else if (!isWanted && mMissions.GetSelected())
    {
        PlayMission(*mMissions.GetSelected());
    }
}

void CampaignMenu::StartCampaignMatch()
{
    FEHelpers::LaunchMatch();
    SaveSelections();

    const GameInfo& info = GameAppData::Get()->gameInfo;
    CampaignState* state = CampaignState::Get();
    const auto hasState = [&] {
        return info.gameType == GameInfo::Campaign && state && state->HasCampaign();
    };
    if (!hasState() && state && state->SetCampaignForScenario(info.scenario))
    {
        dbTimeStampedTracefAux(
            "CAMPAIGN MENU -- Game started with invalid campaign state, but found matching campaign");
    }
    if (!hasState())
    {
        dbTimeStampedTracefAux(
            "CAMPAIGN MENU -- Starting game with an invalid campaign state (probably playing a test map)");
    }
    else if (const CampaignDesc* campaign = state->GetCurrentCampaign())
    {
        dbTimeStampedTracefAux("CAMPAIGN MENU -- Starting game with campaign '%s' on mission %d",
                               campaign->key, state->GetScenarioIndex() + 1);
    }
    else
    {
        dbTimeStampedTracefAux(
            "CAMPAIGN MENU -- Starting game with valid campaign state, pointing to unknown campaign!");
    }
}
