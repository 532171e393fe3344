#pragma once

#include <string>

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "net/core/Text.h"
#include "tools/service/Ratings.h"
#include "tools/service/base/Secrets.h"

/// Fills a service's database with accounts that have played, for tests and pictures.
///
/// All stand on the board of one against one with army 0, in the order of their numbers; some also with other
/// armies, in other types of matches and in teams. Number 0 is in a team of two, of three and of four.
class SampleRanks
{
public:
    static constexpr int Count = 120;
    static constexpr char16_t Password[] = u"sample";

    /// A service must have run in the folder, and must have stopped.
    static void AddTo(const std::filesystem::path& folder) { SampleRanks{folder}; }

    static std::u16string GetName(int number)
    {
        static constexpr const char* first[] = {"Iron",  "Swift", "Grey", "Old",  "Silent", "Red",
                                                "Night", "Lucky", "Wild", "Cold", "Brave",  "River"};
        static constexpr const char* second[] = {"Fox",   "Miller", "Badger", "Heron", "Anvil",
                                                 "Otter", "Lynx",   "Warden", "Crow",  "Sapper"};
        return Fault::ToWide(std::string(first[number % 12]) + second[(number + number / 60) % 10]);
    }

    // On the board that has them all.
    static int GetWins(int number) { return 200 - number + number * 7 % 5 * 9; }
    static int GetStreak(int number) { return number * 37 % 23 - 6; }

private:
    static constexpr int HashRounds = 10, FirstTeamType = 5;

    explicit SampleRanks(const std::filesystem::path& folder) : mDatabase(folder / "service.db", "")
    {
        const std::string digest = HashPassword();
        for (int number = 0; number < Count; ++number)
        {
            AddPlayer(number, digest);
        }
        for (int first = 0; first < 48; first += 2)
        {
            AddTeam(first, 2, 1);
        }
        for (int first = 0; first < 8; ++first)
        {
            AddTeam(first, 3, 8);
            AddTeam(first, 4, 11);
        }
        mDatabase.Commit();
    }

    static std::string HashPassword()
    {
        Ostra::Poller poller;
        Ostra::Secrets secrets(poller, HashRounds);
        const auto memo = std::make_shared<Ostra::Secrets::Memo>();
        bool isReady = false;
        memo->onReady = [&] { isReady = true; };
        const std::string digest = Net::HashPasswordMD5(Password);
        try
        {
            secrets.Hash(memo, digest);
        }
        catch (const Ostra::Postponed&)
        {
            while (!isReady)
            {
                poller.Wait(100);
            }
        }
        return secrets.Hash(memo, digest);
    }

    /// The lower the standing, the better the figures.
    void AddLine(const Ostra::Ratings::Line& line, int standing, int share)
    {
        const int wins = GetWins(standing) / share, losses = (20 + standing + standing % 7 * 3) / share;
        mDatabase.Execute(
            "INSERT INTO ratings (kind, id, type, race, wins, losses, streak, drops, games, rating)"
            " VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)",
            line.kind, line.id, line.matchType, line.race, wins, losses, GetStreak(standing), standing % 4,
            wins + losses, 1000 + (Count - standing) * 8 / share);
    }

    void AddPlayer(int number, const std::string& digest)
    {
        const std::u16string name = GetName(number);
        const Ostra::Id account = mDatabase.Insert(
            "INSERT INTO accounts (name, digest, email, question, answer) VALUES (?, ?, ?, 0, '')", name,
            digest, name + u"@example.org");
        const Ostra::Id id =
            mDatabase.Insert("INSERT INTO profiles (account, name) VALUES (?, ?)", account, name);
        mPlayers.push_back(id);

        const auto add = [&](uint32_t matchType, uint32_t race, int share) {
            const int standing = share == 1 ? number : (number * 7 + int(race) * 13) % Count;
            AddLine({Ostra::Ratings::Player, id, matchType, race}, standing, share);
        };
        for (uint32_t race = 0; race < 4; ++race)
        {
            if (number % (race + 1) == 0)
            {
                add(1, race, int(race + 1));
            }
        }
        if (number % 3 == 0)
        {
            add(2, uint32_t(number % 2), 3);
            add(0, 0, 8); // hosted games
        }
    }

    void AddTeam(int first, int size, int step)
    {
        std::string key;
        for (int i = 0; i < size; ++i)
        {
            key += std::to_string(mPlayers[size_t(first + i * step)]) + ' ';
        }
        const Ostra::Id team = mDatabase.Insert("INSERT INTO teams (members) VALUES (?)", key);
        for (int i = 0; i < size; ++i)
        {
            mDatabase.Execute("INSERT INTO team_members VALUES (?, ?)", team,
                              mPlayers[size_t(first + i * step)]);
        }
        const auto matchType = uint32_t(FirstTeamType + size - 2);
        AddLine({Ostra::Ratings::Team, team, matchType, Ostra::Ratings::FirstSide}, first * 2, size);
        if (size != 3)
        {
            AddLine({Ostra::Ratings::Team, team, matchType, Ostra::Ratings::FirstSide + 1}, 100 - first,
                    size);
        }
    }

    Ostra::Database mDatabase;
    Ostra::Ids mPlayers; // by number
};
