#include "simvis/blueprint/SkeletonBinding.h"

#include <algorithm>

#include "physics/blueprints/BluePrint.h"
#include "renderanim/model/RenderModel.h"

namespace Phy
{
namespace
{
/// Works out the dependencies of a blueprint whose bodies know their bones.
class BoneDependencies
{
public:
    BoneDependencies(BluePrint& blueprint, const ra::Skeleton& skeleton)
        : mBlueprint(blueprint), mSkeleton(skeleton), mIsVisited(skeleton.GetBoneCount())
    {}

    void Build()
    {
        mBlueprint.dependencies.LayOut(mBlueprint.GetSlotLayout(), BluePrint::Dependency());
        mBlueprint.rootBodies.clear();
        for (int bone = int(mIsVisited.size()) - 1; bone >= 0; --bone)
        {
            if (Visit(bone))
            {
                continue;
            }
            if (!mBlueprint.HasBodyOfBone(bone))
            {
                HangUpChain(bone);
                continue;
            }
            AttachBonesToBodies(bone, {});
            if (bone == 0)
            {
                mBlueprint.CollectBodiesOfBone(0, mBlueprint.rootBodies);
            }
        }
    }

private:
    int GetParent(int bone) const { return mSkeleton.GetBone(size_t(bone)).parent; }

    /// True when it had been visited before.
    bool Visit(int bone) { return std::exchange(mIsVisited[size_t(bone)], true); }

    /// Bones without a body follow the next body above them; with none there, they follow nothing.
    void HangUpChain(int lowest)
    {
        std::vector<int> chain{lowest};
        for (int bone = GetParent(lowest); bone >= 0; bone = GetParent(bone))
        {
            if (Visit(bone))
            {
                JoinChainOf(bone, chain);
                return;
            }
            if (mBlueprint.HasBodyOfBone(bone))
            {
                AttachBonesToBodies(bone, chain);
                return;
            }
            chain.push_back(bone);
        }
    }

    void JoinChainOf(int bone, const std::vector<int>& chain)
    {
        for (BluePrint::Dependency& record : mBlueprint.dependencies)
        {
            if (record.boneIndex == bone || std::ranges::count(record.followingBones, bone) > 0)
            {
                record.followingBones.insert(record.followingBones.end(), chain.begin(), chain.end());
                return;
            }
        }
    }

    void AttachBonesToBodies(int bone, const std::vector<int>& followers)
    {
        int above = GetParent(bone);
        while (above >= 0 && !mBlueprint.HasBodyOfBone(above))
        {
            above = GetParent(above);
        }
        std::vector<RigidBodyNode*> bodies, parents;
        mBlueprint.CollectBodiesOfBone(bone, bodies);
        mBlueprint.CollectBodiesOfBone(above, parents);
        for (const RigidBodyNode* body : bodies)
        {
            BluePrint::Dependency& record = *mBlueprint.dependencies.Get(body->slot);
            record.followingBones.insert(record.followingBones.end(), followers.begin(), followers.end());
            record.boneIndex = bone;
            for (const RigidBodyNode* parent : parents)
            {
                std::vector<SlotHandle>& children = mBlueprint.dependencies.Get(parent->slot)->childBodies;
                if (std::ranges::count(children, body->slot) == 0)
                {
                    children.push_back(body->slot);
                }
            }
        }
    }

    BluePrint& mBlueprint;
    const ra::Skeleton& mSkeleton;
    std::vector<char> mIsVisited;
};
}

bool BindBluePrintToRenderModel(BluePrint& blueprint, const ra::RenderModel& model)
{
    const ra::Skeleton* skeleton = model.GetSkeleton();
    const auto refer = [skeleton](int bone) {
        return RunTimeStruct::Ref(skeleton->GetBone(size_t(bone)).poseKey, 1,
                                  RunTimeStruct::GetTypeInfo_Math_Matrix43f());
    };
    for (const auto& [key, body] : blueprint.GetRigidBodies())
    {
        body->pose = {};
        body->boneIndex = -1;
        if (body->info.boneName.empty())
        {
            continue;
        }
        if (!skeleton)
        {
            dbWarningfAux(WarningChannel,
                          "ERROR --- RM binding to physics: rendermodel [%s] has no skeleton.",
                          model.GetName() ? model.GetName() : "");
            return false;
        }
        body->boneIndex = skeleton->FindBone(KeyOf(body->info.boneName));
        if (body->boneIndex < 0)
        {
            return false;
        }
        body->pose.bone = refer(body->boneIndex);
        if (const int parent = skeleton->GetBone(size_t(body->boneIndex)).parent; parent >= 0)
        {
            body->pose.parent = refer(parent);
        }
    }
    if (int32_t flags = 0; model.GetCustomAttributes().GetInteger(KeyOf("phy_orphan_flags"), flags))
    {
        blueprint.flags = uint32_t(flags);
    }
    else if (float number; model.GetCustomAttributes().GetFloat(KeyOf("phy_orphan_flags"), number))
    {
        blueprint.flags = number >= 0 && number < 1e9f ? uint32_t(number) : 0; // as recipes write it
    }
    if (skeleton)
    {
        BoneDependencies(blueprint, *skeleton).Build();
    }
    return true;
}
}
