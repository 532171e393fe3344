#pragma once

#include <memory>
#include <vector>

#include "gameui/MatchDialog.h"
#include "kits/panel/Widgets.h"
#include "world/ScenarioDesc.h"

/// Lists the saved games of the match's kind and loads one. In a campaign those of the other campaigns can be
/// looked at, too.
class LoadGamePopup final : public MatchDialog
{
public:
    explicit LoadGamePopup(GameUI& ui);

private:
    struct Row : UI::CustomListBoxItem
    {
        UI::TextLabel name, date;
    };

    void OnOpened() override;
    void OnClosed() override;
    bool Confirm() override;
    bool OnKeyDown(Plat::InputKey key) override;

    void ListSkirmishSaves();
    void ListCampaigns();
    void OnCampaignSelected();
    void FillRows();

    UI::CustomListBox mList;
    UI::TextComboBox mCampaigns;
    UI::CustomWidget mCampaignPanel;
    UI::Button mLoad, mCancel;
    std::vector<std::unique_ptr<Row>> mRows;
    std::vector<ScenarioDesc> mSaves; // as the rows
    int mPlayedCampaign = -1;         // which is open again when the dialog closes; -1: none
};
