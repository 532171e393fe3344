#pragma once

#include <memory>

class Chunky;
class GEWorld;
struct GameInfo;
struct ScenarioDesc;

/// What the application adds to saved games: the setup of the match in front of the world's data, and behind
/// them the state of interface, computer players, cinematics and scripts.
///
///   "APPD" 2 { "GINF" 2 { the match setup } }
///   "APST" 5 { "MDUI" 1, the computer players, "\0NIS" 1, "VESK" 1, "FADE" 1 }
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

    void SaveGameInfo(Chunky& out) const;

    /// Into the application's setup, which was made for this scenario: the kind of game and the players.
    void LoadGameInfo(Chunky& in);

    void SaveAppState(Chunky& out, GEWorld& world) const;

    /// Keeps the states of those who don't exist yet: see below.
    void LoadAppState(Chunky& in);

    /// Reads the setup of a saved game. Nobody in it is connected, and everybody is ready.
    static LoadResult LoadScenarioRecord(const ScenarioDesc& save, GameInfo& out);

    // Of a game that is being loaded; their readers take them. Null otherwise.
    std::unique_ptr<Chunky> interfaceState, cinematicsState, scriptState;
};
