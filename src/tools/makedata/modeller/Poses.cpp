/*
 * Computes the matrix of each bone of a rig at a given phase of an animation. The constructor
 * reads the keys and an optional gait; GetPose then blends the keys by the weights from GetShares
 * and builds the bones in list order, each from matrices already made. Feet of a gait are shifted
 * by Step, and a placed end of a limb makes Reach bend the two bones above it. Parents must
 * therefore stand before their children in the list.
 */
#include "tools/makedata/modeller/Poses.h"

namespace Modeller
{
namespace
{
/// Rows: along the bone, the axis of its joint, and the third.
Math::Matrix3f GetLimbAxes(const Vector3f& along, const Vector3f& hinge)
{
    // Crossing twice drops the part of the hinge that runs along the bone. A hinge parallel to the
    // bone would leave no axes.
    const Vector3f first = Math::Normalize(along), third = Math::Normalize(Math::Cross(first, hinge));
    return {{first, Math::Cross(third, first), third}};
}
}

Poses::Poses(const Value& animation, const Rig& rig)
    : mRig(rig), mLoops(bool(animation["loop"])), mIsEven(bool(animation["even"])),
      mMoves(rig.GetBones().size())
{
    for (const Value& key : animation["keys"].GetList())
    {
        ReadKey(key);
    }
    if (mKeys.empty())
    {
        // GetShares and GetPose need at least one key, even if only a gait is given.
        mKeys.push_back({0, std::vector<Setting>(rig.GetBones().size())});
    }
    if (const Value gait = animation["gait"])
    {
        for (size_t i = 0; i < 2; ++i)
        {
            mGait.feet[i] = rig.Find(gait["feet"].At(i).GetText(), gait["feet"]);
        }
        mGait.stride = animation["stride"].GetNumber();
        // Step divides by this and by 1 minus this, so neither may come to 0.
        mGait.ground = std::clamp(gait["ground"].GetNumber(), 0.05f, 0.95f);
        mGait.lift = gait["lift"].GetNumber();
        mGait.roll = gait["roll"].GetNumber(0);
    }
}

void Poses::ReadKey(const Value& key)
{
    const float phase = key.At(0).GetNumber();
    if (phase < 0 || phase > 1 || (mLoops && phase == 1) || (!mKeys.empty() && phase <= mKeys.back().phase))
    {
        key.Refuse(mLoops && phase == 1 ? "must come before 1, where a loop is at its first key again"
                                        : "must come after the key before it, between 0 and 1");
    }
    mKeys.push_back({phase, std::vector<Setting>(mMoves.size())});
    for (const auto& [name, given] : key.At(1).GetFields())
    {
        const size_t index = size_t(mRig.Find(name, given));
        const Bone& bone = mRig.GetBones()[index];
        Setting& setting = mKeys.back().bones[index];
        setting.turn = given["turn"].GetVector({0, 0, 0});
        setting.move = given["move"].GetVector({0, 0, 0});
        setting.at = given["at"].GetVector({0, 0, 0});
        setting.bend = given["bend"].GetVector(bone.bend);
        setting.on = given["on"] ? mRig.Find(given["on"].GetText(), given["on"]) : -1;
        setting.isPlaced = bool(given["at"]);
        // GetPose reads the matrix of that bone while it builds the list, so it must be finished
        // by then.
        if (setting.on >= int(index))
        {
            given["on"].Refuse("must stand earlier in the list of bones");
        }
        mMoves[index] = true;
        if (setting.isPlaced && bone.EndsLimb())
        {
            // Reach rewrites both bones above the end, so they move even if no key names them.
            mMoves[size_t(bone.parent)] = mMoves[size_t(mRig.GetBones()[size_t(bone.parent)].parent)] = true;
        }
    }
    for (size_t i = 0; i < mMoves.size(); ++i)
    {
        // GetPose asks only the first key whether a bone is placed, so the others must agree with
        // it.
        if (mKeys.back().bones[i].isPlaced != mKeys.front().bones[i].isPlaced)
        {
            key.Refuse("and the first key must both give `at` for " + mRig.GetBones()[i].name +
                       ", or neither");
        }
    }
}

/// A cubic through the keys. What doesn't loop starts and ends at rest.
std::array<Poses::Share, 4> Poses::GetShares(float phase) const
{
    const int count = int(mKeys.size());
    // Past its ends a loop goes round, and timeOf shifts by a whole cycle. With loop keys at 0.1
    // and 0.6, phase 0 lies between -0.4 and 0.1, which makes t 0.8.
    const auto wrap = [&](int i) { return mLoops ? (i + 2 * count) % count : std::clamp(i, 0, count - 1); };
    const auto timeOf = [&](int i) {
        return mKeys[size_t(wrap(i))].phase + float(mLoops ? (i - wrap(i)) / count : 0);
    };
    int from = -1;
    while (from + 1 < count && mKeys[size_t(from + 1)].phase <= phase)
    {
        ++from;
    }
    // Without a loop the length is 0 before the first key and after the last; t = 0 then holds
    // that key.
    const float length = timeOf(from + 1) - timeOf(from),
                t = length > 0 ? (phase - timeOf(from)) / length : 0;
    const auto slopeAt = [&](int i) {
        return !mIsEven && (mLoops || (i > 0 && i < count - 1)) ? length / (timeOf(i + 1) - timeOf(i - 1))
                                                                : 0;
    };
    const float next = mIsEven ? t : t * t * (3 - 2 * t);
    const float leaving = t * (1 - t) * (1 - t) * slopeAt(from),
                arriving = -t * t * (1 - t) * slopeAt(from + 1);
    const auto key = [&](int i) { return &mKeys[size_t(wrap(i))]; };
    // The weights sum to 1, because each slope adds to one key what it takes from another. Halfway
    // between evenly spaced inner keys they are -0.0625, 0.5625, 0.5625 and -0.0625.
    return {{{key(from - 1), -leaving},
             {key(from), 1 - next - arriving},
             {key(from + 1), next + leaving},
             {key(from + 2), arriving}}};
}

/// While a foot stands, the ball of it goes back exactly as fast as the body goes on. The first foot comes
/// down at phase 0.
void Poses::Step(int bone, float phase, Vector3f& at, Vector3f& turn) const
{
    const float own = std::fmod(phase + (bone == mGait.feet[0] ? 0 : 0.5f), 1.0f);
    // With a stride of 1.5 and 0.6 of the cycle on the ground, the foot goes from 0.45 in front to
    // 0.45 behind.
    const float half = mGait.stride * mGait.ground / 2;
    float heel; // degrees that it is raised
    if (own < mGait.ground)
    {
        at.z += half - mGait.stride * own;
        heel = mGait.roll * Ease(0.5f, 1.15f, own / mGait.ground);
    }
    else
    {
        // it leaves and meets the ground with a good part of the ground's speed
        const float t = (own - mGait.ground) / (1 - mGait.ground);
        // The term with this speed is 0 at both ends of the swing, so it changes how fast the foot
        // moves there, where Ease is flat, but not where it is.
        const float speed = -0.55f * mGait.stride * (1 - mGait.ground);
        at.z += -half + 2 * half * Ease(0, 1, t) + speed * t * (1 - t) * (1 - 2 * t);
        at.y += mGait.lift * std::sin(Math::Pi * t) * (1.35f - 0.9f * t);
        // Starts with the value at which the standing part ends, so the heel doesn't jump, and is
        // back at 0 from t = 0.9 on, before the foot lands.
        heel = mGait.roll * (Ease(0.5f, 1.15f, 1) + 3 * t) * Ease(0.9f, 0, t);
    }
    const Bone& foot = mRig.GetBones()[size_t(bone)];
    const Vector3f toBall = foot.tip - foot.at;
    // The ball is found with the old turn, and the foot is put back from it with the new one, so
    // the heel rises about a ball that stays in place.
    at += toBall * MakeTurn(turn);
    turn.x += heel;
    at -= toBall * MakeTurn(turn);
}

void Poses::Reach(int end, const Vector3f& target, const Vector3f& bend,
                  std::vector<Math::Matrix43f>& pose) const
{
    const std::vector<Bone>& bones = mRig.GetBones();
    const size_t lower = size_t(bones[size_t(end)].parent), upper = size_t(bones[lower].parent);
    const Vector3f restUpper = bones[lower].at - bones[upper].at,
                   restLower = bones[size_t(end)].at - bones[lower].at;
    const float a = Math::Length(restUpper), b = Math::Length(restLower);

    const Vector3f root = pose[upper].row[3], way = Math::Normalize(target - root);
    // Keeps a triangle possible when the target is too far or too near. With two bones of 0.5 and
    // a distance of 0.8, the joint lies 0.4 along the way and sqrt(0.25 - 0.16) = 0.3 aside.
    const float distance = std::clamp(Math::Length(target - root), std::abs(a - b) + 0.01f, a + b - 0.0005f);
    const float along = (a * a - b * b + distance * distance) / (2 * distance);
    const Vector3f aside = Math::Normalize(bend - way * Math::Dot(bend, way));
    const Vector3f joint = root + way * along + aside * std::sqrt(std::max(a * a - along * along, 0.0f));
    const Vector3f reached = root + way * distance;

    const Vector3f restHinge = Math::Cross(restUpper + restLower, bones[size_t(end)].bend),
                   hinge = Math::Cross(way, aside);
    // Takes a bone out of its rest axes and into the new ones; vectors are rows, so the first step
    // stands on the left.
    const auto turn = [&](const Vector3f& rest, const Vector3f& now) {
        return Matrix3::Inverse(GetLimbAxes(rest, restHinge)) * GetLimbAxes(now, hinge);
    };
    pose[upper] = Matrix43::Make(turn(restUpper, joint - root), root);
    pose[lower] = Matrix43::Make(turn(restLower, reached - joint), joint);
    // The end moves to the point reached, not the target, or it would come off a limb that is too
    // short.
    pose[size_t(end)].row[3] = reached;
}

std::vector<Math::Matrix43f> Poses::GetPose(float phase) const
{
    const std::array<Share, 4> shares = GetShares(phase);
    std::vector<Math::Matrix43f> pose;
    for (const Bone& bone : mRig.GetBones())
    {
        const size_t index = pose.size();
        Setting blend;
        for (const auto& [key, weight] : shares)
        {
            const Setting& setting = key->bones[index];
            blend.turn += setting.turn * weight;
            blend.move += setting.move * weight;
            blend.bend += setting.bend * weight;
            // Keys may put a bone on different bones, so each point is brought into the model's
            // space before it is weighed.
            blend.at += MathPrim::TransformPoint(setting.at, setting.on < 0 ? Math::Identity43
                                                                            : pose[size_t(setting.on)]) *
                        weight;
        }
        const bool steps = int(index) == mGait.feet[0] || int(index) == mGait.feet[1];
        const Math::Matrix43f parent = bone.parent < 0 ? Math::Identity43 : pose[size_t(bone.parent)];
        if (!mKeys[0].bones[index].isPlaced)
        {
            const Vector3f rest =
                bone.parent < 0 ? bone.at : bone.at - mRig.GetBones()[size_t(bone.parent)].at;
            pose.push_back(Matrix43::Make(MakeTurn(blend.turn), rest + blend.move) * parent);
            continue;
        }
        if (steps)
        {
            Step(int(index), phase, blend.at, blend.turn);
        }
        // `turn` counts from the bone that it is put on
        const auto turnOn = [&](const Share& share) {
            const int on = share.key->bones[index].on;
            return MathPrim::QuaternionFromMatrix3(
                MakeTurn(blend.turn) * (on < 0 ? Math::Identity3 : Matrix3::FromMatrix43(pose[size_t(on)])));
        };
        // Only two turns are blended, so the last two weights are taken together. The matrix must
        // be in the list before Reach, which writes to it.
        pose.push_back(Matrix43::FromQuaternionTranslation(
            Quaternion::Nlerp(turnOn(shares[1]), turnOn(shares[2]), shares[2].weight + shares[3].weight),
            blend.at));
        if (bone.EndsLimb())
        {
            const int trunk = mRig.GetBones()[size_t(mRig.GetBones()[size_t(bone.parent)].parent)].parent;
            Reach(int(index), blend.at,
                  trunk < 0 ? blend.bend : MathPrim::RotateVector(blend.bend, pose[size_t(trunk)]), pose);
            if (!bone.isFoot)
            {
                // Here `turn` counts from the lower bone of the limb, whose matrix is final only
                // after Reach.
                pose[index] =
                    Matrix43::Make(MakeTurn(blend.turn) * Matrix3::FromMatrix43(pose[size_t(bone.parent)]),
                                   pose[index].row[3]);
            }
        }
    }
    return pose;
}
}
