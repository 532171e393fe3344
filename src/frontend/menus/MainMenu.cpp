#include "frontend/menus/MainMenu.h"

#include "app/GameApp.h"
#include "app/config/GraphicsSettings.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/FormRoles.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/QuitPromptDialog.h"
#include "frontend/menus/CampaignMenu.h"
#include "kits/calc/Text.h"
#include "kits/host/System.h"
#include "kits/link/MatchType.h"
#include "kits/panel/ScreenManager.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "net/core/NetworkManager.h"
#include "net/features/AccountInterface.h"
#include "net/features/AdvertisementInterface.h"
#include "world/WorldManager.h"

namespace
{
constexpr int skirmishTitle = 559095;
constexpr const char *reminderTable = "vista_fix_reminder", *reminderKey = "hide_hotfix_reminder";
}

void MainMenu::BindWidgets()
{
    static constexpr const char* artNames[] = {"art_USA",           "art_Brits",    "art_German",
                                               "art_character_QEN", "art_DLC2_usa", "art_DLC3_german"};
    BindButton(mSkirmish, "bttn_skirmish", [this] { OnSkirmishClicked(); });
    BindButton(mQuit, "bttn_quit", [this] { OnQuitClicked(); });
    BindButton(mMultiplayer, "bttn_multiplayer", [this] { OnGameListClicked(GameListRole::AllGames); });
    BindButton(mOptions, "bttn_options", [this] { GetFrontEnd()->ShowForm("OptionsMenu"); });
    BindButton(mExtras, "bttn_extras", [this] { OnExtrasClicked(); });
    BindButton(mTutorial, "bttn_tutorial", [] { CampaignMenu::SetUpTutorial() && FEHelpers::LaunchMatch(); });
    BindButton(mOperations, "bttn_operations", [this] { OnGameListClicked(GameListRole::AllOperations); });
    BindProxy(mVersion, "lblVersion");
    for (size_t i = 0; i < mEditionArt.size(); ++i)
    {
        BindProxy(mEditionArt[i], artNames[i]);
    }
    FEHelpers::BindEditionLogos(mLogos, GetScreenName().c_str());
    BindButton(mCampaign, "bttn_campaign", [this] { OnCampaignClicked(GetDefaultCampaignIndex()); });
    for (size_t i = 0; i < mGroups.size(); ++i)
    {
        BindCampaignGroup(i);
    }
    mVersion.SetText(Localizer::String2LocString(
        Fault::Format("%d.%d.%d", 2, Net::NetworkManager::ServiceMajor, Net::NetworkManager::ServiceMinor)));
}

void MainMenu::BindButton(UI::Button& button, const std::string& name, std::function<void()> onClicked)
{
    BindProxy(button, name.c_str());
    button.BindButtonClicked([onClicked = std::move(onClicked)](UI::Button*) { onClicked(); });
}

void MainMenu::BindCampaignGroup(size_t index)
{
    CampaignGroup& group = mGroups[index];
    const std::string number = std::to_string(index + 1);
    BindProxy(group.card, ("grp_campaign_" + number).c_str());
    BindProxy(group.name, ("btn_campaignName_" + number).c_str());
    BindButton(group.selectMission, "btn_selectMission_" + number, [=, this] { OnCampaignClicked(index); });
    BindButton(group.resume, "btn_continue_" + number, [=, this] { OnContinueClicked(index); });
    BindButton(group.image, "btn_image_campaign_" + number, [=, this] { OnCampaignClicked(index); });
}

void MainMenu::OnActivate(UI::Screen*, bool isActive)
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    if (!isActive)
    {
        screens.StopAnimation(std::exchange(mHighlight, 0), false);
        return;
    }
    GetFrontEnd()->PlayMusic();
    GetFrontEnd()->SetRoute(UIFrontEnd::ToMainMenu);
    RefreshCampaignGroups();
    RefreshButtons();
    mHighlight = screens.PlayAnimation("Highlight", GetScreenName().c_str(), mTutorial.GetWidgetName());
    RefreshEditionArt();
    ShowHotfixReminder();
}

// What is shown ---------------------------------------------------------------------------------------------

void MainMenu::RefreshCampaignGroups()
{
    for (size_t i = 0; i < mGroups.size(); ++i)
    {
        CampaignGroup& group = mGroups[i];
        const CampaignDesc* campaign = CampaignManager::Get()->FindCampaignByName(EditionList[i]);
        group.resume.SetEnabled(campaign && HasCampaignSave(campaign->key));
        if (campaign)
        {
            UpdateCampaignGroup(group, *campaign);
        }
    }
}

