#include "kits/fault/Crash.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <csetjmp>
#include <csignal>
#include <cstring>
#include <exception>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <utility>
#include <vector>

#include <execinfo.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "kits/fault/Log.h"

namespace
{

constexpr int ExitStatus = 246;       // -10 as an exit status
constexpr unsigned ReportSeconds = 5; // a report that takes longer hangs on a lock of the crashed code
constexpr int CrashSignals[] = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};
constexpr size_t SignalStackSize = 128 * 1024;

struct Callback
{
    int handle;
    float priority;
    std::function<std::string()> function;
};

/// What a report needs. Plain arrays where a signal handler reads them.
struct Settings
{
    char folder[1024] = "crash";
    char application[128] = "";
    char version[128] = "";
    std::atomic<bool> isDisabled = false;
    std::atomic<dbFatalHandler> fatalHandler = nullptr;
    std::atomic<void (*)(std::string_view)> presenter = nullptr;

    std::mutex mutex;
    std::map<int, std::string> files;
    std::vector<Callback> callbacks; // sorted by priority
    int nextHandle = 1;
};

/// Never destroyed: fatal errors may come from destructors of static objects.
Settings& TheSettings()
{
    static Settings& settings = *new Settings;
    return settings;
}

/// One report on disk. Everything but Finish is made of system calls and stack memory, so that a signal
/// handler may use it.
class Report
{
public:
    bool Open()
    {
        if (TheSettings().isDisabled)
        {
            return false;
        }
        const auto now = std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now());
        const auto day = std::chrono::floor<std::chrono::days>(now);
        const std::chrono::year_month_day date(day);
        const std::chrono::hh_mm_ss time(now - day);
        MakeParents(TheSettings().folder);
        for (int attempt = 1; attempt < 100; ++attempt)
        {
            char number[8] = "";
            if (attempt > 1)
            {
                Fault::FormatTo(number, sizeof number, "-%d", attempt);
            }
            Fault::FormatTo(mFolder, sizeof mFolder, "%s/%04d%02u%02u-%02d%02d%02d-%d%s",
                            TheSettings().folder, int(date.year()), unsigned(date.month()),
                            unsigned(date.day()), int(time.hours().count()), int(time.minutes().count()),
                            int(time.seconds().count()), getpid(), number);
            if (mkdir(mFolder, 0700) == 0)
            {
                char path[sizeof mFolder + 16];
                Fault::FormatTo(path, sizeof path, "%s/report.txt", mFolder);
                mFile = open(path, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
                return mFile >= 0;
            }
            if (errno != EEXIST)
            {
                return false;
            }
        }
        return false;
    }

    bool IsOpen() const { return mFile >= 0; }

    void Write(std::string_view text)
    {
        while (!text.empty())
        {
            const ssize_t written = write(mFile, text.data(), text.size());
            if (written <= 0)
            {
                return;
            }
            text.remove_prefix(written);
        }
    }

    void WriteHead(std::string_view reason)
    {
        for (std::string_view part : {std::string_view(TheSettings().application), std::string_view(" "),
                                      std::string_view(TheSettings().version), std::string_view("\n\n"),
                                      reason, std::string_view("\n\nCall stack\n")})
        {
            Write(part);
        }
        void* frames[64];
        backtrace_symbols_fd(frames, backtrace(frames, std::size(frames)), mFile);
    }

    /// Adds what needs ordinary code, the riskiest last, and closes the report.
    void Finish();

private:
    static void MakeParents(const char* folder)
    {
        char path[1024];
        for (size_t i = 0; i < sizeof path - 1; ++i)
        {
            path[i] = folder[i];
            path[i + 1] = 0;
            if (i > 0 && (folder[i + 1] == '/' || folder[i + 1] == 0))
            {
                mkdir(path, 0700);
            }
            if (folder[i] == 0)
            {
                return;
            }
        }
    }

    int mFile = -1;
    char mFolder[1100] = "";
};

/// The thread that is reporting how the program ended; 0 for none.
std::atomic<pid_t> gReporter = 0;

/// Other threads that fail meanwhile wait here for the end of the process. False: this thread has come back
/// to it, so the report itself failed. Made of system calls only.
bool BecomeReporter()
{
    pid_t nobody = 0;
    if (gReporter.compare_exchange_strong(nobody, gettid()))
    {
        return true;
    }
    while (nobody != gettid())
    {
        pause();
    }
    return false;
}

/// A place to which a crash on this thread jumps back.
struct Guard
{
    sigjmp_buf jump;
    Guard* outer = nullptr;
    Report report; // what the signal handler has begun
    bool wantsReport = true;
};

thread_local Guard* tGuard = nullptr;

void EndProcess(int)
{
    _exit(ExitStatus);
}

