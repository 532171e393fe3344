#pragma once

#include <array>
#include <optional>

#include "frontend/core/FrontEndForm.h"

/// A page whose two buttons lead to the main menu.
class ExtrasMenu final : public FrontEndForm
{
public:
    ExtrasMenu() : FrontEndForm("extras") {}

    void BindWidgets() override;

private:
    UI::Button mBack, mAccept;
};

/// The ways to a game with others. Only that through the online service is taken from here; the local
/// network's games are in the main menu's list.
class MultiplayerMenuPopup final : public FrontEndForm
{
public:
    MultiplayerMenuPopup() : FrontEndForm("MultiplayerMenuPopup") {}

    void BindWidgets() override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

private:
    void OnOnlineClicked();
    void OnBackClicked();

    UI::Button mLocalNetwork, mOnline, mDirectHost, mDirectJoin, mBack;
};

/// Takes the address of a host and checks its form. It starts no join.
class IPJoin final : public FrontEndForm
{
public:
    IPJoin() : FrontEndForm("IPJoin") {}

    void BindWidgets() override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

    bool IsInputValid() const;

    /// Digits only, and at least one.
    static std::optional<uint32_t> ParseNumber(std::u16string_view text, uint32_t lowest, uint32_t highest);

private:
    UI::Button mBack, mJoin;
    std::array<UI::EditText, 4> mAddress;
    UI::EditText mPort;
};
