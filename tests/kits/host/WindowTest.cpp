/*
 * Drives the window, input and text composition code by putting SDL events into the queue and
 * looking at what comes out. Window::ProcessMessages takes the events in, Input::Poll then makes
 * them available, and PopEvent and IsKeyPressed read the result. The fixture's tests share one
 * window, opened once for the suite, so a size set by one test is still there in the next. The
 * last tests do without the fixture: one calls the window functions with no window open, the other
 * sends signals to a forked child.
 */
#include "kits/host/Window.h"
#include "kits/fault/TestLog.h"
#include "kits/host/Ime.h"
#include "kits/host/Input.h"
#include "kits/host/TestHost.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>

#include <sys/wait.h>
#include <unistd.h>

using namespace Plat;

/// A real window on a machine without a display.
class OffscreenWindow : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        // With these variables unset, SDL gets no display or driver from the environment of
        // whoever runs the tests.
        for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"})
        {
            unsetenv(variable);
        }
        ASSERT_TRUE(Window::Setup());
    }
    static void TearDownTestSuite() { Window::Shutdown(); }

    void SetUp() override
    {
        ResetForTest();
        // Takes events left in SDL's queue by an earlier test before the input is set up anew.
        Window::ProcessMessages();
        Input::Setup(false);
        Input::Poll();
    }
};

TEST_F(OffscreenWindow, CanBeDrawnIntoWithModernOpenGL)
{
    SDL_GLContext context = SDL_GL_CreateContext(Window::GetSDLWindow());
    ASSERT_NE(context, nullptr) << SDL_GetError();
    using GetInteger = void (*)(unsigned, int*);
    // The function is looked up at run time, so the test needs no OpenGL library of its own.
    // SDL_GL_CreateContext has already made the context current, which the query needs.
    const auto getInteger = reinterpret_cast<GetInteger>(SDL_GL_GetProcAddress("glGetIntegerv"));
    int version = 0;
    getInteger(0x821B, &version); // GL_MAJOR_VERSION
    EXPECT_GE(version, 3);
    SDL_GL_DeleteContext(context);

    EXPECT_TRUE(Window::IsActive());
    EXPECT_FALSE(Window::IsVisible());
}

TEST_F(OffscreenWindow, KeepsTheSizeThatWasSet)
{
    Window::SetWindowSize(0, 0, 800, 600);
    EXPECT_EQ(Window::GetWidth(), 800u);
    EXPECT_FLOAT_EQ(Window::GetAspectRatio(), 4.0f / 3.0f);
    // Zero and negative sizes are raised to 1, which also keeps the height from being 0 in the
    // aspect ratio.
    Window::SetWindowSize(0, 0, 0, -5);
    EXPECT_EQ(Window::GetWidth(), 1u);
    EXPECT_EQ(Window::GetHeight(), 1u);
    Window::SetWindowSize(0, 0, 1024, 768);
}

TEST_F(OffscreenWindow, FitsTheFrameIntoScreensOfAnotherShape)
{
    Window::SetWindowSize(0, 0, 1024, 768);
    const auto fit = [](int width, int height) {
        const Window::Area area = Window::FitFrame(width, height);
        return std::array{area.x, area.y, area.width, area.height};
    };
    // A 4:3 frame 1080 high is 1440 wide, which leaves (1920 - 1440) / 2 = 240 at each side. In
    // the next case 1000 wide means 750 high, with 225 above and below.
    EXPECT_EQ(fit(1920, 1080), (std::array{240, 0, 1440, 1080}));
    EXPECT_EQ(fit(1000, 1200), (std::array{0, 225, 1000, 750}));
    EXPECT_EQ(fit(2048, 1536), (std::array{0, 0, 2048, 1536}));
}

TEST_F(OffscreenWindow, ShowsMessagesInTheLogWhenNobodyLooks)
{
    Fault::TestLog log;
    Window::ShowMessage(u"Halvorn", u"No such map");
    EXPECT_TRUE(log.Contains("MESSAGE -- Halvorn: No such map"));
}

