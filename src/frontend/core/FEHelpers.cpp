// Helpers for screens and texts, and the start of a match.

#include "frontend/core/FEHelpers.h"

#include "app/GameApp.h"
#include "frontend/core/FormRoles.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/OstraOnlineWaitForm.h"
#include "frontend/core/dialogs/ScreenTipPopup.h"
#include "kits/fault/Fault.h"
#include "kits/panel/ScreenManager.h"
#include "match/campaign/CampaignState.h"

namespace
{
OstraOnlineWaitForm* FindWaitForm()
{
    return UIFrontEnd::Find<OstraOnlineWaitForm>(OstraOnlineWaitForm::Name);
}
}

void SetupProductLoadingArt(BackgroundArt& art, bool allowAmberArt)
{
    const bool isAmber = Editions::IsPresent(Editions::Amber);
    if (allowAmberArt && isAmber)
    {
        static constexpr const char* armies[] = {"", "_brit", "_german", "_us"};
        for (size_t i = 0; i < std::size(armies); ++i)
        {
            art[i].SetTexture(
                Fault::Format("textures\\textures_fe\\bkg_app_loading_wide_2134x1200%s_AMBER", armies[i])
                    .c_str());
        }
    }
    int edition = GameAppData::Get()->feBackgroundEdition;
    if (edition == GameAppData::NoEdition)
    {
        edition = GameApp::Get()->ChooseFEBackground();
    }
    const int shown = edition == 1 || edition == 2   ? edition
                      : edition >= 3 && edition <= 5 ? 4
                      : Editions::IsPresent("kyv1")  ? 3
                                                     : 0;
    dbTimeStampedTracefAux("SetupProductLoadingArt - choosing bgArt = %d (gold=%d)", shown, int(isAmber));
    for (size_t i = 0; i < art.size(); ++i)
    {
        art[i].SetVisible(int(i) == shown);
    }
}

