#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "frontend/core/FrontEndPanel.h"
#include "world/ScenarioDesc.h"

/// The missions of a campaign, as far as the player has come, and the chosen one with its story.
class MapSelectPanel final : public FrontEndPanel
{
public:
    using Hook = std::function<void(const ScenarioDesc*)>;

    void BindWidgets() override;
    void OnActivate(bool isActive) override;

    /// Opens the campaign's state. Empty: no campaign.
    void SetCampaign(std::string_view name);

    void SelectIndex(int index);

    /// By file name, in any letter case. False, and nothing changes, when it isn't listed.
    bool SelectByName(std::string_view name);

    /// Null when there is none.
    const ScenarioDesc* GetSelected() const;

    void SetPlayHook(Hook hook) { mOnPlay = std::move(hook); }
    void SetSelectionHook(Hook hook) { mOnSelection = std::move(hook); }

private:
    struct Row : UI::CustomListBoxItem
    {
        UI::TextLabel number, name;
        UI::ArtLabel disabled, thumbnail;
        bool isCompleted = false;
    };

    void PopulateMissions();
    void AddMission(const ScenarioDesc& scenario, int number, bool isCompleted);
    void Refresh();
    bool IsListed(uint64_t index) const { return index < mScenarios.size(); }

    void OnSelectionChanged(int item);
    void OnItemActivated(int item);
    void Play();

    /// With a copy, as a hook may change the campaign.
    void Call(Hook hook) const;

    UI::CustomListBox mList;
    UI::Button mPlay;
    UI::TextLabel mMission;
    UI::ArtLabel mScreenshot;
    UI::GenericWidget mCompleted;
    UI::TextListBox mDescription;
    std::vector<std::unique_ptr<Row>> mRows;
    std::vector<ScenarioDesc> mScenarios; // one for each row
    int mSelected = -1;
    bool mIsDirty = true; // the list has to be rebuilt
    std::string mCampaign;
    Hook mOnPlay, mOnSelection;
};
