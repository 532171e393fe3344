#include "tools/service/Results.h"

#include <algorithm>
#include <fstream>

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/link/MatchType.h"
#include "tools/service/Ratings.h"

namespace Ostra
{

namespace
{
constexpr int64_t ReportPatienceMs = 30'000;     // from the first report that names a winner
constexpr int64_t LongestGameMs = 12 * 3600'000; // then it is counted with what there is
constexpr int64_t StartPatienceMs = 3 * 60'000;  // then every program has told that its player is in it
constexpr size_t MaxOpenGamesOfPlayer = 16;
constexpr Id NoSchema = ~0u, ArchiveSize = 1000;
constexpr size_t MaxSchemaSize = 16 << 10, MaxReportSize = 64 << 10; // true ones have 1 KB together

/// Programs tell as one character what their player does. In a lobby or an online match it is one of these,
/// or still the first one, which they tell when he signs in. The only player of a match plays alone.
constexpr std::u16string_view PlayingStatuses = u"138;?", PlayingAlone = u"@";
}

Results::Results(Shared& shared, Ratings& ratings, std::filesystem::path archive)
    : mShared(shared), mDatabase(shared.database), mRatings(ratings), mArchive(std::move(archive))
{
    shared.calls.Serve<Methods::ReportGameStats>(this, &Results::Report);
    shared.calls.Serve<Methods::GetSimulationStatsID>(this, &Results::FindSchema);
    shared.calls.Serve<Methods::PostSimulationStats>(this, &Results::PostSchema);
    shared.calls.Serve<Methods::PostSimulationData>(this, &Results::PostRows);
    shared.sessions.OnLogOut([this](const User& user) {
        for (auto& [match, game] : mGames)
        {
            if (std::ranges::count(game.players, user.id, &Player::id) > 0 && !game.reports.contains(user.id))
            {
                game.cutOff.insert(user.id);
            }
        }
    });
    CountLeftovers();
}

bool Results::Game::IsBetweenAccounts() const
{
    std::set<Id> accounts;
    for (const Player& player : players)
    {
        if (HasTakenPart(player))
        {
            accounts.insert(player.account);
        }
    }
    return accounts.size() > 1;
}

/// Who has left an open match while it loaded is back in the menus, signed in, and reports nothing.
bool Results::IsPlaying(Id match, const Game& game, const Player& player) const
{
    const Session* session = mShared.sessions.Find(player.id);
    const bool isStarting = Now() < game.deadline - LongestGameMs + StartPatienceMs;
    const bool isAlone = game.players.size() == 1 && session && session->status == PlayingAlone;
    const bool hasLeft = game.isOpen && !isStarting && !isAlone && session && !session->status.empty() &&
                         PlayingStatuses.find(session->status) == PlayingStatuses.npos;
    return isInMatch(player.id, match) && !hasLeft;
}

bool Results::IsAnybodyPlaying(Id match, const Game& game) const
{
    return std::ranges::any_of(game.players, [&](const Player& player) {
        return game.HasTakenPart(player) && IsPlaying(match, game, player);
    });
}

bool Results::IsSettled(Id match, const Game& game) const
{
    const Player& host = game.players.front();
    const bool waitsForHost = game.isOpen && !game.HasHostReported() && IsPlaying(match, game, host);
    const bool isHostBack = isInMatch(host.id, match) && !IsPlaying(match, game, host);
    if (isHostBack && game.reports.size() + 1 == game.players.size())
    {
        return true; // also when nobody has won
    }
    return Now() >= game.earliestCount && !waitsForHost &&
           (game.HasMajorityReported() || !IsAnybodyPlaying(match, game));
}

void Results::OnStart(Id match, uint32_t matchType, std::vector<Player> players, bool isOpen)
{
    // Starting matches without ever reporting them must not fill the memory.
    size_t open = 0;
    for (auto game = mGames.rbegin(); game != mGames.rend(); ++game)
    {
        if (game->second.players.front().id == players.front().id && ++open >= MaxOpenGamesOfPlayer &&
            !IsAnybodyPlaying(game->first, game->second))
        {
            game->second.deadline = 0;
        }
    }
    mGames.emplace(match, Game{matchType, std::move(players), Now() + LongestGameMs, isOpen});
}

void Results::OnBegun(Id match, Id player)
{
    const auto game = mGames.find(match);
    if (game == mGames.end())
    {
        return;
    }
    for (Player& each : game->second.players)
    {
        each.hasBegun |= each.id == player;
    }
}

void Results::Report(Session& session, Id match, const std::vector<Quazal::GatheringStats>& lines)
{
    constexpr uint32_t droppedFlags = 3;
    constexpr float won = 5;
    enum
    {
        ResultValue = 2,
        SideValue,
        RaceValue
    };

    const auto found = mGames.find(match);
    Require(found != mGames.end(), Result::InvalidGID);
    Game& game = found->second;
    const auto hasPlayed = [&](Id id) { return std::ranges::count(game.players, id, &Player::id) > 0; };
    Require(hasPlayed(session.id), Result::AccessDenied);

    std::map<Id, Verdict>& report = game.reports[session.id];
    for (const Quazal::GatheringStats& line : lines)
    {
        const std::vector<float>& values = line.Values;
        const auto isSmall = [&](int i) { return values[i] >= 0 && values[i] < Ratings::FirstSide; };
        if (line.Flags == droppedFlags && line.PID == session.id)
        {
            game.dropped.insert(session.id);
        }
        else if (hasPlayed(line.PID) && values.size() > RaceValue && isSmall(SideValue) && isSmall(RaceValue))
        {
            report[line.PID] = {values[ResultValue] == won, Id(values[SideValue]), Id(values[RaceValue])};
        }
    }

    // A player who quits or is beaten reports at once, while the others may play on for an hour.
    if (std::ranges::any_of(report, [](const auto& line) { return line.second.hasWon; }))
    {
        game.earliestCount = std::min(game.earliestCount, Now() + ReportPatienceMs);
    }
    onReported(session.id, match);
    if (game.reports.size() < game.players.size())
    {
        return KeepReport(match, game, session.id);
    }
    Count(match, game);
    mDatabase.Commit();
    mGames.erase(found);
}

void Results::Update()
{
    const int64_t now = Now();
    std::erase_if(mGames, [&](const auto& entry) {
        const auto& [match, game] = entry;
        if (!IsSettled(match, game) && now < game.deadline)
        {
            return false;
        }
        Count(match, game);
        mDatabase.Commit();
        return true;
    });
}

void Results::KeepReport(Id match, const Game& game, Id reporter)
{
    for (size_t seat = 0; seat < game.players.size(); ++seat)
    {
        const Player& player = game.players[seat];
        mDatabase.Execute("REPLACE INTO uncounted_players VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)", match, seat,
                          game.matchType, player.id, player.team, player.account, player.hasBegun,
                          game.reports.contains(player.id), game.dropped.contains(player.id));
    }
    for (const auto& [player, verdict] : game.reports.at(reporter))
    {
        mDatabase.Execute("REPLACE INTO uncounted_verdicts VALUES (?, ?, ?, ?, ?, ?)", match, reporter,
                          player, verdict.hasWon, verdict.side, verdict.race);
    }
}

/// No more reports can come: the numbers of matches begin anew with the process.
void Results::CountLeftovers()
{
    std::map<Id, Game> games;
    for (const auto& [match, type, id, team, account, hasBegun, hasReported, hasDropped] :
         mDatabase.Query<Id, Id, Id, Id, Id, bool, bool, bool>(
             "SELECT game, type, player, team, account, has_begun, has_reported, has_dropped"
             " FROM uncounted_players ORDER BY game, seat"))
    {
        Game& game = games[match];
        game.matchType = type;
        game.isOpen = !MatchType::IsAutomatch(type);
        game.players.push_back({id, team, account, hasBegun});
        if (hasReported)
        {
            game.reports.try_emplace(id);
        }
        if (hasDropped)
        {
            game.dropped.insert(id);
        }
    }
    for (const auto& [match, reporter, player, hasWon, side, race] :
         mDatabase.Query<Id, Id, Id, bool, Id, Id>(
             "SELECT game, reporter, player, has_won, side, race FROM uncounted_verdicts"))
    {
        games[match].reports[reporter][player] = {hasWon, side, race};
    }
    for (const auto& [match, game] : games)
    {
        // Nobody knows any more who still played. Of a hosted match the host's own word is needed.
        if (!game.isOpen || game.HasHostReported())
        {
            Count(match, game);
        }
    }
    mDatabase.Execute("DELETE FROM uncounted_players");
    mDatabase.Execute("DELETE FROM uncounted_verdicts");
    mDatabase.Commit();
}

/// None without a report. When the reports contradict each other evenly, those count whose senders never lost
/// their line to the service: a machine that was cut off takes the others for lost. In an open match a host
/// and his friends are soon more than half, so they can't make anybody lose who never began.
std::optional<Results::Verdict> Results::Decide(const Game& game, const Player& player)
{
    if (!game.HasTakenPart(player) && (game.isOpen || !game.HasMajorityReported()))
    {
        return {};
    }
    for (const bool isLineNeeded : {false, true})
    {
        std::map<Verdict, size_t> votes;
        size_t voters = 0;
        for (const auto& [reporter, report] : game.reports)
        {
            const auto line = report.find(player.id);
            if (line != report.end() && !(isLineNeeded && game.cutOff.contains(reporter)))
            {
                ++votes[line->second], ++voters;
            }
        }
        const auto majority =
            std::ranges::find_if(votes, [&](const auto& vote) { return 2 * vote.second > voters; });
        if (majority != votes.end())
        {
            return majority->first;
        }
    }
    return {};
}

void Results::Count(Id match, const Game& game)
{
    mDatabase.Execute("DELETE FROM uncounted_players WHERE game = ?", match);
    mDatabase.Execute("DELETE FROM uncounted_verdicts WHERE game = ?", match);
    if (game.IsBetweenAccounts())
    {
        Rate(game);
    }

    bool isAsked = false;
    for (const Player& player : game.players)
    {
        const bool asks = game.reports.contains(player.id) && !game.dropped.contains(player.id) &&
                          mShared.sessions.Find(player.id) && !std::exchange(isAsked, true);
        mShared.sessions.Notify(player.id, {0, MatchNotice + 8, asks, match});
    }
}

void Results::Rate(const Game& game)
{
    struct Rated
    {
        Player player;
        Verdict verdict;
        Ratings::Line line;
        int rating;
    };
    std::vector<Rated> rated;
    for (const Player& player : game.players)
    {
        const std::optional<Verdict> verdict = Decide(game, player);
        const bool isTeam = MatchType::IsForArrangedTeams(game.matchType);
        if (!verdict || mShared.GetProfileName(player.id).empty() || (isTeam && player.team == 0))
        {
            continue;
        }
        const Ratings::Line line{isTeam ? Ratings::Team : Ratings::Player, isTeam ? player.team : player.id,
                                 game.matchType,
                                 isTeam ? Ratings::FirstSide + GetSideOfArmy(verdict->race) : verdict->race};
        rated.push_back({player, *verdict, line, mRatings.GetRating(line)});
    }
    if (rated.empty())
    {
        return;
    }
    mDatabase.Execute("UPDATE counters SET value = value + 1 WHERE name = 'matches'");

    const auto winner = std::ranges::find_if(rated, [](const Rated& each) { return each.verdict.hasWon; });
    std::set<Id> counted; // a team counts once
    for (const auto& [player, verdict, line, rating] : rated)
    {
        int sum = 0, opponents = 0;
        for (const Rated& other : rated)
        {
            if (other.verdict.hasWon != verdict.hasWon && other.player.account != player.account)
            {
                sum += other.rating, ++opponents;
            }
        }
        const Ratings::Outcome outcome{verdict.hasWon, !verdict.hasWon, game.dropped.contains(player.id),
                                       opponents > 0 ? std::optional(sum / opponents) : std::nullopt};
        if (counted.insert(line.id).second)
        {
            mRatings.Record(line, outcome);
            if (line.race < Ratings::FirstSide)
            {
                mRatings.Record(
                    {line.kind, line.id, line.matchType, Ratings::FirstSide + GetSideOfArmy(line.race)},
                    outcome);
            }
        }

        // A program takes equal sides for a win.
        const bool isOtherSideKnown = winner != rated.end() && winner->verdict.side != verdict.side;
        const Id winningSide = verdict.hasWon     ? verdict.side
                               : isOtherSideKnown ? winner->verdict.side
                                                  : verdict.side ^ 1;
        const std::string text = Fault::Format(
            "%u %u %u %u %lld", winningSide, verdict.side, Ratings::GetLevel(rating),
            Ratings::GetLevel(mRatings.GetRating(line)), player.team != 0 ? int64_t(player.team) : -1);
        mShared.sessions.Notify(player.id,
                                {0, MatchNotice + 2, game.matchType, line.race, Fault::ToWide(text)});
    }
}

uint32_t Results::CountPlayed() const
{
    return *mDatabase.QueryOne<uint32_t>("SELECT value FROM counters WHERE name = 'matches'");
}

std::array<uint32_t, 6> Results::CountRunning() const
{
    std::array<uint32_t, 6> counts{};
    for (const auto& [id, game] : mGames)
    {
        const auto isPlaying = [&](const Player& player) {
            return !game.reports.contains(player.id) && mShared.sessions.Find(player.id);
        };
        const MatchType::Info* type = MatchType::Find(game.matchType);
        const bool isClassic = type && type->category == MatchCategory::Classic;
        if (std::ranges::any_of(game.players, isPlaying))
        {
            ++counts[game.isOpen ? 0 : isClassic ? type->playersOnSide : counts.size() - 1];
        }
    }
    return counts;
}

// The simulation's statistics -------------------------------------------------------------------------------

void Results::Store(Id number, const char* extension, const Methods::Bytes& block) const
{
    create_directories(mArchive);
    const std::filesystem::path file = mArchive / (std::to_string(number) + extension);
    if (!std::ofstream(file, std::ios::binary)
             .write(reinterpret_cast<const char*>(block.data()), std::ssize(block))
             .flush())
    {
        throw std::runtime_error(file.string() + " can't be written");
    }
}

/// The oldest goes, of the player who has most.
void Results::MakeRoomForReport()
{
    while (*mDatabase.QueryOne<Id>("SELECT count(*) FROM reports") >= ArchiveSize)
    {
        const Id surplus = *mDatabase.QueryOne<Id>(
            "SELECT min(id) FROM reports GROUP BY sender ORDER BY count(*) DESC, min(id) LIMIT 1");
        mDatabase.Execute("DELETE FROM reports WHERE id = ?", surplus);
        remove(mArchive / (std::to_string(surplus) + ".rows"));
    }
}

void Results::FindSchema(Session&, const String& name, uint32_t version, uint32_t crc, Id& schema)
{
    schema = mDatabase
                 .QueryOne<Id>("SELECT id FROM report_schemas WHERE name = ? AND version = ? AND crc = ?",
                               name.GetText(), version, crc)
                 .value_or(NoSchema);
}

void Results::PostSchema(Session& session, const String& name, uint32_t version, uint32_t crc,
                         const Methods::Bytes& block, Id& schema)
{
    Require(name.GetText().size() <= 256 && block.size() <= MaxSchemaSize, Result::InvalidArgument);
    FindSchema(session, name, version, crc, schema);
    if (schema != NoSchema)
    {
        return;
    }
    Require(mShared.Allows(mShared.limits.schemas, session, "layouts of reports"), Result::AccessDenied);
    schema = mDatabase.Insert("INSERT INTO report_schemas (name, version, crc) VALUES (?, ?, ?)",
                              name.GetText(), version, crc);
    mDatabase.Execute("DELETE FROM report_schemas WHERE id = ?", schema - ArchiveSize);
    Store(schema, ".schema", block);
    remove(mArchive / (std::to_string(schema - ArchiveSize) + ".schema"));
}

void Results::PostRows(Session& session, Id schema, const Methods::Bytes& block)
{
    Require(block.size() <= MaxReportSize &&
                mDatabase.QueryOne<Id>("SELECT id FROM report_schemas WHERE id = ?", schema).has_value(),
            Result::InvalidArgument);
    Require(mShared.Allows(mShared.limits.reports, session, "reports"), Result::AccessDenied);
    MakeRoomForReport();
    const Id report =
        mDatabase.Insert("INSERT INTO reports (schema, sender) VALUES (?, ?)", schema, session.id);
    Store(report, ".rows", block);
}

}
