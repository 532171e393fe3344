#include "frontend/lobby/GameCreateForm.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/lobby/GameSelectForm.h"
#include "frontend/lobby/GameSetupForm.h"
#include "frontend/setup/Lobby.h"
#include "kits/calc/Text.h"
#include "kits/fault/Utf.h"
#include "world/WorldManager.h"

LocString GameCreateForm::GetTitle() const
{
    return Localizer::GetString(555154);
}

bool GameCreateForm::GetScreenTipId(int& title, int& text) const
{
    title = 551012;
    text = 551013;
    return true;
}

void GameCreateForm::BindWidgets()
{
    constexpr int maxCharacters = 64;
    BindProxy(mBack, "BackButton");
    BindProxy(mCreate, "CreateButton");
    BindProxy(mName, "NameField");
    BindProxy(mPassword, "PasswordField");
    BindProxy(mCategories, "GameTypeList");
    BindProxy(mNetworks[0], "Online_RadioButton");
    BindProxy(mNetworks[1], "LAN_RadioButton");
    BindProxy(mNetworks[2], "Skirmish_RadioButton");

    mBack.BindButtonClicked([this](UI::Button*) { OnBackClicked(); });
    mCreate.BindButtonClicked([this](UI::Button*) { OnCreateClicked(); });
    mCreate.Disable();
    mName.BindEditTextChanged([this](UI::EditText*, const std::u16string&, bool) { UpdateCreateButton(); });
    mCategories->BindListBoxSelChanged([this](UI::ListBox*, int) { UpdateCreateButton(); });
    mTabOrder.SetFields({"NameField", "PasswordField"});
    for (UI::EditText* field : {&mName, &mPassword})
    {
        field->SetMaxCharacters(maxCharacters);
        field->BindEditTextComplete(
            [this](UI::EditText*, bool isCancelled, const std::u16string&) { OnFieldComplete(isCancelled); });
        mTabOrder.Attach(*field);
    }
}

void GameCreateForm::OnActivate(UI::Screen*, bool isActive)
{
    if (!isActive)
    {
        return;
    }
    GameSetupForm::ListCategories(mCategories);
    mCategories->SelectItem(0);
    mName.StartCapturing();

    Net::AccountInterface& accounts = Lobby::GetAccount();
    Net::AccountUsers account;
    const bool isOnline = accounts.IsConnected() && accounts.HasSelectedProfile(Net::LocalController) &&
                          accounts.GetAccount(Net::LocalController, account) && !account.isOffline;
    mNetworks[0].SetEnabled(isOnline);
    mNetworks[0].SetChecked(isOnline);
    mNetworks[1].SetChecked(!isOnline);
}

void GameCreateForm::OnUpdate(UI::Screen*, float, bool isFirst, bool)
{
    if (isFirst)
    {
        ShowScreenTip();
    }
}

int32_t GameCreateForm::GetCategory()
{
    return int32_t(mCategories->GetItemData(mCategories->GetSelectedIndex()));
}

void GameCreateForm::UpdateCreateButton()
{
    if (MatchCategory::IsKnown(GetCategory()))
    {
        mCreate.SetEnabled(!TrimSpaces(mName.GetText()).empty());
    }
}

void GameCreateForm::OnFieldComplete(bool isCancelled)
{
    if (!isCancelled)
    {
        if (mCreate.IsEnabled())
        {
            OnCreateClicked();
        }
        else
        {
            mName.StartCapturing();
        }
    }
}

void GameCreateForm::OnCreateClicked()
{
    constexpr int badNameTitle = 550042, badNameText = 550043;
    const std::u16string name = mName.GetText(), password = mPassword.GetText();
    if (!Localizer::CompareEqual(Lobby::GetChat().FilterText(name), name))
    {
        FEHelpers::ShowMessage(badNameTitle, badNameText);
        return;
    }
    if (WorldManager::Get()->GetMultiplayerScenarios().empty())
    {
        return;
    }
    const int32_t category = GetCategory();
    const std::u16string map = Fault::ToWide(FEHelpers::DoScenarioSelection(category).baseName);
    if (auto* lobby = GetFrontEnd()->FindForm<GameSetupForm>(GameSetupForm::Name))
    {
        lobby->SetMatchCategory(category);
    }
    const auto checked = std::ranges::find_if(mNetworks, &UI::RadioButton::IsChecked);
    if (checked == mNetworks.end())
    {
        return;
    }
    const auto service = Net::AdvertisementInfo::Service(checked - mNetworks.begin());
    const uint8_t type = MatchType::GetHostedType(category);
    GetFrontEnd()->SetRoute(UIFrontEnd::ToOnlineGames);
    if (service == Net::AdvertisementInfo::Service::Online)
    {
        FEOnline::BlockDownloads(true);
    }
    if (password.empty())
    {
        Lobby::GetAdvertisements().Host(service, name, type, map, Lobby::SeatCount, {});
    }
    else
    {
        Lobby::GetAdvertisements().HostWithPassword(service, name, type, map, Lobby::SeatCount, {}, password);
    }
}

void GameCreateForm::OnBackClicked()
{
    GetFrontEnd()->ShowForm(GameSelectForm::Name);
}
