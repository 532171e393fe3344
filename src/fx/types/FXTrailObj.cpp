#include "fx/types/FXTrailObj.h"

using Math::Vector3f;

FXTrailObj::FXTrailObj(FXTrailType& type, FXObject* parent, uint8_t lod) : FXObject(type, parent), mLod(lod)
{
    mPhase.Start(type.hasRandomTile);
    mSegmentLifetime = FXRandomFactor(-type.lengthEpsilon) * type.length;
    mWidthFactor = FXRandomFactor(-type.widthEpsilon);
}

void FXTrailObj::Start()
{
    mHistory.clear();
    AddSegment();
    mTransform.row[0] = mHistory.back().xAxis;
    mTransform.row[1] = mHistory.back().yAxis;
    ComputeBounds();
}

/// A segment for here and now, which goes on from the newest one.
FXTrailObj::Segment FXTrailObj::MakeHead() const
{
    Segment head{mAge, 1, 0, GetPosition(), mTransform.row[0], mTransform.row[1]};
    if (Type().followTerrain != fx::FollowTerrain::None)
    {
        FXCollisionSurface::Hit surface;
        head.visibility = fx::FindSurface(Type().followTerrain, head.position, surface);
        head.position = surface.point;
        head.yAxis = Math::Normalize(head.yAxis - surface.normal * Math::Dot(head.yAxis, surface.normal));
        head.xAxis = Math::Normalize(Math::Cross(head.yAxis, surface.normal));
    }
    if (!mHistory.empty())
    {
        head.distance = mHistory.back().distance + Math::Length(head.position - mHistory.back().position);
    }
    return head;
}

void FXTrailObj::AddSegment()
{
    constexpr size_t most = 1024; // a trail whose cycle is shorter than its length is never trimmed
    mLastStart = GetPosition();
    mHistory.push_back(MakeHead());
    if (mHistory.size() > most)
    {
        mHistory.pop_front();
    }
}

void FXTrailObj::Record()
{
    const float movedSq = Math::LengthSquared(GetPosition() - mLastStart);
    const bool hasMoved = movedSq > 0.0001f;
    if (mHistory.empty() || (hasMoved && mHistory.size() == 1) || (movedSq > 0 && movedSq > Type().detail))
    {
        AddSegment();
    }
    else if (hasMoved)
    {
        mHistory.back() = MakeHead();
    }
}

/// Eats so many seconds off the tail.
void FXTrailObj::Trim(float seconds)
{
    for (; mHistory.size() > 1; mHistory.pop_front())
    {
        Segment& tail = mHistory[0];
        const Segment& next = mHistory[1];
        const float gap = next.birth - tail.birth;
        if (seconds <= gap && gap > 0)
        {
            const float share = seconds / gap;
            tail = {tail.birth + seconds,
                    MathPrim::Lerpf(tail.visibility, next.visibility, share),
                    tail.distance + Math::Length(next.position - tail.position) * share,
                    Vector3f::Lerp(tail.position, next.position, share),
                    Vector3f::Lerp(tail.xAxis, next.xAxis, share),
                    Vector3f::Lerp(tail.yAxis, next.yAxis, share)};
            return;
        }
        seconds -= gap;
    }
}

void FXTrailObj::Update(float seconds, bool isCatchUp)
{
    UpdateChildren(seconds, nullptr, mTransform, isCatchUp);
    if (mIsFinished)
    {
        return;
    }
    const FXTrailType& type = Type();
    mAge += seconds;
    if (const float wrapped = FXWrapAge(mAge, type.duration);
        type.loops && !IsStopRequested() && wrapped < mAge)
    {
        for (Segment& segment : mHistory)
        {
            segment.birth -= mAge - wrapped; // they stay as old as they are
        }
        mAge = wrapped;
    }
    mIsFinished = mAge > type.duration;
    if (mIsFinished)
    {
        return;
    }
    if (mAge > mSegmentLifetime && !mHistory.empty())
    {
        Trim(std::max(seconds, mAge - mSegmentLifetime - mHistory.front().birth));
    }
    mPhase.Advance(type.hasRandomTile, type.animationRate, FXClampedRatio(mAge, type.duration), seconds,
                   type.duration);
}

void FXTrailObj::Render(const FXRenderContext& context)
{
    if (!Type().IsEnabled() || !IsVisible())
    {
        return;
    }
    RenderChildren(context);
    if (FXRender* renderer = mIsFinished ? nullptr : Type().BeginDrawing(context.pass))
    {
        Record();
        DrawTrail(*renderer);
    }
}

bool FXTrailObj::ComputeBounds()
{
    if (mHistory.empty())
    {
        return false;
    }
    // With its width: it notes its way only while it is drawn, and a box without size never is.
    const float half = std::abs(Type().frameWidth.Evaluate(0) * mWidthFactor) * mScale / 2;
    SetBoundsAround(GetPosition(), half);
    for (const Segment& segment : mHistory)
    {
        FXExtend(mBounds, segment.position);
    }
    return true;
}

void FXTrailObj::OnCollide()
{
    SpawnCollisionEffect(Type().spawnFx.Get(), mLod, Type().inheritsScale);
}
