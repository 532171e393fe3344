#include "kits/host/Input.h"

#include "kits/fault/Utf.h"
#include "kits/host/TestHost.h"
#include "kits/host/Window.h"
#include "kits/host/WindowEvents.h"

#include <SDL.h>

#include <algorithm>
#include <bitset>
#include <cmath>
#include <cstring>
#include <deque>
#include <map>
#include <string_view>

namespace Plat::Input
{

namespace
{
constexpr int kFocusLost = -1; // between the event types of the pending list: every key was let go
constexpr int kKeyCount = Key_WheelRight + 1;

struct Cursor
{
    CursorDesc desc;
    SDL_Cursor* system = nullptr; // made on first use, gone with the window
};

struct State
{
    std::vector<InputEvent> pending; // since the last Poll
    std::deque<InputEvent> events;
    std::bitset<kKeyCount> held;
    float x = 0.5f, y = 0.5f;
    int visibility = 1;
    bool frozen = false;
    bool isInside = true; // the pointer, of the window
    bool exclusive = false;
    bool canType = false; // the last event is a Press that text may follow at once
    CursorHandle selected = 0;
};

State gState;
std::map<CursorHandle, Cursor> gCursors;

InputKey KeyOf(SDL_Scancode code)
{
    const auto offset = [code](int key, SDL_Scancode first) {
        return static_cast<InputKey>(key + code - first);
    };
    if (code >= SDL_SCANCODE_A && code <= SDL_SCANCODE_Z)
    {
        return offset('A', SDL_SCANCODE_A);
    }
    if (code >= SDL_SCANCODE_1 && code <= SDL_SCANCODE_9)
    {
        return offset('1', SDL_SCANCODE_1);
    }
    if (code >= SDL_SCANCODE_F1 && code <= SDL_SCANCODE_F12)
    {
        return offset(Key_F1, SDL_SCANCODE_F1);
    }
    if (code >= SDL_SCANCODE_KP_1 && code <= SDL_SCANCODE_KP_9)
    {
        return offset(Key_Pad0 + 1, SDL_SCANCODE_KP_1);
    }

    static const std::map<SDL_Scancode, int> others = {
        {SDL_SCANCODE_0, '0'},
        {SDL_SCANCODE_RETURN, Key_Enter},
        {SDL_SCANCODE_KP_ENTER, Key_Enter},
        {SDL_SCANCODE_ESCAPE, Key_Escape},
        {SDL_SCANCODE_BACKSPACE, Key_Backspace},
        {SDL_SCANCODE_TAB, Key_Tab},
        {SDL_SCANCODE_SPACE, ' '},
        {SDL_SCANCODE_MINUS, '-'},
        {SDL_SCANCODE_EQUALS, '='},
        {SDL_SCANCODE_LEFTBRACKET, '['},
        {SDL_SCANCODE_RIGHTBRACKET, ']'},
        {SDL_SCANCODE_BACKSLASH, '\\'},
        {SDL_SCANCODE_NONUSHASH, '\\'},
        {SDL_SCANCODE_NONUSBACKSLASH, '\\'},
        {SDL_SCANCODE_SEMICOLON, ';'},
        {SDL_SCANCODE_APOSTROPHE, '\''},
        {SDL_SCANCODE_GRAVE, '`'},
        {SDL_SCANCODE_COMMA, ','},
        {SDL_SCANCODE_PERIOD, '.'},
        {SDL_SCANCODE_SLASH, '/'},
        {SDL_SCANCODE_KP_DIVIDE, '/'},
        {SDL_SCANCODE_UP, Key_Up},
        {SDL_SCANCODE_DOWN, Key_Down},
        {SDL_SCANCODE_LEFT, Key_Left},
        {SDL_SCANCODE_RIGHT, Key_Right},
        {SDL_SCANCODE_LCTRL, Key_Control},
        {SDL_SCANCODE_RCTRL, Key_Control},
        {SDL_SCANCODE_LSHIFT, Key_Shift},
        {SDL_SCANCODE_RSHIFT, Key_Shift},
        {SDL_SCANCODE_LALT, Key_Alt},
        {SDL_SCANCODE_RALT, Key_Alt},
        {SDL_SCANCODE_CAPSLOCK, Key_CapsLock},
        {SDL_SCANCODE_LGUI, Key_System},
        {SDL_SCANCODE_RGUI, Key_System},
        {SDL_SCANCODE_APPLICATION, Key_Menu},
        {SDL_SCANCODE_INSERT, Key_Insert},
        {SDL_SCANCODE_DELETE, Key_Delete},
        {SDL_SCANCODE_HOME, Key_Home},
        {SDL_SCANCODE_END, Key_End},
        {SDL_SCANCODE_PAGEUP, Key_PageUp},
        {SDL_SCANCODE_PAGEDOWN, Key_PageDown},
        {SDL_SCANCODE_PRINTSCREEN, Key_PrintScreen},
        {SDL_SCANCODE_PAUSE, Key_Pause},
        {SDL_SCANCODE_SCROLLLOCK, Key_ScrollLock},
        {SDL_SCANCODE_NUMLOCKCLEAR, Key_NumLock},
        {SDL_SCANCODE_KP_0, Key_Pad0},
        {SDL_SCANCODE_KP_PERIOD, Key_PadPoint},
        {SDL_SCANCODE_KP_PLUS, Key_PadPlus},
        {SDL_SCANCODE_KP_MINUS, Key_PadMinus},
        {SDL_SCANCODE_KP_MULTIPLY, Key_PadStar},
    };
    const auto found = others.find(code);
    return found == others.end() ? Key_None : static_cast<InputKey>(found->second);
}

InputKey KeyOfButton(int button)
{
    switch (button)
    {
    case SDL_BUTTON_LEFT:
        return Key_MouseLeft;
    case SDL_BUTTON_RIGHT:
        return Key_MouseRight;
    case SDL_BUTTON_MIDDLE:
        return Key_MouseMiddle;
    case SDL_BUTTON_X1:
        return Key_Mouse4;
    case SDL_BUTTON_X2:
        return Key_Mouse5;
    default:
        return Key_None;
    }
}

/// Where the frame lies among the pointer's coordinates; width and height reach to its last pixel.
Window::Area GetPointerArea()
{
    int width = 0, height = 0;
    if (SDL_Window* window = Window::GetSDLWindow())
    {
        SDL_GetWindowSize(window, &width, &height);
    }
    const Window::Area area = Window::FitFrame(width, height);
    return {area.x, area.y, std::max(area.width - 1, 1), std::max(area.height - 1, 1)};
}

InputEvent MakeEvent(int type, int device, InputKey key)
{
    InputEvent event;
    event.type = type;
    event.device = device;
    event.key = key;
    return event;
}

InputEvent MakeMouseEvent(int type, InputKey key, int x, int y)
{
    InputEvent event = MakeEvent(type, 0, key);
    const Window::Area area = GetPointerArea();
    const bool isWay = gState.frozen && type == InputEvent::Move;
    event.x = float(isWay ? x : x - area.x) / float(area.width);
    event.y = float(isWay ? y : y - area.y) / float(area.height);
    return event;
}

void TakeMove(const SDL_MouseMotionEvent& motion)
{
    const bool frozen = gState.frozen;
    const InputEvent event = MakeMouseEvent(InputEvent::Move, Key_None, frozen ? motion.xrel : motion.x,
                                            frozen ? motion.yrel : motion.y);
    // Between two polls the way of the mouse doesn't matter, only where it ends.
    if (!frozen && !gState.pending.empty() && gState.pending.back().type == InputEvent::Move)
    {
        gState.pending.back() = event;
    }
    else
    {
        gState.pending.push_back(event);
    }
}

void TakeText(std::string_view text)
{
    bool typed = gState.canType;
    for (size_t position = 0; position < text.size();)
    {
        InputEvent event = MakeEvent(InputEvent::Character, 1, Key_None);
        event.character = Fault::NextChar(text, position);
        if (typed)
        {
            gState.pending.back().character = event.character;
        }
        typed = false;
        gState.pending.push_back(event);
    }
}

void TakeKey(const SDL_KeyboardEvent& key)
{
    const InputKey code = KeyOf(key.keysym.scancode);
    if (code == Key_None)
    {
        return;
    }
    InputEvent event = MakeEvent(key.type == SDL_KEYDOWN ? InputEvent::Press : InputEvent::Release, 1, code);
    event.repeat = key.repeat != 0;
    gState.pending.push_back(event);
}

void TakeButton(const SDL_MouseButtonEvent& button)
{
    const InputKey code = KeyOfButton(button.button);
    if (code == Key_None)
    {
        return;
    }
    const int type = button.type == SDL_MOUSEBUTTONDOWN ? InputEvent::Press : InputEvent::Release;
    InputEvent event = MakeMouseEvent(type, code, button.x, button.y);
    event.clicks = button.clicks;
    gState.pending.push_back(event);
}

void TakeWheel(float notches, InputKey forwards, InputKey backwards)
{
    if (notches == 0)
    {
        return;
    }
    InputEvent event = MakeEvent(InputEvent::Wheel, 0, notches > 0 ? forwards : backwards);
    event.wheel = notches;
    gState.pending.push_back(event);
}

bool CanType(const InputEvent& event)
{
    const bool isPrintable = event.key >= ' ' && event.key < 127;
    return event.type == InputEvent::Press &&
           (isPrintable || (event.key >= Key_Pad0 && event.key <= Key_PadStar));
}

int32_t GetModifiers()
{
    return (gState.held[Key_Control] ? InputEvent::Control : 0) |
           (gState.held[Key_Shift] ? InputEvent::Shift : 0) | (gState.held[Key_Alt] ? InputEvent::Alt : 0);
}

/// Moves pointer and held keys and appends the event to those that can be popped.
void Deliver(InputEvent event)
{
    const bool isMove = event.type == InputEvent::Move;
    if (isMove && gState.frozen)
    {
        gState.events.push_back(event);
        return;
    }

    if (event.device == 0 && !gState.frozen && (isMove || event.x != 0 || event.y != 0))
    {
        gState.x = std::clamp(event.x, 0.0f, 1.0f);
        gState.y = std::clamp(event.y, 0.0f, 1.0f);
    }
    event.x = gState.x;
    event.y = gState.y;

    const bool hasKey = event.key > Key_None && event.key < kKeyCount;
    if (event.type == InputEvent::Press && hasKey)
    {
        event.repeat |= gState.held[event.key];
        gState.held.set(event.key);
    }
    else if (event.type == InputEvent::Release && hasKey)
    {
        gState.held.reset(event.key);
    }
    event.modifiers = GetModifiers();
    gState.events.push_back(event);
}

void ReleaseAllKeys()
{
    for (int key = 0; key < kKeyCount; ++key)
    {
        if (gState.held[key])
        {
            Deliver(MakeEvent(InputEvent::Release, key >= Key_MouseLeft ? 0 : 1, static_cast<InputKey>(key)));
        }
    }
}

void ApplyVisibility()
{
    if (Window::GetSDLWindow())
    {
        SDL_ShowCursor(gState.visibility <= 0 && !gState.frozen ? SDL_ENABLE : SDL_DISABLE);
    }
}

SDL_Cursor* MakeSystemCursor(const CursorDesc& cursor)
{
    std::vector<uint32_t> rows = GetRows(cursor);
    SDL_Surface* surface =
        SDL_CreateRGBSurfaceWithFormatFrom(rows.data(), 32, 32, 32, 32 * 4, SDL_PIXELFORMAT_ARGB8888);
    SDL_Cursor* made = surface ? SDL_CreateColorCursor(surface, std::clamp(cursor.hotspotX, 0, 31),
                                                       std::clamp(cursor.hotspotY, 0, 31))
                               : nullptr;
    SDL_FreeSurface(surface);
    return made;
}
}

void TakeEvent(const SDL_Event& event)
{
    switch (event.type)
    {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        TakeKey(event.key);
        break;
    case SDL_TEXTINPUT:
        TakeText(event.text.text);
        break;
    case SDL_MOUSEMOTION:
        TakeMove(event.motion);
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        TakeButton(event.button);
        break;
    case SDL_MOUSEWHEEL:
    {
        const float sign = event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED ? -1.0f : 1.0f;
        TakeWheel(event.wheel.preciseY * sign, Key_WheelUp, Key_WheelDown);
        TakeWheel(event.wheel.preciseX * sign, Key_WheelRight, Key_WheelLeft);
        break;
    }
    case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST)
        {
            gState.pending.push_back(MakeEvent(kFocusLost, 0, Key_None));
        }
        if (event.window.event == SDL_WINDOWEVENT_ENTER || event.window.event == SDL_WINDOWEVENT_LEAVE)
        {
            gState.isInside = event.window.event == SDL_WINDOWEVENT_ENTER;
        }
        break;
    default:
        break;
    }
    gState.canType = event.type == SDL_KEYDOWN && !gState.pending.empty() && CanType(gState.pending.back());
}