static void PushKey(Uint32 type, SDL_Scancode code, bool repeat = false)
{
    // Only the type, the scancode and the repeat flag are filled in. The key symbol stays 0, so
    // the expected keys must come from the scancode.
    SDL_Event event{};
    event.type = type;
    event.key.keysym.scancode = code;
    event.key.repeat = repeat;
    SDL_PushEvent(&event);
}

static void PushText(Uint32 type, const char* text)
{
    SDL_Event event{};
    event.type = type;
    SDL_strlcpy(event.text.text, text, sizeof event.text.text); // the same place in both events
    SDL_PushEvent(&event);
}

TEST_F(OffscreenWindow, TellsWhichKeyTypedWhat)
{
    PushKey(SDL_KEYDOWN, SDL_SCANCODE_A);
    // UTF-8 for U+00E4. It follows the press of A in the same pass and is therefore credited to
    // that key, although A alone would suggest another character.
    PushText(SDL_TEXTINPUT, "\xC3\xA4");
    PushKey(SDL_KEYDOWN, SDL_SCANCODE_KP_ENTER);
    Window::ProcessMessages();
    // Sent in a pass of its own with no key before it, so Enter keeps the character 0 and both
    // characters arrive with the key 0.
    PushText(SDL_TEXTINPUT, "\xE6\xBC\xA2\xE5\xAD\x97"); // two characters from an input method
    Window::ProcessMessages();
    Input::Poll();

    const struct
    {
        int type, key;
        char32_t character;
    } expected[] = {{InputEvent::Press, 'A', U'\u00E4'},
                    {InputEvent::Character, 0, U'\u00E4'},
                    {InputEvent::Press, Key_Enter, 0},
                    {InputEvent::Character, 0, U'\u6F22'},
                    {InputEvent::Character, 0, U'\u5B57'}};
    InputEvent event;
    for (const auto& one : expected)
    {
        ASSERT_TRUE(Input::PopEvent(event));
        EXPECT_EQ(event.type, one.type);
        EXPECT_EQ(event.key, one.key);
        EXPECT_EQ(event.character, one.character);
        // Key2Char answers only for the press. The Character event carries the same text and gives
        // 0, so a reader of both doesn't take it twice.
        EXPECT_EQ(Input::Key2Char(event), one.type == InputEvent::Press ? one.character : 0);
    }
    EXPECT_FALSE(Input::PopEvent(event));
}

TEST_F(OffscreenWindow, LetsEveryKeyGoWithTheFocus)
{
    PushKey(SDL_KEYDOWN, SDL_SCANCODE_W);
    Window::ProcessMessages();
    Input::Poll();
    EXPECT_TRUE(Input::IsKeyPressed('W'));

    // No key-up event is sent. The release has to be made up when the focus goes, or W would stay
    // pressed.
    SDL_Event lost{};
    lost.type = SDL_WINDOWEVENT;
    lost.window.event = SDL_WINDOWEVENT_FOCUS_LOST;
    SDL_PushEvent(&lost);
    Window::ProcessMessages();
    Input::Poll();
    EXPECT_FALSE(Input::IsKeyPressed('W'));
    InputEvent event;
    // The press from the first Poll was never popped, yet the release comes first here: events
    // left unread don't outlast the next Poll.
    ASSERT_TRUE(Input::PopEvent(event));
    EXPECT_EQ(event.type, InputEvent::Release);
    EXPECT_EQ(event.key, 'W');
}

TEST_F(OffscreenWindow, TakesAndGivesCursors)
{
    // The hotspot lies outside any image, and the call must still give a usable handle.
    Input::CursorDesc desc{40, -3, {}}; // the hotspot comes from a file
    const Input::CursorHandle cursor = Input::CreateCursor(desc);
    ASSERT_NE(cursor, 0u);
    Input::SetCursor(cursor);
    Input::ShowCursor();
    Input::DestroyCursor(cursor);
    // The handle is stale by now. Destroying it again and setting it must both be put up with.
    Input::DestroyCursor(cursor);
    Input::SetCursor(cursor);
}

