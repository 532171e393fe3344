#pragma once

#include <memory>

#include "frontend/core/FrontEndForm.h"
#include "frontend/core/UIFrontEnd.h"
#include "net/core/Listener.h"

/// The profiles of the account that has logged in: choosing one completes the way online. From here the
/// player also reaches everything else about his account. The choice is remembered for each account, and made
/// for him after a login when he has asked for that.
class OstraOnlineProfileSelect final : public FrontEndForm, private Net::AccountListener
{
public:
    static constexpr const char* Name = "OstraOnlineProfileSelect";

    OstraOnlineProfileSelect() : FrontEndForm(Name) {}

    /// The form that Back leads to, for one visit. Without one Back offers to log out.
    void SetReturnScreen(std::string formName) { mReturnScreen = std::move(formName); }

    /// While one of the forms is shown that this one opens and that lead back to it.
    bool IsInSubScreen() const;
    void SetInSubScreen(bool isInSubScreen) { mIsInSubScreen = isInSubScreen; }

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

private:
    struct ProfileListItem : UI::CustomListBoxItem
    {
        UI::TextLabel rank, level, name;
        std::u16string profile;
    };

    void RefreshList();
    void ClearList();
    std::u16string GetSelectedProfile() const; // empty when there is none
    void MoveSelection(int rows);
    void UpdateButtons();

    void LoadSettings();
    void SaveSettings();

    void SelectProfile();
    bool OnAccountOutcome(const Net::Event& event);
    void LeaveWithProfile();
    void AskToDelete();
    void DeleteProfile(const std::u16string& name);
    bool OnDeleteOutcome(const Net::Event& event);
    void AskToLogOut();
    void OnClickBack();
    void ShowSubScreen(const char* name);

    void OnAccountEvent(const Net::AccountEvent& event) override;

    UI::Button mBack, mCreate, mSelect, mDelete, mChangePassword, mEditDetails, mLogOut;
    UI::CustomListBox mList;
    UI::CheckButton mAlwaysUse;
    UI::GenericWidget mOnlineHelp, mOfflineHelp;
    std::vector<std::unique_ptr<ProfileListItem>> mItems;

    std::string mReturnScreen;
    bool mIsOpenedFromTabs = false;
    UIFrontEnd::EntryKind mEntryKind = UIFrontEnd::NoEntry; // of those tabs
    bool mIsInSubScreen = false;
};
