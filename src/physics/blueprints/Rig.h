#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "kits/core/Dictionary.h"

namespace Phy
{
enum class MotionType : uint32_t
{
    Fixed = 0,
    Keyframed = 1, // follows the animation and pushes others
    Dynamic = 2
};

/// Some bodies of a blueprint, how each of them moves, and the constraints that join them.
class Rig
{
public:
    struct SelRBodyNode
    {
        Dictionary::Key body;
        MotionType motion;
        Dictionary::Key collisionTag; // bodies of equal tags pass through each other; INVALID: none
    };

    struct ConstrInfo
    {
        Dictionary::Key bodyA, bodyB, constraint;

        bool operator==(const ConstrInfo&) const = default;
    };

    Rig(Dictionary& bodyNames, Dictionary& constraintNames);

    /// INVALID for an unknown name and for a null tag. Of two selections of a body the first one holds.
    Dictionary::Key AddSelectedBody(const char* bodyName, MotionType motion, const char* tag);

    /// False when body A or the constraint is unknown, or the rig has this one already.
    bool AddConstraintInfo(const char* bodyA, const char* bodyB, const char* constraint);

    /// Everything of the other rig, unchecked.
    void Append(const Rig& other);

    /// The same rig under the keys of other dictionaries; empty when they lack one of its names.
    std::optional<Rig> Translate(Dictionary& bodyNames, Dictionary& constraintNames) const;

    const std::vector<SelRBodyNode>& GetSelectedBodies() const { return mBodies; }
    const std::vector<ConstrInfo>& GetConstraintInfos() const { return mConstraints; }

    bool flag = false; // kept for the files

private:
    std::vector<SelRBodyNode> mBodies;
    Dictionary* mBodyNames;
    Dictionary* mConstraintNames;
    std::vector<ConstrInfo> mConstraints;
};
}
