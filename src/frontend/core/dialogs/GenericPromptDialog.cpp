#include "frontend/core/dialogs/GenericPromptDialog.h"

#include "kits/panel/ScreenManager.h"

void GenericPromptDialog::BindWidgets()
{
    BindProxy(mAccept, "btn_accept");
    BindProxy(mCancel, "btn_cancel");
    BindProxy(mQuestion, "areYouSureLbl");
    mAccept.BindButtonClicked([this](UI::Button*) { OnAnswer(true); });
    mCancel.BindButtonClicked([this](UI::Button*) { OnAnswer(false); });
}

void GenericPromptDialog::Show(const LocString& question, Handler handler)
{
    constexpr int yes = 43302, no = 43303;
    ShowWithTexts(question, Localizer::GetString(yes), Localizer::GetString(no), std::move(handler));
}

void GenericPromptDialog::ShowWithTexts(const LocString& question, const LocString& accept,
                                        const LocString& cancel, Handler handler)
{
    mQuestion.SetText(question);
    mAccept.SetText(accept);
    mCancel.SetText(cancel);
    mHandler = std::move(handler);
    UI::ScreenManager::i()->ActivateScreen(GetScreenName().c_str(), 0, true); // above the tabs
}

void GenericPromptDialog::Close()
{
    mHandler = nullptr;
    UI::ScreenManager::i()->DeactivateScreen(GetScreenName().c_str());
}

void GenericPromptDialog::OnAnswer(bool isAccepted)
{
    if (const Handler handler = mHandler) // it closes the dialog, and itself with it
    {
        handler(isAccepted);
    }
}
