#include "fx/types/FXStreamerObj.h"

#include "fx/data/FXEnvironment.h"

using Math::Vector3f;

/// One drawing of a streamer, from head to tail.
class FXStreamerObj::Ribbon
{
public:
    Ribbon(const FXStreamerObj& streamer, FXRender& renderer)
        : mStreamer(streamer), mType(streamer.Type()), mSegments(streamer.mSegments), mRenderer(renderer),
          mEye(renderer.GetCamera().position), mIsEmitting(!streamer.IsStopRequested()),
          mOldest(mSegments.size() - std::min(mSegments.size(), MostSegments)),
          mHeadAge(mIsEmitting ? 0 : mSegments.back().age),
          mSpan(std::max(std::min(mSegments[mOldest].age - mHeadAge, streamer.GetSegmentLifetime()), 1e-6f)),
          mHead(mIsEmitting ? streamer.GetPosition() : mSegments.back().position),
          mModel(mType.MakeVertex(0, streamer.mPhase.value))
    {
        if (mType.meterPerU != 0)
        {
            mFirstU = -streamer.mScroll - streamer.mTravelled / mType.meterPerU;
        }
    }

    void Draw()
    {
        const int count = int(mSegments.size() - mOldest);
        mCutsLeft = fx::ToCount(std::abs(MakeSection(mSegments[mOldest]).u - mFirstU) / (1 - 2 * Margin));
        const int sections = count + 2 * mCutsLeft;
        if (!mRenderer.BeginPrimitive(FXRender::Triangles, 3 * sections + 3, 12 * sections))
        {
            return;
        }
        if (mIsEmitting)
        {
            Section head = MakeSection({0, mType.frameWidthEpsilon.Evaluate(0), mHead, fx::Zero});
            head.side = Math::Cross(mStreamer.mTransform.row[1], Math::Normalize(mEye - mHead));
            GoTo(head);
        }
        for (size_t i = mSegments.size(); i-- > mOldest;)
        {
            Section section = MakeSection(mSegments[i]);
            if (mHasBegun && Math::Length(section.position - mLast.position) < 0.01f)
            {
                continue;
            }
            const Vector3f way = i > 0 ? mSegments[i - 1].position - section.position
                                       : section.position - mSegments[1].position;
            section.side = Math::Normalize(Math::Cross(way, mEye - section.position));
            GoTo(section);
        }
    }

private:
    static constexpr size_t MostSegments = 127;
    static constexpr float Margin = 0.02f; // of u, at the borders of a tile

    struct Section
    {
        Vector3f position, side;
        float half;
        float along; // 0 at the head, 1 at the tail
        float u;
    };

    Section MakeSection(const Segment& segment) const
    {
        const float width = mType.frameWidth.Evaluate(FXClampedRatio(segment.age, mType.duration));
        const float along = std::clamp((segment.age - mHeadAge) / mSpan, 0.0f, 1.0f);
        const float u =
            mType.meterPerU != 0 ? Math::Length(segment.position - mHead) / mType.meterPerU : along;
        return {segment.position, fx::Zero, width * segment.widthFactor * mStreamer.mScale / 2, along,
                mFirstU + u};
    }

    /// A texture that doesn't wrap is laid on tile by tile, with two cross-sections at each seam.
    void GoTo(const Section& to)
    {
        if (mType.addressMode == FXAddressMode::Wrap)
        {
            Add(to, to.u);
            return;
        }
        const Section from = mHasBegun ? mLast : to;
        if (!mHasBegun)
        {
            mTile = std::floor(to.u);
        }
        for (; mCutsLeft > 0 && (to.u > mTile + 1 || to.u < mTile); --mCutsLeft)
        {
            const bool rises = to.u > mTile;
            const float share = MathPrim::ClampMinMax((mTile + rises - from.u) / (to.u - from.u), 1, 0);
            const Section seam{Vector3f::Lerp(from.position, to.position, share),
                               Vector3f::Lerp(from.side, to.side, share),
                               MathPrim::Lerpf(from.half, to.half, share),
                               MathPrim::Lerpf(from.along, to.along, share), mTile + rises};
            Add(seam, rises ? 1 - Margin : Margin);
            Add(seam, rises ? Margin : 1 - Margin);
            mTile += rises ? 1 : -1;
        }
        Add(to, MathPrim::ClampMinMax(to.u - mTile, 1 - Margin, Margin));
    }

    void Add(const Section& section, float u)
    {
        mLast = section;
        mHasBegun = true;
        FXBatchVertex middle = mModel;
        middle.position = section.position;
        middle.normal = Math::Normalize(mEye - section.position);
        middle.colour = fx::MultiplyColours(mType.colour.Evaluate(section.along), mStreamer.mMaster);
        middle.uv.x = u;
        fx::AddSection(mRenderer, middle, section.side * section.half, section.side, -section.side);
    }

    const FXStreamerObj& mStreamer;
    const FXStreamerType& mType;
    const std::deque<Segment>& mSegments;
    FXRender& mRenderer;
    const Vector3f mEye;
    const bool mIsEmitting;
    const size_t mOldest; // of the segments that are drawn
    const float mHeadAge, mSpan;
    const Vector3f mHead;
    const FXBatchVertex mModel;
    float mFirstU = 0;
    Section mLast{};
    bool mHasBegun = false;
    float mTile = 0;   // the whole number of u at which the present one begins
    int mCutsLeft = 0; // that there is room for
};

