#include "app/console/Console.h"

#include <algorithm>

#include "kits/calc/Text.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/host/System.h"
#include "kits/script/LuaSandbox.h"
#include "kits/script/LuaState.h"

using Plat::ComboKey;
using Plat::InputEvent;

namespace
{
constexpr int keyboard = 1;
constexpr size_t maxPiece = 95; // letters that fit into a line of the screen
constexpr size_t maxEcho = 508; // bytes

std::unique_ptr<Console>& TheConsole()
{
    static std::unique_ptr<Console> console;
    return console;
}

bool HasPrefix(std::string_view text, std::string_view prefix)
{
    return text.size() >= prefix.size() && Crt::StrICmp(text.substr(0, prefix.size()), prefix) == 0;
}

bool IsControlHeld(const InputEvent& event)
{
    return event.modifiers < 0 ? Plat::Input::IsKeyPressed(Plat::Key_Control)
                               : event.modifiers & InputEvent::Control;
}

bool IsInsideCharacter(std::u16string_view text, size_t at)
{
    return at < text.size() && text[at] >= 0xDC00 && text[at] < 0xE000;
}
}

bool Console::KeyOrder::operator()(const ComboKey& a, const ComboKey& b) const
{
    const auto number = [](const ComboKey& combo) {
        int32_t value = 0;
        for (int i = 0; i < combo.count; ++i)
        {
            value |= combo.keys[i] << (8 * i);
        }
        return value;
    };
    return number(a) < number(b);
}

bool Console::IgnoreCase::operator()(std::string_view a, std::string_view b) const
{
    return Crt::StrICmp(a, b) < 0;
}

bool Console::Create(ShownFunction onShown, const char* keyName, const char* fontName)
{
    if (!GlobalLua::GetState())
    {
        return false;
    }
    TheConsole() = std::make_unique<Console>(std::move(onShown), keyName, fontName);
    return true;
}

void Console::Destroy()
{
    TheConsole().reset();
}

Console* Console::Get()
{
    return TheConsole().get();
}

Console::Console(ShownFunction onShown, const char* keyName, const char* fontName)
    : mOnShown(std::move(onShown)), mKey(Plat::Input::GetComboKeyFromName(keyName)), mFontName(fontName)
{
    LuaConfig& state = *GlobalLua::GetState();
    for (auto i = state.IterateBegin(); i != state.IterateEnd(); ++i)
    {
        if (i.GetType() == LuaConfig::Function && i.GetName()[0] != '_')
        {
            mKeywords.insert(i.GetName());
        }
    }
    dbTraceHandlerAdd(OnTrace, this);
    state.SetOnPrint([this](const char* text) { Print(text); });
    state.SetOnAlert([this](const char* text) { OnError(text); });
    state.SetOnRegister([this](const char* name) { mKeywords.insert(name); });
    state.SetOnClear([this](const char* name) { mKeywords.erase(name); });
    BindCommands(state);
    mTimers.Bind(state);
}

Console::~Console()
{
    if (LuaConfig* state = GlobalLua::GetState())
    {
        state->SetOnPrint({});
        state->SetOnAlert({});
        state->SetOnRegister({});
        state->SetOnClear({});
    }
    dbTraceHandlerRmv(OnTrace, this);
}

void Console::OnTrace(std::span<const std::string> lines, uint32_t, void* user)
{
    for (const std::string& line : lines)
    {
        static_cast<Console*>(user)->Print(line);
    }
}

/// Into the log, for a match may have nobody who looks at the console. Once, if a timer repeats it every
/// frame.
void Console::OnError(std::string_view text)
{
    if (text == mLastError)
    {
        Print(text);
        return;
    }
    mLastError = text;
    dbTimeStampedTracefAux("%s", text); // comes back through OnTrace
}

void Console::BindCommands(LuaConfig& state)
{
    using LuaBinding::MakeObj;
    mCommands = {
        MakeObj(state, "bind", [this](const char* key, const char* command) { BindKey(key, command); }),
        MakeObj(state, "unbind",
                [this](const char* key) { mBindings.erase(Plat::Input::GetComboKeyFromName(key)); }),
        MakeObj(state, "bind_list", [this] { ListBindings(); }),
        MakeObj(state, "cls",
                [this] {
                    mOutput.Clear();
                    mScroll = 0;
                }),
        MakeObj(state, "addkeyword", [this](const char* name) { mKeywords.insert(name); }),
    };
}

void Console::BindKey(const char* keyName, const char* command)
{
    const ComboKey key = Plat::Input::GetComboKeyFromName(keyName);
    if (key.count == 0)
    {
        luax_print(LuaBinding::GetContext(), "invalid bind key '%s'", keyName);
        return;
    }
    mBindings[key] = command;
    luax_print(LuaBinding::GetContext(), "'%s' has been bound to '%s'", keyName, command);
}

