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
    std::puts("usage: hvn_makedata FOLDER COMMAND [ARGUMENT...]\n\n"
              "Writes the demo game's binary files into the data folder, which has the hand-written ones "
              "already.\n");
    for (const Command& command : GetCommands())
    {
        std::printf("  %-10s %s\n", command.name, command.purpose);
    }
    return 2;
}

void StartLayers(const char* folder)
{
    constexpr int priority = 100; // above the data of the game that the mod would find in the working folder
    if (!FilePath::AddAlias("data", "data", priority,
                            FilePathHD::Create(folder, StreamReadWrite, false, false)))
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
    try
    {
        StartLayers(words[1]);
        command->run(std::vector<std::string>(words + 3, words + count));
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
