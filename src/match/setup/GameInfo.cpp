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
constexpr std::size_t MaxGuidLength = 39;

template<class F> int FindSlot(const std::vector<GameInfo::PlayerSlot>& players, F&& matches)
{
    const auto found = std::find_if(players.begin(), players.end(), matches);
    return found == players.end() ? -1 : int(found - players.begin());
}
}

std::int32_t GetMinutesOfDay()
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

GameInfo::PlayerSlot& GameInfo::GetPlayer(std::uint32_t index)
{
    if (index >= players.size())
        dbFatalfAux("GAME -- Player index out of Range");
    return players[index];
}

const GameInfo::PlayerSlot& GameInfo::GetPlayer(std::uint32_t index) const
{
    return const_cast<GameInfo*>(this)->GetPlayer(index);
}

void GameInfo::SetPlayerCount(std::uint32_t count)
{
    const std::uint32_t old = GetPlayerCount();
    players.resize(std::min(count, MaxPlayers));
    for (std::uint32_t i = old; i < players.size(); ++i)
        OpenSlot(i);
}

void GameInfo::OpenSlot(std::uint32_t index)
{
    if (index >= players.size())
        return;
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
    return slot < 0 ? nullptr : &players[std::size_t(slot)];
}

/// A player remains a team mate after a computer has taken over his forces.
bool GameInfo::IsTeamMate(std::uint64_t profileId) const
{
    const PlayerSlot* local = FindHuman(localStationId);
    return local && std::ranges::any_of(players, [&](const PlayerSlot& slot) {
               return &slot != local && profileId != 0 && slot.profileId == profileId &&
                      slot.team == local->team;
           });
}

int GameInfo::FindPlayerByKey(std::uint32_t simPlayerId) const
{
    return FindSlot(players, [=](const PlayerSlot& slot) { return slot.simPlayerId == simPlayerId; });
}

int GameInfo::LastPlayerOfTypeZero() const
{
    for (std::size_t i = players.size(); i-- > 0;)
    {
        if (players[i].type == LocalHuman)
            return int(i);
    }
    return -1;
}

void GameInfo::CountPlayersByType(std::array<std::uint32_t, 9>& counts) const
{
    counts.fill(0);
    for (const PlayerSlot& slot : players)
    {
        if (slot.type < counts.size())
            ++counts[slot.type];
    }
}

std::uint32_t GameInfo::CountPlayers() const
{
    return std::uint32_t(std::count_if(players.begin(), players.end(),
                                       [](const PlayerSlot& slot) { return slot.IsPlayer(); }));
}

std::uint32_t GameInfo::CountPlayersOfType(std::uint32_t type) const
{
    std::array<std::uint32_t, 9> counts;
    CountPlayersByType(counts);
    return type < counts.size() ? counts[type] : 0;
}

bool GameInfo::HasTeam(std::uint32_t team) const
{
    return FindSlot(players, [=](const PlayerSlot& slot) { return slot.team == team; }) >= 0;
}

void GameInfo::MoveEmptySlotsToEnd()
{
    for (std::size_t i = 0; i < players.size(); ++i)
    {
        if (!players[i].IsEmpty())
            continue;
        const auto next = std::find_if(players.begin() + std::ptrdiff_t(i) + 1, players.end(),
                                       [](const PlayerSlot& slot) { return !slot.IsEmpty(); });
        if (next == players.end())
            return;
        std::swap(players[i], *next);
    }
}

std::uint32_t GameInfo::OpenSlotsOfType(std::uint32_t kind, std::uint32_t count)
{
    std::uint32_t done = 0;
    for (std::uint32_t i = GetPlayerCount(); i-- > 0 && done < count;)
    {
        const PlayerSlot& slot = players[i];
        const bool matches = kind == RemoteComputer ? slot.IsComputer() : slot.type == kind;
        if (!matches || slot.type == Unset)
            continue;
        if (slot.type != Open)
            OpenSlot(i);
        ++done;
    }
    MoveEmptySlotsToEnd();
    return done;
}

void GameInfo::ShrinkToPlayers(std::uint32_t count)
{
    if (players.size() <= count)
        return;
    std::uint32_t surplus = GetPlayerCount() - count;
    for (const std::uint32_t kind : {Open, Closed, RemoteComputer})
        surplus -= OpenSlotsOfType(kind, surplus);
}

// Options, win conditions, named values -------------------------------------------------------------------

void GameInfo::SetOption(std::uint32_t id, std::uint32_t value)
{
    if (const Option* option = FindOption(id))
        options[std::size_t(option - options.data())].value = value;
    else
        options.push_back({id, value});
}

const GameInfo::Option* GameInfo::FindOption(std::uint32_t id) const
{
    const auto found =
        std::find_if(options.begin(), options.end(), [=](const Option& option) { return option.id == id; });
    return found == options.end() ? nullptr : &*found;
}

const GameInfo::Option* GameInfo::GetOption(std::uint32_t index) const
{
    return index < options.size() ? &options[index] : nullptr;
}

void GameInfo::SetUIntValue(std::string_view name, std::uint32_t value)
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
    std::size_t length = std::min(text.size(), MaxMatchName);
    if (length < text.size() && (text[length - 1] & 0xFC00) == 0xD800)
        --length; // not half a character
    matchName = text.substr(0, length);
}

