#include "ui/players/Whispers.h"

#include "kits/phrase/Localizer.h"
#include "net/features/ChatInterface.h"

LocString GetWhisperFailureText(const Net::WhisperSentEvent& whisper)
{
    constexpr int notDelivered = 557019, notOnline = 557028, noSuchPlayer = 557029;
    using Result = Net::WhisperSentEvent::Result;
    const int text = whisper.result == Result::UnknownUser ? noSuchPlayer
                     : whisper.result == Result::NotOnline ? notOnline
                                                           : notDelivered;
    return Localizer::FormatText(text, whisper.line.name);
}
