#include "app/console/ConsoleEditLine.h"

#include <algorithm>

#include "kits/fault/Utf.h"

using Plat::InputEvent;

namespace
{
bool IsHeld(const InputEvent& event, InputEvent::Modifier modifier, Plat::InputKey key)
{
    return event.modifiers < 0 ? Plat::Input::IsKeyPressed(key) : event.modifiers & modifier;
}

/// The second half of a character that takes two units.
bool IsLowSurrogate(char16_t unit)
{
    return unit >= 0xDC00 && unit < 0xE000;
}

/// Only from Character events: the Press that comes before one carries the same letter.
char32_t GetTypedCharacter(const InputEvent& event)
{
    const char32_t character = event.type == InputEvent::Character ? event.character : 0;
    return character >= 32 && character != 127 ? character : 0;
}
}

bool ConsoleEditLine::HandleInput(const InputEvent& event)
{
    if (event.type != InputEvent::Press && event.type != InputEvent::Character)
    {
        return false;
    }
    const bool isShiftHeld = IsHeld(event, InputEvent::Shift, Plat::Key_Shift);
    switch (event.key)
    {
    case Plat::Key_Backspace:
    case Plat::Key_Delete:
        if (!HasSelection())
        {
            mAnchor = event.key == Plat::Key_Delete ? GetNext(mCursor) : GetPrevious(mCursor);
        }
        EraseSelection();
        return true;
    case Plat::Key_Left:
    case Plat::Key_Right:
    case Plat::Key_Home:
    case Plat::Key_End:
        Move(event.key, isShiftHeld);
        return true;
    default:
        break;
    }

    const char32_t character = GetTypedCharacter(event);
    if (!character || IsHeld(event, InputEvent::Control, Plat::Key_Control))
    {
        return false;
    }
    const char32_t low = character - 0x10000;
    const char16_t units[] = {char16_t(0xD800 + (low >> 10)), char16_t(0xDC00 + (low & 0x3FF))};
    const char16_t single = char16_t(character);
    Insert(character < 0x10000 ? std::u16string_view(&single, 1) : std::u16string_view(units, 2));
    return true;
}

void ConsoleEditLine::Insert(std::u16string_view text)
{
    EraseSelection();
    size_t size = std::min(text.size(), MaxLength - mText.size());
    if (size < text.size() && IsLowSurrogate(text[size]))
    {
        size -= size > 0;
    }
    std::u16string line(text.substr(0, size));
    std::replace_if(
        line.begin(), line.end(), [](char16_t unit) { return unit < u' '; }, u' ');
    mText.insert(mCursor, line);
    mCursor = mAnchor = mCursor + size;
}

void ConsoleEditLine::SetText(std::u16string_view text)
{
    mText.clear();
    mCursor = mAnchor = 0;
    Insert(text);
}

void ConsoleEditLine::SetCursor(size_t position, bool select)
{
    mCursor = std::min(position, mText.size());
    if (mCursor < mText.size() && IsLowSurrogate(mText[mCursor]))
    {
        ++mCursor;
    }
    if (!select)
    {
        mAnchor = mCursor;
    }
}

size_t ConsoleEditLine::GetPrevious(size_t position) const
{
    if (position > 0)
    {
        --position;
        position -= position > 0 && IsLowSurrogate(mText[position]);
    }
    return position;
}

size_t ConsoleEditLine::GetNext(size_t position) const
{
    if (position < mText.size())
    {
        ++position;
        position += position < mText.size() && IsLowSurrogate(mText[position]);
    }
    return position;
}

void ConsoleEditLine::EraseSelection()
{
    const size_t start = GetSelectionStart();
    mText.erase(start, GetSelectionEnd() - start);
    mCursor = mAnchor = start;
}

void ConsoleEditLine::Move(Plat::InputKey key, bool select)
{
    const bool isCollapsing = HasSelection() && !select;
    switch (key)
    {
    case Plat::Key_Left:
        SetCursor(isCollapsing ? GetSelectionStart() : GetPrevious(mCursor), select);
        break;
    case Plat::Key_Right:
        SetCursor(isCollapsing ? GetSelectionEnd() : GetNext(mCursor), select);
        break;
    case Plat::Key_Home:
        SetCursor(0, select);
        break;
    default:
        SetCursor(mText.size(), select);
        break;
    }
}
