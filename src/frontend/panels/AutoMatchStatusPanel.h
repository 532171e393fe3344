#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "frontend/panels/SegmentedProgressBarPanel.h"

/// How a search for opponents is going: who else searches, for how long, and how many players have been
/// found, are connected and are ready. All its widgets' names end with the suffix. It binds its three bars
/// itself.
class AutoMatchStatusPanel final : public FrontEndPanel
{
public:
    explicit AutoMatchStatusPanel(const std::string& suffix = {});

    void BindWidgets() override;

    /// The pools count teams instead of players.
    void SetTeamMode(bool isTeamMode);
    void SetPoolSizes(int allied, int axis, int random);
    void SetProgress(int found, int joined, int ready, int total);
    void Reset();

    // Seconds. A negative estimate is none.
    void SetElapsedTime(int seconds);
    void SetEstimatedTime(int seconds);

    /// The service is being asked: the lit stage glows for a moment.
    void MarkPollStarted();

    static LocString FormatProgressTip(int textId, int count, int total);

    UI::GenericWidget& GetGroup() { return mGroup; }
    UI::TextLabel& GetStatusLabel() { return mStatus; }

private:
    struct Stage
    {
        explicit Stage(std::string barName) : bar(std::move(barName)) {}

        UI::ArtLabel on, active, off;
        SegmentedProgressBarPanel<4> bar;
    };

    struct Progress
    {
        int found = -1, joined = -1, ready = -1, total = -1;
        bool isPulsing = false;

        bool operator==(const Progress&) const = default;
    };

    void ShowStage(int number, int reached, int count, const LocString& tip);

    std::string mSuffix;
    UI::GenericWidget mGroup;
    std::array<UI::TextLabel, 3> mPoolSizes, mPoolNames;
    UI::TextLabel mEstimated, mElapsed, mStatus;
    std::array<Stage, 3> mStages;
    uint32_t mPollStart = 0; // milliseconds
    Progress mShown;
    bool mIsTeamMode = true;
};
