#pragma once

#include "fx/data/FXEnvironment.h"
#include "fx/data/FXObject.h"
#include "viz/Object.h"

class FXVizObjectManager;

/// A live effect as an object of the views, which update it, test whether it is seen and draw it. It owns the
/// effect.
class FXVizObject : public Viz::Object
{
public:
    /// The environment may be null. isAmbient: it is scenery, which can be switched off.
    FXVizObject(FXVizObjectManager& manager, FXObject& effect, FXEnvironment* environment, bool isAmbient);
    ~FXVizObject() override;

    // From blocks that are kept for the next ones.
    static void* operator new(size_t bytes);
    static void operator delete(void* block);

    static int GetLiveCount();
    FXObject& GetEffect() const { return *mEffect; }

    void Start();

    /// False: it is over, and goes at the next flush.
    bool Step(float seconds, bool isCatchUp);

    /// Tells the views where it is and whether it is shown.
    void UpdateRecord();

    /// It follows something, and is refreshed when that has moved: the next update leaves its record to that.
    void ExpectRefresh() { mIsMovedLater = true; }

    void Init() override;
    void Update(float seconds) override;
    void Render(const Viz::View& view) override;
    void OnEnterView() override;
    void OnLeaveView() override;
    const char* GetName() const override;
    int GetLayer(int) const override { return FirstTransparentLayer; }
    void SetTransform(const Math::Matrix43f& transform) override;
    const Math::Matrix43f& GetTransform() const override { return mEffect->GetTransform(); }
    void DebugPrint(const MathPrim::BoundingBox& bounds, float a, float b) override;
    void SetIndex(int newIndex) override;
    void UpdateViewDistance(const Math::Vector3f& eye, const Math::Vector3f& direction) override;

private:
    void SetInView(bool isInView);

    FXVizObjectManager& mManager;
    FXPtr<FXEnvironment> mEnvironment;
    std::unique_ptr<FXObject> mEffect; // goes before its environment
    bool mIsAmbient, mIsInView = false, mIsMovedLater = false;
    float mAge = 0; // seconds since it was started or shown
};
