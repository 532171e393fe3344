#include "nis/NISAppTimer.h"

#include <algorithm>

#include "match/GameObj.h"
#include "nis/playback/Player.h"

namespace
{
/// Seconds. A sound that hangs must not freeze the game, nor a cinematic that isn't updated make it race.
constexpr float LongestStandstill = 1;
}

bool NISAppTimer::GetFrameTime(float& seconds)
{
    mIsLeading = false;
    if (mStillSeconds >= LongestStandstill || mPlayer.GetState() != NIS::Player::Playing || mGame.IsPaused())
    {
        return false;
    }
    const std::optional<float> cursor = mPlayer.GetMasterSoundTime();
    if (!cursor)
    {
        return false;
    }
    const float elapsed = mPlayer.GetElapsedTime();
    mStillSeconds = elapsed == std::exchange(mLastElapsed, elapsed) ? mStillSeconds + seconds : 0;
    seconds = std::max(*cursor - elapsed, 0.0f);
    return mIsLeading = true;
}
