#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "app/FrontEnd.h"
#include "frontend/core/FEAppListener.h"
#include "frontend/core/FormFactories.h"
#include "frontend/core/Presence.h"
#include "frontend/core/TabBarForm.h"
#include "frontend/core/dialogs/MessageBoxManager.h"
#include "frontend/core/dialogs/PlayerMenus.h"
#include "frontend/core/startup/AppRestartingForm.h"
#include "frontend/core/startup/FrameRateMeter.h"

class GenericEntryDialog;
class GenericPromptDialog;
class PerformanceTestPrompt;

/// The menus. It loads all screens and makes all forms when it begins, and unloads them when it ends, which
/// is before every match.
///
/// Forms lie on stacks, of which one is current: the plain one, or that of a tab while the online screens are
/// shown. What takes longer than a click is a request: the next frame carries it out, one a frame.
class UIFrontEnd final : public FrontEnd, private Net::AccountListener
{
public:
    enum Request : int
    {
        PlayStartupMovies = 0,
        LoadApplication = 1, // the first loading screen
        AskAboutResolution = 2,
        EnterMenus = 3, // where the route says
        StartMatch = 4,
        StartMission = 5, // after its film
        ReturnFromMatch = 6,
        ShowRestart = 7,
        ShowMedals = 8, // that the campaign has just brought, then its film
        PlayCampaignMovie = 9,
        ShowCampaign = 10,
        ShowChat = 11,
        ShowAchievements = 12,
        ShowGames = 13,
        ShowAutomatch = 14,
        TestPerformance = 15,
        NoRequest = 16
    };

    /// Where the menus go on after a match.
    enum Route : int
    {
        ToMainMenu = 0,
        ToCampaign = 1,
        ToMedals = 2,
        ToSkirmish = 3,
        ToOnlineGames = 4,
        ToPerformanceTest = 5
    };

    /// What the first online tab holds.
    enum EntryKind : int
    {
        GameList = 0,
        GameSetup = 1,
        Campaign = 2,
        NoEntry = 3
    };

    using Stack = std::vector<FrontEndForm*>; // the last one is on top

    explicit UIFrontEnd(std::shared_ptr<const FormFactories> factories);
    ~UIFrontEnd() override;

    /// Also during a match, when it has no forms. Null while a script stands in for the menus.
    static UIFrontEnd* Get();

    /// True also after a failure that ends the program with its own exit code.
    bool Begin(int startType, const FrontEndStartData& data) override;
    void End(bool forMatch) override;
    void Update(bool isActive, float seconds) override;
    void Quit() override;
    void ShowRestartingForm() override { AppRestartingForm::ShowStill(); }
    void ShowStartFailure(int32_t reason) override;
    void ShowMatchFailure(const std::u16string& text) override;
    bool ShowCampaignEnd() override;

    // Requests ----------------------------------------------------------------------------------------------

    /// Replaces one that has not been carried out yet.
    void SetRequest(Request request) { mRequest = request; }
    Request GetRequest() const { return mRequest; }
    void SetRoute(Route route) { mRoute = route; }
    Route GetRoute() const { return mRoute; }
    bool IsPerformanceTest() const override { return mRoute == ToPerformanceTest; }

    // Forms and their stacks, by the names of their screens; unknown names are harmless --------------------

    FrontEndForm* FindForm(std::string_view name) const;
    template<class Form> Form* FindForm(std::string_view name) const
    {
        return dynamic_cast<Form*>(FindForm(name));
    }

    /// The same of the living front end; null without one.
    template<class Form> static Form* Find(std::string_view name)
    {
        return Get() ? Get()->FindForm<Form>(name) : nullptr;
    }
    template<class Form> static Form* FindActive(std::string_view name)
    {
        FrontEndForm* form = Find<FrontEndForm>(name);
        return form && form->IsActive() ? dynamic_cast<Form*>(form) : nullptr;
    }

    /// Loads the form's screen; where there is no file the screen is empty.
    void AddForm(std::unique_ptr<FrontEndForm> form);

    /// What lies below stays on the screen.
    void PushForm(FrontEndForm& form);
    void PushFormByName(std::string_view name);
    void PopForm();

    /// The form becomes the only one of the stack.
    void ReplaceForms(Stack& stack, FrontEndForm& form);
    void ShowForm(std::string_view name);

    /// The same on the plain stack or, with online tabs, on the first one.
    void ShowRootForm(std::string_view name);

    /// With the film of the menus behind it.
    void ShowFormOverMovie(std::string_view name);

    /// Clears the screen and all waiting message boxes. The player's profiles come next, but aren't shown
    /// yet.
    void ResetForms();

    /// From wherever the player is, tabs included.
    void ReturnToMainMenu();

    /// Closes everything and the connection, too. wasUsedElsewhere: a box tells the player so.
    void LeaveToLogin(bool wasUsedElsewhere);

    Stack& GetCurrentStack() { return mIsTabMode ? mTabStacks[size_t(mCurrentTab)] : mMainStack; }
    std::string GetTopFormName();

    /// One screen can lie above all forms.
    void ShowOverlayScreen(const char* name);
    void HideOverlayScreen(const char* name);
    void ReactivateOverlay();

    /// The result is the number of its items; an empty one isn't shown.
    int ShowPopupMenu(const DynamicPopupMenu& menu, uint32_t value = 0)
    {
        return menu.Show(mPopupMenu, value);
    }

