#include "fx/types/FXRingType.h"

#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"

namespace
{
class FXRingObj : public FXObject
{
public:
    FXRingObj(FXRingType& type, FXObject* parent, uint8_t lod)
        : FXObject(type, parent), mLifetime(FXRandomFactor(type.durationEpsilon) * type.duration),
          mRadiusFactor(FXRandomGain(type.radiusEpsilon)), mLod(lod)
    {
        mSpin.Start(type);
        SetRadius(0);
        mPhase.Start(type.hasRandomTile);
    }

    void Start() override
    {
        Evaluate(FXClampedRatio(mAge, mLifetime));
        ComputeBounds();
    }

    void Update(float seconds, bool isCatchUp) override
    {
        if (GetFirstChild())
        {
            UpdateChildren(seconds, nullptr, mTransform, isCatchUp);
        }
        if (mIsFinished)
        {
            return;
        }
        const FXRingType& type = Type();
        mAge = type.loops ? FXWrapAge(mAge + seconds, mLifetime) : mAge + seconds;
        if (isCatchUp)
        {
            return;
        }
        mIsFinished = (IsStopRequested() && type.loops) || mAge >= mLifetime;
        if (mIsFinished)
        {
            return;
        }
        const float t = FXClampedRatio(mAge, mLifetime);
        mSpin.Advance(type, t, seconds);
        Evaluate(t);
        mPhase.Advance(type.hasRandomTile, type.animationRate, t, seconds, mLifetime);
    }

    void Render(const FXRenderContext& context) override
    {
        if (!Type().IsEnabled() || !IsVisible())
        {
            return;
        }
        if (GetFirstChild())
        {
            RenderChildren(context);
        }
        if (FXRender* renderer = mIsFinished ? nullptr : Type().BeginDrawing(context.pass))
        {
            Draw(*renderer);
        }
    }

    bool ComputeBounds() override
    {
        SetBoundsAround(GetCentre(), mHalfSide * mScale);
        return true;
    }

    void OnCollide() override { SpawnCollisionEffect(Type().spawnFx.Get(), mLod, Type().inheritsScale); }

    bool GetOffset(Math::Vector3f& out) const override
    {
        out = mOffset;
        return true;
    }

private:
    const FXRingType& Type() const { return static_cast<const FXRingType&>(GetType()); }
    Math::Vector3f GetCentre() const { return MathPrim::TransformPoint(mOffset * mLength, mTransform); }

    void Evaluate(float t)
    {
        mColour = Type().colour.Evaluate(t);
        mOffset = Type().offset.Evaluate(t);
        mHalfSide = Type().radius.Evaluate(t) * mRadiusFactor;
    }

    void Draw(FXRender& renderer) const
    {
        const FXRingType& type = Type();
        const float size = mHalfSide * mScale;
        if (!(size > 0))
        {
            return;
        }
        Math::Vector3f centre = GetCentre();
        if (type.followTerrain != fx::FollowTerrain::None)
        {
            constexpr float clearance = 0.05f; // or it would flicker with the surface
            FXCollisionSurface::Hit surface;
            if (!fx::FindSurface(type.followTerrain, centre, surface))
            {
                return;
            }
            centre = surface.point + Math::Vector3f{0, clearance, 0};
        }
        const fx::Square square = type.isBillboard
                                      ? fx::Square::Billboard(renderer.GetCamera(), centre, size,
                                                              mSpin.angles.z, type.depthOffset * mScale)
                                      : fx::Square::Turned(mTransform, centre, size, mSpin.angles);
        FXBatchVertex model = type.MakeVertex(mColour, mPhase.value);
        model.size = size;
        model.tiles = {std::trunc(model.tiles.x), std::trunc(model.tiles.y)};
        if (type.lighting == FXLighting::None)
        {
            FXBatchVertex corners[4];
            square.GetCorners(model, corners);
            renderer.AddQuadIndices(corners);
        }
        else
        {
            DrawAsBall(renderer, square, model);
        }
    }

    /// Lit like half a ball: the centre faces the viewer, the corners face outwards.
    static void DrawAsBall(FXRender& renderer, const fx::Square& square, const FXBatchVertex& model)
    {
        FXBatchVertex fan[5];
        fan[0] = model;
        fan[0].position = square.centre;
        fan[0].normal = -renderer.GetCamera().forward;
        fan[0].uv = {0.5f, 0.5f};
        square.GetCorners(model, fan + 1);
        fan[4].normal = Math::Normalize(square.a + square.b);
        fan[3].normal = Math::Normalize(square.a - square.b);
        fan[2].normal = -fan[3].normal;
        fan[1].normal = -fan[4].normal;
        renderer.AddFan(fan);
    }

