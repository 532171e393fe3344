#pragma once

#include <memory>
#include <string>
#include <vector>

#include "dca/Action.h"
#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"

namespace dca
{
class Data;

/// Where the actions of one object run. Commands run at their moments; what goes on working after a command,
/// such as a sound that follows the object, is a binding of the action that started it. An action lives until
/// its last command has run and its last binding has ended.
///
/// Used by one thread at a time, the one that updates the object. Commands and bindings may call everything
/// here, also on the context that is just running them.
class Context
{
public:
    /// Another object that commands may act on.
    class Target
    {
    public:
        virtual ~Target() = default;
        virtual int GetMarkerIndex(const char* name) = 0; // -1: there is none
        virtual bool GetMarkerTransform(int marker, Math::Matrix43f& out) = 0;
        virtual bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out) = 0;
    };

    /// Goes on working after the command that made it.
    class UpdateBinding
    {
    public:
        virtual ~UpdateBinding() = default;

        /// False: it has ended and is deleted.
        virtual bool Update(Context& context, float seconds) = 0;
        virtual void Notify(uint8_t value) = 0;

        /// The action ends. The binding is still updated until it says that it has ended.
        virtual void Stop() = 0;
    };

    /// What the actions started while it lives are started for. The trigger before is back afterwards.
    class TriggerScope
    {
    public:
        /// A handle of 0 is none: no looping and no transform then.
        TriggerScope(Context& context, int handle, bool allowsLooping, const Math::Matrix43f* transform);
        ~TriggerScope();
        TriggerScope(const TriggerScope&) = delete;
        TriggerScope& operator=(const TriggerScope&) = delete;

    private:
        friend class Context;

        Context& mContext;
        const TriggerScope* mOuter;
        int mHandle;
        bool mAllowsLooping, mHasTransform;
        Math::Matrix43f mTransform;
    };

    Context();
    virtual ~Context();
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;

    /// Starts what the object does at an event. Gives a handle for StopAction, 0 when nothing was started.
    virtual int TriggerEvent(Key event, bool allowsLooping, float timeOffset,
                             const Math::Matrix43f* transform);

    /// Ends the actions of a trigger: their other commands don't run, their bindings are told to stop.
    virtual void StopTrigger(int handle);

    virtual float GetRadius() const { return 0; }

    /// In the world.
    virtual const Math::Matrix43f& GetTransform() const { return Math::Identity43; }

    /// Notifies the bindings of all actions.
    virtual void BroadcastToBindings(uint8_t value);

    /// Whether the object is there to be seen.
    virtual bool IsValid() const { return true; }

    virtual int GetMarkerIndex(const char* name) = 0; // -1: there is none
    virtual bool GetMarkerTransform(int marker, Math::Matrix43f& out) = 0;
    virtual void SetMeshVariant(const char*) {}
    virtual bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out) = 0;

    /// While set, only immediate commands run at the start of an action; the others, and what is asked of
    /// running actions, wait for Update. The owner sets it while it works on another thread than the main
    /// one.
    void SetDeferring(bool isDeferring) { mIsDeferring = isDeferring; }

    /// Runs what is due at once. The offset in seconds delays all commands; a negative one skips ahead.
    void StartAction(const Action& action, Data* data, float timeOffset = 0);

    /// The actions that were started under this handle.
    void StopAction(int handle);
    void KillActions(int handle); // bindings are deleted without being told to stop
    void NotifyActions(int handle, uint8_t value);
    void SetActionTransform(int handle, const Math::Matrix43f& transform);

    void KillAll();

    /// Once a frame.
    void Update(float seconds);

    /// Asks for the memory that Update reads, with 4, then 3 to 1: each time for what lies behind the last.
    void FetchForUpdate(int updatesBefore) const;

    bool IsExecuting() const { return !mExecuting.empty(); }
    bool HasRunningActions() const { return !mRunning.empty(); }
    bool HasAction(int handle) const;
    bool HasPendingCommands() const { return mPendingActions > 0; }

    /// For commands, while they run: makes the binding part of their action. False, and the binding is
    /// stopped and deleted, when no action is running, or when it needs one that may loop and this one may
    /// not.
    bool AddUpdateBinding(std::unique_ptr<UpdateBinding> binding, bool needsLooping);

    /// Of the action that is running, else of the trigger.
    const Math::Matrix43f& GetCurrentTransform() const;
    bool GetCurrentAllowsLooping() const;
    bool GetCurrentHasTransform() const;

    /// A target keeps its index when its object changes. The objects are not owned.
    void SetTarget(Key name, Target* target);

    /// Without effect when the name has another object by now.
    void RemoveTarget(Key name, const Target* target);

    /// -1 when there is none. In the next three -1 means the context's own object.
    int FindTargetIndex(Key name) const;
    int GetTargetMarkerIndex(int target, const char* name);
    bool GetTargetMarkerTransform(int target, int marker, Math::Matrix43f& out);

    /// Always false for the context's own object.
    bool TargetIntersectRay(int target, const MathPrim::Rayf& ray, Math::Vector3f& out);

    /// What the parameter "%key" of a command stands for; the key of "" when nothing was set.
    void SetAlias(Key key, Key value);
    Key GetAlias(Key key) const;

    /// Appends the names of the running actions, or draws them where they happen.
    void DescribeActions(std::string& text) const;

private:
    class RunningAction;
    class ExecutionScope;
    class VisitScope;

    struct TargetEntry
    {
        Key name;
        int index;
        Target* target;
    };

    struct Alias
    {
        Key key, value;
    };

    template<class Visit> void VisitActions(int handle, const Visit& visit);
    Target* FindTarget(int index) const;

    std::vector<Alias> mAliases;
    std::vector<TargetEntry> mTargets;
    int mNextTargetIndex = 1;
    const TriggerScope* mTrigger = nullptr;
    bool mIsDeferring = false;
    int mVisits = 0;         // of running actions, which must not be deleted meanwhile
    int mPendingActions = 0; // with commands that have not run yet
    std::vector<std::unique_ptr<RunningAction>> mRunning;
    std::vector<RunningAction*> mExecuting; // the last one is the current
};
}
