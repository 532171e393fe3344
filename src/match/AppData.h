#pragma once

#include <memory>

class Chunky;
class GameObj;
struct GameInfo;
struct ScenarioDesc;

/// What the program adds to saved games: the setup of the match in front of the world's data, and behind them
/// the state of interface, computer players, cinematics and scripts, and orders on their way.
///
///   "APPD" 2 { "GINF" 2 { the match setup } }
///   "APST" 5 { "MDUI" 1, the computer players, "\0NIS" 1, "VESK" 1, "FADE" 1, "ORDR" 1 }
///
/// Readers throw what Chunky throws.
class AppData
{
public:
    enum LoadResult : int
    {
        Loaded = 0,
        DamagedSetup = 1,
        Unreadable = 2
    };

    enum class Purpose
    {
        Starting, // the whole file must be unaltered
        Listing   // only its head is read
    };

    static void SaveGameInfo(Chunky& out, const GameInfo& info);

    /// Into a setup that was made for this scenario: the kind of game and the players.
    static void LoadGameInfo(Chunky& in, GameInfo& info);

    static void SaveAppState(Chunky& out, GameObj& match);

    /// Applies what the world allows already and keeps the rest in the members below.
    void LoadAppState(Chunky& in, GameObj& match);

    /// Reads the setup of a saved game. Its players have no stations and count as ready.
    static LoadResult LoadScenarioRecord(const ScenarioDesc& save, GameInfo& out,
                                         Purpose purpose = Purpose::Starting);

    // Saved states that later load steps apply and free. Null otherwise.
    std::unique_ptr<Chunky> interfaceState, cinematicsState, scriptState;
};
