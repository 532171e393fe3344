#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "app/FrontEnd.h"
#include "frontend/core/FormFactories.h"
#include "frontend/core/FrameRateMeter.h"
#include "frontend/core/MessageBoxManager.h"
#include "frontend/core/TabBarForm.h"

class GenericPromptDialog;
class MovieForm;

/// The menus. It loads all screens and makes all forms when it begins, and unloads them when it ends, which
/// is before every match.
///
/// Forms lie on stacks, of which one is current: the plain one, or that of a tab while the online screens are
/// shown. What takes longer than a click is a request: the next frame carries it out, one a frame.
class UIFrontEnd final : public FrontEnd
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

    /// True also after a failure that ends the program with its own exit code.
    bool Begin(int startType, const void* data) override;
    void End(bool forMatch) override;
    void Update(bool isActive, float seconds) override;
    void Quit() override;
    void ShowStartFailure(std::int32_t reason) override;
    bool ShowCampaignEnd() override;

    // Requests ----------------------------------------------------------------------------------------------

    /// Replaces one that has not been carried out yet.
    void SetRequest(Request request) { mRequest = request; }
    Request GetRequest() const { return mRequest; }
    void SetRoute(Route route) { mRoute = route; }
    Route GetRoute() const { return mRoute; }

    // Forms and their stacks, by the names of their screens; unknown names are harmless
    // ----------------------

    FrontEndForm* FindForm(std::string_view name) const;
    template<class Form> Form* FindForm(std::string_view name) const
    {
        return dynamic_cast<Form*>(FindForm(name));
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

    Stack& GetCurrentStack() { return mIsTabMode ? mTabStacks[std::size_t(mCurrentTab)] : mMainStack; }
    std::string GetTopFormName();

    /// One screen can lie above all forms.
    void ShowOverlayScreen(const char* name);
    void HideOverlayScreen(const char* name);
    void ReactivateOverlay();

    // Online tabs -------------------------------------------------------------------------------------------

    /// Fills all tabs and shows the first.
    void StartOstraOnlineTabs(EntryKind entryKind);

    /// False when the tab can't be selected now.
    bool SelectTab(int tab);
    bool CanSelectTab(int tab) const { return mTabBar && mTabBar->IsTabEnabled(tab); }
    void SetTabMode(bool isTabMode) { mIsTabMode = isTabMode; }
    bool IsTabMode() const { return mIsTabMode; }
    int GetCurrentTab() const { return mCurrentTab; }
    EntryKind GetEntryKind() const { return mEntryKind; }
    TabBarForm* GetTabBar() const { return mTabBar; }

    // What all forms use ------------------------------------------------------------------------------------

    MessageBoxManager& GetMessageBoxes() { return mMessageBoxes; }
    GenericPromptDialog& GetPromptDialog() { return *mPromptDialog; }
    void PlayMusic();
    void StopMusic();

    /// Loads the screen, or makes an empty one of that name.
    static UI::Screen* LoadScreen(const char* name);

private:
    void LoadFrontEnd();
    void UnloadFrontEnd();
    void InitForms();
    void DestroyForms();

    void CarryOut(Request request);
    void PlayStartupMovieList();
    void StartMissionAfterMovie();
    bool ShowNewMedals();
    void PlayMovieOfCampaign();
    bool PlayMovie(const std::string& name, const std::string& subtitles, std::function<void()> onFinished);
    void StartGame();
    void StartPerformanceTest();
    void FinishPerformanceTest();

    void EnterMenusByRoute();
    void EnterFrontEndBackground();
    void EnterWithForm(const char* name);

    void ShowFormScreen(const FrontEndForm& form);
    void UpdateTabBar();
    void UpdateTabTexts();
    void KeepWaitFormOnTop();

    std::shared_ptr<const FormFactories> mFactories;
    std::vector<std::unique_ptr<FrontEndForm>> mForms;
    std::unique_ptr<GenericPromptDialog> mPromptDialog;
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
