#include "frontend/online/OstraOnlineLogin.h"

#include "app/config/AppConfigFiles.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/ProfileTable.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/QuitPromptDialog.h"
#include "frontend/online/DownloadProgress.h"
#include "frontend/online/account/OstraOnlineAgreement.h"
#include "frontend/online/account/OstraOnlineChangePassword.h"
#include "frontend/online/account/OstraOnlineResetPassword.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "net/core/Text.h"
#include "ui/TypedText.h"

namespace
{
constexpr const char* loginTable = AccountForm::SettingsTable;
constexpr std::u16string_view passwordPlaceholder = u"password";
constexpr int maxCharacters = 32; // of both fields
constexpr int noServiceText = 6457;

bool IsAutoPatchOn()
{
    ConfigFile& settings = AppConfigFiles::Get()->application;
    int32_t isOn = 1;
    settings.SetSection("network");
    settings.GetInt("AutoPatch", isOn);
    settings.SetSection("");
    return isOn != 0;
}

/// Of a player without an account at the service: there is nothing to type. Empty for any other.
std::vector<Net::AccountUsers> GetLocalAccounts()
{
    std::vector<Net::AccountUsers> stored;
    FEOnline::Account()->GetStoredAccounts(stored);
    return std::ranges::all_of(stored, &Net::AccountUsers::isOffline) ? stored
                                                                      : std::vector<Net::AccountUsers>();
}
}

void OstraOnlineLogin::BindWidgets()
{
    BindProxy(mQuit, "QuitButton");
    BindProxy(mLogin, "LoginButton");
    BindProxy(mCreateAccount, "CreateAccountButton");
    BindProxy(mResetPassword, "ResetPasswordButton");
    BindProxy(mRememberPassword, "RememberPasswordCheckBox");
    BindProxy(mAutoLogin, "SIgnIn AutomaticallyCheckBox");
    BindProxy(mHelp, "HelpText");
    BindProxy(mOnlineHelp, "grpHelpOnline");
    BindProxy(mOfflineHelp, "grpHelpOffline");
    BindProxy(mWhyOffline, "WhyOfflineText");
    BindFields();

    mQuit.BindButtonClicked([this](UI::Button*) {
        GetFrontEnd()->FindForm<QuitPromptDialog>(QuitPromptDialog::Name)->Show(GetScreenName());
    });
    mLogin.BindButtonClicked([this](UI::Button*) { Login(); });
    mCreateAccount.BindButtonClicked(
        [this](UI::Button*) { GetFrontEnd()->ShowForm("OstraOnlineAccountCreate"); });
    mResetPassword.BindButtonClicked([this](UI::Button*) { OnResetPassword(); });
    // Signing in by itself needs the password.
    mAutoLogin.BindCheckButtonClickedByUser([this](UI::CheckButton*, bool isOn) {
        mRememberPassword.SetChecked(isOn || mRememberPassword.GetChecked());
        SaveSettings();
    });
    mRememberPassword.BindCheckButtonClickedByUser([this](UI::CheckButton*, bool isOn) {
        mAutoLogin.SetChecked(isOn && mAutoLogin.GetChecked());
        SaveSettings();
    });

    std::u16string help = mHelp.GetText();
    FEHelpers::ExpandNewlines(help);
    mHelp.SetText(help);
}

void OstraOnlineLogin::BindFields()
{
    BindProxy(mName, "UsernameField");
    BindProxy(mPassword, "PasswordField");
    mName.SetIMEEnabled(false);
    mTabOrder.SetFields({mName.GetWidgetName(), mPassword.GetWidgetName()});
    for (UI::EditText* field : {&mName, &mPassword})
    {
        if (field->GetMaxCharacters() == 0 || field->GetMaxCharacters() > maxCharacters)
        {
            field->SetMaxCharacters(maxCharacters);
        }
        mTabOrder.Attach(*field);
        field->BindEditTextComplete([this](UI::EditText*, bool isCancelled, const std::u16string&) {
            if (!isCancelled && UpdateButtons()) // a field keeps Enter to itself
            {
                Login();
            }
        });
    }
    mName.BindEditTextChanged([this](UI::EditText*, const std::u16string&, bool isByUser) {
        if (isByUser)
        {
            FEHelpers::ValidateEditText(mName);
        }
        UpdateButtons();
    });
    mPassword.BindEditTextChanged([this](UI::EditText*, const std::u16string& text, bool isByUser) {
        OnPasswordChanged(text, isByUser);
    });
}

