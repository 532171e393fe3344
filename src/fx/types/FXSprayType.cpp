#include "fx/types/FXSprayType.h"

#include <algorithm>
#include <cmath>

#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"
#include "fx/types/FXShapes.h"
#include "fx/types/FXSimpleEnvironment.h"
#include "kits/calc/Extras.h"
#include "kits/fault/Fault.h"

using Math::Vector3f;

class FXSprayType::FXSprayObj : public FXObject
{
public:
    FXSprayObj(FXSprayType& type, FXObject* parent, uint8_t lod)
        : FXObject(type, parent),
          mAge(type.loops && type.hasRandomStart ? type.duration * FXRandomUnit() : 0), mLod(lod)
    {}

    void Start() override
    {
        PlaceEmitter(0);
        mLastPosition = GetEmitter().row[3];
        ComputeBounds();
    }

    /// A spray that comes back into view makes up for the missed time in one update. In a single step all its
    /// particles would start together, and a fire would be a ball. So the last seconds, from which particles
    /// are still there, pass in short steps.
    void Update(float seconds, bool isCatchUp) override
    {
        constexpr float longestStep = 0.125f;
        constexpr int mostSteps = 160;
        if (!(seconds > longestStep) || !Type().particle)
        {
            Step(seconds, isCatchUp, fx::Zero, true);
            return;
        }
        const float watched = std::min(Type().particle->GetLifetime() + longestStep, seconds);
        const Vector3f speed = (GetEmitter().row[3] - mLastPosition) / seconds;
        if (seconds > watched)
        {
            Step(seconds - watched, true, speed * watched, false);
        }
        const int steps = int(std::clamp(std::ceil(watched / longestStep), 1.0f, float(mostSteps)));
        const float step = watched / float(steps);
        for (int left = steps - 1; left >= 0; --left)
        {
            Step(step, isCatchUp || left > 0, speed * (step * float(left)), true);
        }
    }

    /// lag: the way that the emitter had still before it then.
    void Step(float seconds, bool isCatchUp, const Vector3f& lag, bool emits)
    {
        const FXSprayType& type = Type();
        if (mIsFinished || IsStopRequested())
        {
            UpdateChildren(seconds, type.environment.Get(), mTransform, isCatchUp);
            mIsFinished = true;
            return;
        }
        const float before = FXClampedRatio(mAge, type.duration);
        mAge = type.loops ? FXWrapAge(mAge + seconds, type.duration) : mAge + seconds;
        const float now = FXClampedRatio(mAge, type.duration);
        PlaceEmitter(now);
        Math::Matrix43f emitter = GetEmitter();
        emitter.row[3] -= lag;
        UpdateChildren(seconds, type.environment.Get(), emitter, isCatchUp);
        if (!emits)
        {
            mLastPosition = emitter.row[3];
        }
        else if (IsVisible() && type.particle)
        {
            Emit(emitter, before, now);
        }
        mIsFinished = mAge >= type.duration;
    }

    void Render(const FXRenderContext& context) override
    {
        const bool isLeftOut = context.pass == FXPassShadow && !(Type().GetRenderPassMask() & FXPassShadow);
        if (Type().IsEnabled() && !isLeftOut) // each particle asks for the other passes itself
        {
            RenderChildren(context, Type().invertsDrawOrder);
        }
    }

    bool GetOffset(Vector3f& out) const override
    {
        out = mEmitter.row[3];
        return true;
    }

    bool GetRotation(Math::Matrix3f& out) const override
    {
        out = Matrix3::FromMatrix43(mEmitter);
        return true;
    }

private:
    /// What the particles of one update share.
    struct Burst
    {
        Vector3f axis, volume;
        float inner, outer; // radians
        float speed, scale, length;
    };

    /// Where it went while it was hidden, nothing is left behind.
    void SetShown(bool isShown) override
    {
        if (isShown)
        {
            mLastPosition = GetEmitter().row[3];
        }
    }

    const FXSprayType& Type() const { return static_cast<const FXSprayType&>(GetType()); }
    Math::Matrix43f GetEmitter() const { return mEmitter * mTransform; }

    void PlaceEmitter(float t)
    {
        mEmitter = Matrix43::Make(fx::Rotate(Math::Identity3, Type().rotation.Evaluate(t)),
                                  Type().offset.Evaluate(t) * (mScale + mLength));
    }

    Vector3f GetAxis(const Math::Matrix43f& emitter) const
    {
        const Vector3f* row = emitter.row;
        const Vector3f axes[] = {row[1], {0, 1, 0}, {0, -1, 0}, row[0], -row[0],
                                 row[1], -row[1],   row[2],     -row[2]};
        const auto choice = uint8_t(Type().direction);
        return axes[choice < std::size(axes) ? choice : 0];
    }

