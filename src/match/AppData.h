#pragma once

#include <memory>

class Chunky;
class GameObj;
class RamStream;
struct GameInfo;
struct ScenarioDesc;

/// What the program adds to the world in a saved game: the setup of the match, and the state of interface,
/// computer players, cinematics and mission script.
///
///   folder "APPD" 2 { folder "GINF" 2 { the match setup } }
///   folder "APST" 5 { folder "MDUI" 1, the computer players, folder "NIS" 1, folder "VESK" 1, folder "FADE"
///   1 }
///
/// The state of a part that does not exist yet while the world loads is kept here until its load step asks.
class AppData
{
public:
    /// A chunk that waits for its reader.
    class Kept
    {
    public:
        Kept();
        ~Kept();
        Kept(Kept&&) noexcept;
        Kept& operator=(Kept&&) noexcept;

        /// Copies the rest of the folder that is being read.
        void Keep(Chunky& in);
        void Clear();

        /// Null when nothing was kept.
        Chunky* Get() const { return mReader.get(); }

    private:
        std::unique_ptr<RamStream> mBytes;
        std::unique_ptr<Chunky> mReader;
    };

    static void SaveGameInfo(Chunky& out, const GameInfo& info);
    static void SaveAppState(Chunky& out, GameObj& match);

    /// For the match that loads the saved game: takes over the type of game and the players, and keeps the
    /// other values. Throws when the data can't be.
    static void LoadGameInfo(Chunky& in, GameInfo& info);

    /// For a setup that a match is to be started with: everything. Players are ready and belong to no peer.
    static void LoadGameInfoInto(Chunky& in, GameInfo& info);

    /// Throws when the data can't be.
    void LoadAppState(Chunky& in, GameObj& match);

    enum class Result
    {
        Loaded = 0,
        DamagedSetup = 1,
        Unreadable = 2
    };

    /// Reads the setup of a saved game without loading it.
    static Result LoadScenarioRecord(const ScenarioDesc& save, GameInfo& info);

    Kept interfaceState, cinematicsState, scriptState;
};
