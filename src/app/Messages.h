#pragma once

#include <string_view>

/// Shows a failure to the player: localised texts by their ids, with others in case those are missing too.
void ShowMessage(int title, int text, const char16_t* titleFallback = u"",
                 const char16_t* textFallback = u"");

/// For what happens before texts are loaded.
void ShowFailure(std::u16string_view text);

/// The start ends because the user's folder, or the log file, can't be written.
void ShowUserFolderFailure();

/// The program ends with an error: says so unless the player has been told already.
void ShowUntoldFailure();
