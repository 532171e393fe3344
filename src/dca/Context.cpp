#include "dca/Context.h"

#include <algorithm>
#include <memory_resource>

#include "dca/KeyText.h"
#include "kits/calc/BitArray.h"
#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "kits/core/DebugRender.h"
#include "kits/fault/Fault.h"

namespace dca
{
namespace
{
// Deeper than any sensible data goes: an action that starts itself at once ends here.
constexpr size_t maxNesting = 64;

constexpr DebugRender::Colour white = 0xFFFFFFFF;

/// Every footstep of every soldier is an action, so their memory is used again. Any thread, also after exit.
std::pmr::memory_resource& GetActionMemory()
{
    static auto& memory = *new std::pmr::synchronized_pool_resource;
    return memory;
}
}

/// One run of an action.
class Context::RunningAction
{
public:
    RunningAction(const Action& action, Context& context, Data* data, float timeOffset)
        : mAction(action), mContext(context), mData(data), mTimeOffset(timeOffset),
          mHandle(context.mTrigger ? context.mTrigger->mHandle : 0),
          mAllowsLooping(context.mTrigger && context.mTrigger->mAllowsLooping),
          mHasTransform(context.mTrigger && context.mTrigger->mHasTransform),
          mTransform(mHasTransform ? context.mTrigger->mTransform : Math::Identity43),
          mDone(uint32_t(action.GetCommands().size())), mHasCommands(!action.GetCommands().empty())
    {
        context.mPendingActions += mHasCommands;
    }
    ~RunningAction() { ForgetCommands(); }
    RunningAction(const RunningAction&) = delete;
    RunningAction& operator=(const RunningAction&) = delete;

    static void* operator new(size_t bytes) { return GetActionMemory().allocate(bytes); }
    static void operator delete(void* block, size_t bytes) { GetActionMemory().deallocate(block, bytes); }

    int GetHandle() const { return mHandle; }
    bool AllowsLooping() const { return mAllowsLooping; }
    bool HasTransform() const { return mHasTransform; }
    const Math::Matrix43f& GetTransform() const { return mTransform; }
    void SetTransform(const Math::Matrix43f& transform) { mTransform = transform; }
    const char* GetName() const { return GetText(mAction.GetName()).data(); }

    bool IsOver() const { return mIsKilled || (!mHasCommands && mBindings.empty()); }

    void Add(std::unique_ptr<UpdateBinding> binding) { mBindings.push_back(std::move(binding)); }

    void Stop()
    {
        VisitBindings([](UpdateBinding& binding) { binding.Stop(); });
        ForgetCommands();
    }
    void Notify(uint8_t value)
    {
        VisitBindings([=](UpdateBinding& binding) { binding.Notify(value); });
    }
    void Kill() { mIsKilled = true; }

    void StopLater() { mMustStop = !mIsKilled; }
    void NotifyLater(uint8_t value)
    {
        mMustNotify = !mIsKilled;
        mNotifyValue = value;
    }

    void Update(float seconds);
    void FetchBindings() const
    {
        for (const auto& binding : mBindings)
        {
            Prefetch(binding.get(), sizeof *binding);
        }
    }

    /// Runs the commands whose time has come.
    void Advance(float seconds, bool immediateOnly);

private:
    /// A binding may add others, which are not visited.
    template<class Visit> void VisitBindings(const Visit& visit)
    {
        for (size_t i = 0, count = mBindings.size(); i < count; ++i)
        {
            if (mBindings[i])
            {
                visit(*mBindings[i]);
            }
        }
    }
    void UpdateBindings(float seconds);
    void ForgetCommands() { mContext.mPendingActions -= std::exchange(mHasCommands, false); }

    const Action mAction; // shares the commands, so they outlive their action
    Context& mContext;
    Data* const mData;
    const float mTimeOffset;
    const int mHandle;
    const bool mAllowsLooping, mHasTransform;
    Math::Matrix43f mTransform;
    float mElapsed = 0;
    BitArray mDone;
    bool mHasCommands; // that have not run yet
    bool mIsKilled = false, mMustStop = false, mMustNotify = false;
    uint8_t mNotifyValue = 0;

