#include "gameui/MatchDialog.h"

#include "kits/panel/ScreenManager.h"

MatchDialog::MatchDialog(GameUI& ui, const char* screen) : mUI(ui), mScreen(screen)
{
    UI::Screen* loaded = UI::ScreenManager::i()->LoadScreen(mScreen);
    if (!loaded)
    {
        return;
    }
    loaded->BindActivate([this](UI::Screen*, bool isActive) {
        if (isActive)
        {
            OnOpened();
        }
        else
        {
            OnClosed();
        }
    });
    loaded->BindInput([this](UI::Screen*, const Plat::InputEvent& event) { return OnInput(event); });
}

MatchDialog::~MatchDialog()
{
    if (UI::Screen* screen = UI::ScreenManager::i()->FindScreen(mScreen))
    {
        screen->UnbindAll();
        UI::ScreenManager::i()->DeactivateScreen(screen);
    }
}

void MatchDialog::Open()
{
    UI::ScreenManager::i()->ActivateScreen(mScreen, 0, true);
}

void MatchDialog::Close()
{
    UI::ScreenManager::i()->DeactivateScreen(mScreen);
}

bool MatchDialog::IsOpen() const
{
    return UI::ScreenManager::i()->IsScreenActive(mScreen);
}

/// Escape acts on release: the HUD opens the menu on release too, and would reopen it.
bool MatchDialog::OnInput(const Plat::InputEvent& event)
{
    if (event.type == Plat::InputEvent::Press)
    {
        return event.key == Plat::Key_Enter ? !event.repeat && Confirm() : OnKeyDown(event.key);
    }
    if (event.type != Plat::InputEvent::Release || event.key != Plat::Key_Escape)
    {
        return false;
    }
    Dismiss();
    return true;
}
