#include "app/Messages.h"

#include "app/GameAppData.h"
#include "kits/host/File.h"
#include "kits/host/Window.h"
#include "kits/phrase/Localizer.h"

void ShowMessage(int title, int text, const char16_t* titleFallback, const char16_t* textFallback)
{
    GameAppData::Get()->isFailureTold = true;
    Plat::Window::ShowMessage(Localizer::GetString(title, titleFallback),
                              Localizer::GetString(text, textFallback));
}

void ShowFailure(std::u16string_view text)
{
    GameAppData::Get()->isFailureTold = true;
    Plat::Window::ShowMessage(u"Halvorn", text);
}

void ShowUserFolderFailure()
{
    ShowFailure(u"The game can't write its log file or its folder for settings and saved games. Please check "
                u"that this folder may be written and that the disk is not full:\n\n" +
                Plat::File::GetPathUserStorage());
}

void ShowUntoldFailure()
{
    if (!GameAppData::Get()->isFailureTold)
    {
        ShowFailure(u"The game has to end. The last lines of Halvorn.log in the folder "
                    u"~/.local/share/Halvorn say why.");
    }
}
