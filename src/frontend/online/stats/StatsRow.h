#pragma once

#include <string>

#include "frontend/core/FEHelpers.h"
#include "net/features/UserStats.h"

/// What the lists of statistics share.
namespace Stats
{
/// Arranged teams are counted by side, under these two races.
constexpr int AlliedSide = 100, AxisSide = 101;

/// Names of a team are cut behind so many characters.
constexpr size_t TeamNameLength = 30;

/// Empty for a race that is no side.
LocString GetSideName(int race);

LocString GetLevelText(int64_t level);

/// Positions count from 0, places from 1.
LocString GetPlaceText(uint32_t position);

float GetHeight(const UI::WidgetProxy& widget);

/// The menus that open on a row and on one member of it.
void ShowRowMenu(const FEHelpers::Members& members, uint64_t teamKey);
void ShowMemberMenu(const std::u16string& name, uint64_t teamKey, const FEHelpers::Members& members);

/// Closes the popup of this name, and shows again the one that it was opened from.
void Dismiss(const std::string& formName);
/// True for the key that closes one, like its button.
bool IsDismissKey(const Plat::InputEvent& event);
}

/// One entry of a player's or a team's statistics, as part of a row of a list.
class StatsRow
{
public:
    /// The template's name follows that of each widget.
    void RegisterOn(UI::CustomListBoxItem& row, const std::string& templateName);

    void Show(const Net::StatsEntry& entry);
    float GetHeight() const { return Stats::GetHeight(mType); }

private:
    UI::ArtLabel mRank;
    UI::TextLabel mLevel, mType, mPosition, mWins, mLosses, mStreak, mDrops;
};
