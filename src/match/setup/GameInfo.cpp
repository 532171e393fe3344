#include "match/setup/GameInfo.h"

#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/host/System.h"
#include "kits/host/Time.h"
#include "kits/phrase/Localizer.h"
#include "match/setup/AppServices.h"

namespace
{
constexpr const char* NoSession = "{00000000-0000-0000-0000-000000000000}";
constexpr size_t MaxGuidLength = 39;

template<class F> int FindSlot(const std::vector<GameInfo::PlayerSlot>& players, F&& matches)
{
    const auto found = std::find_if(players.begin(), players.end(), matches);
    return found == players.end() ? -1 : int(found - players.begin());
}
}

int32_t GetMinutesOfDay()
{
    const Plat::LocalTime now = Plat::Time::TimeNow();
    return now.hour * 60 + now.minute;
}

GameInfo::GameInfo()
{
    ResetInfo();
}

GameInfo::Key GameInfo::EmptyText()
{
    static const Key key = Dictionary::Instance().GetKey("");
    return key;
}

std::string GameInfo::MakeSessionGuid()
{
    char text[MaxGuidLength + 1];
    GUIDToString(text, sizeof text, GUIDGenerate(), true);
    return text;
}

void GameInfo::ResetInfo()
{
    gameType = NoGame;
    matchName.clear();
    scenario = ScenarioDesc::Null();
    players.clear();
    options.clear();
    winConditions.clear();
    randomSeed = seedInUse = -1;
    autoTeams = freeForAll = teamsByRace = false;
    autoTeamCount = 0;
    leaveWithoutSurrender = false;
    statsMatchIdLow = statsMatchIdHigh = ~0u;
    matchCategory = -1;
    isAutomatch = false;
    statsReported = false;
    onlyReportOnWin = false;
    modDataPack = ModDataPack();
    recordGame = true;
    gameRecordName.clear();
    campaignDifficulty = 0;
    SyncLevel = Plat::Options::Exist("sync_high") ? 1 : 0;
    sessionGuid = NoSession;
    localStationId = StationId::None;
    atmospherePreset = -1;
    loadStatus = 0;
    dbTimeStampedTracefAux("GameInfo::ResetInfo - SyncLevel set to %d on reset", SyncLevel);
}

// Slots ---------------------------------------------------------------------------------------------------

GameInfo::PlayerSlot& GameInfo::GetPlayer(uint32_t index)
{
    if (index >= players.size())
    {
        dbFatalfAux("GAME -- Player index out of Range");
    }
    return players[index];
}

const GameInfo::PlayerSlot& GameInfo::GetPlayer(uint32_t index) const
{
    return const_cast<GameInfo*>(this)->GetPlayer(index);
}

void GameInfo::SetPlayerCount(uint32_t count)
{
    const uint32_t old = GetPlayerCount();
    players.resize(std::min(count, MaxPlayers));
    for (uint32_t i = old; i < players.size(); ++i)
    {
        OpenSlot(i);
    }
}

void GameInfo::OpenSlot(uint32_t index)
{
    if (index >= players.size())
    {
        return;
    }
    players[index].Reset();
    players[index].type = Open;
}

int GameInfo::FindPlayerById(StationId station) const
{
    return FindSlot(players,
                    [=](const PlayerSlot& slot) { return slot.IsHuman() && slot.stationId == station; });
}

const GameInfo::PlayerSlot* GameInfo::FindHuman(StationId station) const
{
    const int slot = FindPlayerById(station);
    return slot < 0 ? nullptr : &players[size_t(slot)];
}

const GameInfo::PlayerSlot* GameInfo::FindLocalHuman() const
{
    const int slot = LastPlayerOfTypeZero();
    return slot < 0 ? nullptr : &players[size_t(slot)];
}

/// A player remains a team mate after a computer has taken over his forces.
bool GameInfo::IsTeamMate(uint64_t profileId) const
{
    const PlayerSlot* local = FindHuman(localStationId);
    return local && std::ranges::any_of(players, [&](const PlayerSlot& slot) {
               return &slot != local && profileId != 0 && slot.profileId == profileId &&
                      slot.team == local->team;
           });
}

int GameInfo::FindPlayerByKey(uint32_t simPlayerId) const
{
    return FindSlot(players, [=](const PlayerSlot& slot) { return slot.simPlayerId == simPlayerId; });
}

