// Forms of the front end, their stacks and the online tabs.

#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/GenericEntryDialog.h"
#include "frontend/core/dialogs/GenericPromptDialog.h"
#include "frontend/core/startup/PerformanceTestPrompt.h"
#include "kits/fault/Fault.h"
#include "kits/panel/ScreenManager.h"
#include "kits/vault/FilePath.h"
#include "net/features/AccountInterface.h"
#include "net/features/Queries.h"

namespace
{
// In the order in which they are made.
constexpr const char* formNames[] = {"MovieScreen",
                                     "FEMovie",
                                     "AppLoadingForm",
                                     "AppResolutionPrompt",
                                     "AppRestartingForm",
                                     "FE_mm_01",
                                     "MultiplayerMenuPopup",
                                     "QuitPromptDialog",
                                     "IPJoin",
                                     "OstraOnlineLogin",
                                     "OstraOnlineAgreement",
                                     "OstraOnlineAccountCreate",
                                     "OstraOnlineProfileSelect",
                                     "OstraOnlineProfileCreate",
                                     "OstraOnlineChat",
                                     "OstraOnlineNewsScreen",
                                     "OstraOnlineStatsScreen",
                                     "OstraOnlineCampaign",
                                     "OptionsMenu",
                                     "extras",
                                     "OstraOnlineStatsPopup",
                                     "GamePasswordPopup",
                                     "ScreenTipPopup",
                                     "FriendRequest",
                                     "OnlinePlayerListPopup",
                                     "MedalAwardedPopup",
                                     "DownloadProgress",
                                     "AutoMatch",
                                     "OstraOnlineChangePassword",
                                     "OstraOnlineResetPassword",
                                     "OstraOnlineResetPasswordAnswer",
                                     "OstraOnlineAccountDetails",
                                     "OstraOnlinePasswordConfirmation",
                                     "OstraOnlineWait",
                                     "OstraOnlineConnectionProblem",
                                     "RaceSelectionPopup",
                                     "TeamStatsPopup",
                                     "OnlineSelectGame",
                                     "OnlineGameCreate",
                                     "OnlineGameSetup",
                                     "Achievements",
                                     "GameHistory",
                                     "FriendsListPopup",
                                     "OnlineWidget"};

template<class Dialog> std::unique_ptr<Dialog> MakeDialog(UIFrontEnd& frontEnd)
{
    auto dialog = std::make_unique<Dialog>();
    UIFrontEnd::LoadScreen(dialog->GetScreenName().c_str());
    dialog->SetFrontEnd(&frontEnd);
    dialog->AttachScreen();
    return dialog;
}
}

bool UIFrontEnd::HasScreenFile(const char* name)
{
    return FilePath::GetFileType(Fault::Format("Data:UI/%s.lua", name)) == FilePlain;
}

UI::Screen* UIFrontEnd::LoadScreen(const char* name)
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    UI::Screen* screen = HasScreenFile(name) ? screens.LoadScreen(name) : nullptr;
    if (!screen)
    {
        screen = screens.LoadNewScreen();
        screen->SetName(name);
    }
    return screen;
}

void UIFrontEnd::InitForms()
{
    dbTimeStampedTracefAux("UIFrontEnd - Initializing Forms");
    mMessageBoxes.CreateForm();
    mPromptDialog = MakeDialog<GenericPromptDialog>(*this);
    mEntryDialog = MakeDialog<GenericEntryDialog>(*this);
    LoadScreen(PerformanceTestPrompt::Name);
    mPerformancePrompt = std::make_unique<PerformanceTestPrompt>(mFrameRate);

    auto tabBar = mFactories->Create("OstraOnlineTabs");
    mTabBar = dynamic_cast<TabBarForm*>(tabBar.get());
    AddForm(std::move(tabBar));
    LoadScreen(DynamicPopupMenuScreen::Name);
    mPopupMenu.BindWidgets();

    for (const char* name : formNames)
    {
        AddForm(mFactories->Create(name));
    }
}

void UIFrontEnd::DestroyForms()
{
    mMainStack.clear();
    for (Stack& stack : mTabStacks)
    {
        stack.clear();
    }
    mIsTabMode = false;
    mPlayerActions.statsHistory.clear();
    mOverlay.clear();
    mTabBar = nullptr;
    std::exchange(mForms, {}); // while they are destroyed, forms must not find each other
    mPopupMenu = {};
    mMessageBoxes.DestroyForm();
    mPromptDialog.reset();
    mEntryDialog.reset();
    mPerformancePrompt.reset();
}

FrontEndForm* UIFrontEnd::FindForm(std::string_view name) const
{
    const auto found =
        std::find_if(mForms.begin(), mForms.end(), [=](const std::unique_ptr<FrontEndForm>& form) {
            return form->GetScreenName() == name;
        });
    return found == mForms.end() ? nullptr : found->get();
}

void UIFrontEnd::AddForm(std::unique_ptr<FrontEndForm> form)
{
    LoadScreen(form->GetScreenName().c_str());
    form->SetFrontEnd(this);
    form->AttachScreen();
    mForms.push_back(std::move(form));
}

