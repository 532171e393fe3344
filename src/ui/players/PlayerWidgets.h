#pragma once

#include <string>

#include "kits/panel/Widgets.h"
#include "net/core/UserId.h"

/// What stands beside a player's name, in the menus and on the load screen.
namespace FEHelpers
{
/// Either label may be null. The icon's text names the size of the teams, 1 to 4.
void SetRankWidgets(UI::TextLabel* icon, UI::TextLabel* levelLabel, int level, int race, int teamSize);

/// Hidden for strangers and for the local user.
void SetRelationshipIcon(UI::WidgetProxy& icon, UserId user);

/// Empty for an army that the mod doesn't have.
std::string GetTeamFlagTexture(int race, bool isSideOnly);
}