/// What is typed or pasted into a remembered password begins a new one, wherever the caret was.
void OstraOnlineLogin::OnPasswordChanged(const std::u16string& text, bool isByUser)
{
    if (isByUser && !std::exchange(mRememberedDigest, {}).empty())
    {
        const std::u16string password = GetTypedText(mPassword, text, passwordPlaceholder.size());
        mPassword.SetMaxCharacters(maxCharacters);
        mPassword.SetText(password);
    }
    UpdateButtons();
}

void OstraOnlineLogin::OnActivate(UI::Screen*, bool isActive)
{
    mLogin.Disable();
    if (!isActive)
    {
        return;
    }
    mIsOfflineSignInDue = mIsLoginDue = false;
    CheckVersion();
    LoadSettings();
    UpdateButtons();
    (mName.GetText().empty() ? mName : mPassword).StartCapturing();
    GetFrontEnd()->SetRoute(UIFrontEnd::ToOnlineGames);
    if (!mStaysOffline)
    {
        SignInOffline();
    }
}

void OstraOnlineLogin::OnUpdate(UI::Screen*, float, bool, bool)
{
    UpdateButtons();
    if (std::exchange(mIsOfflineSignInDue, false) && !mStaysOffline)
    {
        SignInOffline();
    }
    if (std::exchange(mIsLoginDue, false) && IsActive() && GetFrontEnd()->GetMessageBoxes().IsEmpty())
    {
        LoginNow();
    }
}

bool OstraOnlineLogin::OnInput(UI::Screen*, const Plat::InputEvent& event)
{
    if (event.type != Plat::InputEvent::Press || event.key != Plat::Key_Enter || !UpdateButtons())
    {
        return false;
    }
    Login();
    return true;
}

bool OstraOnlineLogin::UpdateButtons()
{
    const bool isConnected = FEOnline::IsConnected();
    const bool isConnecting = FEOnline::Account() && FEOnline::Account()->IsConnecting();
    const bool isFilled = !mName.GetText().empty() && !mPassword.GetText().empty();
    const bool canLogIn =
        FEOnline::Account() && !isConnecting && (isFilled || (mStaysOffline && !GetLocalAccounts().empty()));
    mLogin.SetEnabled(canLogIn);
    mCreateAccount.SetEnabled(isConnected && mIsVersionValid);
    mResetPassword.SetEnabled(isConnected && mIsVersionValid);
    mOnlineHelp.SetVisible(isConnected);
    mOfflineHelp.SetVisible(!isConnected && !isConnecting); // while it tries, nobody knows why
    return canLogIn && mIsVersionValid;
}

// What the profile remembers --------------------------------------------------------------------------------

void OstraOnlineLogin::LoadSettings()
{
    std::u16string name;
    bool isAutomatic = false;
    mRememberedDigest.clear();
    if (const ProfileTable table(loginTable); table)
    {
        LCGetWString(*table, "player_name", name);
        LCGetBool(*table, "auto_login", isAutomatic);
        mRememberedDigest = table.GetString("password");
    }
    mName.SetText(name);
    mRememberPassword.SetChecked(!mRememberedDigest.empty());
    mPassword.SetMaxCharacters(maxCharacters);
    if (!mRememberedDigest.empty())
    {
        mPassword.SetMaxCharacters(maxCharacters +
                                   int(passwordPlaceholder.size())); // a new one may be pasted
        mPassword.SetText(passwordPlaceholder);
        mPassword.MoveCaretToEnd();
    }
    mAutoLogin.SetChecked(isAutomatic);
}

void OstraOnlineLogin::SaveSettings()
{
    if (const ProfileTable table(loginTable); table)
    {
        LCSetWString(*table, "player_name", mName.GetText());
        if (!mRememberPassword.GetChecked())
        {
            table->SetString("password", "");
        }
        else if (TrimSpaces(mPassword.GetText()).empty())
        {
            mRememberPassword.SetChecked(false);
        }
        else
        {
            table->SetString("password", mRememberedDigest.empty() ? Net::HashPasswordMD5(mPassword.GetText())
                                                                   : mRememberedDigest);
        }
        table->SetBoolean("auto_login", mAutoLogin.GetChecked());
    }
    SaveCurrentProfile();
}

