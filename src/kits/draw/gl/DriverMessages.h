#pragma once

namespace sp
{
/// Puts what the driver of the current context remarks into the log: errors, undefined behaviour, detours.
/// Each kind of remark once, and no more than some dozens.
void TraceDriverMessages();
}
