#pragma once

#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <unistd.h>

#include "kits/host/File.h"

/// The game as a process of its own, in a folder with its files and with a user who starts it for the first
/// time.
class ProgramRun
{
public:
    /// For the option "service": a test must not meet the one that may run on this machine.
    static constexpr char NoService[] = "127.0.0.1:1";

    ProgramRun() : mFolder(std::filesystem::temp_directory_path() / "halvornXXXXXX")
    {
        mkdtemp(mFolder.data());
        std::filesystem::create_directory(mFolder + "/Data");
        for (const auto& entry : std::filesystem::directory_iterator(GetProgramFolder() + "Data"))
        {
            std::filesystem::create_symlink(entry.path(),
                                            mFolder + "/Data/" + entry.path().filename().string());
        }
        std::filesystem::create_symlink(GetProgramFolder() + "OstraDownloader", mFolder + "/OstraDownloader");
        for (const char* file :
             {"OstraHVN.ini", "Locale.ini", "demo_skirmish.lua", "demo_start.lua", "demo_end.lua"})
        {
            std::filesystem::copy(GetProgramFolder() + file, mFolder + "/" + file);
        }
    }

    ~ProgramRun()
    {
        if (mProcess > 0)
        {
            End(SIGKILL);
        }
        std::filesystem::remove_all(mFolder);
    }

    /// The folder of the program that was built with the tests, which lie somewhere below it.
    static std::string GetProgramFolder()
    {
        std::filesystem::path folder = Plat::File::GetPathExe();
        while (!std::filesystem::exists(folder / "OstraHVN.ini") && folder.has_relative_path())
        {
            folder = folder.parent_path();
        }
        return folder / "";
    }

    std::string GetPath(const std::string& file) const { return mFolder + "/" + file; }
    std::string GetUserPath(const std::string& file) const { return mFolder + "/user/Halvorn/" + file; }
    bool HasUserFile(const std::string& file) const { return std::filesystem::exists(GetUserPath(file)); }

    void Start(const std::vector<std::string>& options)
    {
        const std::string program = GetProgramFolder() + "halvorn";
        std::vector<char*> arguments{const_cast<char*>(program.c_str()), const_cast<char*>("-service"),
                                     const_cast<char*>(NoService)};
        for (const std::string& option : options)
        {
            arguments.push_back(const_cast<char*>(option.c_str()));
        }
        arguments.push_back(nullptr);
        std::filesystem::remove(GetPath("output.txt")); // nobody must wait for a line of an earlier run
        mProcess = fork();
        if (mProcess == 0)
        {
            const int log = open(GetPath("output.txt").c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
            dup2(log, 1);
            dup2(log, 2);
            setenv("XDG_DATA_HOME", GetPath("user").c_str(), 1);
            if (chdir(mFolder.c_str()) == 0)
            {
                execv(program.c_str(), arguments.data());
            }
            _exit(127);
        }
    }

    /// False when the program ends without the line, or does not write it within four minutes: a busy machine
    /// and the sanitizers take their time.
    bool WaitFor(const std::string& text) const
    {
        for (int i = 0; i < 24'000; ++i)
        {
            const bool isRunning = IsRunning();
            if (GetOutput().find(text) != std::string::npos)
            {
                return true;
            }
            if (!isRunning)
            {
                return false;
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
        return false;
    }

    bool IsRunning() const
    {
        siginfo_t child = {};
        return waitid(P_PID, id_t(mProcess), &child, WEXITED | WNOHANG | WNOWAIT) == 0 && child.si_pid == 0;
    }

    std::string GetOutput() const { return Read(GetPath("output.txt")); }
    std::string ReadUserFile(const std::string& file) const { return Read(GetUserPath(file)); }

    void Signal(int signal) const { kill(mProcess, signal); }

    /// Sends the signal, if any, and gives the exit code; -signal when that ended the process.
    int End(int signal = 0)
    {
        if (signal)
        {
            Signal(signal);
        }
        int status = 0;
        waitpid(std::exchange(mProcess, 0), &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }

private:
    static std::string Read(const std::string& path)
    {
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::string mFolder;
    pid_t mProcess = 0;
};