int GameInfo::LastPlayerOfTypeZero() const
{
    for (size_t i = players.size(); i-- > 0;)
    {
        if (players[i].type == LocalHuman)
        {
            return int(i);
        }
    }
    return -1;
}

void GameInfo::CountPlayersByType(std::array<uint32_t, 9>& counts) const
{
    counts.fill(0);
    for (const PlayerSlot& slot : players)
    {
        if (slot.type < counts.size())
        {
            ++counts[slot.type];
        }
    }
}

uint32_t GameInfo::CountPlayers() const
{
    return uint32_t(std::count_if(players.begin(), players.end(),
                                  [](const PlayerSlot& slot) { return slot.IsPlayer(); }));
}

uint32_t GameInfo::CountPlayersOfType(uint32_t type) const
{
    std::array<uint32_t, 9> counts;
    CountPlayersByType(counts);
    return type < counts.size() ? counts[type] : 0;
}

bool GameInfo::HasTeam(uint32_t team) const
{
    return FindSlot(players, [=](const PlayerSlot& slot) { return slot.team == team; }) >= 0;
}

void GameInfo::MoveEmptySlotsToEnd()
{
    for (size_t i = 0; i < players.size(); ++i)
    {
        if (!players[i].IsEmpty())
        {
            continue;
        }
        const auto next = std::find_if(players.begin() + ptrdiff_t(i) + 1, players.end(),
                                       [](const PlayerSlot& slot) { return !slot.IsEmpty(); });
        if (next == players.end())
        {
            return;
        }
        std::swap(players[i], *next);
    }
}

uint32_t GameInfo::OpenSlotsOfType(uint32_t kind, uint32_t count)
{
    uint32_t done = 0;
    for (uint32_t i = GetPlayerCount(); i-- > 0 && done < count;)
    {
        const PlayerSlot& slot = players[i];
        const bool matches = kind == RemoteComputer ? slot.IsComputer() : slot.type == kind;
        if (!matches || slot.type == Unset)
        {
            continue;
        }
        if (slot.type != Open)
        {
            OpenSlot(i);
        }
        ++done;
    }
    MoveEmptySlotsToEnd();
    return done;
}

void GameInfo::ShrinkToPlayers(uint32_t count)
{
    if (players.size() <= count)
    {
        return;
    }
    uint32_t surplus = GetPlayerCount() - count;
    for (const uint32_t kind : {Open, Closed, RemoteComputer})
    {
        surplus -= OpenSlotsOfType(kind, surplus);
    }
}

// Options, win conditions, named values -------------------------------------------------------------------

void GameInfo::SetOption(uint32_t id, uint32_t value)
{
    if (const Option* option = FindOption(id))
    {
        options[size_t(option - options.data())].value = value;
    }
    else
    {
        options.push_back({id, value});
    }
}

const GameInfo::Option* GameInfo::FindOption(uint32_t id) const
{
    const auto found =
        std::find_if(options.begin(), options.end(), [=](const Option& option) { return option.id == id; });
    return found == options.end() ? nullptr : &*found;
}

const GameInfo::Option* GameInfo::GetOption(uint32_t index) const
{
    return index < options.size() ? &options[index] : nullptr;
}

void GameInfo::SetUIntValue(std::string_view name, uint32_t value)
{
    uintValues[Dictionary::Instance().GetKey(name)] = value;
}

void GameInfo::SetStringValue(std::string_view name, std::string_view text)
{
    stringValues[Dictionary::Instance().GetKey(name)] = Dictionary::Instance().GetKey(text);
}

// Single fields with rules --------------------------------------------------------------------------------

void GameInfo::SetMatchName(std::u16string_view text)
{
    size_t length = std::min(text.size(), MaxMatchName);
    if (length < text.size() && (text[length - 1] & 0xFC00) == 0xD800)
    {
        --length; // not half a character
    }
    matchName = text.substr(0, length);
}

void GameInfo::SetSessionGuid(const char* text)
{
    if (text)
    {
        sessionGuid = std::string(text, strnlen(text, MaxGuidLength));
    }
}

void GameInfo::SetFreeForAll(bool on)
{
    freeForAll = on;
    if (on)
    {
        autoTeams = false;
        autoTeamCount = 0;
    }
}

void GameInfo::SetAutoTeams(bool on, uint32_t count)
{
    if (on && count < 2)
    {
        on = false;
        count = 0;
    }
    autoTeams = on;
    autoTeamCount = count;
    if (on)
    {
        freeForAll = false;
    }
}

