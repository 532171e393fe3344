#pragma once

#include <array>

#include "frontend/core/FrontEndForm.h"
#include "frontend/core/dialogs/MessageBoxManager.h"
#include "net/core/Listener.h"
#include "ui/Editions.h"

struct CampaignDesc;

/// The hub of the menus: skirmish, campaigns, tutorial, games with others, options, credits, and the way out.
class MainMenu final : public FrontEndForm, private Net::AdvertisementListener
{
public:
    /// Each has a group of buttons for the campaign of its name.
    static constexpr std::array<const char*, 6> EditionList = {"HVN", "KYV2", "KYV1", "DLC1", "DLC2", "DLC3"};

    MainMenu() : FrontEndForm("FE_mm_01") {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

    /// The group of the campaign that the player chose last.
    static size_t GetDefaultCampaignIndex();

private:
    struct CampaignGroup
    {
        UI::GenericWidget card; // all of it
        UI::Button name, selectMission, resume, image;
    };

    void BindButton(UI::Button& button, const std::string& name, std::function<void()> onClicked);
    void BindCampaignGroup(size_t index);

    void RefreshCampaignGroups();
    void UpdateCampaignGroup(CampaignGroup& group, const CampaignDesc& campaign);
    static bool HasCampaignSave(const std::string& campaignName);
    void RefreshButtons();
    void RefreshEditionArt();

    /// Null, and the player is told, when it isn't installed.
    const CampaignDesc* ChooseCampaign(size_t index);
    void OnCampaignClicked(size_t index);
    void OnContinueClicked(size_t index);
    void OnSkirmishClicked();
    void OnGameListClicked(int gameType);
    void OnExtrasClicked();
    void OnQuitClicked();
    void OnAdvertisementEvent(const Net::AdvertisementEvent& event) override;

    void ShowHotfixReminder();
    void OnHotfixReminderClosed(MessageBoxControls button);

    UI::Button mQuit, mSkirmish, mMultiplayer, mOptions, mExtras, mTutorial, mOperations, mCampaign;
    UI::TextLabel mVersion;
    std::array<UI::ArtLabel, 6> mEditionArt; // in the order of GameApp::Editions
    FEHelpers::EditionLogos mLogos;
    std::array<CampaignGroup, EditionList.size()> mGroups;
    uint32_t mHighlight = 0;                    // animation
    int mWaitingBox = MessageBoxManager::NoBox; // while a skirmish is being hosted
    bool mIsReminderConsidered = false;
};
