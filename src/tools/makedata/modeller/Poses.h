#pragma once

#include "tools/makedata/modeller/Rig.h"

namespace Modeller
{
/// Key poses and what lies between them.
///
/// A pose turns and moves bones against their parents, or puts them `at` a place in the model or `on` another
/// bone. A hand or foot that is put somewhere takes its two parents along. A gait adds the way of the feet.
class Poses
{
public:
    /// The rig outlives this.
    Poses(const Value& animation, const Rig& rig);

    /// Every bone in the model's space. Phase: 0 to 1.
    std::vector<Math::Matrix43f> GetPose(float phase) const;

    /// False for bones that are left to other animations.
    bool Moves(int bone) const { return mMoves[size_t(bone)]; }

private:
    struct Setting
    {
        Vector3f turn{0, 0, 0}, move{0, 0, 0}, at{0, 0, 0}, bend{0, 0, 0};
        int on = -1;
        bool isPlaced = false;
    };

    struct Key
    {
        float phase;
        std::vector<Setting> bones;
    };

    struct Gait
    {
        std::array<int, 2> feet{-1, -1};
        float stride = 0; // metres that the body goes in one cycle
        float ground = 0; // share of the cycle that a foot stands
        float lift = 0, roll = 0;
    };

    /// A key's share of a pose; those of the keys before and after the two nearest are negative.
    struct Share
    {
        const Key* key;
        float weight;
    };

    void ReadKey(const Value& key);
    std::array<Share, 4> GetShares(float phase) const;
    void Step(int bone, float phase, Vector3f& at, Vector3f& turn) const;
    void Reach(int end, const Vector3f& target, const Vector3f& bend,
               std::vector<Math::Matrix43f>& pose) const;

    const Rig& mRig;
    bool mLoops;
    bool mIsEven; // straight from key to key, as wheels turn
    std::vector<Key> mKeys;
    std::vector<bool> mMoves;
    Gait mGait;
};
}
