#pragma once

class Chunky;

/// The match of the moment. It lives as long as the application runs and is idle between matches.
class GameObj
{
public:
    enum Status : int
    {
        Loading = 0,
        LoadingCounterattack = 1,
        Playing = 2 // also while idle
    };

    enum LeaveKind : int
    {
        QuitProgram = 0,
        StopGame = 1,
        RestartGame = 2
    };

    Status GetStatus() const { return mStatus; }

    /// One frame of the application. Returns how many steps the simulation made.
    int Update(bool isActive, float seconds);

    /// The local player leaves.
    void LeaveGame(LeaveKind kind);

    /// Ends the match, if there is one. keepCampaign: the campaign does not move on.
    void ShutdownGameObj(bool keepCampaign);

    /// The computer players in saved games.
    void WriteAIChunks(Chunky& out) const;
    void ReadAIChunks(Chunky& in);

private:
    Status mStatus = Playing;
};