// Filling -------------------------------------------------------------------------------------------------

void GameInfo::SetupFromScenario(const ScenarioDesc& desc)
{
    constexpr int ComputerName = 1500;
    const ScenarioDesc copy = desc; // may be our own
    ResetInfo();
    gameType = Campaign;
    scenario = copy;
    SetPlayerCount(copy.maxPlayers);
    SetMatchName(copy.name.text);
    sessionGuid = MakeSessionGuid();
    randomSeed = GetMinutesOfDay();
    SyncLevel = 2;
    SetUIntValue("GameMajorVersion", 600);
    SetUIntValue("GameMinorVersion", 0);

    for (uint32_t i = 0; i < GetPlayerCount(); ++i)
    {
        PlayerSlot& slot = players[i];
        slot.Reset();
        slot.type = i == 0 ? LocalHuman : LocalComputer;
        slot.name = i == 0 ? AppServices::Get().GetPlayerName()
                           : Localizer::FormatText(ComputerName, Localizer::Number(int64_t(i))).str();
        slot.ready = true;
        if (i > 0)
        {
            slot.team = i;
            slot.aiDifficulty = 0;
        }
    }
}

bool GameInfo::ApplySaveGame(const ScenarioDesc& save)
{
    const uint32_t count = save.maxPlayers;
    if (count < CountPlayersOfType(LocalHuman) + CountPlayersOfType(RemoteHuman))
    {
        return false;
    }
    MoveEmptySlotsToEnd();
    ShrinkToPlayers(count);
    scenario = save;
    SetPlayerCount(count);
    return true;
}

// The record's own rules ----------------------------------------------------------------------------------

namespace
{
/// Why a match can't start like this.
struct Objection
{
    int32_t reason;
    std::string text;
};

using Objections = std::optional<Objection>; // the first that was found

Objections CheckGameType(const GameInfo& info)
{
    if (info.scenario.IsNull())
    {
        return Objection{GameInfo::InvalidScenario, "invalid scenario"};
    }
    switch (info.gameType)
    {
    case GameInfo::Campaign:
    case GameInfo::Skirmish:
    case GameInfo::Multiplayer:
    case GameInfo::NetworkPlayback:
        if (info.players.empty())
        {
            return Objection{GameInfo::NoPlayerSlots, "maximum players is zero"};
        }
        return {};
    case GameInfo::Playback:
        if (info.gameRecordName.empty())
        {
            return Objection{GameInfo::Other, "no game record"};
        }
        if (info.players.empty())
        {
            return Objection{GameInfo::Other, "max players should not be zero"};
        }
        if (info.IsRecording())
        {
            return Objection{GameInfo::Other, "can't record a playback game"};
        }
        return {};
    case GameInfo::SavedGame:
        return {};
    default:
        return Objection{GameInfo::Other, Fault::Format("unknown game type: %d ", info.gameType)};
    }
}

/// Some operations are played by two teams of humans.
bool LacksHumanOpponent(const GameInfo& info)
{
    if (info.scenario.operationMapType != 2 && info.scenario.operationMapType != 3)
    {
        return false;
    }
    int humans = 0;
    std::set<uint32_t> teams;
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        if (slot.IsHuman())
        {
            ++humans;
            teams.insert(slot.team);
        }
    }
    return humans >= 2 && teams.size() < 2;
}

Objections CheckTeamOptions(const GameInfo& info)
{
    if (LacksHumanOpponent(info))
    {
        return Objection{GameInfo::NoOpponent, "error: other team must have 1 human player"};
    }
    if (info.autoTeams && info.freeForAll)
    {
        return Objection{GameInfo::FreeForAllWithAutoTeams, "ffa on when auto teams on"};
    }
    if (info.autoTeams && info.teamsByRace)
    {
        return Objection{GameInfo::Other, "teams-by-race on when auto-teams on"};
    }
    if (info.autoTeams && info.autoTeamCount < 2)
    {
        return Objection{GameInfo::TooFewAutoTeams, "not enough teams"};
    }
    if (info.freeForAll && info.teamsByRace)
    {
        return Objection{GameInfo::Other, "teams-by-race on when free-for-all on"};
    }
    return {};
}

