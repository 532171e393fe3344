#include "gameui/NamePopup.h"

#include "gameui/GameUI.h"
#include "kits/panel/ScreenManager.h"
#include "match/GameObj.h"
#include "match/setup/GameInfo.h"
#include "ui/TypedText.h"

namespace
{
constexpr int maxLength = 20;
}

NamePopup::NamePopup(GameUI& ui, const char* screen)
    : MatchDialog(ui, screen), mAccept(screen, "btn_prompt_profile_accept"),
      mCancel(screen, "btn_prompt_profile_cancel"), mPrompt(screen, "lbl_enter_profile_name"),
      mName(screen, "profile_entry_box")
{
    mName.SetMaxCharacters(maxLength);
    mName.BindEditTextChanged(
        [this](UI::EditText*, const std::u16string& name, bool isByUser) { OnChanged(name, isByUser); });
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
    mName.SetMaxCharacters(maxLength);
    mName.SetText(mUI.GetMatch().GetInfo().scenario.GetDisplayShortName());
    mSuggestion = mName.GetText();
    mName.SetMaxCharacters(maxLength + int(mSuggestion.size())); // or a full field would take no key
    mAccept.SetEnabled(!mSuggestion.empty());
    mName.StartCapturing();
    mName.MoveCaretToEnd();
}

void NamePopup::OnChanged(const std::u16string& name, bool isByUser)
{
    if (const std::u16string suggestion = std::exchange(mSuggestion, {}); isByUser && !suggestion.empty())
    {
        const std::u16string typed = GetTypedText(mName, name, suggestion.size());
        mName.SetMaxCharacters(maxLength);
        mName.SetText(typed.empty() ? name : typed);
    }
    mAccept.SetEnabled(!mName.GetText().empty());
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
