#include "frontend/core/dialogs/GenericEntryDialog.h"

#include "kits/panel/ScreenManager.h"

void GenericEntryDialog::BindWidgets()
{
    BindProxy(mAccept, "btn_prompt_profile_accept");
    BindProxy(mCancel, "btn_prompt_profile_cancel");
    BindProxy(mPrompt, "lbl_enter_profile_name");
    BindProxy(mEntry, "profile_entry_box");
    mEntry.SetMaxCharacters(MaxCharacters);
    mEntry.BindEditTextChanged(
        [this](UI::EditText*, const std::u16string& text, bool) { mAccept.SetEnabled(!text.empty()); });
    mAccept.BindButtonClicked([this](UI::Button*) { OnAnswer(true); });
    mCancel.BindButtonClicked([this](UI::Button*) { OnAnswer(false); });
}

void GenericEntryDialog::Show(const LocString& prompt, Handler handler)
{
    constexpr int accept = 43306, cancel = 43301;
    mPrompt.SetText(prompt);
    mAccept.SetText(Localizer::GetString(accept));
    mCancel.SetText(Localizer::GetString(cancel));
    mHandler = std::move(handler);
    UI::ScreenManager::i()->ActivateScreen(GetScreenName().c_str());
}

void GenericEntryDialog::Close()
{
    mHandler = nullptr;
    UI::ScreenManager::i()->DeactivateScreen(GetScreenName().c_str());
}

void GenericEntryDialog::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        mEntry.SetText({});
        mAccept.Disable();
        mEntry.StartCapturing();
    }
}

void GenericEntryDialog::OnAnswer(bool isAccepted)
{
    if (const Handler handler = mHandler) // it closes the dialog, and itself with it
    {
        handler(isAccepted, mEntry.GetText());
    }
}