    /// Spreads the particles over the way that the emitter has come since the last ones.
    void Emit(const Math::Matrix43f& emitter, float before, float now)
    {
        constexpr float most = 1 << 20; // the pool is full long before
        const FXSprayType& type = Type();
        const float owed = FXIntegrate(type.rate, before, now) * type.duration + mCarry;
        const int count = owed > 0 ? int(std::min(owed, most)) : 0;
        mCarry = owed > 0 && owed < most ? owed - float(count) : 0;
        if (count == 0)
        {
            if (!mHasEmitted)
            {
                mLastPosition = emitter.row[3];
            }
            return;
        }
        mHasEmitted = true;
        const Burst burst{GetAxis(emitter),
                          type.volume.Evaluate(now) * mScale,
                          type.innerDeviation.Evaluate(now) * fx::Degree,
                          type.deviation.Evaluate(now) * fx::Degree,
                          type.speed.Evaluate(now) * (type.scalesSpeed ? mScale : 1),
                          type.particleScale.Evaluate(now) * mScale,
                          type.particleLength.Evaluate(now) * mLength};
        const Vector3f step = (emitter.row[3] - mLastPosition) / float(count);
        Math::Matrix43f source = emitter;
        source.row[3] = mLastPosition;
        for (int i = 0; i < count; ++i)
        {
            source.row[3] += step;
            if (!EmitOne(source, burst))
            {
                if (!std::exchange(type.mHasWarned, true))
                {
                    dbWarningfAux(ArtChannel,
                                  "Spray '%s' has children that aren't visible at the current LOD",
                                  type.GetRootName());
                }
                return;
            }
        }
        mLastPosition = source.row[3];
    }

    bool EmitOne(const Math::Matrix43f& source, const Burst& burst)
    {
        const FXSprayType& type = Type();
        FXObject* particle = CreateChild(*type.particle, mLod, type.environment.Get());
        if (!particle)
        {
            return false;
        }
        particle->SetTransform(source);
        particle->Start();
        particle->SetLength(burst.length);
        particle->SetScale(burst.scale);

        const Vector3f direction = FXRandomConeDirection(burst.axis, burst.inner, burst.outer);
        const Vector3f velocity = direction * burst.speed + GetVelocity() * type.inheritedVelocity;
        Math::Matrix43f frame =
            Math::LengthSquared(velocity) >= 1e-6f ? Matrix43::FrameFromDirection(velocity) : source;
        const Vector3f side = type.emitsFromPoint
                                  ? direction
                                  : Math::Normalize(Vector3f{FXRandomUnit(), FXRandomUnit(), FXRandomUnit()});
        frame.row[3] = FXEmitterShapePoint(type.shape, source, burst.volume, side);
        if (type.environment)
        {
            type.environment->PlaceObject(*particle, source, frame, velocity);
        }
        return true;
    }

    float mAge;
    float mCarry = 0; // the part of a particle that is still owed
    Vector3f mLastPosition = fx::Zero;
    Math::Matrix43f mEmitter = Math::Identity43; // in its own frame
    bool mHasEmitted = false;
    uint8_t mLod;
};

void FXSprayType::Describe(Members& members)
{
    members.Add("Emitter_Duration", &FXSprayType::duration);
    members.Add("Emitter_Loop", &FXSprayType::loops);
    members.Add("Emitter_InheritVelocity", &FXSprayType::inheritedVelocity);
    members.Add("Emitter_RandomStartTime", &FXSprayType::hasRandomStart);
    members.Add("Emitter_ScaleSpeed", &FXSprayType::scalesSpeed);
    members.Add("Invert_Draw_Order", &FXSprayType::invertsDrawOrder);
    members.Add("Emitter_Direction", &FXSprayType::direction);
    members.Add("Emitter_Shape", &FXSprayType::shape);
    members.Add("Emit_From_Point", &FXSprayType::emitsFromPoint);
    members.Add("FXType", &FXSprayType::particle);
    members.Add("FXEnvironment", &FXSprayType::environment);
    members.Add("Emitter_Rate", &FXSprayType::rate);
    members.Add("Emitter_Rate_LOD%", &FXSprayType::rateLod);
    members.Add("Emitter_Deviation", &FXSprayType::deviation);
    members.Add("Emitter_InnerDeviation", &FXSprayType::innerDeviation);
    members.Add("Emitter_Volume", &FXSprayType::volume);
    members.Add("Emitter_Offset", &FXSprayType::offset);
    members.Add("Particle_Speed", &FXSprayType::speed);
    members.Add("Emitter_Rotation", &FXSprayType::rotation);
    members.Add("Particle_Scale", &FXSprayType::particleScale);
    members.Add("Particle_Length", &FXSprayType::particleLength);
}

