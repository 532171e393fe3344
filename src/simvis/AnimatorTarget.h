#pragma once

#include <memory>
#include <vector>

#include "dca/Context.h"
#include "simvis/Visual.h"

class AnimatorVisual;

namespace AnimatorTarget
{
/// What actions aim at under one name: another visual, or a fixed place. When the visual goes, the place
/// where it was last asked for stays.
class Target final : public dca::Context::Target
{
public:
    explicit Target(dca::Key name) : mName(name) {}

    int GetMarkerIndex(const char* name) override;
    bool GetMarkerTransform(int marker, Math::Matrix43f& out) override;
    bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out) override;

    dca::Key GetName() const { return mName; }
    Visual* GetVisual() const { return mWatcher.Get(); }
    void Follow(const Visual* visual) { mWatcher.Set(visual); }
    void StayAt(const Math::Matrix43f& transform);

private:
    dca::Key mName;
    ConstVisualPointerObs mWatcher;
    Math::Matrix43f mTransform = Math::Identity43;
};
}

/// Owns the targets of one context. Main thread.
class AnimatorTargetList
{
public:
    ~AnimatorTargetList() { BindContext(nullptr); }

    /// Takes all targets from the old context to the new one, which must outlive the binding. Null: to none.
    void BindContext(dca::Context* context);

    // What was set last for a name holds. The visual may be null.
    void SetTargetVisual(dca::Key name, const Visual* visual) { Get(name).Follow(visual); }
    void SetTargetTransform(dca::Key name, const Math::Matrix43f& transform) { Get(name).StayAt(transform); }

    /// Null unless the target follows an animator visual.
    AnimatorVisual* FindTargetVisual(dca::Key name) const;

private:
    AnimatorTarget::Target* Find(dca::Key name) const;
    AnimatorTarget::Target& Get(dca::Key name);

    dca::Context* mContext = nullptr;
    std::vector<std::unique_ptr<AnimatorTarget::Target>> mTargets;
};