namespace FEHelpers
{
// Screens ---------------------------------------------------------------------------------------------------

void BindBackgrounds(const FrontEndForm& form, BackgroundArt& art)
{
    static constexpr const char* names[] = {"bkg_HVN", "bkg_KYV1", "bkg_KYV2", "bkg_HVNKYV1", "bkg_Qen"};
    for (size_t i = 0; i < art.size(); ++i)
    {
        art[i].Bind(form.GetScreenName().c_str(), names[i]);
        art[i].Hide();
    }
}

void ShowWaitForm(int titleId, int bodyId, Waiter waiter)
{
    if (OstraOnlineWaitForm* form = FindWaitForm())
    {
        form->Show(titleId, bodyId, std::move(waiter));
    }
}

bool IsWaitFormShowing()
{
    const OstraOnlineWaitForm* form = FindWaitForm();
    return form && form->IsActive();
}

void HideWaitForm()
{
    if (OstraOnlineWaitForm* form = FindWaitForm())
    {
        form->Close();
    }
}

void KeepWaitFormOnTop()
{
    if (IsWaitFormShowing())
    {
        UI::ScreenManager::i()->ActivateScreen(OstraOnlineWaitForm::Name, 0, true);
    }
}

void ShowScreenTip(const std::string& tipName, const LocString& title, const LocString& text)
{
    if (auto* popup = UIFrontEnd::Find<ScreenTipPopup>("ScreenTipPopup"))
    {
        popup->ShowIfEnabled(tipName, title, text);
    }
}

int ShowMessage(int titleId, int textId)
{
    return ShowMessage(titleId, Localizer::GetString(textId));
}

int ShowMessage(int titleId, const LocString& text)
{
    UIFrontEnd* frontEnd = UIFrontEnd::Get();
    return frontEnd ? frontEnd->GetMessageBoxes().ShowSimpleMessageBox(Localizer::GetString(titleId), text,
                                                                       MessageBoxAccept)
                    : MessageBoxManager::NoBox;
}

void SetWidgetsVisible(const char* screen, std::span<const std::string> widgets, bool isVisible)
{
    for (const std::string& widget : widgets)
    {
        UI::GenericWidget(screen, widget.c_str()).SetVisible(isVisible);
    }
}

void ShowDropArrow(UI::WidgetProxy& arrow, const UI::WidgetProxy& column, bool isUp)
{
    arrow.Show();
    arrow.SetPosition(column.GetPosition());
    arrow.SetTexture(isUp ? "textures\\drop_up_arrow" : "textures\\drop_down_arrow");
}

int FirstVisibleOfTwo(const UI::WidgetProxy& first, const UI::WidgetProxy& second)
{
    return !first.IsVisible() && second.IsVisible() ? 1 : 0;
}

void HideRaceSelectionPopup()
{
    UI::ScreenManager::i()->DeactivateScreen("RaceSelectionPopup");
}

void RefreshAchievementsIfShown()
{
    if (auto* achievements = UIFrontEnd::FindActive<RewardsRole>("Achievements"))
    {
        achievements->ActivateEarnedRewards();
    }
}

// Lists -----------------------------------------------------------------------------------------------------

int AddIconComboItem(UI::CustomComboBox& combo, const char* itemName, const LocString& text, uint64_t data,
                     bool isIconVisible)
{
    UI::TextLabel label;
    UI::ArtLabel icon;
    UI::CustomListBoxItem item;
    item.RegisterProxy(label, "itemText");
    item.RegisterProxy(icon, "itemIcon");
    const int index = combo->AddItem(itemName);
    combo->BindCustomItem(index, item);
    combo->SetItemData(index, data);
    label.SetText(text);
    label.Show();
    icon.SetVisible(isIconVisible);
    return index;
}

int AddRaceItem(UI::CustomListBox& list, const LocString& text, const std::string& flagTexture, uint64_t data)
{
    UI::TextLabel name;
    UI::ArtLabel flag;
    UI::CustomListBoxItem item;
    item.RegisterProxy(name, "raceName");
    item.RegisterProxy(flag, "raceFlag");
    const int index = list.AddItem("");
    list.BindCustomItem(index, item);
    list.SetItemData(index, data);
    name.SetText(text);
    flag.SetTexture(flagTexture.c_str());
    return index;
}

// Texts -----------------------------------------------------------------------------------------------------

void ExpandNewlines(std::u16string& text)
{
    constexpr std::u16string_view mark = u"%N%";
    for (size_t at = 0; (at = text.find(mark, at)) != text.npos;)
    {
        text.replace(at, mark.size(), u"\n");
    }
}

void TruncateText(size_t maxLength, std::u16string& text)
{
    constexpr int cutMark = 551020;
    if (text.size() > maxLength)
    {
        const bool splitsCharacter = maxLength > 0 && (text[maxLength] & 0xFC00) == 0xDC00;
        text.resize(maxLength - splitsCharacter);
        text += Localizer::GetString(cutMark).str();
    }
}

// Starting a match ------------------------------------------------------------------------------------------

bool CheckMatchSetup()
{
    const GameInfo& info = GameAppData::Get()->gameInfo;
    int32_t reason = 0;
    if (info.Validate(true, reason, false) && info.ValidateWithMod(reason))
    {
        return true;
    }
    GameAppData::Get()->frontEnd->ShowStartFailure(reason);
    return false;
}

LocString GetSetupErrorText(int reason)
{
    constexpr int sentence = 1401, firstReason = 1410, otherReason = 1450, loadFailed = 1451;
    const int text = reason >= 0 && reason < GameInfo::Other ? firstReason + reason
                     : reason == GameInfo::LoadFailed        ? loadFailed
                                                             : otherReason;
    return Localizer::FormatText(sentence, Localizer::GetString(text));
}

bool LaunchMatch()
{
    GameInfo& info = GameAppData::Get()->gameInfo;
    CampaignState* state = CampaignState::Get();
    const CampaignDesc* campaign = state ? state->GetCurrentCampaign() : nullptr;
    const int mission =
        campaign && info.gameType == GameInfo::Campaign ? campaign->FindMission(info.scenario) : -1;
    info.ApplyToModSetup();
    if (mission < 0)
    {
        if (campaign) // or winning this match would count for it
        {
            state->CloseState();
        }
        GameApp::Get()->RequestTransition(GameApp::StartGame);
        return true;
    }
    const bool isCurrent = state->GetScenarioIndex() == mission;
    if (!isCurrent)
    {
        state->SetScenario(mission);
    }
    GameApp::Get()->CheckCounterAttack();
    return isCurrent;
}

bool LoadSavedGame(const ScenarioDesc* save)
{
    if (save && GameApp::Get()->StartSavedGame(*save))
    {
        return true;
    }
    dbTimeStampedTracefAux("FE -- failed to load savegame");
    return false;
}
}