namespace
{

// Stands in for the game's drawing: it keeps the last text and counts boxes, with fixed sizes for
// all text.
struct Renderer : Render2DInterface
{
    std::u16string text;
    int boxes = 0;

    void DrawText(const char*, const char16_t* drawn, float, float, const float*) override { text = drawn; }
    void MeasureText(const char*, const char16_t*, float& width, float& height) override
    {
        width = height = 0.1f;
    }
    float GetTextWidth(const char*, const char16_t*) override { return 0.05f; }
    // A box is two triangles, so six vertices.
    void DrawTriangles(const ImeVertex*, int count) override { boxes += count / 6; }
    void DrawTriangleFan(const ImeVertex*, int) override {}
};

}

TEST_F(OffscreenWindow, DrawsTextThatIsBeingComposedOnlyForAnEditField)
{
    Renderer renderer;
    ASSERT_TRUE(Ime::Initialize(&renderer));
    const auto compose = [&] {
        // Cleared first, so an empty answer means that nothing was drawn in this frame.
        renderer.text.clear();
        PushText(SDL_TEXTEDITING, "ka");
        Window::ProcessMessages();
        Window::Render();
        return renderer.text;
    };
    EXPECT_EQ(compose(), u"");
    Ime::SetFocus(true, 0.5f, 0.5f, 0.02f);
    EXPECT_EQ(compose(), u"ka");
    // The boxes are not cleared between calls, so this also shows that the call without focus drew
    // none.
    EXPECT_EQ(renderer.boxes, 1);

    // Switching the input method off outranks a focus that is set afterwards.
    Input::DisableIME();
    Ime::SetFocus(true, 0.5f, 0.5f, 0.02f);
    EXPECT_EQ(compose(), u"");
    // Ime was given a pointer to the local renderer, so it has to be shut down before the test
    // returns.
    Ime::Shutdown();
}

TEST(NoWindow, StillAnswers)
{
    ResetForTest();
    // Holds only while no window is open, so the fixture's suite must have closed its own if it
    // ran before.
    ASSERT_EQ(Window::GetSDLWindow(), nullptr);
    Window::ProcessMessages();
    EXPECT_TRUE(Window::IsActive());
    EXPECT_GT(Window::GetWidth(), 0u);
    Window::SetTitle("x");
    Window::SetFullscreenSize(640, 480);
    EXPECT_EQ(Window::GetHeight(), 480u);
    Window::Render();
    Window::Shutdown();
}

/// Runs the program's side of a signal in a child and answers how the child ended.
static int SignalChild(int times)
{
    // The second signal is meant to kill the process, so it is raised in a child and the parent
    // reads the outcome.
    const pid_t child = fork();
    if (child == 0)
    {
        Window::ProcessMessages();
        for (int i = 0; i < times; ++i)
        {
            // The two signals differ, so a request made by SIGINT must also count when SIGTERM
            // follows.
            raise(i ? SIGTERM : SIGINT);
        }
        // _exit skips the exit handlers and test teardown the child inherited. 7 means that the
        // shutdown request was noticed, 8 that it was not.
        _exit(Window::ShutdownRequested() ? 7 : 8);
    }
    int status = 0;
    waitpid(child, &status, 0);
    return status;
}

TEST(Signals, AskOnceAndEndTheSecondTime)
{
    const int once = SignalChild(1), twice = SignalChild(2);
    EXPECT_TRUE(WIFEXITED(once) && WEXITSTATUS(once) == 7);
    // The second signal must really end the child, so the parent sees a death by SIGTERM and not
    // an exit code.
    EXPECT_TRUE(WIFSIGNALED(twice) && WTERMSIG(twice) == SIGTERM);
}