void MainMenu::UpdateCampaignGroup(CampaignGroup& group, const CampaignDesc& campaign)
{
    for (UI::Button* button : {&group.name, &group.selectMission, &group.image})
    {
        button->Enable();
        button->SetTooltipText("basic_tooltip", campaign.ui.mainTooltip);
    }
    group.resume.SetTooltipText("basic_tooltip", campaign.ui.continueTooltip);
    group.name.SetText(campaign.ui.campaignName);
    group.image.SetTexture(campaign.ui.enabledImage.c_str(), campaign.ui.hoverImage.c_str());
    group.card.Show();
}

bool MainMenu::HasCampaignSave(const std::string& campaignName)
{
    CampaignState* state = CampaignState::Get();
    if (!state)
    {
        return false;
    }
    bool hasSave = false;
    for (int i = 0; i < state->GetStateCount() && !hasSave; ++i)
    {
        if (StrEqualNoCase(state->GetState(i)->campaignId, campaignName))
        {
            state->OpenState(i);
            hasSave = state->HasMostRecentSave();
        }
    }
    state->CloseState();
    return hasSave;
}

void MainMenu::RefreshButtons()
{
    mCampaign.SetEnabled(CampaignManager::Get()->GetCampaignCount() > 0);
    mOperations.Enable();
    Net::AccountUsers account;
    const bool hasProfile = FEOnline::Account() &&
                            FEOnline::Account()->GetAccount(Net::LocalController, account) &&
                            !account.profiles.empty();
    for (UI::Button* button : {&mMultiplayer, &mSkirmish, &mTutorial})
    {
        button->SetEnabled(hasProfile);
    }
}

void MainMenu::RefreshEditionArt()
{
    int edition = GameAppData::Get()->feBackgroundEdition;
    if (edition == GameAppData::NoEdition)
    {
        edition = GameApp::Get()->ChooseFEBackground();
    }
    for (size_t i = 0; i < mEditionArt.size(); ++i)
    {
        mEditionArt[i].SetVisible(int(i) == (edition == GameAppData::NoEdition ? 0 : edition));
    }
    FEHelpers::ShowEditionBackground(mLogos);
}

// Campaigns -------------------------------------------------------------------------------------------------

size_t MainMenu::GetDefaultCampaignIndex()
{
    const std::string last = ProfileTable("SinglePlayer").GetString("sp_campaign");
    const auto found =
        std::ranges::find_if(EditionList, [&](const char* edition) { return StrEqualNoCase(edition, last); });
    return found == EditionList.end() ? 0 : size_t(found - EditionList.begin());
}

const CampaignDesc* MainMenu::ChooseCampaign(size_t index)
{
    constexpr int notFound = 562110, notInstalled = 562111;
    const CampaignDesc* campaign = CampaignManager::Get()->FindCampaignByName(EditionList[index]);
    if (!campaign)
    {
        FEHelpers::ShowMessage(notFound, notInstalled);
        return nullptr;
    }
    GameAppData::Get()->feBackgroundEdition = GameApp::FindEditionIndex(EditionList[index]);
    RefreshEditionArt();
    if (auto* menu = GetFrontEnd()->FindForm<CampaignMenu>("OstraOnlineCampaign"))
    {
        menu->Preselect(campaign->GetKeyHash());
    }
    return campaign;
}

void MainMenu::OnCampaignClicked(size_t index)
{
    if (ChooseCampaign(index))
    {
        GetFrontEnd()->StartOstraOnlineTabs(UIFrontEnd::Campaign);
    }
}

void MainMenu::OnContinueClicked(size_t index)
{
    const CampaignDesc* campaign = ChooseCampaign(index);
    CampaignState* state = CampaignState::Get();
    ScenarioDesc scenario;
    if (!campaign || !state || state->SetCampaign(campaign) < 0 || !state->GetMostRecentSave(scenario))
    {
        return;
    }
    GameInfo& info = GameAppData::Get()->gameInfo;
    info.SetupFromScenario(scenario);
    if (!FEHelpers::CheckMatchSetup())
    {
        return;
    }
    info.campaignDifficulty = CampaignMenu::GetStoredDifficulty();
    if (const int mission = campaign->FindMission(scenario); mission >= 0)
    {
        state->SetScenario(mission);
    }
    if (scenario.kind == ScenarioDesc::ScenarioFile)
    {
        FEHelpers::LaunchMatch();
    }
    else
    {
        GameApp::Get()->SetScenarioRecord(scenario);
    }
}