void LimitTime()
{
    struct sigaction action = {};
    action.sa_handler = EndProcess;
    sigaction(SIGALRM, &action, nullptr);
    alarm(ReportSeconds);
}

void StopLimit()
{
    alarm(0);
}

const char* SignalName(int signal)
{
    switch (signal)
    {
    case SIGSEGV:
        return "SIGSEGV";
    case SIGBUS:
        return "SIGBUS";
    case SIGFPE:
        return "SIGFPE";
    case SIGILL:
        return "SIGILL";
    default:
        return "SIGABRT";
    }
}

void OnCrash(int signal, siginfo_t* info, void*)
{
    Guard* const guard = tGuard;
    Report plain;
    Report& report = guard ? guard->report : plain;
    if (!guard || guard->wantsReport)
    {
        BecomeReporter();
        LimitTime();
        char reason[128];
        Fault::FormatTo(reason, sizeof reason, "%s at address %p%s", SignalName(signal), info->si_addr,
                        guard ? "" : " on a thread without a guard");
        if (report.Open())
        {
            report.WriteHead(reason);
        }
    }
    if (!guard)
    {
        _exit(ExitStatus);
    }
    siglongjmp(guard->jump, 1);
}

/// Catches the crash signals as long as any guard stands.
class SignalScope
{
public:
    SignalScope()
    {
        const std::lock_guard lock(sMutex);
        if (sCount++ == 0)
        {
            void* frame = nullptr;
            backtrace(&frame, 1); // loads its library now, not inside a signal handler
            struct sigaction action = {};
            action.sa_sigaction = OnCrash;
            action.sa_flags = SA_SIGINFO | SA_ONSTACK;
            for (size_t i = 0; i < std::size(CrashSignals); ++i)
            {
                sigaction(CrashSignals[i], &action, &sOld[i]);
            }
        }
    }

    ~SignalScope()
    {
        const std::lock_guard lock(sMutex);
        if (--sCount == 0)
        {
            for (size_t i = 0; i < std::size(CrashSignals); ++i)
            {
                sigaction(CrashSignals[i], &sOld[i], nullptr);
            }
        }
    }

private:
    static inline std::mutex sMutex;
    static inline int sCount = 0;
    static inline struct sigaction sOld[std::size(CrashSignals)];
};

/// Lets this thread's signal handlers run when its own stack is used up.
class SignalStack
{
public:
    SignalStack()
    {
        stack_t current = {};
        sigaltstack(nullptr, &current);
        if (current.ss_flags & SS_DISABLE)
        {
            mMemory = std::make_unique<char[]>(SignalStackSize);
            stack_t own = {};
            own.ss_sp = mMemory.get();
            own.ss_size = SignalStackSize;
            sigaltstack(&own, nullptr);
        }
    }

    ~SignalStack()
    {
        if (mMemory)
        {
            stack_t none = {};
            none.ss_flags = SS_DISABLE;
            sigaltstack(&none, nullptr);
        }
    }

private:
    std::unique_ptr<char[]> mMemory;
};

/// False when the function crashed.
bool RunGuarded(Guard& guard, void (*function)(void*), void* argument)
{
    const SignalStack stack;
    const SignalScope signals;
    guard.outer = tGuard;
    if (sigsetjmp(guard.jump, 1) != 0)
    {
        tGuard = guard.outer;
        return false;
    }
    tGuard = &guard;
    try
    {
        function(argument);
    }
    catch (...)
    {
        tGuard = guard.outer;
        throw;
    }
    tGuard = guard.outer;
    return true;
}

struct CallbackCall
{
    const Callback* callback;
    std::string text;
};

void Report::Finish()
{
    Write("\nLast messages\n");
    Write(Fault::RecentMessages());

    Settings& settings = TheSettings();
    std::map<int, std::string> files;
    std::vector<Callback> callbacks;
    {
        const std::lock_guard lock(settings.mutex);
        files = settings.files;
        callbacks = settings.callbacks;
    }
    for (const auto& [handle, path] : files)
    {
        std::error_code error;
        std::filesystem::path target =
            std::filesystem::path(mFolder) / std::filesystem::path(path).filename();
        if (std::filesystem::exists(target, error))
        {
            target += Fault::Format(".%d", handle);
        }
        std::filesystem::copy_file(path, target, error);
    }
    for (const Callback& callback : callbacks)
    {
        CallbackCall call{&callback, {}};
        Guard guard;
        guard.wantsReport = false;
        bool isDone = false;
        try
        {
            isDone = RunGuarded(
                guard,
                [](void* user) {
                    auto& c = *static_cast<CallbackCall*>(user);
                    c.text = c.callback->function();
                },
                &call);
        }
        catch (...)
        {}
        Write("\n");
        Write(isDone ? call.text : "(this part of the report failed)");
        Write("\n");
    }
    close(std::exchange(mFile, -1));
}

