#pragma once

#include <span>

#include "physics/blueprints/BluePrint.h"

namespace Phy
{
/// Walks one list of a rig. The blueprint must not change meanwhile.
template<class Entry> class RigVisitorBase
{
public:
    /// False when the blueprint has no such rig.
    bool IsValid() const { return mIsValid; }
    bool IsAtEnd() const { return mRest.empty(); }
    size_t GetRemaining() const { return mRest.size(); }
    const Entry& GetEntry() const { return mRest.front(); }
    void Next() { mRest = mRest.subspan(1); }

protected:
    using List = const std::vector<Entry>& (Rig::*)() const;

    RigVisitorBase(Dictionary::Key rig, const BluePrint& blueprint, List list) : mBlueprint(blueprint)
    {
        if (const RigNode* node = blueprint.FindRig(rig))
        {
            mRest = (node->rig.*list)();
            mIsValid = true;
        }
    }

    const BluePrint& mBlueprint;

private:
    std::span<const Entry> mRest;
    bool mIsValid = false;
};

class SelectedRBodyVisitor : public RigVisitorBase<Rig::SelRBodyNode>
{
public:
    SelectedRBodyVisitor(Dictionary::Key rig, const BluePrint& blueprint)
        : RigVisitorBase(rig, blueprint, &Rig::GetSelectedBodies)
    {}

    RigidBodyNode* GetNode() const { return IsAtEnd() ? nullptr : mBlueprint.FindRigidBody(GetEntry().body); }
    Dictionary::Key GetCollisionTag() const
    {
        return IsAtEnd() ? Dictionary::Key::INVALID : GetEntry().collisionTag;
    }
};

class ConstrInfoVisitor : public RigVisitorBase<Rig::ConstrInfo>
{
public:
    ConstrInfoVisitor(Dictionary::Key rig, const BluePrint& blueprint)
        : RigVisitorBase(rig, blueprint, &Rig::GetConstraintInfos)
    {}

    ConstraintNode* GetNode() const { return mBlueprint.FindConstraint(GetConstraintKey()); }
    Dictionary::Key GetConstraintKey() const
    {
        return IsAtEnd() ? Dictionary::Key::INVALID : GetEntry().constraint;
    }
};
}
