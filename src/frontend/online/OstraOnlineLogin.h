#pragma once

#include "frontend/core/EditFields.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/core/dialogs/MessageBoxManager.h"
#include "net/core/Listener.h"
#include "net/features/AccountInterface.h"

/// Name and password for the online service, which the profile's table "ostra_online_info" may remember. It
/// also decides whether this version may use the service. Where there is no service, and no account but those
/// of this machine, it signs one of them in and is never seen.
class OstraOnlineLogin final : public FrontEndForm, private Net::AccountListener
{
public:
    static constexpr const char* Name = "OstraOnlineLogin";

    OstraOnlineLogin() : FrontEndForm(Name) {}

    /// The player goes on without the patch that he was offered. Call it before the form is shown.
    void GoOnWithoutPatch();

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;
    bool OnInput(UI::Screen* screen, const Plat::InputEvent& event) override;

private:
    void BindFields();
    void OnPasswordChanged(const std::u16string& text, bool isByUser);

    /// True: Enter may log in.
    bool UpdateButtons();
    void LoadSettings();
    void SaveSettings();
    void ClearFields();

    void Login();
    void LoginNow();
    bool OnLoginOutcome(const Net::Event& event);
    void ShowAgreement();
    void SignInOffline();
    void FinishLogin();
    void OnResetPassword();

    void OnAccountEvent(const Net::AccountEvent& event) override;
    void CheckVersion();
    void OfferPatch();
    void OnPatchAnswer(bool isAccepted);
    void StayOffline(int reasonText);
    void ShowWhyOffline(int reasonText);

    UI::Button mQuit, mLogin, mCreateAccount, mResetPassword;
    UI::EditText mName, mPassword;
    UI::CheckButton mRememberPassword, mAutoLogin;
    UI::TextLabel mHelp, mWhyOffline;
    UI::GenericWidget mOnlineHelp, mOfflineHelp;
    EditFieldTabOrder mTabOrder{GetScreenName()};

    Net::ConnectInfo mVersion;
    bool mIsVersionValid = false;
    bool mIsOfflineSignInDue = false;
    bool mIsLoginDue = false;      // the attempt to reach the service has ended
    bool mStaysOffline = false;    // this version may not use the service, and was not patched
    std::string mRememberedDigest; // of the password; the field shows a placeholder for it
    int mPatchPrompt = MessageBoxManager::NoBox;
};