Objections CheckSlot(const GameInfo& info, const GameInfo::PlayerSlot& slot, bool teamsCount)
{
    constexpr uint32_t MaxTeam = 8;
    if (!slot.IsPlayer() && !slot.IsEmpty())
    {
        return Objection{GameInfo::BadPlayerType, "bad player type"};
    }
    if (slot.type == GameInfo::Closed && info.autoTeams)
    {
        return Objection{GameInfo::ClosedSlotWithAutoTeams,
                         "can't have closed slots with auto teams selected"};
    }
    if (slot.IsEmpty())
    {
        return {};
    }
    const bool isMultiplayer = info.gameType == GameInfo::Multiplayer;
    const bool isCampaign = info.gameType == GameInfo::Campaign;
    if ((slot.type == GameInfo::RemoteHuman && !isMultiplayer &&
         info.gameType != GameInfo::NetworkPlayback) ||
        (slot.type == GameInfo::RemoteComputer && !isMultiplayer))
    {
        return Objection{GameInfo::RemotePlayerWithoutNetwork,
                         "non-networked game should not have remote players"};
    }
    if (!isCampaign && slot.raceName.empty())
    {
        return Objection{GameInfo::NoRace, "race not set"};
    }
    if (slot.IsHuman() && slot.name.empty())
    {
        return Objection{GameInfo::NoPlayerName, "no player name"};
    }
    if (teamsCount && slot.team > MaxTeam)
    {
        return Objection{GameInfo::TeamTooHigh,
                         Fault::Format("player team (%d) greater than max players (%d)", slot.team, MaxTeam)};
    }
    if (!isCampaign && slot.IsHuman() && !slot.ready)
    {
        return Objection{GameInfo::NotReady, "ready flag not set"};
    }
    return {};
}

/// Whether those who play can play with each other.
Objections CheckOpponents(const GameInfo& info, bool teamsCount)
{
    const uint32_t localHumans = info.CountPlayersOfType(GameInfo::LocalHuman);
    const uint32_t localComputers = info.CountPlayersOfType(GameInfo::LocalComputer);
    if (info.gameType == GameInfo::Multiplayer &&
        localHumans + info.CountPlayersOfType(GameInfo::RemoteHuman) == 0)
    {
        return Objection{GameInfo::NoHuman, "error: need local or remote players for a multiplayer game"};
    }
    if (localHumans > 1)
    {
        return Objection{GameInfo::SeveralLocalPlayers, "error: can't have more than 1 local player"};
    }
    if (info.gameType != GameInfo::NetworkPlayback && localHumans + localComputers == 0)
    {
        return Objection{GameInfo::NoLocalPlayer, "error: must have at least 1 local player"};
    }
    if (info.gameType == GameInfo::Skirmish && localHumans == 0)
    {
        return Objection{GameInfo::NoLocalHuman, "error: must have at least one local human player"};
    }

    std::set<uint32_t> teams;
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        if (!slot.IsEmpty())
        {
            teams.insert(slot.team);
        }
    }
    if (teamsCount && teams.size() < 2)
    {
        return Objection{GameInfo::NoOpposingTeam, "error: must have at least 2 different teams"};
    }
    if (info.CountPlayers() < 2)
    {
        return Objection{GameInfo::NoOpponent, "error: must have at least 2 different players"};
    }
    return {};
}

Objections CheckSetup(const GameInfo& info, bool forceTeamChecks)
{
    const Objections aboutType = CheckGameType(info);
    if (aboutType || info.gameType == GameInfo::Playback || info.gameType == GameInfo::SavedGame)
    {
        return aboutType; // the file knows its players
    }
    if (const Objections objection = CheckTeamOptions(info))
    {
        return objection;
    }
    const bool teamsCount = forceTeamChecks || !(info.autoTeams || info.freeForAll || info.teamsByRace);
    for (const GameInfo::PlayerSlot& slot : info.players)
    {
        if (const Objections objection = CheckSlot(info, slot, teamsCount))
        {
            return objection;
        }
    }
    return CheckOpponents(info, teamsCount);
}
}

bool GameInfo::Validate(bool forceTeamChecks, int32_t& reason, bool quiet) const
{
    const Objections objection = CheckSetup(*this, forceTeamChecks);
    reason = objection ? objection->reason : Other;
    if (objection && !quiet)
    {
        dbTimeStampedTracefAux("GAMEINFO -- %s", objection->text);
    }
    return !objection;
}
