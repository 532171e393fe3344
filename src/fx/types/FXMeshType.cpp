#include "fx/types/FXMeshType.h"

#include "fx/data/EffectFile.h"
#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"
#include "kits/calc/Geometry.h"
#include "kits/draw/Shader.h"
#include "kits/fault/Fault.h"
#include "renderanim/ChannelNames.h"
#include "renderanim/Material.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModelInstance.h"

namespace
{
class FXMeshDCAContext : public ra::DCAContext
{
public:
    explicit FXMeshDCAContext(const FXObject& effect) : mEffect(effect) {}

    float GetRadius() const override
    {
        return Math::Length(mEffect.GetBounds().max - mEffect.GetBounds().min) / 2;
    }

    bool GetMarkerTransform(int marker, Math::Matrix43f& out) override
    {
        GetOwner()->GetMarkerTransform(marker, out);
        out = out * mEffect.GetTransform();
        return true;
    }

    bool IntersectRay(const MathPrim::Rayf&, Math::Vector3f&) override { return false; }

private:
    const FXObject& mEffect;
};

class FXMeshObj : public FXObject
{
public:
    FXMeshObj(FXMeshType& type, FXObject* parent)
        : FXObject(type, parent), mSizeFactor(FXRandomGain(type.scaleEpsilon)),
          mRate(FXRandomGain(type.rateEpsilon))
    {
        mSpin.Start(type);
        if (!type.GetModel().Data<ra::RenderModel>())
        {
            return;
        }
        mInstance = std::make_unique<ra::RenderModelInstance>(type.GetModel(),
                                                              std::make_unique<FXMeshDCAContext>(*this));
        mInstance->GetContext().SetDeferring(true); // for good: what it starts is never run
        mInstance->Reset();
    }

    void Start() override
    {
        Evaluate(FXClampedRatio(mAge, Type().duration));
        Animate(0);
        if (mInstance)
        {
            mInstance->UpdatePose();
        }
        ComputeBounds();
    }

    void Update(float seconds, bool) override
    {
        if (mIsFinished)
        {
            return;
        }
        const FXMeshType& type = Type();
        const float step = mRate * seconds;
        mAge = type.loops ? FXWrapAge(mAge + step, type.duration) : mAge + step;
        mIsFinished = (IsStopRequested() && type.loops) || mAge >= type.duration;
        if (mIsFinished)
        {
            return;
        }
        const float t = FXClampedRatio(mAge, type.duration);
        mSpin.Advance(type, t, step);
        Evaluate(t);
        Animate(step);
    }

    void Render(const FXRenderContext& context) override
    {
        const FXMeshType& type = Type();
        FXRender* renderer = FXRender::Instance();
        if (!renderer || !type.IsEnabled() || !IsVisible() || !(type.GetRenderPassMask() & context.pass))
        {
            return;
        }
        const uint32_t technique =
            (type.usesDepthTest ? 0u : FXRender::NoDepth) | (type.isLit ? FXRender::Lit : 0u);
        renderer->SetTechnique(context.pass == FXPassShadow ? 0 : technique, true);
        if (Math::Matrix43f world; mInstance && GetWorldMatrix(world))
        {
            mInstance->UpdateLitObject(mTransform, false);
            mInstance->UpdatePose();
            const MathPrim::Colour tint = MathPrim::Colour::FromPackedARGB(mColour);
            RunTimeStruct::Buffer& pose = mInstance->GetPoseForChange();
            for (const RunTimeStruct::Ref& channel : type.GetColourChannels())
            {
                RunTimeStruct::Write(channel, pose, Math::Vector4f{tint.r, tint.g, tint.b, tint.a});
            }
            renderer->DrawModelInstance(world, *mInstance);
        }
        renderer->CountObject();
        renderer->CountMesh();
    }

    bool ComputeBounds() override
    {
        MathPrim::OBBf box =
            mInstance ? mInstance->GetBoundVolume().GetOBB() : OBB::FromMinMax(fx::Zero, {1, 1, 1});
        SetRadius(Math::Length(box.half) / 2);
        Math::Matrix43f world;
        if (!GetWorldMatrix(world))
        {
            mBounds = {GetPosition(), GetPosition()};
            return false;
        }
        OBB::Transform(box, world);
        mBounds = MathPrim::BoundingBox::FromObb(box);
        return true;
    }