void OstraOnlineLogin::ClearFields()
{
    mPassword.SetText({});
    mName.SetText({});
}

// Logging in ------------------------------------------------------------------------------------------------

/// Without a connection it tries for one first: the service may be back.
void OstraOnlineLogin::Login()
{
    constexpr int pleaseWait = 559030, connecting = 561254;
    if (mStaysOffline && !GetLocalAccounts().empty())
    {
        SignInOffline();
    }
    else if (mStaysOffline || !FEOnline::Account()->IsDisconnected())
    {
        LoginNow();
    }
    else
    {
        FEHelpers::ShowWaitForm(pleaseWait, connecting, [this](const Net::Event& event) {
            mIsLoginDue = event.As<Net::ConnectEvent>() != nullptr; // once the version is checked
            return mIsLoginDue;
        });
        FEOnline::Account()->Connect();
    }
}

void OstraOnlineLogin::LoginNow()
{
    constexpr int pleaseWait = 559030, signingIn = 561254;
    FEHelpers::ShowWaitForm(pleaseWait, signingIn,
                            [this](const Net::Event& event) { return OnLoginOutcome(event); });
    if (mRememberedDigest.empty())
    {
        FEOnline::Account()->Login(Net::LocalController, mName.GetText(), mPassword.GetText());
    }
    else
    {
        FEOnline::Account()->LoginWithPasswordHash(Net::LocalController, mName.GetText(),
                                                   Localizer::String2LocString(mRememberedDigest));
    }
}

bool OstraOnlineLogin::OnLoginOutcome(const Net::Event& event)
{
    using Code = Net::LoginResult::Code;
    constexpr int wrongNameOrPassword = 555400, noConnection = 555402; // titles; their texts follow them
    const auto* login = event.As<Net::LoginEvent>();
    if (!login || !IsActive())
    {
        return false;
    }
    switch (login->result.code)
    {
    case Code::Offline:
    case Code::Validated:
        SaveSettings();
        FinishLogin();
        break;
    case Code::TermsNotAgreed:
        ShowAgreement();
        break;
    case Code::UnsupportedVersion:
        OfferPatch();
        break;
    case Code::WrongNameOrPassword:
        mName.StopCapturing(); // a field would take the key that closes the box
        mPassword.StopCapturing();
        GetFrontEnd()->GetMessageBoxes().ShowMessageBox(
            Localizer::GetString(wrongNameOrPassword), Localizer::GetString(wrongNameOrPassword + 1),
            MessageBoxAccept, nullptr, [this](int, MessageBoxControls) { mPassword.StartCapturing(); });
        break;
    case Code::Invalid:
        FEHelpers::ShowMessage(noConnection, noConnection + 1);
        break;
    case Code::NoAnswer:
        break;
    }
    return true;
}

void OstraOnlineLogin::ShowAgreement()
{
    using Choice = OstraOnlineAgreement::AgreementButton;
    GetFrontEnd()->FindForm<OstraOnlineAgreement>(OstraOnlineAgreement::Name)->Show([this](Choice choice) {
        GetFrontEnd()->ShowForm(choice == Choice::Ok ? "OstraOnlineProfileSelect" : GetScreenName());
    });
}

void OstraOnlineLogin::SignInOffline()
{
    Net::AccountInterface* account = FEOnline::Account();
    if (!account || !account->IsDisconnected())
    {
        return;
    }
    const std::vector<Net::AccountUsers> stored = GetLocalAccounts();
    if (stored.empty())
    {
        return;
    }
    SaveSettings();
    const auto typed = std::ranges::find(stored, mName.GetText(), &Net::AccountUsers::name);
    const Net::AccountUsers& chosen = typed != stored.end() ? *typed : stored.front();
    ClearFields();

    account->Disconnect();
    account->Login(Net::LocalController, chosen.name, chosen.password);
    if (!FEOnline::UpdateWhile([] { return FEOnline::Account()->IsLoggingIn(); }))
    {
        return;
    }
    if (chosen.profiles.empty())
    {
        account->Logout(Net::LocalController);
    }
    else
    {
        FEOnline::SelectProfileNow(chosen.profiles.front().name);
    }
    FinishLogin();
}

