#include "simvis/blueprint/AnimatorBlueprint.h"

#include "kits/fault/Fault.h"
#include "kits/vault/Path.h"
#include "physics/blueprints/BluePrint.h"
#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"
#include "simvis/blueprint/AnimatorBlueprintIO.h"
#include "simvis/blueprint/SkeletonBinding.h"

namespace
{
const char* NameOf(const Inv::NamedResource& resource)
{
    return resource.GetName() ? resource.GetName() : "<unknown>";
}

class BlueprintType final : public Inv::ResourceTypeInfo
{
public:
    const char* GetTypeName() const override { return "Animator Blueprint"; }
    bool CanDeferLoading() const override { return true; }
    void PrepareToLoad(const char* name) override { AnimatorBlueprintIO::Preload(name); }
    Inv::NamedResource* Load(const char* name) override
    {
        return AnimatorBlueprintIO::Create(name).release();
    }
    void PostLoad(Inv::NamedResource* resource) override
    {
        static_cast<AnimatorBlueprint*>(resource)->Merge();
    }

    Inv::NamedResource* LoadDefault(const char* name) override
    {
        std::unique_ptr<AnimatorBlueprint> blueprint =
            AnimatorBlueprintIO::Create("Data:Art/Models/MissingABP.ABP");
        if (!blueprint)
        {
            dbFatalfAux("Unable to load ABP!");
        }
        fs::PathParts parts;
        fs::SplitPath(name ? name : "", parts);
        blueprint->SetName(parts.name.c_str());
        return blueprint.release();
    }
};
}

Inv::ResourceTypeInfo& AnimatorBlueprintTypeInfo()
{
    static auto* const type = new BlueprintType; // outlives the warehouse's last flush
    return *type;
}

Inv::ResourceRef FetchAnimatorBlueprint(const char* name)
{
    return Inv::Warehouse::GetResource(name, AnimatorBlueprintTypeInfo());
}

/// Follows its model and its physics blueprint when they are loaded anew.
class AnimatorBlueprint::Part final : private ra::RenderModel::Listener
{
public:
    Part(AnimatorBlueprint& owner, Inv::ResourceRef base, Inv::ResourceRef model, Inv::ResourceRef physics)
        : base(std::move(base)), model(std::move(model)), physics(std::move(physics)), mOwner(owner)
    {}
    ~Part() { StopListening(); }

    /// Takes over what the base has become, and listens to it.
    void Resolve()
    {
        StopListening();
        if (auto* blueprint = base.Data<AnimatorBlueprint>())
        {
            blueprint->Merge();
            model = blueprint->GetModel();
            physics = blueprint->GetPhysicsBlueprint();
        }
        if (auto* data = model.Data<ra::RenderModel>())
        {
            data->AddListener(this);
        }
        if (Phy::BluePrint* data = GetUsablePhysics())
        {
            data->AddReloadListener(this, &OnPhysicsReplaced);
        }
    }

    /// Null without a default rig.
    Phy::BluePrint* GetUsablePhysics() const
    {
        auto* data = physics.Data<Phy::BluePrint>();
        return data && data->FindRigKey() ? data : nullptr;
    }

    Inv::ResourceRef base, model, physics;

private:
    template<class T> static T* GetUnlessGoing(const Inv::ResourceRef& resource)
    {
        constexpr int going = Inv::Resource::Flushing | Inv::Resource::Destroyed;
        return resource && !(resource->GetFlags() & going) ? resource.Data<T>() : nullptr;
    }

    void StopListening()
    {
        if (auto* data = GetUnlessGoing<ra::RenderModel>(model))
        {
            data->RemoveListener(this);
        }
        if (auto* data = GetUnlessGoing<Phy::BluePrint>(physics))
        {
            data->RemoveReloadListener(this, &OnPhysicsReplaced);
        }
    }

    // The old one is still telling its listeners, and hands them on itself.
    void OnModelReplaced(const Inv::ResourceRef& replacement) override
    {
        model = replacement;
        mOwner.OnModelReload();
    }

    static void OnPhysicsReplaced(void* context, const Inv::ResourceRef& replacement)
    {
        Part& part = *static_cast<Part*>(context);
        part.physics = replacement;
        part.mOwner.OnPhysicsBlueprintReload();
    }

    AnimatorBlueprint& mOwner;
};

AnimatorBlueprint::AnimatorBlueprint() = default;
AnimatorBlueprint::~AnimatorBlueprint() = default;

void AnimatorBlueprint::AddModel(Inv::ResourceRef model, Inv::ResourceRef physics)
{
    mParts.push_back(std::make_unique<Part>(*this, Inv::ResourceRef(), std::move(model), std::move(physics)));
    mNeedsMerge = true;
}

void AnimatorBlueprint::AddAnimatorBlueprint(Inv::ResourceRef base)
{
    mParts.push_back(std::make_unique<Part>(*this, std::move(base), Inv::ResourceRef(), Inv::ResourceRef()));
    mNeedsMerge = true;
}

void AnimatorBlueprint::Clear()
{
    mParts.clear();
    mPhysics.Reset();
    mModel.Reset();
    mAttributes.Clear();
    mNeedsMerge = true;
}

