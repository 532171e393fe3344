#include "frontend/core/dialogs/QuitPromptDialog.h"

#include "frontend/core/UIFrontEnd.h"

void QuitPromptDialog::Show(std::string returnForm)
{
    mReturnForm = std::move(returnForm);
    GetFrontEnd()->ShowForm(Name);
}

void QuitPromptDialog::BindWidgets()
{
    BindProxy(mExit, "btn_exit");
    BindProxy(mReturn, "btn_return");
    mExit.BindButtonClicked([this](UI::Button*) { GetFrontEnd()->Quit(); });
    mReturn.BindButtonClicked([this](UI::Button*) { GetFrontEnd()->ShowForm(mReturnForm); });
}