// Stacks --------------------------------------------------------------------------------------------------

void UIFrontEnd::ShowFormScreen(const FrontEndForm& form)
{
    form.GetScreen()->SetHidden(false); // it may have been on a tab that was not selected
    UI::ScreenManager::i()->ActivateScreen(form.GetScreen());
}

void UIFrontEnd::PushForm(FrontEndForm& form)
{
    GetCurrentStack().push_back(&form);
    ShowFormScreen(form);
    UpdateTabBar();
    ReactivateOverlay();
    FEHelpers::KeepWaitFormOnTop();
}

void UIFrontEnd::PushFormByName(std::string_view name)
{
    if (FrontEndForm* form = FindForm(name))
    {
        PushForm(*form);
    }
}

void UIFrontEnd::PopForm()
{
    Stack& stack = GetCurrentStack();
    if (stack.empty())
    {
        return;
    }
    const std::string name = stack.back()->GetScreenName();
    stack.pop_back();
    if (name == mOverlay)
    {
        mOverlay.clear();
    }
    UI::ScreenManager::i()->DeactivateScreen(name.c_str());
    UpdateTabBar();
    ReactivateOverlay();
    FEHelpers::KeepWaitFormOnTop();
}

void UIFrontEnd::ReplaceForms(Stack& stack, FrontEndForm& form)
{
    UI::ScreenManager::i()->DeactivateScreen(DynamicPopupMenuScreen::Name);
    const Stack replaced = std::exchange(stack, {&form}); // forms that close may look at the stacks
    for (const FrontEndForm* old : replaced)
    {
        UI::ScreenManager::i()->DeactivateScreen(old->GetScreenName().c_str());
    }
    ShowFormScreen(form);
    UpdateTabBar();
    FEHelpers::KeepWaitFormOnTop();
}

void UIFrontEnd::ShowForm(std::string_view name)
{
    if (FrontEndForm* form = FindForm(name))
    {
        ReplaceForms(GetCurrentStack(), *form);
    }
}

void UIFrontEnd::ShowRootForm(std::string_view name)
{
    FrontEndForm* form = FindForm(name);
    if (!form)
    {
        return;
    }
    ReplaceForms(mIsTabMode ? mTabStacks[0] : mMainStack, *form);
    if (mIsTabMode && mCurrentTab != 0)
    {
        SelectTab(mCurrentTab);
    }
}

void UIFrontEnd::ShowFormOverMovie(std::string_view name)
{
    UI::ScreenManager::i()->ActivateScreen("FEMovie");
    UI::ScreenManager::i()->ActivateScreen("OnlineWidget", 1, true);
    ShowForm(name);
}

void UIFrontEnd::ResetForms()
{
    UI::ScreenManager::i()->DeactivateAllScreens();
    mMessageBoxes.CloseAll();
    mPlayerActions.statsHistory.clear();
    mOverlay.clear();
    mIsTabMode = false;
    mMainStack.clear();
    if (FrontEndForm* profiles = FindForm("OstraOnlineProfileSelect"))
    {
        mMainStack.push_back(profiles);
    }
}

void UIFrontEnd::ReturnToMainMenu()
{
    ResetForms();
    ShowFormOverMovie("FE_mm_01");
}

std::string UIFrontEnd::GetTopFormName()
{
    const Stack& stack = GetCurrentStack();
    return stack.empty() ? std::string() : stack.back()->GetScreenName();
}

void UIFrontEnd::ShowOverlayScreen(const char* name)
{
    if (std::string_view(name) != PlayerData::FormName && std::string_view(name) != TeamData::FormName)
    {
        mPlayerActions.statsHistory.clear(); // or the next popup would lead back to the one that ends here
    }
    if (mOverlay != name)
    {
        UI::ScreenManager::i()->DeactivateScreen(mOverlay.c_str());
    }
    mOverlay = name;
    UI::ScreenManager::i()->ActivateScreen(name, 0, true);
    FEHelpers::KeepWaitFormOnTop();
}

void UIFrontEnd::HideOverlayScreen(const char* name)
{
    if (mOverlay == name)
    {
        mOverlay.clear();
        UI::ScreenManager::i()->DeactivateScreen(name);
    }
}

void UIFrontEnd::ReactivateOverlay()
{
    if (!mOverlay.empty())
    {
        UI::ScreenManager::i()->ActivateScreen(mOverlay.c_str());
    }
}

// Online tabs: all their screens stay active, those of the other tabs are hidden ---------------------------

void UIFrontEnd::UpdateTabBar()
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.DeactivateScreen("ScreenTipPopup");
    if (!mTabBar)
    {
        dbTimeStampedTracefAux("UIFrontEnd - Trying to show tabs with NULL tab panel!");
        return;
    }
    if (mIsTabMode)
    {
        screens.ActivateScreen(mTabBar->GetScreenName().c_str(), 1);
    }
    else
    {
        screens.DeactivateScreen(mTabBar->GetScreenName().c_str());
    }
}

