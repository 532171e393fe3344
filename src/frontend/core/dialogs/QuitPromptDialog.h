#pragma once

#include "frontend/core/FrontEndForm.h"

/// Asks whether the player really wants to end the program.
class QuitPromptDialog final : public FrontEndForm
{
public:
    static constexpr const char* Name = "QuitPromptDialog";

    QuitPromptDialog() : FrontEndForm(Name) {}

    /// In place of the forms that are shown. The named one comes when the player stays.
    void Show(std::string returnForm);

    void BindWidgets() override;

private:
    UI::Button mExit, mReturn;
    std::string mReturnForm;
};
