#include "frontend/online/account/OstraOnlineProfileSelect.h"

#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/online/account/OstraOnlineAccountDetails.h"
#include "frontend/online/account/OstraOnlineChangePassword.h"
#include "frontend/online/account/OstraOnlineProfileCreate.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "net/features/AccountInterface.h"
#include "net/features/AccountManagementInterface.h"

namespace
{
constexpr const char *autoSelectKey = "auto_select_profile", *selectedProfileKey = "selected_profile";

/// Empty while no account is logged in.
Net::AccountUsers GetLocalAccount()
{
    Net::AccountUsers account;
    if (FEOnline::Account())
    {
        FEOnline::Account()->GetAccount(Net::LocalController, account);
    }
    return account;
}

std::vector<Net::UserInfo> GetLocalProfiles()
{
    std::vector<Net::UserInfo> profiles;
    if (FEOnline::Account())
    {
        FEOnline::Account()->GetProfiles(Net::LocalController, profiles);
    }
    return profiles;
}

void AskYesOrNo(UIFrontEnd& frontEnd, int titleId, const LocString& question, std::function<void()> onYes)
{
    frontEnd.GetMessageBoxes().ShowMessageBox(Localizer::GetString(titleId), question,
                                              MessageBoxYes | MessageBoxNo, nullptr,
                                              [onYes](int, MessageBoxControls button) {
                                                  if (button == MessageBoxYes)
                                                  {
                                                      onYes();
                                                  }
                                              });
}
}

void OstraOnlineProfileSelect::BindWidgets()
{
    BindProxy(mBack, "BackButton");
    BindProxy(mCreate, "CreateNewProfileButton");
    BindProxy(mSelect, "SelectProfileButton");
    BindProxy(mList, "ProfileListBox");
    BindProxy(mDelete, "DeleteProfileButton");
    BindProxy(mChangePassword, "ChangePasswordButton");
    BindProxy(mEditDetails, "EditAccountDetailsButton");
    BindProxy(mLogOut, "LogOutButton");
    BindProxy(mAlwaysUse, "AlwaysUseThisProfileCheckBox");
    BindProxy(mOnlineHelp, "grpHelpOnline");
    BindProxy(mOfflineHelp, "grpHelpOffline");

    mBack.BindButtonClicked([this](UI::Button*) { OnClickBack(); });
    mLogOut.BindButtonClicked([this](UI::Button*) { AskToLogOut(); });
    mCreate.BindButtonClicked([this](UI::Button*) { ShowSubScreen(OstraOnlineProfileCreate::Name); });
    mChangePassword.BindButtonClicked([this](UI::Button*) {
        GetFrontEnd()
            ->FindForm<OstraOnlineChangePassword>(OstraOnlineChangePassword::Name)
            ->SetMode(OstraOnlineChangePassword::Mode::Change);
        ShowSubScreen(OstraOnlineChangePassword::Name);
    });
    mEditDetails.BindButtonClicked(
        [this](UI::Button*) { ShowSubScreen(OstraOnlinePasswordConfirmationForm::Name); });
    mSelect.BindButtonClicked([this](UI::Button*) { SelectProfile(); });
    mList.BindListBoxItemActivated([this](UI::ListBox*, int) { SelectProfile(); });
    mDelete.BindButtonClicked([this](UI::Button*) { AskToDelete(); });
    mAlwaysUse.BindCheckButtonClickedByUser([this](UI::CheckButton*, bool) { SaveSettings(); });
    mList.BindListBoxSelChgdByUser([this](UI::ListBox*, int) { SaveSettings(); });
}

void OstraOnlineProfileSelect::OnActivate(UI::Screen*, bool isActive)
{
    UIFrontEnd& frontEnd = *GetFrontEnd();
    if (isActive)
    {
        mIsOpenedFromTabs = frontEnd.IsTabMode();
        if (mIsOpenedFromTabs)
        {
            mEntryKind = frontEnd.GetEntryKind();
            frontEnd.ShowTabBar(false);
        }
        UpdateButtons();
    }
    else if (!mIsInSubScreen)
    {
        mReturnScreen.clear();
        if (mIsOpenedFromTabs)
        {
            frontEnd.ShowTabBar(true);
        }
    }
    ClearList();
}

void OstraOnlineProfileSelect::OnUpdate(UI::Screen*, float, bool isFirst, bool)
{
    mOnlineHelp.SetVisible(FEOnline::IsConnected());
    mOfflineHelp.SetVisible(!FEOnline::IsConnected());
    if (isFirst)
    {
        RefreshList();
        LoadSettings();
    }
}

