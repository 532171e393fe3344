#pragma once

#include <deque>

#include "fx/data/FXObject.h"
#include "fx/types/FXTrailType.h"

/// A live trail. It notes where it is whenever it is drawn.
class FXTrailObj : public FXObject
{
public:
    struct Segment
    {
        float birth;      // the trail's age when it was here
        float visibility; // 0 over the wrong kind of surface
        float distance;   // along the trail, growing towards the head
        Math::Vector3f position, xAxis, yAxis;
    };

    FXTrailObj(FXTrailType& type, FXObject* parent, uint8_t lod);

    void Start() override;
    void Update(float seconds, bool isCatchUp) override;
    void Render(const FXRenderContext& context) override;
    bool ComputeBounds() override;
    void OnCollide() override;

    const std::deque<Segment>& GetHistory() const { return mHistory; } // the oldest first

private:
    class Ribbon;

    const FXTrailType& Type() const { return static_cast<const FXTrailType&>(GetType()); }
    Segment MakeHead() const;
    void AddSegment();
    void Record();
    void Trim(float seconds);
    void DrawTrail(FXRender& renderer) const;

    std::deque<Segment> mHistory;
    Math::Vector3f mLastStart{0, 0, 0}; // where the newest segment was begun
    float mAge = 0;
    float mSegmentLifetime, mWidthFactor;
    fx::TilePhase mPhase;
    uint8_t mLod;
};
