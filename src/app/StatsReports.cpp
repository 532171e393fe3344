#include "app/StatsReports.h"

#include <optional>

#include "app/AppNetwork.h"
#include "app/GameApp.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/BuildInfo.h"
#include "app/config/GraphicsSettings.h"
#include "kits/calc/Hash.h"
#include "kits/calc/Text.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/fault/Rand.h"
#include "kits/host/Crt.h"
#include "kits/host/File.h"
#include "kits/host/Options.h"
#include "kits/host/System.h"
#include "kits/pack/ModInterface.h"
#include "kits/pack/SetupInterface.h"
#include "kits/pack/SmallInterfaces.h"
#include "kits/vault/FilePath.h"
#include "kits/world/World.h"
#include "match/campaign/CampaignManager.h"
#include "net/features/MatchInterface.h"
#include "net/features/StatsInterface.h"

namespace
{
// What the policy asks for or leaves out.
enum Policy : uint32_t
{
    FillMatch = 0x100,
    FillComputer = 0x200,
    SkipNoGame = 0x10000,
    OnlyAutomatch = 0x20000,
    SkipSkirmish = 0x40000,
    SkipCampaign = 0x80000,
    SkipRanked = 0x100000,
    SkipTeams = 0x200000,
    SkipOperations = 0x400000
};

constexpr uint32_t reportVersion = 2;
constexpr uint32_t applicationVersion = 600;

/// One table of a report; its columns are made before its row.
class Table
{
public:
    Table(Net::StatsInterface& stats, int32_t parent, const char* name)
        : mStats(stats), mId(stats.AddTable(parent, name))
    {}

    using Type = Net::StatsInterface::ColumnType;

    void AddColumns(Type type, std::initializer_list<const char*> names)
    {
        for (const char* name : names)
        {
            mColumns.emplace_back(name, mStats.AddColumn(mId, name, type));
        }
    }

    void Set(std::string_view name, int64_t value) { mStats.SetInt(Find(name), int32_t(value)); }
    void Set64(std::string_view name, uint64_t value) { mStats.SetUnsignedInt64(Find(name), value); }
    void SetText(std::string_view name, std::string_view value) { mStats.SetString(Find(name), value); }

    int32_t GetId() const { return mId; }

private:
    int32_t Find(std::string_view name) const
    {
        const auto found = std::find_if(mColumns.begin(), mColumns.end(),
                                        [&](const auto& column) { return column.first == name; });
        return found == mColumns.end() ? -1 : found->second;
    }

