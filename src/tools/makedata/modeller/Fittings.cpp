#include "renderanim/model/ModelFiles.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/structures/MangledAnim.h"
#include "renderanim/structures/MangledMesh.h"
#include "tools/makedata/modeller/Building.h"

namespace Modeller
{
namespace
{
/// One use of another model.
class Fitting
{
public:
    Fitting(Draft& draft, const Value& given, size_t number)
        : mHost(draft.model), mModelName("data:" + GetModelName(given["model"].GetText(), draft.recipe)),
          mPrefix(given["model"].GetText() + "_" + std::to_string(number + 1)), mRule(mPrefix),
          mPlacement(given.GetPlacement())
    {
        mLender = ra::FetchRenderModel(mModelName.c_str(), mModel) ? mModel.Data<ra::RenderModel>() : nullptr;
        if (!mLender || mLender->IsPlaceholder() || !mLender->GetSkeleton() || !mLender->GetRootMesh())
        {
            given["model"].Refuse("must name a model with bones and meshes");
        }
    }

    /// Under a bone that holds them in their place.
    void AddBones(ra::Skeleton& skeleton) const
    {
        const int mount = int(skeleton.GetBoneCount());
        skeleton.AddBone(mPrefix, -1, mPlacement);
        for (const ra::Bone& bone : *mLender->GetSkeleton())
        {
            skeleton.AddBone(Mangle(Dictionary::Instance().GetString(bone.name)), mount + 1 + bone.parent,
                             bone.local);
        }
    }

    void AddMeshes(ra::MeshGroup& root, std::vector<std::string>& names) const
    {
        for (uint32_t i = 0; i < mLender->GetRootMesh()->GetSubMeshCount(); ++i)
        {
            const ra::MeshGroup::SubMesh& lent = mLender->GetRootMesh()->GetSubMesh(i);
            auto mesh = std::make_unique<ra::MangledMesh>(mModel, *lent.mesh, mPrefix, mModelName, mRule);
            names.push_back(Mangle(lent.name));
            mesh->SetName(names.back().c_str());
            root.AddSubMesh(
                {names.back(), mHost.GetBag().meshes.Add(std::move(mesh)), lent.transform,
                 ra::BoneKeys::FromName(Mangle(Dictionary::Instance().GetString(lent.bone.name)))});
        }
    }

    void AddMovement() const
    {
        for (const dca::Key event : mLender->GetData().GetEvents())
        {
            mHost.GetData().AddEvent(Mangle(event));
        }
        for (dca::DataBP::Variable variable : mLender->GetData().GetVariables())
        {
            variable.name = Mangle(variable.name);
            mHost.GetData().AddVariable(variable);
        }
        for (const dca::DataBP::Machine& machine : mLender->GetData().GetMachines())
        {
            for (const dca::Key state : machine.states)
            {
                mHost.GetData().AddState(Mangle(machine.name), state);
            }
        }
        for (uint32_t i = 0; i < mLender->GetBag().anims.GetCount(); ++i)
        {
            ra::Anim& lent = *mLender->GetBag().anims.Get(i);
            auto anim = std::make_unique<ra::MangledAnim>(lent, mModel, mPrefix, mModelName, false, mRule);
            anim->SetName(Mangle(lent.GetName()).c_str());
            mHost.GetBag().anims.Add(std::move(anim));
        }
        for (const ra::MotionTreeNode& node : mLender->GetMotionTree().root.children)
        {
            mHost.GetMotionTree().root.children.push_back(Mangle(node));
        }
    }

    void HangOn(ra::DestructibleBuildingMesh& building) const
    {
        const Vector3f middle =
            MathPrim::TransformPoint(mLender->GetBoundVolume().GetOBB().centre, mPlacement);
        FindNodeAt(building, middle).accessoryPrefixes.push_back(mPrefix);
    }

private:
    std::string Mangle(std::string name) const
    {
        mRule.ApplyToString(name);
        return name;
    }

    dca::Key Mangle(dca::Key key) const
    {
        return key == dca::Key::INVALID ? key : dca::GetKey(Mangle(std::string(dca::GetString(key))));
    }

    ra::MotionTreeNode Mangle(ra::MotionTreeNode node) const
    {
        mRule.ApplyToKey(node.name);
        for (dca::SubCondition& term : node.condition.terms)
        {
            term.key = Mangle(term.key);
        }
        node.play.variable = Mangle(node.play.variable);
        if (node.play.anim)
        {
            node.play.anim = mHost.GetBag().anims.Find(Mangle(node.play.anim->GetName()));
        }
        for (ra::MotionTreeNode& child : node.children)
        {
            child = Mangle(child);
        }
        return node;
    }

    ra::RenderModel& mHost;
    const std::string mModelName, mPrefix;
    const ra::MangledName mRule;
    const Math::Matrix43f mPlacement;
    Inv::ResourceRef mModel;
    const ra::RenderModel* mLender;
};
}

std::vector<std::string> AddFittings(Draft& draft, ra::DestructibleBuildingMesh& building,
                                     ra::MeshGroup& root)
{
    const Value fittings = draft.recipe["building"]["fittings"];
    if (fittings.GetList().empty())
    {
        return {};
    }
    if (draft.model.GetSkeleton())
    {
        fittings.Refuse("bring their own bones; the building may have none");
    }
    std::vector<std::string> names;
    auto skeleton = std::make_unique<ra::Skeleton>();
    for (size_t i = 0; i < fittings.GetList().size(); ++i)
    {
        const Fitting fitting(draft, fittings.At(i), i);
        fitting.AddBones(*skeleton);
        fitting.AddMeshes(root, names);
        fitting.AddMovement();
        fitting.HangOn(building);
    }
    skeleton->FinishSkeleton();
    draft.model.SetSkeleton(std::move(skeleton));
    return names;
}
}
