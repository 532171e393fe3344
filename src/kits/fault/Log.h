#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kits/fault/Fault.h"

/// What the other files of this folder need of the log.
namespace Fault
{

/// Hands a finished text to the sinks and handlers.
void Post(dbRecord::Kind kind, uint32_t channel, std::string_view text);

/// The last messages, one a line, oldest first.
std::string RecentMessages();

/// The source line that dbLineAux named on this thread, which is then forgotten; line 0 when there is none.
std::string TakeSourceLine(int& line);

bool IsStderrOn();

/// No handlers, no queue.
void ResetLog();

/// Reports on, no crash files, callbacks or fatal handler.
void ResetCrash();

}
