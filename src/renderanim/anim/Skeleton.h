#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/core/Dictionary.h"
#include "renderanim/CustomAttributes.h"
#include "renderanim/anim/AnimPools.h"

class Chunky;

namespace ra
{
struct Bone
{
    CustomAttributes attributes;
    Dictionary::Key name;
    Dictionary::Key poseKey;                  // "bone:NAME", the member of a pose that holds its matrix
    int parent = -1;                          // index in the skeleton
    Math::Matrix43f local = Math::Identity43; // relative to the parent
    Math::Matrix43f model = Math::Identity43; // computed by FinishSkeleton
};

/// The bones of a model at rest, parents before their children.
class Skeleton : public PoolObject<GetAnimStaticPool>
{
public:
    void ReserveBones(size_t count) { mBones.reserve(count); }

    /// A parent that is not among the bones so far makes it a root. The result is valid until the next one.
    Bone& AddBone(std::string_view name, int parent, const Math::Matrix43f& local);

    /// Computes the bones' places in the model.
    void FinishSkeleton();

    /// Puts parents before their children again after they were changed. Bones in a circle become roots.
    void SortBones();

    /// The first of that name, or -1.
    int FindBone(Dictionary::Key name) const;

    size_t GetBoneCount() const { return mBones.size(); }
    const Bone& GetBone(size_t index) const { return mBones[index]; }
    Bone& GetBone(size_t index) { return mBones[index]; }
    auto begin() const { return mBones.begin(); }
    auto end() const { return mBones.end(); }

private:
    std::vector<Bone, PoolAllocator<Bone, GetAnimStaticPool>> mBones;
};

/// A SKEL folder. Rotations that have gone askew are set right; a broken chunk throws.
std::unique_ptr<Skeleton> ReadSkeleton(Chunky& chunky);
void WriteSkeleton(Chunky& chunky, const Skeleton& skeleton);
}