void UIFrontEnd::StartOstraOnlineTabs(EntryKind entryKind)
{
    static constexpr const char* entryForms[] = {"OnlineSelectGame", "OnlineGameSetup",
                                                 "OstraOnlineCampaign"};
    static constexpr const char* tabForms[TabBarForm::TabCount] = {
        nullptr,        "OstraOnlineChat", "OstraOnlineNewsScreen", "OstraOnlineStatsScreen", nullptr,
        "Achievements", "GameHistory"};

    UI::ScreenManager& screens = *UI::ScreenManager::i();
    mEntryKind = entryKind == NoEntry ? GameList : entryKind;
    Stack old = std::exchange(mMainStack, {});
    for (const FrontEndForm* form : old)
    {
        dbTimeStampedTracefAux("UIFrontEnd::StartOstraOnlineTabs deactivating %s", form->GetScreenName());
    }
    for (Stack& stack : mTabStacks)
    {
        old.insert(old.end(), stack.begin(), stack.end());
        stack.clear();
    }
    for (const FrontEndForm* form : old)
    {
        screens.DeactivateScreen(form->GetScreenName().c_str());
    }

    mIsTabMode = true;
    ShowTabBar(true);
    EnableServiceTabs();
    for (int tab = 0; tab < TabBarForm::TabCount; ++tab)
    {
        const char* name = tab == 0 ? entryForms[mEntryKind] : tabForms[tab];
        if (FrontEndForm* form = name ? FindForm(name) : nullptr)
        {
            mTabStacks[size_t(tab)].push_back(form);
            ShowFormScreen(*form);
            form->GetScreen()->SetHidden(true);
        }
    }
    SelectTab(0);
}

/// Without the list of games, the chat is available only once a channel has been joined.
void UIFrontEnd::EnableServiceTabs()
{
    std::vector<Net::ChatChannelInfo> channels;
    Net::GetJoinedChatChannels(channels);
    const bool hasChat = FEOnline::IsConnected() && (mEntryKind == GameList || !channels.empty());
    Net::AccountUsers account;
    const bool hasOnlineAccount = FEOnline::Account() &&
                                  FEOnline::Account()->GetAccount(Net::LocalController, account) &&
                                  !account.isOffline;
    SetTabEnabled(TabBarForm::Chat, hasOnlineAccount && hasChat);
    SetTabEnabled(TabBarForm::News, hasOnlineAccount);
    SetTabEnabled(TabBarForm::Statistics, hasOnlineAccount && hasChat);
}

void UIFrontEnd::EnterOnlineTabs(EntryKind entryKind, int tab)
{
    ResetForms();
    EnterFrontEndBackground();
    StartOstraOnlineTabs(entryKind);
    SelectTab(tab);
}

void UIFrontEnd::UpdateOnlineTabs()
{
    if (FEOnline::IsMatchIdle())
    {
        EnterOnlineTabs(mEntryKind, mTabBar ? mTabBar->GetSelectedTab() : TabBarForm::Games);
        return;
    }
    EnableServiceTabs();
    if (!CanSelectTab(mCurrentTab))
    {
        SelectTab(TabBarForm::Games);
    }
}

void UIFrontEnd::SetTabEnabled(int tab, bool isEnabled)
{
    if (mTabBar)
    {
        mTabBar->SetTabEnabled(tab, isEnabled);
    }
}

void UIFrontEnd::FlashTab(int tab)
{
    if (mTabBar && tab != mCurrentTab)
    {
        mTabBar->FlashTab(tab);
    }
}

void UIFrontEnd::ShowTabBar(bool isShown)
{
    if (mTabBar && mIsTabMode)
    {
        mTabBar->GetScreen()->SetHidden(!isShown);
    }
}

bool UIFrontEnd::AnyTabFormShowsChat() const
{
    return mIsTabMode && std::ranges::any_of(mTabStacks[size_t(mCurrentTab)], &FrontEndForm::ShowsChat);
}

bool UIFrontEnd::SelectTab(int tab)
{
    if (!mTabBar)
    {
        dbTimeStampedTracefAux("UIFrontEnd - Trying to select tab with NULL tab panel!");
    }
    if (!CanSelectTab(tab))
    {
        return false;
    }
    for (size_t i = 0; i < mTabStacks.size(); ++i)
    {
        for (FrontEndForm* form : mTabStacks[i])
        {
            form->GetScreen()->SetHidden(int(i) != tab);
        }
    }
    for (const FrontEndForm* form : Stack(mTabStacks[size_t(tab)]))
    {
        ShowFormScreen(*form);
    }
    mCurrentTab = tab;
    UpdateTabBar();
    mTabBar->SelectTab(tab);
    if (!GetCurrentStack().empty())
    {
        GetCurrentStack().front()->ShowScreenTip();
    }
    ReactivateOverlay();
    FEHelpers::KeepWaitFormOnTop();
    return true;
}

void UIFrontEnd::UpdateTabTexts()
{
    for (int tab = 0; mTabBar && mIsTabMode && tab < TabBarForm::TabCount; ++tab)
    {
        if (const Stack& stack = mTabStacks[size_t(tab)]; !stack.empty())
        {
            mTabBar->SetTabText(tab, stack.front()->GetTitle(), stack.front()->GetSubtitle());
        }
    }
}
