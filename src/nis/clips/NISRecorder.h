#pragma once

#include <deque>
#include <map>
#include <span>

#include "renderanim/anim/Clip.h"
#include "simvis/dispatch/AnimatorDispatchListener.h"

class Entity;

namespace NIS
{
class ClipFilter
{
public:
    virtual ~ClipFilter() = default;

    /// True: the action is not recorded.
    virtual bool Filter(dca::Key action) const = 0;
};

/// Actions below "ui\": selection rings and the like.
class UIActionFilter final : public ClipFilter
{
public:
    bool Filter(dca::Key action) const override;
};

class ObjectCollisionFilter final : public ClipFilter
{
public:
    bool Filter(dca::Key action) const override;
};
}

/// Records what the game tells the animators of chosen entities, as raw material for cinematics.
class NISRecorder final : public AnimatorDispatchListener
{
public:
    /// Gives the dispatch one with the usual filters.
    static void Install(uint32_t framesPerSecond);
    static void Remove();
    static NISRecorder* Find(); // null while the dispatch has none

    explicit NISRecorder(uint32_t framesPerSecond) : mFramesPerSecond(framesPerSecond) {}

    void AddFilter(std::unique_ptr<NIS::ClipFilter> filter) { mFilters.push_back(std::move(filter)); }
    ClipTrack& FindOrAddTrack(Visual& visual);

    /// Those that have a visual, with notes of their blueprints and squads.
    void AddEntities(std::span<Entity* const> entities);

    /// Every track begins anew, with how its visual is now.
    void StartRecording();

    bool IsRecording() const { return mIsRecording; }

    /// Ends the recording and saves it as "autosave".
    void AutoSave();

    const Clip* GetClip() const { return mClip.get(); } // null before the first track or recording

    void Update(float seconds) override;
    void EndFrame() override { DrawStatus(); }
    void VisualDestroyed(VisualId, Visual* visual) override { mTracks.erase(visual); }
    void VisualReleased(VisualId, Visual* visual) override { mTracks.erase(visual); } // its end goes unheard
    void SetTransform(VisualId, Visual* visual, const Math::Matrix43f* transform, bool interpolate,
                      float) override;
    void SetEvent(VisualId, Visual* visual, dca::Key event) override;
    void SetState(VisualId, Visual* visual, dca::Key state, dca::Key value, float) override;
    void SetVariable(VisualId, Visual* visual, dca::Key variable, float value, bool interpolate) override;
    void ActionStarted(VisualId id, Visual* visual, dca::Key action, uint8_t option, int actionId) override;
    void StopAction(VisualId id, Visual* visual, int actionId) override;
    void SetActionParameter(VisualId, Visual* visual, dca::Key parameter, dca::Key value) override;
    void SetTargetVisual(VisualId id, Visual* visual, dca::Key target, VisualId,
                         Visual* targetVisual) override;
    void SetTargetTransform(VisualId, Visual* visual, dca::Key target,
                            const Math::Matrix43f* transform) override;

    // Nothing of these is recorded.
    void VisualAdded(VisualId, Visual*, const char*) override {}
    void VisualAdded(VisualId, Visual*) override {}
    void SetAnimator(VisualId, EntityAnimator*) override {}
    void AnimatorCreated(VisualId, AnimatorUpdateContext*) override {}
    void SetFloat(VisualId, float) override {}
    void SetVisible(VisualId, bool) override {}
    void SetMaterial(VisualId, Visual*, int) override {}
    int StartAction(VisualId, Visual*, dca::Key, uint8_t, float, const Math::Matrix43f*) override
    {
        return 0;
    }

private:
    Clip& NeedClip();
    ClipTrack* FindRecordedTrack(Visual* visual) const; // null too while nothing is recorded
    template<class Command, class... A> void Record(Visual* visual, const A&... fields);
    void RecordPresentValues(Visual& visual);
    void AddMessage(std::string text);
    void DrawStatus() const;

    std::map<Visual*, ClipTrack*> mTracks;
    uint32_t mNextTrackNumber = 1;
    bool mIsRecording = false;
    float mTime = 0; // seconds of the simulation since the start
    const uint32_t mFramesPerSecond;
    std::unique_ptr<Clip> mClip;
    std::map<std::pair<VisualId, int>, int32_t> mActionIndexes; // by visual and live action
    std::vector<std::unique_ptr<NIS::ClipFilter>> mFilters;
    std::deque<std::string> mMessages;
};
