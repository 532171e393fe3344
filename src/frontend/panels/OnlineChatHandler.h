#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/LastWhisper.h"

class ChatHistoryPanel;

namespace UI
{
class EditText;
}

/// What every field for chat does with a line before it leaves the machine: the brake on floods, and the
/// commands that begin with a slash. There is one memory for the whole program. Main thread.
namespace OnlineChatHandler
{
enum class CommandResult : int
{
    Silent = 0,
    Notice = 1, // the output says what is wrong
    Answer = 2
};

/// True: the line must not be sent. Otherwise it counts against the next ones.
bool CountRecentMessages(std::u16string_view line);

bool IsChatCommand(std::u16string_view line);

/// Carries the command out. Some are refused during a match.
CommandResult ParseChatCommand(std::u16string_view line, std::u16string& output, bool isInGame);

/// Appends them, in the player's language.
void GetCommandWords(std::vector<std::u16string>& words);

// The two steps of sending a line in the menus. Their messages to the player go into the history.
bool AdmitLine(std::u16string_view line, ChatHistoryPanel& history);
void RunCommand(std::u16string_view line, ChatHistoryPanel& history);

/// Both of them, for a line that leaves its field in any case. Returns what is to be sent, or an empty text.
std::u16string TakeLine(UI::EditText& entry, ChatHistoryPanel& history);

/// For the chat of a match. Returns the message to the player, or an empty text.
std::u16string RunCommandInMatch(std::u16string_view line);
}