void Poll()
{
    gState.events.clear();
    for (const InputEvent& event : gState.pending)
    {
        if (event.type == kFocusLost)
        {
            ReleaseAllKeys();
        }
        else
        {
            Deliver(event);
        }
    }
    gState.pending.clear();
    gState.canType = false;
}

bool PopEvent(InputEvent& out)
{
    if (gState.events.empty())
    {
        return false;
    }
    out = gState.events.front();
    gState.events.pop_front();
    return true;
}

void Inject(const InputEvent& event)
{
    gState.pending.push_back(event);
    gState.canType = false;
}

bool IsKeyPressed(int key)
{
    return key > 0 && key < kKeyCount && gState.held[key];
}

bool IsComboKeyPressed(const InputEvent& event, const ComboKey& combo, bool repeats)
{
    if (combo.count < 1 || combo.count > 3 || event.type != InputEvent::Press || (event.repeat && !repeats) ||
        event.key != combo.keys[combo.count - 1])
    {
        return false;
    }

    const int32_t modifiers = event.modifiers < 0 ? GetModifiers() : event.modifiers;
    int32_t wanted = 0;
    for (int i = 0; i < combo.count; ++i)
    {
        const InputKey key = combo.keys[i];
        const bool isLast = i + 1 == combo.count;
        if (key >= Key_Control && key <= Key_Alt)
        {
            wanted |= 1 << (key - Key_Control);
        }
        else if (!isLast && !IsKeyPressed(key))
        {
            return false;
        }
    }
    const int32_t pressed =
        event.key >= Key_Control && event.key <= Key_Alt ? 1 << (event.key - Key_Control) : 0;
    return (modifiers | pressed) == wanted;
}