    Net::StatsInterface& mStats;
    int32_t mId;
    std::vector<std::pair<std::string_view, int32_t>> mColumns;
};

uint64_t GetMatchId(const GameInfo& info)
{
    return uint64_t(info.statsMatchIdHigh) << 32 | info.statsMatchIdLow;
}

void AddMatchColumns(Table& match)
{
    using Stats = Net::StatsInterface;
    match.AddColumns(Stats::UnsignedInt64, {"OnlineID"});
    match.AddColumns(Stats::String, {"GUID", "ScenarioName"});
    match.AddColumns(Stats::Int, {"MatchType_id", "StartType_id", "PlayerCountHuman", "PlayerCount"});
    match.AddColumns(Stats::UnsignedInt64, {"LocalPlayerOnlineID"});
    match.AddColumns(Stats::Int, {"StatsLevelInt", "AvailableCampaigns", "GameLanguage", "SkinsEnabled"});
}

void AddComputerColumns(Table& computer)
{
    using Stats = Net::StatsInterface;
    computer.AddColumns(Stats::Int, {"ProcessorArchitecture", "ProcessorLevel", "ProcessorRevision",
                                     "LogicalProcessorCount", "ProcessorSpeed", "PhysicalMemory",
                                     "AvailableMemory", "VirtualMemory"});
    computer.AddColumns(Stats::String, {"D3DdeviceDescription"});
    computer.AddColumns(Stats::Int,
                        {"VideoVendor", "VideoDriverBuild", "VideoMemory", "VideoShaderModel", "VideoHRes",
                         "VideoVRes", "VideoCustomSettings", "OSMajorVer", "OSMinorVer"});
    computer.AddColumns(Stats::String, {"MAC", "OSLanguage"});
    computer.AddColumns(Stats::UnsignedInt64, {"FreeHDSpace"});
}

/// One bit for each edition of the game whose campaign is here.
uint32_t GetAvailableCampaigns()
{
    uint32_t mask = 0;
    CampaignManager* campaigns = CampaignManager::Get();
    for (size_t i = 0; campaigns && i < std::size(GameApp::Editions); ++i)
    {
        mask |= campaigns->FindCampaignByName(GameApp::Editions[i]) ? 1u << i : 0;
    }
    return mask;
}

void FillMatchRow(Table& match, const GameAppData& data, uint32_t policy)
{
    const GameInfo& info = data.gameInfo;
    const GameInfo::PlayerSlot* local = info.FindLocalHuman();
    match.Set64("OnlineID", GetMatchId(info));
    match.SetText("GUID", info.sessionGuid);
    match.SetText("ScenarioName", info.scenario.baseName);
    match.Set("MatchType_id", info.gameType);
    match.Set("StartType_id", data.currentTransition);
    match.Set("PlayerCountHuman",
              info.CountPlayersOfType(GameInfo::LocalHuman) + info.CountPlayersOfType(GameInfo::RemoteHuman));
    match.Set("PlayerCount", info.CountPlayers());
    match.Set64("LocalPlayerOnlineID", uint64_t(info.localStationId));
    match.Set("StatsLevelInt", policy);
    match.Set("AvailableCampaigns", GetAvailableCampaigns());
    match.Set("GameLanguage", Dictionary::Instance().GetKey(AppConfigFiles::Get()->language).value);
    match.Set("SkinsEnabled", local && !local->armyItems.empty());
}

void FillComputerRow(Table& computer)
{
    computer.Set("ProcessorArchitecture", Plat::GetProcessorArchitecture());
    computer.Set("ProcessorLevel", Plat::GetProcessorLevel());
    computer.Set("ProcessorRevision", Plat::GetProcessorRevision());
    computer.Set("LogicalProcessorCount", Plat::GetLogicalProcessorCount());
    computer.Set("ProcessorSpeed", Plat::GetProcessorSpeed());

    uint32_t number = 0, second = 0;
    const std::pair<const char*, bool (*)(uint32_t&)> memory[] = {
        {"PhysicalMemory", Plat::System::GetPhysicalMemoryTotal},
        {"AvailableMemory", Plat::System::GetPhysicalMemoryAvailable},
        {"VirtualMemory", Plat::System::GetVirtualAddressSpaceAvailable}};
    for (const auto& [name, get] : memory)
    {
        if (get(number))
        {
            computer.Set(name, number);
        }
    }
    if (const sp::Device* device = sp::Device::Instance())
    {
        const sp::DeviceInfo& card = device->GetInfo();
        GraphicsSettings suitable;
        GraphicsSetup::ChooseDevice(suitable, sp::Device::GetDeviceList());
        computer.SetText("D3DdeviceDescription", card.description);
        computer.Set("VideoVendor", card.vendorId);
        computer.Set("VideoDriverBuild", Crt::Atoi(card.driverBuild));
        computer.Set("VideoMemory", card.videoMemoryMB);
        computer.Set("VideoShaderModel", card.featureLevel);
        computer.Set("VideoHRes", device->GetMode().width);
        computer.Set("VideoVRes", device->GetMode().height);
        computer.Set("VideoCustomSettings", !GraphicsSettings::ReadCurrent(card).Equal(suitable));
    }
    if (Plat::System::GetOSVersion(number, second))
    {
        computer.Set("OSMajorVer", number);
        computer.Set("OSMinorVer", second);
    }
    if (std::string text; Plat::Network::GetMacAddress(text))
    {
        computer.SetText("MAC", text);
    }
    if (std::string text; Plat::System::GetUsersLocale(text))
    {
        computer.SetText("OSLanguage", text);
    }
    if (uint64_t bytes = 0; Plat::System::GetFreeBytesAvailibleToUser(bytes))
    {
        computer.Set64("FreeHDSpace", bytes);
    }
}

// The results of a match ----------------------------------------------------------------------------------

const char* GetResultName(PlayerResult result)
{
    constexpr const char* names[] = {"PS_DISCONNECTED", "PS_ABORTED", "PS_OUTOFSYNC", "PS_KILLED",
                                     "PS_KICKED",       "PS_WON",     "PS_PLAYING"};
    const auto index = size_t(result);
    return index < std::size(names) ? names[index] : "unknown";
}

/// Collects how each player of the setup came out of the match.
class ResultList
{
public:
    ResultList(const GameAppData& data, DLLScoreInterface& score)
        : mInfo(data.gameInfo), mScore(score),
          mIsForced(data.gameEnd.reason == MatchEnd::SyncError ||
                    data.gameEnd.reason == MatchEnd::SyncErrorWhileLoading)
    {
        if (mIsForced)
        {
            dbTimeStampedTracefAux(
                "ReportMatchResults - game ended with result ER_SYNC_ERROR_WHILE_LOADING or ER_SYNC_ERROR");
        }
        results.scoreRecord = score.GetRecordId();
        FindLocalTeam(AppNetwork::Get().GetUserId());
    }

