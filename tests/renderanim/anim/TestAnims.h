/*
 * Short builders for conditions, tree nodes, channels and rotations, which turn plain names into
 * keys so that tests of animation can state their setup in one line.
 */
#pragma once

#include <cmath>
#include <memory>

#include "dca/Condition.h"
#include "kits/calc/Vector.h"
#include "renderanim/anim/KeyFramedAnim.h"
#include "renderanim/anim/MotionTree.h"

inline dca::ConditionBP WhenAbove(const char* variable, float value)
{
    return {{dca::SubCondition::Compares(dca::GetKey(variable), dca::SubCondition::Greater, value)}};
}

inline dca::ConditionBP WhenIn(const char* machine, const char* state)
{
    // The machine comes first and its state second; both are keys, so swapping them would still
    // compile.
    return {{dca::SubCondition::InState(dca::GetKey(machine), dca::GetKey(state))}};
}

inline dca::ConditionBP WhenFired(const char* event)
{
    return {{dca::SubCondition::OnEvent(dca::GetKey(event))}};
}

/// Plays the animation of its own name.
inline ra::MotionTreeNode MakeLeaf(const char* name, dca::ConditionBP condition = {}, int mode = ra::PlayLoop)
{
    // Node and animation share one key, so a test can look for either by the same name. Without a
    // condition or mode the leaf has an empty condition and loops.
    return {
        .name = KeyOf(name), .condition = std::move(condition), .play = {.name = KeyOf(name), .mode = mode}};
}

inline ra::MotionTreeNode MakeFirst(const char* name, std::vector<ra::MotionTreeNode> children)
{
    return {.name = KeyOf(name), .type = ra::MotionTreeNode::First, .children = std::move(children)};
}

/// A number that goes straight from one value to another.
inline void AddRamp(ra::KeyFramedAnim& anim, const char* channel, float from, float to)
{
    // The second key sits at the full duration: a ramp in a clip of 2 seconds has keys at 0 and 2.
    anim.AddChannel(KeyOf(channel), std::vector{0.f, anim.GetDuration()}, std::vector{from, to});
}

inline Math::Quaternionf TurnAboutZ(float angle)
{
    return Quaternion::FromAxisAngle({0, 0, 1}, angle);
}
