#include "gameui/GenericPopup.h"

#include <utility>

GenericPopup::GenericPopup(GameUI& ui)
    : MatchDialog(ui, "prompt_generic"), mAccept(mScreen, "btn_accept"), mCancel(mScreen, "btn_cancel"),
      mQuestion(mScreen, "areYouSureLbl")
{
    mAccept.BindButtonClicked([this](UI::Button*) { Answer(true); });
    mCancel.BindButtonClicked([this](UI::Button*) { Answer(false); });
}

void GenericPopup::Show(const LocString& question, Callback onAnswer)
{
    constexpr int yes = 43302, no = 43303;
    mQuestion.SetText(question);
    mAccept.SetText(Localizer::GetString(yes));
    mCancel.SetText(Localizer::GetString(no));
    mOnAnswer = std::move(onAnswer);
    Open();
}

bool GenericPopup::Confirm()
{
    Answer(true);
    return true;
}

void GenericPopup::Answer(bool isYes)
{
    const Callback onAnswer = std::exchange(mOnAnswer, nullptr);
    Close();
    if (onAnswer)
    {
        onAnswer(isYes);
    }
}
