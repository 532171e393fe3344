#include <cstdio>
#include <filesystem>
#include <set>

#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/FilePath.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/MadeFiles.h"

namespace
{
/// What the layers trace while the command runs. It is shown only when the command fails: the build runs the
/// tool a hundred times, and an error must not drown.
class QuietLog
{
public:
    QuietLog()
    {
        dbSetStderr(false);
        dbSinkAdd(&Keep, this);
    }
    ~QuietLog() { dbSinkRmv(&Keep, this); }
    QuietLog(const QuietLog&) = delete;

    void Show() const { std::fputs(mText.c_str(), stderr); }

private:
    static void Keep(const dbRecord& record, void* self)
    {
        auto& log = *static_cast<QuietLog*>(self);
        log.mText.append(record.text) += '\n';
        if (record.kind == dbRecord::Fatal) // the program ends here
        {
            log.Show();
        }
        else if (record.kind != dbRecord::Trace && record.kind != dbRecord::PlainTrace &&
                 log.mShown.emplace(record.text).second) // files may be read again
        {
            std::fprintf(stderr, "%.*s\n", int(record.text.size()), record.text.data());
        }
    }

    std::string mText;
    std::set<std::string> mShown;
};

int ShowUsage()
{
    std::puts("usage: hvn_makedata FOLDER COMMAND [ARGUMENT...]\n\n"
              "Writes the demo game's binary files into the data folder, which has the hand-written ones "
              "already.\n");
    for (const Command& command : GetCommands())
    {
        std::printf("  %-10s %s\n", command.name, command.purpose);
    }
    return 2;
}

/// The steps of the build that do the same.
std::vector<std::string> GetSteps(const Command& command, Arguments arguments)
{
    const std::string step = command.step ? command.step : "";
    if (!step.ends_with('_'))
    {
        return {step};
    }
    std::vector<std::string> steps;
    for (const std::string& argument : arguments)
    {
        steps.push_back(step + argument.substr(argument.find_last_of("/\\") + 1));
    }
    return steps;
}

/// What is made by hand may come from a text that the build doesn't know: its step has to run again. When it
/// is the build that runs the tool, it marks the step as done afterwards.
void ForgetSteps(const std::vector<std::string>& steps)
{
    const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    std::error_code ignored;
    for (const std::string& step : steps)
    {
        std::filesystem::remove(folder / (step + ".stamp"), ignored);
    }
}

void StartLayers(const char* folder)
{
    constexpr int priority = 100; // above the data of the game that the mod would find in the working folder
    if (!FilePath::AddAlias("data", "data", priority, MadeFiles::OpenFolder(folder)))
    {
        throw std::runtime_error("there is no folder " + std::string(folder));
    }
    Localizer::Setup("english");
    sp::Device::InspectDevices({});
    if (!sp::Device::Setup(sp::Device::GetDeviceList().back(), "Data:Shaders", {}))
    {
        throw std::runtime_error(std::string(folder) + " is no data folder: it has no shaders");
    }
}
}

int main(int count, char** words)
{
    const std::span<const Command> commands = GetCommands();
    const auto command =
        std::ranges::find(commands, std::string_view(count > 2 ? words[2] : ""), &Command::name);
    if (command == commands.end())
    {
        return ShowUsage();
    }
    const QuietLog log;
    try
    {
        StartLayers(words[1]);
        const std::vector<std::string> arguments(words + 3, words + count);
        const std::vector<std::string> steps =
            MadeFiles::IsOwnFolder() ? GetSteps(*command, arguments) : std::vector<std::string>();
        ForgetSteps(steps);
        command->run(arguments);
        if (steps.size() == 1) // else the build does it, which repeats them one by one
        {
            MadeFiles::Record(steps.front());
        }
    }
    catch (const FaultyData& faults)
    {
        std::fprintf(stderr, "hvn_makedata: %s\n", faults.what());
        return 1;
    }
    catch (const std::exception& error)
    {
        log.Show();
        std::fprintf(stderr, "hvn_makedata: %s\n", error.what());
        return 1;
    }
    Inv::Shutdown();
    sp::Device::Shutdown();
    return 0;
}
