#include <sys/resource.h>

#include <charconv>
#include <csignal>
#include <cstdio>

#include "tools/service/Service.h"

namespace
{
volatile std::sig_atomic_t isStopping = 0;

bool ReadArguments(int count, char** arguments, Ostra::Service::Settings& settings)
{
    for (int i = 1; i + 1 < count; i += 2)
    {
        const std::string_view name = arguments[i], value = arguments[i + 1];
        if (name == "--data")
            settings.folder = value;
        else if (name == "--bind")
            settings.address = value;
        else if (name != "--port" || std::from_chars(value.begin(), value.end(), settings.port) !=
                                         std::from_chars_result{value.end(), {}})
            return false;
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
}

int main(int count, char** arguments)
{
    Ostra::Service::Settings settings{"ostraservice-data"};
    if (!ReadArguments(count, arguments, settings))
    {
        std::fputs("Usage: ostraservice [--port 30260] [--data FOLDER] [--bind 127.0.0.1]\n", stderr);
        return 2;
    }
    AllowManySockets();
    for (const int signal : {SIGINT, SIGTERM})
        std::signal(signal, [](int) { isStopping = 1; });

    try
    {
        Ostra::Service service(settings);
        std::printf("Serving on %s:%u, patches on port %u, from %s\n", settings.address.c_str(),
                    service.GetPort(), service.GetPatchPort(), settings.folder.c_str());
        if (!settings.address.starts_with("127."))
            std::puts("Nothing is encrypted: whoever can listen on this network can take over accounts.");
        std::fflush(stdout);
        while (!isStopping)
            service.Run(1000);
    }
    catch (const std::runtime_error& error)
    {
        std::fprintf(stderr, "ostraservice: %s\n", error.what());
        return 1;
    }
    return 0;
}
