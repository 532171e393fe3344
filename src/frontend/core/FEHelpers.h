#pragma once

#include <array>

#include "kits/panel/Widgets.h"

class FrontEndForm;

/// The pictures behind loading screens and menus, of which one is shown.
using BackgroundArt = std::array<UI::ArtLabel, 5>;

/// Shows the picture of this run's edition, which is chosen when the first one is wanted.
void SetupProductLoadingArt(BackgroundArt& art);

/// What several forms of the menus share.
namespace FEHelpers
{
/// Binds the pictures of the form's screen and hides them.
void BindBackgrounds(const FrontEndForm& form, BackgroundArt& art);
}