    // Online tabs -------------------------------------------------------------------------------------------

    /// Fills all tabs and shows the first.
    void StartOstraOnlineTabs(EntryKind entryKind);

    /// The same on a cleared screen.
    void EnterOnlineTabs(EntryKind entryKind, int tab);

    /// After the connection has come or gone, with the tab that is selected. A lobby on the first one stays
    /// as it is.
    void UpdateOnlineTabs();

    /// False when the tab can't be selected now.
    bool SelectTab(int tab);
    bool CanSelectTab(int tab) const { return mTabBar && mTabBar->IsTabEnabled(tab); }
    void SetTabEnabled(int tab, bool isEnabled);
    void FlashTab(int tab); // unless it is the current one
    void ShowTabBar(bool isShown);

    /// A form of the current tab shows the chat.
    bool AnyTabFormShowsChat() const;

    bool IsNewsUnread() const { return mIsNewsUnread; }
    void SetNewsUnread(bool isUnread) { mIsNewsUnread = isUnread; }

    /// The service was lost and is not back, and the player has not read of it yet.
    bool IsServiceLossUnread() const { return mIsServiceLossUnread; }
    void SetServiceLossRead() { mIsServiceLossUnread = false; }

    bool IsTabMode() const { return mIsTabMode; }
    int GetCurrentTab() const { return mCurrentTab; }
    EntryKind GetEntryKind() const { return mEntryKind; }
    TabBarForm* GetTabBar() const { return mTabBar; }

    // What all forms use ------------------------------------------------------------------------------------

    MessageBoxManager& GetMessageBoxes() { return mMessageBoxes; }
    GenericPromptDialog& GetPromptDialog() { return *mPromptDialog; }
    GenericEntryDialog& GetEntryDialog() { return *mEntryDialog; }
    PlayerActionContext& GetPlayerActionContext() { return mPlayerActions; }
    static LocString GetPresenceText(int32_t status) { return Presence::GetText(status); }

    /// The screen of the profiles may choose for the player: he has not chosen since he logged in.
    bool AutoSelectsProfile() const { return mAutoSelectsProfile; }

    void PlayMusic();
    void StopMusic();
    static void PlayAutomatchFoundSound();

    /// In place of everything that is on the screen; Escape ends it. False, and nothing has changed, when it
    /// can't be played.
    bool PlayMovie(const std::string& name, const std::string& subtitles, std::function<void()> onFinished);

    /// Starts its match and measures. False, with a line in the log, when there is no such match.
    bool StartPerformanceTest();

    /// Loads the screen, or makes an empty one of that name.
    static UI::Screen* LoadScreen(const char* name);

private:
    bool LoadFrontEnd();
    static bool HasScreenFile(const char* name);
    void UnloadFrontEnd();
    void InitForms();
    void DestroyForms();

    bool RequestFirstStep(int startType, const FrontEndStartData& data);
    void CarryOut(Request request);
    void PlayStartupMovieList();
    void StartMissionAfterMovie();
    bool ShowNewMedals();
    void PlayMovieOfCampaign();
    void StartGame();
    void StopPerformanceTest();
    void FinishPerformanceTest();
    void AskToWriteAgain();

    void EnterMenusByRoute();
    void EnterFrontEndBackground();
    void EnterWithForm(const char* name);

    void ShowFormScreen(const FrontEndForm& form);
    void UpdateTabBar();
    void UpdateTabTexts();
    void EnableServiceTabs();

    void OnAccountEvent(const Net::AccountEvent& event) override;
    void UpdatePresence();
    void AnnounceMatch();
    static void SendPresence(Presence::Status status);
    static void PrecacheEventSounds();

    std::shared_ptr<const FormFactories> mFactories;
    std::vector<std::unique_ptr<FrontEndForm>> mForms;
    std::unique_ptr<GenericPromptDialog> mPromptDialog;
    std::unique_ptr<GenericEntryDialog> mEntryDialog;
    std::unique_ptr<PerformanceTestPrompt> mPerformancePrompt;
    DynamicPopupMenuScreen mPopupMenu;
    PlayerActionContext mPlayerActions;
    TabBarForm* mTabBar = nullptr;
    MessageBoxManager mMessageBoxes{*this};
    std::string mOverlay; // name of the screen

    bool mIsLoaded = false;
    Request mRequest = NoRequest;
    Route mRoute = ToMainMenu;

    Stack mMainStack;
    std::array<Stack, TabBarForm::TabCount> mTabStacks;
    bool mIsTabMode = false;
    int mCurrentTab = 0;
    EntryKind mEntryKind = NoEntry;

    std::string mMissionMovie, mMissionSubtitles; // before the mission that starts
    FrameRateMeter mFrameRate;                    // of the performance test
    bool mAreSoundsPaused = false;

    FEAppListener mListener;
    Presence mPresence{SendPresence};
    bool mAutoSelectsProfile = true;
    bool mIsNewsUnread = false;
    bool mIsServiceLossUnread = false;
};

class UIFrontEndFactory final : public FrontEndFactory
{
public:
    UIFrontEndFactory();

    /// For the layers above, before the program runs.
    FormFactories& GetForms() { return *mForms; }
    std::unique_ptr<FrontEnd> Create() override { return std::make_unique<UIFrontEnd>(mForms); }

private:
    std::shared_ptr<FormFactories> mForms = std::make_shared<FormFactories>();
};
