#pragma once

#include <span>
#include <vector>

#include "kits/calc/BitArray.h"
#include "renderanim/anim/Anim.h"

/// A pose is a buffer of bone matrices in the model's space, material channels and camera values.
namespace ra
{
class PlayList;
class PlayState;
class Skeleton;

/// What the evaluation needs to know of each member of a model's pose, in the order of its layout.
struct PoseBinding
{
    enum class Kind : uint8_t
    {
        Other, // is not animated
        Matrix,
        Float,
        Vector4
    };

    struct Member
    {
        Kind kind = Kind::Other;
        bool isHead = false;
        uint32_t offset = 0;    // bytes from the start of the pose
        int parent = -1;        // member
        TransformSample base{}; // of a matrix at rest, relative to the parent if there is one
    };

    std::vector<Member> members;
};

/// The skeleton may be null.
PoseBinding BuildPoseBinding(const RunTimeStruct::Buffer& referencePose, const Skeleton* skeleton);

/// The states that have a weight, in blending order. They are valid until the list changes.
void CollectActiveLayers(const PlayList& playList, std::vector<const PlayState*>& layers);

/// Writes the members of the mask: the base pose with the layers blended over it. Each layer takes its share
/// of the weight that those before it have left. A bone's parent must be in the mask too.
void EvaluatePose(const PoseBinding& binding, std::span<const PlayState* const> layers,
                  const RunTimeStruct::Buffer& basePose, RunTimeStruct::Buffer& pose, const BitArray& mask);
}