    // Few actions have more bindings than there is room for here.
    alignas(void*) std::byte mBindingRoom[8 * sizeof(void*)];
    std::pmr::monotonic_buffer_resource mBindingMemory{mBindingRoom, sizeof mBindingRoom};
    std::pmr::vector<std::unique_ptr<UpdateBinding>> mBindings{&mBindingMemory}; // null: ended in this update
};

/// Makes an action the current one.
class Context::ExecutionScope
{
public:
    ExecutionScope(Context& context, RunningAction& action) : mStack(context.mExecuting)
    {
        mStack.push_back(&action);
    }
    ~ExecutionScope() { mStack.pop_back(); }
    ExecutionScope(const ExecutionScope&) = delete;
    ExecutionScope& operator=(const ExecutionScope&) = delete;

private:
    std::vector<RunningAction*>& mStack;
};

/// Killed actions stay where they are meanwhile; the next update removes them.
class Context::VisitScope
{
public:
    explicit VisitScope(Context& context) : mVisits(context.mVisits) { ++mVisits; }
    ~VisitScope() { --mVisits; }
    VisitScope(const VisitScope&) = delete;
    VisitScope& operator=(const VisitScope&) = delete;

private:
    int& mVisits;
};

void Context::RunningAction::UpdateBindings(float seconds)
{
    const ExecutionScope scope(mContext, *this);
    for (size_t i = 0, count = mBindings.size(); i < count && !mIsKilled; ++i)
    {
        if (!mBindings[i]->Update(mContext, seconds))
        {
            mBindings[i].reset();
        }
    }
    std::erase(mBindings, nullptr);
}

void Context::RunningAction::Update(float seconds)
{
    if (mMustStop)
    {
        mMustStop = false;
        Stop();
    }
    if (mMustNotify)
    {
        mMustNotify = false;
        Notify(mNotifyValue);
    }
    if (!mIsKilled)
    {
        UpdateBindings(seconds);
    }
    if (!mIsKilled)
    {
        Advance(seconds, false);
    }
}

void Context::RunningAction::Advance(float seconds, bool immediateOnly)
{
    const ExecutionScope scope(mContext, *this);
    mElapsed += seconds;
    const CommandBPDatabase* database = CommandBPDatabase::Instance();
    if (!database || !mHasCommands || mTimeOffset > mElapsed)
    {
        return;
    }
    bool haveAllRun = true;
    for (uint32_t i = 0; i < mAction.GetCommandCount(); ++i)
    {
        const Command& command = mAction.GetCommand(i);
        const float due = command.time + mTimeOffset;
        if (mDone.Get(i))
        {
            continue;
        }
        if (due > mElapsed || (immediateOnly && !database->FunctionIsImmediate(command.GetName())))
        {
            haveAllRun = false;
            continue;
        }
        mDone.Set(i, true);
        database->ExecuteFunction(command, due > 0 ? mElapsed - due : 0, &mContext, mData);
        if (!mHasCommands || mIsKilled)
        {
            return; // the command has stopped its own action
        }
    }
    if (haveAllRun)
    {
        ForgetCommands();
    }
}

Context::TriggerScope::TriggerScope(Context& context, int handle, bool allowsLooping,
                                    const Math::Matrix43f* transform)
    : mContext(context), mOuter(context.mTrigger), mHandle(handle),
      mAllowsLooping(handle != 0 && allowsLooping), mHasTransform(handle != 0 && transform),
      mTransform(mHasTransform ? *transform : Math::Identity43)
{
    context.mTrigger = this;
}

Context::TriggerScope::~TriggerScope()
{
    mContext.mTrigger = mOuter;
}

Context::Context() = default;
Context::~Context() = default;

int Context::TriggerEvent(Key, bool, float, const Math::Matrix43f*)
{
    return 0;
}

void Context::StopTrigger(int) {}

/// The actions of one handle, those included that are just being started.
template<class Visit> void Context::VisitActions(int handle, const Visit& visit)
{
    const VisitScope scope(*this);
    std::vector<RunningAction*> found; // mostly stays empty: every animation that ends asks
    for (const auto& action : mRunning)
    {
        if (action->GetHandle() == handle)
        {
            found.push_back(action.get());
        }
    }
    for (RunningAction* action : mExecuting)
    {
        if (action->GetHandle() == handle && std::find(found.begin(), found.end(), action) == found.end())
        {
            found.push_back(action);
        }
    }
    for (RunningAction* action : found)
    {
        visit(*action);
    }
}

void Context::StartAction(const Action& action, Data* data, float timeOffset)
{
    if (mExecuting.size() >= maxNesting)
    {
        dbWarningfAux(dbChannel("ART"), "Action [%s] starts itself without end.", GetText(action.GetName()));
        return;
    }
    auto running = std::make_unique<RunningAction>(action, *this, data, timeOffset);
    running->Advance(0, mIsDeferring);
    if (!running->IsOver())
    {
        mRunning.push_back(std::move(running));
    }
}

void Context::StopAction(int handle)
{
    VisitActions(handle, [this](RunningAction& action) {
        if (mIsDeferring)
        {
            action.StopLater();
        }
        else
        {
            action.Stop();
        }
    });
}

void Context::KillActions(int handle)
{
    VisitActions(handle, [](RunningAction& action) { action.Kill(); });
    if (!mIsDeferring && mVisits == 0 && !IsExecuting())
    {
        std::erase_if(mRunning, [=](const auto& action) { return action->GetHandle() == handle; });
    }
}

void Context::KillAll()
{
    for (const auto& action : mRunning)
    {
        action->Kill();
    }
    for (RunningAction* action : mExecuting)
    {
        action->Kill();
    }
    if (!mIsDeferring && mVisits == 0 && !IsExecuting())
    {
        mRunning.clear();
    }
}

void Context::BroadcastToBindings(uint8_t value)
{
    const VisitScope scope(*this);
    // By position: a binding may start further actions.
    for (size_t i = 0; i < mRunning.size(); ++i)
    {
        if (mIsDeferring)
        {
            mRunning[i]->NotifyLater(value);
        }
        else
        {
            mRunning[i]->Notify(value);
        }
    }
}

void Context::NotifyActions(int handle, uint8_t value)
{
    VisitActions(handle, [=](RunningAction& action) { action.Notify(value); });
}

void Context::SetActionTransform(int handle, const Math::Matrix43f& transform)
{
    VisitActions(handle, [&](RunningAction& action) { action.SetTransform(transform); });
}

void Context::FetchForUpdate(int updatesBefore) const
{
    if (updatesBefore == 4)
    {
        Prefetch(this, sizeof *this);
    }
    else if (updatesBefore == 3)
    {
        Prefetch(mRunning.data(), mRunning.size() * sizeof mRunning[0]);
    }
    else
    {
        for (const auto& action : mRunning)
        {
            if (updatesBefore == 2)
            {
                Prefetch(action.get(), sizeof *action);
            }
            else
            {
                action->FetchBindings();
            }
        }
    }
}

void Context::Update(float seconds)
{
    const VisitScope scope(*this);
    for (size_t i = 0; i < mRunning.size();)
    {
        RunningAction& action = *mRunning[i];
        action.Update(seconds);
        if (!action.IsOver())
        {
            ++i;
            continue;
        }
        // The last one takes the place and is updated next.
        const std::unique_ptr<RunningAction> over = std::move(mRunning[i]);
        if (i + 1 < mRunning.size())
        {
            mRunning[i] = std::move(mRunning.back());
        }
        mRunning.pop_back();
    }
}

bool Context::HasAction(int handle) const
{
    return std::any_of(mRunning.begin(), mRunning.end(),
                       [=](const auto& action) { return action->GetHandle() == handle; });
}

bool Context::AddUpdateBinding(std::unique_ptr<UpdateBinding> binding, bool needsLooping)
{
    if (!IsExecuting() || (needsLooping && !mExecuting.back()->AllowsLooping()))
    {
        binding->Stop();
        return false;
    }
    mExecuting.back()->Add(std::move(binding));
    return true;
}

const Math::Matrix43f& Context::GetCurrentTransform() const
{
    if (IsExecuting())
    {
        return mExecuting.back()->GetTransform();
    }
    return mTrigger ? mTrigger->mTransform : Math::Identity43;
}

bool Context::GetCurrentAllowsLooping() const
{
    return IsExecuting() ? mExecuting.back()->AllowsLooping() : mTrigger && mTrigger->mAllowsLooping;
}

bool Context::GetCurrentHasTransform() const
{
    return IsExecuting() && mExecuting.back()->HasTransform();
}

void Context::SetTarget(Key name, Target* target)
{
    const auto found = std::find_if(mTargets.begin(), mTargets.end(),
                                    [=](const TargetEntry& entry) { return entry.name == name; });
    if (found == mTargets.end())
    {
        mTargets.push_back({name, mNextTargetIndex++, target});
    }
    else
    {
        found->target = target;
    }
}

void Context::RemoveTarget(Key name, const Target* target)
{
    std::erase_if(mTargets,
                  [=](const TargetEntry& entry) { return entry.name == name && entry.target == target; });
}

int Context::FindTargetIndex(Key name) const
{
    const auto found = std::find_if(mTargets.begin(), mTargets.end(),
                                    [=](const TargetEntry& entry) { return entry.name == name; });
    return found == mTargets.end() ? -1 : found->index;
}

Context::Target* Context::FindTarget(int index) const
{
    const auto found = std::find_if(mTargets.begin(), mTargets.end(),
                                    [=](const TargetEntry& entry) { return entry.index == index; });
    return found == mTargets.end() ? nullptr : found->target;
}

int Context::GetTargetMarkerIndex(int target, const char* name)
{
    if (target == -1)
    {
        return GetMarkerIndex(name);
    }
    Target* object = FindTarget(target);
    return object ? object->GetMarkerIndex(name) : -1;
}

bool Context::GetTargetMarkerTransform(int target, int marker, Math::Matrix43f& out)
{
    if (target == -1)
    {
        return GetMarkerTransform(marker, out);
    }
    Target* object = FindTarget(target);
    return object && object->GetMarkerTransform(marker, out);
}

bool Context::TargetIntersectRay(int target, const MathPrim::Rayf& ray, Math::Vector3f& out)
{
    Target* object = FindTarget(target);
    return object && object->IntersectRay(ray, out);
}

void Context::SetAlias(Key key, Key value)
{
    const auto found =
        std::find_if(mAliases.begin(), mAliases.end(), [=](const Alias& alias) { return alias.key == key; });
    if (found == mAliases.end())
    {
        mAliases.push_back({key, value});
    }
    else
    {
        found->value = value;
    }
}

Key Context::GetAlias(Key key) const
{
    const auto found =
        std::find_if(mAliases.begin(), mAliases.end(), [=](const Alias& alias) { return alias.key == key; });
    return found == mAliases.end() ? GetKey("") : found->value;
}

void Context::DescribeActions(std::string& text) const
{
    for (const auto& action : mRunning)
    {
        if (action->HasTransform())
        {
            const Math::Vector3f position =
                MathPrim::TransformPoint(action->GetTransform().row[3], GetTransform());
            DebugRender::Draw(DebugRender::Text3D{position, action->GetName(), white},
                              DebugRender::GlobalFrame);
        }
        else
        {
            text += action->GetName();
            text += '\n';
        }
    }
}
}