    float mAge = 0, mLifetime, mRadiusFactor;
    fx::Spin mSpin;
    fx::TilePhase mPhase;
    MathPrim::PackedColour mColour = 0;
    float mHalfSide = 1;
    Math::Vector3f mOffset = fx::Zero;
    uint8_t mLod;
};
}

void FXRingType::Describe(Members& members)
{
    members.Add("Duration", &FXRingType::duration);
    members.Add("Loop", &FXRingType::loops);
    members.Add("FollowTerrain", &FXRingType::followTerrain);
    members.Add("Lighting", &FXRingType::lighting);
    members.Add("RandomTile", &FXRingType::hasRandomTile);
    members.Add("SpinEpsilonX", &FXRingType::spinEpsilonX);
    members.Add("SpinEpsilonY", &FXRingType::spinEpsilonY);
    members.Add("SpinEpsilonZ", &FXRingType::spinEpsilonZ);
    members.Add("RadiusEpsilon", &FXRingType::radiusEpsilon);
    members.Add("SpinRandom", &FXRingType::isSpinRandom);
    members.Add("Billboard", &FXRingType::isBillboard);
    members.Add("DepthOffset", &FXRingType::depthOffset);
    members.Add("DurationEpsilon", &FXRingType::durationEpsilon);
    members.Add("InheritScale", &FXRingType::inheritsScale);
    members.Add("FXType", &FXRingType::spawnFx);
    members.Add("Colour", &FXRingType::colour);
    members.Add("Radius", &FXRingType::radius);
    members.Add("SpinX", &FXRingType::spinX);
    members.Add("SpinY", &FXRingType::spinY);
    members.Add("SpinZ", &FXRingType::spinZ);
    members.Add("Offset", &FXRingType::offset);
    members.Add("AnimationRate", &FXRingType::animationRate);
}

void FXRingType::ListProperties()
{
    Map(FXFloatMetaProperty("Radius", 0, 80), radius);
    Map(FXVectorMetaProperty("Offset", -20, 20), offset);
    Map(FXFloatMetaProperty("SpinX", -30, 30, "Spin around X axis in Degrees"), spinX);
    Map(FXFloatMetaProperty("SpinY", -30, 30, "Spin around Y axis in Degrees"), spinY);
    Map(FXFloatMetaProperty("SpinZ", -30, 30,
                            "Spin around Z axis in Degrees (for billboards this is the only spin used)"),
        spinZ);
    Map(FXColourMetaProperty("Colour"), colour);
    Map(FXBoolMetaProperty("SpinRandom", "Enable random spin"), isSpinRandom);
    Map(FXFloatMetaProperty("RadiusEpsilon", 0, 1, "Radius random modifier"), radiusEpsilon);
    Map(FXFloatMetaProperty("SpinEpsilonX", 0, 1, "Spin random modifier in X"), spinEpsilonX);
    Map(FXFloatMetaProperty("SpinEpsilonY", 0, 1, "Spin random modifier in Y"), spinEpsilonY);
    Map(FXFloatMetaProperty("SpinEpsilonZ", 0, 1, "Spin random modifier in Z"), spinEpsilonZ);
    Map(fx::DescribeDuration(30), duration);
    Map(fx::DescribeLoop(), loops);
    Map(FXBoolMetaProperty("Billboard"), isBillboard);
    Map(fx::DescribeDepthOffset(), depthOffset);
    Map(FXFloatMetaProperty("DurationEpsilon", 0, 1, "Random duration modifier"), durationEpsilon);
    Map(fx::DescribeRandomTile(), hasRandomTile);
    MapLighting(lighting);
    Map(fx::DescribeInheritScale(), inheritsScale);
    Map(fx::DescribeAnimationRate(), animationRate);
    MapLod();
    Map(fx::DescribeFollowTerrain(), followTerrain);
    AddProperty(new FXTypeProperty(fx::DescribeSpawnFx(), spawnFx));
    MapShader();
    Map(FXDeprecatedMetaProperty("Blending"), blendMode);
}

void FXRingType::ApplyDefaults()
{
    radius.SetDefault(0, 5);
    offset.SetDefault(fx::Zero);
    for (TimeVaryingFloat* spin : {&spinX, &spinY, &spinZ})
    {
        spin->SetDefault(0);
    }
    colour.SetDefault(fx::White, fx::ClearWhite);
    animationRate.SetDefault(1);
    FXRenderType::ApplyDefaults();
}

float FXRingType::GetLifetime() const
{
    return duration * (1 + durationEpsilon) + (spawnFx ? spawnFx->GetLifetime() : 0);
}

FXObject* FXRingType::CreateObject(FXObject* parent, uint8_t lod)
{
    return FXObject::Create<FXRingObj>(*this, parent, lod);
}

void FXRingType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXRenderType::GetMemoryStats(stats);
    stats.bytes += 152 + FXGetMemorySize(colour, radius, spinX, spinY, spinZ, animationRate, offset);
}