void Console::ListBindings()
{
    std::set<std::string, IgnoreCase> lines;
    for (const auto& [key, command] : mBindings)
    {
        lines.insert(
            Fault::Format("'%s' has been bound to '%s'", Plat::Input::GetComboKeyName(key), command));
    }
    std::string text = "key bindings\n------------\n";
    for (const std::string& line : lines)
    {
        text += line + '\n';
    }
    luax_print(LuaBinding::GetContext(), "%s", text);
}

void Console::Print(std::string_view text)
{
    if (mIsDrawing) // logging from here would draw again, without end
    {
        return;
    }
    while (!text.empty())
    {
        const size_t end = std::min(text.find_first_of("\r\n"), text.size());
        std::u16string line;
        Utf8ToWide(text.substr(0, end), line);
        std::u16string_view rest = line;
        do
        {
            size_t size = std::min(rest.size(), maxPiece);
            size -= IsInsideCharacter(rest, size);
            mOutput.Add(std::u16string(rest.substr(0, size)));
            rest.remove_prefix(size);
        } while (!rest.empty());

        const bool isPair = text.substr(end, 2) == "\r\n";
        text.remove_prefix(std::min(end + 1 + isPair, text.size()));
    }
    ScrollBy(0);
}

std::string Console::GetPrompt() const
{
    return mState == GlobalState ? "]" : mStateKeys[size_t(mState)].name + "]";
}

bool Console::Execute(std::string_view command, bool inGlobalState)
{
    AssertMainThread();
    const bool isGlobal = inGlobalState || mState == GlobalState;
    LuaConfig* state = isGlobal ? GlobalLua::GetState() : mStateKeys[size_t(mState)].state;
    lua_State* L = state->GetLuaState();
    if (lua_gettop(L) == 0 || !lua_istable(L, -1)) // its own code is running
    {
        return false;
    }
    Echo((isGlobal ? "]" : GetPrompt()) + std::string(command));
    return !command.empty() && state->RunString(command, true);
}

bool Console::ExecuteForMap(std::string_view command)
{
    Echo("]" + std::string(command));
    return !command.empty() && LuaRunSandboxed(*GlobalLua::GetState(), command);
}

void Console::Echo(std::string echo)
{
    if (echo.size() >= maxEcho)
    {
        size_t size = maxEcho;
        while ((echo[size] & 0xC0) == 0x80) // inside a character
        {
            --size;
        }
        echo.resize(size);
        echo += "...";
    }
    Print(echo);
}

void Console::AddStateKey(const char* keyName, LuaConfig* state, MathPrim::PackedColour colour)
{
    const ComboKey key = Plat::Input::GetComboKeyFromName(keyName);
    const auto isSame = [&](const ComboKey& other) {
        return !KeyOrder()(key, other) && !KeyOrder()(other, key);
    };
    if (!state || key.count == 0 || isSame(mKey))
    {
        return;
    }
    const auto known = std::find_if(mStateKeys.begin(), mStateKeys.end(),
                                    [&](const StateKey& candidate) { return isSame(candidate.key); });
    const StateKey added{"VESK", state, key, colour};
    if (known != mStateKeys.end())
    {
        *known = added;
    }
    else
    {
        mStateKeys.push_back(added);
    }
}

void Console::RemoveStateKeys(const LuaConfig* state)
{
    if (std::erase_if(mStateKeys, [&](const StateKey& key) { return key.state == state; }) > 0)
    {
        mState = GlobalState;
    }
}

Console::Handled Console::HandleInput(const InputEvent& event, bool taken)
{
    AssertMainThread();
    const char32_t skipped = std::exchange(mLetterOfOwnKey, 0);
    if (event.type == InputEvent::Character && event.character == skipped)
    {
        return Taken;
    }
    if (int state = GlobalState; FindStateOfKey(event, state))
    {
        mLetterOfOwnKey = event.character;
        return SelectState(state);
    }
    if (!mIsOpen)
    {
        return !taken && RunBinding(event) ? Taken : NotHandled;
    }
    if (event.device != keyboard)
    {
        HandleMouse(event);
    }
    else if (mEditLine.HandleInput(event))
    {
        mIsCompleting = false;
        mCursorTime = mTime;
    }
    else if (event.type == InputEvent::Press)
    {
        HandleKey(event);
    }
    return Taken;
}

bool Console::FindStateOfKey(const InputEvent& event, int& state) const
{
    if (Plat::Input::IsComboKeyPressed(event, mKey))
    {
        state = GlobalState;
        return true;
    }
    const auto key = std::find_if(mStateKeys.begin(), mStateKeys.end(), [&](const StateKey& candidate) {
        return Plat::Input::IsComboKeyPressed(event, candidate.key);
    });
    state = int(key - mStateKeys.begin());
    return key != mStateKeys.end();
}

