#include "ui/players/PlayerWidgets.h"

#include "kits/fault/Format.h"
#include "kits/link/MatchType.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "net/features/Queries.h"
#include "ui/Ranks.h"

namespace FEHelpers
{
void SetRankWidgets(UI::TextLabel* icon, UI::TextLabel* levelLabel, int level, int race, int teamSize)
{
    constexpr int levelText = 556008;
    level = level == 0 ? 1 : level;
    if (icon)
    {
        const bool isTeamSize = teamSize >= 1 && teamSize <= 4;
        icon->SetTexture(Ranks::GetRankInfo(race, level).texture.c_str());
        icon->SetText(isTeamSize ? Localizer::String2LocString(Fault::Format("%dv%d", teamSize, teamSize))
                                 : u"");
        icon->Show();
    }
    if (levelLabel)
    {
        levelLabel->SetText(Localizer::FormatText(levelText, Localizer::Number(level)));
        levelLabel->Show();
    }
}

void SetRelationshipIcon(UI::WidgetProxy& icon, UserId user)
{
    using Type = Net::Relationship::Type;
    Net::Relationship relationship;
    icon.SetVisible(Net::GetRelationshipWith(user, relationship) && relationship.type != Type::None);
    switch (relationship.type)
    {
    case Type::RequestSent:
        icon.SetTexture("textures\\chat_icons\\pending_red");
        break;
    case Type::RequestReceived:
        icon.SetTexture("textures\\chat_icons\\pending_green");
        break;
    case Type::Friend:
        icon.SetTexture(relationship.presence != Net::Relationship::Offline
                            ? "textures\\chat_icons\\friend_online"
                            : "textures\\chat_icons\\friend_offline");
        break;
    case Type::Ignored:
        icon.SetTexture("textures\\chat_icons\\ignored");
        break;
    default:
        break;
    }
}

std::string GetTeamFlagTexture(int race, bool isSideOnly)
{
    if (isSideOnly)
    {
        return GetSideOfArmy(race) == 0 ? "textures/textures_fe/flags_team_usa_dm"
                                        : "textures/textures_fe/flags_team_vngd_axis";
    }
    DLLSetupInterface* setup = ModInterface::i() ? ModInterface::i()->SetupGet() : nullptr;
    return setup ? setup->GetRaceFlagTexture(uint32_t(race)) : "";
}
}