char32_t Key2Char(const InputEvent& event)
{
    return event.type == InputEvent::Press ? event.character : 0;
}

void GetCursorPos(float& x, float& y)
{
    x = gState.x;
    y = gState.y;
}

bool IsCursorInWindow()
{
    return gState.isInside;
}

void SetCursorPos(float x, float y)
{
    gState.x = std::isfinite(x) ? std::clamp(x, 0.0f, 1.0f) : gState.x;
    gState.y = std::isfinite(y) ? std::clamp(y, 0.0f, 1.0f) : gState.y;
    if (SDL_Window* window = Window::GetSDLWindow())
    {
        const Window::Area area = GetPointerArea();
        SDL_WarpMouseInWindow(window, area.x + int(std::lround(gState.x * float(area.width))),
                              area.y + int(std::lround(gState.y * float(area.height))));
    }
}

void ShowCursor()
{
    --gState.visibility;
    ApplyVisibility();
}

void HideCursor()
{
    ++gState.visibility;
    ApplyVisibility();
}

int GetCursorVisibilityCount()
{
    return gState.visibility;
}

void FlushCursorVisibility()
{
    gState.visibility = 1;
    ApplyVisibility();
}

void FreezeCursor(bool freeze)
{
    if (gState.frozen == freeze)
    {
        return;
    }
    gState.frozen = freeze;
    if (Window::GetSDLWindow())
    {
        SDL_SetRelativeMouseMode(freeze ? SDL_TRUE : SDL_FALSE);
    }
    if (Window::GetSDLWindow() && !freeze) // SDL has moved its pointer along, often as far as a border
    {
        SDL_FlushEvent(SDL_MOUSEMOTION);
        SetCursorPos(gState.x, gState.y);
    }
    ApplyVisibility();
}