void GameInfo::SetSessionGuid(const char* text)
{
    if (text)
        sessionGuid = std::string(text, strnlen(text, MaxGuidLength));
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

void GameInfo::SetAutoTeams(bool on, std::uint32_t count)
{
    if (on && count < 2)
    {
        on = false;
        count = 0;
    }
    autoTeams = on;
    autoTeamCount = count;
    if (on)
        freeForAll = false;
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

    for (std::uint32_t i = 0; i < GetPlayerCount(); ++i)
    {
        PlayerSlot& slot = players[i];
        slot.Reset();
        slot.type = i == 0 ? LocalHuman : LocalComputer;
        slot.name = i == 0 ? AppServices::Get().GetPlayerName()
                           : Localizer::FormatText(ComputerName, Localizer::Number(std::int64_t(i))).str();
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
    const std::uint32_t count = save.maxPlayers;
    if (count < CountPlayersOfType(LocalHuman) + CountPlayersOfType(RemoteHuman))
        return false;
    MoveEmptySlotsToEnd();
    ShrinkToPlayers(count);
    scenario = save;
    SetPlayerCount(count);
    return true;
}

// The record's own rules ----------------------------------------------------------------------------------

bool GameInfo::Validate(bool forceTeamChecks, std::int32_t& reason, bool quiet) const
{
    constexpr std::uint32_t MaxTeam = 8;
    reason = Other;
    const auto fail = [&](std::int32_t why, const char* text, const auto&... args) {
        reason = why;
        if (!quiet)
            dbTimeStampedTracefAux(text, args...);
        return false;
    };

    if (scenario.IsNull())
        return fail(InvalidScenario, "GAMEINFO -- invalid scenario");
    switch (gameType)
    {
    case Campaign:
    case Skirmish:
    case Multiplayer:
    case NetworkPlayback:
        break;
    case Playback:
        if (gameRecordName.empty())
            return fail(Other, "GAMEINFO -- no game record");
        if (players.empty())
            return fail(Other, "GAMEINFO -- max players should not be zero");
        if (IsRecording())
            return fail(Other, "GAMEINFO -- can't record a playback game");
        return true;
    case SavedGame:
        return true;
    default:
        return fail(Other, "GAMEINFO -- unknown game type: %d ", gameType);
    }
    if (players.empty())
        return fail(NoPlayerSlots, "GAMEINFO -- maximum players is zero");

    std::set<std::uint32_t> teams;
    if (scenario.operationMapType == 2 || scenario.operationMapType == 3)
    {
        int humans = 0;
        for (const PlayerSlot& slot : players)
        {
            if (slot.IsHuman())
            {
                ++humans;
                teams.insert(slot.team);
            }
        }
        if (humans >= 2 && teams.size() < 2)
            return fail(NoOpponent, "GAMEINFO -- error: other team must have 1 human player");
        teams.clear();
    }

    if (autoTeams && freeForAll)
        return fail(FreeForAllWithAutoTeams, "GAMEINFO -- ffa on when auto teams on");
    if (autoTeams && teamsByRace)
        return fail(Other, "GAMEINFO -- teams-by-race on when auto-teams on");
    if (autoTeams && autoTeamCount < 2)
        return fail(TooFewAutoTeams, "GAMEINFO -- not enough teams");
    if (freeForAll && teamsByRace)
        return fail(Other, "GAMEINFO -- teams-by-race on when free-for-all on");

    const bool isCampaign = gameType == Campaign;
    const bool teamsCount = forceTeamChecks || !(autoTeams || freeForAll || teamsByRace);
    for (const PlayerSlot& slot : players)
    {
        if (!slot.IsPlayer() && !slot.IsEmpty())
            return fail(BadPlayerType, "GAMEINFO -- bad player type");
        if (slot.type == Closed && autoTeams)
            return fail(ClosedSlotWithAutoTeams,
                        "GAMEINFO -- can't have closed slots with auto teams selected");
        if (slot.IsEmpty())
            continue;
        if ((slot.type == RemoteHuman && gameType != Multiplayer && gameType != NetworkPlayback) ||
            (slot.type == RemoteComputer && gameType != Multiplayer))
            return fail(RemotePlayerWithoutNetwork,
                        "GAMEINFO -- non-networked game should not have remote players");
        if (!isCampaign && slot.raceName.empty())
            return fail(NoRace, "GAMEINFO -- race not set");
        if (slot.IsHuman() && slot.name.empty())
            return fail(NoPlayerName, "GAMEINFO -- no player name");
        if (teamsCount && slot.team > MaxTeam)
            return fail(TeamTooHigh, "GAMEINFO -- player team (%d) greater than max players (%d)", slot.team,
                        MaxTeam);
        teams.insert(slot.team);
        if (!isCampaign && slot.IsHuman() && !slot.ready)
            return fail(NotReady, "GAMEINFO -- ready flag not set");
    }

    const std::uint32_t localHumans = CountPlayersOfType(LocalHuman);
    if (gameType == Multiplayer && localHumans + CountPlayersOfType(RemoteHuman) == 0)
        return fail(NoHuman, "GAMEINFO -- error: need local or remote players for a multiplayer game");
    if (localHumans > 1)
        return fail(SeveralLocalPlayers, "GAMEINFO -- error: can't have more than 1 local player");
    if (gameType != NetworkPlayback && localHumans + CountPlayersOfType(LocalComputer) == 0)
        return fail(NoLocalPlayer, "GAMEINFO -- error: must have at least 1 local player");
    if (gameType == Skirmish && localHumans == 0)
        return fail(NoLocalHuman, "GAMEINFO -- error: must have at least one local human player");
    if (teamsCount && teams.size() < 2)
        return fail(NoOpposingTeam, "GAMEINFO -- error: must have at least 2 different teams");
    if (CountPlayers() < 2)
        return fail(NoOpponent, "GAMEINFO -- error: must have at least 2 different players");
    return true;
}
