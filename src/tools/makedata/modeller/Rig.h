#pragma once

#include <array>
#include <span>

#include "tools/makedata/modeller/Noise.h"
#include "tools/makedata/modeller/Value.h"

namespace Modeller
{
/// At rest every bone has the axes of the model.
struct Bone
{
    std::string name;
    int parent = -1;        // stands before it
    Vector3f at, tip;       // in the model
    Vector3f bend;          // of a hand or foot: where its elbow or knee points. Zero for all other bones
    bool isFoot = false;    // poses turn it against the ground; a hand is turned against its arm
    bool stretches = false; // shares points with another evenly all the way, not only near the joint

    bool EndsLimb() const { return bend != Vector3f{0, 0, 0}; }
};

/// The bones that a point follows, the strongest first. The weights add up to 1.
struct Weights
{
    std::array<int, 4> bones{-1, -1, -1, -1};
    std::array<float, 4> shares{};
};

class Rig
{
public:
    explicit Rig(const Value& bones);

    const std::vector<Bone>& GetBones() const { return mBones; }

    /// Refuses `mention` when there is no such bone.
    int Find(const std::string& name, const Value& mention) const;

    /// The bone of the other side: "_l" for "_r" and the other way round. Itself, if it has none.
    int GetMirrored(int bone) const;

    /// By the distance from each of the bones.
    Weights Weigh(const Vector3f& point, std::span<const int> bones) const;

private:
    std::vector<Bone> mBones;
};

float GetDistanceToSegment(const Vector3f& point, const Vector3f& from, const Vector3f& to);
}
