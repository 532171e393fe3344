/*
 * Runs the whole application inside a test, with recorded menus, injected input and a clock that
 * stands still between frames. RunningApp prepares options, platform and mod library, builds the
 * GameApp and gives it a factory for front ends that write into the test's Notes. A test sets
 * flags in the Notes if it needs them, calls Start and then RunFrame for each step. Input that is
 * sent in between waits for the next RunFrame to poll it. The destructor takes everything down in
 * the reverse direction.
 */
#pragma once

#include "tests/support/ProgramRun.h"

#include <filesystem>
#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "app/GameApp.h"
#include "kits/fault/TestLog.h"
#include "kits/fault/Utf.h"
#include "kits/host/File.h"
#include "kits/host/Input.h"
#include "kits/host/Options.h"
#include "kits/host/TestHost.h"
#include "kits/host/Window.h"
#include "kits/pack/ModInterface.h"
#include "match/campaign/CampaignDesc.h"
#include "mods/halvorn/Library.h"
#include "tests/match/NullMatchUI.h"

/// Notes what the application asks of the menus.
class NotedFrontEnd final : public FrontEnd
{
public:
    // Lives outside the front end, which only refers to it, so a test can fill it in before a
    // front end exists and read it after one is gone.
    struct Notes
    {
        std::vector<int> startTypes;
        std::vector<int> failures;      // of starts, as GameInfo::Reason
        std::u16string message;         // why a match could not go on
        std::string savedGame, mission; // what it was last told to go on with
        int ends = 0, updates = 0, campaignEnds = 0;
        float seconds = 0; // of the last update
        // The answer that Begin gives; false plays a front end that fails to start.
        bool isStarting = true;
        bool isLoadingMod = false; // scenarios and campaigns, like the real menus
    };

    class Factory final : public FrontEndFactory
    {
    public:
        explicit Factory(Notes& notes) : mNotes(notes) {}
        std::unique_ptr<FrontEnd> Create() override { return std::make_unique<NotedFrontEnd>(mNotes); }

    private:
        Notes& mNotes;
    };

    explicit NotedFrontEnd(Notes& notes) : mNotes(notes) {}

    bool Begin(int startType, const FrontEndStartData& data) override
    {
        mNotes.startTypes.push_back(startType);
        // The pointers in data are followed only for the start type they belong to, as other
        // starts may leave them unset.
        if (startType == LoadSavedGame)
        {
            mNotes.savedGame = data.savedGame->baseName;
        }
        if (startType == NextMission)
        {
            mNotes.mission = data.mission->mission;
        }
        // The flag in GameAppData keeps a later Begin from loading the same things again.
        if (mNotes.isLoadingMod && !GameAppData::Get()->modLoadInitLoaded)
        {
            GameApp::Get()->LoadModLoadInit();
        }
        return mNotes.isStarting;
    }
    void ShowStartFailure(int32_t reason) override { mNotes.failures.push_back(reason); }
    void ShowMatchFailure(const std::u16string& text) override { mNotes.message = text; }
    bool ShowCampaignEnd() override
    {
        ++mNotes.campaignEnds;
        return true;
    }
    void End(bool) override { ++mNotes.ends; }
    void ShowRestartingForm() override {}
    void Update(bool, float seconds) override
    {
        ++mNotes.updates;
        mNotes.seconds = seconds;
    }
    void Quit() override { GameApp::Get()->Quit(0); }

private:
    Notes& mNotes;
};

