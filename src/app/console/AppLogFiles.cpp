#include "app/console/AppLogFiles.h"

#include <algorithm>

#include "app/console/Console.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"

namespace
{
enum File : size_t
{
    Design,
    Art,
    Physics,
    MissionScripts,
    ComputerPlayers,
    Sound,
    Cinematics,
    Texts,
    Loading,
    CommandsDone,
    CommandsIssued,
    Actions,
    Trace
};

struct FileText
{
    const char* name;
    const char* firstLine;
};

constexpr FileText fileTexts[] = {
    {"DesignMessages", "-- Log file for all warning messages related to the Attribute Editor files --"},
    {"ArtMessages", "-- Log file for all warning messages related to the Art files --"},
    {"PhysicsMessages", "-- Log file for all warning messages related to the Physics files --"},
    {"VeskLog", "-- Log file for all error messages related to the Vesk --"},
    {"AILog", "-- Log file for all error messages related to the AI --"},
    {"SoundMessages", "-- Log file for all warning messages related to the Sound files --"},
    {"NISMessages", "-- Log file for all warning messages related to the NIS's --"},
    {"Localizer", "-- Log file for all warning messages related to the localized text --"},
    {"LoadLogging", "-- Log file for all warning messages related to chunky load logging  --"},
    {"PWCLog", "-- Log file for all world command processed by the worldcommandmanager  --"},
    {"IWCLog", "-- Log file for all world commands issued  --"},
    {"PWDBLog", "-- Log file for action construction  --"},
    {"Warnings", "-- Log file for all dbTracef messages --"},
};

struct Channel
{
    uint32_t id;
    File file;
};

constexpr Channel channels[] = {
    {dbChannel("PBGM"), Design},
    {dbChannel("GDAT"), Design},
    {dbChannel("SMOD"), Design},
    {dbChannel("SMXP"), Design},
    {dbChannel("SSAI"), Design},
    {dbChannel("BNCF"), Design},
    {dbChannel("ART"), Art},
    {dbChannel("ANIM"), Art},
    {dbChannel("INV"), Art},
    {dbChannel("FONT"), Art},
    {dbChannel("UILE"), Art},
    {dbChannel("PHYW"), Physics},
    {dbChannel("VESK"), MissionScripts},
    {dbChannel("AI"), ComputerPlayers},
    {dbChannel("SND"), Sound},
    {dbChannel("EBPW"), Design},
    {dbChannel("EBPE"), Design},
    {dbChannel("NIS"), Cinematics},
    {dbChannel("LOC"), Texts},
    {dbChannel("CHNK"), Loading},
    {dbChannel("PWCM"), CommandsDone},
    {dbChannel("IWCM"), CommandsIssued},
    {dbChannel("PWDB"), Actions},
};

constexpr uint32_t echoedChannels[] = {dbChannel("VESK"), dbChannel("AI")};

std::unique_ptr<AppLogFiles>& TheLogs()
{
    static std::unique_ptr<AppLogFiles> logs;
    return logs;
}
}

void AppLogFiles::Create(bool isDeveloper)
{
    TheLogs() = std::make_unique<AppLogFiles>(isDeveloper);
}

void AppLogFiles::Destroy()
{
    TheLogs().reset();
}

AppLogFiles* AppLogFiles::Get()
{
    return TheLogs().get();
}

AppLogFiles::AppLogFiles(bool isDeveloper) : mIsDeveloper(isDeveloper)
{
    if (mIsDeveloper)
    {
        for (const Channel& channel : channels)
        {
            dbWarningHandlerAdd(channel.id, OnWarning, this);
        }
        dbTraceHandlerAdd(OnTrace, this);
    }
    for (uint32_t channel : echoedChannels)
    {
        dbWarningHandlerAdd(channel, EchoToConsole);
    }
}

AppLogFiles::~AppLogFiles()
{
    for (uint32_t channel : echoedChannels)
    {
        dbWarningHandlerRmv(channel, EchoToConsole);
    }
    if (mIsDeveloper)
    {
        for (const Channel& channel : channels)
        {
            dbWarningHandlerRmv(channel.id, OnWarning, this);
        }
        dbTraceHandlerRmv(OnTrace, this);
    }
}

const std::string& AppLogFiles::GetDesignMessage(int index) const
{
    static const std::string none;
    return index >= 0 && index < GetDesignMessageCount() ? mDesignMessages[size_t(index)] : none;
}

void AppLogFiles::OnWarning(Lines lines, uint32_t channel, void* user)
{
    auto& logs = *static_cast<AppLogFiles*>(user);
    const File file = std::find_if(std::begin(channels), std::end(channels), [&](const Channel& known) {
                          return known.id == channel;
                      })->file;
    if (file == Physics)
    {
        logs.mPhysicsWarnings += int(lines.size());
    }
    else if (file == Art)
    {
        logs.mArtWarnings += int(lines.size());
    }
    else if (file == Design)
    {
        const size_t room = MaxDesignMessages - logs.mDesignMessages.size();
        const Lines kept = lines.first(std::min(room, lines.size()));
        logs.mDesignMessages.insert(logs.mDesignMessages.end(), kept.begin(), kept.end());
    }
    logs.Write(file, lines);
}

void AppLogFiles::OnTrace(Lines lines, uint32_t, void* user)
{
    static_cast<AppLogFiles*>(user)->Write(Trace, lines);
}

void AppLogFiles::EchoToConsole(Lines lines, uint32_t channel, void*)
{
    if (Console* console = Console::Get())
    {
        for (const std::string& line : lines)
        {
            console->Print(Fault::Format("%s -- %s", dbDecode4Letters(channel), line));
        }
    }
}

void AppLogFiles::Write(size_t file, Lines lines)
{
    if (!mFiles[file].IsOpen() && !Open(file))
    {
        return;
    }
    for (const std::string& line : lines)
    {
        mFiles[file].puts(line);
    }
}

bool AppLogFiles::Open(size_t file)
{
    LogFile& log = mFiles[file];
    if (file == Design && !mDesignLogName)
    {
        mDesignLogName = Plat::Options::Get("designlog");
    }
    const bool isOpen = file == Design && !mDesignLogName->empty() ? log.CreateWithName(*mDesignLogName)
                                                                   : log.Create(fileTexts[file].name, ".txt");
    if (isOpen)
    {
        log.puts(fileTexts[file].firstLine);
    }
    return isOpen;
}
