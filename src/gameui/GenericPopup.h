#pragma once

#include <functional>

#include "gameui/MatchDialog.h"
#include "kits/panel/Widgets.h"

/// A question with the answers yes and no.
class GenericPopup final : public MatchDialog
{
public:
    using Callback = std::function<void(bool isYes)>; // the question is gone by then

    explicit GenericPopup(GameUI& ui);

    /// Replaces a question that is still open, whose callback is not called.
    void Show(const LocString& question, Callback onAnswer);
    void Dismiss() override { Answer(false); }

private:
    bool Confirm() override;
    void Answer(bool isYes);

    UI::Button mAccept, mCancel;
    UI::TextLabel mQuestion;
    Callback mOnAnswer;
};
