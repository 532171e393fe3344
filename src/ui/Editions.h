#pragma once

#include <array>

#include "kits/panel/Widgets.h"

/// Which additions to the game are installed decides which logos and images the menus show.
namespace Editions
{
constexpr const char* Amber = "HVNAmber"; // all of them in one box

/// "kyv1", "kyv2", "dlc1" to "dlc3" or Amber. Each brings the campaign of its name or, when it has none, the
/// empty file "Data:Mods\<name>.edition".
bool IsPresent(const char* name);
}

namespace FEHelpers
{
using EditionLogos = std::array<UI::ArtLabel, 4>;

/// Binds them and hides them all.
void BindEditionLogos(EditionLogos& logos, const char* screenName);

/// Shows the one that suits what is installed.
void ShowEditionBackground(EditionLogos& logos);
}
