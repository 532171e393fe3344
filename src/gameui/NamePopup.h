#pragma once

#include <string>

#include "gameui/MatchDialog.h"
#include "kits/panel/Widgets.h"

/// Asks for a name. An empty one can't be taken.
class NamePopup : public MatchDialog
{
protected:
    NamePopup(GameUI& ui, const char* screen);

    void SetTexts(const LocString& prompt, const LocString& accept, const LocString& cancel);

    /// Closes the popup when the name has served; until then it stays open.
    virtual void OnAccepted(const std::u16string& name) = 0;

private:
    void OnOpened() override;
    bool Confirm() override;

    UI::Button mAccept, mCancel;
    UI::TextLabel mPrompt;
    UI::EditText mName;
};