void AnimatorBlueprint::Merge()
{
    if (!std::exchange(mNeedsMerge, false))
    {
        return;
    }
    for (const std::unique_ptr<Part>& part : mParts)
    {
        part->Resolve();
    }
    mModel = MergeModels();
    if (const auto* model = mModel.Data<ra::RenderModel>())
    {
        mBounds = model->GetBoundVolume().GetOBB();
        MergePhysics();
        model->GetActions().PrecacheAll(NameOf(*this));
    }
}

/// The only model as it is, or a private copy of the first with the others in it.
Inv::ResourceRef AnimatorBlueprint::MergeModels()
{
    Inv::ResourceRef first;
    std::unique_ptr<ra::RenderModel> copy;
    for (const std::unique_ptr<Part>& part : mParts)
    {
        if (!first)
        {
            first = part->model;
        }
        else if (part->model)
        {
            if (!copy)
            {
                copy = std::make_unique<ra::RenderModel>(first);
                copy->SetName(NameOf(*this));
            }
            copy->Merge(part->model);
        }
    }
    mIsModelACopy = copy != nullptr;
    mIsModelFinished = !copy || !mAttributes.Check("Intermediate_Model");
    if (!copy)
    {
        return first;
    }
    if (mIsModelFinished)
    {
        copy->FinishLoad();
    }
    return Inv::Warehouse::AddHiddenResource(copy.release(), ra::RenderModelTypeInfo());
}

void AnimatorBlueprint::FinishModel()
{
    if (auto* model = mModel.Data<ra::RenderModel>(); model && !std::exchange(mIsModelFinished, true))
    {
        model->FinishLoad();
    }
}

void AnimatorBlueprint::MergePhysics()
{
    mPhysics.Reset();
    for (const std::unique_ptr<Part>& part : mParts)
    {
        const Phy::BluePrint* source = part->GetUsablePhysics();
        auto* merged = mPhysics.Data<Phy::BluePrint>();
        if (source && !merged)
        {
            auto copy = std::make_unique<Phy::BluePrint>();
            copy->CopyFrom(*source);
            copy->SetName(NameOf(*this));
            mPhysics = Inv::Warehouse::AddHiddenResource(copy.release(), *part->physics->GetType());
        }
        else if (source && !merged->Merge(*source))
        {
            dbWarningfAux(Phy::WarningChannel, "Unable to merge physics blue print [%s] into [%s]",
                          NameOf(*source), NameOf(*merged));
        }
    }
    if (mPhysics && !BindPhysics(mPhysics))
    {
        dbWarningfAux(
            Phy::WarningChannel,
            "*** ERROR -- Physics blueprint [%s] can't be bound to it's corresponding render model! "
            "Blueprint is unusable! ***",
            NameOf(*mPhysics->GetData()));
        mPhysics.Reset();
    }
}

bool AnimatorBlueprint::BindPhysics(const Inv::ResourceRef& physics) const
{
    auto* blueprint = physics.Data<Phy::BluePrint>();
    const auto* model = mModel.Data<ra::RenderModel>();
    return blueprint && model && Phy::BindBluePrintToRenderModel(*blueprint, *model);
}

/// The users of a model that is not a copy hear of its replacement from the model itself.
void AnimatorBlueprint::OnModelReload()
{
    const bool wasCopy = mIsModelACopy, wasFinished = mIsModelFinished;
    const Inv::ResourceRef old = std::exchange(mModel, MergeModels());
    if (wasFinished)
    {
        FinishModel();
    }
    mBounds = mModel.Data<ra::RenderModel>()->GetBoundVolume().GetOBB();
    BindPhysics(mPhysics);
    if (wasCopy)
    {
        old.Data<ra::RenderModel>()->NotifyReplaced(mModel);
    }
}

/// What can't be merged anew leaves the old one in place.
void AnimatorBlueprint::OnPhysicsBlueprintReload()
{
    auto* current = mPhysics.Data<Phy::BluePrint>();
    if (!current)
    {
        return;
    }
    std::unique_ptr<Phy::BluePrint> merged;
    for (const std::unique_ptr<Part>& part : mParts)
    {
        const Phy::BluePrint* source = part->GetUsablePhysics();
        if (source && !merged)
        {
            merged = std::make_unique<Phy::BluePrint>();
            if (!merged->CopyFrom(*source))
            {
                dbWarningfAux(Phy::WarningChannel,
                              "INTERNAL ERROR: Unable to clone base model [%s] upon physics BP reload",
                              NameOf(*source));
                return;
            }
        }
        else if (source && !merged->Merge(*source))
        {
            dbWarningfAux(
                Phy::WarningChannel,
                "Unable to perform physics blueprint merge while hot swapping model [%s] -- Model being "
                "merged in: [%s]",
                NameOf(*this), NameOf(*source));
            return;
        }
    }
    if (!merged)
    {
        return;
    }
    merged->SetName(NameOf(*current));
    const Inv::ResourceRef replacement =
        Inv::Warehouse::AddHiddenResource(merged.release(), *mPhysics->GetType());
    BindPhysics(replacement);
    current->NotifyReload(replacement);
    mPhysics = replacement;
    dbTimeStampedTracefAux("Physics BluePrint [%s] re-merged.", NameOf(*mPhysics->GetData()));
}
