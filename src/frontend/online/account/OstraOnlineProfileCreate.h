#pragma once

#include "frontend/online/account/AccountForm.h"

/// Asks for the name of a further profile of the account.
class OstraOnlineProfileCreate final : public AccountForm
{
public:
    static constexpr const char* Name = "OstraOnlineProfileCreate";

    OstraOnlineProfileCreate() : AccountForm(Name) {}

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    void Submit() override { OnClickCreate(); }
    void GoBack() override;
    void OnClickCreate();
    bool OnOutcome(const Net::Event& event);

    UI::EditText mName;
};