void OstraOnlineLogin::FinishLogin()
{
    ClearFields();
    GetFrontEnd()->ShowForm(FEOnline::SelectProfileOfOfflineAccount() ? "FE_mm_01"
                                                                      : "OstraOnlineProfileSelect");
}

void OstraOnlineLogin::OnResetPassword()
{
    GetFrontEnd()
        ->FindForm<OstraOnlineChangePassword>(OstraOnlineChangePassword::Name)
        ->SetMode(OstraOnlineChangePassword::Mode::Reset);
    GetFrontEnd()->ShowForm(OstraOnlineResetPassword::Name);
}

// The version -----------------------------------------------------------------------------------------------

void OstraOnlineLogin::OnAccountEvent(const Net::AccountEvent& event)
{
    if (!event.As<Net::ConnectEvent>())
    {
        return;
    }
    if (event.success && std::exchange(mStaysOffline, false)) // the player is asked again
    {
        ShowWhyOffline(noServiceText);
    }
    CheckVersion();
    // When the form opens while the program is still connecting, nothing else would lead away from it.
    mIsOfflineSignInDue = !event.success;
}

void OstraOnlineLogin::CheckVersion()
{
    mVersion = {};
    // For a moment the record outlives its connection, and would have the patch offered again that was
    // declined.
    if (const Net::AccountInterface* account = FEOnline::Account(); account && !account->IsDisconnected())
    {
        account->GetConnectInfo(mVersion);
    }
    mIsVersionValid =
        mVersion.clientMajor == mVersion.serverMajor && mVersion.clientMinor == mVersion.serverMinor;
    if (IsActive())
    {
        OfferPatch();
    }
}

void OstraOnlineLogin::OfferPatch()
{
    constexpr int patchTitle = 550031, patchOffer = 550032, versionTitle = 550046,
                  otherVersionNeeded = 561782;
    MessageBoxManager& boxes = GetFrontEnd()->GetMessageBoxes();
    if (mVersion.patchSize > 0 && IsAutoPatchOn())
    {
        const std::string megabytes = Fault::Format("%.2f", float(mVersion.patchSize) / (1024 * 1024));
        boxes.CloseMessageBox(mPatchPrompt);
        mPatchPrompt = boxes.ShowMessageBox(
            Localizer::GetString(patchTitle),
            Localizer::FormatText(patchOffer, Localizer::String2LocString(megabytes)),
            MessageBoxAccept | MessageBoxCancel, nullptr,
            [this](int, MessageBoxControls button) { OnPatchAnswer(button == MessageBoxAccept); });
    }
    else if (mIsVersionValid)
    {
        dbTimeStampedTracefAux("You have a valid version of the game.");
    }
    else
    {
        boxes.ShowMessageBox(Localizer::GetString(versionTitle), Localizer::GetString(otherVersionNeeded),
                             MessageBoxAccept, nullptr, [this](int, MessageBoxControls) { SignInOffline(); });
        StayOffline(otherVersionNeeded);
    }
}

void OstraOnlineLogin::OnPatchAnswer(bool isAccepted)
{
    mPatchPrompt = MessageBoxManager::NoBox;
    if (isAccepted)
    {
        GetFrontEnd()
            ->FindForm<DownloadProgress>(DownloadProgress::Name)
            ->SetPatch(mVersion.patchName, mVersion.patchSize, mVersion.patchChecksum);
        GetFrontEnd()->ShowForm(DownloadProgress::Name);
        return;
    }
    GoOnWithoutPatch(); // first, as the form checks the version when it comes up
    GetFrontEnd()->ShowForm(GetScreenName());
}

void OstraOnlineLogin::GoOnWithoutPatch()
{
    constexpr int patchNeeded = 6145;
    StayOffline(patchNeeded);
}

void OstraOnlineLogin::StayOffline(int reasonText)
{
    mStaysOffline = true;
    ShowWhyOffline(reasonText);
    FEOnline::Account()->Disconnect();
}

void OstraOnlineLogin::ShowWhyOffline(int reasonText)
{
    constexpr int signIn = 562060, playOffline = 6146;
    mWhyOffline.SetText(Localizer::GetString(reasonText));
    mLogin.SetText(Localizer::GetString(mStaysOffline ? playOffline : signIn));
}