bool WriteReport(std::string_view reason)
{
    Report report;
    if (!report.Open())
    {
        return false;
    }
    report.WriteHead(reason);
    report.Finish();
    return true;
}

}

namespace Fault
{

void VFatal(std::string_view sourceFile, int line, std::string_view format, Args args)
{
    const std::string text = VFormat(format, args);
    std::string file(sourceFile);
    if (file.empty())
    {
        file = TakeSourceLine(line);
    }
    const std::string message =
        file.empty() ? Format("FATAL: %s", text) : Format("FATAL: %s (%s:%d)", text, file, line);
    Post(dbRecord::Fatal, 0, message);
    if (const dbFatalHandler handler = TheSettings().fatalHandler)
    {
        handler(dbFatalError(file, line, text));
    }

    if (!BecomeReporter())
    {
        _exit(ExitStatus);
    }
    LimitTime();
    WriteReport(message);
    StopLimit();
    if (const auto presenter = TheSettings().presenter.load())
    {
        presenter(text);
    }
    _exit(ExitStatus);
}

void ResetCrash()
{
    Settings& settings = TheSettings();
    settings.isDisabled = false;
    settings.fatalHandler = nullptr;
    settings.presenter = nullptr;
    const std::lock_guard lock(settings.mutex);
    settings.files.clear();
    settings.callbacks.clear();
}

}

bool dbCrash::CallFunctionSafe(void (*function)(void*), void* argument)
{
    Guard guard;
    std::string reason;
    try
    {
        if (RunGuarded(guard, function, argument))
        {
            return true;
        }
        if (guard.report.IsOpen())
        {
            guard.report.Finish();
        }
        StopLimit();
        gReporter = 0;
        return false;
    }
    catch (const std::exception& error)
    {
        reason = Fault::Format("Uncaught exception: %s", error.what());
    }
    catch (...)
    {
        reason = "Uncaught exception";
    }
    Fault::Post(dbRecord::Error, 0, reason);
    LimitTime();
    WriteReport(reason);
    StopLimit();
    return false;
}

MiniDmpSender::MiniDmpSender(std::string_view, std::string_view application, std::string_view version,
                             const char*, uint32_t)
    : mApplication(application), mVersion(version)
{}

void dbSetSender(MiniDmpSender* sender)
{
    if (sender)
    {
        Fault::FormatTo(TheSettings().application, sizeof Settings::application, "%s",
                        sender->GetApplication());
        dbCrashSetVersion(sender->GetVersion());
    }
}

void dbCrashSetVersion(std::string_view version)
{
    Fault::FormatTo(TheSettings().version, sizeof Settings::version, "%s", version);
}

int dbCrashAddCrashFile(std::string_view realPath, bool)
{
    Settings& settings = TheSettings();
    const std::lock_guard lock(settings.mutex);
    settings.files.emplace(settings.nextHandle, realPath);
    return settings.nextHandle++;
}

void dbCrashRemoveCrashFile(int handle)
{
    const std::lock_guard lock(TheSettings().mutex);
    TheSettings().files.erase(handle);
}

int dbCrashCallbackAdd(float priority, std::function<std::string()> callback)
{
    Settings& settings = TheSettings();
    const std::lock_guard lock(settings.mutex);
    const auto place = std::find_if(settings.callbacks.begin(), settings.callbacks.end(),
                                    [&](const Callback& other) { return other.priority > priority; });
    settings.callbacks.insert(place, {settings.nextHandle, priority, std::move(callback)});
    return settings.nextHandle++;
}

void dbCrashCallbackRmv(int handle)
{
    const std::lock_guard lock(TheSettings().mutex);
    std::erase_if(TheSettings().callbacks,
                  [&](const Callback& callback) { return callback.handle == handle; });
}

bool dbCrashRunBugReport(std::string_view title)
{
    Fault::Post(dbRecord::Error, 0, title);
    return WriteReport(title);
}

void dbCrashDisable()
{
    TheSettings().isDisabled = true;
}

void dbCrashSetFolder(std::string_view folder)
{
    Fault::FormatTo(TheSettings().folder, sizeof Settings::folder, "%s", folder);
}

dbFatalError::dbFatalError(std::string file, int line, std::string text)
    : std::runtime_error(text), file(std::move(file)), line(line)
{}

dbFatalHandler dbSetFatalHandler(dbFatalHandler handler)
{
    return TheSettings().fatalHandler.exchange(handler);
}

void dbSetFatalPresenter(void (*presenter)(std::string_view text))
{
    TheSettings().presenter = presenter;
}
