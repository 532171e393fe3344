#include "kits/fault/Fault.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <mutex>
#include <utility>
#include <vector>

#include <unistd.h>

#include "kits/fault/Log.h"

namespace
{

constexpr size_t RecentCount = 200;

struct Handler
{
    uint64_t id;
    bool isForTraces;
    uint32_t channel;
    dbMessageHandler function;
    void* user;

    bool IsSame(const Handler& other) const
    {
        return isForTraces == other.isForTraces && channel == other.channel && function == other.function &&
               user == other.user;
    }
};

struct Message
{
    bool isTrace;
    uint32_t channel;
    std::string text;
};

struct Log
{
    // Held while sinks run.
    std::recursive_mutex sinkMutex;
    std::vector<std::pair<dbSink, void*>> sinks;
    std::array<std::string, RecentCount> recent;
    size_t recentNext = 0;
    std::atomic<bool> isStderrOn = true;
    size_t stderrBytes = 0;

    // Held while a handler runs. Always taken before `mutex`.
    std::recursive_mutex deliveryMutex;

    // Held for a moment only.
    std::mutex mutex;
    std::vector<Handler> handlers;
    uint64_t nextId = 1;
    std::vector<Message> queue;
    bool isQueued = false;
    uint32_t messageThread = 0;
    std::atomic<bool> isWatched = false; // anybody listens or anything waits
};

/// Never destroyed: static objects report in their destructors.
Log& TheLog()
{
    static Log& log = *new Log;
    return log;
}

thread_local bool tIsInSink = false;
thread_local bool tIsInHandler = false;

struct FlagScope
{
    explicit FlagScope(bool& flag) : mFlag(flag), mOld(std::exchange(flag, true)) {}
    ~FlagScope() { mFlag = mOld; }
    bool& mFlag;
    const bool mOld;
};

struct SourceLine
{
    char file[256];
    int line;
};
thread_local SourceLine tSourceLine = {};

uint32_t ThisThread()
{
    thread_local uint32_t id = 0;
    if (id == 0)
    {
        id = uint32_t(gettid());
    }
    return id;
}

std::vector<std::string> SplitLines(std::string_view text)
{
    std::vector<std::string> lines;
    while (!text.empty())
    {
        const size_t end = std::min(text.find_first_of("\r\n"), text.size());
        if (end > 0)
        {
            lines.emplace_back(text.substr(0, end));
        }
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

void WriteStderr(Log& log, const dbRecord& record)
{
    // it may go to a file, and somebody else's map could fill the disk
    constexpr size_t mostBytes = 64u << 20;
    log.stderrBytes += record.text.size() + 1;
    if (log.stderrBytes > mostBytes)
    {
        return;
    }
    char line[1024];
    const std::string letters =
        record.kind == dbRecord::Warning ? dbDecode4Letters(record.channel) + ": " : std::string();
    int length = Fault::FormatTo(line, sizeof line, "%s%s\n", letters, record.text);
    std::string longLine;
    std::string_view rest(line, std::max(length, 0));
    if (length < 0)
    {
        longLine = Fault::Format("%s%s\n", letters, record.text);
        rest = longLine;
    }
    while (!rest.empty())
    {
        const ssize_t written = write(STDERR_FILENO, rest.data(), rest.size());
        if (written <= 0)
        {
            return;
        }
        rest.remove_prefix(written);
    }
}

void CallSinks(Log& log, const dbRecord& record)
{
    const std::lock_guard lock(log.sinkMutex);
    log.recent[log.recentNext].assign(record.text);
    log.recentNext = (log.recentNext + 1) % RecentCount;
    if (log.isStderrOn)
    {
        WriteStderr(log, record);
    }
    if (!tIsInSink)
    {
        const FlagScope scope(tIsInSink);
        for (size_t i = 0; i < log.sinks.size(); ++i)
        {
            const auto [sink, user] = log.sinks[i];
            sink(record, user);
        }
    }
}

/// Expects deliveryMutex. Handlers may come and go while it runs.
void CallHandlers(Log& log, const Message& message)
{
    std::vector<Handler> called;
    {
        const std::lock_guard lock(log.mutex);
        std::copy_if(log.handlers.begin(), log.handlers.end(), std::back_inserter(called),
                     [&](const Handler& handler) {
                         return handler.isForTraces == message.isTrace && handler.channel == message.channel;
                     });
    }
    const std::vector<std::string> lines =
        called.empty() ? std::vector<std::string>() : SplitLines(message.text);
    if (lines.empty())
    {
        return;
    }
    const FlagScope scope(tIsInHandler);
    for (const Handler& handler : called)
    {
        {
            const std::lock_guard lock(log.mutex);
            if (std::none_of(log.handlers.begin(), log.handlers.end(),
                             [&](const Handler& other) { return other.id == handler.id; }))
            {
                continue;
            }
        }
        handler.function(lines, message.channel, handler.user);
    }
}

/// Expects deliveryMutex.
void DeliverQueue(Log& log)
{
    for (;;)
    {
        std::vector<Message> messages;
        {
            const std::lock_guard lock(log.mutex);
            messages.swap(log.queue);
            log.isWatched = !log.handlers.empty();
        }
        if (messages.empty())
        {
            return;
        }
        for (const Message& message : messages)
        {
            CallHandlers(log, message);
        }
    }
}

void Deliver(Log& log, Message message)
{
    {
        const std::lock_guard lock(log.mutex);
        if (log.isQueued && log.messageThread != ThisThread())
        {
            log.queue.push_back(std::move(message));
            log.isWatched = true;
            return;
        }
    }
    const std::lock_guard lock(log.deliveryMutex);
    DeliverQueue(log);
    CallHandlers(log, message);
}

void AddHandler(Handler handler)
{
    Log& log = TheLog();
    const std::lock_guard lock(log.mutex);
    if (std::none_of(log.handlers.begin(), log.handlers.end(),
                     [&](const Handler& other) { return other.IsSame(handler); }))
    {
        handler.id = log.nextId++;
        log.handlers.push_back(handler);
        log.isWatched = true;
    }
}

void RemoveHandler(const Handler& handler)
{
    Log& log = TheLog();
    const std::lock_guard delivery(log.deliveryMutex);
    const std::lock_guard lock(log.mutex);
    std::erase_if(log.handlers, [&](const Handler& other) { return other.IsSame(handler); });
    log.isWatched = !log.handlers.empty() || !log.queue.empty();
}

}

namespace Fault
{

void VLog(dbRecord::Kind kind, uint32_t channel, std::string_view format, Args args)
{
    char line[1024];
    const int length = VFormatTo(line, sizeof line, format, args);
    if (length >= 0)
    {
        Post(kind, channel, {line, size_t(length)});
    }
    else
    {
        Post(kind, channel, VFormat(format, args));
    }
}

void Post(dbRecord::Kind kind, uint32_t channel, std::string_view text)
{
    if (text.ends_with('\n'))
    {
        text.remove_suffix(text.ends_with("\r\n") ? 2 : 1);
    }
    Log& log = TheLog();
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const auto time = std::chrono::duration_cast<std::chrono::microseconds>(now).count();
    CallSinks(log, {kind, channel, uint64_t(time), ThisThread(), text});
    if (log.isWatched && !tIsInHandler)
    {
        Deliver(log, {kind != dbRecord::Warning, channel, std::string(text)});
    }
}

std::string RecentMessages()
{
    Log& log = TheLog();
    const std::lock_guard lock(log.sinkMutex);
    std::string text;
    for (size_t i = 0; i < RecentCount; ++i)
    {
        const std::string& line = log.recent[(log.recentNext + i) % RecentCount];
        if (!line.empty())
        {
            text += line;
            text += '\n';
        }
    }
    return text;
}

std::string TakeSourceLine(int& line)
{
    line = std::exchange(tSourceLine.line, 0);
    return line ? tSourceLine.file : "";
}

bool IsStderrOn()
{
    return TheLog().isStderrOn;
}

void ResetLog()
{
    Log& log = TheLog();
    const std::lock_guard delivery(log.deliveryMutex);
    const std::lock_guard lock(log.mutex);
    log.handlers.clear();
    log.queue.clear();
    log.isQueued = false;
    log.isWatched = false;
}

}

std::string dbDecode4Letters(uint32_t channel)
{
    std::string letters;
    for (int shift = 24; shift >= 0; shift -= 8)
    {
        const char letter = char(channel >> shift);
        if (letter != 0 || !letters.empty())
        {
            letters += letter;
        }
    }
    return letters;
}

void dbLineAux(std::string_view sourceFile, int line)
{
    Fault::FormatTo(tSourceLine.file, sizeof tSourceLine.file, "%s", sourceFile);
    tSourceLine.line = line;
}

void dbWarningHandlerAdd(uint32_t channel, dbMessageHandler handler, void* user)
{
    AddHandler({0, false, channel, handler, user});
}

void dbWarningHandlerRmv(uint32_t channel, dbMessageHandler handler, void* user)
{
    RemoveHandler({0, false, channel, handler, user});
}

void dbTraceHandlerAdd(dbMessageHandler handler, void* user)
{
    AddHandler({0, true, 0, handler, user});
}

void dbTraceHandlerRmv(dbMessageHandler handler, void* user)
{
    RemoveHandler({0, true, 0, handler, user});
}

void dbEnableQueuedMessages(bool enable)
{
    Log& log = TheLog();
    {
        const std::lock_guard lock(log.mutex);
        log.isQueued = enable;
        log.messageThread = ThisThread();
    }
    dbFlushQueuedMessages();
}

void dbFlushQueuedMessages()
{
    Log& log = TheLog();
    if (!log.isWatched || tIsInHandler)
    {
        return;
    }
    {
        const std::lock_guard lock(log.mutex);
        if (log.isQueued && log.messageThread != ThisThread())
        {
            return;
        }
    }
    const std::lock_guard lock(log.deliveryMutex);
    DeliverQueue(log);
}

void dbSinkAdd(dbSink sink, void* user)
{
    Log& log = TheLog();
    const std::lock_guard lock(log.sinkMutex);
    log.sinks.emplace_back(sink, user);
}

void dbSinkRmv(dbSink sink, void* user)
{
    Log& log = TheLog();
    const std::lock_guard lock(log.sinkMutex);
    std::erase(log.sinks, std::pair(sink, user));
}

void dbSetStderr(bool on)
{
    TheLog().isStderrOn = on;
}
