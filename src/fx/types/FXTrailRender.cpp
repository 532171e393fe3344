#include "fx/types/FXTrailObj.h"

using Math::Vector3f;

/// One drawing of a trail, from head to tail.
///
/// Textures lie side by side on their page, so u keeps away from whole numbers: where it passes one, the
/// ribbon is cut and goes on behind a small jump.
class FXTrailObj::Ribbon
{
public:
    Ribbon(const FXTrailObj& trail, FXRender& renderer)
        : mTrail(trail), mType(trail.Type()), mRenderer(renderer), mEye(renderer.GetCamera().position),
          mCount(int(std::min(trail.mHistory.size(), MostSegments))),
          mHead(trail.mHistory[size_t(mCount - 1)]), mTail(trail.mHistory.front()),
          mModel(mType.MakeVertex(0, trail.mPhase.value))
    {
        mIsLine = mType.lineDistance >= 0 && FXPointSegmentDistanceSq(mHead.position, mEye, mTail.position) >=
                                                 mType.lineDistance * mType.lineDistance;
        mSpan = std::max(std::min(mHead.birth - mTail.birth, trail.mSegmentLifetime), 1e-6f);
        const float t = FXClampedRatio(trail.mAge, mType.duration);
        mMaster = mType.masterColour.Evaluate(t);
        mFade = t > mType.fadeOutTime ? (t - mType.fadeOutTime) / (1 - mType.fadeOutTime) : 0;
        mToEye = Math::Normalize(mEye - mHead.position);
        mSide = Math::Normalize(Math::Cross(mToEye, mHead.yAxis));
        if (mType.billboard == FXTrailType::Billboard::Fake)
        {
            const auto newest = trail.mHistory.rbegin();
            mSide = Math::Normalize(Math::Cross(mToEye, newest[0].position - newest[1].position));
        }
    }

    void Draw()
    {
        if (!Reserve())
        {
            return;
        }
        for (int i = mCount - 1; i >= 0; --i)
        {
            Section section = MakeSection(mTrail.mHistory[size_t(i)]);
            if (i < mCount - 1)
            {
                CutBefore(section);
            }
            Add(section);
        }
    }

private:
    static constexpr size_t MostSegments = 127;
    static constexpr float Margin = 0.02f, Slack = 0.001f; // of u

    struct Section
    {
        Vector3f position, reach; // to one edge
        Vector3f side, toEye;     // the normals of that edge and of the middle
        MathPrim::PackedColour colour;
        float u;
    };

    bool Reserve()
    {
        const float range = mType.meterPerU != 0
                                ? std::abs((mTail.distance - mHead.distance) / mType.meterPerU)
                                : std::max(1 - Margin, (mHead.birth - mTail.birth) / mSpan) - Margin;
        mCutsLeft = fx::ToCount(range / (1 - 2 * Margin));
        const int sections = mCount + 2 * mCutsLeft;
        return mIsLine ? mRenderer.BeginPrimitive(FXRender::Lines, sections + 1, 2 * (sections + 1))
                       : mRenderer.BeginPrimitive(FXRender::Triangles, 3 * sections + 3, 12 * sections);
    }

    float GetU(const Segment& segment, float along) const
    {
        const float u =
            mType.meterPerU != 0 ? segment.distance / mType.meterPerU : std::clamp(along, Margin, 1 - Margin);
        const float whole = std::floor(u), inwards = mType.meterPerU > 0 ? Margin : -Margin;
        if (u - whole <= Margin - Slack)
        {
            return whole + inwards;
        }
        return u - whole >= 1 - Margin - Slack ? whole + 1 - inwards : u;
    }

    void TurnTowards(const Segment& segment)
    {
        using enum FXTrailType::Billboard;
        if (mType.billboard == Horizontal)
        {
            mSide = segment.xAxis;
        }
        else if (mType.billboard == Vertical)
        {
            mSide = Math::Cross(segment.yAxis, segment.xAxis);
        }
        else if (mType.billboard == Steady || mType.billboard == Best)
        {
            mToEye = Math::Normalize(mEye - segment.position);
            const Vector3f side = Math::Normalize(Math::Cross(mToEye, segment.yAxis));
            if (mType.billboard == Best)
            {
                mSide = side;
            }
            else if (std::abs(Math::Dot(mToEye, segment.yAxis)) <= 0.98f) // else it is seen end on
            {
                mSide = Math::Dot(side, mSide) < 0 ? -side : side;
            }
        }
    }

    Section MakeSection(const Segment& segment)
    {
        if (!mIsLine)
        {
            TurnTowards(segment);
        }
        const float age = mHead.birth - segment.birth, along = std::clamp(age / mSpan, 0.0f, 1.0f);
        const float width =
            mType.frameWidth.Evaluate(FXClampedRatio(age, mType.duration)) * mTrail.mWidthFactor;
        const MathPrim::PackedColour colour = fx::MultiplyColours(mType.colour.Evaluate(along), mMaster);
        return {segment.position,
                mSide * (width * mTrail.mScale / 2),
                mSide,
                mToEye,
                fx::ScaleAlpha(colour, segment.visibility * (1 - mFade)),
                GetU(segment, along)};
    }

    void CutBefore(Section& next)
    {
        for (; mCutsLeft > 0; --mCutsLeft)
        {
            const Section last = mLast;
            const float whole = std::floor(last.u), within = next.u - whole;
            if (within > Margin - Slack && within < 1 - Margin + Slack)
            {
                return;
            }
            const bool falls = next.u < last.u;
            const float border = whole + (falls ? Margin - Slack : 1 - Margin + Slack);
            const float exact = (border - last.u) / (next.u - last.u),
                        share = exact > 0 ? std::min(exact, 1.0f) : 0;
            const float jump = falls ? -2 * Margin : 2 * Margin;
            next.u += jump;

            Section cut{Vector3f::Lerp(last.position, next.position, share),
                        Vector3f::Lerp(last.reach, next.reach, share),
                        Vector3f::Lerp(last.side, next.side, share),
                        Vector3f::Lerp(last.toEye, next.toEye, share),
                        MathPrim::Colour::LerpPacked(last.colour, next.colour, share),
                        whole + (falls ? Margin : 1 - Margin)};
            Add(cut);
            cut.u += jump;
            Add(cut);
        }
    }

    void Add(const Section& section)
    {
        mLast = section;
        FXBatchVertex middle = mModel;
        middle.position = section.position;
        middle.normal = section.toEye;
        middle.colour = section.colour;
        middle.uv = {section.u, 0.5f};
        if (mIsLine)
        {
            mRenderer.AddStripVertex(middle);
        }
        else
        {
            fx::AddSection(mRenderer, middle, section.reach, section.side, -section.side);
        }
    }

    const FXTrailObj& mTrail;
    const FXTrailType& mType;
    FXRender& mRenderer;
    const Vector3f mEye;
    const int mCount; // of the segments that are drawn
    const Segment &mHead, &mTail;
    const FXBatchVertex mModel;
    bool mIsLine;
    float mSpan; // seconds over which the colour runs
    float mFade;
    MathPrim::PackedColour mMaster;
    Vector3f mToEye, mSide;
    Section mLast{};
    int mCutsLeft = 0; // that there is room for
};

void FXTrailObj::DrawTrail(FXRender& renderer) const
{
    if (mHistory.size() >= 2 && mHistory.back().position != mHistory[mHistory.size() - 2].position)
    {
        Ribbon(*this, renderer).Draw();
    }
}
