#pragma once

#include <deque>

#include "fx/data/FXObject.h"
#include "fx/types/FXShapes.h"
#include "fx/types/FXStreamerType.h"

/// A live streamer. Once it is told to stop it lasts until its last segment has expired.
class FXStreamerObj : public FXObject
{
public:
    struct Segment
    {
        float age, widthFactor;
        Math::Vector3f position, velocity;
    };

    FXStreamerObj(FXStreamerType& type, FXObject* parent);

    void Start() override;
    void Update(float seconds, bool isCatchUp) override;
    void Render(const FXRenderContext& context) override;
    bool ComputeBounds() override;
    void SetTransform(const Math::Matrix43f& transform) override;

    const std::deque<Segment>& GetSegments() const { return mSegments; } // the oldest first

private:
    class Ribbon;

    const FXStreamerType& Type() const { return static_cast<const FXStreamerType&>(GetType()); }
    float GetSegmentLifetime() const;
    void Step(float seconds);
    void Emit(float t);
    void MoveSegments(float seconds, float lifetime);

    std::deque<Segment> mSegments;
    float mAge = 0;
    float mStreamerLength;
    float mTravelled = 0;
    float mScroll = 0; // of the texture, in u
    fx::TilePhase mPhase;
    MathPrim::PackedColour mMaster = fx::White;
};
