#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <charconv>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>

#include "tools/service/Service.h"
#include "tools/service/Upkeep.h"

namespace
{
constexpr char Usage[] = "Usage: ostraservice [--data FOLDER] [--port 30260] [--bind 127.0.0.1]\n"
                         "       ostraservice [--data FOLDER] --backup NEW_FILE\n"
                         "       ostraservice [--data FOLDER] --remove ACCOUNT\n"
                         "       ostraservice [--data FOLDER] --unlock ACCOUNT\n";

volatile std::sig_atomic_t isStopping = 0;

struct Arguments
{
    Ostra::Service::Settings settings{"ostraservice-data"};
    std::string task, object; // of the operator, instead of serving
};

bool Read(int count, char** words, Arguments& arguments)
{
    for (int i = 1; i + 1 < count; i += 2)
    {
        const std::string_view name = words[i], value = words[i + 1];
        if (name == "--data")
        {
            arguments.settings.folder = value;
        }
        else if (name == "--bind")
        {
            arguments.settings.address = value;
        }
        else if (name == "--backup" || name == "--remove" || name == "--unlock")
        {
            arguments.task = name, arguments.object = value;
        }
        else if (name != "--port" || std::from_chars(value.begin(), value.end(), arguments.settings.port) !=
                                         std::from_chars_result{value.end(), {}})
        {
            return false;
        }
    }
    return count % 2 == 1;
}

/// The usual soft limit of 1024 would be the limit of players.
void AllowManySockets()
{
    rlimit limit{};
    getrlimit(RLIMIT_NOFILE, &limit);
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
}

/// The variable alone says little: programs inherit it from the service that has started their terminal.
bool IsJournal(int output)
{
    struct stat facts
    {};
    const char* journal = std::getenv("JOURNAL_STREAM");
    return journal && fstat(output, &facts) == 0 &&
           journal == std::to_string(facts.st_dev) + ":" + std::to_string(facts.st_ino);
}

/// With the time, unless the system's journal adds it.
void WriteLine(const dbRecord& record, void*)
{
    static const bool hasJournal = IsJournal(STDOUT_FILENO);
    const std::time_t seconds = std::time_t(record.microseconds / 1'000'000);
    char time[32] = "";
    if (!hasJournal)
    {
        std::strftime(time, sizeof time, "%F %T ", std::localtime(&seconds));
    }
    std::printf("%s%.*s\n", time, int(record.text.size()), record.text.data());
    std::fflush(stdout);
}

void DoTask(const Arguments& arguments)
{
    const std::filesystem::path& folder = arguments.settings.folder;
    if (arguments.task == "--backup")
    {
        Ostra::Upkeep::BackUp(folder, arguments.object);
    }
    else if (arguments.task == "--remove")
    {
        Ostra::Upkeep::RemoveAccount(folder, arguments.object);
    }
    else
    {
        Ostra::Upkeep::Unlock(folder, arguments.object);
    }
}

void Serve(Ostra::Service::Settings settings)
{
    AllowManySockets();
    for (const int signal : {SIGINT, SIGTERM})
    {
        std::signal(signal, [](int) { isStopping = 1; });
    }
    dbSetStderr(false);
    dbSinkAdd(&WriteLine);

    settings.address = Ostra::FindAddress(settings.address);
    Ostra::Service service(settings);
    dbTimeStampedTracefAux("Serving on %s:%u, patches on port %u, from %s", settings.address,
                           service.GetPort(), service.GetPatchPort(), settings.folder.string());
    if (!settings.address.starts_with("127."))
    {
        dbTimeStampedTracefAux(
            "Nothing is encrypted: whoever can listen on this network can take over accounts");
    }
    while (!isStopping)
    {
        service.Run(1000);
    }
    dbTimeStampedTracefAux("Stopped");
}
}

int main(int count, char** words)
{
    Arguments arguments;
    if (!Read(count, words, arguments))
    {
        std::fputs(Usage, stderr);
        return 2;
    }
    umask(077); // addresses and hashes are nobody else's business
    try
    {
        if (arguments.task.empty())
        {
            Serve(arguments.settings);
        }
        else
        {
            DoTask(arguments);
        }
    }
    catch (const std::runtime_error& error)
    {
        std::fprintf(stderr, "ostraservice: %s\n", error.what());
        return 1;
    }
    return 0;
}
