#pragma once

#include <cstdint>

#include "fx/data/FXMemory.h"
#include "fx/data/FXType.h"
#include "kits/calc/Prefetch.h"
#include "kits/calc/Types.h"

class FXEnvironment;
struct FXEnvironmentState;

namespace MathPrim
{
class Camera;
struct Frustum;
}

/// The view that effects are being drawn for.
struct FXRenderContext
{
    const MathPrim::Camera& camera;
    const MathPrim::Frustum& frustum;
    uint32_t pass; // an FXPass
};

/// A live effect: one occurrence of a type, somewhere in the world. It owns its children, which are the parts
/// of a combo, the particles of a spray and the like. Those outside the effects hold an FXHandle instead.
class FXObject
{
public:
    /// In a block of FXMemory; null when that has none.
    template<class Object, class... Arguments> static FXObject* Create(Arguments&&... arguments)
    {
        static_assert(sizeof(Object) <= FXMemory::ObjectSize);
        return new Object(std::forward<Arguments>(arguments)...);
    }
    static void* operator new(size_t) noexcept { return FXMemory::Alloc(); }
    static void operator delete(void* block) { FXMemory::Free(block); }

    FXObject(const FXObject&) = delete;
    FXObject& operator=(const FXObject&) = delete;
    virtual ~FXObject();

    /// Once, when it has its place: takes on the look of its first moment.
    virtual void Start() = 0;

    /// isCatchUp: more time follows before it is drawn again, so only its age need be right.
    virtual void Update(float seconds, bool isCatchUp) = 0;
    virtual void Render(const FXRenderContext& context) = 0;

    /// False: the bounds say nothing but where it is.
    virtual bool ComputeBounds();
    virtual void OnCollide() {}

    // Where its visible part is within its own frame. False: not moved, not turned.
    virtual bool GetOffset(Math::Vector3f&) const { return false; }
    virtual bool GetRotation(Math::Matrix3f&) const { return false; }
    bool GetLocalTransform(Math::Matrix43f& out) const;

    virtual void SetTransform(const Math::Matrix43f& transform) { mTransform = transform; }
    virtual void SetPosition(const Math::Vector3f& position) { mTransform.row[3] = position; }
    virtual void SetVelocity(const Math::Vector3f& velocity) { mVelocity = velocity; }
    virtual void SetScale(float scale) { mScale = scale > 0 ? scale : 0; }
    virtual void SetLength(float length) { mLength = length > 0 ? length : 0; }

    /// Where it is in the frame of its environment.
    virtual void SetParentTransform(const Math::Matrix43f& transform) { mParentTransform = transform; }

    void SetVisibleRecursive(bool isVisible);

    /// Asks it to stop: what loops ends, what emits stops emitting. hard: its children, too.
    void MarkFinished(bool hard);

    FXType& GetType() const { return *mType; }
    FXObject* GetParent() const { return mParent; }
    FXObject* GetFirstChild() const { return mFirstChild; }
    FXObject* GetNextChild(const FXObject& child) const // null after the last
    {
        return child.mNext == mFirstChild ? nullptr : child.mNext;
    }

    const Math::Matrix43f& GetTransform() const { return mTransform; }
    const Math::Matrix43f& GetParentTransform() const { return mParentTransform; }
    const Math::Vector3f& GetPosition() const { return mTransform.row[3]; }
    const Math::Vector3f& GetVelocity() const { return mVelocity; }
    const MathPrim::BoundingBox& GetBounds() const { return mBounds; }
    float GetScale() const { return mScale; }
    float GetLength() const { return mLength; }
    float GetRadius() const { return mRadius; } // for collisions

    bool IsVisible() const { return mIsVisible; }
    bool IsStopRequested() const { return mIsStopRequested; }
    bool IsFinished() const { return mIsFinished; }

    /// Nothing of it is left to see: its owner deletes it.
    bool IsOver() const { return mIsFinished && !mFirstChild; }

    /// Of all classes, children included.
    static int GetLiveCount();

    FXEnvironmentState* environmentState = nullptr;
    int index = -1;           // in the object manager
    bool hasCollided = false; // for its environment

protected:
    FXObject(FXType& type, FXObject* parent);

    /// It was shown or hidden.
    virtual void SetShown(bool) {}

    /// Null when the type doesn't appear at that level of detail, or the pool is full.
    FXObject* CreateChild(FXType& type, uint8_t lod, FXEnvironment* environment = nullptr);

    /// What a hit leaves behind, unless the last one's still lasts. The type may be null.
    void SpawnCollisionEffect(FXType* type, uint8_t lod, bool inheritsScale);

    // These two delete the children that are over. The environment may be null.
    void StartChildren();
    void UpdateChildren(float seconds, FXEnvironment* environment, const Math::Matrix43f& parent,
                        bool isCatchUp);
    void RenderChildren(const FXRenderContext& context, bool isReversed = false);

    /// The visit may delete the child.
    template<class Visit> void VisitChildren(const Visit& visit)
    {
        for (FXObject *child = mFirstChild, *next = nullptr; child; child = next)
        {
            next = GetNextChild(*child);
            Prefetch(next, FXMemory::ObjectSize);
            visit(*child);
        }
    }

    /// The cube around a point, with its own position and what its children cover.
    void SetBoundsAround(const Math::Vector3f& centre, float half);
    void SetRadius(float radius) { mRadius = radius > 0.01f ? radius : 0.01f; }

    bool mIsFinished = false;
    Math::Matrix43f mTransform = Math::Identity43;
    float mScale = 1, mLength = 1;
    MathPrim::BoundingBox mBounds{{-0.1f, -0.1f, -0.1f}, {0.1f, 0.1f, 0.1f}};

private:
    bool MergeChildBounds();

    bool mIsVisible = true, mIsStopRequested = false, mIsStopSoft = false;
    float mRadius = 0.1f;
    Math::Vector3f mVelocity{0, 0, 0};
    Math::Matrix43f mParentTransform = Math::Identity43;
    FXPtr<FXType> mType;
    FXObject* mParent;
    FXObject* mFirstChild = nullptr;
    FXObject *mNext = this, *mPrevious = this; // a ring with its siblings
};

/// A live effect whose children go wherever it goes.
class FXGroupObject : public FXObject
{
public:
    void SetTransform(const Math::Matrix43f& transform) override;
    void SetPosition(const Math::Vector3f& position) override;
    void SetVelocity(const Math::Vector3f& velocity) override;
    void SetScale(float scale) override;
    void SetLength(float length) override;
    void SetParentTransform(const Math::Matrix43f& transform) override;

protected:
    using FXObject::FXObject;
};

/// Grows a box to hold another one, or a point.
inline void FXExtend(MathPrim::BoundingBox& box, const Math::Vector3f& low, const Math::Vector3f& high)
{
    box.min = {std::min(box.min.x, low.x), std::min(box.min.y, low.y), std::min(box.min.z, low.z)};
    box.max = {std::max(box.max.x, high.x), std::max(box.max.y, high.y), std::max(box.max.z, high.z)};
}
inline void FXExtend(MathPrim::BoundingBox& box, const Math::Vector3f& point)
{
    FXExtend(box, point, point);
}
