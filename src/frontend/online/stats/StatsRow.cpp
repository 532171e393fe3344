#include "frontend/online/stats/StatsRow.h"

#include "frontend/core/UIFrontEnd.h"
#include "frontend/panels/RankIconPanel.h"
#include "ui/Ranks.h"

namespace Stats
{
LocString GetSideName(int race)
{
    return FEHelpers::GetStatText(race - AlliedSide);
}

LocString GetLevelText(int64_t level)
{
    constexpr int levelText = 556008;
    return Localizer::FormatText(levelText, Localizer::Number(level));
}

LocString GetPlaceText(uint32_t position)
{
    return Localizer::Number(int64_t(int32_t(position)) + 1);
}

float GetHeight(const UI::WidgetProxy& widget)
{
    const UI::Rect2f rect = widget.GetRect();
    return rect.ymax - rect.ymin;
}

void ShowRowMenu(const FEHelpers::Members& members, uint64_t teamKey)
{
    FEHelpers::ShowTeamPopupMenu(members, UIFrontEnd::Get()->GetPlayerActionContext(), teamKey);
}

void ShowMemberMenu(const std::u16string& name, uint64_t teamKey, const FEHelpers::Members& members)
{
    FEHelpers::ShowPlayerAndTeamPopupMenu(UIFrontEnd::Get()->GetPlayerActionContext(), name, teamKey,
                                          members);
}

void Dismiss(const std::string& formName)
{
    // The history doesn't know a popup that was shown without a record, which has to close all the same.
    FEHelpers::PopStatsHistory();
    UIFrontEnd::Get()->HideOverlayScreen(formName.c_str());
    DataDeactivate();
}

bool IsDismissKey(const Plat::InputEvent& event)
{
    return event.type == Plat::InputEvent::Press && event.key == Plat::Key_Escape;
}
}

void StatsRow::RegisterOn(UI::CustomListBoxItem& row, const std::string& templateName)
{
    const auto add = [&](UI::WidgetProxy& proxy, const char* name) {
        row.RegisterProxy(proxy, (name + templateName).c_str());
    };
    add(mRank, "artRank_");
    add(mLevel, "lbLevel_");
    add(mType, "lbType_");
    add(mPosition, "lbPosition_");
    add(mWins, "lbWins_");
    add(mLosses, "lbLosses_");
    add(mStreak, "lbStreak_");
    add(mDrops, "lbDrops_");
}

void StatsRow::Show(const Net::StatsEntry& entry)
{
    mWins.SetText(Localizer::Number(entry.wins));
    mLosses.SetText(Localizer::Number(entry.losses));
    mStreak.SetText(Localizer::Number(entry.streak));
    mDrops.SetText(Localizer::Number(entry.drops));
    mType.SetText(FEHelpers::GetMatchTypeName(entry.matchType));

    const bool isRanked = IsRankedMatchType(entry.matchType);
    mRank.SetTexture(isRanked ? Ranks::GetRankInfo(entry.army, int(entry.level)).texture.c_str() : "");
    mLevel.SetText(isRanked ? Stats::GetLevelText(entry.level) : LocString());
    mPosition.SetText(isRanked ? Stats::GetPlaceText(entry.position) : LocString());
}