/// The application inside the test, between platform and first frame, with a clock that the test moves.
class RunningApp
{
public:
    /// Without "window" it runs without a display.
    explicit RunningApp(std::initializer_list<const char*> options = {})
    {
        // Has to come first, since everything below sets up the platform anew.
        Plat::ResetForTest();
        NullMatchUI::Register();
        std::filesystem::current_path(ProgramRun::GetProgramFolder());
        if (!Plat::Options::Exist("service"))
        {
            Plat::Options::Set("service", ProgramRun::NoService);
        }
        // Frames do the network's work, too: the test's clock would leave a thread behind.
        for (const char* option : {"nosound", "forceactive", "multiple_instances", "nosessionthread"})
        {
            Plat::Options::Set(option);
        }
        for (const std::string_view option : options) // "name" or "name=value"
        {
            // "service=x" gives end 7, so the name is "service" and the value "x". "window" has no
            // '=', so end is its length 6, and the second min keeps substr at 6 instead of 7,
            // where it would throw; the value is then empty.
            const size_t end = std::min(option.find('='), option.size());
            Plat::Options::Set(std::string(option.substr(0, end)).c_str(),
                               std::string(option.substr(std::min(end + 1, option.size()))).c_str());
        }
        // Can be asked only now, because "window" arrives through the loop above.
        if (Plat::Options::Exist("window"))
        {
            Plat::Window::Setup();
        }
        else
        {
            Plat::Options::Set("noappwindow");
            Plat::Options::Set("nulldevice");
        }
        Plat::Input::Setup(false);
        // Set before the application is built, so that it never sees the real time.
        Plat::Time::SetClock(&clock);
        RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
        app = std::make_unique<GameApp>();
        app->SetFrontEnds(std::make_unique<NotedFrontEnd::Factory>(frontEnd), nullptr);
    }

    // The application goes before the input and window it uses. The clock is taken back last,
    // since the platform holds a pointer to a member that dies right after this.
    ~RunningApp()
    {
        if (mIsRunning)
        {
            app->StopRun();
            app->Shutdown();
        }
        app.reset();
        Plat::Input::Shutdown();
        Plat::Window::Shutdown();
        Plat::Time::SetClock(nullptr);
    }

    bool Start()
    {
        // Both calls return 0 for success, and StartRun is left out if Init fails. The destructor
        // stops the run only if both succeeded.
        mIsRunning = app->Init() == 0 && app->StartRun() == 0;
        return mIsRunning;
    }

    bool RunFrame(double seconds = 0.01)
    {
        // The clock counts microseconds: 0.01 seconds adds 10'000. It moves before the update, so
        // the frame sees the time that has passed.
        clock.now += int64_t(seconds * 1e6);
        Plat::Window::ProcessMessages();
        Plat::Input::Poll();
        return app->Update();
    }

    void Press(Plat::InputKey key, char32_t character = 0)
    {
        SendKey(Plat::InputEvent::Press, key, character);
        if (character) // as a real keyboard does
        {
            SendKey(Plat::InputEvent::Character, Plat::Key_None, character);
        }
        SendKey(Plat::InputEvent::Release, key);
    }

    /// One that stays down until it is sent again with Release.
    static void SendKey(Plat::InputEvent::Type type, Plat::InputKey key, char32_t character = 0)
    {
        Plat::Input::Inject({.type = type, .device = 1, .key = key, .character = character});
    }

    /// With the left button, a share of the window's width and height.
    static void Click(float x, float y)
    {
        // The pointer is moved first, so that it is already in place when the button goes down.
        Plat::Input::Inject({.type = Plat::InputEvent::Move, .x = x, .y = y});
        for (const auto type : {Plat::InputEvent::Press, Plat::InputEvent::Release})
        {
            Plat::Input::Inject({.type = type, .key = Plat::Key_MouseLeft, .x = x, .y = y});
        }
    }

    void Type(std::string_view text)
    {
        for (const char c : text)
        {
            // Letter keys carry the code of the capital: 'a' is 97 and becomes key 65, while '_'
            // keeps its 95. The character itself is sent as typed.
            Press(Plat::InputKey(c >= 'a' && c <= 'z' ? c - 32 : c), char32_t(c));
        }
    }

    // These three stand before app, because members are destroyed in reverse order and the
    // application uses them until its end.
    Fault::TestLog log;
    Plat::FakeClock clock;
    NotedFrontEnd::Notes frontEnd;
    std::unique_ptr<GameApp> app;

private:
    bool mIsRunning = false;
};