bool OstraOnlineProfileSelect::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    if (event.type != Plat::InputEvent::Press)
    {
        return false;
    }
    switch (event.key)
    {
    case Plat::Key_Enter:
        SelectProfile();
        return true;
    case Plat::Key_Up:
        MoveSelection(-1);
        return true;
    case Plat::Key_Down:
        MoveSelection(1);
        return true;
    default:
        return false;
    }
}

void OstraOnlineProfileSelect::OnAccountEvent(const Net::AccountEvent& event)
{
    if (event.As<Net::ConnectEvent>())
    {
        UpdateButtons();
    }
    else if (event.As<Net::LogoutEvent>()) // also one that the player didn't ask for, on a sub-screen
    {
        mIsInSubScreen = false;
        mReturnScreen.clear();
    }
}

void OstraOnlineProfileSelect::UpdateButtons()
{
    const bool canManage = FEOnline::IsConnected() && FEOnline::IsLoggedIn() && !GetLocalAccount().isOffline;
    for (UI::Button* button : {&mCreate, &mDelete, &mChangePassword, &mEditDetails})
    {
        button->SetEnabled(canManage);
    }
}

// The list --------------------------------------------------------------------------------------------------

void OstraOnlineProfileSelect::RefreshList()
{
    ClearList();
    for (const Net::UserInfo& profile : GetLocalProfiles())
    {
        ProfileListItem& item = *mItems.emplace_back(std::make_unique<ProfileListItem>());
        item.profile = profile.name;
        item.RegisterProxy(item.rank, "ArtRank");
        item.RegisterProxy(item.level, "txtLevel");
        item.RegisterProxy(item.name, "txtName");
        mList.BindCustomItem(mList.AddItem(""), item);
        item.name.SetText(profile.name);

        const std::vector<Net::StatsEntry>& ranks = profile.stats.entries;
        const bool hasRank = !ranks.empty() && ranks.front().army != Net::StatsEntry::Any;
        FEHelpers::SetRankWidgets(&item.rank, &item.level, hasRank ? int(ranks.front().level) : 1,
                                  hasRank ? ranks.front().army : 0, 0);
    }
    mList.SelectItem(0);
}

void OstraOnlineProfileSelect::ClearList()
{
    mList.DeleteAllItems();
    mItems.clear();
}

std::u16string OstraOnlineProfileSelect::GetSelectedProfile() const
{
    const auto row = size_t(mList.GetSelectedIndex());
    return row < mItems.size() ? mItems[row]->profile : std::u16string();
}

void OstraOnlineProfileSelect::MoveSelection(int rows)
{
    if (const int row = mList.GetSelectedIndex() + rows; row >= 0 && row < mList.GetItemCount())
    {
        mList.SelectItem(row);
        SaveSettings();
    }
}

// What the player's profile remembers -----------------------------------------------------------------------

void OstraOnlineProfileSelect::LoadSettings()
{
    const std::string account = ToUtf8(GetLocalAccount().name);
    std::u16string remembered;
    bool isAutomatic = false;
    if (const ProfileTable accounts(AccountForm::SettingsTable); accounts && accounts->TableExists(account))
    {
        if (const ProfileTable table(account); table)
        {
            LCGetBool(*table, autoSelectKey, isAutomatic);
            LCGetWString(*table, selectedProfileKey, remembered);
        }
    }
    mAlwaysUse.SetChecked(isAutomatic);

    const auto found = std::ranges::find_if(
        mItems, [&](const auto& item) { return Localizer::CompareEqual(item->profile, remembered); });
    if (found != mItems.end())
    {
        mList.SelectItem(int(found - mItems.begin()));
        if (isAutomatic && GetFrontEnd()->AutoSelectsProfile())
        {
            SelectProfile();
        }
    }
}

void OstraOnlineProfileSelect::SaveSettings()
{
    const std::string account = ToUtf8(GetLocalAccount().name);
    if (const ProfileTable accounts(AccountForm::SettingsTable); accounts && !account.empty())
    {
        if (const ProfileTable table(account); table)
        {
            LCSetBool(*table, autoSelectKey, mAlwaysUse.GetChecked());
            LCSetWString(*table, selectedProfileKey, GetSelectedProfile());
        }
    }
}

// Choosing and leaving --------------------------------------------------------------------------------------

