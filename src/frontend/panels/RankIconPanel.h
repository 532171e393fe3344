#pragma once

#include <string>

#include "frontend/core/FrontEndPanel.h"
#include "net/core/UserId.h"

struct RankInfo;

/// A rank with its picture, name and level, and the type of match that it was earned in. All its widgets'
/// names end with the suffix.
class RankIconPanel final : public FrontEndPanel
{
public:
    explicit RankIconPanel(std::string suffix) : mSuffix(std::move(suffix)) {}

    void BindWidgets() override;

    /// Only automatches are named.
    void SetRank(int matchType, const RankInfo& rank);

    UI::GenericWidget& GetGroup() { return mGroup; }

private:
    std::string mSuffix;
    UI::GenericWidget mGroup;
    UI::ArtLabel mIcon;
    UI::TextLabel mLevel, mName, mMatchType;
};

/// Hosted games have results but no rank.
bool IsRankedMatchType(int matchType);

/// The icon of the player's first rank from automatches, or that of a beginner. The statistics are fetched
/// when they are missing or old.
void ShowPlayerRank(UI::TextLabel& icon, UserId player);
