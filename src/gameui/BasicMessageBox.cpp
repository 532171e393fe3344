#include "gameui/BasicMessageBox.h"

#include <utility>

#include "kits/panel/ScreenManager.h"

BasicMessageBox::BasicMessageBox()
    : mScreen([this](MessageBoxScreen::Button button) {
          const Callback onClosed = std::exchange(mOnClosed, nullptr);
          Close();
          if (onClosed)
          {
              onClosed(button);
          }
      })
{}

BasicMessageBox::~BasicMessageBox()
{
    if (UI::Screen* screen = UI::ScreenManager::i()->FindScreen(MessageBoxScreen::Name))
    {
        screen->UnbindAll();
        UI::ScreenManager::i()->DeactivateScreen(screen);
    }
}

void BasicMessageBox::Show(const LocString& title, const LocString& text, int buttons, Callback onClosed)
{
    mScreen.SetTitle(title);
    mScreen.SetText(text);
    mScreen.SetButtons(buttons);
    mOnClosed = std::move(onClosed);
    UI::ScreenManager::i()->ActivateScreen(MessageBoxScreen::Name, 0, true);
}

void BasicMessageBox::Close()
{
    mOnClosed = nullptr;
    UI::ScreenManager::i()->DeactivateScreen(MessageBoxScreen::Name);
}
