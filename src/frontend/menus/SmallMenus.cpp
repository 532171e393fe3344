#include "frontend/menus/SmallMenus.h"

#include "frontend/core/UIFrontEnd.h"
#include "kits/panel/ScreenManager.h"

void ExtrasMenu::BindWidgets()
{
    BindProxy(mBack, "bttn_back");
    BindProxy(mAccept, "bttn_accept");
    const auto leave = [this](UI::Button*) { GetFrontEnd()->ShowForm("FE_mm_01"); };
    mBack.BindButtonClicked(leave);
    mAccept.BindButtonClicked(leave);
}

void MultiplayerMenuPopup::BindWidgets()
{
    BindProxy(mLocalNetwork, "btnLAN");
    BindProxy(mOnline, "btnOnline");
    BindProxy(mDirectHost, "btnDirectHost");
    BindProxy(mDirectJoin, "btnDirectJoin");
    BindProxy(mBack, "btnBack");
    mOnline.BindButtonClicked([this](UI::Button*) { OnOnlineClicked(); });
    mBack.BindButtonClicked([this](UI::Button*) { OnBackClicked(); });
}

void MultiplayerMenuPopup::OnOnlineClicked()
{
    GetFrontEnd()->SetRoute(UIFrontEnd::ToOnlineGames);
    GetFrontEnd()->ShowForm("OstraOnlineLogin");
}

void MultiplayerMenuPopup::OnBackClicked()
{
    GetFrontEnd()->ShowForm("FE_mm_01");
}

bool MultiplayerMenuPopup::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    if (event.type != Plat::InputEvent::Press || event.key != Plat::Key_Escape ||
        UI::ScreenManager::i()->IsScreenActive("MessageBoxPopup"))
    {
        return false;
    }
    OnBackClicked();
    return true;
}

void IPJoin::BindWidgets()
{
    BindProxy(mBack, "btnBack");
    BindProxy(mJoin, "btnJoin");
    BindProxy(mPort, "txtPort");
    for (size_t i = 0; i < mAddress.size(); ++i)
    {
        BindProxy(mAddress[i], ("txtIP" + std::to_string(i)).c_str());
    }
    mBack.BindButtonClicked([this](UI::Button*) { GetFrontEnd()->ShowForm("MultiplayerMenuPopup"); });
}

void IPJoin::OnUpdate(UI::Screen*, float, bool, bool)
{
    mJoin.SetEnabled(IsInputValid());
}

bool IPJoin::IsInputValid() const
{
    const auto isPart = [](const UI::EditText& field) {
        return ParseNumber(field.GetText(), 0, 254).has_value();
    };
    return std::ranges::all_of(mAddress, isPart) && ParseNumber(mPort.GetText(), 1024, 65535);
}

std::optional<uint32_t> IPJoin::ParseNumber(std::u16string_view text, uint32_t lowest, uint32_t highest)
{
    constexpr size_t maxDigits = 18; // what follows them doesn't count
    uint64_t value = 0;
    for (const char16_t character : text.substr(0, maxDigits))
    {
        if (character < u'0' || character > u'9')
        {
            return std::nullopt;
        }
        value = value * 10 + uint64_t(character - u'0');
    }
    const bool isValid = !text.empty() && value >= lowest && value <= highest;
    return isValid ? std::optional(uint32_t(value)) : std::nullopt;
}
