#pragma once

#include "frontend/core/FrontEndForm.h"
#include "kits/panel/ScreenManager.h"

/// A popup that any key closes.
class OnlinePlayerListPopup final : public FrontEndForm
{
public:
    static constexpr const char* Name = "OnlinePlayerListPopup";

    OnlinePlayerListPopup() : FrontEndForm(Name) {}

    void BindWidgets() override {}

    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override
    {
        const bool isKey = event.type == Plat::InputEvent::Press && event.key < Plat::Key_MouseLeft;
        if (isKey)
        {
            UI::ScreenManager::i()->DeactivateScreen(screen);
        }
        return isKey;
    }
};
