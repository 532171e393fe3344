#include "frontend/online/DownloadProgress.h"

#include "app/GameApp.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/online/OstraOnlineLogin.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "kits/host/Process.h"
#include "kits/host/System.h"
#include "kits/vault/FilePath.h"
#include "net/download/DownloadAsync.h"
#include "net/download/NetAccessors.h"
#include "net/features/AccountInterface.h"

namespace
{
constexpr int downloadedText = 551030, checkedText = 551040;

std::u16string FormatMegabytes(int64_t bytes)
{
    return Localizer::Number(double(bytes) / (1024 * 1024), 2);
}
}

void DownloadProgress::SetPatch(std::u16string location, uint32_t size, uint32_t checksum)
{
    mLocation = std::move(location);
    mSize = size;
    mChecksum = checksum;
}

void DownloadProgress::BindWidgets()
{
    BindProxy(mCancel, "CancelBtn");
    BindProxy(mBar, "DownloadProgressBar");
    BindProxy(mLabel, "DownloadProgressLabel");
    BindProxy(mPeerTraffic, "chkEnable_P2P");
    mCancel.BindButtonClicked([this](UI::Button*) { AskToCancel(); });
    mPeerTraffic.BindCheckButtonClickedByUser([this](UI::CheckButton*, bool) { OnP2PClicked(); });
}

void DownloadProgress::OnActivate(UI::Screen*, bool isActive)
{
    mAttempt = {};
    if (Net::DownloadInterface* downloads = FEOnline::Downloads())
    {
        if (isActive)
        {
            Start();
        }
        else
        {
            downloads->CancelDownload(mFileName);
        }
    }
}

void DownloadProgress::Start()
{
    const std::string url = ToUtf8(mLocation);
    mFileName = "Patch.exe";
    if (const size_t slash = url.rfind('/'); slash != url.npos)
    {
        mFileName = url.substr(slash + 1);
        dbTimeStampedTracefAux("DownloadProgress - filename : %s", mFileName);
    }
    mCancel.Enable();
    mBar.SetProgress(0);
    mLabel.SetText({});
    mPeerTraffic.Disable();
    mPeerTraffic.SetChecked(false);

    Net::DownloadInterface& downloads = *FEOnline::Downloads();
    if (Net::DownloadVariables variables;
        Net::IsTorrentName(mFileName) && downloads.GetDownloadVariables(variables))
    {
        SetP2PState(variables.allowsPeerTraffic);
    }
    // The accessor fails the download of a name that would lead out of its folder.
    downloads.StartDownloadWithAccessor(url, mFileName, mSize, mChecksum, false,
                                        std::make_unique<NetFileAccessor>("patch"));
}

void DownloadProgress::OnDownloadEvent(const Net::DownloadEvent& event)
{
    if (!IsActive()) // the download of the last showing ends after it
    {
        return;
    }
    if (const auto* progress = event.As<Net::DownloadProgressEvent>())
    {
        ShowProgress(downloadedText, progress->info);
    }
    else if (const auto* check = event.As<Net::DownloadChecksumProgressEvent>())
    {
        mCancel.Disable();
        ShowProgress(checkedText, check->info);
    }
    else if (const auto* end = event.As<Net::DownloadCompleteEvent>(); end && end->info.name == mFileName)
    {
        mAttempt.result = end->result;
        if (end->success)
        {
            ShowProgress(checkedText, end->info);
        }
    }
    else if (const auto* told = event.As<Net::DownloadVariablesEvent>();
             told && told->success && Net::IsTorrentName(mFileName))
    {
        SetP2PState(told->variables.allowsPeerTraffic);
    }
}

void DownloadProgress::ShowProgress(int textId, const Net::DownloadInfo& progress)
{
    mBar.SetProgress(progress.total > 0 ? 100 * float(progress.done) / float(progress.total) : 0);
    mLabel.SetText(
        Localizer::FormatText(textId, FormatMegabytes(progress.done), FormatMegabytes(progress.total)));
}

