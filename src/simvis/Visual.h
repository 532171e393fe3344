#pragma once

#include "kits/calc/Observable.h"
#include "viz/Object.h"

class Visual;

class VisualObserver : public ast::Observer<VisualObserver>
{
public:
    /// The visual is still whole; it goes right afterwards.
    virtual void OnVisualDeleted(const Visual* visual) = 0;
};

/// Something to look at that has a place, markers, and perhaps a behaviour that moves it. The view manager
/// owns it.
class Visual : public Viz::Object, public ast::Observable<VisualObserver>
{
public:
    class Behaviour
    {
    public:
        virtual ~Behaviour() = default;

        /// With every update of the visual, and on the same thread.
        virtual bool Update(float seconds) = 0;

        /// Null: it is no longer the visual's behaviour.
        virtual void Attach(Visual* visual) = 0;
    };

    explicit Visual(int index) : Object(index) {}

    void Update(float seconds) override;
    void NotifyDeletion() override;
    void SetTransform(const Math::Matrix43f& transform) override { mTransform = transform; }
    const Math::Matrix43f& GetTransform() const override { return mTransform; }

    /// -1 when there is none.
    virtual int GetMarkerIndex(const char* name) const;

    /// In the world.
    virtual bool GetMarkerTransform(int marker, Math::Matrix43f& out) const;

    /// Whether the surface touches the sphere, and where.
    virtual bool QueryPoint(const MathPrim::Spheref& place, Math::Vector3f& out) const;

    /// precise: by the triangles, not by their box.
    virtual bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& hit, bool precise) const;

    /// Not owned; the owner sets null before it deletes the behaviour.
    void SetBehaviour(Behaviour* behaviour);
    Behaviour* GetBehaviour() const { return mBehaviour; }

private:
    Behaviour* mBehaviour = nullptr;
    Math::Matrix43f mTransform = Math::Identity43;
};

/// A pointer to a visual that becomes null when the visual goes. Main thread.
class ConstVisualPointerObs final : public VisualObserver
{
public:
    ConstVisualPointerObs() = default;
    ConstVisualPointerObs(const ConstVisualPointerObs&) = delete;
    ConstVisualPointerObs& operator=(const ConstVisualPointerObs&) = delete;

    void Set(const Visual* visual);
    Visual* Get() const { return mVisual; }

private:
    void OnVisualDeleted(const Visual*) override { Set(nullptr); }

    Visual* mVisual = nullptr;
};
