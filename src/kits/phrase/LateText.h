#pragma once

#include "kits/phrase/Localizer.h"

/// Texts that are chosen before it is known in which language they will be read.
///
/// A late text is a string that says which text it stands for, and with which arguments. It is the same on
/// every machine, and it can be kept, compared, joined to others and be an argument itself. Whoever shows it
/// reads it first.
namespace LateText
{
/// With up to four arguments.
LocString Make(int id, Localizer::Args arguments = {});

/// Of a text that may already be in the player's language. One without an id stays as it is.
LocString Make(const LocString& text);

/// 1234 of "$1234", -1 of anything else.
int FindId(std::u16string_view keyOrText);

/// The whole string in the player's language, late texts and others. False when an argument was missing, or a
/// text, or when the string stands for more than a screen could show.
bool Read(std::u16string_view text, LocString& out);
}
