#pragma once

/// Shows a failure to the player: localised texts by their ids, with others in case those are missing too.
void ShowMessage(int title, int text, const char16_t* titleFallback = u"",
                 const char16_t* textFallback = u"");

/// The start ends because the user's folder, or the log file, can't be written. Works before texts are
/// loaded.
void ShowUserFolderFailure();