    void Fill()
    {
        const GameInfo::PlayerSlot* local = mInfo.FindLocalHuman();
        const bool hasWon = local && GetResult(*local) == PlayerResult::Won;
        if (mInfo.onlyReportOnWin && !hasWon)
        {
            return;
        }
        for (const GameInfo::PlayerSlot& slot : mInfo.players)
        {
            if (slot.IsPlayer())
            {
                Add(slot, mIsForced || hasWon);
            }
        }
    }

    /// The winner can no longer be determined here, so the service decides.
    bool IsForced() const { return mIsForced; }

    Net::MatchResults results;

private:
    PlayerResult GetResult(const GameInfo::PlayerSlot& slot) const
    {
        return PlayerResult(mScore.GetResult(slot.simPlayerId));
    }

    bool IsNobody(const GameInfo::PlayerSlot& slot) const
    {
        const bool hasProfiles =
            mInfo.gameType == GameInfo::Skirmish || mInfo.gameType == GameInfo::Multiplayer;
        return hasProfiles && slot.profileId == 0;
    }

    void FindLocalTeam(uint64_t userId)
    {
        for (const GameInfo::PlayerSlot& slot : mInfo.players)
        {
            if (!slot.IsPlayer() || IsNobody(slot))
            {
                continue;
            }
            const PlayerResult result = GetResult(slot);
            if (slot.profileId == userId)
            {
                mLocalTeam = slot.team;
                if (result == PlayerResult::Kicked)
                {
                    dbTimeStampedTracefAux("ReportMatchResults - local player kicked");
                    mIsForced = true;
                    return;
                }
            }
            if (result == PlayerResult::OutOfSync)
            {
                dbTimeStampedTracefAux("ReportMatchResults - detected out of sync player");
                mIsForced = true;
                return;
            }
        }
    }

    void Add(const GameInfo::PlayerSlot& slot, bool decideByTeam)
    {
        const auto trace = [&](const std::string& end) {
            dbTimeStampedTracefAux("ReportMatchResults - SimID:%u, raceID:%d, teamID:%d, uid:%u:%u, %s",
                                   slot.simPlayerId, slot.raceIndex, slot.team,
                                   uint32_t(slot.profileId >> 32), uint32_t(slot.profileId), end);
        };
        PlayerResult result = GetResult(slot);
        if (IsNobody(slot))
        {
            trace("AI player, ignoring");
            return;
        }
        if (decideByTeam)
        {
            result = slot.team == mLocalTeam ? PlayerResult::Won : PlayerResult::Killed;
        }
        else if (result == PlayerResult::Playing)
        {
            trace("still playing, ignoring");
            return;
        }
        trace(Fault::Format("result:%d:%s", int(result), GetResultName(result)));
        results.players.push_back({UserId(slot.profileId), int32_t(result), uint8_t(slot.team),
                                   uint8_t(slot.raceIndex), slot.simPlayerId});
    }

