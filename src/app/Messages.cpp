#include "app/Messages.h"

#include "kits/host/Window.h"
#include "kits/phrase/Localizer.h"

void ShowMessage(int title, int text, const char16_t* titleFallback, const char16_t* textFallback)
{
    Plat::Window::ShowMessage(Localizer::GetString(title, titleFallback),
                              Localizer::GetString(text, textFallback));
}

void ShowUserFolderFailure()
{
    Plat::Window::ShowMessage(
        u"Halvorn", u"The game can't write its log file or its folder for settings and saved games. "
                    u"Please check that the folder \"Halvorn\" in ~/.local/share may be written and that the "
                    u"disk is not full.");
}
