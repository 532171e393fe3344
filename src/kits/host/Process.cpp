#include "kits/host/Process.h"

#include "kits/fault/Utf.h"
#include "kits/host/Spawn.h"

#include <cerrno>

#include <sys/wait.h>
#include <unistd.h>

namespace Plat
{

Process::Process() = default;
Process::~Process() = default;

bool Process::Start(const std::u16string& program, const std::vector<std::u16string>& arguments)
{
    std::vector<std::string> words;
    for (const std::u16string& argument : arguments)
    {
        words.push_back(Fault::ToNarrow(argument));
    }
    const int pid = Spawn(FindProgram(Fault::ToNarrow(program)), words, "", false);
    if (!pid)
    {
        return false;
    }
    mPid = pid;
    mEnded = false;
    return true;
}

bool Process::WasStarted() const
{
    return mPid != 0;
}

bool Process::IsRunning()
{
    if (mPid && !mEnded)
    {
        mEnded = waitpid(mPid, nullptr, WNOHANG) != 0; // after this the number may belong to somebody else
    }
    return mPid && !mEnded;
}

uint32_t GetCurrentProcessId()
{
    return uint32_t(getpid());
}

}