FXStreamerObj::FXStreamerObj(FXStreamerType& type, FXObject* parent) : FXObject(type, parent)
{
    mPhase.Start(type.hasRandomTile);
    mStreamerLength = type.length * FXRandomFactor(-type.lengthEpsilon);
    SetRadius(0);
}

void FXStreamerObj::Start()
{
    mSegments.clear();
    mTravelled = 0;
    ComputeBounds();
}

void FXStreamerObj::SetTransform(const Math::Matrix43f& transform)
{
    mTravelled += Math::Length(transform.row[3] - GetPosition());
    FXObject::SetTransform(transform);
}

/// Without a speed its length counts as seconds.
float FXStreamerObj::GetSegmentLifetime() const
{
    return mStreamerLength * mLength / (Type().speed > 0 ? Type().speed : 1);
}

void FXStreamerObj::Emit(float t)
{
    constexpr size_t most = 512; // four times what is drawn
    const FXStreamerType& type = Type();
    const float speed = type.speed * (type.scalesSpeed ? mScale : 1);
    mSegments.push_back({0, type.frameWidthEpsilon.Evaluate(t), GetPosition(), mTransform.row[1] * speed});
    if (mSegments.size() > most)
    {
        mSegments.pop_front();
    }
}

void FXStreamerObj::MoveSegments(float seconds, float lifetime)
{
    constexpr float earthGravity = 9.81f, dragSeconds = 0.1f;
    const FXStreamerType& type = Type();
    Vector3f pull = FXGetWind() * std::min(type.wind * mScale, 1.0f);
    pull.y -= earthGravity * type.gravity * mScale;
    for (Segment& segment : mSegments)
    {
        const float alive = std::clamp(lifetime - segment.age, 0.0f, seconds);
        segment.age += seconds;
        segment.velocity =
            (segment.velocity + pull * alive) * (1 - type.drag * std::min(alive / dragSeconds, 1.0f));
        segment.position += segment.velocity * alive;
    }
    // one expired segment stays, so that the ribbon has its full length
    while (mSegments.size() > 1 && mSegments[1].age > lifetime)
    {
        mSegments.pop_front();
    }
}

void FXStreamerObj::Update(float seconds, bool)
{
    // Smoke that comes into view gets the time since it was last seen at once. One step as long as that would
    // draw it as a straight line: what is still there of it grows as if it had been watched.
    constexpr float longestStep = 0.2f;
    const float watched = GetSegmentLifetime() + 3 * longestStep; // until nothing older is left
    if (seconds > watched)
    {
        Step(seconds - watched);
        seconds = watched;
    }
    for (; seconds > longestStep; seconds -= longestStep)
    {
        Step(longestStep);
    }
    Step(seconds);
}

void FXStreamerObj::Step(float seconds)
{
    if (mIsFinished)
    {
        return;
    }
    const FXStreamerType& type = Type();
    if (mSegments.empty())
    {
        Emit(0);
    }
    mAge = type.loops ? FXWrapAge(mAge + seconds, type.duration) : mAge + seconds;
    const float t = FXClampedRatio(mAge, type.duration);
    mPhase.Advance(type.hasRandomTile, type.animationRate, t, seconds, type.duration);
    if (type.meterPerU != 0 && type.speed != 0)
    {
        mScroll = std::fmod(mScroll + type.uSpeed * seconds / type.meterPerU, 1.0f);
    }

    const float gapSq = Math::LengthSquared(GetPosition() - mSegments.back().position);
    const float lifetime = GetSegmentLifetime();
    const bool hasRunDry = mSegments.back().age > lifetime && gapSq > 0; // the gap would never grow
    if (!IsStopRequested() && (gapSq > type.detail * type.length * mScale || hasRunDry))
    {
        Emit(t);
    }
    MoveSegments(seconds, lifetime);
    mMaster = type.masterColour.Evaluate(t);
    if (mAge > type.duration)
    {
        MarkFinished(true);
    }
    mIsFinished = IsStopRequested() && mSegments.size() <= 1;
}

void FXStreamerObj::Render(const FXRenderContext& context)
{
    FXRender* renderer = Type().IsEnabled() && IsVisible() ? Type().BeginDrawing(context.pass) : nullptr;
    if (renderer && mSegments.size() >= 3)
    {
        Ribbon(*this, *renderer).Draw();
    }
}

bool FXStreamerObj::ComputeBounds()
{
    if (mSegments.empty())
    {
        return false;
    }
    // With its width: smoke that rises straight would have a box that covers nothing.
    mBounds = {GetPosition(), GetPosition()};
    const float width = Type().frameWidth.Evaluate(FXClampedRatio(mSegments.front().age, Type().duration));
    const float half = std::abs(width) * mScale / 2;
    for (const Segment& segment : mSegments)
    {
        FXExtend(mBounds, segment.position);
    }
    mBounds.min -= Vector3f{half, half, half};
    mBounds.max += Vector3f{half, half, half};
    return true;
}
