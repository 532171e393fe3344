#include "frontend/lobby/GamePasswordPopup.h"

#include "frontend/core/UIFrontEnd.h"

void GamePasswordPopup::BindWidgets()
{
    BindProxy(mCancel, "btnCancel");
    BindProxy(mAccept, "btnAccept");
    BindProxy(mField, "txtPasswordField");
    mCancel.BindButtonClicked([this](UI::Button*) { OnCancel(); });
    mAccept.BindButtonClicked([this](UI::Button*) { OnAccept(); });
    mField.BindEditTextComplete(
        [this](UI::EditText*, bool isCancelled, const std::u16string&) { OnEditComplete(isCancelled); });
}

/// Leaving the field doesn't close the popup.
void GamePasswordPopup::OnEditComplete(bool isCancelled)
{
    if (!isCancelled)
    {
        OnAccept();
    }
}

void GamePasswordPopup::Show(PasswordCallback callback)
{
    mCallback = std::move(callback);
    GetFrontEnd()->PushForm(*this);
}

void GamePasswordPopup::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        mField.SetText({});
        mField.StartCapturing();
    }
}

void GamePasswordPopup::Finish(const std::u16string& password, bool isCancelled)
{
    GetFrontEnd()->PopForm();
    if (const PasswordCallback callback = mCallback)
    {
        callback(password, isCancelled);
    }
}
