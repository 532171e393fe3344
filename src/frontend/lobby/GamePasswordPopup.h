#pragma once

#include <functional>
#include <string>

#include "frontend/core/FrontEndForm.h"

/// Asks for the password of a game.
class GamePasswordPopup final : public FrontEndForm
{
public:
    static constexpr const char* Name = "GamePasswordPopup";

    /// Called once, when the popup has gone.
    using PasswordCallback = std::function<void(const std::u16string& password, bool isCancelled)>;

    GamePasswordPopup() : FrontEndForm(Name) {}

    void Show(PasswordCallback callback);

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    void OnAccept() { Finish(mField.GetText(), false); }
    void OnCancel() { Finish({}, true); }
    void OnEditComplete(bool isCancelled);
    void Finish(const std::u16string& password, bool isCancelled);

    UI::EditText mField;
    UI::Button mAccept, mCancel;
    PasswordCallback mCallback;
};