    bool GetOffset(Math::Vector3f& out) const override
    {
        out = mOffset;
        return true;
    }

private:
    const FXMeshType& Type() const { return static_cast<const FXMeshType&>(GetType()); }

    void Evaluate(float t)
    {
        mOffset = Type().offset.Evaluate(t);
        mSize = Type().scale.Evaluate(t) * mSizeFactor;
        mColour = Type().colour.Evaluate(t);
    }

    void Animate(float seconds)
    {
        if (!mInstance)
        {
            return;
        }
        mInstance->Update(seconds);
        if (dca::Context& actions = mInstance->GetContext(); actions.HasRunningActions())
        {
            dbWarningfAux(ArtChannel, "FXMesh '%s' is triggering actions.  That is not supported.",
                          Type().GetRootName());
            actions.SetDeferring(false); // otherwise they would wait for an update to be removed
            actions.KillAll();
            actions.SetDeferring(true);
        }
    }

    /// False: it has no size.
    bool GetWorldMatrix(Math::Matrix43f& out) const
    {
        const float size = mSize * mScale;
        if (!(size > 0))
        {
            return false;
        }
        const Math::Matrix3f sized{{{size, 0, 0}, {0, size, 0}, {0, 0, size}}};
        out = Matrix43::Make(fx::Rotate(sized, mSpin.angles), fx::Zero) * mTransform;
        out.row[3] = MathPrim::TransformPoint(mOffset * mLength, out);
        return true;
    }

    float mAge = 0, mSize = 1, mSizeFactor, mRate;
    fx::Spin mSpin;
    Math::Vector3f mOffset = fx::Zero;
    MathPrim::PackedColour mColour = fx::White;
    std::unique_ptr<ra::RenderModelInstance> mInstance; // null without a model
};
}

FXMeshType::~FXMeshType()
{
    ReleaseModel();
}

void FXMeshType::Describe(Members& members)
{
    members.Add("Duration", &FXMeshType::duration);
    members.Add("ScaleEpsilon", &FXMeshType::scaleEpsilon);
    members.Add("RateEpsilon", &FXMeshType::rateEpsilon);
    members.Add("SpinEpsilonX", &FXMeshType::spinEpsilonX);
    members.Add("SpinEpsilonY", &FXMeshType::spinEpsilonY);
    members.Add("SpinEpsilonZ", &FXMeshType::spinEpsilonZ);
    members.Add("CollisionRadius", &FXMeshType::collisionRadius);
    members.Add("Loop", &FXMeshType::loops);
    members.Add("SpinRandom", &FXMeshType::isSpinRandom);
    members.Add("UseDepthTest", &FXMeshType::usesDepthTest);
    members.Add("EnableLighting", &FXMeshType::isLit);
    members.Add(
        "Mesh",
        [](const FXMeshType& type, fs::ByteStreamAdapterExt& stream) {
            fx::WritePathReference(stream, type.mesh);
        },
        [](FXMeshType& type, fs::ByteStreamAdapterExt& stream) { fx::ReadPathReference(stream, type.mesh); });
    members.Add("Scale", &FXMeshType::scale);
    members.Add("SpinX", &FXMeshType::spinX);
    members.Add("SpinY", &FXMeshType::spinY);
    members.Add("SpinZ", &FXMeshType::spinZ);
    members.Add("Offset", &FXMeshType::offset);
    members.Add("Colour", &FXMeshType::colour);
}

void FXMeshType::ListProperties()
{
    Map(FXFloatMetaProperty("Scale", 0, 10000), scale);
    Map(FXVectorMetaProperty("Offset", -20, 20), offset);
    Map(FXFloatMetaProperty("SpinX", 0, 10, "Spin around X axis in Degrees"), spinX);
    Map(FXFloatMetaProperty("SpinY", 0, 10, "Spin around Y axis in Degrees"), spinY);
    Map(FXFloatMetaProperty("SpinZ", 0, 10, "Spin around Z axis in Degrees"), spinZ);
    Map(FXColourMetaProperty("Colour"), colour);
    Map(FXBoolMetaProperty("SpinRandom", "Enable random spin"), isSpinRandom);
    Map(FXFloatMetaProperty("ScaleEpsilon", 0, 1, "Scale random modifier"), scaleEpsilon);
    Map(FXFloatMetaProperty("RateEpsilon", 0, 1, "Rate random modifier"), rateEpsilon);
    Map(FXFloatMetaProperty("SpinEpsilonX", 0, 1, "Spin random modifier in X"), spinEpsilonX);
    Map(FXFloatMetaProperty("SpinEpsilonY", 0, 1, "Spin random modifier in Y"), spinEpsilonY);
    Map(FXFloatMetaProperty("SpinEpsilonZ", 0, 1, "Spin random modifier in Z"), spinEpsilonZ);
    Map(fx::DescribeDuration(30), duration);
    Map(fx::DescribeLoop(), loops);
    Map(FXBoolMetaProperty("UseDepthTest", "Set to true to allow depth sorting of mesh"), usesDepthTest);
    Map(FXBoolMetaProperty("EnableLighting", "Set to true to enable mesh lighting"), isLit);
    Map(FXMeshMetaProperty("Mesh", "Name of the mesh"), mesh);
    Map(FXFloatMetaProperty("CollisionRadius", 0.001f, 2, "Scale collision radius"), collisionRadius);
    MapLod();
}

