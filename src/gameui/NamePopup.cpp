#include "gameui/NamePopup.h"

#include "kits/panel/ScreenManager.h"

NamePopup::NamePopup(GameUI& ui, const char* screen)
    : MatchDialog(ui, screen), mAccept(screen, "btn_prompt_profile_accept"),
      mCancel(screen, "btn_prompt_profile_cancel"), mPrompt(screen, "lbl_enter_profile_name"),
      mName(screen, "profile_entry_box")
{
    constexpr int maxLength = 20;
    mName.SetMaxCharacters(maxLength);
    mName.BindEditTextChanged(
        [this](UI::EditText*, const std::u16string& name, bool) { mAccept.SetEnabled(!name.empty()); });
    mName.BindEditTextComplete([this](UI::EditText*, bool isCancelled, const std::u16string&) {
        if (!isCancelled)
        {
            Confirm();
        }
        else if (UI::ScreenManager::i()->IsKeyHeld(Plat::Key_Escape)) // not a click beside the field
        {
            Dismiss();
        }
    });
    mAccept.BindButtonClicked([this](UI::Button*) { Confirm(); });
    mCancel.BindButtonClicked([this](UI::Button*) { Dismiss(); });
}

void NamePopup::SetTexts(const LocString& prompt, const LocString& accept, const LocString& cancel)
{
    mPrompt.SetText(prompt);
    mAccept.SetText(accept);
    mCancel.SetText(cancel);
}

void NamePopup::OnOpened()
{
    mName.SetText(LocString());
    mAccept.Disable();
    mName.StartCapturing();
}

bool NamePopup::Confirm()
{
    if (mAccept.IsEnabled())
    {
        OnAccepted(mName.GetText());
    }
    else
    {
        mName.StartCapturing(); // Enter has ended it
    }
    return true;
}
