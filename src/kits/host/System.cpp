#include "kits/host/System.h"

#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/host/File.h"
#include "kits/host/Spawn.h"
#include "kits/host/TestHost.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <vector>

#include <SDL.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <unistd.h>

namespace Plat
{

namespace
{
std::string& Opener()
{
    static std::string opener = "/usr/bin/xdg-open";
    return opener;
}

std::string& OwnClipboard()
{
    static std::string text;
    return text;
}

bool StartsWith(std::string_view text, std::string_view start)
{
    return Crt::StrICmp(text.substr(0, start.size()), start) == 0;
}

std::vector<std::string> SplitParameters(std::string_view text)
{
    std::vector<std::string> words;
    bool quoted = false, inWord = false;
    for (const char c : text)
    {
        if (!quoted && (c == ' ' || c == '\t'))
        {
            inWord = false;
            continue;
        }
        if (!inWord)
        {
            words.emplace_back();
        }
        inWord = true;
        if (c == '"')
        {
            quoted = !quoted;
        }
        else
        {
            words.back() += c;
        }
    }
    return words;
}
}

void SetOpenerForTest(const char* program)
{
    Opener() = program;
}

namespace System
{

std::string GetClipboardText()
{
    if (!SDL_WasInit(SDL_INIT_VIDEO))
    {
        return OwnClipboard();
    }
    char* text = SDL_GetClipboardText();
    std::string result = text ? text : "";
    SDL_free(text);
    return result;
}

void SetClipboardText(std::string_view text)
{
    OwnClipboard() = text;
    if (SDL_WasInit(SDL_INIT_VIDEO))
    {
        SDL_SetClipboardText(OwnClipboard().c_str());
    }
}

bool Execute(const std::string& address)
{
    const std::string full = StartsWith(address, "www.") ? "https://" + address : address;
    const bool clean =
        std::none_of(full.begin(), full.end(), [](unsigned char c) { return c < 32 || c == 127; });
    if (!clean || !(StartsWith(full, "http://") || StartsWith(full, "https://")))
    {
        dbTimeStampedTracefAux("SYSTEM -- refused to open an address that is no web page");
        return false;
    }
    return Spawn(Opener(), {full}, "", true) != 0;
}

bool Execute(const std::string& program, const std::string& parameters, const std::string& folder)
{
    const std::string path = FindProgram(program);
    return Spawn(path, SplitParameters(parameters), File::ResolvePath(folder), true) != 0;
}

bool AcquireInstanceLock(const char* name)
{
    static std::map<std::string, int> held;
    if (held.count(name))
    {
        return true;
    }

    std::string file = "halvorn-" + std::to_string(getuid()) + "-";
    for (const char* c = name; *c; ++c)
    {
        file += Crt::IsWAlnum(static_cast<unsigned char>(*c)) ? *c : '_';
    }
    file += ".lock";

    const char* runtime = std::getenv("XDG_RUNTIME_DIR");
    int lock = -1;
    for (const char* folder : {runtime, "/tmp"})
    {
        if (lock < 0 && folder && *folder)
        {
            lock = open((std::string(folder) + "/" + file).c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC,
                        0600);
        }
    }
    if (lock < 0)
    {
        return true;
    }
    if (flock(lock, LOCK_EX | LOCK_NB) != 0)
    {
        const bool taken = errno == EWOULDBLOCK;
        close(lock);
        return !taken;
    }
    held[name] = lock; // never closed: the lock ends with the process
    return true;
}

void* CommitMemory(size_t bytes)
{
    void* memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return memory == MAP_FAILED ? nullptr : memory;
}

void ReleaseMemory(void* memory, size_t bytes)
{
    if (memory)
    {
        munmap(memory, bytes);
    }
}

void ExitNow(int code)
{
    _exit(code); // the log is written line by line and needs no flush
}

}
}