void FXMeshType::ApplyDefaults()
{
    scale.SetDefault(0, 5);
    offset.SetDefault(fx::Zero);
    for (TimeVaryingFloat* spin : {&spinX, &spinY, &spinZ})
    {
        spin->SetDefault(0);
    }
    colour.SetDefault(fx::White, fx::ClearWhite);
}

uint32_t FXMeshType::GetRenderPassMask() const
{
    return FXPassWorld | FXPassWater | (isLit ? FXPassShadow : 0u);
}

FXObject* FXMeshType::CreateObject(FXObject* parent, uint8_t)
{
    return FXObject::Create<FXMeshObj>(*this, parent);
}

void FXMeshType::OnLoaded(FXObjectManagerInterface* manager)
{
    FXType::OnLoaded(manager);
    FetchModel();
    if (!NeedsPrepare()) // loaded again, as a part of another effect, while it is in use
    {
        Prepare();
    }
}

void FXMeshType::Prepare()
{
    FXType::Prepare();
    if (!mModel)
    {
        FetchModel();
    }
    mColourChannels.clear();
    const std::string path = fx::MakePath(mesh);
    ra::RenderModel* model = mModel.Data<ra::RenderModel>();
    if (!mModel)
    {
        return dbTracef("FXMesh RenderModel '%s' is Invalid!", path);
    }
    if (!model)
    {
        return dbTracef("FXMesh RenderModel '%s' doesn't have any data.", path);
    }
    model->AddListener(this);
    if (!model->GetRootMesh())
    {
        return dbTracef("FXMesh RenderModel '%s' doesn't have a mesh.", path);
    }
    FindColourChannels(*model->GetRootMesh());
}

void FXMeshType::FindColourChannels(const ra::Mesh& root)
{
    for (uint32_t i = 0; i < root.GetMaterialCount(); ++i)
    {
        const ra::Material& material = *root.GetMaterial(i);
        const std::string_view shader = material.GetShader().GetName();
        if (shader.find("fxmesh") == shader.npos)
        {
            dbWarningfAux(ArtChannel, "FXMesh: Model [%s] has a non-'fxmesh' shader [%s] on a mesh.", mesh,
                          shader);
            return;
        }
        mColourChannels.emplace_back(ra::MakeKeyf(ra::MaterialChannelFormat, material.GetName(), "colour"), 1,
                                     RunTimeStruct::TypeOf<Math::Vector4f>());
    }
}

void FXMeshType::Unprepare()
{
    if (GetLiveObjectCount() > 0)
    {
        return;
    }
    ReleaseModel();
    FXType::Unprepare();
}

void FXMeshType::OnModelReplaced(const Inv::ResourceRef& replacement)
{
    mModel = replacement;
    Prepare(); // its materials may have other names
}

void FXMeshType::FetchModel()
{
    ReleaseModel();
    ra::FetchRenderModel(fx::MakePath(mesh).c_str(), mModel);
}

void FXMeshType::ReleaseModel()
{
    if (ra::RenderModel* model = mModel.Data<ra::RenderModel>())
    {
        model->RemoveListener(this);
    }
    mModel.Reset();
    mColourChannels.clear();
}

void FXMeshType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXType::GetMemoryStats(stats);
    stats.bytes += 184 + uint32_t(mesh.capacity() + 1 + 20 * mColourChannels.size()) +
                   FXGetMemorySize(scale, offset, spinX, spinY, spinZ, colour);
    if (const ra::RenderModel* model = mModel.Data<ra::RenderModel>())
    {
        stats.shared.insert(model->GetName());
    }
}
