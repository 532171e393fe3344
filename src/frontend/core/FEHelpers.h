#pragma once

#include <array>

#include "kits/panel/Widgets.h"

class FrontEndForm;
class UIFrontEnd;
struct ScenarioDesc;

/// The pictures behind loading screens and menus, of which one is shown.
using BackgroundArt = std::array<UI::ArtLabel, 5>;

/// Shows the picture of this run's edition, which is chosen when the first one is wanted.
void SetupProductLoadingArt(BackgroundArt& art);

/// What several forms of the menus share.
namespace FEHelpers
{
/// Binds the pictures of the form's screen and hides them.
void BindBackgrounds(const FrontEndForm& form, BackgroundArt& art);

/// Whether the application's match can start. Otherwise a message box says why not.
bool CheckMatchSetup(UIFrontEnd& frontEnd);
LocString GetSetupErrorText(int reason); // GameInfo::Reason

/// Makes the saved game the next match and asks for its start. False, and nothing has changed, when it can't
/// be read.
bool LoadSavedGame(const ScenarioDesc* save);
}
