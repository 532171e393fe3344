#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "kits/core/StatGraph.h"
#include "nis/playback/Cinematic.h"
#include "nis/playback/PlayerCamera.h"
#include "nis/playback/PlayerParts.h"
#include "simvis/AnimatorUpdateContext.h"

namespace NIS
{
/// Plays one cinematic at a time, in whole frames of its own rate and smoothly between them. Executors must
/// not call what changes the playback (SetCinematic to Stop).
class Player
{
public:
    enum State
    {
        Idle,
        Playing,
        Paused,
        Ended
    };

    explicit Player(const StreamManager& factories);
    ~Player();

    /// Executors run in the order in which their kinds were first given. See nis/playback/PlayerParts.h for
    /// what else they may be.
    void SetExecutor(StreamKind kind, std::unique_ptr<StreamExecutor> executor);

    // May be null.
    StreamExecutor* GetExecutor(StreamKind kind) const;
    StreamInstance* GetInstance(StreamKind kind, uint32_t streamId) const;
    StreamInstance* FindInstance(uint32_t streamId) const;

    /// Appends, in the order of their ids.
    void CollectInstances(StreamKind kind, std::vector<StreamInstance*>& instances) const;

    /// May be null. What was playing is dropped: it leaves nothing behind, and no actor remains.
    void SetCinematic(std::shared_ptr<const Cinematic> cinematic);
    const Cinematic* GetCinematic() const { return mCinematic.get(); }

    /// Makes everything ready at the start, without playing.
    void Begin();

    /// Goes on when paused, else from the start.
    void Play();
    void Pause();
    State Update(float seconds);

    /// Leaves it paused there.
    void SetTime(float seconds);

    /// Ends it as if all of it had been played.
    void Skip();

    /// Ends it where it is; actors remain as at the end.
    void Stop();

    State GetState() const { return mState; }
    float GetCurrentTime() const { return mCurrentTime; }

    // 0 without a cinematic.
    float GetElapsedTime() const;
    float GetFrameRate() const;

    bool HasMasterSound() const { return mMaster.streamId != 0 || mMaster.eventId != 0; }

    /// Asks the sound how far it is; nothing when it isn't playing.
    std::optional<float> GetMasterSoundTime();

    /// The device's named state "nis".
    void SetRenderState(bool on);

    PlayerCamera& GetCamera() { return mCamera; }
    ModelCameraSource* GetModelCameras() const { return FindPart<ModelCameraSource>(); }

    /// What moves the visuals of the cinematic between two of its frames.
    AnimatorUpdateContext& GetInterpolation() { return mInterpolation; }

    std::vector<uint32_t> forcedUpdates; // visuals that are animated in every frame, seen or not
    bool debugDisplay = false;           // kept for tools

private:
    struct Entry
    {
        StreamKind kind;
        std::unique_ptr<StreamExecutor> executor{};
        std::map<uint32_t, std::unique_ptr<StreamInstance>> instances{}; // by stream id
    };

    struct MasterSound
    {
        uint32_t streamId = 0, eventId = 0;
        bool isStarted = false;
    };

    template<class Part> Part* FindPart() const
    {
        for (const Entry& entry : mEntries)
        {
            if (Part* part = dynamic_cast<Part*>(entry.executor.get()))
            {
                return part;
            }
        }
        return nullptr;
    }

    template<class F> void ForAllInstances(F&& execute);
    const Entry* FindEntry(StreamKind kind) const;
    Entry& NeedEntry(StreamKind kind);
    void CreateInstances();
    void ResetInstances();
    void ClearInstances();
    void FindMasterSound();
    void StartMasterSound();
    void UpdateForcedVisuals(float seconds);
    void MakeOpeningStep();
    bool MakeStep(float seconds);
    void MakeClosingStep();
    void Apply(const Step& step);
    void ProcessEnd();
    void Abandon();
    void End(bool isSkip);
    void GiveBack();

    const StreamManager& mFactories;
    std::shared_ptr<const Cinematic> mCinematic;
    PlayerCamera mCamera;
    AnimatorUpdateContext mInterpolation;
    std::vector<Entry> mEntries;
    MasterSound mMaster;
    StatGraph::Handle mStatChannel;

    State mState = Idle;
    bool mIsBegun = false; // from Begin to the end: the game is owed what GiveBack does
    bool mIsFirstStepDone = false, mHasRenderState = false;
    float mCurrentTime = 0;           // that the streams were last evaluated at
    float mAccumulatedTime = 0;       // the clock
    float mTargetFrameTime = 0;       // the frame that the clock is heading for
    std::optional<float> mUnseenFrom; // where the first window begins that the streams have not got yet
};
}