void DownloadProgress::OnUpdate(UI::Screen*, float, bool, bool)
{
    if (mAttempt.result && !std::exchange(mAttempt.isReported, true))
    {
        if (mAttempt.isCancelled)
        {
            GoOnWithoutPatch();
        }
        else
        {
            ReportOutcome();
        }
    }
}

// The end ---------------------------------------------------------------------------------------------------

void DownloadProgress::ReportOutcome()
{
    const Result result = *mAttempt.result;
    const int title = result == Result::Complete        ? 550037
                      : result == Result::DiskFull      ? 550046
                      : result == Result::WrongChecksum ? 562132
                                                        : 550033; // each text follows its title
    mCancel.Disable();
    MessageBoxManager& boxes = GetFrontEnd()->GetMessageBoxes();
    boxes.CloseMessageBox(mAttempt.cancelBox);
    boxes.ShowMessageBox(Localizer::GetString(title), Localizer::GetString(title + 1), MessageBoxAccept,
                         nullptr, [this](int, MessageBoxControls) {
                             if (mAttempt.result == Result::Complete)
                             {
                                 Install();
                             }
                             else
                             {
                                 BackToLogin();
                             }
                         });
}

void DownloadProgress::Install()
{
    constexpr int title = 559128, notInstalled = 559129;
    std::string path = "patch:" + Net::GetPayloadName(mFileName);
    FilePath::ConvertFromAlias(path, StreamWrite);
    dbTimeStampedTracefAux("DownloadProgress - exiting to apply patch %s.", path);
    if (ApplyPatch(path))
    {
        GameApp::Get()->Quit(PatchExitCode);
        return;
    }
    GetFrontEnd()->GetMessageBoxes().ShowMessageBox(
        Localizer::GetString(title), Localizer::FormatText(notInstalled, Localizer::String2LocString(path)),
        MessageBoxAccept, nullptr, [this](int, MessageBoxControls) { GoOnWithoutPatch(); });
}

bool DownloadProgress::ApplyPatch(const std::string& patchPath)
{
    const std::string parameters = Fault::Format("%u \"%s\"", Plat::GetCurrentProcessId(), patchPath);
    const std::string command = std::string(Installer) + " " + parameters;
    const bool isStarted =
        patchPath.find('"') == patchPath.npos &&
        Plat::System::Execute(Installer, parameters, patchPath.substr(0, patchPath.rfind('/')));
    dbTimeStampedTracefAux(isStarted ? "DownloadProgress - Executed %s through %s."
                                     : "DownloadProgress - Error executing %s through %s.",
                           patchPath, command);
    return isStarted;
}

void DownloadProgress::BackToLogin()
{
    GetFrontEnd()->ShowForm(OstraOnlineLogin::Name);
}

void DownloadProgress::GoOnWithoutPatch()
{
    GetFrontEnd()->FindForm<OstraOnlineLogin>(OstraOnlineLogin::Name)->GoOnWithoutPatch();
    BackToLogin();
}

// The player's two choices ----------------------------------------------------------------------------------

void DownloadProgress::AskToCancel()
{
    constexpr int title = 550039, question = 550040;
    mAttempt.cancelBox = GetFrontEnd()->GetMessageBoxes().ShowMessageBox(
        Localizer::GetString(title), Localizer::GetString(question), MessageBoxAccept | MessageBoxCancel,
        nullptr, [this](int, MessageBoxControls button) { OnCancelAnswer(button); });
}

void DownloadProgress::OnCancelAnswer(MessageBoxControls button)
{
    if (button == MessageBoxAccept)
    {
        mAttempt.isCancelled = true;
        mCancel.Disable();
        FEOnline::Downloads()->CancelDownload(mFileName);
        FEOnline::Account()->Disconnect();
    }
}

/// The box waits for the download program to confirm it.
void DownloadProgress::OnP2PClicked()
{
    mPeerTraffic.Disable();
    FEOnline::Downloads()->SetPeerTraffic(!mAllowsPeerTraffic);
}

void DownloadProgress::SetP2PState(bool isEnabled)
{
    mAllowsPeerTraffic = isEnabled;
    mPeerTraffic.SetChecked(isEnabled);
    mPeerTraffic.Enable();
}
