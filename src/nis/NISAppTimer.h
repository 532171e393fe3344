#pragma once

#include "kits/host/App.h"

class GameObj;

namespace NIS
{
class Player;
}

/// The program's frame time while a master sound plays: as much as the cinematic is behind the sound.
class NISAppTimer final : public AppTimer
{
public:
    NISAppTimer(NIS::Player& player, const GameObj& game) : mPlayer(player), mGame(game) {}

    /// `seconds` arrives with the platform's time for the frame.
    bool GetFrameTime(float& seconds) override;

    /// It gave the time of this frame.
    bool IsLeading() const { return mIsLeading; }

private:
    NIS::Player& mPlayer;
    const GameObj& mGame;
    float mLastElapsed = -1; // seconds of the cinematic
    float mStillSeconds = 0; // for which it hasn't moved
    bool mIsLeading = false;
};
