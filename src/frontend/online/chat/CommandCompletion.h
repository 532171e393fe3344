#pragma once

#include <optional>
#include <string>
#include <string_view>

/// What the Tab key does in a line of chat: it completes the command that is being written, and offers the
/// next one that fits each time it is pressed again.
class CommandCompletion
{
public:
    /// The line with its last word completed; empty when there is nothing to offer.
    std::optional<std::u16string> Complete(const std::u16string& line);

    /// The player has changed the line: the next completion starts from what stands there.
    void Restart() { mIsRestartDue = true; }

private:
    std::optional<std::u16string> CompleteCommand(std::u16string_view prefix);

    std::u16string mPrefix;      // as typed, with its slash
    std::u16string mLastOffered; // without it
    bool mIsRestartDue = false;
};
