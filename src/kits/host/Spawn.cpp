#include "kits/host/Spawn.h"

#include "kits/host/File.h"

#include <cerrno>
#include <csignal>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace Plat
{

std::string FindProgram(const std::string& name)
{
    return File::ResolvePath(name.find_first_of("/\\") == name.npos ? File::GetPathExe() + name : name);
}

[[noreturn]] static void ReportFailure(int failures)
{
    const int error = errno;
    [[maybe_unused]] const ssize_t written = write(failures, &error, sizeof error);
    _exit(127);
}

/// Runs in the child: nothing here may allocate or lock.
[[noreturn]] static void Become(const char* program, char* const* arguments, const char* folder, int failures)
{
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    signal(SIGPIPE, SIG_DFL);

    if (!*folder || chdir(folder) == 0)
    {
        execv(program, arguments);
    }
    ReportFailure(failures);
}

int Spawn(const std::string& program, const std::vector<std::string>& arguments, const std::string& folder,
          bool detached)
{
    std::vector<char*> words{const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments)
    {
        words.push_back(const_cast<char*>(argument.c_str()));
    }
    words.push_back(nullptr);

    // Closes by itself when the new program starts; a number in it says that it didn't.
    int failures[2];
    if (pipe2(failures, O_CLOEXEC) != 0)
    {
        return 0;
    }

    const pid_t child = fork();
    if (child == 0)
    {
        if (detached)
        {
            setsid();
            const pid_t grandchild = fork();
            if (grandchild > 0)
            {
                _exit(0);
            }
            if (grandchild < 0)
            {
                ReportFailure(failures[1]);
            }
        }
        Become(program.c_str(), words.data(), folder.c_str(), failures[1]);
    }

    close(failures[1]);
    int error = 0;
    bool failed = child < 0;
    if (!failed)
    {
        ssize_t got;
        do
        {
            got = read(failures[0], &error, sizeof error);
        } while (got < 0 && errno == EINTR);
        failed = got > 0;
        if (failed || detached)
        {
            while (waitpid(child, nullptr, 0) < 0 && errno == EINTR)
            {
            }
        }
    }
    close(failures[0]);
    return failed ? 0 : child;
}

}