    const GameInfo& mInfo;
    DLLScoreInterface& mScore;
    bool mIsForced;
    uint32_t mLocalTeam = std::numeric_limits<int32_t>::max();
};

bool ReportMatchResults(const GameAppData& data)
{
    const GameInfo& info = data.gameInfo;
    const bool isPlayedWithOthers =
        info.gameType == GameInfo::Skirmish || info.gameType == GameInfo::Multiplayer;
    if (isPlayedWithOthers && AppNetwork::Get().IsLocalNetworkMatch())
    {
        dbTimeStampedTracefAux("ReportMatchResults - LAN game or invalid ID, nothing to do");
        return true;
    }
    DLLScoreInterface* score = ModInterface::i()->ScoreGet();
    if (!score)
    {
        dbTimeStampedTracefAux("ReportMatchResults - unable to report, no scoreInterface");
        return false;
    }
    if (AppNetwork::Get().GetUserId() == 0)
    {
        dbTimeStampedTracefAux("ReportMatchResults - unable to report, we are not logged in. Link seize?");
        return false;
    }
    dbTimeStampedTracefAux("ReportMatchResults - onlyReportOnWin = %d", info.onlyReportOnWin);
    ResultList list(data, *score);
    list.Fill();
    if (list.results.players.empty())
    {
        dbTimeStampedTracefAux("ReportMatchStats - no player results yet. stopped exporting stats. %u:%u",
                               info.statsMatchIdHigh, info.statsMatchIdLow);
        return false;
    }
    dbTimeStampedTracefAux(list.IsForced()
                               ? "ReportMatchResults - forcing arbitration for match %u:%u"
                               : "ReportMatchResults - reporting normal game results for match %u:%u",
                           info.statsMatchIdHigh, info.statsMatchIdLow);
    AppNetwork::Get().ReportResults(list.results);
    return true;
}

bool ReportSimStats(const GameAppData& data)
{
    if (AppNetwork::Get().GetService() != AppNetwork::Service::Connected)
    {
        dbTimeStampedTracefAux("ReportSimStats - nothing to report, no connection to the server");
        return false;
    }
    if (!data.gameObj)
    {
        dbTimeStampedTracefAux("ReportSimStats - no game obj, nothing to do");
        return false;
    }
    World* world = data.gameObj->GetWorld();
    if (!world)
    {
        dbTimeStampedTracefAux(
            "ReportSimStats - no world defined, nothing to do (probably quit during load)");
        return false;
    }
    const GameInfo& info = data.gameInfo;
    dbTimeStampedTracefAux("ReportSimStats - storing simulation results for match %u:%u",
                           info.statsMatchIdHigh, info.statsMatchIdLow);
    return world->WriteStats(AppNetwork::Get().GetStatistics(), info.statsMatchIdLow, info.statsMatchIdHigh,
                             1, info.matchCategory);
}
}

bool StatsReports::ShouldReportMatch(uint32_t policy, const GameInfo& info)
{
    const uint32_t oneOf = policy & 0xFF;
    if (oneOf == 0 || (oneOf > 1 && Crt::Rand() / (Crt::RandMax / int(oneOf)) != 0))
    {
        return false;
    }
    const auto isCategory = [&](std::initializer_list<int> categories) {
        return std::find(categories.begin(), categories.end(), info.matchCategory) != categories.end();
    };
    return !((policy & SkipNoGame && info.gameType == GameInfo::NoGame) ||
             (policy & OnlyAutomatch && !info.isAutomatch) ||
             (policy & SkipSkirmish && info.gameType == GameInfo::Skirmish) ||
             (policy & SkipCampaign && info.gameType == GameInfo::Campaign) ||
             (policy & SkipRanked && isCategory({8, 9, 10, 15})) ||
             (policy & SkipTeams && isCategory({11, 12, 13, 16})) ||
             (policy & SkipOperations && isCategory({17})));
}