void FXSprayType::ListProperties()
{
    Map(FXFloatMetaProperty("Emitter_Duration", 0.1f, 30, "Effect duration in seconds"), duration);
    Map(FXBoolMetaProperty("Emitter_Loop"), loops);
    Map(FXBoolMetaProperty(
            "Emitter_RandomStartTime",
            "Randomizes the start time so that two instances of the same effect will be offset in "
            "time. ONLY works when looping the effect"),
        hasRandomStart);
    Map(FXBoolMetaProperty("Emitter_ScaleSpeed", "Scale the speed of particles by the fx_scale parameter"),
        scalesSpeed);
    Map(FXFloatMetaProperty("Emitter_InheritVelocity", -1, 1,
                            "Percentage of parents velocity that is inherited by particles."),
        inheritedVelocity);
    Map(FXEnumMetaProperty("Emitter_Direction",
                           {"Normal", "World Up", "World Down", "Local Positive X", "Local Negative X",
                            "Local Positive Y", "Local Negative Y", "Local Positive Z", "Local Negative Z"}),
        direction);
    Map(FXEnumMetaProperty("Emitter_Shape",
                           {"Box", "Ellipsoid", "Cylinder", "Box Surface", "Ellipsoid Surface",
                            "Cylinder Surface", "Square Perimeter", "Circle Perimeter"},
                           "Shape of the emitter volume"),
        shape);
    Map(FXBoolMetaProperty("Emit_From_Point",
                           "FX seem to be emitted from a single point and not the whole volume"),
        emitsFromPoint);
    Map(FXFloatMetaProperty("Emitter_Rate", 0, 10000, "Number of particles emitted in a second"), rate);
    Map(FXFloatMetaProperty("Emitter_Rate_LOD%", 0, 100,
                            "Percentage of the rate that we can reduce emission to."),
        rateLod);
    Map(FXFloatMetaProperty("Emitter_Deviation", 0, 360, "Cone of emission, in degrees"), deviation);
    Map(FXFloatMetaProperty("Emitter_InnerDeviation", 0, 360, "Inner cutoff of cone of emission, in degrees"),
        innerDeviation);
    Map(FXVectorMetaProperty("Emitter_Volume", 0, 100), volume);
    Map(FXVectorMetaProperty("Emitter_Offset", -20, 20), offset);
    Map(FXVectorMetaProperty("Emitter_Rotation", -25, 25, "Rotation at time t, in radians"), rotation);
    Map(FXFloatMetaProperty("Particle_Speed", 0, 1000), speed);
    Map(FXFloatMetaProperty("Particle_Scale", 0, 10000,
                            "Multiplies the scale of spawned fx depending on the age of the emitter"),
        particleScale);
    Map(FXFloatMetaProperty("Particle_Length", 0, 10000,
                            "Multiplies the length of spawned fx depending on the age of the emitter"),
        particleLength);
    AddProperty(new FXTypeProperty(FXNodeMetaProperty("Particle_Fx", "Name of fx to be used as a particle"),
                                   particle));
    AddProperty(new FXEnvironmentProperty(FXNodeMetaProperty("Particle_Environment", "Fx Environment"),
                                          environment, FXSimpleEnvironment::ClassName));
    Map(FXBoolMetaProperty("Invert_Draw_Order", "Invert the drawing order of the spawned fx"),
        invertsDrawOrder);
    MapLod();
    Map(FXDeprecatedMetaProperty("Emitter_Drag"), mEmitterDrag);
    Map(FXDeprecatedMetaProperty("Particle_Dynamics"), mParticleDynamics);
}

void FXSprayType::ApplyDefaults()
{
    rate.SetDefault(50, 0);
    rateLod.SetDefault(0);
    deviation.SetDefault(0, 180);
    innerDeviation.SetDefault(0, 0);
    speed.SetDefault(10);
    particleScale.SetDefault(1);
    particleLength.SetDefault(1);
    for (TimeVaryingVector* curve : {&volume, &offset, &rotation})
    {
        curve->SetDefault(fx::Zero);
    }
    if (environment)
    {
        return;
    }
    constexpr int lastPreset = 10;
    auto* simple = new FXSimpleEnvironment(KeyOf("Default"), this);
    if (mParticleDynamics <= lastPreset)
    {
        simple->ApplyPreset(mParticleDynamics, mEmitterDrag);
    }
    environment = simple;
}

FXObject* FXSprayType::CreateObject(FXObject* parent, uint8_t lod)
{
    return FXObject::Create<FXSprayObj>(*this, parent, lod);
}

void FXSprayType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXType::GetMemoryStats(stats);
    stats.bytes += 204 + FXGetMemorySize(rate, rateLod, deviation, innerDeviation, volume, offset, rotation,
                                         speed, particleScale, particleLength);
    AddMemoryStats(stats, environment.Get());
}
