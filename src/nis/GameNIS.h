#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "kits/pack/HostInterfaces.h"
#include "nis/CameraTransition.h"
#include "nis/clips/NISClip.h"
#include "nis/playback/Player.h"
#include "nis/streams/TwoPop.h"

class CameraMan;
class GameObj;
class GameView;
class NISAppTimer;

/// The cinematics of one match: those that are loaded, and the one that plays, with the camera's way into it
/// and out of it. However one ends, the game gets back what was taken from it.
///
/// A cinematic may run lines of script. What these ask for here is done when the present step is over.
class GameNIS final : public NISEngineInterface, private NIS::ScreenFadeHolder
{
public:
    enum State
    {
        Idle = 0,
        Starting = 1,
        InTransition = 2,
        Playing = 3,
        OutTransition = 5,
        Stopped = 6
    };

    /// Both outlive it. There is one at a time.
    GameNIS(GameObj& game, CameraMan& gameCamera);

    /// What plays is dropped, and no actor remains.
    ~GameNIS() override;

    static GameNIS* Get(); // null outside a match that is drawn

    /// Once for each frame that is drawn.
    void Update(float seconds);

    /// "data:scenarios/NAME.nis". It replaces one of that name, and stops the one that plays.
    bool LoadNIS(const std::string& name);

    /// False when it isn't loaded. The HUD may ask for the flag.
    bool PlayNIS(const std::string& name, bool flag);

    /// It can't be skipped, and the HUD doesn't hear of it.
    bool PlayAmbient(const std::string& name);

    /// The second follows at once; a skip skips both.
    bool PlayTwo(const std::string& first, const std::string& second);

    void Pause();

    /// Goes on from there, also when paused.
    void SetTime(float seconds);

    /// Ends it behind a black screen, and answers true as long as that lasts. False when there is none to
    /// skip.
    bool Skip();

    /// Ends it at once, and forgets the one that was to follow.
    void StopNIS();

    /// The next one ends on the first camera of this one, and the views keep that until another starts.
    bool SetOutTransition(const std::string& name);
    NIS::CameraTransition::Times& GetTransitionTimes() { return mTransition.times; }

    State GetState() const { return mState; }
    bool IsPlaying() override { return !mIsAmbient && IsActive(); }
    uint8_t GetPlayFlag() override { return mPlayFlag; }

    /// The time of this frame came from the master sound.
    bool IsSyncedToSound() const;
    NIS::Player& GetPlayer() { return mPlayer; }
    NISClip& GetClipPlayer() { return mClipPlayer; }
    TwoPop& GetSyncHelp() { return mSyncHelp; }

    // The names of the loaded ones, for saved games.
    void SaveState(Chunky& out) const;
    void LoadState(Chunky& in);

    bool useGameCamera = false; // the views keep it during cinematics

private:
    /// What the game had before the first of a row of cinematics began to play.
    struct Saved
    {
        bool cameraFlag;
        NIS::CameraTransition::Times times;
        std::optional<bool> aggressiveCulling{};
    };

    ScreenFade* GetScreenFade() override;
    GameView* GetView() const;
    bool IsActive() const { return mState != Idle && mState != Stopped; }

    void RegisterExecutors();

    /// True when the player is running: the request is then kept for afterwards.
    bool Postpone(std::function<void()> request);
    void RunPlayer(const std::function<void()>& work);

    bool Start(const std::string& name, bool flag);
    void RunStateMachine(float& seconds);
    void StartInTransition();
    void StartPlayback(float& seconds);
    bool StartQueued(float& seconds);
    void StartOutTransition();
    void SkipPlayback();
    void ReportSkip() const;
    void Stop();
    void SetSkipFade(bool isBlack);
    void SetTimer(std::unique_ptr<NISAppTimer> timer);
    void LendCamera();
    void ReturnCamera();

    GameObj& mGame;
    CameraMan& mGameCamera;
    StreamManager mFactories;
    NIS::Player mPlayer;
    NISClip mClipPlayer;
    TwoPop mSyncHelp;
    std::map<std::string, std::shared_ptr<const NIS::Cinematic>> mLoaded; // by normalised name

    State mState = Idle;
    std::string mPlayingName, mQueuedName;
    NIS::CameraTransition mTransition;
    MathPrim::Camera mPresentedCamera;
    std::optional<Saved> mSaved;
    const NISAppTimer* mTimer = nullptr; // the application owns it
    bool mPlayFlag = true, mIsAmbient = false, mHasSkipFade = false, mIsCameraLent = false;
    bool mIsOutArmed = false, mIsOutArmedForThisPlay = false;

    bool mIsPlayerRunning = false;
    std::vector<std::function<void()>> mPostponed;
};