bool StatsReports::ReportGameStart(const GameAppData& data)
{
    const GameInfo& info = data.gameInfo;
    if (info.IsPlayback())
    {
        return true;
    }
    Net::StatsInterface* stats = AppNetwork::Get().GetStatistics();
    if (AppNetwork::Get().GetService() != AppNetwork::Service::Connected || !stats)
    {
        dbTimeStampedTracefAux("ReportGameStartStats - no connection to server unable to report");
        return true;
    }
    const uint32_t policy = stats->GetReportPolicy();
    if (!ShouldReportMatch(policy, info))
    {
        return false;
    }
    stats->BeginReport(GetMatchId(info));
    stats->SetReportSchema("HVN", reportVersion);
    Table match(*stats, Net::StatsInterface::TopLevel, "MatchStart");
    AddMatchColumns(match);
    Table computer(*stats, match.GetId(), "ComputerConfig");
    AddComputerColumns(computer);

    uint32_t crc = 0;
    if (!stats->FinalizeSchema(crc) || !stats->BeginRow(match.GetId()))
    {
        return false;
    }
    if (policy & FillMatch)
    {
        FillMatchRow(match, data, policy);
        if (policy & FillComputer)
        {
            if (!stats->BeginRow(computer.GetId()))
            {
                return false;
            }
            FillComputerRow(computer);
            if (!stats->EndRow())
            {
                return false;
            }
        }
    }
    return stats->EndRow() && stats->EndReport(false);
}

void StatsReports::ReportMatch(GameAppData& data)
{
    dbTimeStampedTracefAux("GameApp::ReportStats");
    GameInfo& info = data.gameInfo;
    if (Plat::Options::Exist("replayvalidation") || info.IsPlayback())
    {
        return;
    }
    if (info.statsReported)
    {
        dbTimeStampedTracefAux("ReportStats - already reported for match %u:%u", info.statsMatchIdHigh,
                               info.statsMatchIdLow);
        return;
    }
    const bool isTracked = GetMatchId(info) != ~uint64_t(0);
    if (info.gameType == GameInfo::Multiplayer || (info.gameType == GameInfo::Skirmish && isTracked))
    {
        info.statsReported = ReportMatchResults(data);
    }
    else
    {
        dbTimeStampedTracefAux("ReportStats - untracked game, no need to report match %u:%u",
                               info.statsMatchIdHigh, info.statsMatchIdLow);
        info.statsReported = true;
    }
    if (!info.statsReported)
    {
        dbTimeStampedTracefAux("ReportStats - ReportMatchStats failed");
    }
    if (!ReportSimStats(data))
    {
        dbTimeStampedTracefAux("ReportStats - ReportSimStats failed");
    }
}

void StatsReports::ReportVersionInfo(const GameAppData& data)
{
    const ModInterface& mod = *ModInterface::i();
    Net::ModInfo version;
    version.modName = ToUtf8(mod.ActiveMod()->uiName);
    version.modVersion = std::to_string(applicationVersion);
    version.modDllFile = mod.ModInfo();
    Crt::StrLower(version.modName);
    Crt::StrLower(version.modDllFile);
    version.appBinaryCRC = applicationVersion;
    version.dataCRC = ModInterface::i()->SetupGet()->GetChecksum();
    version.modDllCRC = CalculateFileCrc();
    version.isDevMode = data.devMode;
    AppNetwork::Get().SetVersionInfo(version);
    dbTimeStampedTracefAux("CRC & Version Info : %08x:%08x:%08x %s:%s:%s %d", version.appBinaryCRC,
                           version.dataCRC, version.modDllCRC, version.modName, version.modVersion,
                           version.modDllFile, version.isDevMode);
}

uint32_t StatsReports::CalculateFileCrc()
{
    const std::string path = Plat::File::GetPathExe() + "WorldKit.dll";
    const std::unique_ptr<ByteStream> file = FilePathHDRaw::UnaliasedFileOpen(path, StreamRead);
    if (!file)
    {
        dbTimeStampedTracefAux("CalculateFileCrc - error, couldn't open file [%s] for read.", path);
        return 0;
    }
    Crc32State state;
    uint8_t block[4096];
    while (const size_t size = file->Read(block, sizeof(block)))
    {
        state.Add(block, size);
    }
    return state.crc;
}
