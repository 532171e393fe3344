#pragma once

#include <array>

#include "frontend/core/EditFields.h"
#include "frontend/core/FrontEndForm.h"

/// Asks for name, password, kind and network of a new game and begins to host it. It lies over the browser,
/// which hears of the outcome and opens the lobby.
class GameCreateForm final : public FrontEndForm
{
public:
    static constexpr const char* Name = "OnlineGameCreate";

    GameCreateForm() : FrontEndForm(Name) {}

    LocString GetTitle() const override;
    bool GetScreenTipId(int& title, int& text) const override;

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    int32_t GetCategory();
    void UpdateCreateButton();
    void OnFieldComplete(bool isCancelled);
    void OnCreateClicked();
    void OnBackClicked();

    UI::Button mBack, mCreate;
    UI::EditText mName, mPassword;
    UI::CustomComboBox mCategories;
    std::array<UI::RadioButton, 3> mNetworks; // by Net::AdvertisementInfo::Service
    EditFieldTabOrder mTabOrder{Name};
};
