#pragma once

#include <functional>

#include "frontend/core/FrontEndForm.h"

/// A question with two answers. The dialog stays until the handler closes it.
class GenericPromptDialog final : public FrontEndForm
{
public:
    using Handler = std::function<void(bool isAccepted)>;

    GenericPromptDialog() : FrontEndForm("prompt_generic") {}

    /// Replaces an earlier question without calling its handler.
    void Show(const LocString& question, Handler handler);
    void ShowWithTexts(const LocString& question, const LocString& accept, const LocString& cancel,
                       Handler handler);
    void Close();

    void BindWidgets() override;

private:
    void OnAnswer(bool isAccepted);

    UI::Button mAccept, mCancel;
    UI::TextLabel mQuestion;
    Handler mHandler;
};