void OstraOnlineProfileSelect::SelectProfile()
{
    constexpr int signingIn = 561254;
    if (const std::u16string name = GetSelectedProfile(); !name.empty())
    {
        AccountForm::Wait(signingIn, [this](const Net::Event& event) { return OnAccountOutcome(event); });
        FEOnline::Account()->SelectProfile(Net::LocalController, name);
    }
}

bool OstraOnlineProfileSelect::OnAccountOutcome(const Net::Event& event)
{
    constexpr AccountMessage refused{559075, 559076};
    if (event.As<Net::SelectProfileEvent>())
    {
        if (event.success)
        {
            LeaveWithProfile();
        }
        else
        {
            AccountForm::Tell(refused);
        }
        return true;
    }
    if (event.As<Net::LogoutEvent>())
    {
        GetFrontEnd()->ResetForms();
        GetFrontEnd()->ShowFormOverMovie(AccountForm::LoginScreen);
        return true;
    }
    if (event.As<Net::LoginEvent>())
    {
        RefreshList();
    }
    return false;
}

void OstraOnlineProfileSelect::LeaveWithProfile()
{
    FEHelpers::RefreshAchievementsIfShown();
    mIsInSubScreen = false;
    if (mIsOpenedFromTabs)
    {
        GetFrontEnd()->StartOstraOnlineTabs(mEntryKind);
    }
    else
    {
        GetFrontEnd()->ReturnToMainMenu();
    }
}

void OstraOnlineProfileSelect::AskToLogOut()
{
    constexpr int title = 559000, question = 559001, signingOut = 561259;
    AskYesOrNo(*GetFrontEnd(), title, Localizer::GetString(question), [this] {
        mIsInSubScreen = false;
        AccountForm::Wait(signingOut, [this](const Net::Event& event) { return OnAccountOutcome(event); });
        FEOnline::Account()->Logout(Net::LocalController);
    });
}

void OstraOnlineProfileSelect::OnClickBack()
{
    const std::string target = mReturnScreen; // closing the form forgets it
    dbTimeStampedTracefAux("OstraOnlineProfileSelect::OnClickBack - transitioning to %s",
                           target.empty() ? AccountForm::LoginScreen : target.c_str());
    if (target.empty())
    {
        AskToLogOut();
        return;
    }
    mIsInSubScreen = false;
    GetFrontEnd()->ShowForm(target);
}

void OstraOnlineProfileSelect::ShowSubScreen(const char* name)
{
    mIsInSubScreen = true;
    GetFrontEnd()->ShowForm(name);
}

bool OstraOnlineProfileSelect::IsInSubScreen() const
{
    // The flag alone would outlast a sub-screen that a lost connection has swept away.
    static constexpr const char* subScreens[] = {
        OstraOnlineProfileCreate::Name, OstraOnlineChangePassword::Name,
        OstraOnlinePasswordConfirmationForm::Name, OstraOnlineAccountDetails::Name};
    return mIsInSubScreen && std::ranges::any_of(subScreens, UIFrontEnd::FindActive<FrontEndForm>);
}

// Deleting --------------------------------------------------------------------------------------------------

void OstraOnlineProfileSelect::AskToDelete()
{
    constexpr int title = 559032, question = 559033;
    if (const std::u16string name = GetSelectedProfile(); !name.empty())
    {
        AskYesOrNo(*GetFrontEnd(), title, Localizer::FormatText(question, name),
                   [this, name] { DeleteProfile(name); });
    }
}

void OstraOnlineProfileSelect::DeleteProfile(const std::u16string& name)
{
    constexpr int deleting = 561256;
    for (const Net::UserInfo& profile : GetLocalProfiles())
    {
        if (Localizer::CompareEqual(profile.name, name))
        {
            AccountForm::Wait(deleting, [this](const Net::Event& event) { return OnDeleteOutcome(event); });
            FEOnline::AccountManagement()->DeleteProfile(Net::LocalController, profile.name);
            return;
        }
    }
}

bool OstraOnlineProfileSelect::OnDeleteOutcome(const Net::Event& event)
{
    constexpr int title = 559044, deleted = 559045, failed = 559046, inUse = 559214, ofAccount = 559215;
    const auto* outcome = event.As<Net::DeleteProfileEvent>();
    if (!outcome)
    {
        return false;
    }
    int text = failed;
    if (outcome->success)
    {
        text = deleted;
    }
    else if (outcome->request.result == Net::ProfileRequest::IsSelected)
    {
        text = inUse;
    }
    else if (outcome->request.result == Net::ProfileRequest::HasAccountName)
    {
        text = ofAccount;
    }
    AccountForm::Tell({title, text});
    RefreshList();
    return true;
}
