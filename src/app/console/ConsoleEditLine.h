#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "kits/host/Input.h"

/// The line that is typed into the console. Positions count UTF-16 units and never stand inside a character.
class ConsoleEditLine
{
public:
    static constexpr size_t MaxLength = 512;

    /// True when the line has used the event. Keys pressed with Control enter no text.
    bool HandleInput(const Plat::InputEvent& event);

    /// Replaces the selection, with line ends as blanks. What has no room is left out.
    void Insert(std::u16string_view text);

    /// Replaces all; the cursor goes to the end.
    void SetText(std::u16string_view text);

    const std::u16string& GetText() const { return mText; }
    size_t GetCursor() const { return mCursor; }

    bool HasSelection() const { return mCursor != mAnchor; }
    size_t GetSelectionStart() const { return mCursor < mAnchor ? mCursor : mAnchor; }
    size_t GetSelectionEnd() const { return mCursor < mAnchor ? mAnchor : mCursor; }

    /// Moves the cursor. Without selecting, the selection ends.
    void SetCursor(size_t position, bool select);

private:
    size_t GetPrevious(size_t position) const;
    size_t GetNext(size_t position) const;
    void EraseSelection();
    void Move(Plat::InputKey key, bool select);

    std::u16string mText;
    size_t mCursor = 0, mAnchor = 0; // the selection lies between them
};
