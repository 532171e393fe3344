#pragma once

#include <algorithm>

#include "kits/panel/Widgets.h"

/// What the player has just typed or pasted into a field that held `before` units until then, wherever its
/// caret was. Empty when he has deleted something.
inline std::u16string GetTypedText(const UI::EditText& field, const std::u16string& text, size_t before)
{
    const size_t typed = text.size() - std::min(text.size(), before);
    const size_t end = std::max(size_t(field.GetCaret()), typed);
    return text.substr(end - typed, typed);
}
