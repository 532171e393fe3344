#include "frontend/online/chat/CommandCompletion.h"

#include "frontend/panels/OnlineChatHandler.h"
#include "kits/host/Crt.h"
#include "kits/phrase/Localizer.h"

std::optional<std::u16string> CommandCompletion::Complete(const std::u16string& line)
{
    if (line.empty() || Crt::IsWSpace(line.back()))
    {
        return std::nullopt;
    }
    const size_t wordStart = line.rfind(u' ') + 1; // 0 without a blank
    if (std::exchange(mIsRestartDue, false))
    {
        mPrefix = line.substr(wordStart);
        mLastOffered.clear();
    }
    if (!OnlineChatHandler::IsChatCommand(mPrefix))
    {
        return std::nullopt;
    }
    const std::optional<std::u16string> command = CompleteCommand(std::u16string_view(mPrefix).substr(1));
    return command ? std::optional(line.substr(0, wordStart) + *command) : std::nullopt;
}

std::optional<std::u16string> CommandCompletion::CompleteCommand(std::u16string_view prefix)
{
    std::vector<std::u16string> words;
    OnlineChatHandler::GetCommandWords(words);
    std::erase_if(words, [prefix](std::u16string_view word) {
        return !Localizer::CompareEqual(word.substr(0, prefix.size()), prefix);
    });
    if (words.empty())
    {
        return std::nullopt;
    }
    std::ranges::sort(words);
    const auto next = std::ranges::upper_bound(words, mLastOffered);
    mLastOffered = next == words.end() ? words.front() : *next;
    return u'/' + mLastOffered;
}