Console::Handled Console::SelectState(int state)
{
    Plat::Input::ForgetAccent(); // the key below Escape is one on many keyboards
    const bool isClosing = mIsOpen && state == mState;
    mIsCompleting = false;
    mIsDragging = false;
    mState = state;
    if (isClosing || !mIsOpen)
    {
        mIsOpen = !isClosing;
        mIsVisible = true; // until it has slid away
        if (mOnShown)
        {
            mOnShown(mIsOpen);
        }
    }
    return isClosing ? Closed : Opened;
}

bool Console::RunBinding(const InputEvent& event)
{
    const auto binding = std::find_if(mBindings.begin(), mBindings.end(), [&](const auto& candidate) {
        return Plat::Input::IsComboKeyPressed(event, candidate.first, true);
    });
    if (binding == mBindings.end())
    {
        return false;
    }
    const std::string command = binding->second; // the command may unbind its key
    return Execute(command, true);
}

void Console::HandleKey(const InputEvent& event)
{
    if (event.key == Plat::Key_Tab)
    {
        Complete();
        return;
    }
    if (event.key == 'V' && IsControlHeld(event))
    {
        std::u16string text;
        Utf8ToWide(Plat::System::GetClipboardText(), text);
        mEditLine.Insert(text);
        return;
    }
    switch (event.key)
    {
    case Plat::Key_PageUp:
        ScrollBy(GetPageSize());
        return;
    case Plat::Key_PageDown:
        ScrollBy(-GetPageSize());
        return;
    case Plat::Key_Enter:
        Submit();
        break;
    case Plat::Key_Escape:
        mEditLine.SetText(u"");
        break;
    case Plat::Key_Up:
        BrowseHistory(1);
        break;
    case Plat::Key_Down:
        BrowseHistory(-1);
        break;
    default:
        break;
    }
    mIsCompleting = false;
}

void Console::HandleMouse(const InputEvent& event)
{
    const bool isSelectButton = event.key == Plat::Key_MouseLeft;
    if (!isSelectButton && !mIsDragging)
    {
        return;
    }
    size_t position = 0;
    if (FindCharacter(event.x, event.y, position))
    {
        const bool isStart = isSelectButton && event.type == InputEvent::Press && !event.repeat;
        if (isStart || mIsDragging)
        {
            mCursorTime = position != mEditLine.GetCursor() ? mTime : mCursorTime;
            mEditLine.SetCursor(position, !isStart);
            mIsDragging = true;
        }
    }
    if (isSelectButton && event.type == InputEvent::Release)
    {
        mIsDragging = false;
    }
}

void Console::Submit()
{
    const std::string line = ToUtf8(mEditLine.GetText());
    mEditLine.SetText(u"");
    if (line.empty())
    {
        return;
    }
    if (mHistory.empty() || mHistory.front() != line)
    {
        mHistory.push_front(line);
        if (mHistory.size() > MaxHistory)
        {
            mHistory.pop_back();
        }
    }
    mHistoryIndex = -1;
    Execute(line, false);
}

void Console::Complete()
{
    if (!mIsCompleting)
    {
        mCompletionPrefix = mEditLine.GetText();
    }
    const std::string prefix = ToUtf8(mCompletionPrefix);
    const auto first = mKeywords.lower_bound(prefix);
    if (first == mKeywords.end() || !HasPrefix(*first, prefix))
    {
        return;
    }
    auto next = first;
    if (mIsCompleting)
    {
        next = mKeywords.upper_bound(ToUtf8(mEditLine.GetText()));
        if (next == mKeywords.end() || !HasPrefix(*next, prefix))
        {
            next = first;
        }
    }
    std::u16string keyword;
    Utf8ToWide(*next, keyword);
    mEditLine.SetText(keyword);
    mIsCompleting = true;
}

void Console::BrowseHistory(int direction)
{
    if (mHistory.empty())
    {
        return;
    }
    const int oldest = int(mHistory.size()) - 1;
    const bool isWrapping = mHistoryIndex < 0 && direction < 0; // down begins with the oldest
    mHistoryIndex = isWrapping ? oldest : std::clamp(mHistoryIndex + direction, 0, oldest);
    std::u16string line;
    Utf8ToWide(mHistory[size_t(mHistoryIndex)], line);
    mEditLine.SetText(line);
}

void Console::ScrollBy(int lines)
{
    const int top = lines == 0 ? mOutput.GetCount() - 1 : mOutput.GetCount() - GetPageSize();
    mScroll = std::clamp(mScroll + lines, 0, std::max(top, 0));
}
