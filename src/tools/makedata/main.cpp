#include <cstdio>

#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "kits/phrase/Localizer.h"
#include "kits/vault/FilePath.h"
#include "tools/makedata/Commands.h"

namespace
{
int ShowUsage()
{
    std::puts("usage: hvn_makedata FOLDER COMMAND...\n\n"
              "Writes the demo game's binary files into the data folder, which has the hand-written ones "
              "already.\n");
    for (const Command& command : GetCommands())
    {
        std::printf("  %-10s %s\n", command.name, command.purpose);
    }
    std::puts("  all        every command in this order");
    return 2;
}

bool IsWanted(const Command& command, std::span<char*> words)
{
    return std::any_of(words.begin(), words.end(),
                       [&](const std::string_view word) { return word == command.name || word == "all"; });
}

void StartLayers(const char* folder)
{
    constexpr int priority = 100; // above the data of the game that the mod would find in the working folder
    if (!FilePath::AddAlias("data", "data", priority, FilePathHD::Create(folder, StreamReadWrite, false, false)))
    {
        throw std::runtime_error("there is no folder " + std::string(folder));
    }
    Localizer::Setup("english");
    sp::Device::InspectDevices({});
    if (!sp::Device::Setup(sp::Device::GetDeviceList().back(), "Data:Shaders", {}))
    {
        throw std::runtime_error("the shaders are missing");
    }
}
}

int main(int count, char** words)
{
    const std::span<char*> wanted(words + std::min(count, 2), size_t(std::max(count - 2, 0)));
    const std::span<const Command> commands = GetCommands();
    if (std::none_of(commands.begin(), commands.end(), [&](const Command& c) { return IsWanted(c, wanted); }))
    {
        return ShowUsage();
    }
    try
    {
        StartLayers(words[1]);
        for (const Command& command : commands)
        {
            if (IsWanted(command, wanted))
            {
                command.run();
            }
        }
    }
    catch (const std::exception& error)
    {
        std::fprintf(stderr, "hvn_makedata: %s\n", error.what());
        return 1;
    }
    Inv::Shutdown();
    sp::Device::Shutdown();
    return 0;
}
