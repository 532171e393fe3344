#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "simvis/dispatch/AnimatorDispatchListener.h"

class AnimatorVisual;
class Chunky;

namespace MathPrim
{
class Camera;
}

namespace Viz
{
class Object;
}

/// The switchboard between the simulation's animators and all that react to them. It gives each visual an id
/// and passes every call on to its listeners, in the order in which they were added. Calls with an id that
/// no visual has do nothing and answer 0, false or null. Main thread.
class AnimatorDispatch
{
public:
    /// False when there is one already.
    static bool Create();
    static AnimatorDispatch* Get(); // null before Create and after Destroy

    /// Deletes the listeners; the visuals are neither told nor touched.
    static void Destroy();

    ~AnimatorDispatch();

    /// When the name is taken, the caller keeps the listener.
    void AddListener(const char* name, std::unique_ptr<AnimatorDispatchListener>&& listener);

    // The recorder of cinematics, which listens under the name "NIS".
    AnimatorDispatchListener* GetNISListener() const;
    bool RemoveNISListener();

    /// Actions of visuals that this camera doesn't see are left out unless they are forced. Null: none are.
    void SetCullView(const MathPrim::Camera* camera) { mCullView = camera; }

    /// The object must be a Visual, and stay until it is destroyed or released here. The name may be null.
    VisualId AddVisual(Viz::Object* object, const char* name);

    /// The visual that a saved game refers to at this place; 0 when it refers to none.
    VisualId LoadVisual(Chunky& in);
    VisualId CloneVisual(VisualId source);

    /// It goes at the view manager's next flush.
    bool DestroyVisual(VisualId id);

    /// It lives on in the view.
    Visual* ReleaseVisual(VisualId id);

    Visual* GetVisual(VisualId id) const;
    const char* GetVisualName(VisualId id) const;

    /// Where the visual is shown. False when it is out of view, and `out` may then be a moment old.
    bool GetTransform(VisualId id, Math::Matrix43f& out) const;

    void Update(float seconds);
    void EndFrame();

    void SetAnimator(VisualId id, EntityAnimator* animator);
    void NotifyAnimatorCreated(VisualId id, AnimatorUpdateContext* context);
    void SetFloat(VisualId id, float motionScale); // see VisBehaviour::SetMotionScale
    void SetVisible(VisualId id, bool isVisible);
    void SetMaterial(VisualId id, int material);
    void SetTransform(VisualId id, const Math::Matrix43f* transform, bool interpolate, float duration);
    void SetEvent(VisualId id, dca::Key event);
    void SetState(VisualId id, dca::Key state, dca::Key value, float delay);
    void SetVariable(VisualId id, dca::Key variable, float value, bool interpolate);

    /// option: not 0 lets the action loop. time: seconds until it begins. source: a place in the space of the
    /// model, which all markers are then. force: also out of view. Gives a handle for StopAction, 0 when
    /// nothing was started.
    int StartAction(VisualId id, dca::Key action, uint8_t option, float time, const Math::Matrix43f* source,
                    bool force);
    void StopAction(VisualId id, int actionId);
    void SetActionParameter(VisualId id, dca::Key parameter, dca::Key value);
    void SetTargetVisual(VisualId id, dca::Key target, VisualId targetId);
    void SetTargetTransform(VisualId id, dca::Key target, const Math::Matrix43f* transform);

private:
    struct NamedListener
    {
        std::string name;
        std::unique_ptr<AnimatorDispatchListener> listener;
    };

    struct Entry
    {
        Visual* visual;
        AnimatorVisual* animatorVisual; // the same object, or null
    };

    AnimatorDispatch() = default;
    Visual* Forget(VisualId id);
    template<class Call, class... A> void Tell(Call call, const A&... arguments);
    template<class Call, class... A> void TellOfVisual(Call call, VisualId id, const A&... arguments);

    const MathPrim::Camera* mCullView = nullptr;
    VisualId mNextId = 1;
    std::vector<NamedListener> mListeners;
    std::unordered_map<VisualId, Entry> mVisuals;
};