// Other buttons ---------------------------------------------------------------------------------------------

void MainMenu::OnSkirmishClicked()
{
    constexpr int gameName = 559093, beingPrepared = 559094, maxPlayers = 8;
    using Service = Net::AdvertisementInfo::Service;
    if (auto* lobby = GetFrontEnd()->FindForm<GameSetupRole>("OnlineGameSetup"))
    {
        lobby->SetMatchCategory(MatchCategory::Skirmish);
    }
    GetFrontEnd()->SetRoute(UIFrontEnd::ToSkirmish);
    // Before the request, which may be refused on the spot.
    mWaitingBox = GetFrontEnd()->GetMessageBoxes().ShowSimpleMessageBox(
        Localizer::GetString(skirmishTitle), Localizer::GetString(beingPrepared), MessageBoxNone);
    const ScenarioDesc scenario = FEHelpers::DoScenarioSelection(MatchCategory::Skirmish);
    FEOnline::Advertisements()->Host(FEOnline::IsConnected() ? Service::Online : Service::LocalNetwork,
                                     Localizer::FormatText(gameName, FEHelpers::GetLocalUserName()), 0,
                                     Localizer::String2LocString(scenario.baseName), maxPlayers, "");
}

void MainMenu::OnAdvertisementEvent(const Net::AdvertisementEvent& event)
{
    constexpr int notStarted = 559096;
    if (!event.As<Net::HostEvent>())
    {
        return;
    }
    GetFrontEnd()->GetMessageBoxes().CloseMessageBox(std::exchange(mWaitingBox, MessageBoxManager::NoBox));
    if (!IsActive())
    {
        return;
    }
    if (event.success)
    {
        GetFrontEnd()->StartOstraOnlineTabs(UIFrontEnd::GameSetup);
    }
    else
    {
        FEHelpers::ShowMessage(skirmishTitle, notStarted);
    }
}

void MainMenu::OnGameListClicked(int gameType)
{
    UIFrontEnd& frontEnd = *GetFrontEnd();
    if (!FEOnline::IsLoggedIn() || !FEOnline::HasSelectedProfile())
    {
        frontEnd.ShowForm("OstraOnlineLogin");
        return;
    }
    frontEnd.SetRoute(UIFrontEnd::ToOnlineGames);
    frontEnd.StartOstraOnlineTabs(UIFrontEnd::GameList);
    if (auto* list = frontEnd.FindForm<GameListRole>("OnlineSelectGame"))
    {
        list->SelectGameType(gameType);
    }
}

void MainMenu::OnExtrasClicked()
{
    GetFrontEnd()->PlayMovie("CreditsMovie", {}, [this] { GetFrontEnd()->ReturnToMainMenu(); });
}

void MainMenu::OnQuitClicked()
{
    if (auto* prompt = GetFrontEnd()->FindForm<QuitPromptDialog>(QuitPromptDialog::Name))
    {
        prompt->Show(GetScreenName());
    }
}

// For systems that waste the memory of the graphics card without an update ---------------------------------

void MainMenu::ShowHotfixReminder()
{
    constexpr int title = 559132, offer = 559133;
    LuaConfig* profile = GetProfileConfig();
    const bool isHidden = profile && LuaConfigGetBoolInTable(*profile, reminderTable, reminderKey, false);
    if (isHidden || std::exchange(mIsReminderConsidered, true) ||
        GraphicsSetup::Machine::Measure().hasVideoMemoryHotfix)
    {
        return;
    }
    GetFrontEnd()->GetMessageBoxes().ShowMessageBox(
        Localizer::GetString(title), Localizer::GetString(offer), MessageBoxYes | MessageBoxNo, nullptr,
        [this](int, MessageBoxControls button) { OnHotfixReminderClosed(button); });
}

void MainMenu::OnHotfixReminderClosed(MessageBoxControls button)
{
    constexpr int title = 559134, stopReminding = 559135;
    if (button != MessageBoxNo)
    {
        Plat::System::Execute("https://wiki.debian.org/GraphicsCard");
        return;
    }
    const auto remember = [](int, MessageBoxControls answer) {
        if (LuaConfig* profile = GetProfileConfig())
        {
            LuaConfigSetBoolInTable(*profile, reminderTable, reminderKey, answer == MessageBoxYes);
            SaveCurrentProfile();
        }
    };
    GetFrontEnd()->GetMessageBoxes().ShowMessageBox(Localizer::GetString(title),
                                                    Localizer::GetString(stopReminding),
                                                    MessageBoxYes | MessageBoxNo, nullptr, remember);
}
