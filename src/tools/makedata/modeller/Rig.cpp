/*
 * Reads the bones of a recipe and decides which of them a point follows. The constructor fills the
 * list in order, and Find sees only what has been read so far, so a parent's index is lower than
 * its child's. GetMirrored and Weigh then work on indices into the finished list.
 */
#include "tools/makedata/modeller/Rig.h"

namespace Modeller
{
Rig::Rig(const Value& bones)
{
    for (const Value& entry : bones.GetList())
    {
        Bone bone;
        bone.name = entry.At(0).GetText();
        bone.parent = entry["parent"] ? Find(entry["parent"].GetText(), entry["parent"]) : -1;
        bone.at = entry["at"].GetVector();
        bone.tip = entry["tip"].GetVector(bone.at);
        bone.bend = entry["bend"].GetVector({0, 0, 0});
        bone.isFoot = bool(entry["foot"]);
        bone.stretches = bool(entry["stretches"]);
        // Checked here so that both bones above a hand or foot can be followed without meeting -1.
        if (bone.EndsLimb() && (bone.parent < 0 || mBones[size_t(bone.parent)].parent < 0))
        {
            entry.Refuse("bends, but has no two bones above it");
        }
        // A bone without its own tip still has it at its start; the first child gives it one,
        // later children leave it alone.
        if (bone.parent >= 0 && mBones[size_t(bone.parent)].tip == mBones[size_t(bone.parent)].at)
        {
            mBones[size_t(bone.parent)].tip = bone.at;
        }
        mBones.push_back(bone);
    }
}

int Rig::Find(const std::string& name, const Value& mention) const
{
    for (size_t i = 0; i < mBones.size(); ++i)
    {
        if (mBones[i].name == name)
        {
            return int(i);
        }
    }
    mention.Refuse("names the unknown bone " + name);
}

int Rig::GetMirrored(int bone) const
{
    std::string name = mBones[size_t(bone)].name;
    if (name.ends_with("_l") || name.ends_with("_r"))
    {
        name.back() = name.back() == 'l' ? 'r' : 'l';
    }
    const auto found =
        std::find_if(mBones.begin(), mBones.end(), [&](const Bone& b) { return b.name == name; });
    return found == mBones.end() ? bone : int(found - mBones.begin());
}

Weights Rig::Weigh(const Vector3f& point, std::span<const int> bones) const
{
    if (bones.size() == 2 && mBones[size_t(bones[0])].stretches)
    {
        const Vector3f from = mBones[size_t(bones[0])].at, way = mBones[size_t(bones[1])].at - from;
        // At 0.7 of the way the second bone gets 0.7 and the first 0.3.
        const float share = std::clamp(Math::Dot(point - from, way) / Math::LengthSquared(way), 0.0f, 1.0f);
        const bool isSecond = share > 0.5f;
        return {{bones[isSecond], bones[!isSecond], -1, -1},
                {std::max(share, 1 - share), std::min(share, 1 - share)}};
    }
    std::vector<std::pair<float, int>> pulls;
    for (const int index : bones)
    {
        const Bone& bone = mBones[size_t(index)];
        // steep, so that only the flesh near a joint is shared
        pulls.push_back({std::pow(GetDistanceToSegment(point, bone.at, bone.tip) + 0.01f, -6.0f), index});
    }
    std::sort(pulls.rbegin(), pulls.rend());
    Weights weights;
    float sum = 0;
    // Stops at the first bone that pulls less than 3% of the sum so far. At 0 and 0.5 cm the pulls
    // are as 11.4 to 1 and give 0.92 and 0.08; at 0 and 1 cm they are as 64 to 1, and the second
    // is dropped.
    for (size_t i = 0; i < std::min(pulls.size(), weights.bones.size()) && pulls[i].first > sum * 0.03f; ++i)
    {
        weights.bones[i] = pulls[i].second;
        weights.shares[i] = pulls[i].first;
        sum += pulls[i].first;
    }
    for (float& share : weights.shares)
    {
        share = sum > 0 ? share / sum : 0;
    }
    return weights;
}

float GetDistanceToSegment(const Vector3f& point, const Vector3f& from, const Vector3f& to)
{
    const Vector3f way = to - from;
    // The lower bound keeps a bone of no length from dividing by zero; it counts as a point.
    const float share = Math::Dot(point - from, way) / std::max(Math::LengthSquared(way), 1e-12f);
    return Math::Length(point - from - way * std::clamp(share, 0.0f, 1.0f));
}
}
