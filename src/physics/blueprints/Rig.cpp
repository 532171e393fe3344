#include "physics/blueprints/Rig.h"

#include <algorithm>

#include "physics/blueprints/Nodes.h"

namespace Phy
{
Rig::Rig(Dictionary& bodyNames, Dictionary& constraintNames)
    : mBodyNames(&bodyNames), mConstraintNames(&constraintNames)
{}

Dictionary::Key Rig::AddSelectedBody(const char* bodyName, MotionType motion, const char* tag)
{
    Dictionary::Key body;
    if (!bodyName || !tag || !mBodyNames->FindKey(bodyName, body))
    {
        return Dictionary::Key::INVALID;
    }
    if (std::ranges::find(mBodies, body, &SelRBodyNode::body) == mBodies.end())
    {
        mBodies.push_back(
            {body, motion, *tag ? GetBlueprintDictionary().GetKey(tag) : Dictionary::Key::INVALID});
    }
    return body;
}

bool Rig::AddConstraintInfo(const char* bodyA, const char* bodyB, const char* constraint)
{
    ConstrInfo info;
    if (!mBodyNames->FindKey(bodyA, info.bodyA) || !mConstraintNames->FindKey(constraint, info.constraint))
    {
        return false;
    }
    info.bodyB = mBodyNames->GetKey(bodyB);
    if (std::ranges::find(mConstraints, info) != mConstraints.end())
    {
        return false;
    }
    mConstraints.push_back(info);
    return true;
}

void Rig::Append(const Rig& other)
{
    mBodies.insert(mBodies.end(), other.mBodies.begin(), other.mBodies.end());
    mConstraints.insert(mConstraints.end(), other.mConstraints.begin(), other.mConstraints.end());
    flag = flag && other.flag;
}

std::optional<Rig> Rig::Translate(Dictionary& bodyNames, Dictionary& constraintNames) const
{
    const auto translateBody = [&](Dictionary::Key& key) {
        return bodyNames.FindKey(mBodyNames->GetString(key), key);
    };
    Rig rig = *this;
    rig.mBodyNames = &bodyNames;
    rig.mConstraintNames = &constraintNames;
    for (SelRBodyNode& selected : rig.mBodies)
    {
        if (!translateBody(selected.body))
        {
            return std::nullopt;
        }
    }
    for (ConstrInfo& info : rig.mConstraints)
    {
        if (!translateBody(info.bodyA) || !translateBody(info.bodyB) ||
            !constraintNames.FindKey(mConstraintNames->GetString(info.constraint), info.constraint))
        {
            return std::nullopt;
        }
    }
    return rig;
}
}
