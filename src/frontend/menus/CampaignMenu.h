#pragma once

#include "frontend/core/FrontEndForm.h"
#include "frontend/panels/MapSelectPanel.h"

struct CampaignDesc;

/// The player chooses a campaign, a difficulty and a mission. The profile's table "SinglePlayer" remembers
/// them.
class CampaignMenu final : public FrontEndForm
{
public:
    CampaignMenu() : FrontEndForm("OstraOnlineCampaign") {}

    LocString GetTitle() const override { return Localizer::GetString(559091); }
    LocString GetSubtitle() const override { return Localizer::GetString(559120); }
    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

    /// For the next activation, in place of the one that the profile remembers.
    void Preselect(uint32_t campaignKeyHash) { mPreselected = campaignKeyHash; }

    static int GetStoredDifficulty();

    /// Makes it the application's match. False, and the player is told, when it can't be played.
    static bool SetUpTutorial();

private:
    static constexpr int DifficultyCount = 4, DefaultDifficulty = 1;

    void FillDifficultyList();
    void FillCampaignList(const std::string& lastCampaign);
    void UpdateTutorialPrompt();
    static bool IsTutorialCompleted(); // all its lessons
    void SaveSelections();
    const CampaignDesc* GetSelectedCampaign();
    int GetSelectedDifficulty();
    void SetStatusText(const LocString& text);

    void OnMainMenu();
    void OnCredits();
    void OnCampaignSelected();
    void OnMissionSelected(const ScenarioDesc& scenario);
    void PlayMission(const ScenarioDesc& scenario);
    void OnTutorialAnswer(bool isWanted);
    void StartCampaignMatch();

    MapSelectPanel mMissions;
    UI::Button mMainMenu, mCredits;
    UI::TextComboBox mDifficulty;
    UI::GenericWidget mDifficultyGroup;
    UI::CustomComboBox mCampaigns;
    UI::TextLabel mProfileName;
    bool mIsTutorialPromptPending = false;
    int mFurthestMission = 0;
    uint32_t mPreselected = 0;
};
