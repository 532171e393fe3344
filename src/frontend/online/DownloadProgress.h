#pragma once

#include <optional>

#include "frontend/core/FrontEndForm.h"
#include "frontend/core/dialogs/MessageBoxManager.h"
#include "net/core/Listener.h"
#include "net/features/DownloadInterface.h"

/// Downloads the patch that the service has offered, for as long as its screen is shown. A patch that has
/// passed its check is handed to the installer, and the game ends; all else leads back to the login.
class DownloadProgress final : public FrontEndForm, private Net::DownloadListener
{
public:
    static constexpr const char* Name = "DownloadProgress";

    /// Lies beside the game, and gets the game's process id and the path of the patch.
    static constexpr const char* Installer = "MendKit";
    static constexpr int PatchExitCode = -1337;

    DownloadProgress() : FrontEndForm(Name) {}

    /// For the next showing.
    void SetPatch(std::u16string location, uint32_t size, uint32_t checksum);

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    using Result = Net::DownloadCompleteEvent::Result;

    void Start();
    void OnDownloadEvent(const Net::DownloadEvent& event) override;
    void ShowProgress(int textId, const Net::DownloadInfo& progress);
    void ReportOutcome();
    void Install();
    static bool ApplyPatch(const std::string& patchPath);
    void BackToLogin();
    /// Without being offered the patch again.
    void GoOnWithoutPatch();

    void AskToCancel();
    void OnCancelAnswer(MessageBoxControls button);
    void OnP2PClicked();
    void SetP2PState(bool isEnabled);

    UI::Button mCancel;
    UI::ProgressBar mBar;
    UI::TextLabel mLabel;
    UI::CheckButton mPeerTraffic;

    std::u16string mLocation;
    uint32_t mSize = 0, mChecksum = 0;
    std::string mFileName;

    /// Of one showing.
    struct Attempt
    {
        std::optional<Result> result;
        bool isCancelled = false, isReported = false;
        int cancelBox = MessageBoxManager::NoBox;
    };
    Attempt mAttempt;
    bool mAllowsPeerTraffic = false;
};
