#include "app/Messages.h"

#include "kits/host/Window.h"
#include "kits/phrase/Localizer.h"

void ShowMessage(int title, int text, const char16_t* titleFallback, const char16_t* textFallback)
{
    Plat::Window::ShowMessage(Localizer::GetString(title, titleFallback),
                              Localizer::GetString(text, textFallback));
}
