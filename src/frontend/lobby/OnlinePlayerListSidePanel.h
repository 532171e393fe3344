#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "frontend/core/FrontEndPanel.h"
#include "net/features/MatchInfo.h"
#include "ui/players/PlayerPerformanceMetrePanel.h"

struct MatchSettings;
struct ScenarioDesc;

/// The seats of the game that is selected in the browser.
class OnlinePlayerListSidePanel final : public CollapsibleFrontEndPanel
{
public:
    using CollapsibleFrontEndPanel::CollapsibleFrontEndPanel;

    void ShowGame(const Net::AdvertisementInfo& game);

private:
    class Entry final : public UI::CustomListBoxItem
    {
    public:
        explicit Entry(const std::string& team); // "1" or "2"

        void UpdateFromSlot(const Net::AdvertisementInfo& game, size_t index, const MatchSettings& settings,
                            const ScenarioDesc& scenario);
        void Hide() { mRow.Hide(); }

    private:
        void ShowHuman(const Net::AdvertisementInfo& game, const Net::SlotInfo& slot);
        void OnClicked() const;

        UI::Button mRow, mPlayer;
        UI::TextLabel mText, mRank, mPing;
        UI::GenericWidget mStates;
        UI::ArtLabel mFriend, mFlag, mNoPing, mLocked, mOpen, mComputer;
        PlayerPerformanceMetrePanel mMetre;
        std::u16string mName; // of the human who sits there
    };

    void BindContent() override;

    std::array<UI::CustomListBox, 2> mLists;
    std::array<UI::TextLabel, 2> mTitles;
    std::vector<std::unique_ptr<Entry>> mRows; // by seat
};
