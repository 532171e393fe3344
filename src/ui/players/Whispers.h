#pragma once

#include "kits/phrase/LocString.h"

namespace Net
{
struct WhisperSentEvent;
}

/// Why a whisper has not arrived, for the chats of the menus and of a match.
LocString GetWhisperFailureText(const Net::WhisperSentEvent& whisper);
