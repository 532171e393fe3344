#include "fx/types/FXBeamGeometry.h"

#include "fx/types/FXBeamType.h"

using Math::Vector3f;

namespace
{
/// Gives the three vertices of a cross-section their normals.
struct FXVertexSetter
{
    FXVertexSetter(FXLighting lighting, const Vector3f& direction, const Vector3f& side)
    {
        if (lighting == FXLighting::RoundNormals)
        {
            first = side;
            middle = Math::Normalize(Math::Cross(direction, side));
            last = -side;
        }
        else if (lighting != FXLighting::None)
        {
            first = middle = last = direction;
        }
    }

    Vector3f first = fx::Zero, middle = fx::Zero, last = fx::Zero;
};

class BeamBuilder
{
public:
    BeamBuilder(FXRender& renderer, const FXBeamType& type, const FXBeamShape& shape)
        : mRenderer(renderer), mType(type), mShape(shape), mEye(renderer.GetCamera().position),
          mSide(Math::Normalize(Math::Cross(shape.direction, Math::Normalize(shape.start - mEye)))),
          mNormals(type.lighting, shape.direction, mSide),
          mIsLine(type.lineDistance >= 0 && FXPointSegmentDistanceSq(shape.start, mEye, shape.end) >=
                                                type.lineDistance * type.lineDistance)
    {}

    void Draw()
    {
        const int pieces = GetPieces();
        mCutsLeft = fx::ToCount(std::abs(mShape.lastU - mShape.firstU));
        const int all = pieces + mCutsLeft;
        if (!(mIsLine ? mRenderer.BeginPrimitive(FXRender::Lines, all + 1, 2 * all + 2)
                      : mRenderer.BeginPrimitive(FXRender::Triangles, 3 * all + 3, 12 * all)))
        {
            return;
        }
        const Point start = Follow(mShape.start, mShape.firstU), end = Follow(mShape.end, mShape.lastU);
        Add(start);
        Subdivide(pieces, start.position, end.position, 0.5f, 0.5f, mShape.noise);
        GoTo(end);
    }

private:
    struct Point
    {
        Vector3f position;
        float u;
        float visibility; // 0 over the wrong kind of surface
    };

    int GetPieces() const
    {
        constexpr float near = 1000; // from there to twice as far it becomes one piece
        const float beyond = MathPrim::ClampMinMax(Math::Length(mShape.start - mEye) / near - 1, 1, 0);
        return std::max(mShape.pieces - int(beyond * float(mShape.pieces)), 1);
    }

    Point Follow(const Vector3f& position, float u) const
    {
        if (mType.followTerrain == fx::FollowTerrain::None)
        {
            return {position, u, 1};
        }
        FXCollisionSurface::Hit surface;
        const bool isShown = fx::FindSurface(mType.followTerrain, position, surface);
        return {surface.point, u, isShown ? 1.0f : 0.0f};
    }

    /// Adds the points between two others. at: their middle, 0 to 1 along the beam; reach: from there to
    /// them.
    void Subdivide(int pieces, const Vector3f& from, const Vector3f& to, float at, float reach, float noise)
    {
        if (pieces <= 1)
        {
            return;
        }
        const Vector3f stray = noise != 0 ? FXRandomVector() * noise : fx::Zero;
        const float bow = 1 - (2 * at - 1) * (2 * at - 1);
        const Point middle = Follow((from + to) / 2 + stray + mShape.arc * bow,
                                    MathPrim::Lerpf(mShape.firstU, mShape.lastU, at));
        Subdivide(pieces / 2, from, middle.position, at - reach / 2, reach / 2, noise / 2);
        GoTo(middle);
        Subdivide(pieces - pieces / 2, middle.position, to, at + reach / 2, reach / 2, noise / 2);
    }

    /// With a point of its own wherever u passes a whole number.
    void GoTo(const Point& to)
    {
        const Point from = mLast;
        const bool rises = to.u > from.u;
        const float clear = std::clamp(std::abs(from.u) * 0.0001f, 0.0001f, 0.1f);
        const float first = rises ? std::ceil(from.u + clear) : std::floor(from.u - clear);
        for (float whole = first; mCutsLeft > 0 && (rises ? whole <= to.u : whole > to.u);
             whole += rises ? 1 : -1)
        {
            const float share = (whole - from.u) / (to.u - from.u);
            Add({Vector3f::Lerp(from.position, to.position, share), whole,
                 MathPrim::Lerpf(from.visibility, to.visibility, share)});
            --mCutsLeft;
        }
        Add(to);
    }

    void Add(const Point& point)
    {
        mLast = point;
        FXBatchVertex middle = mShape.model;
        middle.position = point.position;
        middle.colour = fx::ScaleAlpha(middle.colour, point.visibility);
        middle.uv = {point.u, 0.5f};
        if (mIsLine)
        {
            mRenderer.AddStripVertex(middle);
            return;
        }
        middle.normal = mNormals.middle;
        fx::AddSection(mRenderer, middle, mSide * mShape.halfWidth, mNormals.first, mNormals.last);
    }

    FXRender& mRenderer;
    const FXBeamType& mType;
    const FXBeamShape& mShape;
    const Vector3f mEye, mSide;
    const FXVertexSetter mNormals;
    const bool mIsLine;
    Point mLast{};
    int mCutsLeft = 0; // that there is room for
};
}

void FXDrawBeam(FXRender& renderer, const FXBeamType& type, const FXBeamShape& shape)
{
    BeamBuilder(renderer, type, shape).Draw();
}
