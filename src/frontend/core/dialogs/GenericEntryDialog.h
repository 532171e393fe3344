#pragma once

#include <functional>

#include "frontend/core/FrontEndForm.h"

/// Asks for a short text. The dialog stays until the handler closes it.
class GenericEntryDialog final : public FrontEndForm
{
public:
    using Handler = std::function<void(bool isAccepted, const std::u16string& text)>;

    GenericEntryDialog() : FrontEndForm("prompt_profile_entry") {}

    /// Replaces an earlier question without calling its handler.
    void Show(const LocString& prompt, Handler handler);
    void Close();

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    static constexpr int MaxCharacters = 20;

    void OnAnswer(bool isAccepted);

    UI::Button mAccept, mCancel;
    UI::TextLabel mPrompt;
    UI::EditText mEntry;
    Handler mHandler;
};