void DisableIME()
{
    Ime::Disable();
}

void ForgetAccent()
{
    if (Window::GetSDLWindow())
    {
        SDL_StopTextInput();
        SDL_StartTextInput();
    }
}

std::vector<uint32_t> GetRows(const CursorDesc& cursor)
{
    std::vector<uint32_t> rows(32 * 32);
    for (int row = 0; row < 32; ++row)
    {
        for (int column = 0; column < 32; ++column)
        {
            rows[row * 32 + column] = cursor.pixels[column * 32 + 31 - row];
        }
    }
    return rows;
}

CursorHandle CreateCursor(const CursorDesc& cursor)
{
    static CursorHandle last = 0;
    gCursors[++last].desc = cursor;
    return last;
}

void SetCursor(CursorHandle cursor)
{
    gState.selected = cursor;
    if (!Window::GetSDLWindow())
    {
        return;
    }
    const auto found = gCursors.find(cursor);
    if (found == gCursors.end())
    {
        SDL_SetCursor(SDL_GetDefaultCursor());
        return;
    }
    if (!found->second.system)
    {
        found->second.system = MakeSystemCursor(found->second.desc);
    }
    if (found->second.system)
    {
        SDL_SetCursor(found->second.system);
    }
}

void DestroyCursor(CursorHandle cursor)
{
    const auto found = gCursors.find(cursor);
    if (found == gCursors.end())
    {
        return;
    }
    if (gState.selected == cursor)
    {
        SetCursor(0);
    }
    if (found->second.system)
    {
        SDL_FreeCursor(found->second.system);
    }
    gCursors.erase(found);
}

void OnWindowOpened()
{
    SDL_StartTextInput();
    SetCursor(gState.selected);
    ApplyVisibility();
}

void OnWindowClosing()
{
    for (auto& [handle, cursor] : gCursors)
    {
        if (cursor.system)
        {
            SDL_FreeCursor(cursor.system);
        }
        cursor.system = nullptr;
    }
}

void ResetState()
{
    FreezeCursor(false);
    gState = {};
    ApplyVisibility();
}

bool Setup(bool exclusive)
{
    gState.exclusive = exclusive;
    if (SDL_Window* window = Window::GetSDLWindow(); window && exclusive)
    {
        SDL_SetWindowMouseGrab(window, SDL_TRUE);
    }
    return true;
}

void Shutdown()
{
    if (SDL_Window* window = Window::GetSDLWindow(); window && gState.exclusive)
    {
        SDL_SetWindowMouseGrab(window, SDL_FALSE);
    }
    ResetState();
}

}

Plat::Input::CursorHandle Plat::GetCursorForTest()
{
    return Input::gState.selected;
}
